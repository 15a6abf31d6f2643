/// How the game asks for sounds: by one of 18 channels, each of which plays one sound at a time, and by the number of a
/// song. All calls are cheap; what isn't there is refused without a word.
///
/// Volumes, pans and reverb go from 0 to 127, with 64 in the middle.
#pragma once

#include "guest/routine.hpp"

namespace game {
using namespace guest;

inline constexpr u32 sound_channel_count = 18, song_count = 20;

// Where the cartridge has its sounds, with the room for each in memory.
inline constexpr CartridgeOffset effect_table_place{0xC977F0};
inline constexpr CartridgeOffset song_bank_place{0xC98CE0}, song_samples_place{0xCAA990};
inline constexpr CartridgeOffset effect_bank_place{0xB1BFA0}, effect_samples_place{0xB23860};
inline constexpr u32 effect_table_size = 0x14F0, song_bank_size = 0x11CB0, effect_bank_size = 0x78C0;

inline constexpr GlobalArray<0x8011FC30, u32, sound_channel_count> channel_handles; // of what was started last
inline constexpr Global<0x80111D9C, u32> song_handle;
inline constexpr Global<0x80159A40, s32> sound_count;

inline constexpr GlobalArray<0x80111CA0, CartridgeOffset, song_count> song_starts; // in the cartridge
inline constexpr GlobalArray<0x80111CF0, CartridgeOffset, song_count> song_ends;

// --- set-up ----------------------------------------------------------------------------------------------------------

/// Loads the effects and the samples and starts the sound driver. Once, at boot.
void sound_init();
GUEST_ROUTINE(0x800D2500, sound_init);
void sound_reset_state();
GUEST_ROUTINE(0x800D282C, sound_reset_state);
void sound_reset(); // silence at once
GUEST_ROUTINE(0x800D2868, sound_reset);
void sound_rom_read(CartridgeOffset from, Ptr<u8> to, u32 bytes);
GUEST_ROUTINE(0x800D2674, sound_rom_read);

// --- effects ---------------------------------------------------------------------------------------------------------

/// Plays a sound on a channel, in place of what plays there. False when it didn't start. It is heard from the driver's
/// next tick on; nobody waits for that, or each sound would cost the caller a frame.
bool sound_play(u16 channel, u16 sound, s32 volume, s32 pan, s32 reverb);
GUEST_ROUTINE(0x800D34F4, sound_play);
void sound_stop(u16 channel, u16 fade_length); // in ticks of the driver
GUEST_ROUTINE(0x800D35F4, sound_stop);
void sound_channel_stop_now(u16 channel); // returns when it is silent
GUEST_ROUTINE(0x800D362C, sound_channel_stop_now);
bool sound_channel_is_active(u16 channel);
GUEST_ROUTINE(0x800D34C4, sound_channel_is_active);

bool sound_channel_set_volume(u16 channel, u16 volume);
GUEST_ROUTINE(0x800D3244, sound_channel_set_volume);
bool sound_channel_set_pan(u16 channel, s32 pan);
GUEST_ROUTINE(0x800D33CC, sound_channel_set_pan);
bool sound_channel_set_pitch(u16 channel, float semitones); // up to an octave up or down
GUEST_ROUTINE(0x800D32D0, sound_channel_set_pitch);
bool sound_channel_set_reverb(u16 channel, s32 reverb);
GUEST_ROUTINE(0x800D345C, sound_channel_set_reverb);

// --- songs -----------------------------------------------------------------------------------------------------------

/// Plays a song from its beginning, in place of the one that plays, and returns without waiting for its first tick.
/// False when there is no such song.
bool sound_play_song(u16 song, u16 volume, s32 pan, s32 reverb);
GUEST_ROUTINE(0x800D2FF4, sound_play_song);
void sound_song_stop(s32 fade_length);
GUEST_ROUTINE(0x800D313C, sound_song_stop);
void sound_song_stop_now(); // returns when it is silent
GUEST_ROUTINE(0x800D317C, sound_song_stop_now);
bool sound_song_is_active();
GUEST_ROUTINE(0x800D2FCC, sound_song_is_active);

u16 sound_song_get_volume(); // 128 being as written
GUEST_ROUTINE(0x800D2ECC, sound_song_get_volume);
bool sound_song_set_volume(u16 volume);
GUEST_ROUTINE(0x800D2EF4, sound_song_set_volume);
s32 sound_song_get_pan();
GUEST_ROUTINE(0x800D2DE4, sound_song_get_pan);
bool sound_song_set_pan(s32 pan);
GUEST_ROUTINE(0x800D2E20, sound_song_set_pan);
u16 sound_song_get_tempo(); // 128 being as written
GUEST_ROUTINE(0x800D2D50, sound_song_get_tempo);
bool sound_song_set_tempo(u16 tempo);
GUEST_ROUTINE(0x800D2D78, sound_song_set_tempo);
bool sound_song_set_reverb(s32 reverb);
GUEST_ROUTINE(0x800D2E88, sound_song_set_reverb);

// --- everything ------------------------------------------------------------------------------------------------------

void sound_stop_effects(s32 fade_length);
GUEST_ROUTINE(0x800D36B4, sound_stop_effects);
void sound_stop_songs(s32 fade_length);
GUEST_ROUTINE(0x800D31DC, sound_stop_songs);
void sound_stop_everything(s32 fade_length);
GUEST_ROUTINE(0x800D2A90, sound_stop_everything);
bool sound_any_playing();
GUEST_ROUTINE(0x800D2A70, sound_any_playing);

void sound_set_effect_master_volume(u16 volume);
GUEST_ROUTINE(0x800D31FC, sound_set_effect_master_volume);
void sound_set_song_master_volume(u16 volume);
GUEST_ROUTINE(0x800D2F84, sound_set_song_master_volume);
s32 sound_get_song_master_volume();
GUEST_ROUTINE(0x800D2F60, sound_get_song_master_volume);

/// How pans are taken: in a few steps, not at all, or as they are.
enum class OutputMode : u16 { stereo, mono, fine_stereo };
inline constexpr Global<0x80110E7C, OutputMode> output_mode;

u16 sound_set_output_mode(u16 mode); // returns it, cut to the three that there are
GUEST_ROUTINE(0x800D29E0, sound_set_output_mode);
u16 sound_get_output_mode();
GUEST_ROUTINE(0x800D2A10, sound_get_output_mode);
void sound_apply_output_mode(); // to what plays already
GUEST_ROUTINE(0x800D2A1C, sound_apply_output_mode);
u16 sound_pan_for_output(u16 pan);
GUEST_ROUTINE(0x800D3390, sound_pan_for_output);

// --- the sound of a place --------------------------------------------------------------------------------------------

union Acoustics {
    u8 bytes[6];
    Field<0, s16> reverb; // of effects
    Field<2, u16> filter_preset;
    Field<4, u16> filter_set;
};
inline constexpr GlobalArray<0x80111D40, Acoustics, 15> acoustics;
inline constexpr Global<0x801042B0, s16> selected_acoustics;

void sound_select_acoustics(s16 entry);
GUEST_ROUTINE(0x800D36F8, sound_select_acoustics);
s16 sound_get_acoustics_reverb(); // for sound_play
GUEST_ROUTINE(0x800D36D4, sound_get_acoustics_reverb);

// --- time and chance -------------------------------------------------------------------------------------------------

inline constexpr Global<0x8011B800, double> lowest_sound_pitch; // in semitones
inline constexpr Global<0x8011B808, double> highest_sound_pitch;

inline constexpr Global<0x80110E60, u32> sound_random_state;
inline constexpr Global<0x80110E64, s32> audio_frame_count;
inline constexpr Global<0x80110E68, u64> sound_wait_start;
inline constexpr Global<0x80110E7E, u16> audio_frames_counted;

s32 sound_random(); // from 0 to 0x7FFF
GUEST_ROUTINE(0x800D2724, sound_random);

void sound_frame_tick(); // on each frame of sound
GUEST_ROUTINE(0x800D27FC, sound_frame_tick);
void sound_wait_frame();
GUEST_ROUTINE(0x800D2754, sound_wait_frame);
void sound_wait_frames(s32 count, s32 more);
GUEST_ROUTINE(0x800D27B8, sound_wait_frames);

// Nobody waits for a sound longer than the time allowed from a mark on.
void sound_timeout_start();
GUEST_ROUTINE(0x800D2694, sound_timeout_start);
bool sound_timeout_running();
GUEST_ROUTINE(0x800D26C0, sound_timeout_running);

} // namespace game
