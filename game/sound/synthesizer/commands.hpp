/// Audio lists: the commands of the game's audio microcode, and how they get into a list.
///
///     end = append(end, {audio::clear(aux_left, bytes), audio::clear(aux_right, bytes)});
///
/// The microcode mixes in a small memory of its own; a place is a byte offset in it. Whoever has a list written gives
/// it enough room.
#pragma once

#include "guest/memory.hpp"

#include <initializer_list>

namespace game {
using namespace guest;

struct AudioCommand {
    u32 w1, w0; // so that both are one 64-bit value, with w0 first in guest memory

    constexpr AudioCommand(u32 code, u32 rest, u32 second) : w1(second), w0(code << 24 | (rest & 0xFFFFFF)) {}
    constexpr AudioCommand(u32 code, u32 flags, s32 value, u32 second)
        : AudioCommand(code, (flags & 0xFF) << 16 | u16(value), second) {}
    friend constexpr bool operator==(AudioCommand, AudioCommand) = default;
};

/// Adds commands where the list ends and returns its new end.
Ptr<AudioCommand> append(Ptr<AudioCommand> end, std::initializer_list<AudioCommand> commands);

namespace audio {

template <class T> constexpr u32 physical(Ptr<T> pointer) { return pointer.address & 0x1FFFFFFF; }

// Samples within the microcode's memory.

constexpr AudioCommand clear(u32 place, u32 bytes) { return {0x02, place, bytes}; }
constexpr AudioCommand move(u32 from, u32 to, u32 bytes) { return {0x0A, from, to << 16 | u16(bytes)}; }
/// Adds one buffer to another. The gain's one is 0x8000, so 0x7FFF is the most.
constexpr AudioCommand mix(s32 gain, u32 from, u32 into) { return {0x0C, 0, gain, from << 16 | u16(into)}; }
/// The main buffers, to the first one.
constexpr AudioCommand interleave() { return {0x0D, 0, 0}; }

// Transfers between the microcode's memory and guest memory.

constexpr AudioCommand load(u32 place, u32 bytes, u32 address) { return {0x04, bytes << 12 | place, address}; }
constexpr AudioCommand save(u32 place, u32 bytes, u32 address) { return {0x06, bytes << 12 | place, address}; }

// Sound data. What goes on from call to call is kept in states, which only the microcode knows.

/// The code book for `decode`, or the coefficients for `filter`.
constexpr AudioCommand load_table(Ptr<s16> table, u32 bytes) { return {0x0B, bytes, physical(table)}; }
constexpr AudioCommand set_loop(Ptr<u8> state) { return {0x0F, 0, physical(state)}; }

/// `from_start` begins with a fresh state, `from_loop` with the one that `set_loop` named.
enum Continuation : u32 { from_state = 0, from_start = 1, from_loop = 2 };
/// The input lies in the first buffer, from one of its first 16 bytes on.
constexpr AudioCommand decode(u32 continuation, u32 input, u32 output, u32 bytes, Ptr<u8> state) {
    return {0x01, physical(state), continuation << 28 | (bytes & 0xFFF) << 16 | (input & 0xF) << 12 | (output & 0xFFF)};
}
/// The pitch is the input samples per output sample, times 0x8000. The output is the first buffer or the second.
constexpr AudioCommand resample(u32 continuation, s32 pitch, u32 input, bool to_second, Ptr<u8> state) {
    return {0x05, physical(state), continuation << 30 | u32(u16(pitch)) << 14 | (input & 0xFFF) << 2 | to_second};
}
constexpr AudioCommand filter(u32 continuation, s32 gain, u32 bytes, Ptr<u8> state) {
    return {0x0E, continuation << 16 | bytes, u32(gain >> 8) << 24 | (physical(state) & 0xFFFFFF)};
}

// Volumes, for `mix_voice`. A ramp's rate is what is added to the volume every eight samples, in 65536ths.

constexpr AudioCommand left_start(s32 volume, s32 dry, s32 wet) {
    return {0x09, 0x06, volume, u32(dry) << 16 | u16(wet)};
}
constexpr AudioCommand left_aim(s32 target, u32 rate) { return {0x09, 0x00, target, rate}; }
constexpr AudioCommand right_aim(s32 target, u32 rate) { return {0x09, 0x04, target, rate}; }
/// Adds a voice to its four outputs, with new volumes or with those on their way.
constexpr AudioCommand mix_voice(bool new_volumes, s32 right_start, Ptr<u8> state) {
    return {0x03, new_volumes, right_start, physical(state)};
}

} // namespace audio
} // namespace game
