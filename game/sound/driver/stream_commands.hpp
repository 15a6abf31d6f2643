/// The commands of note streams. Each is told where its operands lie and returns where the stream goes on; null ends
/// it. Which byte means which command is a table of the cartridge's.
#pragma once

#include "game/sound/driver/driver.hpp"

namespace game {

using StreamCommand = Ptr<u8>(Ptr<SoundChannel> channel, Ptr<u8> operands);
inline constexpr GlobalArray<0x80112BA0, Callback<StreamCommand>, 74> stream_commands; // from byte 0x80 on

/// Reads a stream's numbers one after the other.
struct StreamReader {
    Ptr<u8> at;

    u8 byte() { return *at++; }
    u16 halfword() {
        const u8 high = byte();
        return u16(high << 8 | byte());
    }
    /// Up to 127 in a byte, up to 32767 in two.
    u16 number() {
        const u8 first = byte();
        return first < 0x80 ? first : u16((first & 0x7F) << 8 | byte());
    }
};

// --- the stream's course ---------------------------------------------------------------------------------------------

StreamCommand snd_cmd_end;
GUEST_ROUTINE(0x800E71A0, snd_cmd_end);
StreamCommand snd_cmd_loop_start; // how often, 255: for ever
GUEST_ROUTINE(0x800E7644, snd_cmd_loop_start);
StreamCommand snd_cmd_loop_end;
GUEST_ROUTINE(0x800E76B0, snd_cmd_loop_end);
StreamCommand snd_cmd_jump; // halfwords: where the streams of notes, volumes and bends go on
GUEST_ROUTINE(0x800E7828, snd_cmd_jump);
StreamCommand snd_cmd_marker; // number, value: for the game
GUEST_ROUTINE(0x800E7B08, snd_cmd_marker);
StreamCommand snd_cmd_start_effect; // number of an effect that joins in
GUEST_ROUTINE(0x800E79A8, snd_cmd_start_effect);
StreamCommand snd_cmd_skip1;
GUEST_ROUTINE(0x800E7820, snd_cmd_skip1);
StreamCommand snd_cmd_skip2;
GUEST_ROUTINE(0x800E77C4, snd_cmd_skip2);

// --- tempo and lengths -----------------------------------------------------------------------------------------------

StreamCommand snd_cmd_tempo; // beats a minute, for the whole song
GUEST_ROUTINE(0x800E7344, snd_cmd_tempo);
StreamCommand snd_cmd_fixed_length; // for all notes from here on
GUEST_ROUTINE(0x800E7554, snd_cmd_fixed_length);
StreamCommand snd_cmd_fixed_length_off;
GUEST_ROUTINE(0x800E7B78, snd_cmd_fixed_length_off);
StreamCommand snd_cmd_next_length; // one note tells its own
GUEST_ROUTINE(0x800E7584, snd_cmd_next_length);

// --- instruments -----------------------------------------------------------------------------------------------------

StreamCommand snd_cmd_instrument;
GUEST_ROUTINE(0x800E71C0, snd_cmd_instrument);
StreamCommand snd_cmd_drums; // notes mean the song's drums, from this one on
GUEST_ROUTINE(0x800E77CC, snd_cmd_drums);
StreamCommand snd_cmd_drums_off;
GUEST_ROUTINE(0x800E7814, snd_cmd_drums_off);
StreamCommand snd_cmd_legato_on; // notes go on with the sample that plays
GUEST_ROUTINE(0x800E7628, snd_cmd_legato_on);
StreamCommand snd_cmd_legato_off;
GUEST_ROUTINE(0x800E7638, snd_cmd_legato_off);

StreamCommand snd_cmd_envelope; // an EnvelopeRecord
GUEST_ROUTINE(0x800E721C, snd_cmd_envelope);
StreamCommand snd_cmd_envelope_index; // one of the song's
GUEST_ROUTINE(0x800E4100, snd_cmd_envelope_index);
StreamCommand snd_cmd_envelope_hold; // notes go on with the envelope that runs
GUEST_ROUTINE(0x800E760C, snd_cmd_envelope_hold);
StreamCommand snd_cmd_envelope_retrigger;
GUEST_ROUTINE(0x800E761C, snd_cmd_envelope_retrigger);
StreamCommand snd_cmd_release_before_end; // units
GUEST_ROUTINE(0x800E7428, snd_cmd_release_before_end);
StreamCommand snd_cmd_release_after_start; // units, a halfword
GUEST_ROUTINE(0x800E743C, snd_cmd_release_after_start);

inline constexpr Global<0x8011CB68, double> one_for_drum_envelopes;
inline constexpr Global<0x8011CC00, double> one_for_envelopes;
void set_envelope(SoundChannel& channel, Ptr<EnvelopeRecord> envelope, double one);

// --- pitch -----------------------------------------------------------------------------------------------------------

StreamCommand snd_cmd_transpose;
GUEST_ROUTINE(0x800E7594, snd_cmd_transpose);
StreamCommand snd_cmd_transpose_ignore;
GUEST_ROUTINE(0x800E75A4, snd_cmd_transpose_ignore);
StreamCommand snd_cmd_random_transpose; // range, centre
GUEST_ROUTINE(0x800E78A8, snd_cmd_random_transpose);
StreamCommand snd_cmd_pitch_offset;
GUEST_ROUTINE(0x800E75B4, snd_cmd_pitch_offset);
StreamCommand snd_cmd_bend_range;
GUEST_ROUTINE(0x800E7A78, snd_cmd_bend_range);
StreamCommand snd_cmd_portamento; // units
GUEST_ROUTINE(0x800E71F0, snd_cmd_portamento);
StreamCommand snd_cmd_portamento_off;
GUEST_ROUTINE(0x800E7210, snd_cmd_portamento_off);
StreamCommand snd_cmd_vibrato_up; // delay, units of a swing, depth
GUEST_ROUTINE(0x800E7460, snd_cmd_vibrato_up);
StreamCommand snd_cmd_vibrato_down;
GUEST_ROUTINE(0x800E74D0, snd_cmd_vibrato_down);
StreamCommand snd_cmd_vibrato_off;
GUEST_ROUTINE(0x800E7544, snd_cmd_vibrato_off);
StreamCommand snd_cmd_wobble; // semitones, ticks with them, ticks without
GUEST_ROUTINE(0x800E774C, snd_cmd_wobble);
StreamCommand snd_cmd_wobble_off;
GUEST_ROUTINE(0x800E7774, snd_cmd_wobble_off);

// The divisor of the depth, and a whole turn, in this order or the other.
inline constexpr GlobalArray<0x8011CC08, double, 2> vibrato_up_constants;
inline constexpr GlobalArray<0x8011CC18, double, 2> vibrato_down_constants;
inline constexpr Global<0x8011CC28, double> pitch_offset_divisor;
inline constexpr Global<0x8011CC30, double> bend_range_unit;

// --- volume, pan and effect ------------------------------------------------------------------------------------------

StreamCommand snd_cmd_volume;
GUEST_ROUTINE(0x800E7998, snd_cmd_volume);
StreamCommand snd_cmd_random_volume; // range, centre
GUEST_ROUTINE(0x800E78F8, snd_cmd_random_volume);
StreamCommand snd_cmd_velocity; // for all notes from here on
GUEST_ROUTINE(0x800E779C, snd_cmd_velocity);
StreamCommand snd_cmd_velocity_on; // each note tells its own
GUEST_ROUTINE(0x800E7780, snd_cmd_velocity_on);
StreamCommand snd_cmd_velocity_off;
GUEST_ROUTINE(0x800E7790, snd_cmd_velocity_off);
StreamCommand snd_cmd_pan; // times 2
GUEST_ROUTINE(0x800E77B0, snd_cmd_pan);
StreamCommand snd_cmd_random_pan; // range, centre
GUEST_ROUTINE(0x800E7948, snd_cmd_random_pan);
StreamCommand snd_cmd_pan_sweep; // 64ths of a step in a unit
GUEST_ROUTINE(0x800E7AB4, snd_cmd_pan_sweep);
StreamCommand snd_cmd_fx_send;
GUEST_ROUTINE(0x800E7898, snd_cmd_fx_send);
StreamCommand snd_cmd_fx_preset; // where songs may choose it
GUEST_ROUTINE(0x800E7AC4, snd_cmd_fx_preset);

} // namespace game
