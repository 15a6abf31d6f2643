/// The music in the background: which track the game wants. A new one begins when the one before has faded.
#pragma once

#include "guest/routine.hpp"

namespace game {
using namespace guest;

enum MusicTrack : u8 { title_track = 0, menu_track = 19, no_track = 255 };
inline constexpr Global<0x8016A4C0, u8> current_track;
inline constexpr Global<0x8010DD78, u8> pending_track;
inline constexpr Global<0x8010DD79, u8> pending_track_volume;

inline constexpr GlobalArray<0x8010DD64, u8, 20> track_reverbs;
inline constexpr GlobalArray<0x8010DD80, u8, 4> last_stage_tracks; // one of them by chance

/// Stages pick their music when they start, and again when the player's health changes; scripts may forbid it.
inline constexpr Global<0x8010E0FC, u8> stage_picks_music;

void music_track_request(u8 track);
GUEST_ROUTINE(0x800941C8, music_track_request);
void music_track_pick_for_stage();
GUEST_ROUTINE(0x800942C0, music_track_pick_for_stage);
void music_fade_out();
GUEST_ROUTINE(0x80094198, music_fade_out);

/// Starts a track unless it plays already, and sets its volume in any case.
void music_track_start(u8 track, s32 volume);
GUEST_ROUTINE(0x80094224, music_track_start);
/// Some tracks are played more quietly. Returns the volume that they get.
s32 music_track_set_volume(s32 volume);
GUEST_ROUTINE(0x800940DC, music_track_set_volume);

} // namespace game
