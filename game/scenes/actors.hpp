/// Figures that act in scenes. A script calls them by the scene's own ids: 255 is the player, who has one in every
/// scene; with 0x80 in his id a figure stays when the scene is over.
///
/// Each of these refuses when nobody has the id, and when he is busy with something else. They only say what he does;
/// `event_character_update` (game/scenes/acting.hpp) has him do it, frame after frame.
#pragma once

#include "game/world/character.hpp"

namespace game {

enum SceneId : s32 { scene_id_of_player = 255, stays_after_scene = 0x80 };

/// What somebody does in a scene, as `character->scene_action` has it.
struct SceneAction {
    enum Number : u8 {
        none = 0,
        is_placed = 1,
        makes_motion = 2,
        leaves = 3,
        begins_anew = 4, // standing where he is, whatever he was doing
        waits = 5,
        walks = 6,
        blinks = 7, // and leaves
        moves_on = 8,
        halts = 255,
    };
};
/// Bits of `character->scene_flags`.
enum SceneFlag : u8 { is_busy = 0x01, is_in_scene = 0x02, was_made_for_scene = 0x04, carries_burden = 0x08 };

/// The index of his record; -1: nobody has the id.
s32 find_character_slot(u8 id);
GUEST_ROUTINE(0x8009D558, find_character_slot);
s32 event_character_slot_get(s32 id);
GUEST_ROUTINE(0x8009D59C, event_character_slot_get);
Ptr<Character> find_actor(u8 id); // null: nobody

/// Puts a figure somewhere, and makes it if nobody has the id yet. Weapon 254 is what he has; area id -1 the player's.
/// When he stands there, that completes `EventWait::character_placed`.
bool event_character_place(s32 id, u8 kind, float x, float y, float z, float heading, s32 weapon, s32 area_id);
GUEST_ROUTINE(0x8009EB1C, event_character_place);
/// False when there is no room for another one.
bool event_character_spawn(s32 id, u8 kind, float x, float y, float z, float heading, s32 weapon, s32 area_id);
GUEST_ROUTINE(0x8009FAD0, event_character_spawn);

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
/// Has him stand there, in plain light. Always true.
bool event_character_reinit(s32 id);
GUEST_ROUTINE(0x8009DF60, event_character_reinit);

/// What the player does by himself while play goes on. Completes `character_moved` for 255.
bool player_event_action_set(float first, float second, float third, u8 action, s32 value);
GUEST_ROUTINE(0x8009CC10, player_event_action_set);

/// Headings of those who are placed: added to each, and to what is below 0 then.
union PlacedHeading {
    u8 bytes[16];
    Field<0, double> offset;
    Field<8, double> whole_turn;
};
static_assert(fits(&PlacedHeading::offset, &PlacedHeading::whole_turn));
inline constexpr Global<0x80119738, PlacedHeading> placed_heading;

// Nobody calls these.
s32 byte_key_table_find8(Ptr<u8> table, u8 key); // among 8 entries of 8 bytes; 255: it isn't there
GUEST_ROUTINE(0x8009D524, byte_key_table_find8);
bool variant_set_return_true();
GUEST_ROUTINE(0x8009CDE8, variant_set_return_true);
void variant_set_return();
GUEST_ROUTINE(0x8009CDEC, variant_set_return);

} // namespace game
