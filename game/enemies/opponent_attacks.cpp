/*
 * Aims the featured opponent while he attacks, fires and throws for him, and utters his cries.
 * ai_attack_sub_action hands him to one step by his current action: raising, firing, lowering,
 * throwing or firing twice. These steps share aim_pitch and aim_yaw, and many of them change the
 * angles little by little, so one goes on from where another left off. They read the side of the
 * attack and the phase of the flame from opponent_memory, and several shots wait for an exact
 * frame of the upper body's animation.
 */
#include "game/enemies/opponent_attacks.hpp"

#include "game/enemies/opponent_senses.hpp"
#include "game/math/bearings.hpp"
#include "game/math/matrix.hpp"
#include "game/math/trigonometry.hpp"
#include "game/sound/requests.hpp"
#include "game/stage/progress.hpp"
#include "game/weapons/bombs.hpp"
#include "game/weapons/rockets.hpp"
#include "game/weapons/seeking_shots.hpp"
#include "game/weapons/shots.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/place_sounds.hpp"
#include "game/world/sight.hpp"
#include "game/world/weapons.hpp"

#include <algorithm>
#include <numbers>

namespace game {
namespace {

/// Which sound is heard depends on the place that it comes from.
Point muzzle_of(const Character& shooter) {
    // A weapon number beyond the table takes the last entry. The hand's matrix has to be in
    // current_matrix before matrix_point, which is given none; what was there before is lost.
    const Muzzle& muzzle = muzzles[std::min<u32>(shooter.weapon, muzzles.count - 1)];
    copy(current_matrix, shooter.bones[Bone::right_hand]);
    return matrix_point(float(muzzle.x), float(muzzle.y), 0.0f);
}

void fire(const Character& shooter, Point muzzle, float speed, s16 mode = single_shot) {
    spawn_projectile(shooter.slot, muzzle.x, muzzle.y, muzzle.z, speed, 5, mode);
}

} // namespace

void ai_fire_weapon(Ptr<Character> at) {
    const Character& shooter = *at;
    const Point muzzle = muzzle_of(shooter);
    switch (shooter.weapon) {
    case Weapon::hand_gun:
    case Weapon::enemy_hand_gun: fire(shooter, muzzle, 100); break;
    case Weapon::scatter_gun:
        fire(shooter, muzzle, 50);
        fire(shooter, muzzle, 70, first_pellet + 1);
        fire(shooter, muzzle, 60, last_pellet);
        break;
    case Weapon::flame_thrower: break;
    case Weapon::rocket: rocket_launch(shooter.slot, muzzle.x, muzzle.y, muzzle.z, 5, shooter.number); break;
    case Weapon::fast_gun: fire(shooter, muzzle, 150); break;
    case Weapon::slow_gun: fire(shooter, muzzle, 80); break;
    default: fire(shooter, muzzle, 60);
    }
    // These shots come on top of whatever the switch did, from the point already worked out; the
    // mode marks them as the left hand's.
    if (shooter.kind == CharacterKind::two_handed_opponent) fire(shooter, muzzle, 60, from_left_hand);
    if (shooter.kind == CharacterKind::routed_opponent) fire(shooter, muzzle, 100, from_left_hand);
}

// Both shots leave from one point, and their different speeds draw them apart.
void ai_fire_double(Ptr<Character> at) {
    const Point muzzle = muzzle_of(*at);
    fire(*at, muzzle, 120);
    fire(*at, muzzle, 100);
}

// The bombing opponent throws at a fixed pitch of 18 degrees and varies only the speed. The others
// take a speed proportional to the distance and a pitch from the difference in height.
void ai_throw_lob(Ptr<Character> at) {
    const Character& opponent = *at;
    const ThrowConstants& constants = *throw_constants;
    const Point hand = *opponent.bones[Bone::left_hand].translation;
    const double distance = opponent.player_distance;
    float pitch = 0.31415927f;
    double speed;
    if (opponent.kind == CharacterKind::bombing_opponent) {
        const double way = distance > constants.farthest ? 1500 : distance;
        // With positive constants the speed grows ever more slowly with the distance: the part
        // added to `least` nears `growth` without reaching it. Beyond `farthest` the distance
        // counts as 1500.
        speed = constants.least + way / (constants.divisor + float(way / constants.growth));
    } else {
        const bool is_first = opponent.kind == CharacterKind::first_opponent;
        const float higher = player_records[0]->position->y - opponent.position->y;
        speed = distance / (is_first ? constants.first_divisor : constants.other_divisor);
        // Only the size of the difference counts: 300 up or down at a distance of 300 gives 45
        // degrees either way, before the factor.
        pitch = float(std::abs(atan2_f32(higher, opponent.player_distance)) *
                      (is_first ? constants.first_pitch : constants.other_pitch));
    }
    spawn_thrown_bomb(opponent.slot, hand.x, hand.y, hand.z, pitch, float(speed));
}

// --- voices ----------------------------------------------------------------------------------------------------------

static void speak(const Character& opponent, u16 sound) {
    constexpr u16 channel = 3;
    const Point place = *opponent.position;
    if (sound) sound_play(channel, sound, 127, position_to_sound_pan(place.x, place.z), sound_get_acoustics_reverb());
}

/// By kind, from the first opponent on; 0 is none.
static u16 voice_of(const Character& opponent, const std::array<u16, 11>& voices, u16 otherwise) {
    // Unsigned, so a kind before first_opponent wraps to a huge number and gets `otherwise`
    // instead of reading outside the list.
    const u32 kind = u32(opponent.kind - CharacterKind::first_opponent);
    return kind < voices.size() ? voices[kind] : otherwise;
}
void ai_attack_cry(Ptr<Character> opponent) {
    speak(*opponent, voice_of(*opponent, {0, 0, 162, 163, 139, 161, 164, 0, 160, 0, 0}, 0));
}
void ai_fall_cry(Ptr<Character> opponent) {
    speak(*opponent, voice_of(*opponent, {155, 155, 170, 169, 140, 168, 171, 155, 165, 167, 166}, 155));
}

// --- aiming while he attacks -----------------------------------------------------------------------------------------

namespace {

const OpponentMemory& memory() { return *opponent_memory; }
const OpponentAimConstants& constants() { return *opponent_aim_constants; }
// An exact comparison: what is tied to a frame happens only if upper_frame takes that very value,
// so another pace of the animation can silence a shot.
bool is_frame(const Character& opponent, double frame) { return opponent.upper_frame == frame; }

/// Follows a height by a share of what is missing.
void follow_height(const Character& opponent, double target, double from, double share) {
    // A target with the greater y gives a negative pitch.
    const float pitch = -atan2_f32(float(target - from), opponent.player_distance);
    // With a share of 0.25, say, a pitch of 0 that should be 0.4 becomes 0.1, then 0.175: he nears
    // the aim without a jump.
    opponent.aim_pitch += share * (pitch - opponent.aim_pitch);
}
void turn_to_player(const Character& opponent) {
    ai_turn_toward(pointer_to(opponent), opponent_mind->player_bearing, 1);
}
void follow(const Character& opponent, double target, double from) {
    follow_height(opponent, target, from, constants().pitch_share);
    turn_to_player(opponent);
}

/// Sweeps to the side to which he attacks.
void sweep(const Character& opponent, const auto& steps) {
    // Each side has a step of its own, and an attack_turn of 0 sweeps nowhere.
    if (memory().attack_turn > 0) opponent.aim_yaw += steps[0].value();
    else if (memory().attack_turn < 0) opponent.aim_yaw -= steps[1].value();
}

// Sight is tested from his head, but the pitch is worked out from his hip. While the line is
// blocked he still follows the player, only by another height.
void follow_in_sight(const Character& opponent, double above_hip) {
    const float hip = the_player().hip->y;
    const Ptr<Vector> head = pointer_to(opponent.joints[Bone::head]);
    const bool is_free = line_of_sight_test(opponent.slot, head, the_player().hip) == sight_free;
    follow(opponent, is_free ? hip + above_hip : hip - constants().below_hip, opponent.hip->y);
}

void swing_flame(const Character& opponent) {
    const auto& phase = memory().flame_phase;
    // Set afresh in each frame, not added to: the cosine swings it about attack_turn, from a full
    // flame_swing aside at phase 0 to the middle at a quarter turn. The phase lives on in
    // opponent_memory between frames.
    opponent.aim_yaw = float(memory().attack_turn + constants().flame_swing * cos_f32(phase));
    if (memory().attack_turn > 0) phase += constants().flame_phase_steps[0].value();
    else phase -= constants().flame_phase_steps[1].value();
}

void fire_barrels(const Character& opponent) {
    turn_to_player(opponent);
    if (!is_frame(opponent, constants().barrels_frame)) return;
    if (memory().attack_turn == 0) {
        // Only a straight attack is spread, and less with distance: a chance of 9 at distance 2
        // gives 9 / 3 = 3 steps, and from distance 9 on the division gives 0.
        const s32 steps = opponent_chance() / std::max(1, to_s32(opponent.player_distance + 1.0f));
        const bool to_the_right = opponent_chance() < 5;
        opponent.aim_yaw += (to_the_right ? -steps : steps) * constants().barrels_spread;
    }
    ai_fire_weapon(pointer_to(opponent));
}

// Only the swept gun and the turning barrels shoot from here; with the other weapons he just moves
// his aim.
void aim_and_fire(const Character& opponent) {
    const Character& player = the_player();
    const double players_head = player.joints[Bone::head].y, players_hip = player.hip->y;
    const double head = opponent.joints[Bone::head].y;
    switch (opponent.weapon) {
    case Weapon::hand_gun: return follow(opponent, players_head, head);
    case Weapon::scatter_gun:
        follow_height(opponent, players_head, head, constants().scatter_gun_share);
        return turn_to_player(opponent);
    case Weapon::enemy_hand_gun: return follow(opponent, players_hip + constants().hand_gun_above_hip, head);
    case Weapon::swept_gun:
        sweep(opponent, constants().sweep);
        if (is_frame(opponent, constants().sweep_frame)) ai_fire_weapon(pointer_to(opponent));
        return;
    case Weapon::flame_thrower: return swing_flame(opponent);
    case Weapon::rocket: {
        // Compared exactly, so attack_turn has to hold the very value of the constant; any other
        // takes the second turn. The turn is added in each frame and so grows as the motion lasts.
        const bool to_his_side = memory().attack_turn == constants().firing_rocket_side;
        opponent.aim_yaw += constants().firing_rocket_turn[to_his_side ? 0 : 1].value();
        return follow_height(opponent, players_hip - constants().rocket_below_hip, opponent.hip->y,
                             constants().rocket_share);
    }
    case Weapon::turning_barrels: return fire_barrels(opponent);
    case Weapon::fast_gun:
    case Weapon::slow_gun: return follow_in_sight(opponent, constants().above_hip);
    }
}

void raise_weapon(const Character& opponent) {
    const double players_hip = the_player().hip->y;
    switch (opponent.weapon) {
    case Weapon::hand_gun: return follow(opponent, the_player().joints[Bone::head].y, opponent.joints[Bone::head].y);
    case Weapon::enemy_hand_gun:
        return follow(opponent, players_hip + constants().raised_hand_gun_above_hip, opponent.joints[Bone::head].y);
    case Weapon::swept_gun:
        sweep(opponent, constants().raised_sweep);
        return follow(opponent, players_hip, opponent.hip->y);
    // Set, not added, so it stays the same however long he raises the weapon; firing and lowering
    // then add their turns to it.
    case Weapon::rocket: opponent.aim_yaw = float(memory().attack_turn + constants().raised_rocket_turn); return;
    case Weapon::turning_barrels: sweep(opponent, constants().raised_barrels_turn); return turn_to_player(opponent);
    case Weapon::fast_gun:
    case Weapon::slow_gun: return follow_in_sight(opponent, constants().raised_above_hip);
    }
}

void lower_weapon(const Character& opponent) {
    switch (opponent.weapon) {
    case Weapon::turning_barrels: sweep(opponent, constants().lowered_barrels_turn); break;
    case Weapon::swept_gun: sweep(opponent, constants().lowered_sweep); break;
    case Weapon::rocket: {
        const bool to_his_side = memory().attack_turn == constants().rocket_side;
        opponent.aim_yaw += constants().lowered_rocket_turn[to_his_side ? 0 : 1].value();
        break;
    }
    }
    // Done for every weapon, also those without a case above. With a loss of 0.25, say, the pitch
    // goes 0.4, 0.3, 0.225 and so sinks back towards level.
    opponent.aim_pitch -= opponent.aim_pitch * constants().pitch_loss;
}

void use_other_hand(const Character& opponent) {
    const Ptr<Character> at = pointer_to(opponent);
    switch (opponent.kind) {
    case CharacterKind::first_opponent:
        if (is_frame(opponent, constants().first_throw_frame)) ai_throw_lob(at);
        break;
    case CharacterKind::cloaked_opponent:
    case CharacterKind::bombing_opponent:
        if (is_frame(opponent, constants().throw_frame)) ai_throw_lob(at);
        break;
    case CharacterKind::humming_opponent:
        // The fraction is cut off, so 8.0 and 8.5 both fire and 9.5 doesn't: he fires again and
        // again through the motion, not at one set frame.
        if (to_s32(opponent.upper_frame.value()) % 2 == 0) ai_fire_weapon(at);
        break;
    case CharacterKind::seeking_opponent: {
        constexpr u8 hard = 2;
        // On `hard` the same motion brings a second shot, at a frame of its own.
        const bool fires_again =
            stage_progress->difficulty == hard && is_frame(opponent, constants().second_seeking_frame);
        if (fires_again || is_frame(opponent, constants().seeking_frame)) spawn_character_shot(opponent.slot);
        break;
    }
    }
    // Comes last, so what was just thrown or fired was spawned before this frame's turn.
    turn_to_player(opponent);
}

// Only the seeking opponent shoots from here. The routed one is held at an almost level pitch, and
// the remaining kinds just follow the player with their aim.
void fire_twice(const Character& opponent) {
    switch (opponent.kind) {
    case CharacterKind::seeking_opponent:
        if (is_frame(opponent, constants().double_shot_frame)) ai_fire_double(pointer_to(opponent));
        break;
    case CharacterKind::routed_opponent:
        opponent.aim_pitch = -0.02f;
        if (is_frame(opponent, constants().machine_frame)) opponent.flags |= Character::blends_from_pose;
        break;
    default: follow_in_sight(opponent, constants().others_above_hip);
    }
}

} // namespace

// An action without a case changes nothing. The answer is frame_goes_on either way, which leaves
// room for reactions and follow-ups in the same frame.
s32 ai_attack_sub_action(Ptr<Character> at) {
    const Character& opponent = *at;
    switch (opponent.opponent_action) {
    case OpponentMotion::fires: aim_and_fire(opponent); break;
    case OpponentMotion::raises_weapon: raise_weapon(opponent); break;
    case OpponentMotion::lowers_weapon: lower_weapon(opponent); break;
    case OpponentMotion::throws: use_other_hand(opponent); break;
    case OpponentMotion::fires_twice:
    case OpponentMotion::fires_twice_too: fire_twice(opponent); break;
    }
    return frame_goes_on;
}

extern const std::span<const RoutineEntry> opponent_attack_routines{
    routines<ai_fire_weapon, ai_fire_double, ai_throw_lob, ai_attack_cry, ai_fall_cry, ai_attack_sub_action>};

} // namespace game
