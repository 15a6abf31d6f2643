/// Blocks of bytes.
#pragma once

#include "guest/routine.hpp"

namespace game {
using namespace guest;

/// The source comes first; the blocks may overlap.
Ptr<u8> move_bytes(Ptr<u8> from, Ptr<u8> to, u32 count);
GUEST_ROUTINE(0x800F5430, move_bytes);
/// Copies upwards byte by byte, whatever overlaps.
Ptr<u8> copy_bytes(Ptr<u8> to, Ptr<u8> from, u32 count);
GUEST_ROUTINE(0x800FBACC, copy_bytes);

void clear_bytes(Ptr<u8> start, u32 count);
GUEST_ROUTINE(0x800F5750, clear_bytes);
void fill_bytes(Ptr<u8> start, s32 count, u8 value);
GUEST_ROUTINE(0x8008EB90, fill_bytes);

/// Whether any byte differs.
bool compare_bytes(Ptr<u8> first, Ptr<u8> second, u32 count);
GUEST_ROUTINE(0x800FB960, compare_bytes);
u16 byte_sum(Ptr<u8> start, s32 count);
GUEST_ROUTINE(0x800F97F0, byte_sum);

} // namespace game
