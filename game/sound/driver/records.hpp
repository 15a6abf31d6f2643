/// What songs, effects and instruments look like in the cartridge, and the channels that play them.
///
/// A note lasts some units of length, 48 of which make a beat; times are in 256ths of a unit. Songs and effects consist
/// of streams of bytes: one of notes and commands, and for the channels of songs two more with the course of the volume
/// and of the pitch. Offsets count from the record they stand in, and become addresses when it is used first.
#pragma once

#include "game/sound/synthesizer/wave_table.hpp"

namespace game {

// --- in the cartridge ------------------------------------------------------------------------------------------------

union EnvelopeRecord {
    u8 bytes[7];
    Field<0, u8> speed;
    Field<1, u8> start; // levels go up to 127
    Field<2, u8> attack_length;
    Field<3, u8> peak;
    Field<4, u8> decay_length;
    Field<5, u8> sustain;
    Field<6, u8> release_length;
};
static_assert(fits(&EnvelopeRecord::speed, &EnvelopeRecord::start, &EnvelopeRecord::attack_length,
                   &EnvelopeRecord::peak, &EnvelopeRecord::decay_length, &EnvelopeRecord::sustain,
                   &EnvelopeRecord::release_length));

/// What a note means while a channel plays drums.
union DrumRecord {
    u8 bytes[6];
    Field<0, u16> instrument;
    Field<2, u16> envelope;
    Field<4, u8> pan; // times 2
    Field<5, u8> note;
};
static_assert(fits(&DrumRecord::instrument, &DrumRecord::envelope, &DrumRecord::pan, &DrumRecord::note));

union SongHeader {
    static constexpr u32 room = 0xE400; // that the game has for a song

    u8 bytes[44];
    Field<0x04, s32> channel_count;
    Field<0x08, u32> id;
    Field<0x0C, Ptr<Ptr<u8>>> notes; // a stream for each channel, null where there is none
    Field<0x10, Ptr<Ptr<u8>>> volumes;
    Field<0x14, Ptr<Ptr<u8>>> bends;
    Field<0x18, Ptr<EnvelopeRecord>> envelopes;
    Field<0x1C, Ptr<DrumRecord>> drums;
    Field<0x20, Ptr<u16>> instruments; // the wave of each
    Field<0x24, Ptr<u8>> master;       // a stream for what concerns the whole song
    Field<0x28, u32> is_set_up;
};
static_assert(fits(&SongHeader::channel_count, &SongHeader::id, &SongHeader::notes, &SongHeader::volumes,
                   &SongHeader::bends, &SongHeader::envelopes, &SongHeader::drums, &SongHeader::instruments,
                   &SongHeader::master, &SongHeader::is_set_up));
inline constexpr u16 no_wave = 0xFFFF; // of an instrument that is silent

/// Its instruments are numbered by wave, or through a table like that of songs.
union SoundBank {
    static constexpr u32 room = 0x12000;
    enum Flags : u32 { set_up = 0x80000000 };

    u8 bytes[44];
    Field<0x10, u32> flags;
    Field<0x20, s32> wave_count;
    // In the cartridge. A table with the waves' addresses follows the header, or a pointer to it does.
    Field<0x24, Ptr<s8>> semitones; // of each wave: 48 more than to add to notes
    Field<0x28, Ptr<u8>> fractions; // of semitones
    // Once set up.
    Field<0x24, Ptr<Ptr<WaveTable>>> waves;
    Field<0x28, Ptr<float>> tunings; // semitones and fractions
};
static_assert(fits(&SoundBank::flags, &SoundBank::wave_count, &SoundBank::waves, &SoundBank::tunings));

union EffectEntry {
    u8 bytes[8];
    Field<0, Ptr<u8>> notes;
    Field<4, s32> priority;
};

union EffectTable {
    u8 bytes[24];
    Field<0x00, s32> stream_count;
    Field<0x04, s32> effect_count; // those that the game starts; the rest are started by streams
    Field<0x08, u32> id;
    Field<0x0C, u32> is_set_up;
    Field<0x10, Ptr<SoundBank>> bank; // null: the default one
    Field<0x14, Ptr<u16>> instruments;

    Ptr<EffectEntry> entries() const { return (pointer_to(*this) + 1).as<EffectEntry>(); }
};
static_assert(fits(&EffectTable::stream_count, &EffectTable::effect_count, &EffectTable::id, &EffectTable::is_set_up,
                   &EffectTable::bank, &EffectTable::instruments));

// --- channels --------------------------------------------------------------------------------------------------------

enum class EnvelopePhase : u8 { none, attack, decay, sustain, release, ended };

union SoundChannel {
    enum Flags : u32 { paused = 1, markers_reported = 2 };
    static constexpr u32 deepest_loop = 4;
    static constexpr u16 held = 0x7FFF; // length of a note that lasts until the sound is stopped

    u8 bytes[316];
    Field<0x00, u32> flags;
    Field<0x04, Ptr<u8>> notes;               // where the stream goes on; null: the channel is free
    Field<0x08, Ptr<WaveTable>> pending_wave; // to start at the next tick
    Field<0x0C, u32> time;
    Field<0x10, s32> fade;        // ticks left, -1 when it doesn't fade
    Field<0x14, u32> next_volume; // times of what comes next in the streams
    Field<0x18, u32> next_bend;
    Field<0x3C, u32> next_note;
    Field<0x1C, s32> fade_length;
    Field<0x44, u32> handle; // what its song or effect is known by
    Field<0x48, s32> priority;
    Field<0x74, Ptr<SongHeader>> song;     // null: it plays an effect
    Field<0x78, Ptr<EffectTable>> effects; // null: it plays a song
    Field<0x7C, Ptr<SoundBank>> bank;
    Field<0xA6, u16> effect;
    Field<0xC9, bool> sounding; // whether its voice plays

    // Streams.
    Field<0x34, Ptr<u8>> bends; // null: none
    Field<0x38, Ptr<u8>> volumes;
    Field<0x80, Ptr<u8>> notes_start;
    Field<0x88, Ptr<u8>> bends_start;
    Field<0x8C, Ptr<u8>> volumes_start;
    Field<0xA2, u16> volume_countdown; // units for which the value stays
    Field<0xA4, u16> bend_countdown;
    Field<0xDB, u8> loop_depth;
    Array<0xE0, Ptr<u8>, deepest_loop> loop_notes;
    Array<0xF0, Ptr<u8>, deepest_loop> loop_volumes;
    Array<0x100, Ptr<u8>, deepest_loop> loop_bends;
    Array<0x110, u16, deepest_loop> loop_volume_countdowns;
    Array<0x118, u16, deepest_loop> loop_bend_countdowns;
    Array<0x120, u8, deepest_loop> loop_counts;
    Array<0x124, u8, deepest_loop> loop_channel_volumes;
    Array<0x128, float, deepest_loop> loop_bend_values;

    // Tempo and the current note.
    Field<0x98, u16> tempo_scale;  // 128: as written
    Field<0x9C, u16> scaled_tempo; // time that passes in a tick
    Field<0xA8, u16> tempo;
    Field<0x40, u32> note_start;
    Field<0x9A, u16> note_length;     // in units
    Field<0xAA, u16> note_age;        // in units
    Field<0xAC, u16> fixed_length;    // 0: the stream tells each note's
    Field<0xB7, bool> length_follows; // for one note, in spite of a fixed length
    Field<0xAE, u16> instrument;
    Field<0x84, Ptr<DrumRecord>> drums; // null: notes are notes
    Field<0xD6, bool> envelope_held;    // notes don't start it again
    Field<0xD7, bool> legato;           // notes don't start the sample again

    // Pitch, in semitones.
    Field<0x24, float> bend; // value times range
    Field<0x70, float> bend_value;
    Field<0x6C, float> bend_range;
    Field<0x28, float> last_pitch; // what the voice was told
    Field<0x2C, float> target_pitch;
    Field<0x30, float> pitch_offset; // the stream's and the game's
    Field<0x90, float> stream_pitch_offset;
    Field<0x4C, float> previous_pitch; // that the note glides away from
    Field<0x50, float> glide_pitch;
    Field<0xB8, u8> portamento; // units that gliding takes
    Field<0xB9, s8> transpose;
    Field<0xBA, bool> transpose_ignored;
    Field<0x20, float> vibrato_depth;
    Field<0x68, float> vibrato_offset;
    Field<0xB6, u8> vibrato_delay;   // in units
    Field<0xD5, u8> vibrato_speed;   // 0: none
    Field<0xDC, float> vibrato_step; // angle in a unit
    Field<0xCE, u8> wobble_on;       // ticks with the offset, 0: none
    Field<0xCF, u8> wobble_off;
    Field<0xD8, s8> wobble_amount;
    Field<0xD0, u8> wobble_countdown;
    Field<0xD1, s8> wobble_offset;

    // Volume: the product of all of these.
    Field<0xBC, u8> volume;
    Field<0xC4, u8> envelope_level;
    Field<0xBB, u8> velocity;
    Field<0x9E, s16> volume_scale;      // 128: as written
    Field<0xA0, u16> last_volume;       // what the voice was told
    Field<0xD2, bool> velocity_follows; // each note
    Field<0xD3, u8> default_velocity;

    // The envelope; its lengths are in units times its speed.
    Field<0xC3, EnvelopePhase> envelope_phase;
    Field<0xBF, u8> envelope_speed;
    Field<0xC5, u8> note_speed;     // of the envelope that runs
    Field<0x64, u32> inverse_speed; // 1024ths
    Field<0xC0, u8> start_level;
    Field<0xC1, u8> peak_level;
    Field<0xC2, u8> sustain_level;
    Field<0xC6, u8> attack_length;
    Field<0xC7, u8> decay_length;
    Field<0xC8, u8> release_length;
    Field<0x58, float> attack_step; // what the level changes by in a unit
    Field<0x5C, float> decay_step;
    Field<0x60, float> release_step; // a part of the level at the release
    Field<0xCD, u8> release_level;
    Field<0x54, u32> release_time;
    Field<0xB2, u16> release_after_start; // in units; 0: it goes by the note's end
    Field<0xB4, u16> release_before_end;

    // Pan and effect.
    Field<0xB0, s16> pan_scale; // 128: as written
    Field<0xBD, u8> pan;
    Field<0xBE, u8> last_pan; // what the voice was told; 255: tell it again
    Field<0x94, u32> next_sweep;
    Field<0xD4, u8> sweep_speed; // 64ths of a step in a unit; 0: no sweep
    Field<0xD9, u8> sweep_phase;
    Field<0xDA, bool> sweeps_down;
    Field<0xCA, u8> effect_send;
    Field<0xCB, u8> least_effect_send;
    Field<0xCC, u8> last_effect_send;
};
static_assert(fits(
    &SoundChannel::flags, &SoundChannel::notes, &SoundChannel::pending_wave, &SoundChannel::time, &SoundChannel::fade,
    &SoundChannel::next_volume, &SoundChannel::next_bend, &SoundChannel::fade_length, &SoundChannel::vibrato_depth,
    &SoundChannel::bend, &SoundChannel::last_pitch, &SoundChannel::target_pitch, &SoundChannel::pitch_offset,
    &SoundChannel::bends, &SoundChannel::volumes, &SoundChannel::next_note, &SoundChannel::note_start,
    &SoundChannel::handle, &SoundChannel::priority, &SoundChannel::previous_pitch, &SoundChannel::glide_pitch,
    &SoundChannel::release_time, &SoundChannel::attack_step, &SoundChannel::decay_step, &SoundChannel::release_step,
    &SoundChannel::inverse_speed, &SoundChannel::vibrato_offset, &SoundChannel::bend_range, &SoundChannel::bend_value,
    &SoundChannel::song, &SoundChannel::effects, &SoundChannel::bank, &SoundChannel::notes_start, &SoundChannel::drums,
    &SoundChannel::bends_start, &SoundChannel::volumes_start, &SoundChannel::stream_pitch_offset,
    &SoundChannel::next_sweep, &SoundChannel::tempo_scale, &SoundChannel::note_length, &SoundChannel::scaled_tempo,
    &SoundChannel::volume_scale, &SoundChannel::last_volume, &SoundChannel::volume_countdown,
    &SoundChannel::bend_countdown, &SoundChannel::effect, &SoundChannel::tempo, &SoundChannel::note_age,
    &SoundChannel::fixed_length, &SoundChannel::instrument, &SoundChannel::pan_scale,
    &SoundChannel::release_after_start, &SoundChannel::release_before_end, &SoundChannel::vibrato_delay,
    &SoundChannel::length_follows, &SoundChannel::portamento, &SoundChannel::transpose,
    &SoundChannel::transpose_ignored, &SoundChannel::velocity, &SoundChannel::volume, &SoundChannel::pan,
    &SoundChannel::last_pan, &SoundChannel::envelope_speed, &SoundChannel::start_level, &SoundChannel::peak_level,
    &SoundChannel::sustain_level, &SoundChannel::envelope_phase, &SoundChannel::envelope_level,
    &SoundChannel::note_speed, &SoundChannel::attack_length, &SoundChannel::decay_length, &SoundChannel::release_length,
    &SoundChannel::sounding, &SoundChannel::effect_send, &SoundChannel::least_effect_send,
    &SoundChannel::last_effect_send, &SoundChannel::release_level, &SoundChannel::wobble_on, &SoundChannel::wobble_off,
    &SoundChannel::wobble_countdown, &SoundChannel::wobble_offset, &SoundChannel::velocity_follows,
    &SoundChannel::default_velocity, &SoundChannel::sweep_speed, &SoundChannel::vibrato_speed,
    &SoundChannel::envelope_held, &SoundChannel::legato, &SoundChannel::wobble_amount, &SoundChannel::sweep_phase,
    &SoundChannel::sweeps_down, &SoundChannel::loop_depth, &SoundChannel::vibrato_step, &SoundChannel::loop_notes,
    &SoundChannel::loop_volumes, &SoundChannel::loop_bends, &SoundChannel::loop_volume_countdowns,
    &SoundChannel::loop_bend_countdowns, &SoundChannel::loop_counts, &SoundChannel::loop_channel_volumes,
    &SoundChannel::loop_bend_values));

} // namespace game
