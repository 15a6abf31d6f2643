/// A player's frame: he is controlled, does what his state says, takes his pose, and keeps or drops what he has locked
/// on to.
#pragma once

#include "game/world/character.hpp"

namespace game {

/// While a scene has the players, it moves them.
void player_character_update(Ptr<ObjectSlot> player);
GUEST_ROUTINE(0x80058360, player_character_update);
void player_frame_update(Ptr<ObjectSlot> player);
GUEST_ROUTINE(0x80059E5C, player_frame_update);

/// Whether he has too little life to play on. A hit that he hasn't felt yet doesn't count: a scene may still save him.
bool is_beaten(const Character& player);

/// The state of a dead player. In a match he returns to his start after a while.
void player_death_step(Ptr<Character> player);
GUEST_ROUTINE(0x8006208C, player_death_step);

/// What doors are told by whoever stands in their zones, with his slot.
enum DoorVisit : u16 { stands_there = 0x08, came_through = 0x10 }; // the latter with the zone's side in the upper byte

union PlayerUpdateConstants {
    u8 bytes[88];
    Field<0x00, double> half_angle;  // radians per degree of the view angle
    Field<0x08, double> half_height; // of the screen
    Field<0x10, double> near;        // up to there the figure has its finest models
    Field<0x18, double> far;         // from there on its plainest
    Field<0x20, double> below_head;  // of a target that he looks at
    Field<0x28, double> whole_turn;
    Field<0x30, double> least_heading;
    Field<0x38, double> above_head; // that the box reaches
    Field<0x40, double> lowest_box;
    // How far away a target may be before he loses it while he aims.
    Field<0x48, double> lock_range;
    Field<0x50, double> lock_range_of_opponents;
};
static_assert(fits(&PlayerUpdateConstants::half_angle, &PlayerUpdateConstants::half_height,
                   &PlayerUpdateConstants::near, &PlayerUpdateConstants::far, &PlayerUpdateConstants::below_head,
                   &PlayerUpdateConstants::whole_turn, &PlayerUpdateConstants::least_heading,
                   &PlayerUpdateConstants::above_head, &PlayerUpdateConstants::lowest_box,
                   &PlayerUpdateConstants::lock_range, &PlayerUpdateConstants::lock_range_of_opponents));
inline constexpr Global<0x80117118, PlayerUpdateConstants> player_update_constants;
inline constexpr Global<0x801176D8, double> frames_until_return; // of who has died in a match

} // namespace game
