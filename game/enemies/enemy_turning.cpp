/*
 * Turns enemies by limited amounts, so that nobody snaps round. An angle is either taken in one
 * capped step per frame, or divided into turn_frames and turn_step, which are then used up frame
 * by frame. To walk somewhere, the goal is stored, the turn to it measured and a gait chosen by
 * its size; when the first step has ended, the heading receives what the animation itself had
 * turned. Aiming caps yaw and pitch separately.
 */
#include "game/enemies/enemy_turning.hpp"

#include "game/characters/aim_turns.hpp"
#include "game/characters/animations.hpp"
#include "game/characters/wall_beside.hpp"
#include "game/enemies/enemy_animations.hpp"
#include "game/enemies/enemy_states.hpp"
#include "game/enemies/enemy_walls.hpp"
#include "game/math/angles.hpp"
#include "game/math/bearings.hpp"
#include "game/math/matrix.hpp"

namespace game {

Point place_around(Point foot, float heading, Point offset) {
    matrix_start();
    matrix_move(foot);
    matrix_rotate_y(heading);
    return matrix_point(offset);
}

float turn_to_face(const Character& enemy, Point place) {
    // Wrapping gives the shorter way round: with a heading of 3.0 and a place at -3.0, the
    // difference of -6.0 becomes about 0.28 to the left.
    return wrapped_angle(atan2_f32(place.x - enemy.position->x, place.z - enemy.position->z) - enemy.heading);
}

void turn_while_walking(const Character& enemy, float turn, const StepBounds& bounds) {
    constexpr float ten_degrees = 0.174533f;
    // Kept before the heading changes, so that turn is exactly the difference between the two.
    enemy.old_heading = enemy.heading.value();
    enemy.turn = bounds.step(turn, ten_degrees);
    enemy.heading = enemy.old_heading + enemy.turn;
}

// --- goals -----------------------------------------------------------------------------------------------------------

void character_goal_set(Ptr<Character> enemy, float x, float z) {
    enemy->goal->x = x;
    enemy->goal->z = z;
}

float character_goal_set_and_turn(Ptr<Character> enemy, float x, float z) {
    character_goal_set(enemy, x, z);
    enemy->turn_frames = 6;
    enemy->turn_step = float(turn_to_face(*enemy, {x, 0, z}) / goal_turn_frames);
    return enemy->turn_step;
}

void character_heading_to_target(Ptr<Character> at) {
    const Character& enemy = *at;
    enemy.old_heading = enemy.heading.value();
    enemy.goal_heading = atan2_f32(enemy.goal->x - enemy.position->x, enemy.goal->z - enemy.position->z);
    enemy.turn = wrapped_angle(enemy.goal_heading - enemy.old_heading);
}

void character_select_move_animation(Ptr<Character> at) {
    enum Gait : u8 { goes_left = 0, goes_far_left = 2, goes_right = 5, goes_far_right = 7 };

    const Character& enemy = *at;
    const FirstStepTurns& turns = *first_step_turns;
    character_heading_to_target(at);
    const float turn = enemy.turn;
    // A turn exactly on its bound is large on either side. Turns to the right are negative, hence
    // the reversed test.
    const bool to_the_left = turn >= 0, is_large = to_the_left ? turn >= turns.large_left : !(turn > turns.large_right);
    const bool runs = enemy.runs == 1;
    constexpr u8 frames = 7;

    if (!is_large) {
        enemy.gait = u8(to_the_left ? goes_left : goes_right);
        enemy.flags.clear(Character::other_foot);
        timed_turn_start(enemy, turn, frames);
        return request_animation(enemy, runs ? motions::runs_ahead : motions::walks_ahead);
    }
    enemy.gait = u8(to_the_left ? goes_far_left : goes_far_right);
    enemy.flags |= Character::other_foot;
    // The animation turns the figure by own_left or own_right, so the timed turn covers just the
    // rest. If he had to turn by 2.0 and own_left were 1.5, 0.5 would be left.
    timed_turn_start(enemy, float(to_the_left ? turn - turns.own_left : turn + turns.own_right), frames);
    if (to_the_left) request_animation(enemy, runs ? motions::runs_far_left : motions::walks_far_left);
    else request_animation(enemy, runs ? motions::runs_far_right : motions::walks_far_right);
}

void character_turn_sideways(Ptr<Character> at) {
    const Character& enemy = *at;
    constexpr float far = 300;
    const float aside = enemy.aim_screen_x < 0 ? far : -far;
    // The offset is taken in a frame that is turned by the player's bearing as well, so he steps
    // across that direction and not across his own heading.
    const Point goal = place_around(*enemy.position, enemy.heading + enemy.player_bearing, {aside, 0, 0});
    character_goal_set(at, goal.x, goal.z);
    enemy.runs = 1;
    character_select_move_animation(at);
    aim_return_start(enemy, side_step_aim_frames);
}

// --- turning ---------------------------------------------------------------------------------------------------------

bool turn_step(Ptr<Character> enemy) {
    // With turn_frames at 4, four calls turn him and return false, and the fifth returns true
    // without turning.
    if (enemy->turn_frames == 0) return true;
    enemy->heading += enemy->turn_step.value();
    --enemy->turn_frames;
    return false;
}

void turn_in_place_phase(Ptr<Character> at) {
    const Character& enemy = *at;
    turn_step(at);
    if (!enemy.flags.has(Character::ended)) return;
    constexpr u8 far_left = 2, far_right = 7;
    enemy.phase = u8(WalkPhase::walks);
    // Just the two large gaits have an animation that turned the figure. Its turn now passes to
    // the heading, as the walk that follows doesn't contain it.
    if (enemy.gait == far_left) enemy.heading += large_step_turns[0].value();
    else if (enemy.gait == far_right) enemy.heading -= large_step_turns[1].value();
    enemy.flags ^= Character::other_foot;
    character_select_animation(at);
    enemy.flags |= Character::skips_blend;
}

void yaw_step_toward_zero(Ptr<Character> enemy) {
    // One step per call, with no stop at 0: a heading smaller than the step comes out on the other
    // side.
    if (enemy->heading > 0) enemy->heading -= turns_back_home[0].value();
    else enemy->heading += turns_back_home[1].value();
    enemy->flags |= Character::skips_blend;
}

bool character_edge_query(Ptr<Character> at) {
    const Character& enemy = *at;
    const WallBeside wall = wall_beside(enemy);
    keep_wall(enemy, wall);
    const float aside = wall.bearing;
    // The wall has been kept by now, whatever the answer. A bearing equal to its bound counts as
    // not faced, and leaves turn_frames and turn_step as they were.
    if (aside >= 0 ? !(aside < faced_edge[0]) : !(-aside < faced_edge[1])) return false;
    enemy.turn_frames = 4;
    enemy.turn_step = float(edge_turn_share * aside);
    return true;
}

// --- aiming ----------------------------------------------------------------------------------------------------------

void character_aim_step_toward_player(Ptr<Character> at) {
    constexpr float largest_turn = 0.087266f, largest_pitch = 0.069813f;
    const Character& enemy = *at;
    const Point from = *enemy.hip, to = *player_of_enemies().hip;
    const float x = to.x - from.x, y = to.y - from.y, z = to.z - from.z;

    // The weapon's yaw is relative to the body, so both together give the direction in which he
    // aims.
    const float turn = wrapped_angle(atan2_f32(x, z) - (enemy.heading + enemy.aim_yaw));
    // Aiming upwards is a negative pitch: a hip 100 higher at a distance of 100 asks for about
    // -0.785.
    const float pitch = -atan2_f32(y, std::sqrt(x * x + z * z)) - enemy.aim_pitch;
    enemy.aim_yaw_step = aim_yaw_bounds->step(turn, largest_turn);
    enemy.aim_pitch_step = aim_pitch_bounds->step(pitch, largest_pitch);
    // The body takes the whole yaw step and aim_yaw stays as it is, while the pitch below goes to
    // the weapon alone.
    enemy.heading += enemy.aim_yaw_step.value();
    aim_turn_constants->limits->wrap_heading(enemy);
    enemy.aim_pitch += enemy.aim_pitch_step.value();
}

void character_start_aim_at_player(Ptr<Character> at) {
    const Character& enemy = *at;
    enemy.aim_frame = 0;
    // Depends on the upper animation, which must have been requested before this call.
    enemy.aim_frames = to_u8(float(animation_last_frame(enemy.requested_upper_animation)) - frames_without_aim);
    // A target that his route gave him is left in place.
    if (!enemy.notices.has(Character::aims_at_route)) *enemy.aim_target = Point(player_of_enemies().joints[Bone::head]);
}

extern const std::span<const RoutineEntry> enemy_turning_routines{
    routines<character_goal_set, character_goal_set_and_turn, character_heading_to_target,
             character_select_move_animation, character_turn_sideways, turn_step, turn_in_place_phase,
             yaw_step_toward_zero, character_edge_query, character_aim_step_toward_player,
             character_start_aim_at_player>};

} // namespace game
