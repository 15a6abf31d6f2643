/// What enemies do with the walls that they come to: they go along them, take cover behind their ends, and shoot over
/// low ones.
#pragma once

#include "game/characters/wall_beside.hpp"
#include "game/enemies/enemy_turning.hpp"

namespace game {

/// Makes a wall the one that he is at.
void keep_wall(const Character& enemy, const WallBeside& wall);

/// How he turns to go along a wall. What lies between only keeps angles near 0.
union AlongWall {
    u8 bytes[72];
    Field<0x00, double> half_turn;  // off the direction of a wall that he sees on his left
    Array<0x28, double, 2> at_once; // turns up to these, left and right
    Inner<0x38, StepBounds> bounds;
};
static_assert(fits(&AlongWall::half_turn, &AlongWall::at_once, &AlongWall::bounds));
inline constexpr Global<0x80115B08, AlongWall> along_wall_in_way;
inline constexpr Global<0x80115D10, AlongWall> along_his_wall;

// Whoever goes straight to his goal.
inline constexpr Global<0x80115C08, StepBounds> approach_bounds;
inline constexpr Global<0x80115E18, StepBounds> way_to_goal_bounds;

/// Where a wall is, as he sees it.
enum WallSide : s32 { wall_behind = 0, wall_on_left = 1, wall_on_right = 2, wall_ahead = 3 };
union WallSideBounds {
    u8 bytes[48];
    // Of the bearing, as it is seen from behind him.
    Field<0x00, double> taken_off;
    Field<0x08, double> added;
    Array<0x10, double, 2> behind;
    Array<0x20, double, 2> beside;

    WallSide side_of(float bearing) const;
};
static_assert(fits(&WallSideBounds::taken_off, &WallSideBounds::added, &WallSideBounds::behind,
                   &WallSideBounds::beside));
inline constexpr Global<0x80115B80, WallSideBounds> side_of_wall_at_ease;
inline constexpr Global<0x80115E28, WallSideBounds> side_of_wall_on_way;

// --- on the way to a goal --------------------------------------------------------------------------------------------

enum class WallInWay : s32 { none = 0, is_followed = 1, is_somebody = 2 };
/// Whether he has come to a wall. He then follows it; behind somebody else who is nearer to the player he stops.
WallInWay link_segment_check(Ptr<Character> enemy);
GUEST_ROUTINE(0x8002D010, link_segment_check);

/// Whether he is still near an end of his wall.
bool link_segment_test(Ptr<Character> enemy);
GUEST_ROUTINE(0x8002F6E8, link_segment_test);
inline constexpr GlobalArray<0x80115D00, double, 2> near_wall_ends;

/// A frame of the way to his goal: straight there, or along the walls between.
void follow_links_step(Ptr<Character> enemy);
GUEST_ROUTINE(0x80030344, follow_links_step);

// --- at a wall: he goes along it from end to end; a count of 0 changes nothing ---------------------------------------

void character_set_segment_heading(Ptr<Character> enemy, float from_x, float from_z, float to_x, float to_z, s16 floor,
                                   s16 top, float bearing, u32 count);
GUEST_ROUTINE(0x8002F7DC, character_set_segment_heading);
/// A frame of it. At the wall's end he may take cover; over a low wall he may fight.
void character_segment_step(Ptr<Character> enemy, float from_x, float from_z, float to_x, float to_z, s16 floor,
                            s16 top, float bearing, u32 count);
GUEST_ROUTINE(0x8002F888, character_segment_step);

union CoverConstants {
    u8 bytes[128];
    Array<0x00, double, 2> along; // how well he has to head along the wall, left and right
    Field<0x10, double> side_probe;
    Array<0x18, double, 2> end_ahead; // how far aside the wall's end may be
    Field<0x28, double> nearest_end;
    Field<0x30, double> farthest_end;
    Field<0x38, double> nearest_other_end;
    Field<0x40, double> farthest_other_end;
    Field<0x48, double> height;       // cover is higher than this
    Field<0x50, double> corner_probe; // from there the player has to be seen
    // The turn of his back to a wall on his left, and on his right.
    Field<0x58, double> left_turn;
    Field<0x60, double> right_turn;
    Field<0x68, double> turn_frames;
    // Over which walls he shoots. He also keeps that much away from their ends.
    Field<0x70, double> highest_parapet;
    Field<0x78, double> lowest_parapet;
};
static_assert(fits(&CoverConstants::along, &CoverConstants::side_probe, &CoverConstants::end_ahead,
                   &CoverConstants::nearest_end, &CoverConstants::farthest_end, &CoverConstants::nearest_other_end,
                   &CoverConstants::farthest_other_end, &CoverConstants::height, &CoverConstants::corner_probe,
                   &CoverConstants::left_turn, &CoverConstants::right_turn, &CoverConstants::turn_frames,
                   &CoverConstants::highest_parapet, &CoverConstants::lowest_parapet));
inline constexpr Global<0x80115D78, CoverConstants> cover_constants;

} // namespace game
