/// What a player does who walks or runs. His animations carry him; with each step the next one is chosen by how far the
/// stick is pushed.
#pragma once

#include "game/world/character.hpp"

namespace game {

void moving_state_handler(Ptr<Character> player);
GUEST_ROUTINE(0x8005BBEC, moving_state_handler);

// --- its phases ------------------------------------------------------------------------------------------------------

// The push is how far the stick is away from its middle; from `run` on he runs.
void move_substate_start(Ptr<Character> player, float push);
GUEST_ROUTINE(0x8005BECC, move_substate_start);
void move_substate_walk(Ptr<Character> player, float push, float run);
GUEST_ROUTINE(0x8005BFA4, move_substate_walk);
void move_substate_stepped_turn(Ptr<Character> player, float push, float run);
GUEST_ROUTINE(0x8005C1A4, move_substate_stepped_turn);
void move_substate_step(Ptr<Character> player, float push, float run);
GUEST_ROUTINE(0x8005C3A0, move_substate_step);

union MovingConstants {
    u8 bytes[144];
    Field<0x00, double> reloading_push; // share of it that counts meanwhile
    Field<0x08, double> wall_end;       // how near one comes to it
    Field<0x10, double> sharp_turn;     // starts the walk anew
    // Who runs breathes faster, step by step.
    Field<0x18, double> slowest_breath_walking;
    Field<0x20, double> breath_step_walking;
    Field<0x28, double> slowest_breath_running;
    Field<0x30, double> breath_step_running;
    // That an animation has made.
    Array<0x38, double, 4> turns_left; // of the gaits 1 to 4
    Array<0x58, double, 4> turns_right;
    Field<0x78, double> crouched_step_turn;
    Field<0x80, double> step_turn_left;
    Field<0x88, double> step_turn_right;
};
static_assert(fits(&MovingConstants::reloading_push, &MovingConstants::wall_end, &MovingConstants::sharp_turn,
                   &MovingConstants::slowest_breath_walking, &MovingConstants::breath_step_walking,
                   &MovingConstants::slowest_breath_running, &MovingConstants::breath_step_running,
                   &MovingConstants::turns_left, &MovingConstants::turns_right, &MovingConstants::crouched_step_turn,
                   &MovingConstants::step_turn_left, &MovingConstants::step_turn_right));
inline constexpr Global<0x80117270, MovingConstants> moving_constants;

} // namespace game
