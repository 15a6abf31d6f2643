/*
 * Picks an opponent's next action and sets it going. The choice settles pauses, places and routes
 * first, then asks ai_attack_permitted how good the chance is; the answer leads to walking,
 * turning, pressing on or an attack. An attack rolls for patience, is marked as begun, gets its
 * starting turn and only then its motion, which depends on the kind. Decisions rest on the phase
 * bits in the shared mind, the counters in the shared memory and the flags of the character
 * itself.
 */
#include "game/enemies/opponent_choices.hpp"

#include "game/enemies/opponent_attacks.hpp"
#include "game/math/random.hpp"
#include "game/stage/progress.hpp"
#include "game/stage/stages.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/zones.hpp"

#include <numbers>

namespace game {
namespace {

// The const does not make these read-only: the code below assigns to fields through both
// references, and the change lands in the shared global.
const OpponentMind& mind() { return *opponent_mind; }
const OpponentMemory& memory() { return *opponent_memory; }
bool line_is_free() { return memory().line_of_fire == OpponentMemory::is_free; }

/// One side after the other.
bool change_sides() {
    // Returns the side as it was before the flip, so calls give false, true, false and so on when
    // other_side starts at 0.
    const bool other = mind().other_side != 0;
    mind().other_side = u8(!other);
    return other;
}

void press_on(const Character& opponent) {
    opponent.opponent_flags |= comes_near;
    ai_start_approach(pointer_to(opponent));
}

} // namespace

s32 readiness_to_attack() {
    const s32 kind = stage_data_kind;
    // A stage kind below zero or past the table's end uses row 0, so the lookup cannot leave the
    // table.
    const u32 row = kind >= 0 && kind < s32(readiness_by_stage.count) ? u32(kind) : 0;
    return readiness_by_difficulty[stage_progress->difficulty] + readiness_by_stage[row];
}

void ai_start_approach(Ptr<Character> opponent) {
    // Six of the ten chances, 0 to 5, take the second motion and the other four take the first;
    // ai_start_walk_random splits the same way.
    opponent_rests_aim(*opponent);
    opponent_does(*opponent, OpponentState::approaches,
                  opponent_chance() < 6 ? OpponentMotion::comes_nearer_too : OpponentMotion::comes_nearer);
}
void ai_start_walk_random(Ptr<Character> opponent) {
    opponent_rests_aim(*opponent);
    opponent_does(*opponent, OpponentState::walks,
                  opponent_chance() < 6 ? OpponentMotion::walks_by_chance_too : OpponentMotion::walks_by_chance);
}

// The shot leaves in the same call that starts the motion, so there is no raising phase in which
// to aim.
void opponent_fires(const Character& opponent) {
    opponent_moves(opponent, OpponentMotion::fires);
    opponent.phase |= new_motion;
    ai_fire_weapon(pointer_to(opponent));
}

// --- what next -------------------------------------------------------------------------------------------------------

namespace {

void walk_on(const Character& opponent, const Arc& ahead) {
    // With the goal inside the arc he steps off towards it; otherwise he goes to the walking
    // state, standing.
    if (ahead.has(mind().goal_bearing)) opponent_does(opponent, OpponentState::approaches, OpponentMotion::first_step);
    else opponent_does(opponent, OpponentState::walks, OpponentMotion::stands);
}

void get_around_obstacle(const Character& opponent) {
    const Ptr<Character> at = pointer_to(opponent);
    constexpr u8 last_corner = 8; // a zone of the wandering one's map
    // The order of the tests matters: a sidestepping opponent attacks even if he also avoids
    // cover, and one who avoids cover approaches however far off the obstacle is. From here on
    // only an evading opponent with an obstacle nearer than near_obstacle gets past the next test.
    if (mind().phases.has(OpponentMind::sidesteps)) return ai_attack_cycle(at);
    if (mind().phases.has(OpponentMind::avoids_cover)) return ai_start_approach(at);
    if (!mind().phases.has(OpponentMind::evades) || !(memory().obstacle_distance < near_obstacle))
        return ai_attack_cycle(at);
    // These two kinds turn to the side held in other_side, which is read here without being
    // flipped.
    if (opponent.kind == CharacterKind::humming_opponent || opponent.kind == CharacterKind::wandering_opponent)
        return opponent_does(opponent, OpponentState::walks,
                             mind().other_side ? OpponentMotion::turns_left : OpponentMotion::turns_right);
    if (stage_zones[u32(opponent.zone)].id == last_corner)
        return opponent_does(opponent, OpponentState::walks, OpponentMotion::turns_otherwise);
    ai_attack_cycle(at);
}

void make_room(const Character& opponent) {
    const ChoiceConstants& constants = *choice_constants;
    const float bearing = mind().player_bearing;
    // came_near bars a second press straight after the first; ai_choose_next_action clears it once
    // a choice has been made past the routes.
    const bool may_press = mind().phases.has(OpponentMind::presses_on) && !(opponent.opponent_flags & came_near);
    if (may_press && !constants.near_player->has(bearing)) return press_on(opponent);
    if (constants.near_player_ahead->has(bearing)) return ai_attack_cycle(pointer_to(opponent));
    // Neither pressing on nor attacking fits, so he turns with one of four consecutive motions,
    // starting at turns.
    opponent_does(opponent, OpponentState::faces_player, OpponentMotion::turns + s32(random_u32() % 4));
}

void attack_or_press_on(const Character& opponent) {
    const bool may_press = mind().phases.has(OpponentMind::presses_on) && !(opponent.opponent_flags & came_near);
    if (may_press && !choice_constants->player_ahead->has(mind().player_bearing)) press_on(opponent);
    else ai_attack_cycle(pointer_to(opponent));
}

} // namespace

void ai_choose_next_action(Ptr<Character> at) {
    const Character& opponent = *at;
    const s32 chance = opponent_chance();
    // The bombing kind's pitch is eased towards the player a little each frame by mind_his_kind,
    // so it is put back after the aim is rested; otherwise that progress could be lost.
    const float pitch = opponent.aim_pitch;
    opponent_rests_aim(opponent);
    if (opponent.kind == CharacterKind::bombing_opponent) opponent.aim_pitch = pitch;

    // The count drops once per call, not per frame: a pause of 3 idles for two calls and lets the
    // third one through.
    if (mind().phases.has(OpponentMind::pauses) && --memory().pause > 0) {
        opponent.state = s16(OpponentState::idles);
        return opponent_moves(opponent, OpponentMotion::stands);
    }
    // With a table entry of 3 the limit is 5, so chances 6 to 9 make him press on instead of
    // weighing an attack.
    if (opponent.kind == CharacterKind::seeking_opponent &&
        readiness_by_difficulty[stage_progress->difficulty] * 2 - 1 < chance) {
        opponent.phase |= new_motion;
        return press_on(opponent);
    }
    if (opponent.kind == CharacterKind::routed_opponent) ai_attack_cycle(at);

    // A chosen place outranks a route, and both outrank attacking. These returns skip the clearing
    // of came_near at the end.
    if (opponent.opponent_flags & goes_to_place) return walk_on(opponent, *choice_constants->way_to_place);
    if (opponent.opponent_flags & is_on_route) return walk_on(opponent, *choice_constants->way_on_route);

    switch (AttackChance(ai_attack_permitted(at))) {
    case AttackChance::no: opponent_does(opponent, OpponentState::approaches, OpponentMotion::first_step); break;
    case AttackChance::line_is_blocked: get_around_obstacle(opponent); break;
    case AttackChance::is_too_near: make_room(opponent); break;
    default: attack_or_press_on(opponent);
    }
    opponent.opponent_flags.clear(came_near);
}

// --- attacks ---------------------------------------------------------------------------------------------------------

namespace {

/// Each kind has an attack of its own; most raise their weapon first.
void begin_attack(const Character& opponent, s32 chance) {
    const Ptr<Character> at = pointer_to(opponent);
    const s32 difficulty = stage_progress->difficulty;
    // hit_timer is set to 90 by ai_hit_reaction, so was_hit means that a hit is still recent.
    const bool player_crouches = the_player().flags.has(Character::crouches), was_hit = opponent.hit_timer != 0;
    const bool is_unseen = opponent.flags.has(Character::out_of_view);
    const auto moves = [&](OpponentMotion::Number motion) { opponent_moves(opponent, motion); };
    switch (opponent.kind) {
    case CharacterKind::first_opponent:
    case CharacterKind::cloaked_opponent: {
        // He needs a reason to throw as well as luck: at difficulty 2 the chances 0, 1 and 2 pass,
        // three in ten.
        const bool throws = (!line_is_free() || was_hit || player_crouches) && difficulty >= chance;
        return moves(throws ? OpponentMotion::throws : OpponentMotion::raises_weapon);
    }
    case CharacterKind::humming_opponent:
        // With the line blocked, 8 and 9 throw, 4 to 7 drop the turn just chosen by
        // ai_choose_attack_offset, and 0 to 3 keep it. The reset holds only because the offset is
        // chosen before begin_attack runs.
        if (!line_is_free() && chance >= 8) return moves(OpponentMotion::throws);
        if (!line_is_free() && chance >= 4) memory().attack_turn = 0.0f;
        return moves(OpponentMotion::raises_weapon);
    case CharacterKind::wandering_opponent: {
        constexpr s32 hard = 2;
        if (difficulty == hard || !is_unseen) return moves(OpponentMotion::raises_weapon);
        // Replaces the attacking state that ai_attack_cycle has just set.
        opponent.state = s16(OpponentState::counters);
        moves(OpponentMotion::counter);
        return ai_attack_cry(at);
    }
    case CharacterKind::seeking_opponent: {
        // Chances 5 to 9 throw at once. Of the rest, 0 and 1 fire twice unless he stands more than
        // lowest_fan above the player, and 2 to 4 raise the weapon.
        if (chance > 4 || player_crouches || is_unseen) {
            moves(OpponentMotion::throws);
            return ai_attack_cry(at);
        }
        const bool is_too_high = opponent.position->y > the_player().position->y + lowest_fan;
        return moves(chance <= 1 && !is_too_high ? OpponentMotion::fires_twice_too : OpponentMotion::raises_weapon);
    }
    case CharacterKind::bombing_opponent: {
        // A throw also needs chance 0 to 7 and a distance of at least least_throw; failing any
        // condition he fires at once.
        const bool throws = (!line_is_free() || was_hit) && chance < 8 && opponent.player_distance >= least_throw;
        return throws ? moves(OpponentMotion::throws) : opponent_fires(opponent);
    }
    case CharacterKind::routed_opponent:
        // Chances 5 to 9 together with the phase bit lead to the double shot, whose two motions
        // alternate through change_sides.
        if (chance <= 4 || !mind().phases.has(OpponentMind::does_without_special))
            return moves(OpponentMotion::raises_weapon);
        moves(change_sides() ? OpponentMotion::fires_twice : OpponentMotion::fires_twice_too);
        return opponent.flags.clear(Character::blends_from_pose);
    default:
        if (opponent.opponent_flags & raises_weapon_first) moves(OpponentMotion::raises_weapon);
        else opponent_fires(opponent);
    }
}

} // namespace

void ai_attack_cycle(Ptr<Character> at) {
    const Character& opponent = *at;
    // Applies only to kinds that take time. A readiness of 6 lets patience 0 to 6 attack, while 7
    // to 9 make him stand for now.
    const s32 patience = opponent_chance();
    if (mind().phases.has(OpponentMind::takes_time) && readiness_to_attack() < patience)
        return opponent_does(opponent, OpponentState::walks, OpponentMotion::stands);
    // A fresh draw, so that the choice of attack is not skewed towards the low values that passed
    // the patience test.
    const s32 chance = opponent_chance();
    opponent.shot_timer = 0;
    // ai_choose_position compares this count with attacks_from_place to decide when he should move
    // to another place.
    ++memory().attacks;
    opponent.state = s16(OpponentState::attacks);
    opponent.phase |= new_motion | is_attacking;
    ai_choose_attack_offset(at);
    begin_attack(opponent, chance);
}

void ai_choose_attack_offset(Ptr<Character> at) {
    const Character& opponent = *at;
    constexpr float eighth = float(std::numbers::pi / 4), half_turn = float(std::numbers::pi);
    const auto& turn = memory().attack_turn;
    const float bearing = mind().player_bearing;
    const s32 chance = opponent_chance();
    // A free line for the wandering kind, or a recent hit for the humming kind, makes the attack
    // start without any offset.
    const bool aims_well = (opponent.kind == CharacterKind::wandering_opponent && line_is_free()) ||
                           (opponent.kind == CharacterKind::humming_opponent && opponent.hit_timer != 0);
    if (aims_well) {
        turn = 0.0f;
    } else if (opponent.kind == CharacterKind::burning_opponent) {
        // The start is 45 degrees to the player's side whatever the size of the bearing; a bearing
        // of exactly 0 counts as negative. The flame's phase starts half a turn apart for the two
        // sides.
        turn = bearing > 0 ? eighth : -eighth;
        memory().flame_phase = bearing > 0 ? -half_turn : 0.0f;
    } else if (opponent.kind == CharacterKind::first_opponent + 2) {
        // At difficulty 1, chances 3 to 9 give 1 and chances 0 to 2 give 0.
        turn = stage_progress->difficulty + 1 < chance ? 1.0f : 0.0f;
    } else {
        // An exact zero becomes 1, so this branch never stores the 0 that stands for no offset
        // above.
        turn = bearing != 0 ? bearing : 1.0f;
    }
}

// opponent_fires and readiness_to_attack have no guest address in the header, so they are not
// listed.
extern const std::span<const RoutineEntry> opponent_choice_routines{
    routines<ai_choose_next_action, ai_attack_cycle, ai_choose_attack_offset, ai_start_approach, ai_start_walk_random>};

} // namespace game
