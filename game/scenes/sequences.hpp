/// A scene as a whole: who has the camera and the figures, and what is put back when it ends. Scripts begin and end
/// scenes by `event_sequence_control` (game/upward_calls.hpp).
///
/// There are two kinds. In one, play has stopped, figures act, and views of the scene show them. In the other, play
/// goes on, but the player does by himself what he is told (game/scenes/player_orders.hpp).
#pragma once

#include "game/objects/object_pool.hpp"
#include "game/world/character.hpp"

namespace game {

/// Forgets views and cameras, without ending them.
bool sequence_state_clear();
GUEST_ROUTINE(0x8009E184, sequence_state_clear);
/// The same, and who has the camera.
bool sequence_state_reset();
GUEST_ROUTINE(0x8009E100, sequence_state_reset);

/// What ends with a stage: its scripts' flags, counters and timers, and the checkpoint.
void progress_flags_reset();
GUEST_ROUTINE(0x8009CAD8, progress_flags_reset);

/// Who is on his way out doesn't leave, not even in this very frame: what begins here would go on where he comes, and
/// never end.
void stay_on_map();
/// What the first player is doing ends: he drops, aims, reloads and leans no more, leaves the gun that he mans, and
/// stays on the map. His state is for the caller to set.
void end_action_in_play(const Character& player);

// Play begins two frames after a scene has ended, when its views and figures are gone: these objects see to it. False
// when there is no room for one. The second one is for a scene in which play had stopped.
bool spawn_sequence_end_object();
GUEST_ROUTINE(0x800A1190, spawn_sequence_end_object);
bool spawn_sequence_end_object_flags();
GUEST_ROUTINE(0x800A1048, spawn_sequence_end_object_flags);
void sequence_end_update(Ptr<ObjectSlot> object);
GUEST_ROUTINE(0x800A10B8, sequence_end_update);
void sequence_end_flags_update(Ptr<ObjectSlot> object);
GUEST_ROUTINE(0x800A0F58, sequence_end_flags_update);

// --- its state -------------------------------------------------------------------------------------------------------

inline constexpr Global<0x8011F784, u8> scene_awaits_figure; // the next one that is placed lets the script go on
inline constexpr Global<0x8011F7B6, u8> scene_has_burdens;   // all figures carry something on their backs
inline constexpr Global<0x8010EDE6, u8> enemies_fall;        // all of them, in this frame

// Of the player, to be put back.
inline constexpr Global<0x8011F7B4, u8> weapon_before_scene;
inline constexpr Global<0x8011F7B5, u8> lamp_before_scene; // whether he might use it

/// What small objects of scenes have for themselves (kind 5).
union SceneKeeper {
    u8 bytes[4];
    Field<0, s16> in_use;
    Field<2, s16> step;
};
static_assert(fits(&SceneKeeper::in_use, &SceneKeeper::step));
/// Null when there is no room.
Ptr<ObjectSlot> spawn_scene_keeper(Callback<void(Ptr<ObjectSlot>)> update, s16 step);

} // namespace game
