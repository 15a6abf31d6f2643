/*
 * Picks an animation number for what an enemy does and leaves it in his record as a request.
 * Weapon style, crouching, running and stairs decide between the variants; for careful aiming and
 * the steps between bursts the player's position counts too. Some functions request a motion for
 * the legs alone, so that the upper body can go on with its own. Steps follow each other through
 * two flags kept in the character: one that the last animation has ended, one for the foot whose
 * turn it is.
 */
#include "game/enemies/enemy_animations.hpp"

#include "game/enemies/enemy_states.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/world/sight.hpp"
#include "vesperin/os_routines.hpp"

namespace game {
namespace {

/// Both steps of who walks or runs.
const StepPair& steps_of(const Character& enemy) {
    const bool both_hands = enemy.style != 0, runs = enemy.runs != 0;
    // Stairs outrank crouching: who crouches on them gets the same pair as who is upright.
    if (enemy.flags.has(Character::on_stairs)) {
        constexpr u8 down = 2;
        if (!runs) return walk_pairs[both_hands ? 7 : 3];
        // The comparison adds 0 or 1, so the pair for going down has to follow directly on the
        // other: 4 and 5 with one hand, 9 and 10 with both.
        return run_pairs[(both_hands ? 9 : 4) + (enemy.stairs == down)];
    }
    if (enemy.flags.has(Character::crouches))
        return runs ? run_pairs[both_hands ? 8 : 3] : walk_pairs[both_hands ? 5 : 2];
    if (runs) return run_pairs[both_hands ? 7 : 0];
    return both_hands ? *upright_walk_both_hands : *upright_walk;
}

} // namespace

// Does nothing until the last animation has ended, so walking states can call it on every frame
// without restarting a step.
void character_select_animation(Ptr<Character> at) {
    const Character& enemy = *at;
    if (!enemy.flags.has(Character::ended)) return;
    const StepPair& steps = steps_of(enemy);
    const s16 animation = enemy.flags.has(Character::other_foot) ? steps.left_first : steps.right_first;
    // With keeps_animation set, only the legs get the step.
    if (!enemy.notices.has(Character::keeps_animation)) enemy.requested_upper_animation = animation;
    enemy.requested_animation = animation;
    // Flipped only together with a request; done before the test for the end, it would change feet
    // in the middle of a step.
    enemy.flags ^= Character::other_foot;
}

// --- standing --------------------------------------------------------------------------------------------------------

s16 character_stance_animation_id(Ptr<Character> enemy) { return motions::stands.by_style(*enemy); }

s16 character_aiming_animation_id(Ptr<Character> at) {
    const Character& enemy = *at;
    const s16 aims = motions::aims.by_style(enemy);
    if (enemy.style == 0 || enemy.flags.has(Character::crouches)) return aims;
    // An odd index rules out careful aiming: enemy 3 returns here even with a free line to the
    // player.
    if (enemy.notices.has(Character::aims_at_route) || enemy.index & 1 || !enemy.notices.has(Character::sees_player))
        return aims;
    const bool is_free = line_of_sight_test(enemy.slot, enemy.hip, player_of_enemies().hip) == sight_free;
    return is_free ? motions::aims_carefully : aims;
}

void character_set_reload_animation(Ptr<Character> enemy) { request_animation(*enemy, motions::reloads); }

void character_set_crouching(Ptr<Character> at, s32 crouches) {
    const Character& enemy = *at;
    // Asking for the pose he already has changes neither flag nor animation, but still restarts
    // the timer below.
    if (enemy.flags.has(Character::crouches) != (crouches != 0)) {
        if (!crouches) character_set_upper_animation(at);
        constexpr u8 first_without_motion = 3; // of the styles
        if (enemy.style < first_without_motion)
            request_animation(enemy, crouches ? motions::goes_down : motions::rises);
        enemy.flags ^= Character::crouches;
    }
    // The remainder adds at most 29, so the timer gets no more than 32 when he crouches and 44
    // when he stands, which fits a u8.
    enemy.crouch_timer = u8((crouches ? 3 : 15) + frame_counter % 30);
}

void character_pick_idle_variation(Ptr<Character> at) {
    using namespace motions;
    // Steps and the first two shifts of the feet stand here twice, so each comes up in 2 of 16
    // cases, the other four shifts in 1 of 16.
    static constexpr CharacterMotion by_chance[]{steps_left,     steps_right,    shifts_feet[0], shifts_feet[1],
                                                 shifts_feet[2], shifts_feet[3], shifts_feet[4], shifts_feet[5],
                                                 steps_nearer,   steps_back,     steps_left,     steps_right,
                                                 shifts_feet[0], shifts_feet[1], steps_nearer,   steps_back};
    const Character& enemy = *at;
    const auto variation = [&] {
        const float picture_edge = float(player_view_angle * idle_constants->half_view);
        // Distance comes before the edge of the picture: an enemy who is too far away and also out
        // of view steps nearer, not sideways.
        if (enemy.player_distance > idle_constants->far) return steps_nearer;
        if (enemy.player_distance < idle_constants->near) return steps_back;
        if (enemy.view_bearings[0] > picture_edge) return steps_left;
        if (enemy.view_bearings[0] < -picture_edge) return steps_right;
        // The cast to unsigned comes before the remainder, which keeps the index within 0 to 15.
        return by_chance[u32(osGetCount_trelix()) % std::size(by_chance)];
    }();
    enemy.requested_animation = variation.one_hand.of(enemy); // for all: only his legs move
}

void set_idle_animation(Ptr<Character> at) {
    const Character& enemy = *at;
    // Who has to stay put gets no request at all; his running animation simply goes on.
    if (enemy.orders->options.has(Orders::stays)) return;
    const CharacterMotion& step = frame_counter & 1 ? motions::steps_left : motions::steps_right;
    if (enemy.flags.has(Character::crouches)) request_animation(enemy, step);
    else enemy.requested_animation = step.by_style(enemy);
}

void set_at_ease_animation(Ptr<Character> enemy) { request_animation(*enemy, motions::stands_at_ease); }
void set_rest_animation(Ptr<Character> enemy) { request_animation(*enemy, motions::turns_about); }
// The side is used as an index into four entries, so it has to be 0 to 3.
void set_turn_animation(Ptr<Character> enemy, s32 side) { request_animation(*enemy, beside_wall[u32(side)].value()); }

// --- firing ----------------------------------------------------------------------------------------------------------

s16 upper_animation_lookup(s16 aiming) { return animation_after(firing_animations, aiming, motions::fires); }

void character_set_upper_animation(Ptr<Character> enemy) {
    enemy->aiming_animation = (enemy->style == 0 ? motions::aims.one_hand : motions::aims.both_hands).crouched;
    // Looked up from the field written just above, so the order of these two lines matters.
    enemy->firing_animation = upper_animation_lookup(enemy->aiming_animation);
}

// --- after a hit, and for scripts ------------------------------------------------------------------------------------

void character_follow_up_animation(Ptr<Character> at) {
    const Character& enemy = *at;
    enemy.presence = u16(Body::normal);
    if (enemy.notices.has(Character::kneels)) request_animation(enemy, motions::kneels_again);
    const bool crouches = enemy.flags.has(Character::crouches);
    const s16 ended = enemy.upper_animation;
    const s16 next = enemy.style ? (crouches ? animation_after(recoveries_both_hands_crouched, ended, 0)
                                             : animation_after(recoveries_both_hands, ended, 0))
                                 : (crouches ? animation_after(recoveries_crouched, ended, 0)
                                             : animation_after(recoveries, ended, 0));
    // 0 means that nothing follows; a request to kneel made above then stands, while any other
    // result replaces it.
    if (next) request_animation(enemy, next);
}

bool character_action_request(Ptr<Character> at, s32 animation) {
    const Character& enemy = *at;
    if (enemy.health <= 0) return false;
    if (enemy.orders->action == Orders::waits_for_scripts) {
        enter(enemy, EnemyState::waits_for_scripts);
    } else {
        // True here doesn't mean that the new animation plays: it is dropped while an earlier one
        // is pending, until enemy_plays_script clears the flag.
        if (enemy.notices.has(Character::has_request)) return true;
        enter(enemy, EnemyState::plays_script);
        enemy.notices |= Character::has_request;
    }
    request_animation(enemy, s16(animation));
    return true;
}

// Without extern, a const at namespace scope would be visible in this source alone.
extern const std::span<const RoutineEntry> enemy_animation_routines{
    routines<character_select_animation, character_stance_animation_id, character_aiming_animation_id,
             character_set_reload_animation, character_set_crouching, character_pick_idle_variation, set_idle_animation,
             set_at_ease_animation, set_rest_animation, set_turn_animation, upper_animation_lookup,
             character_set_upper_animation, character_follow_up_animation, character_action_request>};

} // namespace game
