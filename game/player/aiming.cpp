/*
 * Takes a player from raising the weapon through aiming and firing to lowering it again. aim_enter
 * starts it, either in the open or leaning out past a wall end; from then on the state handlers
 * run on the pad, and letting go of R leads through let_aim_go back to standing, walking or the
 * wall. The steps share the flags and intents of the character and the entry for his number in
 * locked_targets. Firing goes from pull_trigger to fire, which counts the round, spawns the shots
 * and picks the animation.
 */
#include "game/player/aiming.hpp"

#include "game/camera/camera.hpp"
#include "game/characters/animations.hpp"
#include "game/game_state.hpp"
#include "game/math/bearings.hpp"
#include "game/math/matrix.hpp"
#include "game/player/gait.hpp"
#include "game/player/reloading.hpp"
#include "game/player/targets.hpp"
#include "game/player/training.hpp"
#include "game/sound/requests.hpp"
#include "game/stage/progress.hpp"
#include "game/system/pad_input.hpp"
#include "game/system/rumble.hpp"
#include "game/weapons/rockets.hpp"
#include "game/weapons/shots.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/character_states.hpp"
#include "game/world/noises.hpp"
#include "game/world/sight.hpp"
#include "guest/calls.hpp"

#include <cmath>

namespace game {
namespace {

/// More of what a player is about to do; see Character::Intent.
enum AimingIntent : u32 {
    // Both bits are kept in player.intents together with those of Character::Intent, so neither
    // may take a value that is in use there.
    fires_more_pellets = 0x00000002,
    has_clicked = 0x00000008, // the weapon is empty; the next press reloads it
};

const PadInput& pad_of(const Character& player) { return pad_input[u32(player.number)]; }
/// How long the stick has been at rest, so that it may move the aim.
auto& rested_frames(const Character& player) { return player.shots_left; }

// The usual width while aiming. lean_out narrows it to 28 for a lean close to the wall end, so
// aim_enter has to widen the box before it tries to lean.
void widen_box(const Character& player) { player.size->x = player.size->z = 45.0f; }

} // namespace

s16 ShotAnimations::of(const Character& character) const {
    // Kinds before the first opponent give a negative number here and kinds past the table one
    // that is too large; both fall through to the choice by weapon.
    const s32 opponent = character.kind - CharacterKind::first_opponent;
    if (character.flags.has(Character::has_own_animations) && opponent >= 0 && opponent < s32(by_kind.count))
        return by_kind[opponent];
    // A weapon number beyond shot_classes is treated as class 0 instead of being read past the end
    // of the table.
    return by_shot_class[character.weapon < shot_classes.count ? shot_classes[character.weapon].value() : u8(0)];
}

// --- raising the weapon ----------------------------------------------------------------------------------------------

namespace {

void raise(const Character& player) {
    const bool in_a_step = player.phase == MovePhase::turns || player.phase == MovePhase::steps;
    // Caught while turning or stepping, he has the offset for his posture and the turn of his hips
    // added to his heading. In other phases the heading stays.
    if (in_a_step) {
        const AimingConstants& constants = *aiming_constants;
        player.heading += (crouches(player) ? constants.crouched_turn : constants.standing_turn) + hip_turn(player);
    }
    const StanceAnimations& raises = crouches(player) ? *raising_crouched : *raising;
    request_animation(player, raises.of(player));
    // Legs and upper body part here: on stairs the legs stand, and when crouching they stay
    // crouched, while the upper body raises the weapon. The phase is set to starts only
    // afterwards, because this test needs the old one.
    if (player.phase != MovePhase::starts) {
        if (player.flags.has(Character::on_stairs)) {
            player.requested_upper_animation = raising->of_weapon(player);
            player.requested_animation = standing->of_weapon(player);
        } else if (crouches(player)) {
            player.requested_animation = crouching->of(player);
        }
    }
    player.phase = u8(MovePhase::starts);
}

/// Of the wall behind him the end that is nearer, and rather the one towards his target.
struct WallEnd {
    float distance;
    bool is_left;
};
// Works on plain distances in the plan, with a handicap added to the end farther from the target.
// Say left is 50, right 55, the target is nearer to the right end and favours_right is 10: left
// becomes 60 and right wins with 55. Were right 80, left would still win, but would return 60, so
// the handicap also counts against the reach in lean_out. A tie goes to the right.
WallEnd nearer_end(const Character& player) {
    const auto distance = [&](Point from, s32 end) {
        return plan_distance(from, {player.wall_ends[end].x, 0, player.wall_ends[end].z});
    };
    float left = distance(*player.position, 0), right = distance(*player.position, 1);
    if (const Ptr<Character> target = locked_targets[u32(player.number)]) {
        if (distance(*target->position, 1) <= distance(*target->position, 0)) left += aiming_constants->favours_right;
        else right += aiming_constants->favours_left;
    }
    return right <= left ? WallEnd{right, false} : WallEnd{left, true};
}

// Changes nothing on the player until both the distance and the line of sight have passed. On
// false aim_enter can therefore go on and raise the weapon in the ordinary way.
bool lean_out(const Character& player) {
    const WallEnd end = nearer_end(player);
    const WallEndReach& reach = end.is_left ? *aiming_constants->left_end : *aiming_constants->right_end;
    if (!(end.distance < reach.farthest)) return false;
    const bool is_near = end.distance < reach.near;

    // The place where he would lean to lies sideways of him, so the offset goes along x of his own
    // frame, after moving to his position and turning by his heading. Sight to it is tested from
    // the hip.
    matrix_start();
    matrix_move(*player.position);
    matrix_rotate_y(player.heading);
    const Local<Vector> place;
    const double room = is_near ? reach.room_near : reach.room_far;
    *place = matrix_point(room, 0.0, 0.0);
    if (line_of_sight_test(player.slot, player.hip, place) != sight_free) return false;

    player.flags.clear(Character::leans_far | Character::past_left_end);
    player.flags |= Character::leans_out;
    if (is_near) player.size->x = player.size->z = 28.0f;
    else player.flags |= Character::leans_far;
    if (end.is_left) player.flags |= Character::past_left_end;
    player.state = s16(PlayerState::leans_out);
    // The table holds eight entries: four standing, then four crouched, in each four the right end
    // before the left, and near before far. Crouched, at the left end and far gives 4 + 2 + 1 = 7.
    request_animation(player, leaning_out[4 * crouches(player) + 2 * end.is_left + !is_near].of(player));
    return true;
}

} // namespace

bool aim_enter(Ptr<Character> at) {
    const Character& player = *at;
    // In the first three counts of a step he can't begin to aim; 0 and 4 or more let him.
    const bool has_just_stepped = player.step_counter >= 1 && player.step_counter <= 3;
    if (player.flags.has(Character::may_not_aim) || player.intents.has(Character::reloads) || has_just_stepped)
        return false;

    player.flags.clear(Character::idle);
    player.state = s16(PlayerState::raises_weapon);
    rested_frames(player) = 0;
    player.intents.clear(has_clicked);
    player.intents.clear(Character::turns_first); // or he would do so after aiming, wherever the stick points then
    player.breath_slowness = 1.0f;
    widen_box(player);
    // A wall that he no longer touches must not count, or the branch below would try to lean out
    // from it.
    if (!player.flags.has(Character::touches_wall)) player.flags.clear(Character::at_wall);

    if (!player.flags.has(Character::at_wall)) {
        raise(player);
    } else {
        player.phase = u8(MovePhase::starts);
        // Needed before lean_out, because nearer_end weighs the wall ends by the locked target.
        // The choice is made again below, once his stance is settled.
        player_choose_lock_on_target(at);
        if (!lean_out(player)) {
            player.flags.clear(Character::at_wall);
            // With no room to lean he leaves the wall and raises the weapon where he is. Here the
            // animation goes by weapon alone, without what raise does for steps and stairs.
            request_animation(player, (crouches(player) ? *raising_crouched : *raising).of_weapon(player));
        }
    }
    player_choose_lock_on_target(at);
    // Comes after the animation request and the choice of target, since it reads the length of the
    // requested upper animation and whether a target is locked.
    aim_animation_start(at);
    player.flags.clear(Character::fires);
    return true;
}

void aim_animation_start(Ptr<Character> at) {
    const Character& player = *at;
    const s32 frames = animation_last_frame(player.requested_upper_animation);
    player.aim_frame = 0;
    // The aim has the length of the raising animation, less a fixed number of frames, to reach its
    // target. player_aim_track_target spreads the turn over this count.
    player.aim_frames = to_u8(frames - aiming_constants->uncounted_frames);
    // Without a target both steps have to be zero: player_aim_track_target adds the yaw step even
    // then, and one left from an earlier aim would turn him. With a target it works them out anew.
    if (locked_targets[u32(player.number)]) *player.aim_target = {0, 0, 0};
    else player.aim_pitch_step = player.aim_yaw_step = 0.0f;
}

namespace {

// The has_aimed intent set here is read later: keep_aiming looks for a new target when none is
// locked, and change_height raises the weapon again.
void let_aim_go(const Character& player, double steps) {
    const auto number = u32(player.number);
    player.flags.clear(Character::wants_to_aim);
    player.flags |= Character::counts_steps | Character::other_foot;
    player.intents |= Character::has_aimed;
    aimed_bodies[number] = null;
    locked_targets[number] = null;
    aim_return_start(player, steps);
}

void lower(const Character& player) {
    player.state = s16(PlayerState::stands);
    request_beside_reload(player, (crouches(player) ? *lowering_crouched : *lowering).of(player));
}

bool is_out_past_wall(const Character& player) {
    return player.flags.has(Character::ends_lean) && player.flags.has(Character::leans_out);
}
// Only leans_out is cleared before lean_end. That still needs leans_far and past_left_end to pick
// the way back.
void step_back(const Character& player) {
    player.flags.clear(Character::leans_out);
    player.turn_frames = 0;
    player.turn_step = 0.0f;
    lean_end(pointer_to(player));
}

/// True when he changes between standing and crouching.
bool follow_crouch_button(const Character& player) {
    const bool held = pad_of(player).held.has(pad_z);
    if (held == crouches(player)) return false;
    if (held) player.flags |= Character::crouches;
    else player.flags.clear(Character::crouches | Character::on_stairs);
    return true;
}
void change_height_aiming(const Character& player) {
    request_animation(player, (crouches(player) ? *going_down_aiming : *rising_aiming).of(player));
    player.flags.clear(Character::leans_out);
}

} // namespace

// After a far lean he stands at once and the camera changes sides; after a near one he passes
// through the state leans_back. The near animations come first in the table, so crouched from the
// left end is 2 + 1 = 3, and a far lean while crouched is 4 + 1 = 5.
void lean_end(Ptr<Character> at) {
    const Character& player = *at;
    player.flags |= Character::idle;
    if (player.flags.has(Character::leans_far)) {
        player.flags.clear(Character::leans_far);
        player.state = s16(PlayerState::stands);
        const Camera& camera = *cameras[u32(player.number)];
        camera.aside = -camera.aside;
        request_animation(player, leaning_back[4 + crouches(player)].of(player));
    } else {
        player.state = s16(PlayerState::leans_back);
        const bool from_left = player.flags.has(Character::past_left_end);
        request_animation(player, leaning_back[2 * crouches(player) + from_left].of(player));
    }
}

void aim_raise_state_handler(Ptr<Character> at) {
    const Character& player = *at;
    if (pad_of(player).held.has(pad_r)) {
        // While he leans out, neither the target nor his heading changes here, so the lean keeps
        // the direction it was tested for.
        if (!player.flags.has(Character::leans_out)) {
            player_choose_lock_on_target(at);
            character_turn_step(at);
        }
    } else {
        player.intents.clear(Character::holds_aim);
        let_aim_go(player, aiming_constants->raising_return);
        const Stick& stick = stick_of(player);
        if (!is_out_past_wall(player)) {
            lower(player);
            if (!player.flags.has(Character::touches_wall)) {
                player.flags.clear(Character::at_wall);
                widen_box(player);
            }
        } else if (stick.x == 0 && stick.y == 0) {
            // Returns early, so that a change of the crouch button in the same frame can't replace
            // the animation of leaning back.
            return step_back(player);
        }
    }
    if (!player.flags.has(Character::on_stairs) && follow_crouch_button(player)) change_height_aiming(player);
}

/// The same turn as in aim_turns.hpp, but from the far side of the wall: he faces away from where he will aim.
void player_aim_track_target(Ptr<Character> at) {
    const Character& player = *at;
    if (!pad_of(player).held.has(pad_r)) return;
    const LeaningAimConstants& constants = *leaning_aim_constants;
    if (const Ptr<Character> target = locked_targets[u32(player.number)]) {
        // Each call takes an even share of what is left of the turn. With aim_frames at 10 the
        // divisor runs from 11 down to 2, where it stays, because aim_frame stops at 9; it doesn't
        // reach zero.
        const float frames = float(player.aim_frames - player.aim_frame + 1);
        matrix_start();
        matrix_move(*player.position);
        matrix_rotate_y(player.heading + player.aim_yaw);
        const Point from = matrix_point(0.0, constants.height + player.hip->y - player.position->y, 0.0);
        *player.aim_target = {0, 0, 0};
        const Point to = *target->hip;
        const float x = to.x - from.x, z = to.z - from.z;

        const float heading = player.heading + player.aim_yaw;
        // Turns the heading around by adding or taking half a turn, whichever keeps it within one
        // turn: a quarter becomes three quarters, and three quarters become a quarter.
        const double faces =
            heading < constants.half_turn ? heading + constants.half_turn : heading - constants.half_turn;
        // The difference is brought within bounds before it is divided, or a target just across
        // the wrap would send him the long way round.
        player.aim_yaw_step = constants.bounds->within(float(atan2_f32(x, z) - faces)) / frames;
        const float pitch = atan2_f32(float(constants.target_height + to.y - from.y), std::sqrt(x * x + z * z));
        player.aim_pitch_step = (pitch - player.aim_pitch) / frames;
        player.aim_pitch += player.aim_pitch_step.value();
    }
    if (player.aim_frame < player.aim_frames - 1) ++player.aim_frame;
    // The yaw moves on even without a target, by the last step, whereas the pitch is only changed
    // in the branch above.
    player.aim_yaw += player.aim_yaw_step.value();
    // ends_lean decides what letting go of R does later: together with leans_out it has him step
    // back behind the wall instead of just lowering the weapon.
    if (constants.limits->hand_over(player)) player.flags.clear(Character::ends_lean);
    else player.flags |= Character::ends_lean;
    constants.limits->wrap_heading(player);
}

// --- aiming and firing -----------------------------------------------------------------------------------------------

namespace {

void stop_aiming(const Character& player) {
    const Ptr<Character> at = pointer_to(player);
    if (player_mode_bits.has(one_player)) put_empty_weapon_away(player);
    let_aim_go(player, aiming_constants->aiming_return);
    player.turn_frames = 6;
    player.turn_step = -player.aim_yaw_return;

    // While the animation still runs, the state stays as it is, and a later call decides. A change
    // of height is the exception: the weapon is lowered out of it at once.
    if (!has_ended(player)) {
        const s16 upper = player.upper_animation;
        if (upper == going_down_aiming->of(player) || upper == rising_aiming->of(player)) lower(player);
    } else if (stick_of(player).length >= aiming_constants->walks_on) {
        player.flags.clear(Character::leans_out);
        player_stick_heading(at);
        player_gait_select(at);
        player.state = s16(PlayerState::moves);
        player.phase = u8(MovePhase::turns);
        player.intents |= Character::left_wall;
        // Set after the stick and the gait have been read, so that he starts from his old heading,
        // in the phase that turns him.
        player.heading = player.old_heading;
    } else if (is_out_past_wall(player)) {
        // step_back sets the turn frames and the turn step to zero, so the six frames set above
        // don't apply on this way.
        step_back(player);
    } else {
        lower(player);
    }
}

/// While the aim turns the body, the legs make steps.
void step_on_the_spot(const Character& player) {
    if (!player.flags.has(Character::ended) || player.flags.has(Character::has_own_animations)) return;
    const float turn = player.aim_turn;
    const bool to_the_right = turn < aiming_constants->steps_right;
    if (!to_the_right && !(turn > aiming_constants->steps_left)) return;
    // Standing right, standing left, crouched right, crouched left: crouched and to the left is 2
    // + 1 = 3. Turns between the two limits have already returned, so small corrections leave the
    // feet still.
    const s16 animation = steps_aiming[2 * crouches(player) + !to_the_right].of(player);
    if (player.flags.has(Character::leans_out)) {
        player.flags.clear(Character::leans_out);
        player.requested_upper_animation = animation;
    }
    player.requested_animation = animation;
}

// --- rounds

/// Where those of his weapon are counted; null when nobody counts them.
Ptr<u8> rounds_of(const Character& player) {
    // Null lets pull_trigger fire without end, and fire then takes nothing off. The pointer leads
    // to the count itself, in the character's record or among the stage's items, so fire lowers it
    // in place.
    if (player.flags.has(Character::has_own_animations)) return null;
    const Ptr<u8> record = pointer_to(player).as<u8>(), items = stage_progress->items;
    switch (player.weapon) {
    case Weapon::hand_gun: return record + player.hand_gun_rounds.offset;
    case Weapon::repeater: return record + player.repeater_rounds.offset;
    case Weapon::scatter_gun: return record + player.scatter_gun_rounds.offset;
    case Weapon::launcher: return items + StageProgress::shots_of_weapon_3;
    case Weapon::quiet_gun: return items + StageProgress::shots_of_weapon_20;
    default: return null;
    }
}

Point muzzle_of(const Character& player) {
    const Muzzle& muzzle = muzzle_of_weapon(player.weapon);
    // Overwrites current_matrix with that of the right hand, so that the muzzle's offset from the
    // hand comes out as a place in the world.
    copy(current_matrix, player.bones[Bone::right_hand]);
    return matrix_point(float(muzzle.x), float(muzzle.y - 3), 0.0f);
}

void shoot(const Character& player) {
    constexpr float speed = 160;
    const Point muzzle = muzzle_of(player);
    const auto shot = [&](ShotMode mode) {
        spawn_projectile(player.slot, muzzle.x, muzzle.y, muzzle.z, speed, 5, mode);
    };
    switch (weapon_class_of(player)) {
    case Weapon::launcher_class: rocket_launch(player.slot, muzzle.x, muzzle.y, muzzle.z, 5, player.number); break;
    case Weapon::scatter:
        // Two shots leave now; the intent has shoot_more_pellets send those from first_pellet + 1
        // to last_pellet.
        player.intents |= fires_more_pellets;
        shot(single_shot);
        shot(first_pellet);
        break;
    default: shot(single_shot);
    }
    if (player.kind == CharacterKind::two_handed_opponent || player.kind == CharacterKind::routed_opponent)
        shot(from_left_hand);
}

/// The rest of a scatter gun's load follows a few frames later, so that not all of it flies in one frame.
void shoot_more_pellets(const Character& player) {
    // The frame must match exactly, and the intent is cleared after the loop, so a load is
    // completed once. The muzzle is taken anew, since the hand has moved since the first shots.
    if (!player.intents.has(fires_more_pellets) || player.upper_frame != aiming_constants->pellet_frame) return;
    const float speed = player_mode_bits.has(one_player) ? 160 : 100;
    const Point muzzle = muzzle_of(player);
    for (s16 pellet = first_pellet + 1; pellet <= last_pellet; ++pellet)
        spawn_projectile(player.slot, muzzle.x, muzzle.y, muzzle.z, speed, 5, pellet);
    player.intents.clear(fires_more_pellets);
}

/// The weapon kicks. While the body hardly turns, the legs feel it, too.
void animate_shot(const Character& player) {
    const s16 shot = (crouches(player) ? *firing_crouched : *firing).of(player);
    if (player.flags.has(Character::leans_out)) {
        constexpr s16 none = -1;
        const s16 held = player.animation;
        const s16 leaning = crouches(player) ? animation_after(firing_leaning_crouched, held, none)
                                             : animation_after(firing_leaning, held, none);
        // While leaning, the animation must follow from the one he is in; none means that the
        // table has no successor for it. Then a crouched player takes the plain shot with his
        // whole body, a standing one only with the upper half.
        if (leaning != none) request_animation(player, leaning);
        else if (crouches(player)) request_animation(player, shot);
        else player.requested_upper_animation = shot;
        return event_trigger_in_training(fired_leaning);
    }
    const AimingConstants& constants = *aiming_constants;
    const float turn = player.aim_turn;
    const double right = crouches(player) ? constants.crouched_turn_right : constants.turn_right;
    player.requested_upper_animation = shot;
    // The two sides have limits of their own. Beyond them only the upper body plays the shot, and
    // the legs keep the animation they have.
    if (turn >= 0 ? turn <= constants.turn_left : -turn <= right) player.requested_animation = shot;
}

void fire(const Character& player, Ptr<u8> rounds) {
    constexpr u16 rumble[]{4, 3, 6, 8}; // by weapon class; others are like long guns
    // pull_trigger refuses to fire until this is back at zero.
    player.countdown = 3;
    event_trigger_in_training(fired);
    // Null rounds are not counted and don't mark weapons_used either. pull_trigger has made sure
    // that a count is above zero, so it can't wrap below it.
    if (rounds) {
        if (player.weapon != Weapon::hand_gun) stage_progress->weapons_used = 1;
        --*rounds;
    }
    if (!player.flags.has(Character::has_own_animations)) ++stage_progress->shots_fired;
    shoot(player);
    noise_event_add(player.position->x, player.position->y, player.position->z, players_noise, player.area);
    animate_shot(player);
    player.flags |= Character::fires;
    const Weapon::Class weapon = weapon_class_of(player);
    rumble_start(player.number, 256, rumble[weapon <= Weapon::launcher_class ? weapon : Weapon::long_gun]);
}

void click() {
    constexpr u16 empty = 72;
    sound_play(0, empty, 127, 64, sound_get_acoustics_reverb());
}

/// The first time an empty weapon only clicks; then it is reloaded, if there is something left for it.
void try_empty_weapon(const Character& player) {
    const auto number = u32(player.number);
    const Weapon::Class weapon = weapon_class_of(player);
    if (!player.intents.has(has_clicked)) {
        player.intents |= has_clicked;
        return click();
    }
    // A long gun fires while the button is held, so pull_trigger comes here again without a new
    // press. Without this test the first click would run straight on into a reload.
    if (weapon == Weapon::long_gun && !input_pressed[number].has(button_assignments[number].action)) return;
    player_reload_start(pointer_to(player));
    // A launcher keeps has_clicked, so its next press asks for a reload again without a click.
    // Other weapons begin anew, and click once more if no reload has started.
    if (weapon == Weapon::launcher_class) return;
    player.intents.clear(has_clicked);
    if (!player.intents.has(Character::reloads)) click();
}

void pull_trigger(const Character& player) {
    const PadInput& pad = pad_of(player);
    const u16 buttons = weapon_class_of(player) == Weapon::long_gun ? pad.held : pad.pressed;
    if (!(buttons & button_assignments[u32(player.number)].action) || player.countdown != 0 ||
        player.intents.has(Character::holds_aim_line))
        return;
    const AimingConstants& constants = *aiming_constants;
    // Drops by one step for each pull that gets this far, even if no shot follows, and stops once
    // it is no longer above the limit. aim_enter sets it back to 1.
    if (player.breath_slowness > constants.quickest_breath) player.breath_slowness -= constants.breath_step.value();
    if (!player.flags.has(Character::upper_ended) || player.intents.has(Character::reloads)) return;
    const Ptr<u8> rounds = rounds_of(player);
    // Null has to be tested first: it means unlimited rounds, not an empty weapon.
    if (!rounds || *rounds != 0) fire(player, rounds);
    else try_empty_weapon(player);
}

void keep_aiming(const Character& player) {
    const Ptr<Character> at = pointer_to(player);
    const auto number = u32(player.number);
    step_on_the_spot(player);
    pull_trigger(player);
    // A locked camera has the target chosen anew in every call; otherwise that happens only after
    // an earlier aim was let go and no target is left.
    if (cameras[number]->locked || (player.intents.has(Character::has_aimed) && !locked_targets[number]))
        player_choose_lock_on_target(at);
    if (player.flags.has(Character::ended)) {
        player.intents.clear(Character::keeps_target);
        character_track_target(at);
    }
}

void change_height(const Character& player) {
    // follow_crouch_button has already changed the flag, so this is the posture he goes into, not
    // the one he leaves.
    const bool goes_down = crouches(player);
    if (player.intents.has(Character::reloads)) {
        // Only the legs change, so that the reload goes on in the upper body.
        player.requested_animation = (goes_down ? *crouching : *standing).of_weapon(player);
        return;
    }
    // stop_aiming may have left the aim earlier in the same frame. Then he just crouches or rises,
    // without an aiming animation.
    if (player.state == PlayerState::stands || player.state == PlayerState::leans_back) {
        player.state = s16(PlayerState::stands);
        return request_animation(player, (goes_down ? *crouching : *rising).of(player));
    }
    request_animation(player, (goes_down ? *going_down_aiming : *rising_aiming).of(player));
    player.intents |= Character::keeps_target;
    if (player.intents.has(Character::has_aimed)) aim_enter(pointer_to(player));
    player.flags.clear(Character::leans_out);
}

} // namespace

void aiming_state_handler(Ptr<Character> at) {
    const Character& player = *at;
    if (player.flags.has(Character::upper_ended)) player.flags.clear(Character::fires);
    const Stick& stick = stick_of(player);
    // A stick at rest fills the count at once; one still pushed since the weapon went up needs ten
    // frames, because aim_enter starts at 0. The count lies in shots_left, so that field can't
    // hold anything else while he aims.
    if (stick.x == 0 && stick.y == 0) rested_frames(player) = 10;
    else if (rested_frames(player) < 10) ++rested_frames(player);

    if (pad_of(player).held.has(pad_r) && !player.intents.has(Character::will_reload)) keep_aiming(player);
    else stop_aiming(player);
    // Runs after stop_aiming, too, so that the rest of a load still flies when R is let go right
    // after the shot.
    shoot_more_pellets(player);

    // A change of height would replace the animation of the shot, so the crouch button waits until
    // the upper body has finished it.
    const bool is_firing = player.flags.has(Character::fires) && !player.flags.has(Character::upper_ended);
    if (!player.flags.has(Character::on_stairs) && !is_firing && follow_crouch_button(player)) change_height(player);
    if (player.state != PlayerState::aims) player.flags.clear(Character::fires); // the weapon may still kick
    // With one player this is done in stop_aiming, when the aim ends; in other modes it is done in
    // every frame of aiming.
    if (!player_mode_bits.has(one_player)) put_empty_weapon_away(player);
}

extern const std::span<const RoutineEntry> aiming_routines{
    routines<aim_enter, aim_animation_start, lean_end, aim_raise_state_handler, aiming_state_handler,
             player_aim_track_target>};

} // namespace game
