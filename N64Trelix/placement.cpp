/*
 * Gives a mod's sections their load addresses in guest memory and then fills that memory, so
 * place_sections has to succeed before load_sections, which takes destinations and pointer shifts
 * from those addresses.
 */
#include "N64Trelix/placement.hpp"

#include "guest/memory.hpp"

namespace N64Trelix {

bool place_sections(TranslationContext& context, u32& address, u32 end) {
    constexpr u32 alignment = 16, gap = 1024;
    u64 next = address;
    for (CodeSection& section : context.sections) {
        const u64 size = u64(section.size) + section.bss_size;
        if (section.fixed_address) {
            if (section.vram < fixed_sections_start || section.vram + size > fixed_sections_end) return false;
            section.load_address = section.vram;
            continue;
        }
        // Keeps the low four bits only if `next` is a multiple of 16 here, so the caller's address
        // has to start as one.
        next += section.vram % alignment; // halves of addresses are only right together when the lowest bits stay
        if (next + size > end) return false;
        section.load_address = u32(next);
        // An end at 0x81000123 is rounded up to 0x81000130, and the gap makes it 0x81000530.
        next = ((next + size + alignment - 1) & -u64(alignment)) + gap;
    }
    address = u32(next);
    return true;
}

void load_sections(const TranslationContext& context) {
    for (const CodeSection& section : context.sections) {
        guest::write_bytes(section.load_address, std::span(context.rom).subspan(section.rom_offset, section.size));
        guest::fill_memory(section.load_address + section.size, 0, section.bss_size);
        for (const SectionReloc& reloc : section.relocs) {
            if (reloc.type != RelocType::word || reloc.reference) continue;
            const CodeSection& target = context.sections[reloc.target_section];
            u8* word = guest::host(reloc.address - section.vram + section.load_address);
            // Adds the distance the target moved; unsigned wraparound makes that right for moves
            // downward too.
            guest::store<u32>(word, guest::load<u32>(word) + target.load_address - target.vram);
        }
    }
}

} // namespace N64Trelix
