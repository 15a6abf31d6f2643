/// An enemy in play: how he comes, his frame, and how he goes. Each frame he finds out how the player sees him and
/// where the player is, takes his pose and the hits of the last frame, goes on with what he does (enemy_states.hpp),
/// and looks about (enemy_senses.hpp).
#pragma once

#include "game/math/angle_bounds.hpp"
#include "game/objects/object_pool.hpp"
#include "game/world/character.hpp"

namespace game {

/// Brings one of those whom the map remembers. False when there is no room.
bool spawn_ai_character(s16 saved);
GUEST_ROUTINE(0x8002C86C, spawn_ai_character);
/// Weapon, shadow and lamp.
void spawn_character_attachments(Ptr<ObjectSlot> enemy);
GUEST_ROUTINE(0x8002C788, spawn_character_attachments);
/// Fills his weapon.
void character_fill_weapon(Ptr<Character> enemy);
GUEST_ROUTINE(0x8002C73C, character_fill_weapon, character_set_class_value);

/// Scenes may have him; then they say what he does.
void ai_character_update_callback(Ptr<ObjectSlot> enemy);
GUEST_ROUTINE(0x8002C830, ai_character_update_callback);
void ai_character_frame(Ptr<ObjectSlot> enemy);
GUEST_ROUTINE(0x800337A8, ai_character_frame);

/// Takes him out of play. His map remembers him, unless he is dead.
void character_despawn(Ptr<Character> enemy);
GUEST_ROUTINE(0x8002C448, character_despawn);

union CharacterPlacement;
Ptr<CharacterPlacement> character_placement_of(Ptr<Character> enemy);
GUEST_ROUTINE(0x8002C314, character_placement_of, character_class_entry);
u8 style_of_weapon(s32 weapon); // the style in which it is fired
GUEST_ROUTINE(0x8002C354, style_of_weapon, class_code_byte);
void enemy_debug_text(VariableArguments); // nobody calls it
GUEST_ROUTINE(0x8002C300, enemy_debug_text);

// --- what opponents have as well -------------------------------------------------------------------------------------

/// How the picture shows what is in view.
union ViewScale {
    u8 bytes[16];
    Field<0x00, double> half_angle;  // radians per degree of the view angle
    Field<0x08, double> half_height; // of the screen
};
static_assert(fits(&ViewScale::half_angle, &ViewScale::half_height));

/// How the player sees him, who reaches so far to all sides: where on the screen, and how far away.
void find_in_view(const Character& enemy, float reach, const ViewScale& view);
/// Where the player is, as he sees it.
void find_player(const Character& enemy);
/// Gives a new figure its box, and puts it where the character stands.
void stand_in_box(const Character& enemy, Point size);

union EnemyUpdateConstants {
    u8 bytes[80];
    Inner<0x00, ViewScale> view;
    Field<0x10, double> near; // up to there the figure has its finest models
    Field<0x18, double> far;  // from there on its plainest
    Inner<0x20, AngleBounds> view_bounds;
    Field<0x40, double> below_head; // of the player, when they look at him
    Field<0x48, double> above_head; // that the box reaches
};
static_assert(fits(&EnemyUpdateConstants::view, &EnemyUpdateConstants::near, &EnemyUpdateConstants::far,
                   &EnemyUpdateConstants::view_bounds, &EnemyUpdateConstants::below_head,
                   &EnemyUpdateConstants::above_head));
inline constexpr Global<0x80116080, EnemyUpdateConstants> enemy_update_constants;

} // namespace game
