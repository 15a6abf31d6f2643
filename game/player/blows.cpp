/*
 * Handles what a player suffers from shots and blows, and the blows that he deals himself. A shot
 * sets damage, points, turn and animation in one call; recovery_state_handler then plays it out,
 * and player_ends_reaction gives him back his freedom. Blows go through phases of
 * player_is_struck. His own strike begins in player_strike_start, which chooses between an open
 * strike and one from behind, and the state it sets lands the blow within a window of frames.
 * Turns are spread over frames by turn_frames and turn_step, which the states work off with
 * timed_turn_step.
 */
#include "game/player/blows.hpp"

#include "game/characters/damage.hpp"
#include "game/characters/motions.hpp"
#include "game/enemies/enemy_states.hpp"
#include "game/game_state.hpp"
#include "game/math/bearings.hpp"
#include "game/math/matrix.hpp"
#include "game/player/gait.hpp"
#include "game/player/targets.hpp"
#include "game/player/training.hpp"
#include "game/sound/requests.hpp"
#include "game/system/rumble.hpp"
#include "game/world/character_states.hpp"
#include "game/world/sight.hpp"
#include "guest/calls.hpp"

#include <cmath>

namespace game {
namespace {

/// For a moment nothing hits him, and he blinks.
void make_safe(const Character& player) {
    // recovery_state_handler calls this in every frame past safe_frame; without this check the
    // timer would go back to 70 each time.
    if (player.presence == Body::hit) return;
    player.presence = u16(Body::hit);
    player.hit_timer = 70;
}

void fall_dead(const Character& player, s16 animation) {
    request_animation(player, animation);
    player.state = s16(PlayerState::is_dead);
    player.dead_frames = 0.0f;
}

// --- shots -----------------------------------------------------------------------------------------------------------

struct Shot {
    // Inside stagger this is first a row number from 0 to 6 for the part that was hit, and is
    // replaced by a real animation before the shot is returned.
    s16 animation;
    s32 weight = 1; // what the damage is multiplied by
    s32 points = 10;
    u16 rumble = 5;
};

// Weighs as much as a hit on the head, whichever part was hit.
Shot knock_down(const Character& player) { return {motions::is_knocked_down.by_weapon(player), 3, 20, 10}; }

/// By the part that was hit.
Shot stagger(const Character& player) {
    struct Part {
        u16 bones;
        Shot shot;
    };
    // The masks are cut to 16 bits, so a bone must have a number below 16 to be found here.
    const auto bit = [](Bone::Number bone) { return 1 << bone; };
    const Part parts[]{
        {u16(bit(Bone::head)), {0, 3, 20, 10}},
        {u16(bit(Bone::chest)), {1, 2, 10, 8}},
        {u16(bit(Bone::waist)), {2, 2, 10, 8}},
        {u16(bit(Bone::left_upper_arm) | bit(Bone::left_forearm)), {3}},
        {u16(bit(Bone::right_upper_arm) | bit(Bone::right_forearm)), {4, 1, 10, 6}},
        {u16(bit(Bone::left_thigh) | bit(Bone::left_shin)), {5}},
        {u16(bit(Bone::right_thigh) | bit(Bone::right_shin)), {6}},
    };
    // If no part matches, row 0 stays, which is the animation of the head, but with the plain
    // weight of 1.
    Shot shot{0};
    // The first match wins, so the order is one of rank: with bits for both head and shin set, the
    // hit counts as one on the head.
    for (const Part& part : parts) {
        if (!player.hit_bones.has(part.bones)) continue;
        shot = part.shot;
        break;
    }

    const Weapon::Class weapon = weapon_class_of(player);
    // The count already includes this shot, so the third in a row gets here. Only the animation
    // changes; weight, points and rumble remain those of the part.
    if (player.hit_count >= 3) {
        const CharacterMotion& staggers = motions::staggers;
        shot.animation = (weapon == Weapon::one_hand ? staggers.one_hand : staggers.both_hands).of(player);
    } else {
        const bool crouches = player.flags.has(Character::crouches);
        // Each grip has two rows, upright and then crouched: grip 1 while crouching reads row 3.
        shot.animation = staggering[2 * grip_of(weapon) + crouches].by_part[shot.animation];
    }
    return shot;
}

// The angle is that of the shot's flight, not of its origin: near 0 it flies the way he faces, and
// so comes from behind. Each side has its own limit.
bool came_from_behind(const Character& player) {
    const float flight = player.shot_direction;
    return flight >= 0 ? flight < shot_reaction_constants->behind_left
                       : -flight < shot_reaction_constants->behind_right;
}

void take_shot(const Character& player, const Shot& shot) {
    const s32 damage = shot.weight * player.damage;
    if (player_mode_bits.has(one_player)) {
        take_health(player, damage);
        if (player.health < 1) fall_dead(player, motions::dies_alone);
        return;
    }
    // Outside a fought match a hit costs no health and earns no points, though he still staggers.
    if (match_is_fought()) {
        const bool simple_weapon = player.shooter_weapon < 2;
        take_health(player, damage);
        // The damage here is already weighted, so a good hit gains twice over. A damage of 5 to
        // the head becomes 15, and with weapon 0 or 1 brings 2 * 20 * 15 = 600 points.
        give_points(player.shooter_number, (simple_weapon ? 2 : 1) * shot.points * damage);
    }
    if (player.health >= 1) return;
    fall_dead(player, motions::dies_in_match);
    if (damage > 0) count_death(player, player.shooter_number);
}

} // namespace

void player_is_shot(Ptr<Character> at) {
    const Character& player = *at;
    // Tested before the count goes up, so from the third shot on he can't be hit for a while.
    if (player.hit_count >= 2) {
        player.presence = u16(Body::hit);
        player.hit_timer = 70;
    }
    ++player.hit_count;
    cry_out(player);

    const ShotReactionConstants& constants = *shot_reaction_constants;
    aim_return_start(player, constants.aim_return);
    player.state = s16(PlayerState::lies);
    player.phase = u8(MovePhase::starts); // or who fell in a turn would go on with it, and hear no button until then
    const bool falls = came_from_behind(player);
    if (falls) {
        player.hit_count = 3;
        player.presence = u16(Body::hit);
        player.hit_timer = 70;
        // A fall takes the turn away, so that none left from an earlier hit goes on under it.
        player.turn_frames = 0;
        player.turn_step = 0.0f;
    } else {
        const float flight = player.shot_direction;
        player.turn_frames = 5;
        // Only the part of the angle beyond left or right is turned, with the sign that it has,
        // and a share of it in each of the five frames.
        player.turn_step = float(constants.share * (flight >= 0 ? flight - constants.left : flight + constants.right));
    }
    const Shot shot = falls ? knock_down(player) : stagger(player);
    request_animation(player, shot.animation);
    rumble_start(player.number, 256, shot.rumble);
    // Must follow the request and the state above: if he dies of it, fall_dead replaces both.
    take_shot(player, shot);

    character_clear_state_flags(at);
    // Only now, since take_shot reads the damage, the shooter and his weapon.
    player.damage = 0;
    player.shooter_number = player.shooter_weapon = 255;
}

// Plays out the animation that player_is_shot requested, then looks up the one that leads from it
// back to his stance. He becomes safe late in the animation, or at its end if it is too short to
// pass safe_frame.
void recovery_state_handler(Ptr<Character> at) {
    const Character& player = *at;
    timed_turn_step(player);
    if (!has_ended(player)) {
        if (player.frame > shot_reaction_constants->safe_frame) make_safe(player);
        return;
    }
    make_safe(player);
    player.state = s16(PlayerState::ends_reaction);

    constexpr s16 nothing = -1;
    const auto after = [&](const auto& upright, const auto& crouched) {
        // The table is searched by the animation that has just ended, so it must be looked up
        // before another is requested.
        const s16 ended = player.upper_animation;
        return player.flags.has(Character::crouches) ? animation_after(crouched, ended, nothing)
                                                     : animation_after(upright, ended, nothing);
    };
    const Weapon::Class weapon = weapon_class_of(player);
    const s16 next = weapon == Weapon::one_hand         ? after(recoveries, recoveries_crouched)
                     : weapon == Weapon::launcher_class ? after(recoveries_launcher, recoveries_launcher_crouched)
                                                        : after(recoveries_both_hands, recoveries_both_hands_crouched);
    // Comes before the question of his own animations: without a successor he simply stands,
    // whoever he is.
    if (next == nothing) request_animation(player, standing->of(player));
    else if (player.flags.has(Character::has_own_animations)) character_stand_after_blow(at);
    else request_animation(player, next);
}

// --- blows -----------------------------------------------------------------------------------------------------------

static void stagger_from_point(const Character& player) {
    const StrikingConstants& constants = *striking_constants;
    const Ptr<Character> at = pointer_to(player);
    aim_return_start(player, constants.aim_return);
    player.phase = u8(struck_by_somebody);
    player.turn_frames = 3;
    const float bearing = player.hit_direction;
    // The other way round from came_from_behind: this angle points to where the blow came from, so
    // a large one means behind.
    const bool from_behind = bearing >= 0 ? bearing > constants.side_left : -bearing > constants.side_right;
    if (from_behind) {
        character_stagger_from_behind(at);
        player.turn_step =
            float(constants.share * (bearing >= 0 ? bearing - constants.left : bearing + constants.right));
    } else {
        character_stagger_from_ahead(at);
        player.turn_step = float(constants.share_ahead * bearing);
    }
}

// A blow from a point first goes to stagger_from_point, which sets struck_by_somebody; the next
// call adds the rumble and moves on to staggers, where the end of the animation is awaited. Both
// kinds of blow thus share one ending.
void player_is_struck(Ptr<Character> at) {
    const Character& player = *at;
    timed_turn_step(player);
    if (player.phase == struck_by_somebody) {
        rumble_start(player.number, 256, 6);
        player.phase = u8(staggers);
    } else if (player.phase == struck_from_point) {
        stagger_from_point(player);
    } else if (has_ended(player)) {
        const bool alone = player_mode_bits.has(one_player);
        // Death in a match is shown only after the stagger has played out.
        if (!alone && player.health < 1) return fall_dead(player, motions::dies_in_match);
        player.state = s16(alone ? PlayerState::stands : PlayerState::ends_reaction);
        player.phase = u8(MovePhase::starts);
        character_stand_after_blow(at);
    }
}

void player_ends_reaction(Ptr<Character> at) {
    const Character& player = *at;
    const double share = player_mode_bits.has(one_player) ? reaction_shares->alone : reaction_shares->in_match;
    // He may act before the animation is over: with a share of 0.5 and a last frame of 20 he would
    // be free from frame 10.
    if (float(share * player.last_frame) <= player.frame) player.state = s16(PlayerState::stands);
}

// Passes up to two animations: he turns on the floor, unless he already lies as needed, and then
// gets up.
void character_state_turn_about(Ptr<Character> at) {
    constexpr s16 turning = motions::turns_about_on_floor;
    const Character& player = *at;
    if (!has_ended(player)) return;
    if (player.animation != turning && player.animation != motions::lies) return request_animation(player, turning);
    // The heading follows only when the turning has ended, in the same call that requests getting
    // up. Who was merely lying keeps his heading.
    if (player.animation == turning) player.heading += half_turn_on_floor.value();
    player.phase = u8(MovePhase::starts);
    player.state = s16(PlayerState::stands);
    request_animation(player, motions::gets_up);
}

// --- striking --------------------------------------------------------------------------------------------------------

void player_strike_start(Ptr<Character> at) {
    const Character& player = *at;
    const Ptr<Character> target = locked_targets[u32(player.number)];
    if (!target) return;
    const StrikeStartConstants& constants = *strike_start_constants;
    // A broken-off step leaves hips and heading apart, so the heading takes over the hip's turn.
    // This needs the old phase, and must come before the bearing to the target is measured below.
    if (player.phase == MovePhase::turns || player.phase == MovePhase::steps)
        player.heading += hip_turn(player) +
                          (player.flags.has(Character::crouches) ? constants.crouched_turn : constants.standing_turn);
    player.phase = u8(MovePhase::starts);

    // Only an enemy who hasn't seen him can be struck from behind; other targets count as having
    // noticed.
    const bool is_noticed = target->notices.has(Character::sees_player) || !target->role.has(Character::enemy);
    player.state = s16(is_noticed ? PlayerState::strikes : PlayerState::strikes_from_behind);
    player.partner = target->index.value();
    request_animation(player, (is_noticed ? motions::strikes : motions::strikes_from_behind).by_weapon(player));

    player.turn_frames = 6;
    player.turn_step = float(sighting_of(player, *target->position).bearing / constants.frames);
    player.last_turn = player.aim_pitch = player.aim_yaw = 0.0f;
    player.flags.clear(Character::at_wall);
}

namespace {

constexpr u16 heavy_thud = 54;

// Leaves the phase alone, since player_strike_start has already set it to starts.
void stand(const Character& player) {
    player.state = s16(PlayerState::stands);
    request_animation(player, standing->of(player));
}

void strike_player(const Character& player, const Character& other) {
    // One who is already reacting to a hit isn't struck again, so a window of several frames
    // doesn't add up its damage.
    const bool is_down = other.state == PlayerState::is_shot || other.state == PlayerState::lies ||
                         other.state == PlayerState::turns_about || other.state == PlayerState::is_struck;
    constexpr s32 damage = 4;
    if (!is_down && other.presence == Body::normal)
        character_receive_hit(pointer_to(player), pointer_to(other), damage);
}

/// Opponents only take note of it.
void strike_opponent(const Character& player, const Character& opponent) {
    enum Flag : u8 { cannot_be_struck = 0x10, was_struck = 0x40 };
    // matrix_point is given no matrix, so the foot's must be made the current one first.
    copy(current_matrix, player.bones[Bone::right_foot]);
    const Local<Vector> end;
    *end = matrix_point(striking_constants->reach.value(), 0.0, 0.0);
    // The line runs from his hip to a point beyond the foot; anything in between, such as a wall,
    // stops the blow.
    if (opponent.phase.has(cannot_be_struck) || line_of_sight_test(player.slot, player.hip, end) != sight_free) return;
    opponent.phase |= was_struck;
    sound_play(0, thud, 100, 64, 20);
}

} // namespace

void character_state_melee_strike(Ptr<Character> at) {
    const Character& player = *at;
    if (has_ended(player)) return stand(player);
    timed_turn_step(player);
    const Ptr<Character> target = locked_targets[u32(player.number)];
    const StrikingConstants& constants = *striking_constants;
    // Both limits are excluded: with 5 and 9, whole frames 6 to 8 would count. The target is read
    // anew in each call and may be gone by now.
    if (!target || !(player.frame > constants.after) || !(player.frame < constants.before)) return;

    if (!player_mode_bits.has(one_player)) return strike_player(player, *target);
    if (target->role == Character::free) return;
    event_trigger_in_training(struck);
    if (target->role.has(Character::enemy)) character_set_action_state(target, EnemyState::is_struck);
    else if (target->role.has(Character::opponent)) strike_opponent(player, *target);
}

// Holds on to the partner noted at the start, not to the target of the moment. He first keeps his
// distance to him, moving along as the other moves, and then lands the blow.
void player_strikes_from_behind(Ptr<Character> at) {
    const Character& player = *at;
    if (has_ended(player)) return stand(player);
    timed_turn_step(player);
    const Character& other = characters[player.partner < characters.count ? player.partner.value() : u8(0)];
    const HoldConstants& constants = *hold_constants;
    const double frame = player.frame;
    const auto keep_distance = [&] {
        // Borrows the step to remember how far he stands from the other; in this state it isn't a
        // movement.
        player.step->x = player.position->x - other.position->x;
        player.step->z = player.position->z - other.position->z;
    };
    if (frame < constants.begins || frame >= constants.ends) return;
    if (frame == constants.begins) return keep_distance();
    if (frame < constants.strikes) {
        if (frame == constants.sound) sound_play(0, heavy_thud, 127, 64, sound_get_acoustics_reverb());
        // An x of zero is taken to mean that no distance has been noted yet, so it is measured
        // now.
        if (player.step->x == 0) return keep_distance();
        player.position->x = other.position->x + player.step->x;
        player.position->z = other.position->z + player.step->z;
        return;
    }
    if (other.role == Character::free) return;
    event_trigger_in_training(struck);
    if (other.role.has(Character::enemy))
        character_set_action_state(pointer_to(other), other.notices.has(Character::sees_player)
                                                          ? EnemyState::is_struck
                                                          : EnemyState::is_killed_from_behind);
}

extern const std::span<const RoutineEntry> blow_routines{
    routines<player_is_shot, recovery_state_handler, player_is_struck, player_ends_reaction, character_state_turn_about,
             player_strike_start, character_state_melee_strike, player_strikes_from_behind>};

} // namespace game
