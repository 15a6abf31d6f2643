/// Figures that act in scenes. A script calls them by the scene's own ids: 255 is the player, who has one in every
/// scene; with 0x80 in his id a figure stays when the scene is over.
///
/// Each of these refuses when nobody has the id, and when he is busy with something else.
#pragma once

#include "game/objects/object_pool.hpp"

namespace game {

enum SceneId : s32 { scene_id_of_player = 255, stays_after_scene = 0x80 };

/// The index of his record; -1: nobody has the id.
s32 find_character_slot(u8 id);
GUEST_ROUTINE(0x8009D558, find_character_slot);
s32 event_character_slot_get(s32 id);
GUEST_ROUTINE(0x8009D59C, event_character_slot_get);

/// Puts a figure somewhere, and makes it if nobody has the id yet. Weapon 254 is what he has; area id -1 the player's.
/// When he stands there, that completes `EventWait::character_placed`.
bool event_character_place(s32 id, u8 kind, float x, float y, float z, float heading, s32 weapon, s32 area_id);
GUEST_ROUTINE(0x8009EB1C, event_character_place);
/// Completes `character_gone`. He may blink before.
bool event_character_remove(s32 id, u8 blinks);
GUEST_ROUTINE(0x8009EA8C, event_character_remove);
/// Walks along a curve to a place, and completes `path_walked`. A bend below 0 in x makes it a straight line.
bool event_character_path_start(u8 id, float bend_x, float bend_z, float end_x, float end_z, s32 walk);
GUEST_ROUTINE(0x8009F150, event_character_path_start);
bool event_character_light_set(s32 id, u8 x, u8 y, u8 z, u8 red, u8 green, u8 blue);
GUEST_ROUTINE(0x8009DFE4, event_character_light_set);
bool event_character_weapon_set(s32 id, u8 weapon, u8 in_both_hands);
GUEST_ROUTINE(0x8009CD74, event_character_weapon_set);

/// What the player does by himself while play goes on. Completes `character_moved` for 255.
bool player_event_action_set(float first, float second, float third, u8 action, s32 value);
GUEST_ROUTINE(0x8009CC10, player_event_action_set);

} // namespace game
