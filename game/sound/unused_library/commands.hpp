/// The commands that the library's own microcode takes in another form than the game's. It keeps in mind which buffers
/// are in use, and how much of them.
#pragma once

#include "game/sound/synthesizer/commands.hpp"

namespace game::audio {

constexpr AudioCommand begin_sub_frame() { return {0x07, 0, 0}; }
constexpr AudioCommand interleave(u32 left, u32 right) { return {0x0D, 0, left << 16 | u16(right)}; }

// Buffers: what the commands after them read, write and how much of it.

constexpr AudioCommand use_buffers(s32 input, u32 output, u32 bytes) {
    return {0x08, 0, input, output << 16 | u16(bytes)};
}
constexpr AudioCommand use_length(u32 bytes) { return use_buffers(0, 0, bytes); }
/// The other three outputs of a voice, besides the one for the left speaker.
constexpr AudioCommand use_voice_outputs(s32 right, u32 aux_left, u32 aux_right) {
    return {0x08, 0x08, right, aux_left << 16 | u16(aux_right)};
}

// What is done with them.

constexpr AudioCommand load(u32 address) { return {0x04, 0, address}; }
constexpr AudioCommand save(u32 address) { return {0x06, 0, address}; }
constexpr AudioCommand decode(u32 continuation, Ptr<u8> state) { return {0x01, continuation, 0, physical(state)}; }
constexpr AudioCommand resample(u32 continuation, s32 pitch, Ptr<u8> state) {
    return {0x05, continuation, pitch, physical(state)};
}
constexpr AudioCommand filter(u32 continuation, s32 gain, Ptr<u8> state) {
    return {0x0E, continuation, gain, physical(state)};
}

// Volumes, for `mix_voice`.

constexpr AudioCommand left_volume(s32 volume) { return {0x09, 0x06, volume, 0}; }
constexpr AudioCommand right_volume(s32 volume) { return {0x09, 0x04, volume, 0}; }
/// Where the volume goes, and by which factor it is multiplied every eight samples, in 65536ths.
constexpr AudioCommand left_ramp(s32 target, u32 rate) { return {0x09, 0x02, target, rate}; }
constexpr AudioCommand right_ramp(s32 target, u32 rate) { return {0x09, 0x00, target, rate}; }
constexpr AudioCommand effect_mix(s32 dry, s32 wet) { return {0x09, 0x08, dry, u16(wet)}; }
constexpr AudioCommand mix_voice(bool new_volumes, Ptr<u8> state) {
    return {0x03, 0x08u | new_volumes, 0, physical(state)};
}

} // namespace game::audio
