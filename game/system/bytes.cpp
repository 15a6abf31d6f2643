/*
 * Copies, fills, compares and sums blocks of guest memory, byte by byte where the order or the
 * values count.
 */
#include "game/system/bytes.hpp"

namespace game {

Ptr<u8> move_bytes(Ptr<u8> from, Ptr<u8> to, u32 count) {
    copy_memory(to.address, from.address, count);
    return to;
}

Ptr<u8> copy_bytes(Ptr<u8> to, Ptr<u8> from, u32 count) {
    // With `to` one byte after `from`, the first byte spreads over the whole block.
    for (u32 i = 0; i < count; ++i) to[i] = from[i];
    return to;
}

void clear_bytes(Ptr<u8> start, u32 count) { fill_memory(start.address, 0, count); }

void fill_bytes(Ptr<u8> start, s32 count, u8 value) {
    // As u32 a negative count would be huge.
    if (count > 0) fill_memory(start.address, value, u32(count));
}

bool compare_bytes(Ptr<u8> first, Ptr<u8> second, u32 count) {
    for (u32 i = 0; i < count; ++i)
        if (first[i] != second[i]) return true;
    return false;
}

u16 byte_sum(Ptr<u8> start, s32 count) {
    u16 sum = 0;
    // Wraps at 65536: 258 bytes of 255 give 254.
    for (s32 i = 0; i < count; ++i) sum += start[i];
    return sum;
}

extern const std::span<const RoutineEntry> byte_routines{
    routines<move_bytes, copy_bytes, clear_bytes, fill_bytes, compare_bytes, byte_sum>};

} // namespace game
