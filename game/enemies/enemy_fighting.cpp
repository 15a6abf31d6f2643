/*
 * Runs an enemy's attack on the player as states that are called frame after frame. The usual
 * round is to turn to the target, aim, fire a burst, wait and aim again; cover, kneeling, blows
 * and shots at a route point branch off from it or lead into it. The states share counters in the
 * Character, above all phase, shot_timer, burst_shots and burst_count, and notices such as
 * aims_at_route and will_fire_burst tell a later state why he came. An aim is started with
 * character_start_aim_at_player and then carried on by one step per call.
 */
#include "game/enemies/enemy_fighting.hpp"

#include "game/camera/camera.hpp"
#include "game/characters/damage.hpp"
#include "game/enemies/enemy_animations.hpp"
#include "game/enemies/enemy_senses.hpp"
#include "game/enemies/enemy_states.hpp"
#include "game/enemies/enemy_turning.hpp"
#include "game/enemies/enemy_ways.hpp"
#include "game/enemies/opponent_attacks.hpp"
#include "game/game_state.hpp"
#include "game/math/angles.hpp"
#include "game/math/bearings.hpp"
#include "game/stage/progress.hpp"
#include "game/weapons/hand/hand_weapons.hpp"
#include "game/world/placements.hpp"
#include "vesperin/os_routines.hpp"

#include <algorithm>

namespace game {
namespace {

bool upper_ended(const Character& enemy) { return enemy.flags.has(Character::upper_ended); }
bool keeps_place(const Character& enemy) { return enemy.orders->options.has(Orders::stays); }

/// One of as many numbers in a row, the first one negative or 0; the count is a power of two.
s32 chance(s32 first, s32 count) { return first + s32(u32(osGetCount_trelix()) & u32(count - 1)); }

// Measured from the head joint, not from the weapon; step_aim_from_cover corrects the height for
// that.
Point way_to_target(const Character& enemy) {
    const Point from = enemy.joints[Bone::head], to = *enemy.aim_target;
    return {to.x - from.x, to.y - from.y, to.z - from.z};
}

/// One more step of the aim towards its target. True when it is there.
bool step_aim(const Character& enemy) {
    const Point way = way_to_target(enemy);
    character_turn_toward(pointer_to(enemy), way.x, way.y, way.z);
    // Taken before the counter moves, so the last step is still added. With 8 aim_frames the
    // counter stops at 7, and from then on each call reports true.
    const bool is_there = enemy.aim_frame >= enemy.aim_frames - 1;
    if (!is_there) ++enemy.aim_frame;
    // In the open the whole body turns with the aim, so the yaw step goes to heading. From cover
    // it goes to aim_yaw instead.
    enemy.heading += enemy.aim_yaw_step.value();
    enemy.aim_pitch += enemy.aim_pitch_step.value();
    aim_turn_constants->limits->wrap_heading(enemy);
    return is_there;
}
void go_on_aiming(const Character& enemy) {
    if (enemy.notices.has(Character::turns_aim) && step_aim(enemy)) enemy.notices.clear(Character::turns_aim);
}

/// A frame in which an angle of the aim goes back to 0.
void step_back(const auto& angle, const auto& step) {
    // A step of 0 means that no return is under way. Otherwise its sign gives the direction, and
    // crossing 0 ends the return: -0.25 with a step of 0.1 goes to -0.15, -0.05 and, instead of
    // 0.05, to 0.
    if (step == 0) return;
    angle += step.value();
    if (step > 0 ? angle > 0 : angle < 0) angle = step = 0.0f;
}

/// Aims beside the player, as he stands.
void aim_beside_player(const Character& enemy, double aside, double up) {
    // The offsets start at the player's hip and turn with his heading, so aside is his side and
    // not the enemy's.
    const Character& player = player_of_enemies();
    *enemy.aim_target = place_around(*player.hip, player.heading, {float(aside), float(up), 0});
}

} // namespace

// --- aiming and firing -----------------------------------------------------------------------------------------------

void enemy_turns_to_target(Ptr<Character> at) {
    enum Phase : u8 { starts, turns = 1, raises_weapon = 6 };
    const Character& enemy = *at;
    const bool aims_at_route = enemy.notices.has(Character::aims_at_route);
    switch (enemy.phase) {
    case starts:
        // Comes before any animation is chosen, as somebody with these orders doesn't stop to
        // shoot.
        if (enemy.orders->options.has(Orders::charges)) return enter(enemy, EnemyState::pursues);
        enemy.aiming_animation = character_aiming_animation_id(at);
        enemy.firing_animation = upper_animation_lookup(enemy.aiming_animation);
        enemy.notices |= Character::turns_aim;
        // Not ammunition but a count of calls for the next phase: 3 makes him turn on the third
        // call, 1 on the first.
        enemy.shots_left = u8(aims_at_route ? 1 : 3);
        stand(enemy);
        enemy.phase = u8(raises_weapon);
        break;
    case raises_weapon: {
        if (--enemy.shots_left != 0) return;
        request_animation(enemy, motions::turns_to_target);
        const Point player = *player_of_enemies().position;
        // For a shot at the route the goal was already set by character_state_target_route_point,
        // and is used again here to turn towards it.
        if (aims_at_route) character_goal_set_and_turn(at, enemy.goal->x, enemy.goal->z);
        else character_goal_set_and_turn(at, player.x, player.z);
        enemy.phase = u8(turns);
        break;
    }
    case turns:
        if (turn_step(at)) enter(enemy, EnemyState::aims);
    }
}

void enemy_aims(Ptr<Character> at) {
    enum Phase : u8 { starts, aims = 1, fires = 2 };
    constexpr u32 has_target = Character::aims_at_route | Character::sees_player;
    const Character& enemy = *at;
    switch (enemy.phase) {
    case starts:
        // Again a count of calls, this time of how long he aims: 6 for a route point, otherwise
        // the interval of his orders.
        enemy.shots_left = enemy.notices.has(Character::aims_at_route) ? u8(6) : enemy.orders->interval.value();
        if (enemy.notices.has(Character::will_fire_burst)) {
            character_set_upper_animation(at);
            character_set_crouching(at, 0);
        }
        enemy.requested_upper_animation = enemy.aiming_animation.value();
        character_start_aim_at_player(at);
        enemy.phase = u8(aims);
        break;
    case aims:
        if (enemy.shots_left == 0) {
            enemy.phase = u8(fires);
            return;
        }
        // The count goes down only while he has a target, but the aim is stepped either way.
        // Somebody who loses sight of the player therefore stays in this phase with his weapon up.
        if (enemy.notices.has(has_target)) --enemy.shots_left;
        step_aim(enemy);
        break;
    case fires:
        if (!upper_ended(enemy)) return;
        // The burst counts from 0, so both counters have to be cleared before the firing state
        // starts.
        enemy.shot_timer = enemy.burst_shots = 0;
        enter(enemy, enemy.notices.has(has_target) ? EnemyState::fires : EnemyState::waits_between_bursts);
    }
}

bool character_burst_limit_test(Ptr<Character> enemy) {
    const bool is_long = enemy->orders->options.has(Orders::long_bursts);
    // Style 0 fires 1 shot or 3 with long bursts, style 1 fires 3 or 5, and other styles 1
    // whatever the orders say.
    const u8 most = enemy->style == 0 ? (is_long ? 3 : 1) : enemy->style == 1 ? (is_long ? 5 : 3) : 1;
    return enemy->burst_shots < most;
}

namespace {

void recoil(const Character& enemy) {
    const EnemyRecoil& turns = *enemy_recoil;
    // Enemies with an even index drift the same way every time, those with an odd one according to
    // the side the player is on. Neighbours thus don't move alike.
    const bool odd = enemy.index & 1, player_on_left = enemy.player_bearing > 0;
    // The condition covers both terms before the question mark: an even index or a player on the
    // left gives the left turn. The turns add up over a burst, and end_burst works out the way
    // back.
    if (enemy.style) enemy.aim_yaw += !odd || player_on_left ? turns.left.value() : -turns.right.value();
    else if (!odd) enemy.aim_yaw += turns.one_hand.value();
    else enemy.aim_yaw += player_on_left ? turns.one_hand_left.value() : -turns.one_hand_right.value();
}

/// The phases of who fires at his route's first point.
enum RouteShotPhase : u8 { turns_to_route, has_fired = 2 };

/// What he does when his burst is over.
void end_burst(const Character& enemy) {
    const bool has_rounds = enemy.hand_gun_rounds != 0;
    // The route shot is a single burst. Its phase is written after enter so that fires_at_route
    // goes on at has_fired and doesn't look for the route again.
    if (enemy.notices.has(Character::aims_at_route)) {
        enter(enemy, EnemyState::fires_at_route);
        enemy.phase = u8(has_fired);
        return;
    }
    if (enemy.notices.has(Character::will_fire_burst)) {
        constexpr u8 bursts = 3;
        // The count goes up before the test: 1 and 2 send him back behind cover, 3 ends the
        // series. Without rounds he stops at once.
        if (++enemy.burst_count < bursts && has_rounds) {
            request_animation(enemy, motions::waits_behind_wall);
            enter(enemy, EnemyState::waits_behind_cover);
        } else {
            enter(enemy, EnemyState::waits_between_bursts);
            enemy.notices.clear(Character::will_fire_burst);
        }
    } else {
        constexpr u8 bursts = 2;
        // The count goes up only if ends_lean is set. Here too 1 and 2 lead back to cover and 3
        // doesn't, though the comparison is written differently.
        if (enemy.flags.has(Character::ends_lean) && ++enemy.burst_count <= bursts && has_rounds) {
            // The angle is divided into equal steps of the opposite sign: a pitch of 0.2 over 10
            // frames would give -0.02 for each. step_back adds them later.
            enemy.aim_pitch_return = float(-(enemy.aim_pitch / enemy_recoil->pitch_return));
            request_animation(enemy, enemy.flags.has(Character::to_the_left) ? motions::leans_back_to_left_wall
                                                                             : motions::leans_back_to_right_wall);
            enter(enemy, EnemyState::returns_to_cover);
        } else {
            enter(enemy, EnemyState::waits_between_bursts);
        }
    }
    enemy.aim_yaw_return = float(-(enemy.aim_yaw / enemy_recoil->yaw_return));
}

} // namespace

void character_state_burst_fire(Ptr<Character> at) {
    const Character& enemy = *at;
    // The firing animation sets the pace: the next shot waits until the upper body has finished
    // the last one.
    if (!upper_ended(enemy)) return;
    // The first shot isn't held to the limit, because fires is not set yet. With a limit of 3, the
    // test then passes at 1 and 2 shots and fails at 3, which ends the burst.
    const bool may_fire = !enemy.flags.has(Character::fires) || character_burst_limit_test(at);
    if (enemy.hand_gun_rounds != 0 && may_fire) {
        ++enemy.burst_shots;
        enemy.requested_upper_animation = enemy.firing_animation.value();
        enemy.flags |= Character::fires;
        ai_fire_weapon(at);
        return recoil(enemy);
    }
    enemy.flags.clear(Character::fires);
    enemy.shot_timer = enemy.burst_shots = 0;
    end_burst(enemy);
}

// --- between two bursts ----------------------------------------------------------------------------------------------

namespace {

/// To the side that is nearer to the picture's middle.
void step_into_view(const Character& enemy) {
    const Ptr<Character> at = pointer_to(enemy);
    constexpr float far = 300;
    // The difference between the two directions is wrapped, so that its sign stays right where the
    // angle jumps from one end of its range to the other.
    const float side = wrapped_angle(enemy.player_bearing - cameras[0]->yaw);
    // He is turned to the player first, since the goal 300 units to his side is laid out from the
    // new heading.
    enemy.heading += enemy.player_bearing.value();
    const Point goal = place_around(*enemy.position, enemy.heading, {side > 0 ? -far : far, 0, 0});
    character_goal_set(at, goal.x, goal.z);
    character_select_move_animation(at);
    aim_return_start(enemy, enemy_aim_constants->side_step_return);
    enter(enemy, EnemyState::steps_aside);
}

/// The first shots of somebody whom the player doesn't see miss him: they tell where the enemy is.
void choose_next_target(const Character& enemy) {
    const EnemyAimConstants& constants = *enemy_aim_constants;
    // Offsets grow with the distance, so the spread covers the same angle near and far.
    const double distance = enemy.player_distance;
    if (!enemy.flags.has(Character::out_of_view) || enemy.notices.has(Character::has_shifted_aim)) {
        // From -4 to 3 aside and from -3 to 4 up. Both ranges contain 0, so some shots go straight
        // at the hip.
        const s32 aside = chance(-4, 8), up = chance(-3, 8);
        return aim_beside_player(enemy, constants.step_aside * aside * distance, constants.step_up * up * distance);
    }
    // Set here so that later choices take the ordinary spread above, even while he is still out of
    // view.
    enemy.notices |= Character::has_shifted_aim;
    // Picks a side of the player: above, below or either flank. The distance to that side is
    // fixed, and along slides the shot from -2 to 1 parts of the way along it.
    const s32 way = chance(0, 4);
    const double along = constants.first_shots[way] * chance(-2, 4) * distance;
    switch (way) {
    case 0: return aim_beside_player(enemy, along, 70);
    case 1: return aim_beside_player(enemy, along, -160);
    case 2: return aim_beside_player(enemy, 65, along);
    default: return aim_beside_player(enemy, -65, along);
    }
}

/// Enough time has passed.
void end_wait(const Character& enemy) {
    // True only when he is out of view and not on stairs; comparing the masked flags tests both at
    // once.
    const bool is_unseen = (enemy.flags & (Character::out_of_view | Character::on_stairs)) == Character::out_of_view;
    const Ptr<ObjectSlot> watched = enemy.watched;
    if (is_unseen && !keeps_place(enemy)) return step_into_view(enemy);
    if (enemy.notices.has(Character::sees_player)) {
        if (watched && watched->role == dialog_role) return enter(enemy, EnemyState::is_hindered);
        enter(enemy, EnemyState::aims);
        return choose_next_target(enemy);
    }
    // An odd-numbered enemy who watches a target_role object holds his aim; for the others it
    // starts to go back. No state is entered here, and the caller doesn't advance shot_timer on
    // this path, so the same question is asked again on the next call.
    const bool keeps_aim =
        watched && enemy.index & 1 && !enemy.notices.has(Character::fires_burst) && watched->role == target_role;
    if (!keeps_aim) aim_return_start(enemy, enemy_aim_constants->lost_return);
}

} // namespace

void enemy_waits_between_bursts(Ptr<Character> at) {
    enum Phase : u8 { starts, waits };
    const Character& enemy = *at;
    if (enemy.phase == starts) {
        if (enemy.notices.has(Character::will_fire_burst)) return enter(enemy, EnemyState::waits_behind_cover);
        enemy.phase = u8(waits);
        return;
    }
    // Both are needed: the interval must be over and the body's animation finished, or the next
    // state would cut it short.
    if (ended(enemy) && enemy.shot_timer >= enemy.orders->interval) return end_wait(enemy);

    step_back(enemy.aim_yaw, enemy.aim_yaw_return);
    ++enemy.shot_timer;
    character_aim_step_toward_player(at);
    // Decided once per wait, when the timer has just become 1. If the animation is still running
    // then, he neither shifts his feet nor steps aside.
    if (enemy.shot_timer == 1 && ended(enemy) && !keeps_place(enemy) && !enemy.flags.has(Character::on_stairs)) {
        // To step aside he needs an even index, no aim under way, no order to keep his stance and
        // an odd frame. Everybody else just shifts his feet.
        const bool shifts_feet = enemy.notices.has(Character::turns_aim) ||
                                 enemy.orders->options.has(Orders::keeps_stance) || enemy.index & 1 ||
                                 frame_counter % 2 == 0;
        if (shifts_feet) character_pick_idle_variation(at);
        else enter(enemy, EnemyState::steps_aside);
    }
    go_on_aiming(enemy);
}

void enemy_steps_aside(Ptr<Character> at) {
    const Character& enemy = *at;
    // Written directly and not through enter, so the phase has to be set by hand. It skips
    // WalkPhase::starts, whose turn sideways isn't wanted here.
    enemy.state = s16(EnemyState::turns_back);
    enemy.phase = u8(WalkPhase::first_step);
    enemy.turn_frames = 0;
    const float x = enemy.aim_screen_x;
    // He faces the player, so his right is the picture's left. With bounds of -100 and 100, an x
    // of -150 or 150 would bring him back towards the middle, while -50 or 50 would take him
    // further out.
    const bool to_the_left = x < 0 ? x >= side_step_bounds[0] : x > side_step_bounds[1]; // in the picture
    request_animation(enemy, to_the_left ? motions::steps_aside_right : motions::steps_aside_left);
}

namespace {

void begin_turn_back(const Character& enemy) {
    constexpr CharacterMotion left{{1138, 1268}, {2124, 2208}}, right{{1137, 1267}, {2123, 2207}};
    const TurnBackConstants& turns = *turn_back_constants;
    const float turn = turn_to_face(enemy, *player_of_enemies().position);
    constexpr u8 frames = 16;
    enemy.turn = turn;
    // The part of the turn beyond own_left is spread over the frames: a turn of 1.5 with 1.0 of
    // its own over 16 frames would leave about 0.031 for each.
    if (turn > turns.least_left) {
        request_animation(enemy, left);
        enemy.turn_step = float((turn - turns.own_left) / turns.frames_left);
        enemy.flags.clear(Character::other_foot);
        enemy.turn_frames = frames;
    } else if (turn < turns.least_right) {
        request_animation(enemy, right);
        // The turn is negative on this side, so own_right is added: -1.5 and 1.0 leave -0.5.
        enemy.turn_step = float((turns.own_right + turn) / turns.frames_right);
        enemy.flags |= Character::other_foot;
        enemy.turn_frames = frames;
    } else {
        stand(enemy);
    }
}

} // namespace

void character_state_turn_to_player(Ptr<Character> at) {
    const Character& enemy = *at;
    switch (enemy.phase) {
    case WalkPhase::starts:
        character_turn_sideways(at);
        enemy.phase = u8(WalkPhase::first_step);
        break;
    case WalkPhase::first_step: return turn_in_place_phase(at);
    case WalkPhase::walks:
        enemy.old_heading = enemy.heading.value();
        character_select_animation(at);
        // He walks until the animation ends or a wall stops him, whichever comes first.
        if (!enemy.flags.has(Character::ended | Character::touches_wall)) return;
        begin_turn_back(enemy);
        enemy.phase = u8(WalkPhase::last_step);
        break;
    case WalkPhase::last_step:
        if (!turn_step(at)) return;
        stand(enemy);
        // enemy.turn still holds the angle found by begin_turn_back, and its sign tells which
        // correction belongs to the turn just made.
        if (enemy.turn > 0) enemy.heading += turn_back_constants->end_left.value();
        else enemy.heading -= turn_back_constants->end_right.value();
        enter(enemy, EnemyState::aims);
        enemy.flags |= Character::skips_blend;
    }
}

// --- cover -----------------------------------------------------------------------------------------------------------

constexpr CharacterMotion stands_in_cover{{1110, 1258}, {2104, 2199}};
// Shared by enemy_takes_cover and enemy_returns_to_cover, so a change of the values concerns both.
enum CoverPhase : u8 { goes_into_cover, is_in_cover = 2 };

void enemy_takes_cover(Ptr<Character> at) {
    const Character& enemy = *at;
    if (enemy.phase == is_in_cover) {
        if (ended(enemy)) enter(enemy, EnemyState::aims_from_cover);
        return;
    }
    if (enemy.phase != goes_into_cover) return;
    if (!ended(enemy)) {
        enemy.heading += enemy.slide_turn.value();
        return;
    }
    enemy.phase = u8(is_in_cover);
    enemy.flags.clear(Character::keeps_motion);
    enemy.flags |= Character::skips_blend;
    enemy.slide_turn = 0.0f;
    request_animation(enemy, stands_in_cover);
    const bool on_left = enemy.flags.has(Character::to_the_left);
    // Worked out from slide_heading and not from the sum of the steps, so whatever error they
    // gathered is gone once he stands at the wall.
    enemy.heading = float(on_left ? enemy.slide_heading - cover_headings[0] : enemy.slide_heading + cover_headings[1]);
    cover_aim_constants->limits->wrap_heading(enemy);
}

void enemy_returns_to_cover(Ptr<Character> at) {
    const Character& enemy = *at;
    if (!ended(enemy)) return;
    if (enemy.phase != goes_into_cover) return enter(enemy, EnemyState::aims_from_cover);
    enemy.flags |= Character::skips_blend;
    enemy.phase = u8(is_in_cover);
    request_animation(enemy, stands_in_cover);
    // The sign picks the direction that leads away from the nearer end of the range, so the
    // heading doesn't have to be wrapped afterwards.
    if (enemy.heading >= 0) enemy.heading -= turns_into_cover[0].value();
    else enemy.heading += turns_into_cover[1].value();
}

/// From cover his upper body turns first, and the rest of him when that isn't enough.
static void step_aim_from_cover(const Character& enemy) {
    const CoverAimConstants& constants = *cover_aim_constants;
    // Adds half a turn and stays within one whole turn. In degrees, 200 would become 20 and 100
    // would become 280.
    const auto turned = [](double angle, double half_turn) {
        return angle >= half_turn ? angle - half_turn : angle + half_turn;
    };
    const Point way = way_to_target(enemy);
    const float yaw = float(turned(enemy.heading + enemy.aim_yaw, constants.aim_half_turn));
    const float height = float(way.y - constants.below_head), distance = std::sqrt(way.x * way.x + way.z * way.z);
    // The frames that are left, but at least 1, so the divisions below never meet 0.
    const auto frames = float(std::max(1, enemy.aim_frames - enemy.aim_frame));
    enemy.aim_yaw_step = constants.bounds->within(atan2_f32(way.x, way.z) - yaw) / frames;
    enemy.aim_pitch_step = (atan2_f32(height, distance) - enemy.aim_pitch) / frames;
    // The counter stops one short of aim_frames. From then on the divisor is 1 and each step
    // covers the whole remaining way, which keeps the aim on a moving target.
    if (enemy.aim_frame < enemy.aim_frames - 1) ++enemy.aim_frame;
    enemy.aim_yaw += enemy.aim_yaw_step.value();
    enemy.aim_pitch += enemy.aim_pitch_step.value();

    // Once the turn has been handed over, ends_lean is cleared, and end_burst then no longer sends
    // him back to cover after the burst.
    if (constants.limits->hand_over(enemy)) enemy.flags.clear(Character::ends_lean);
    else enemy.flags |= Character::ends_lean;
    constants.limits->wrap_heading(enemy);
}

void character_state_aim_at_target(Ptr<Character> at) {
    enum Phase : u8 { starts, leans_out, aims };
    const Character& enemy = *at;
    if (enemy.phase == starts) {
        request_animation(enemy, enemy.flags.has(Character::to_the_left) ? motions::leans_out_from_left_wall
                                                                         : motions::leans_out_from_right_wall);
        character_start_aim_at_player(at);
        enemy.phase = u8(leans_out);
        return;
    }
    if (!ended(enemy)) {
        // The aim moves only while he leans out. In the following phase he just waits for the
        // animation to end.
        if (enemy.phase == leans_out) step_aim_from_cover(enemy);
        return;
    }
    if (enemy.phase != leans_out) return enter(enemy, EnemyState::turns_to_target);
    const double half_turn = cover_aim_constants->half_turn;
    enemy.phase = u8(aims);
    request_animation(enemy, motions::aims_past_wall);
    // While he leaned out, the heading was half a turn away from the aim, as step_aim_from_cover
    // allows for. The new pose faces the target, so the heading is turned over here and the pitch
    // changes its sign with it.
    enemy.heading = float(enemy.heading >= half_turn ? enemy.heading - half_turn : enemy.heading + half_turn);
    enemy.aim_pitch = -enemy.aim_pitch;
}

void character_state_hold_and_retarget(Ptr<Character> at) {
    const Character& enemy = *at;
    const EnemyAimConstants& constants = *enemy_aim_constants;
    const bool waits_longer = enemy.flags.has(Character::out_of_view) || enemy.player_distance > constants.far ||
                              player_of_enemies().state == PlayerState::reloads;
    // Worked out anew on every call: with an interval of 20 he waits 40 frames, but if the player
    // comes near and into view at frame 30, without reloading, the wait is over at once.
    const u8 frames = u8(enemy.orders->interval * (waits_longer ? 2 : 1));
    if (enemy.shot_timer < frames) {
        ++enemy.shot_timer;
        step_back(enemy.aim_yaw, enemy.aim_yaw_return);
        step_back(enemy.aim_pitch, enemy.aim_pitch_return);
        go_on_aiming(enemy);
    }
    // Tested again after the count, so the call that reaches the last frame also picks the target.
    if (enemy.shot_timer < frames) return;
    enter(enemy, EnemyState::aims);
    const double distance = enemy.player_distance;
    const s32 aside = chance(-4, 8), up = chance(-3, 8);
    aim_beside_player(enemy, constants.step_aside_from_cover * aside * distance,
                      constants.step_up_from_cover * up * distance);
}

// --- other ways to attack --------------------------------------------------------------------------------------------

namespace {

enum StrikePhase : u8 { draws_back, strikes, has_struck };

bool has_pole(const Character& enemy) { return enemy.traits & CharacterPlacement::carries_pole; }

void begin_strike(const Character& enemy) {
    constexpr u8 pole = 18;
    // Only other styles than 0 have a second motion, chosen on odd frames. A pole overrides either
    // choice.
    const bool otherwise = enemy.style != 0 && frame_counter & 1;
    s16 motion = (otherwise ? motions::strikes_from_behind : motions::strikes).by_style(enemy);
    if (has_pole(enemy)) {
        enemy.second_weapon = pole;
        second_weapon_spawn(enemy.slot);
        motion = motions::strikes_with_pole.by_style(enemy);
    }
    request_animation(enemy, motion);
    enemy.turn_frames = 10;
    // A first value from the bearing; attack_handler replaces it on each call while turn_frames
    // lasts.
    enemy.turn_step = float(enemy.player_bearing / strike_turn_frames);
    aim_return_start(enemy, strike_aim_return);
    enemy.flags.clear(Character::crouches);
    enemy.phase = u8(strikes);
}

bool strike_lands(const Character& enemy) {
    const Character& player = player_of_enemies();
    // The table holds style 0 after the other styles, and the two entries for the pole after those
    // without: style 0 with a pole is entry 3.
    const StrikeFrames& frames = strike_frames[(enemy.style == 0 ? 1u : 0u) + (has_pole(enemy) ? 2u : 0u)];
    const float reach = has_pole(enemy) ? 200 : 120;
    const s16 state = player.state;
    // A player who is already struck or down can't be hit again, so a blow whose window lasts
    // several frames doesn't land on each of them once he is in such a state.
    const bool is_down =
        state == PlayerState::lies || state == PlayerState::turns_about || state == PlayerState::is_struck;
    // Both ends of the window are left out: after 10 and before 14 the blow can land at 11, 12 and
    // 13.
    return enemy.player_distance <= reach && player.presence.has(Body::normal) && !is_down &&
           enemy.frame > frames.after && enemy.frame < frames.before;
}

} // namespace

void attack_handler(Ptr<Character> at) {
    const Character& enemy = *at;
    if (enemy.phase == draws_back) return begin_strike(enemy);
    if (enemy.phase == has_struck) return enter(enemy, EnemyState::turns_to_target);
    if (enemy.phase != strikes) return;
    if (enemy.turn_frames != 0) {
        // The rest of the turn is shared among the frames that are left, so he follows a player
        // who moves: 0.5 with 5 frames to go gives 0.1. The test above keeps the divisor from
        // being 0.
        enemy.turn_step = turn_to_face(enemy, *player_of_enemies().position) / float(enemy.turn_frames);
        turn_step(at);
    }
    if (strike_lands(enemy)) {
        const s32 damage = has_pole(enemy) ? 60 : 30;
        constexpr u8 hard = 2;
        const bool is_hard = stage_progress->difficulty == hard;
        // On the hard level a blow costs half as much again, 45 for 30 and 90 for 60.
        character_receive_hit(at, player_records[0], is_hard ? damage + damage / 2 : damage);
    }
    if (any_half_ended(enemy)) enemy.phase = u8(has_struck);
}

void enemy_kneels_and_fires(Ptr<Character> at) {
    const Character& enemy = *at;
    if (enemy.phase == KneelPhase::kneels_down) {
        request_animation(enemy, motions::kneels_down);
        enemy.phase = u8(KneelPhase::fires);
        enemy.shot_timer = enemy.burst_shots = 0;
        enemy.flags.clear(Character::fires);
        // recover_handler reads this notice and sends him back here when he is hit while kneeling.
        enemy.notices |= Character::kneels;
        return;
    }
    if (enemy.phase != KneelPhase::fires || !any_half_ended(enemy)) return;
    ++enemy.shot_timer;
    // Sight is tested on one frame in seven, spread by index: enemy 9 takes frames 2, 9 and 16.
    if (enemy.index % 7u == frame_counter % 7) ai_sight_test(at);
    const float aside = enemy.player_bearing;
    // The arc has a limit for each side, and a negative bearing takes the second.
    const bool is_ahead = std::abs(aside) < kneeling_arc[aside < 0];
    if (!enemy.notices.has(Character::sees_player) || !is_ahead || enemy.shot_timer < enemy.orders->interval) return;
    constexpr u8 burst = 3;
    // The timer isn't cleared between shots, so once the interval is over the three follow without
    // another wait. The next call that gets this far clears both counters.
    if (enemy.burst_shots < burst) {
        ++enemy.burst_shots;
        enemy.flags |= Character::fires;
        return ai_fire_weapon(at);
    }
    enemy.shot_timer = enemy.burst_shots = 0;
    enemy.flags.clear(Character::fires);
}

void character_state_target_route_point(Ptr<Character> at) {
    const Character& enemy = *at;
    if (enemy.phase == turns_to_route) {
        // Without a route he stays in this phase and looks again on the next call; route_start
        // must not be used before this has succeeded.
        if (!route_lookup(at)) return;
        const RoutePoint& point = route_points[u32(enemy.route_start)];
        *enemy.aim_target = Point{float(point.x), float(point.y), float(point.z)};
        character_goal_set(at, point.x, point.z);
        // Carries the purpose through turning, aiming and firing, until end_burst brings him back
        // at has_fired and it is cleared below.
        enemy.notices |= Character::aims_at_route;
        enter(enemy, EnemyState::turns_to_target);
    } else if (enemy.phase == has_fired && any_half_ended(enemy)) {
        enemy.notices.clear(Character::aims_at_route);
        enter(enemy, EnemyState::stands);
    }
}

extern const std::span<const RoutineEntry> enemy_fighting_routines{
    routines<enemy_turns_to_target, enemy_aims, character_state_burst_fire, character_burst_limit_test,
             enemy_waits_between_bursts, enemy_steps_aside, character_state_turn_to_player, enemy_takes_cover,
             character_state_aim_at_target, enemy_returns_to_cover, character_state_hold_and_retarget, attack_handler,
             enemy_kneels_and_fires, character_state_target_route_point>};

} // namespace game
