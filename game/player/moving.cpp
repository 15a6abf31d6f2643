/*
 * Moves a walking or running player on by one frame. The handler first lets the heading follow the
 * stick, then runs the one phase he is in. A start becomes a walk as soon as the stick is pushed;
 * a sharp turn, or the end of a step at a wall, leads back to the start, and both turning phases
 * end in a walk. The phases share `heading`, `old_heading` and `turn`, which player_stick_heading
 * must have brought up to date before them.
 */
#include "game/player/moving.hpp"

#include "game/math/bearings.hpp"
#include "game/player/gait.hpp"
#include "game/player/reloading.hpp"
#include "game/player/standing.hpp"
#include "game/player/walls.hpp"
#include "game/world/character_states.hpp"

#include <cmath>

namespace game {
namespace {

constexpr float run = 33;

/// With his back to a wall he goes no farther than its end.
void stop_at_wall_end(const Character& player) {
    if (!player.flags.has(Character::at_wall)) return;
    // Gaits to the left lead to the first end of the wall, those to the right to the second.
    const FloorPoint& end = player.wall_ends[player.gait < 5 ? 0 : 1];
    if (!(plan_distance(*player.position, {end.x, 0, end.z}) < moving_constants->wall_end)) return;
    player.motion->x = player.motion->z = 0.0f;
    player.flags |= Character::keeps_motion;
}

/// The foot that comes next steps as far as the stick says.
void next_step(const Character& player, float push, bool runs) {
    const Ptr<Character> at = pointer_to(player);
    // Both choosers are called while `other_foot` still names the foot of the step that is over;
    // it changes only afterwards.
    request_beside_reload(player, runs ? stance_move_animation(at, push) : stance_idle_animation(at));
    player.flags ^= Character::other_foot;
}

void start_anew(const Character& player) {
    request_beside_reload(player, player_stance_id(pointer_to(player)));
    player.phase = u8(MovePhase::starts);
    // Without this, what is left of the old gait's timed turn could still be added to the heading.
    player.turn_frames = 0;
    player.turn_step = 0.0f;
}

void breathe_faster(const Character& player, double slowest, double step) {
    // The limit is tested before the step, so the value may end a little below it: 10.5 with a
    // limit of 10 and a step of 1 becomes 9.5 and then stays.
    if (player.breath_slowness > slowest) player.breath_slowness -= step;
}

} // namespace

void moving_state_handler(Ptr<Character> at) {
    const Character& player = *at;
    if (character_node_follow_step(at)) return;
    // Away from the wall he gets his full width back. This comes first because the heading and
    // stop_at_wall_end both go by `at_wall`.
    if (!player.flags.has(Character::touches_wall)) {
        player.size->x = player.size->z = 45.0f;
        player.flags.clear(Character::at_wall);
    }
    step_counter_step(player);
    if (player.crouch_timer != 0) --player.crouch_timer;
    player_stick_heading(at);

    const bool reloads = player.intents.has(Character::reloads);
    const float length = stick_of(player).length;
    // Reloading shortens the push before it is compared with `run`: if the share were a half, a
    // push of 60 would count as 30, and he would walk.
    const float push = reloads ? float(moving_constants->reloading_push * length) : length;
    stop_at_wall_end(player);
    switch (player.phase) {
    case MovePhase::starts: move_substate_start(at, push); break;
    case MovePhase::walks: move_substate_walk(at, push, run); break;
    case MovePhase::turns: move_substate_stepped_turn(at, push, run); break;
    case MovePhase::steps: move_substate_step(at, push, run); break;
    }
    // The intent is looked at again, so that a change made during the phase counts in this same
    // frame.
    if (player.intents.has(Character::reloads)) reload_step(at);
}

void move_substate_start(Ptr<Character> at, float push) {
    const Character& player = *at;
    // He goes over to standing, but the rest of the phase still runs in this frame.
    if (player.intents.has(Character::turns_first)) {
        player.heading = player.old_heading;
        player.state = s16(PlayerState::stands);
    }
    // Unless a turn is still under way, the heading that the stick has just set is taken back. The
    // difference stays in `turn`, for player_gait_select to spread over the first step.
    if (player.old_phase == MovePhase::turns) timed_turn_step(player);
    else player.heading = player.old_heading;

    // This frame only clears the flag; a push can begin the gait in the next one at the earliest.
    if (player.flags.has(Character::may_not_aim)) {
        player.flags.clear(Character::may_not_aim);
        player.flags |= Character::other_foot;
        player.phase = u8(MovePhase::starts);
    } else if (push > 0) {
        player_gait_select(at);
        player.phase = u8(MovePhase::walks);
    }
}

void move_substate_walk(Ptr<Character> at, float push, float run) {
    const Character& player = *at;
    const MovingConstants& constants = *moving_constants;
    const bool at_wall = player.flags.has(Character::at_wall), step_ends = player.flags.has(Character::ended);

    // `turns_first` keeps player_stick_heading from touching the heading in the next frame, and
    // has the start phase put him into the standing state.
    if (!at_wall && !player.flags.has(Character::may_not_aim) && std::abs(player.turn) > constants.sharp_turn) {
        start_anew(player);
        player.intents |= Character::turns_first;
        player.heading = player.old_heading;
        return;
    }
    // Along a wall the stick does not turn him, and each step that ends goes back to the stance
    // instead of on to next_step.
    if (at_wall) {
        player.heading = player.old_heading;
        if (step_ends) return start_anew(player);
    }
    const bool runs = push >= run;
    player.runs = u8(runs && !at_wall);
    // Walking quickens the breath down to its own limit; running does so here only on stairs and
    // away from a wall.
    if (!runs) breathe_faster(player, constants.slowest_breath_walking, constants.breath_step_walking);
    else if (!at_wall && player.flags.has(Character::on_stairs))
        breathe_faster(player, constants.slowest_breath_running, constants.breath_step_running);
    if (step_ends) next_step(player, push, runs);
}

void move_substate_stepped_turn(Ptr<Character> at, float push, float run) {
    const Character& player = *at;
    // At a wall the turn is not finished: a gait is chosen at once and the walk begins.
    if (player.flags.has(Character::at_wall)) {
        player_gait_select(at);
        player.phase = u8(MovePhase::walks);
        return;
    }
    timed_turn_step(player);
    if (!player.flags.has(Character::ended) || player.old_state == PlayerState::stands) return;

    next_step(player, push, push >= run);
    const MovingConstants& constants = *moving_constants;
    const s32 gait = player.gait;
    // What the animation has turned becomes the heading. Gait 7, for example, subtracts the second
    // entry of `turns_right`; gaits 0 and 5 add nothing.
    if (gait >= 1 && gait <= 4) player.heading += constants.turns_left[gait - 1].value();
    else if (gait >= 6 && gait <= 9) player.heading -= constants.turns_right[gait - 6].value();
    player.phase = u8(MovePhase::walks);
    player.intents.clear(Character::left_wall);
}

void move_substate_step(Ptr<Character> at, float push, float run) {
    const Character& player = *at;
    timed_turn_step(player);
    if (!player.flags.has(Character::ended)) return;
    const bool runs = push >= run;
    // A slow push has to wait until the phase before was this one, too; a run may go on at once.
    if (!runs && player.old_phase != MovePhase::steps) return;

    next_step(player, push, runs);
    const MovingConstants& constants = *moving_constants;
    // A walk takes over the hip's turn and wraps the heading here. A run does not wrap: crouching
    // it adds the hip's turn and a constant, upright a fixed amount by the side, where a turn of
    // zero counts as right.
    if (!runs) character_heading_add_offset(at);
    else if (player.flags.has(Character::crouches)) player.heading += constants.crouched_step_turn + hip_turn(player);
    else if (player.turn <= 0) player.heading -= constants.step_turn_right.value();
    else player.heading += constants.step_turn_left.value();
    player.phase = u8(MovePhase::walks);
}

extern const std::span<const RoutineEntry> moving_routines{
    routines<moving_state_handler, move_substate_start, move_substate_walk, move_substate_stepped_turn,
             move_substate_step>};

} // namespace game
