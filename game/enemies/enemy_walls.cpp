/*
 * Steers an enemy along the walls that he touches, and decides when one will do as cover or as a
 * parapet. The wall he is at lives in the character: keep_wall stores its ends, floor, top and
 * count, and heading_along gives the slide_heading to which turn_along_wall brings him over the
 * frames. On the way to a goal, follow_links_step goes straight while no wall is near, sets the
 * heading at a new wall, and hands a known one to character_segment_step. That step may then
 * change his state to taking cover or to turning on the player.
 */
#include "game/enemies/enemy_walls.hpp"

#include "game/enemies/enemy_animations.hpp"
#include "game/enemies/enemy_senses.hpp"
#include "game/enemies/enemy_states.hpp"
#include "game/math/angles.hpp"
#include "game/math/bearings.hpp"
#include "game/world/sight.hpp"

#include <algorithm>

namespace game {
namespace {

/// Whether an angle is nearer to 0 than the bound on its side.
template <class Bounds> bool is_within(float angle, const Bounds& left_and_right) {
    // The first bound serves angles from 0 up, the second those below. An angle equal to its bound
    // is outside.
    return std::abs(angle) < (angle >= 0 ? left_and_right[0] : left_and_right[1]);
}

/// He goes with the wall on the side on which he has met it.
float heading_along(const WallBeside& wall, const AlongWall& constants) {
    const float heading = atan2_f32(wall.to.x - wall.from.x, wall.to.z - wall.from.z);
    // The result is not brought back into range here; turn_along_wall wraps the difference
    // instead.
    return wall.bearing < 0 ? heading : float(heading - constants.half_turn);
}

Point wall_end(const Character& enemy, s32 end) { return {enemy.wall_ends[end].x, 0, enemy.wall_ends[end].z}; }
float distance_to_end(const Character& enemy, s32 end) { return plan_distance(*enemy.position, wall_end(enemy, end)); }

bool is_his_wall(const Character& enemy, const WallBeside& wall) {
    // Compared exactly and in order, so the same wall with its ends swapped counts as a new one.
    const auto same = [](const FloorPoint& a, Point b) { return a.x == b.x && a.z == b.z; };
    return same(enemy.wall_ends[0], wall.from) && same(enemy.wall_ends[1], wall.to);
}

/// Turns to where the wall leads, and is exact in the end.
void turn_along_wall(const Character& enemy, const AlongWall& constants) {
    const float turn = wrapped_angle(enemy.slide_heading - enemy.heading);
    turn_while_walking(enemy, turn, *constants.bounds);
    // The turn from before the step decides. When it is small enough, the exact heading replaces
    // whatever turn_while_walking left, so no remainder is carried along.
    if (std::abs(turn) <= (turn >= 0 ? constants.at_once[0] : constants.at_once[1]))
        enemy.heading = enemy.slide_heading.value();
}

// The thing is tested first because a wall of the map has none.
bool is_somebody(const WallBeside& wall) { return wall.thing && wall.thing->role == enemy_role; }

bool can_see(const Character& enemy, Point from, Point to) {
    const Local<Vector> start, end;
    *start = from;
    *end = to;
    return line_of_sight_test(enemy.slot, start, end) == sight_free;
}

} // namespace

void keep_wall(const Character& enemy, const WallBeside& wall) {
    const auto keep = [](const FloorPoint& end, Point place) {
        end.x = place.x;
        end.z = place.z;
    };
    keep(enemy.wall_ends[0], wall.from);
    keep(enemy.wall_ends[1], wall.to);
    enemy.wall_floor = wall.floor;
    enemy.wall_top = wall.top;
    // Just the low 8 bits of the count are kept. The bearing is not kept at all, so it has to be
    // passed along each frame.
    enemy.wall_count = u8(wall.count);
}

WallSide WallSideBounds::side_of(float bearing) const {
    // The shift swaps the sides. If both shifts are 180 degrees, a bearing of 90 becomes -90,
    // which is his left, and -90 becomes 90, his right. A wall near his back comes out near 0, so
    // that range is asked about first.
    const float from_behind = float(bearing >= 0 ? bearing - taken_off : bearing + added);
    if (is_within(from_behind, behind)) return wall_behind;
    if (!is_within(from_behind, beside)) return wall_ahead;
    return from_behind >= 0 ? wall_on_right : wall_on_left;
}

// --- on the way to a goal --------------------------------------------------------------------------------------------

WallInWay link_segment_check(Ptr<Character> at) {
    const Character& enemy = *at;
    const WallBeside wall = enemy.flags.has(Character::touches_wall) ? wall_beside(enemy) : WallBeside{};
    if (wall.kind == WallBeside::none || is_somebody(wall)) {
        enemy.wall_count = 0;
        if (wall.kind == WallBeside::none) return WallInWay::none;
        // Of two who touch, the one nearer to the player goes on, and so does one at the same
        // distance. At 400 against 300 he stops; at 300 against 400 his way counts as free.
        if (enemy.player_distance <= wall.thing->record.as<Character>()->player_distance) return WallInWay::none;
        enter(enemy, EnemyState::stands);
        return WallInWay::is_somebody;
    }
    keep_wall(enemy, wall);
    // Must be set before turn_along_wall, which reads it.
    enemy.slide_heading = heading_along(wall, *along_wall_in_way);
    turn_along_wall(enemy, *along_wall_in_way);
    enter(enemy, EnemyState::pursues_along_walls);
    return WallInWay::is_followed;
}

bool link_segment_test(Ptr<Character> enemy) {
    const float first = distance_to_end(*enemy, 0), second = distance_to_end(*enemy, 1);
    // Just the nearer end is judged, by its own bound; at equal distances that is the second.
    return first < second ? first < near_wall_ends[0] : second < near_wall_ends[1];
}

void follow_links_step(Ptr<Character> at) {
    const Character& enemy = *at;
    const Point goal{enemy.goal->x, 0, enemy.goal->z};
    const bool hunts = enemy.orders->options.has(Orders::charges | Orders::runs_after);
    // Close enough, he stops before any wall is looked at. Those who charge or run after the
    // player use a different bound from the rest.
    if (plan_distance(*enemy.position, goal) < range_bounds[hunts ? strike_range + 1 : strike_range + 2])
        return enter(enemy, EnemyState::stands);

    // Having lost touch is not enough to leave a wall: near one of its ends he still goes on with
    // it, so that he gets round the corner.
    if (!enemy.flags.has(Character::touches_wall) && !link_segment_test(at)) {
        enemy.wall_count = 0;
        turn_while_walking(enemy, turn_to_face(enemy, goal), *way_to_goal_bounds);
        return character_select_animation(at);
    }
    const WallBeside wall = wall_beside(enemy);
    const bool is_new = wall.kind != WallBeside::none && !is_his_wall(enemy, wall);
    if (is_somebody(wall)) {
        keep_wall(enemy, wall);
        set_turn_animation(at, side_of_wall_on_way->side_of(wall.bearing));
        enter(enemy, EnemyState::stands);
    } else {
        // At a new wall he just takes over its data and heading in this frame. In the next one
        // is_his_wall recognises it, and the step begins to turn him.
        const auto handle = is_new ? character_set_segment_heading : character_segment_step;
        handle(at, wall.from.x, wall.from.z, wall.to.x, wall.to.z, wall.floor, wall.top, wall.bearing, wall.count);
    }
    character_select_animation(at);
}

// --- at a wall -------------------------------------------------------------------------------------------------------

void character_set_segment_heading(Ptr<Character> enemy, float from_x, float from_z, float to_x, float to_z, s16 floor,
                                   s16 top, float bearing, u32 count) {
    if (count == 0) return;
    const WallBeside wall{WallBeside::of_map, {from_x, 0, from_z}, {to_x, 0, to_z}, floor, top, bearing, count, null};
    keep_wall(*enemy, wall);
    // Chosen once from the side on which he met the wall. character_segment_step leaves it alone,
    // so a bearing that changes sign later does not send him back.
    enemy->slide_heading = heading_along(wall, *along_his_wall);
}

namespace {

/// Whether he has come to an end of his wall that hides him, and from behind which he would see the player.
bool finds_cover(const Character& enemy) {
    const CoverConstants& cover = *cover_constants;
    if (!is_within(enemy.heading - enemy.slide_heading, cover.along)) return false;
    const float first = distance_to_end(enemy, 0), second = distance_to_end(enemy, 1);
    // The nearer end must lie inside its own window of distances, bounds excluded. Exactly midway
    // between both ends he is at neither.
    const bool at_end = second > first
                            ? first > cover.nearest_end && first < cover.farthest_end
                            : first > second && second > cover.nearest_other_end && second < cover.farthest_other_end;
    if (!at_end || !is_within(turn_to_face(enemy, wall_end(enemy, 0)), cover.end_ahead)) return false;
    const float foot = enemy.position->y;
    // He has to stand exactly at the level of the wall's floor, and the wall must rise above him
    // by more than the cover height.
    if (foot != float(enemy.wall_floor) || !(enemy.wall_top > foot + cover.height)) return false;
    const Point corner = place_around(*enemy.hip, enemy.slide_heading, {0, 0, float(cover.corner_probe)});
    // Two free lines are needed: from his hip to a point farther along the wall, and from there to
    // the player's hip.
    return can_see(enemy, *enemy.hip, corner) && can_see(enemy, corner, *player_of_enemies().hip);
}

/// Turns his back to the wall.
void take_cover(const Character& enemy, float bearing) {
    const CoverConstants& cover = *cover_constants;
    const Point left = place_around(*enemy.hip, enemy.slide_heading, {float(cover.side_probe), 0, 0});
    // Blocked sight to his left means that the wall is there; otherwise it is taken to be on his
    // right without a second test.
    const bool is_on_left = !can_see(enemy, *enemy.hip, left);

    enter(enemy, EnemyState::takes_cover);
    enemy.burst_count = 0;
    enemy.motion->x = enemy.motion->z = 0.0f;
    enemy.flags |= Character::keeps_motion;
    // Set or cleared each time, since the flag may be left from earlier cover.
    if (is_on_left) enemy.flags |= Character::to_the_left;
    else enemy.flags.clear(Character::to_the_left);
    request_animation(enemy, is_on_left ? motions::turns_to_left_wall : motions::turns_to_right_wall);
    // The rest of the turn is spread evenly over the frames: a bearing of 1.8 with a left turn of
    // 1.5 and 10 frames gives 0.03 a frame.
    enemy.slide_turn = float((is_on_left ? bearing - cover.left_turn : cover.right_turn + bearing) / cover.turn_frames);
}

/// Whether he can fire at the player over his wall.
bool finds_parapet(const Character& enemy) {
    const CoverConstants& cover = *cover_constants;
    if (std::abs(enemy.player_bearing) > enemy.half_view_angle || enemy.player_distance > enemy.fighting_range)
        return false;
    if (!can_see(enemy, enemy.joints[Bone::head], *player_of_enemies().hip)) return false;
    const float foot = enemy.position->y;
    // With his feet at 100 and a lowest parapet of 50, a top of 150 is too low and 151 will do.
    return foot + cover.lowest_parapet < enemy.wall_top && enemy.wall_top < foot + cover.highest_parapet &&
           std::min(distance_to_end(enemy, 0), distance_to_end(enemy, 1)) > cover.lowest_parapet;
}

} // namespace

void character_segment_step(Ptr<Character> at, float from_x, float from_z, float to_x, float to_z, s16 floor, s16 top,
                            float bearing, u32 count) {
    if (count == 0) return;
    const Character& enemy = *at;
    keep_wall(enemy, {WallBeside::of_map, {from_x, 0, from_z}, {to_x, 0, to_z}, floor, top, bearing, count, null});
    turn_along_wall(enemy, *along_his_wall);
    // Taking cover does not end the step. If the wall also serves as a parapet, turns_to_target is
    // entered afterwards.
    if (finds_cover(enemy)) take_cover(enemy, bearing);
    if (!finds_parapet(enemy)) return;
    enemy.notices |= Character::will_fire_burst;
    enemy.burst_count = 0;
    enter(enemy, EnemyState::turns_to_target);
}

// A const at namespace scope would be private to this file without extern.
extern const std::span<const RoutineEntry> enemy_wall_routines{
    routines<link_segment_check, link_segment_test, follow_links_step, character_set_segment_heading,
             character_segment_step>};

} // namespace game
