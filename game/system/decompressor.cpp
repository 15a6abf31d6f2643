/*
 * Unpacks a bit stream whose items are either a plain byte or a reference into a ring of recent
 * output. decompress_block sets this thread's limits and then runs decompress_init and
 * decompress_run; whoever calls those two directly gets the default limits, the end of memory.
 * Input passes through decompress_fetch_byte and output through decompress_put_byte, which check
 * the limits and clear were_kept when one is hit.
 */
#include "game/system/decompressor.hpp"

#include <algorithm>

namespace game {
namespace {

// has_ended tests for equality with this. Places advance one byte at a time, so a block that
// begins below can't step past it, and one that begins above never meets it.
constexpr u32 game_memory_end = memory_start + console_memory_size;
constexpr u32 memory_end = memory_start + usable_memory_size; // mods have theirs behind the game's

/// What begins in the game's memory doesn't run on into theirs.
bool has_ended(Ptr<u8> place, u32 end) { return place.address >= end || place.address == game_memory_end; }

struct Limits {
    u32 source_end = memory_end, destination_end = memory_end;
};
constinit thread_local Limits limits;
constinit thread_local bool were_kept = true;

/// The window, and where the next byte goes into it.
struct Window {
    s32 place = 1; // references to 0 end the stream
    // The remainder lets a reference run over the end of the ring: after 0x3FFF comes place 0.
    u8 operator[](u32 at) const { return decompress_window[at % decompress_window.count]; }
    void put(u8 byte) {
        decompress_window[u32(place)] = byte;
        place = (place + 1) % s32(decompress_window.count);
    }
};

} // namespace

u8 decompress_init(Ptr<Decompressor> state, Ptr<u8> source, Ptr<u8> destination) {
    state->source = source;
    state->destination = destination;
    state->current_byte = 0;
    state->next_bit = 0x80;
    return state->next_bit;
}

s32 decompress_run(Ptr<Decompressor> state) {
    Window window;
    const auto put = [&](u8 byte) {
        decompress_put_byte(byte, state);
        window.put(byte);
    };
    while (true) {
        if (decompress_read_bit(state) != 0) {
            put(u8(decompress_read_bits(state, 8)));
            continue;
        }
        // A place in the window, not a distance back. A reference takes 1 + 14 + 4 = 19 bits and a
        // plain byte 9, so two bytes are cheaper plain (18 bits); lengths therefore run from 3 to
        // 18.
        const u32 from = decompress_read_bits(state, 14);
        if (from == 0) return 0;
        const u32 length = decompress_read_bits(state, 4) + 3;
        // Each byte enters the window before the next is read, so a reference may overlap its own
        // output: with one byte out, at place 1, a reference to 1 of length 3 repeats it three
        // times.
        for (u32 i = 0; i < length; ++i) put(window[from + i]);
    }
}

u32 decompress_block(Ptr<u8> packed, u32 packed_size, Ptr<u8> destination, u32 room) {
    const Restore<Limits> outer(
        limits, {std::min(packed.address + packed_size, memory_end), std::min(destination.address + room, memory_end)});
    were_kept = true;
    const Local<Decompressor> state;
    decompress_init(state, packed, destination);
    decompress_run(state);
    return u32(state->destination - destination);
}
bool decompressed_all() { return were_kept; }

// Takes the highest bit first: 0xA0 gives 1, 0, 1 and then five zeros.
u32 decompress_read_bit(Ptr<Decompressor> state) {
    const u8 bit = state->next_bit;
    if (bit == 0x80) state->current_byte = decompress_fetch_byte(state);
    state->next_bit = bit > 1 ? bit >> 1 : 0x80;
    return (state->current_byte & bit) != 0;
}
u32 decompress_read_bits(Ptr<Decompressor> state, u32 count) {
    u32 bits = 0;
    for (; count > 0; --count) bits = bits << 1 | decompress_read_bit(state);
    return bits;
}

u8 decompress_fetch_byte(Ptr<Decompressor> state) {
    const Ptr<u8> source = state->source;
    if (has_ended(source, limits.source_end)) {
        were_kept = false;
        return 0; // zeros end the stream
    }
    state->source = source + 1;
    return *source;
}
Ptr<u8> decompress_put_byte(u8 byte, Ptr<Decompressor> state) {
    const Ptr<u8> destination = state->destination;
    // Bytes without room are dropped and the destination stays, but decompress_run still follows
    // the stream to its end.
    if (has_ended(destination, limits.destination_end)) {
        were_kept = false;
        return destination;
    }
    *destination = byte;
    return state->destination = destination + 1;
}

extern const std::span<const RoutineEntry> decompressor_routines{
    routines<decompress_init, decompress_run, decompress_read_bit, decompress_read_bits, decompress_fetch_byte,
             decompress_put_byte>};

} // namespace game
