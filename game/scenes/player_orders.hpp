/// What a player does by himself in a scene during which play goes on: he walks somewhere, turns, makes a motion. A
/// script gives him one order at a time (`player_event_action_set`), and waits for its end.
#pragma once

#include "game/math/angle_bounds.hpp"
#include "game/world/character.hpp"

namespace game {

/// As `player->scene_action` has it then.
struct PlayerOrder {
    enum Number : u8 { none = 0, walks = 1, runs = 2, sprints = 3, turns = 4, backs_to_wall = 5, makes_motion = 6 };
};

/// A frame of it; the same as `event_order_update` (game/upward_calls.hpp) after the order has begun.
void event_walk_to_target(Ptr<Character> player, u32 gait); // ends where he comes no nearer, and after 240 frames
GUEST_ROUTINE(0x800CBA80, event_walk_to_target);
void event_turn_to_heading(Ptr<Character> player);
GUEST_ROUTINE(0x800CBFF0, event_turn_to_heading);
void event_node_jump(Ptr<Character> player); // puts his back to the wall that he touches
GUEST_ROUTINE(0x800CC1C0, event_node_jump);
void event_pose_and_turn(Ptr<Character> player);
GUEST_ROUTINE(0x800CC57C, event_pose_and_turn);
void event_clear_move_flags(Ptr<Character> player);
GUEST_ROUTINE(0x800CC738, event_clear_move_flags);

inline constexpr Global<0x801C705C, u16> walked_frames; // of all who walk
inline constexpr Global<0x80110481, u8> wall_wait_frames;

// --- constants -------------------------------------------------------------------------------------------------------

/// A turn on the spot. Headings in scripts are degrees.
union TurnConstants {
    u8 bytes[64];
    Field<0x00, double> as_before; // the heading that stands for his own
    Field<0x08, double> added;
    Field<0x10, double> unit;
    Inner<0x18, AngleBounds> bounds;
    Field<0x38, double> frames;
};
static_assert(fits(&TurnConstants::as_before, &TurnConstants::added, &TurnConstants::unit, &TurnConstants::bounds,
                   &TurnConstants::frames));

union PlayerOrderConstants {
    u8 bytes[424];
    // Who leans past a corner has been turned by that animation, from this frame on.
    Field<0x000, double> lean_frame;
    Field<0x008, double> lean_left;
    Field<0x010, double> lean_right;
    Field<0x018, double> return_frame;
    Field<0x020, double> return_left;
    Field<0x028, double> return_right;
    Field<0x030, double> whole_turn;
    Field<0x038, double> least_heading;
    // The way.
    Field<0x040, double> first_progress; // of the distance, so that he begins to walk
    Inner<0x048, AngleBounds> first_turn;
    // A goal farther aside than these is faced at once.
    Field<0x068, double> aside_left;
    Field<0x070, double> aside_right;
    Field<0x078, double> aside_taken_off;
    Field<0x080, double> aside_added;
    Field<0x088, double> first_step_left;
    Field<0x090, double> first_step_right;
    Field<0x0A0, double> least_progress; // in a frame; with less he has arrived
    Inner<0x0A8, AngleBounds> turn;
    Field<0x0C8, double> passed_left; // the goal lies behind him
    Field<0x0D0, double> passed_right;
    Field<0x0D8, double> straight_left;
    Field<0x0E0, double> straight_right;
    Field<0x0E8, double> whole_turn_within; // this distance of the goal
    Inner<0x0F0, TurnConstants> turning;
    // With the back to a wall that he sees on his right, or on his left.
    Field<0x130, double> right_wall_added;
    Field<0x138, double> right_wall_frames;
    Field<0x140, double> left_wall_taken_off;
    Field<0x148, double> left_wall_lowest;
    Field<0x150, double> left_wall_added;
    Field<0x158, double> left_wall_bearing;
    Field<0x160, double> left_wall_frames;
    Inner<0x168, TurnConstants> posing;
};
static_assert(fits(
    &PlayerOrderConstants::lean_frame, &PlayerOrderConstants::lean_left, &PlayerOrderConstants::lean_right,
    &PlayerOrderConstants::return_frame, &PlayerOrderConstants::return_left, &PlayerOrderConstants::return_right,
    &PlayerOrderConstants::whole_turn, &PlayerOrderConstants::least_heading, &PlayerOrderConstants::first_progress,
    &PlayerOrderConstants::first_turn, &PlayerOrderConstants::aside_left, &PlayerOrderConstants::aside_right,
    &PlayerOrderConstants::aside_taken_off, &PlayerOrderConstants::aside_added, &PlayerOrderConstants::first_step_left,
    &PlayerOrderConstants::first_step_right, &PlayerOrderConstants::least_progress, &PlayerOrderConstants::turn,
    &PlayerOrderConstants::passed_left, &PlayerOrderConstants::passed_right, &PlayerOrderConstants::straight_left,
    &PlayerOrderConstants::straight_right, &PlayerOrderConstants::whole_turn_within, &PlayerOrderConstants::turning,
    &PlayerOrderConstants::right_wall_added, &PlayerOrderConstants::right_wall_frames,
    &PlayerOrderConstants::left_wall_taken_off, &PlayerOrderConstants::left_wall_lowest,
    &PlayerOrderConstants::left_wall_added, &PlayerOrderConstants::left_wall_bearing,
    &PlayerOrderConstants::left_wall_frames, &PlayerOrderConstants::posing));
inline constexpr Global<0x8011B440, PlayerOrderConstants> player_order_constants;

} // namespace game
