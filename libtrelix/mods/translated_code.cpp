/*
 * Loads a mod's code image and symbol file and translates the code for the host.
 * load_translated_code reads both files into the handle's context, has the sections placed in the
 * mods' memory, and only then translates. The output's tables of calls are filled in afterwards
 * through the setters, and enter_functions makes the functions known under the addresses where
 * they were placed. The handle owns both context and output, since its methods need them after
 * loading.
 */
#include "N64Trelix/live_generator.hpp"
#include "N64Trelix/placement.hpp"
#include "N64Trelix/symbol_file.hpp"
#include "guest/function_table.hpp"
#include "libtrelix/mods/code.hpp"
#include "vesperin/threads.hpp"

#include <cerrno>

namespace trelix::mods {

namespace {

/// Code for the console, translated to the host's while it is loaded.
class LiveTrelixilerCodeHandle : public ModCodeHandle {
public:
    N64Trelix::TranslationContext context;
    N64Trelix::LiveGeneratorOutput output;

    const N64Trelix::ModDeclarations& declarations() const override { return context; }
    TranslatedFunction* get_function(u32 index) const override { return output.functions[index]; }
    // The position in this list is the index that set_routine takes, as both go by
    // reference_symbol_calls.
    std::vector<u32> get_routines() const override {
        std::vector<u32> addresses;
        for (const auto& [section, offset, target] : output.reference_symbol_calls)
            addresses.push_back(get_section_vram(section) + offset);
        return addresses;
    }
    void set_import(u32 index, TranslatedFunction* to) override { output.import_calls[index] = to; }
    void set_routine(u32 index, TranslatedFunction* to) override { output.reference_symbol_calls[index].target = to; }
    void set_event(u32 index, TranslatedFunction* to) override { output.event_calls[index] = to; }

    void enter_functions() const override {
        for (size_t i = 0; i < context.functions.size(); ++i) {
            const N64Trelix::CodeFunction& function = context.functions[i];
            const N64Trelix::CodeSection& section = context.sections[function.section_index];
            // Moves the address from where the section was linked to where it lies now. A function
            // at 0x80001200 in a section linked at 0x80001000 and loaded at 0x80800000 is entered
            // at 0x80800200.
            add_function_to_map(function.vram - section.vram + section.load_address, output.functions[i]);
        }
    }
};

} // namespace

std::unique_ptr<ModCodeHandle> load_translated_code(const ModFileHandle& files, ModMemory& memory,
                                                    const Complain& complain) {
    using enum ModLoadErrorCode;
    // Returning nullptr lets each failure be reported and returned in one statement; a handle
    // begun by then is freed by its unique_ptr.
    const auto fail = [&](ModLoadErrorCode error, const std::string& detail = "") {
        complain(error, detail);
        return nullptr;
    };
    if (!files.has_file(code_image_name)) return fail(no_code_image);
    if (!files.has_file(symbol_file_name)) return fail(no_symbol_file);
    const auto symbols = files.read_file(symbol_file_name);
    auto image = files.read_file(code_image_name);
    if (!symbols || !image) return errno == EFBIG ? fail(too_large) : fail(bad_symbol_file, "the files are damaged");

    auto handle = std::make_unique<LiveTrelixilerCodeHandle>();
    N64Trelix::TranslationContext& context = handle->context;
    if (N64Trelix::read_mod_symbol_file(*symbols, std::move(*image), get_sections_by_rom(), context) !=
        N64Trelix::SymbolFileResult::success)
        return fail(bad_symbol_file);
    if (!memory.place(context)) return fail(too_large);
    N64Trelix::load_sections(context);
    context.trust_reference_relocs = context.skip_addend_checks = true;

    std::string function;
    // On failure the string names the function concerned, and becomes the detail of the error.
    auto output = N64Trelix::translate_live(context, {.pause_self = [](u8*) { vesperin::pause_self(); }}, &function);
    if (!output) return fail(untranslatable, function);
    handle->output = std::move(*output);
    return handle;
}

} // namespace trelix::mods
