/*
 * Moves an enemy through being hit, dying, leaving play and getting down to lower ground, a small
 * step per call. Most handlers keep their place in enemy.phase: one call starts an animation,
 * later calls wait for any_half_ended, and enter hands him to the next state. The different deaths
 * meet in EnemyState::dies, where the kill is counted and the carried item dropped, and
 * EnemyState::goes follows. Both falls call route_lookup before they move him, because the ground
 * height is read through route_start.
 */
#include "game/enemies/enemy_falls.hpp"

#include "game/characters/damage.hpp"
#include "game/characters/hit_reactions.hpp"
#include "game/characters/stances.hpp"
#include "game/enemies/enemy_animations.hpp"
#include "game/enemies/enemy_fighting.hpp"
#include "game/enemies/enemy_states.hpp"
#include "game/enemies/enemy_turning.hpp"
#include "game/enemies/enemy_update.hpp"
#include "game/enemies/enemy_ways.hpp"
#include "game/enemies/saved_enemies.hpp"
#include "game/math/matrix.hpp"
#include "game/props/pickups.hpp"
#include "game/sound/requests.hpp"
#include "game/stage/progress.hpp"
#include "game/upward_calls.hpp"
#include "game/world/noises.hpp"
#include "game/world/place_sounds.hpp"
#include "game/world/placements.hpp"
#include "game/world/sight.hpp"

namespace game {
namespace {

// Negative because y points up. Gravity is taken off the step before it is added to the height, so
// even the first move is longer than this.
constexpr float first_fall_speed = -3.2666667f;

// Counts the clean hit but not the kill, which dying_handler adds later. Callers run it in a phase
// that they leave at once, so one death counts once.
void begin_death(const Character& enemy) {
    enemy.health = 0;
    ++stage_progress->clean_hits;
}

/// The ground below him is where his route begins, or else where the player stands.
float ground_below(const Character& enemy) {
    // The test for -1, no route, has to come before the cast: as a u32 it would index far outside
    // route_points.
    return enemy.route_start == -1 ? player_of_enemies().position->y.value()
                                   : float(route_points[u32(enemy.route_start)].y);
}

} // namespace

// --- hits ------------------------------------------------------------------------------------------------------------

void enemy_is_hit(Ptr<Character> enemy) {
    turn_step(enemy);
    // Health is looked at when the reaction ends, not when it begins, so damage taken meanwhile
    // still decides between recovering and dying.
    if (any_half_ended(*enemy)) enter(*enemy, enemy->health > 0 ? EnemyState::recovers : EnemyState::dies);
}

void recover_handler(Ptr<Character> at) {
    enum Phase : u8 { starts, gets_up = 2 };
    const Character& enemy = *at;
    if (enemy.phase == starts) {
        character_follow_up_animation(at);
        enemy.phase = u8(gets_up);
    } else if (enemy.phase == gets_up && any_half_ended(enemy)) {
        // Somebody who was kneeling goes back to kneeling. The phase is written after enter so
        // that he resumes at fires and doesn't play the kneeling down again.
        if (enemy.notices.has(Character::kneels)) {
            enter(enemy, EnemyState::kneels_and_fires);
            enemy.phase = u8(KneelPhase::fires);
        } else if (!enemy.orders->options.has(Orders::never_reacts)) {
            enter(enemy, EnemyState::turns_to_target);
        }
    }
}

// Two separate signals: the sound request needs only a place on the ground, while the noise event
// also carries the height and the enemy's area.
void character_hit_cue(Ptr<Character> enemy) {
    const Point place = *enemy->position;
    sound_kind_request(enemy_hit, place.x, place.z, 0);
    noise_event_add(place.x, place.y, place.z, soft_noise, enemy->area);
}

/// Where the player's foot reaches.
static void take_kick(const Character& enemy) {
    const Character& player = player_of_enemies();
    const Local<Vector> toe;
    // With the foot bone's matrix as the current one, matrix_point turns a point along the bone's
    // x axis into a place in the world. This overwrites current_matrix.
    copy(current_matrix, player.bones[Bone::right_foot]);
    *toe = matrix_point(float(fall_constants->players_foot), 0.0f, 0.0f);
    // The line runs from the player's hip to the toe. If anything blocks it, the kick costs no
    // health and makes no sound, yet the caller goes on to its next phase all the same.
    if (line_of_sight_test(player.slot, player.hip, toe) != sight_free) return;

    const Ptr<Character> at = pointer_to(enemy);
    enemy.aim_pitch = enemy.aim_yaw = 0.0f;
    character_stop_action(at);
    blow_direction_find(pointer_to(player), at, toe);
    blow_animation_request(at);
    // May take health below 0, as from 3 to -1. Death isn't decided here but in has_staggered,
    // which therefore tests for 0 or less.
    enemy.health -= 4;
    sound_play(0, thud, 100, 64, 20);
    character_hit_cue(at);
}

void character_state_hit_by_player(Ptr<Character> at) {
    enum Phase : u8 { waits_for_kick, staggers, has_staggered };
    const Character& enemy = *at;
    switch (enemy.phase) {
    case waits_for_kick: {
        // In these four states the player isn't kicking yet, so the enemy waits. Any other state
        // lets the blow be tried, once.
        const s16 player = player_of_enemies().state;
        if (player == PlayerState::moves || player == PlayerState::raises_weapon ||
            player == PlayerState::does_nothing || player == PlayerState::comes_in)
            return;
        take_kick(enemy);
        enemy.phase = u8(staggers);
        break;
    }
    case staggers:
        turn_step(at);
        if (any_half_ended(enemy)) enemy.phase = u8(has_staggered);
        break;
    // The end of the stagger is noticed in one call and its outcome chosen in the next.
    case has_staggered:
        if (enemy.health <= 0) return enter(enemy, EnemyState::dies);
        enter(enemy, EnemyState::stands);
        character_stand_after_blow(at);
    }
}

// --- deaths ----------------------------------------------------------------------------------------------------------

void enemy_is_killed_by_blast(Ptr<Character> at) {
    // The first call does everything that may happen only once: the cue, the count and the
    // animation. Later calls just turn the body until the animation ends.
    enum Phase : u8 { starts, falls = 2 };
    const Character& enemy = *at;
    if (enemy.phase == starts) {
        enemy.presence = u16(Body::hit);
        enemy.notices.clear(Character::seen_by_any_view);
        character_hit_cue(at);
        request_animation(enemy, motions::dies_by_blast);
        begin_death(enemy);
        character_stop_action(at);
        enemy.phase = u8(falls);
    } else if (enemy.phase == falls) {
        turn_step(at);
        if (any_half_ended(enemy)) enter(enemy, EnemyState::dies);
    }
}

// Unlike the death by blast, this one gives no hit cue, so no noise event goes out from here, and
// the body isn't turned while it falls.
void enemy_is_killed_from_behind(Ptr<Character> at) {
    enum Phase : u8 { starts, falls };
    const Character& enemy = *at;
    if (enemy.phase == starts) {
        request_animation(enemy, motions::dies_from_behind);
        begin_death(enemy);
        enemy.presence = u16(Body::hit);
        enemy.phase = u8(falls);
    } else if (enemy.phase == falls && any_half_ended(enemy)) {
        enter(enemy, EnemyState::dies);
    }
}

void character_state_fall_dead(Ptr<Character> at) {
    // The numbers don't follow the order in time, which is starts, loses_balance, falls, lies.
    enum Phase : u8 { starts, falls = 1, lies = 2, loses_balance = 7 };
    const Character& enemy = *at;
    const FallConstants& constants = *fall_constants;
    // Read before the switch, so it speaks of the animation that was running when the call began,
    // not of one requested below.
    const bool has_ended = any_half_ended(enemy);
    switch (enemy.phase) {
    case starts:
        if (!enemy.notices.has(Character::may_fall)) return enter(enemy, EnemyState::dies);
        route_lookup(at);
        enemy.presence = u16(Body::gone);
        enemy.flags |= Character::in_the_air;
        begin_death(enemy);
        request_animation(enemy, motions::loses_balance);
        enemy.phase = u8(loses_balance);
        break;
    case loses_balance: {
        if (!has_ended) return;
        // The animation has carried the body away from his position. The hip is read first, and
        // the position is then put below it so that the fall goes on from where the body is seen.
        const Point hip = *enemy.hip;
        request_animation(enemy, motions::falls);
        enemy.angles->x = 2.7925267f;
        enemy.step->y = first_fall_speed;
        *enemy.position = {hip.x, float(hip.y - constants.below_hip), hip.z};
        enemy.phase = u8(falls);
        break;
    }
    case falls: {
        // The falling animation is requested again whenever it ends, since the height and not the
        // animation decides how long he falls.
        if (has_ended) {
            request_animation(enemy, motions::falls);
            *enemy.position = Point(*enemy.hip);
        }
        enemy.step->y -= constants.gravity.value();
        enemy.position->y += enemy.step->y.value();
        // Tested before the step is added, so the angle can pass farthest_turn by less than one
        // step.
        if (enemy.angles->x < constants.farthest_turn) enemy.angles->x += constants.turn_step.value();
        const float ground = ground_below(enemy);
        // The landing begins within 120 units of the ground: with the ground at 0, a height of 119
        // ends the fall and he is set to 8.
        if (!(ground + 120.0f > enemy.position->y)) return;
        request_animation(enemy, motions::hits_ground);
        enemy.angles->x = 0.0f;
        enemy.phase = u8(lies);
        enemy.flags |= Character::blends_from_pose;
        enemy.position->y = ground + 8.0f;
        break;
    }
    case lies:
        if (has_ended) enter(enemy, EnemyState::dies);
    }
}

void dying_handler(Ptr<Character> at) {
    enum Phase : u8 { starts, blinks, drops_item };
    constexpr u32 blinking_frames = 20;
    constexpr u8 is_called_again = 0x20; // of the traits
    const Character& enemy = *at;
    switch (enemy.phase) {
    case starts:
        enemy.presence = u16(Body::dying);
        enemy.state_frames = 0u;
        // Whoever comes from enemy_is_hit hasn't passed through begin_death, and his health may be
        // below 0.
        enemy.health = 0;
        enemy.notices.clear(Character::seen_by_any_view);
        ++stage_progress->kills;
        if (!(enemy.traits & is_called_again)) enemy_store(at, enemy.saved_index);
        event_trigger(EventTrigger::enemy_died, enemy.call_class);
        enemy.phase = u8(blinks);
        break;
    case blinks:
        ++enemy.state_frames;
        // Bit 1 of the counter changes every two frames: he is hidden at 1, seen at 2 and 3,
        // hidden at 4 and 5. At 20 he is hidden, and stays so while the item is dropped.
        if (enemy.state_frames & 2) enemy.flags.clear(Character::out_of_view);
        else enemy.flags |= Character::out_of_view;
        if (enemy.state_frames == blinking_frames) enemy.phase = u8(drops_item);
        break;
    case drops_item:
        if (enemy.item != CharacterPlacement::no_item) {
            const Point foot = *enemy.position;
            const Local<Vector> place;
            *place = {foot.x, float(foot.y + dropped_item_height), foot.z};
            spawn_pickup_object(place, enemy.area, enemy.item);
        }
        enter(enemy, EnemyState::goes);
    }
}

void removal_handler(Ptr<Character> enemy) {
    enum Phase : u8 { starts, leaves = 2 };
    if (enemy->phase == starts) {
        // The flag is set one call before the despawn, so he spends a frame marked as leaving.
        enemy->flags |= Character::leaves;
        enemy->phase = u8(leaves);
    } else if (enemy->phase == leaves) {
        character_despawn(enemy);
    }
}

// --- down a ledge ----------------------------------------------------------------------------------------------------

static void let_himself_down(const Character& enemy, s16 climbing_over, s16 dropping) {
    enum Phase : u8 { starts, climbs_over = 2 };
    if (enemy.phase == starts) {
        enemy.presence = u16(Body::gone);
        enemy.flags |= Character::in_the_air;
        request_animation(enemy, climbing_over);
        enemy.phase = u8(climbs_over);
    } else if (enemy.phase == climbs_over && any_half_ended(enemy)) {
        // Requested before enter because the next state begins without an animation of its own and
        // moves him at once.
        request_animation(enemy, dropping);
        enter(enemy, EnemyState::comes_down_ledge);
    }
}
// The motions come in sets: character_state_drop_to_floor picks lands_too when old_state is
// starts_down_ledge, so a change to this pair concerns the landing as well.
void enemy_starts_down_ledge(Ptr<Character> enemy) {
    let_himself_down(*enemy, motions::lets_himself_down_too, motions::drops_too);
}
void enemy_starts_down_ledge_too(Ptr<Character> enemy) {
    let_himself_down(*enemy, motions::lets_himself_down, motions::drops);
}

void character_state_drop_to_floor(Ptr<Character> at) {
    enum Phase : u8 { starts, drops, lands };
    const Character& enemy = *at;
    switch (enemy.phase) {
    case starts:
        route_lookup(at);
        enemy.step->y = first_fall_speed;
        enemy.phase = u8(drops);
        break;
    case drops: {
        // Asked anew on each call: without a route the ground is the player's height, which may
        // change during the drop.
        const float ground = ground_below(enemy);
        enemy.presence = u16(Body::gone);
        enemy.flags |= Character::in_the_air;
        // The height is tested before he moves, so his last step may carry him below the ground.
        // The next call then sets him exactly on it.
        if (enemy.position->y > ground + drop_ends_at) {
            enemy.step->y -= drop_gravity.value();
            enemy.position->y += enemy.step->y.value();
            return;
        }
        enemy.position->y = ground;
        enemy.presence = u16(Body::normal);
        enemy.flags.clear(Character::keeps_motion | Character::in_the_air);
        request_animation(enemy,
                          enemy.old_state == EnemyState::starts_down_ledge ? motions::lands_too : motions::lands);
        enemy.phase = u8(lands);
        break;
    }
    case lands:
        if (any_half_ended(enemy)) enter(enemy, EnemyState::stands);
    }
}

extern const std::span<const RoutineEntry> enemy_fall_routines{
    routines<enemy_is_hit, recover_handler, character_state_hit_by_player, character_hit_cue, enemy_is_killed_by_blast,
             enemy_is_killed_from_behind, character_state_fall_dead, dying_handler, removal_handler,
             enemy_starts_down_ledge, enemy_starts_down_ledge_too, character_state_drop_to_floor>};

} // namespace game
