/*
 * Carries out the states of an enemy who isn't fighting: he stands, rests, looks about, patrols,
 * walks to a goal or after the player, and does what scripts order. Each handler advances by one
 * small step per call and keeps its place in the phase of the character, since nothing local
 * outlives the call. As a rule one phase requests a motion, and a later one waits for its end
 * before it requests the next or enters another state. Walking handlers set a goal first and leave
 * steering to shared routines for turns, curves and walls.
 */
#include "game/enemies/enemy_duties.hpp"

#include "game/enemies/enemy_animations.hpp"
#include "game/enemies/enemy_states.hpp"
#include "game/enemies/enemy_turning.hpp"
#include "game/enemies/enemy_update.hpp"
#include "game/enemies/enemy_ways.hpp"
#include "game/math/angles.hpp"
#include "game/math/bearings.hpp"
#include "game/player/gait.hpp"
#include "game/props/messages.hpp"
#include "game/system/keyed_list.hpp"
#include "game/upward_calls.hpp"
#include "game/weapons/charges.hpp"
#include "game/weapons/hand/hand_weapons.hpp"
#include "game/world/placements.hpp"
#include "game/world/things.hpp"
#include "game/world/zones.hpp"

namespace game {
namespace {

// Request and phase change together, so the next call already waits for this animation instead of
// requesting it again.
void play(const Character& enemy, s16 animation, u8 next_phase) {
    request_animation(enemy, animation);
    enemy.phase = next_phase;
}

} // namespace

// --- standing --------------------------------------------------------------------------------------------------------

void enemy_stands(Ptr<Character> at) {
    enum Phase : u8 { starts, stands, leaves_wall };
    const Character& enemy = *at;
    const auto& options = enemy.orders->options;
    constexpr u16 turns_home = 0x1000; // of the options: to where he was going, after a while
    switch (enemy.phase) {
    case starts:
        if (options.has(Orders::on_guard)) return enter(enemy, EnemyState::guards);
        character_set_crouching(at, 0);
        stand(enemy);
        enemy.phase = u8(stands);
        break;
    case stands: {
        if (!ended(enemy)) return;
        // He turns back only after the upper animation has repeated twice, and this comes before
        // the new request below.
        if (enemy.upper_repeats >= 2 && options.has(turns_home)) return enter(enemy, EnemyState::turns_to_goal);
        // Requested before the wall is looked at, so that each return below leaves him at ease; a
        // usable wall then replaces this with the pose beside it.
        set_at_ease_animation(at);
        if (options.has(Orders::stays) || !enemy.flags.has(Character::touches_wall)) return;
        const WallBeside wall = wall_beside(enemy);
        if (wall.kind != WallBeside::of_map) return;
        keep_wall(enemy, wall);
        set_turn_animation(at, side_of_wall_at_ease->side_of(wall.bearing));
        // Who turns home stays in the phase before, because the test of the repeats that sends him
        // back is made only there.
        if (!options.has(turns_home)) enemy.phase = u8(leaves_wall); // after a while
        break;
    }
    case leaves_wall:
        if (any_half_ended(enemy)) enter(enemy, EnemyState::leaves_wall);
        break;
    }
}

void rest_handler(Ptr<Character> at) {
    // The numbers don't give the order. He goes through 0, 7, 1, 4 and 2, and then enters the
    // state of standing.
    enum Phase : u8 { starts, stretches = 1, stands = 2, turns_home = 4, waits = 7 };
    const Character& enemy = *at;
    if (enemy.phase == starts) {
        stand(enemy);
        enemy.phase = u8(waits);
        return;
    }
    // The turn has to end by the main flag, because the yaw is corrected right after it; in the
    // other phases it is enough that either half has ended.
    if (enemy.phase == turns_home ? !ended(enemy) : !any_half_ended(enemy)) return;
    switch (enemy.phase) {
    case waits: play(enemy, motions::stretches.by_style(enemy), stretches); break;
    case stretches:
        // The only early way out: a wish to aim is honoured after the stretch, before he begins to
        // turn about.
        if (enemy.flags.has(Character::wants_to_aim)) return enter(enemy, EnemyState::turns_to_target);
        set_rest_animation(at);
        enemy.phase = u8(turns_home);
        break;
    case turns_home:
        yaw_step_toward_zero(at);
        stand(enemy);
        enemy.phase = u8(stands);
        break;
    case stands:
        // Cleared only at the end of the whole sequence, just before he counts as standing.
        enemy.orders->options.clear(Orders::sleeps);
        enter(enemy, EnemyState::stands);
        break;
    }
}

void enemy_looks_about(Ptr<Character> at) {
    using enum LookPhase::Number;
    const Character& enemy = *at;
    if (enemy.phase == starts) {
        stand(enemy);
        enemy.phase = u8(looks);
        return;
    }
    // Stands before the test for the end, so the turn advances on every frame, the last one
    // included.
    if (enemy.phase == turns) turn_step(at);
    if (!ended(enemy)) return;
    switch (enemy.phase) {
    case looks:
        // The change of phase doesn't cut the pose short: at ease is requested once more, and he
        // turns when that has ended.
        if (enemy.upper_repeats >= 2) enemy.phase = u8(turns_next);
        set_at_ease_animation(at);
        break;
    case turns_next: {
        // The turning routines work towards a goal, so a look to the side becomes a point
        // look_distance away, at his heading plus look_turn.
        const Point next =
            place_around(*enemy.position, float(enemy.heading + look_turn), {0, 0, float(look_distance)});
        character_goal_set(at, next.x, next.z);
        character_select_move_animation(at);
        enemy.phase = u8(turns);
        break;
    }
    case turns:
        stand(enemy);
        character_heading_add_offset(at);
        enemy.phase = u8(looks);
        enemy.flags |= Character::skips_blend;
        break;
    }
}

void character_state_hold_standing(Ptr<Character> at) {
    enum Phase : u8 { starts, guards = 2 };
    const Character& enemy = *at;
    if (enemy.phase == starts) {
        stand(enemy);
        enemy.phase = u8(guards);
    } else if (enemy.phase == guards && any_half_ended(enemy)) {
        // He doesn't leave this state by himself. The phase stays the same, so the notice is
        // raised again whenever a half has ended.
        enemy.notices |= Character::range_changed;
    }
}

// --- walking ---------------------------------------------------------------------------------------------------------

/// Goes to his route, or begins to follow it.
static void begin_patrol(const Character& enemy) {
    const Ptr<Character> at = pointer_to(enemy);
    if (enemy.orders->route_end == Orders::no_route) return enter(enemy, EnemyState::stands);
    // The phase is left at its start here, so the lookup is tried again on the next call.
    if (!route_lookup(at)) return;
    // Two points are the least that works: below, the second one is read as the next goal, and
    // with one point it would lie outside his route.
    if (enemy.route_length < 2) return enter(enemy, EnemyState::stands);

    const bool goes_back = enemy.notices.has(Character::goes_back);
    // With a start of 10 and a length of 4 he begins at 10 and heads for 11; going back, he begins
    // at 13 and heads for 12.
    const s32 first = enemy.route_start + (goes_back ? enemy.route_length - 1 : 0);
    const auto place = [](s32 point) {
        return Point{float(route_points[u32(point)].x), 0, float(route_points[u32(point)].z)};
    };
    enemy.runs = u8(enemy.orders->options.has(Orders::runs));
    constexpr float near_enough = 100;
    const Point start = place(first), next = place(goes_back ? first - 1 : first + 1);
    // Too far from the first point, he walks there in another state. The notice on_route marks
    // that this walk belongs to the patrol.
    if (plan_distance(*enemy.position, start) > near_enough) {
        character_goal_set(at, start.x, start.z);
        enemy.notices |= Character::on_route;
        return enter(enemy, EnemyState::goes_to_point);
    }
    character_goal_set(at, next.x, next.z);
    // Who comes from that walk is already in motion and only needs a new heading; anyone else
    // needs a first step chosen for him.
    if (enemy.old_state == EnemyState::goes_to_point) {
        character_heading_to_target(at);
        enemy.turn_frames = 7;
    } else {
        character_select_move_animation(at);
    }
    enemy.phase = u8(PatrolPhase::walks);
    enemy.curve = 0;
    enemy.curve_share = 0.0f;
    enemy.flags |= Character::skips_blend;
}

void patrol_route_handler(Ptr<Character> at) {
    const Character& enemy = *at;
    switch (enemy.phase) {
    case PatrolPhase::starts: return begin_patrol(enemy);
    case PatrolPhase::walks: return route_curve_step(at);
    case PatrolPhase::gives_alarm:
        if (!ended(enemy)) return;
        // Raised only after the gesture has ended; an enemy taken out of this state earlier gives
        // no alarm.
        enemy.notices |= Character::alarmed;
        return enter(enemy, EnemyState::stands);
    case PatrolPhase::turns_back:
        if (!ended(enemy)) return;
        // Back to the start, so the next call runs begin_patrol, which reads the flag toggled
        // below and takes the route from its other end.
        enemy.phase = u8(PatrolPhase::starts);
        enemy.curve = 0;
        enemy.curve_share = 0.0f;
        enemy.notices ^= Character::goes_back;
        character_select_animation(at);
        yaw_step_toward_zero(at);
    }
}

void approach_target_handler(Ptr<Character> at) {
    const Character& enemy = *at;
    const Point goal{enemy.goal->x, 0, enemy.goal->z};
    constexpr float near_enough = 70;
    // Tested before the phase, so he stops within 70 of the goal even in the middle of his first
    // step.
    if (plan_distance(*enemy.position, goal) < near_enough) return enter(enemy, EnemyState::stands);
    switch (enemy.phase) {
    case WalkPhase::starts:
        character_select_move_animation(at);
        enemy.phase = u8(WalkPhase::first_step);
        break;
    case WalkPhase::first_step: return turn_in_place_phase(at);
    case WalkPhase::walks:
        // With a wall in the way this call neither turns him nor chooses a step.
        if (link_segment_check(at) != WallInWay::none) return;
        // Beside a wall he keeps his direction instead of turning to the goal, but the next step
        // below is still chosen.
        if (!enemy.flags.has(Character::touches_wall) && !link_segment_test(at))
            turn_while_walking(enemy, turn_to_face(enemy, goal), *approach_bounds);
        character_select_animation(at);
    }
}

void pursue_player_handler(Ptr<Character> at) {
    const Character& enemy = *at;
    switch (enemy.phase) {
    case WalkPhase::starts: {
        // The goal set here is the player's place at this moment; this handler doesn't set it
        // again later.
        const Point player = *player_of_enemies().position;
        enemy.runs = 1;
        enemy.curve = 0;
        character_goal_set(at, player.x, player.z);
        // His first step carries him; the curve begins where it ends. Without it, who looks away would run backwards.
        character_select_move_animation(at);
        enemy.flags.clear(Character::keeps_motion);
        enemy.phase = u8(WalkPhase::first_step);
        break;
    }
    case WalkPhase::first_step:
        turn_in_place_phase(at);
        // The call above moves the phase on by itself, so it is read again here to catch the frame
        // on which walking begins. Until then keeps_motion stays off.
        if (enemy.phase == WalkPhase::walks) enemy.flags |= Character::keeps_motion;
        break;
    case WalkPhase::walks:
        if (link_segment_check(at) == WallInWay::none) pursuit_curve_step(at);
    }
}

void follow_links_handler(Ptr<Character> at) {
    const Character& enemy = *at;
    if (enemy.phase == WalkPhase::starts) {
        enemy.phase = u8(WalkPhase::walks);
        return;
    }
    if (enemy.phase != WalkPhase::walks) return;
    follow_links_step(at);
    // Each axis has two bounds, the first for moves of zero and up, the second for negative ones.
    // A move of -0.5 along x is compared as 0.5 with stuck_below[1], along z with stuck_below[3].
    const auto is_small = [](float way, u32 bound) {
        return std::abs(way) < (way >= 0 ? stuck_below[bound] : stuck_below[bound + 1]);
    };
    // Both axes have to be nearly still and two walls have to be counted: who slides along a
    // single wall is not stuck. The motion is read after the step above has been taken.
    if (enemy.wall_count >= 2 && is_small(enemy.motion->x, 0) && is_small(enemy.motion->z, 2))
        enter(enemy, EnemyState::is_stuck);
}

void enemy_is_stuck(Ptr<Character> at) {
    const Character& enemy = *at;
    if (!ended(enemy)) return;
    switch (enemy.phase) {
    case WalkPhase::starts:
        // Who has to stay may not walk free, so he goes straight on to looking about.
        if (enemy.orders->options.has(Orders::stays)) return enter(enemy, EnemyState::looks_about);
        enemy.runs = 0;
        character_select_move_animation(at);
        enemy.phase = u8(WalkPhase::first_step);
        break;
    case WalkPhase::first_step:
        character_select_animation(at);
        character_heading_add_offset(at);
        enemy.phase = u8(WalkPhase::last_step);
        enemy.flags |= Character::skips_blend;
        break;
    case WalkPhase::last_step: enter(enemy, EnemyState::looks_about);
    }
}

void enemy_is_hindered(Ptr<Character> at) {
    enum Phase : u8 { starts, makes_way };
    if (at->phase == starts) {
        // With Orders::stays this requests nothing, and the next phase then waits for whatever
        // animation is already running.
        set_idle_animation(at);
        at->phase = u8(makes_way);
    } else if (at->phase == makes_way && ended(*at)) {
        enter(*at, EnemyState::waits_between_bursts);
    }
}

void enemy_turns_to_goal(Ptr<Character> at) {
    const Character& enemy = *at;
    if (enemy.phase == WalkPhase::starts) {
        // Cleared before the animation is chosen, so that he turns at a walk even if he ran
        // before.
        enemy.runs = 0;
        character_select_move_animation(at);
        enemy.phase = u8(WalkPhase::first_step);
        return;
    }
    if (enemy.phase != WalkPhase::first_step) return;
    // Runs on the last frame too, before the heading takes over the offset below.
    turn_step(at);
    if (!ended(enemy)) return;
    enter(enemy, EnemyState::stands);
    character_heading_add_offset(at);
    enemy.flags |= Character::skips_blend;
}

void enemy_ends_turn(Ptr<Character> at) {
    // This routine doesn't set has_turned itself. Who arrives with it goes on to wait between
    // bursts, anyone else to turn to his target.
    enum Phase : u8 { turns, has_turned = 2 };
    const Character& enemy = *at;
    if (enemy.phase == turns) {
        turn_step(at);
        if (ended(enemy)) enter(enemy, EnemyState::turns_to_target);
    } else if (enemy.phase == has_turned && ended(enemy)) {
        enter(enemy, EnemyState::waits_between_bursts);
    }
}

void enemy_leaves_wall(Ptr<Character> at) {
    enum Phase : u8 { starts, turns_about, stands };
    const Character& enemy = *at;
    switch (enemy.phase) {
    case starts:
        set_rest_animation(at);
        enemy.phase = u8(turns_about);
        break;
    case turns_about:
        if (!ended(enemy)) return;
        // The same order as in rest_handler: the yaw is corrected only when the turning animation
        // is over, and then he stands.
        yaw_step_toward_zero(at);
        stand(enemy);
        enemy.phase = u8(stands);
        break;
    case stands:
        if (any_half_ended(enemy)) enter(enemy, EnemyState::stands);
    }
}

// --- orders of scripts -----------------------------------------------------------------------------------------------

void enemy_plays_script(Ptr<Character> at) {
    const Character& enemy = *at;
    if (!any_half_ended(enemy)) return;
    // From here on character_action_request accepts a new animation for him.
    enemy.notices.clear(Character::has_request);
    if (enemy.orders->action != Orders::waits_for_scripts) enter(enemy, EnemyState::stands);
    // The event is triggered only if the first call reports no completed wait. It carries his id
    // in the high byte: id 3 gives 768.
    if (!event_wait_complete(EventWait::character_moved, enemy.event_id))
        event_trigger(EventTrigger::enemy_at_point, s16(enemy.event_id << 8));
}

void enemy_waits_for_scripts(Ptr<Character> at) {
    // Asks for the same animation again each time it ends, so it loops until somebody requests
    // another.
    if (any_half_ended(*at)) request_animation(*at, at->upper_animation.value());
}

void enemy_uses_tool(Ptr<Character> at) {
    enum Phase : u8 { starts, works };
    constexpr u8 tool = 16;
    const Character& enemy = *at;
    if (enemy.phase == starts) return play(enemy, motions::uses_tool.by_style(enemy), works);
    if (enemy.phase != works) return;
    // Equality keeps this to a single frame; with >= the tool would be spawned again on every
    // later call.
    if (enemy.upper_frame == enemy_tool_frame) {
        enemy.second_weapon = tool;
        second_weapon_spawn(enemy.slot);
    }
    if (enemy.notices.has(Character::sees_player)) character_aim_step_toward_player(at);
    if (any_half_ended(enemy)) enter(enemy, EnemyState::stands);
}

void enemy_reloads(Ptr<Character> at) {
    enum Phase : u8 { starts, reloads };
    if (at->phase == starts) {
        character_set_reload_animation(at);
        at->phase = u8(reloads);
    } else if (at->phase == reloads && at->flags.has(Character::upper_ended)) {
        // The weapon is filled only at the end of the motion, so an enemy who is interrupted while
        // reloading gains nothing.
        character_fill_weapon(at);
        enter(*at, EnemyState::stands);
    }
}

void enemy_throws_charge(Ptr<Character> at) {
    enum Phase : u8 { starts, throws = 2 };
    const Character& enemy = *at;
    if (enemy.phase == starts) {
        // Set directly, because character_set_crouching would also restart the timer and, for
        // styles below 3, request the motion of going down.
        enemy.flags |= Character::crouches;
        return play(enemy, motions::throws.by_style(enemy), throws);
    }
    if (enemy.phase != throws || !any_half_ended(enemy)) return;
    // The charge comes into the world when the throw has ended, not when it begins.
    spawn_charge(enemy.slot);
    // Works only because the flag set in the first phase is still there: without it no motion of
    // rising would be requested.
    character_set_crouching(at, 0);
    enter(enemy, EnemyState::stands);
}

void enemy_gets_up(Ptr<Character> at) {
    enum Phase : u8 { starts, gets_up = 2 };
    if (at->phase == starts) {
        // Cleared directly, so that no ordinary rising is requested beside the motion from the
        // knee.
        at->flags.clear(Character::crouches);
        return play(*at, motions::gets_up_from_knee, gets_up);
    }
    if (at->phase == gets_up && any_half_ended(*at)) enter(*at, EnemyState::stands);
}

void enemy_mans_gun(Ptr<Character> at) {
    enum Phase : u8 { starts, fires };
    const Character& enemy = *at;
    if (enemy.phase == starts) return play(enemy, motions::mans_gun, fires);
    if (enemy.phase != fires) return;
    const Zone& zone = stage_zones[u32(enemy.zone)];
    // In a zone without an object he just keeps his pose, and the test is made again on the next
    // call.
    if (!zone.flags.has(Zone::holds_object) || !zone.object) return;
    constexpr s16 is_manned = 8;
    const u16 key = zone.object->record.as<Prop>()->key;
    // Added on every call in this phase, with his slot's address to tell who mans the gun. A key
    // of 0x12 is entered as 0x112. Nothing in this handler ends the state.
    keyed_list_add(for_props, s16(key | 0x100), is_manned, enemy.slot.value().address);
}

// The extern gives the list external linkage, which a const at namespace scope lacks by default.
extern const std::span<const RoutineEntry> enemy_duty_routines{
    routines<enemy_stands, rest_handler, enemy_looks_about, character_state_hold_standing, patrol_route_handler,
             approach_target_handler, pursue_player_handler, follow_links_handler, enemy_is_stuck, enemy_is_hindered,
             enemy_turns_to_goal, enemy_ends_turn, enemy_leaves_wall, enemy_plays_script, enemy_waits_for_scripts,
             enemy_uses_tool, enemy_reloads, enemy_throws_charge, enemy_gets_up, enemy_mans_gun>};

} // namespace game
