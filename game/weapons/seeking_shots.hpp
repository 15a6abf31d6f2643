/// The seeking shot of one opponent: a slow, large one that flies to where the player was when it was fired, and goes
/// off where it hits.
#pragma once

#include "game/objects/object_pool.hpp"
#include "game/weapons/missiles.hpp"

namespace game {

bool spawn_character_shot(Ptr<ObjectSlot> shooter);
GUEST_ROUTINE(0x800C7CE0, spawn_character_shot);
void character_shot_update(Ptr<ObjectSlot> shot);
GUEST_ROUTINE(0x800C79B0, character_shot_update);
void character_shot_draw(Ptr<ObjectSlot> shot);
GUEST_ROUTINE(0x800C7C14, character_shot_draw);

inline constexpr Ptr<DisplayCommand> seeking_shot_model(0x020019C8);

union SeekingShotConstants {
    u8 bytes[40];
    Field<0x00, double> world_top;
    Field<0x08, double> world_edge;
    Field<0x10, double> burst_turn;  // it faces the viewer
    Field<0x18, double> speed;       // on the lowest difficulty
    Field<0x20, double> added_speed; // with each higher one
};
static_assert(fits(&SeekingShotConstants::world_top, &SeekingShotConstants::world_edge,
                   &SeekingShotConstants::burst_turn, &SeekingShotConstants::speed,
                   &SeekingShotConstants::added_speed));
inline constexpr Global<0x8011B210, SeekingShotConstants> seeking_shot_constants;

} // namespace game
