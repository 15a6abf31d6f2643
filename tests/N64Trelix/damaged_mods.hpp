/// Tries console code from strangers: whatever is wrong with it, it is refused or translated, and does no harm.
#pragma once

#include "N64Trelix/c_generator.hpp"
#include "N64Trelix/live_generator.hpp"
#include "N64Trelix/placement.hpp"
#include "N64Trelix/symbol_file.hpp"
#include "tests/support/guest_machine.hpp"

#include <cstring>

class DamagedMods {
public:
    /// A symbol file and the code image behind it. The first four bytes are the former's size.
    void run(std::span<const u8> bytes) {
        using namespace N64Trelix;
        if (bytes.size() < 4) return;
        u32 size;
        std::memcpy(&size, bytes.data(), sizeof size);
        const auto rest = bytes.subspan(4);
        size = std::min(size, u32(rest.size()));
        const auto image = rest.subspan(size);

        TranslationContext context;
        if (read_mod_symbol_file(rest.first(size), {image.begin(), image.end()}, {{0x1000, 0}}, context) !=
            SymbolFileResult::success)
            return;
        u32 address = 0x81000000;
        if (!place_sections(context, address, address + 0x100000)) return;
        load_sections(context);
        context.trust_reference_relocs = context.skip_addend_checks = true;
        translate_live(context, inputs);
        for (u32 i = 0; i < context.functions.size(); ++i) try {
                translate_to_c(context, i, true);
            } catch (const std::runtime_error&) { // says what C has no text for
            }
    }

private:
    GuestMachine machine;
    const u32 game = 0x80025C00;
    const N64Trelix::LiveGeneratorInputs inputs{.reference_section_addresses = &game};
};
