/// The stages: each is a row of maps. And what is known of the map that the player is on.
#pragma once

#include "game/math/vector.hpp"
#include "guest/routine.hpp"

namespace game {
using namespace guest;

inline constexpr u32 stage_count = 31,
                     last_stage_end = 64; // the last stage's maps end before that one

inline constexpr GlobalArray<0x8010D5F4, u8, stage_count> first_maps; // of the stages
inline constexpr GlobalArray<0x8010D5A0, u8, 84> stage_data_indices;  // of the maps: what they look like
inline constexpr GlobalArray<0x80111EF0, Ptr<char>, 4> stage_names;   // several stages share one

inline constexpr Global<0x8016A390, s16> stage_data_index;
inline constexpr Global<0x8016A420, s16> stage_data_kind; // where the stage's data is kept
inline constexpr Global<0x8016A4EA, s16> current_map;
inline constexpr s16 training_map = 81;
inline constexpr u8 no_stage = 255; // while none is chosen in a menu

/// Chooses the stage and its first map. Nothing is loaded yet.
void set_current_stage(u8 stage);
GUEST_ROUTINE(0x8008EEAC, set_current_stage);
/// Chooses a map of any stage.
void set_current_map(u8 map);

// The way to another map, or to the same one anew.
inline constexpr Global<0x8016A418, s16> map_change_pending;
inline constexpr Global<0x8016A41A, s16> next_map;
inline constexpr Global<0x8016A41E, s16> entrance;        // id of the marker where the player comes in
inline constexpr Global<0x8016A4BF, u8> restarting;       // from a checkpoint
inline constexpr Global<0x8010DF34, u8> map_starts_anew;  // so there is no checkpoint yet
inline constexpr Global<0x80159B68, s16> entry_animation; // of a player who has come through a door

// Where the players begin, taken from the markers.
inline constexpr GlobalArray<0x8016A424, Vector, 4> player_starts;
inline constexpr GlobalArray<0x8016A454, float, 4> start_headings;
inline constexpr GlobalArray<0x8016A464, Vector, 4> start_eyes; // of their cameras, their height from his feet
inline constexpr GlobalArray<0x8016A39A, s16, 4> start_zones;

} // namespace game
