/// With his back to a wall a player sees past its end, and can lean out there. At a ledge he lets himself down.
#pragma once

#include "game/world/character.hpp"

namespace game {

// --- walls -----------------------------------------------------------------------------------------------------------

/// Begins to turn his back to the wall that he touches. False when there is none to lean against, or somebody is near.
bool character_try_segment_move(Ptr<Character> player);
GUEST_ROUTINE(0x800ABC04, character_try_segment_move);
void character_state_wall_slide(Ptr<Character> player);
GUEST_ROUTINE(0x8006055C, character_state_wall_slide);
/// He has leaned back from an end of the wall.
void character_state_wall_turn_end(Ptr<Character> player);
GUEST_ROUTINE(0x8006115C, character_state_wall_turn_end);
void character_wall_release(Ptr<Character> player);
GUEST_ROUTINE(0x80061084, character_wall_release);

// --- ledges ----------------------------------------------------------------------------------------------------------

/// True when he begins to let himself down here.
bool character_node_follow_step(Ptr<Character> player);
GUEST_ROUTINE(0x800AC52C, character_node_follow_step);
void character_state_drop_down(Ptr<Character> player);
GUEST_ROUTINE(0x80061E68, character_state_drop_down);

// --- data ------------------------------------------------------------------------------------------------------------

// By weapon class, as `turns_from_right_wall` and its neighbour in gait.hpp, but crouched.
inline constexpr GlobalArray<0x801054C8, s16, 4> turns_from_right_wall_crouched;
inline constexpr GlobalArray<0x801054D0, s16, 4> turns_from_left_wall_crouched;

/// Bearings and distances of a wall to lean against, and of a ledge.
union WallSearchConstants {
    u8 bytes[176];
    // Who turns faster in his first step doesn't lean.
    Field<0x00, double> fastest_left;
    Field<0x08, double> fastest_right;
    Field<0x10, double> crowd; // nobody else is nearer
    Field<0x18, double> crowd_height;
    Field<0x20, double> least_height; // of the wall, over his feet
    Field<0x28, double> least_depth;
    // Crouched he doesn't turn to one beside him, between these bearings.
    Field<0x30, double> beside_left_from;
    Field<0x38, double> beside_right_from;
    Field<0x40, double> beside_left_until;
    Field<0x48, double> beside_right_until;
    Field<0x50, double> least_length; // and distance from its first end
    // (bearing + right) / frames turns him away from a wall on his right, (bearing - left) / frames from one on his
    // left.
    Field<0x58, double> right;
    Field<0x60, double> right_frames;
    Field<0x68, double> against_wall; // he then looks the other way along it
    Field<0x70, double> least_heading;
    Field<0x78, double> whole_turn;
    Field<0x80, double> left;
    Field<0x88, double> left_frames;
    Field<0x90, double> ledge_height;
    Field<0x98, double> ledge_left; // he faces it within these
    Field<0xA0, double> ledge_right;
    Field<0xA8, double> ledge_turn; // share of it in a frame
};
static_assert(fits(&WallSearchConstants::fastest_left, &WallSearchConstants::fastest_right, &WallSearchConstants::crowd,
                   &WallSearchConstants::crowd_height, &WallSearchConstants::least_height,
                   &WallSearchConstants::least_depth, &WallSearchConstants::beside_left_from,
                   &WallSearchConstants::beside_right_from, &WallSearchConstants::beside_left_until,
                   &WallSearchConstants::beside_right_until, &WallSearchConstants::least_length,
                   &WallSearchConstants::right, &WallSearchConstants::right_frames, &WallSearchConstants::against_wall,
                   &WallSearchConstants::least_heading, &WallSearchConstants::whole_turn, &WallSearchConstants::left,
                   &WallSearchConstants::left_frames, &WallSearchConstants::ledge_height,
                   &WallSearchConstants::ledge_left, &WallSearchConstants::ledge_right,
                   &WallSearchConstants::ledge_turn));
inline constexpr Global<0x80119EB0, WallSearchConstants> wall_search_constants;

/// While he turns, his box shrinks, and he comes nearer. In the end his back is exactly to the wall.
union WallTurnConstants {
    u8 bytes[64];
    Field<0x00, double> half_box;
    Field<0x08, double> way_share;
    // From the wall's heading: taken off when it was on his left, added when on his right.
    Field<0x10, double> left;
    Field<0x18, double> right;
    Field<0x20, double> left_crouched;
    Field<0x28, double> right_crouched;
    Field<0x30, double> whole_turn;
    Field<0x38, double> least_heading;
};
static_assert(fits(&WallTurnConstants::half_box, &WallTurnConstants::way_share, &WallTurnConstants::left,
                   &WallTurnConstants::right, &WallTurnConstants::left_crouched, &WallTurnConstants::right_crouched,
                   &WallTurnConstants::whole_turn, &WallTurnConstants::least_heading));
inline constexpr Global<0x80117558, WallTurnConstants> wall_turn_constants;

union WallReturnConstants {
    u8 bytes[40];
    Field<0x00, double> half_turn; // taken off the heading, and the next one added
    Field<0x08, double> added;
    // Between these bearings the wall is behind him.
    Field<0x10, double> behind_from;
    Field<0x18, double> behind_until;
    Field<0x20, double> distance;
};
static_assert(fits(&WallReturnConstants::half_turn, &WallReturnConstants::added, &WallReturnConstants::behind_from,
                   &WallReturnConstants::behind_until, &WallReturnConstants::distance));
inline constexpr Global<0x80117608, WallReturnConstants> wall_return_constants;

/// A fall begins as fast as the hip moved.
union DropConstants {
    u8 bytes[40];
    Field<0x00, double> frames_back; // where the hip was
    Field<0x08, double> way_share;
    Field<0x10, double> speed_share;
    Field<0x18, double> hip_height; // over the floor when the feet reach it
    Field<0x20, double> gravity;
};
static_assert(fits(&DropConstants::frames_back, &DropConstants::way_share, &DropConstants::speed_share,
                   &DropConstants::hip_height, &DropConstants::gravity));
inline constexpr Global<0x801176B0, DropConstants> drop_constants;

} // namespace game
