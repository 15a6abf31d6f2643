/// The driver's work at each tick: 60 times a second, in the middle of the synthesizer's frame, every channel goes on
/// in its streams and tells its voice what changed.
#pragma once

#include "game/sound/driver/stream_commands.hpp"

namespace game {

/// Returns the microseconds until the next tick.
s32 snd_tick(Ptr<SynthClient> client);
GUEST_ROUTINE(0x800E54C0, snd_tick);

// --- starting --------------------------------------------------------------------------------------------------------

extern s32 song_number;                   // of the song that was read last, for what is said about it
u32 snd_song_start(Ptr<SongHeader> song); // its channels are still paused
GUEST_ROUTINE(0x800E6EE0, snd_song_start);
inline constexpr s32 master_channel = -1;
Ptr<SoundChannel> snd_channel_pick(Ptr<SongHeader> song, s32 song_channel);
GUEST_ROUTINE(0x800E6A88, snd_channel_pick);

u32 snd_effect_start(Ptr<EffectTable> table, s32 effect, s16 volume_scale, s16 pan_scale, s32 priority);
GUEST_ROUTINE(0x800E6D38, snd_effect_start);
u32 snd_effect_restart(Ptr<SoundChannel> channel, Ptr<EffectTable> table, s32 effect, s16 volume_scale, s16 pan_scale,
                       s32 priority);
GUEST_ROUTINE(0x800E6C88, snd_effect_restart);

// --- a channel's steps -----------------------------------------------------------------------------------------------

// `voice` is the number of the channel's voice, below 0 when it has none.

/// Runs commands up to the next note, and starts that one.
void snd_stream_step(Ptr<SoundChannel> channel, s32 voice);
GUEST_ROUTINE(0x800E57B0, snd_stream_step);
void snd_volume_stream_step(Ptr<SoundChannel> channel);
GUEST_ROUTINE(0x800E63B4, snd_volume_stream_step);
void snd_bend_stream_step(Ptr<SoundChannel> channel);
GUEST_ROUTINE(0x800E6478, snd_bend_stream_step);

void snd_voice_start(Ptr<SoundChannel> channel, s32 voice); // with the pending wave
GUEST_ROUTINE(0x800E5CFC, snd_voice_start);

void snd_envelope_start(Ptr<SoundChannel> channel);
GUEST_ROUTINE(0x800E5FD8, snd_envelope_start);
void snd_envelope_step(Ptr<SoundChannel> channel);
GUEST_ROUTINE(0x800E6048, snd_envelope_step);
void snd_pan_sweep(Ptr<SoundChannel> channel);
GUEST_ROUTINE(0x800E6240, snd_pan_sweep);
s32 snd_wobble(Ptr<SoundChannel> channel); // semitones, as vibrato
GUEST_ROUTINE(0x800E62F8, snd_wobble);
float snd_vibrato(Ptr<SoundChannel> channel);
GUEST_ROUTINE(0x800E6350, snd_vibrato);

void snd_pitch_update(Ptr<SoundChannel> channel, s32 voice, float offset);
GUEST_ROUTINE(0x800E5ECC, snd_pitch_update);
void snd_volume_update(Ptr<SoundChannel> channel, s32 voice); // and pan, and what goes through the effect
GUEST_ROUTINE(0x800E5D78, snd_volume_update);

// --- numbers ---------------------------------------------------------------------------------------------------------

/// 2 to the power of the octaves, by a series.
float snd_pitch_ratio(float octaves);
GUEST_ROUTINE(0x800E658C, snd_pitch_ratio);
/// A number around 0, less than half the range away.
s32 snd_random(s32 range);
GUEST_ROUTINE(0x800E68B8, snd_random);

/// Coefficients of the series, by their powers.
union PowerSeries {
    u8 bytes[56];
    Array<0x00, double, 4> first_to_fourth;
    Field<0x20, double> constant;
    Field<0x28, double> fifth;
    Field<0x30, double> sixth;
};
inline constexpr Global<0x8011CB70, double> octaves_per_semitone;
inline constexpr Global<0x8011CB78, double> highest_pitch_ratio; // notes above it are silent
inline constexpr Global<0x8011CB80, double> bend_centre;
inline constexpr Global<0x8011CB88, PowerSeries> downward_series; // its result is divided by
inline constexpr Global<0x8011CBC0, PowerSeries> upward_series;

// --- for whoever reads a stream --------------------------------------------------------------------------------------

/// Whether the notes go on where they can be read. If they don't, the channel is given up.
bool has_notes(SoundChannel& channel);
/// What the byte does; null for one that means nothing.
Callback<StreamCommand> command_of(u8 byte);
/// False when the command that comes next ended the stream.
bool run_command(SoundChannel& channel);
/// Takes the next note with its velocity and its length.
u8 take_note(SoundChannel& channel);

void free_channel(SoundChannel& channel);
/// Ends a channel whose data makes no sense, with one line to say so. The others play on.
void give_up(SoundChannel& channel, const char* why);

} // namespace game
