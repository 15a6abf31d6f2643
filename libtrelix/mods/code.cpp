#include "libtrelix/mods/code.hpp"

#include "guest/memory.hpp"

#include <algorithm>

namespace trelix::mods {

std::optional<u32> ModMemory::take(u64 size) {
    if (size == 0) return next;
    constexpr u32 gap = 1024; // between two, for whoever writes a little too far
    const u64 end = ((next + size + 15) & ~u64(15)) + gap;
    if (end > u64(start) + largest) return std::nullopt;
    return std::exchange(next, u32(end));
}

bool ModMemory::take_fixed(u32 address, u64 size) {
    const bool is_free =
        address >= fixed_start && address + size <= fixed_end && std::ranges::none_of(fixed, [&](const Range& other) {
            return address < other.address + other.size && other.address < address + size;
        });
    if (is_free) fixed.push_back({address, u32(size)});
    return is_free;
}

void ModMemory::clear() {
    fixed.push_back({start, used()});
    for (const Range& range : fixed) guest::fill_memory(range.address, 0, range.size);
    fixed.clear();
    next = start;
}

} // namespace trelix::mods
