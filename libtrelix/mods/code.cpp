/*
 * Hands out guest memory for mods' code and data from one rising mark, and keeps sections with
 * fixed addresses from overlapping one another.
 */
#include "libtrelix/mods/code.hpp"

#include "N64Trelix/placement.hpp"
#include "guest/memory.hpp"

#include <algorithm>

namespace trelix::mods {

std::optional<u32> ModMemory::take(u32 size) {
    if (u64(next) + size > u64(start) + largest) return std::nullopt;
    // The next piece begins on a multiple of 16: from 0x1000, a size of 0x11 moves the mark to
    // 0x1020.
    return std::exchange(next, (next + size + 15) & ~15u);
}

bool ModMemory::place(N64Trelix::TranslationContext& code) {
    if (!N64Trelix::place_sections(code, next, start + largest)) return false;
    for (const N64Trelix::CodeSection& section : code.sections) {
        if (!section.fixed_address) continue;
        const Range range{section.load_address, section.size + section.bss_size};
        const bool is_taken = std::ranges::any_of(fixed, [&](const Range& other) {
            // Ranges that merely touch don't collide. Sections of the same mod are compared with
            // each other too.
            return other.address < range.address + range.size && range.address < other.address + other.size;
        });
        if (is_taken) return false;
        fixed.push_back(range);
    }
    return true;
}

void ModMemory::clear() {
    fixed.push_back({start, used()});
    for (const Range& range : fixed) guest::fill_memory(range.address, 0, range.size);
    fixed.clear();
    next = start;
}

} // namespace trelix::mods
