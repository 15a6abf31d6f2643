/// What stick and buttons make a player do. It changes his state; what he does in it is told in states.hpp.
#pragma once

#include "game/world/character.hpp"

namespace game {

/// Once a frame, before his state.
void player_control_update(Ptr<Character> player);
GUEST_ROUTINE(0x800588FC, player_control_update);

/// Aim, and turns in the end of a walk.
union ControlConstants {
    u8 bytes[88];
    // The aim at rest sways with the breath: its rate is divided by these. The first two bring it back.
    Field<0x00, double> sway_when_up;
    Field<0x08, double> slightly_down;
    Field<0x10, double> sway_when_down;
    Field<0x18, double> sway;
    // Turns with which he leaves a wall.
    Field<0x20, double> off_wall_left;
    Field<0x28, double> off_wall_right;
    // The last step's own turn, and the share of what is left that each frame makes.
    Field<0x30, double> crouched_settling;
    Field<0x38, double> settling;
    Field<0x40, double> settling_share;
    // From the wall's heading to where he leans out.
    Field<0x48, double> lean_from_left;
    Field<0x50, double> lean_from_right;
};
static_assert(fits(&ControlConstants::sway_when_up, &ControlConstants::slightly_down, &ControlConstants::sway_when_down,
                   &ControlConstants::sway, &ControlConstants::off_wall_left, &ControlConstants::off_wall_right,
                   &ControlConstants::crouched_settling, &ControlConstants::settling, &ControlConstants::settling_share,
                   &ControlConstants::lean_from_left, &ControlConstants::lean_from_right));
inline constexpr Global<0x801170A8, ControlConstants> control_constants;

/// With which he aims after leaning out: near and far, standing and crouching; by what his shots need.
union LeaningAims {
    u8 bytes[12];
    Array<0, s16, 6> by_shot_class;
};
inline constexpr GlobalArray<0x801055E0, LeaningAims, 4> leaning_aims;

} // namespace game
