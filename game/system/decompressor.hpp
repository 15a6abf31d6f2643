/// Unpacks the game's packed blocks: a stream of bits with plain bytes and references to what came out before.
#pragma once

#include "guest/routine.hpp"

namespace game {
using namespace guest;

/// Unpacks a block and returns its size. Whatever the block holds, nothing behind it is read and nothing behind the
/// room is written; without a room, nothing behind the memory it is in, the game's or mods'.
u32 decompress_block(Ptr<u8> packed, u32 packed_size, Ptr<u8> destination, u32 room = console_memory_size);
bool decompressed_all(); // whether the last one ended by itself, and had room

// --- the game's own way in, for callers who trust their data: only where the memory ends does it stop ----------------

union Decompressor {
    u8 bytes[16];
    Field<0x0, Ptr<u8>> source;
    Field<0x4, Ptr<u8>> destination;
    Field<0x8, u8> next_bit; // in the byte; the first one fetches a new byte
    Field<0xC, u32> current_byte;
};
static_assert(fits(&Decompressor::source, &Decompressor::destination, &Decompressor::next_bit,
                   &Decompressor::current_byte));

u8 decompress_init(Ptr<Decompressor> state, Ptr<u8> source, Ptr<u8> destination);
GUEST_ROUTINE(0x80071E90, decompress_init);
/// Afterwards the destination stands behind the last byte.
s32 decompress_run(Ptr<Decompressor> state);
GUEST_ROUTINE(0x80071FE0, decompress_run);

u32 decompress_read_bit(Ptr<Decompressor> state);
GUEST_ROUTINE(0x80071EA8, decompress_read_bit);
u32 decompress_read_bits(Ptr<Decompressor> state, u32 count);
GUEST_ROUTINE(0x80071F0C, decompress_read_bits);
u8 decompress_fetch_byte(Ptr<Decompressor> state);
GUEST_ROUTINE(0x80071FAC, decompress_fetch_byte);
Ptr<u8> decompress_put_byte(u8 byte, Ptr<Decompressor> state);
GUEST_ROUTINE(0x80071FC0, decompress_put_byte);

inline constexpr GlobalArray<0x801C7060, u8, 0x4000> decompress_window; // the last bytes that came out

} // namespace game
