/// What the game can have the sound driver do. A handle stands for a song or an effect from its start on, and 0 for
/// none. What acts on a handle acts on all its channels, and returns how many these are.
#pragma once

#include "game/sound/driver/driver.hpp"

namespace game {

// --- starting and stopping -------------------------------------------------------------------------------------------

u32 snd_start_song(Ptr<SongHeader> song);
GUEST_ROUTINE(0x800E4500, snd_start_song);
/// Starts the song where its channels have the marker; at the beginning when there is none.
u32 snd_start_song_at_marker(Ptr<SongHeader> song, u8 marker);
GUEST_ROUTINE(0x800E4530, snd_start_song_at_marker);

/// With `restart`, an effect that still plays begins again in its place.
u32 snd_start_effect(s32 effect, s16 volume_scale, s16 pan_scale, bool restart, s32 priority);
GUEST_ROUTINE(0x800E4800, snd_start_effect);
u32 snd_start_effect_default(s32 effect);
GUEST_ROUTINE(0x800E4780, snd_start_effect_default);

// Fades are as many ticks long; 0 ends a sound at the next.
void snd_stop_all(u32 kinds, s32 fade_length);
GUEST_ROUTINE(0x800E4918, snd_stop_all);
s32 snd_handle_stop(u32 handle, s32 fade_length);
GUEST_ROUTINE(0x800E4A64, snd_handle_stop);

bool snd_handle_pause(u32 handle); // false when too much waits to be done already
GUEST_ROUTINE(0x800E4EB4, snd_handle_pause);
bool snd_handle_resume(u32 handle);
GUEST_ROUTINE(0x800E4ED8, snd_handle_resume);

s32 snd_count_playing(u32 kinds); // channels
GUEST_ROUTINE(0x800E49E4, snd_count_playing);
bool snd_all_idle();
GUEST_ROUTINE(0x800E52F8, snd_all_idle);

// --- a sound that plays ----------------------------------------------------------------------------------------------

s32 snd_handle_count(u32 handle); // 0 when it has ended
GUEST_ROUTINE(0x800E4B18, snd_handle_count);

// Scales have 128 for what the stream says.
s32 snd_handle_set_volume(u32 handle, s16 scale);
GUEST_ROUTINE(0x800E4B70, snd_handle_set_volume);
s32 snd_handle_set_pan(u32 handle, s16 scale);
GUEST_ROUTINE(0x800E4BD0, snd_handle_set_pan);
s32 snd_handle_set_tempo(u32 handle, s32 scale); // 1 to 256
GUEST_ROUTINE(0x800E4CB0, snd_handle_set_tempo);
s32 snd_handle_set_pitch(u32 handle, float semitones);
GUEST_ROUTINE(0x800E4C40, snd_handle_set_pitch);
// How much goes through the effect: what the stream or the game says last, but at least so much.
s32 snd_handle_set_fx_send(u32 handle, u8 amount);
GUEST_ROUTINE(0x800E5140, snd_handle_set_fx_send);
s32 snd_handle_set_least_fx_send(u32 handle, s32 least_amount);
GUEST_ROUTINE(0x800E4D3C, snd_handle_set_least_fx_send);

s16 snd_handle_get_volume(u32 handle);
GUEST_ROUTINE(0x800E5268, snd_handle_get_volume);
s16 snd_handle_get_pan(u32 handle);
GUEST_ROUTINE(0x800E5208, snd_handle_get_pan);
s16 snd_handle_get_tempo_scale(u32 handle);
GUEST_ROUTINE(0x800E51A8, snd_handle_get_tempo_scale);
Ptr<SoundBank> snd_handle_get_bank(u32 handle);
GUEST_ROUTINE(0x800E4E58, snd_handle_get_bank);
u32 snd_handle_get_id(u32 handle); // of the song or the effect table
GUEST_ROUTINE(0x800E5058, snd_handle_get_id);
Ptr<u16> snd_handle_get_instruments(u32 handle); // its instruments
GUEST_ROUTINE(0x800E50BC, snd_handle_get_instruments);

// --- all sounds ------------------------------------------------------------------------------------------------------

u32 snd_set_master_volume(u32 kinds, u16 level); // up to 0x7FFF; returns that of songs if it was set
GUEST_ROUTINE(0x800E44D4, snd_set_master_volume);
u32 snd_get_master_volume(u32 kinds);
GUEST_ROUTINE(0x800E52C8, snd_get_master_volume);

bool snd_set_fx_preset(s32 preset);
GUEST_ROUTINE(0x800E4F00, snd_set_fx_preset);
void snd_set_song_fx_changes(u32 allowed);
GUEST_ROUTINE(0x800E4F30, snd_set_song_fx_changes);
void snd_set_marker_callback(Callback<void(u32 handle, u8 marker, u16 value)> callback);
GUEST_ROUTINE(0x800E5134, snd_set_marker_callback);

// Banks count only once they are set up.
Ptr<SoundBank> snd_set_next_bank(Ptr<SoundBank> bank); // returns what will be used
GUEST_ROUTINE(0x800E4E00, snd_set_next_bank);
void snd_set_default_bank(Ptr<SoundBank> bank);
GUEST_ROUTINE(0x800E4E28, snd_set_default_bank);
Ptr<SoundBank> snd_get_default_bank();
GUEST_ROUTINE(0x800E4E4C, snd_get_default_bank);

void snd_set_next_effects(Ptr<EffectTable> table);
GUEST_ROUTINE(0x800E5024, snd_set_next_effects);
void snd_set_default_effects(Ptr<EffectTable> table);
GUEST_ROUTINE(0x800E5018, snd_set_default_effects);
Ptr<EffectTable> snd_get_default_effects();
GUEST_ROUTINE(0x800E5030, snd_get_default_effects);
s32 snd_table_get_effect_count(Ptr<EffectTable> table);
GUEST_ROUTINE(0x800E5010, snd_table_get_effect_count);
void snd_table_set_bank(Ptr<EffectTable> table, Ptr<SoundBank> bank);
GUEST_ROUTINE(0x800E503C, snd_table_set_bank);
Ptr<SoundBank> snd_table_get_bank(Ptr<EffectTable> table);
GUEST_ROUTINE(0x800E5044, snd_table_get_bank);

/// False when the ring is full.
bool snd_ring_push(Ptr<DriverCommand> command);
GUEST_ROUTINE(0x800E5428, snd_ring_push);

} // namespace game
