/*
 * Turns the stick into a heading, sorts the size of the turn into one of ten gaits and requests
 * the animation that begins it. player_stick_heading leaves `old_heading` and the signed `turn` in
 * the character, and player_gait_select reads that turn, so it has to come second. The gait is
 * stored before player_gait_animation looks up the step by it; only straight starts on stairs go
 * another way. What the animation does not turn by itself is left in `turn_step` and
 * `turn_frames`, which timed_turn_step uses up call by call.
 */
#include "game/player/gait.hpp"

#include "game/camera/camera.hpp"
#include "game/characters/motions.hpp"
#include "game/math/bearings.hpp"
#include "game/player/reloading.hpp"
#include "game/system/pad_input.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/character_states.hpp"

namespace game {

// --- turning ---------------------------------------------------------------------------------------------------------

void timed_turn_step(const Character& character) {
    // Once the count is used up the heading rests, so a phase may call this in each of its frames.
    if (character.turn_frames == 0) return;
    character.heading += character.turn_step.value();
    --character.turn_frames;
}

/// The heading to which the stick points on the screen.
static float heading_of_stick(const Character& player) {
    const auto number = u32(player.number);
    matrix_start();
    matrix_rotate_y(cameras[number]->yaw);
    // The push lies flat in the plane, and only the yaw of his camera turns it; the pitch has no
    // part. The current matrix is overwritten on the way.
    const Point way = matrix_point(-float(input_stick_x[number]), 0.0f, float(input_stick_y[number]));
    return atan2_f32(way.x, way.z);
}

void player_stick_heading(Ptr<Character> at) {
    const Character& player = *at;
    // In these phases the heading belongs to the timed turn. Leaving early also keeps
    // `old_heading` and `turn` as an earlier frame set them.
    if (player.phase == MovePhase::turns || player.phase == MovePhase::steps ||
        player.intents.has(Character::turns_first))
        return;

    const HeadingConstants& constants = *heading_constants;
    player.old_heading = player.heading;
    const Stick& stick = stick_of(player);
    // With the stick in its middle the heading stays, and the turn comes out as zero.
    if (stick.x != 0 || stick.y != 0) player.heading = heading_of_stick(player);

    player.turn = player.heading - player.old_heading;
    float goal = player.heading;
    // Takes the shorter way round by shifting one end. In degrees, from 10 to 350 is 340 to the
    // left: the old heading becomes 370 and the turn -20. From 350 to 10 the goal becomes 370
    // instead, and the turn 20.
    if (player.turn > constants.farthest_left) player.old_heading += constants.whole_left.value();
    else if (player.turn < constants.farthest_right) goal = float(goal + constants.whole_right);
    player.goal_heading = goal;
    player.turn = goal - player.old_heading;

    // Only a walk has its turn limited. In other phases the whole turn stays, for
    // player_gait_select to choose by.
    if (player.phase != MovePhase::walks) return;
    const float turn = player.turn;
    const bool turns_about = turn > constants.about_left || turn < constants.about_right;
    // The turn is left whole here, as move_substate_walk compares it with its own bound to see
    // whether the walk must start anew.
    if (turns_about && !player.flags.has(Character::may_not_aim | Character::at_wall) &&
        !player.intents.has(Character::reloads))
        return;
    constexpr float fastest = 0.1400708f;
    // A wider turn is cut to one frame's share, counted from the old heading; `goal_heading` still
    // holds where the stick points.
    if (turn >= 0 && turn > constants.fastest_left) {
        player.heading = float(player.old_heading + constants.fastest_left);
        player.turn = fastest;
    } else if (turn < 0 && turn < constants.fastest_right) {
        player.heading = float(player.old_heading - constants.step_right);
        player.turn = -fastest;
    }
}

void character_heading_add_offset(Ptr<Character> character) {
    const HeadingOffset& offset = *heading_offset;
    const double own = character->flags.has(Character::crouches) ? offset.crouched : offset.standing;
    // The heading is brought back into range by one whole turn at most: in degrees, 350 and an
    // offset of 30 make 380, which becomes 20.
    double heading = float(character->heading + (hip_turn(*character) + own));
    if (heading > offset.whole_turn) heading -= offset.whole_turn;
    else if (heading < offset.least_heading) heading += offset.whole_turn;
    character->heading = float(heading);
}

// --- the first step --------------------------------------------------------------------------------------------------

void request_beside_reload(const Character& player, s16 animation) {
    // The upper half is left alone only if he means to reload and his arms are at it; the intent
    // by itself is not enough.
    if (!(player.intents.has(Character::reloads) && arms_reload(player))) player.requested_upper_animation = animation;
    player.requested_animation = animation;
}

namespace {

// Gaits 0 to 4 turn left and 5 to 9 right, so a remainder of 0 by this number marks the two that
// go straight ahead.
constexpr u8 first_gait_to_the_right = 5;

struct Gait {
    u8 number;
    double own_turn = 0; // of its animation
    double frames = 7;   // that the rest is spread over
};

// The bounds are tried from the smallest turn outwards, and the first that holds decides; a turn
// exactly on a bound belongs to the next gait. A turn of zero counts as left. On the right the
// animation's own turn is negated, so that the caller can subtract it on both sides.
Gait gait_of(double turn, bool rolled) {
    const GaitConstants& c = *gait_constants;
    const auto own = [&](const auto& after_roll, const auto& otherwise) {
        return rolled ? after_roll.value() : otherwise.value();
    };
    if (turn >= 0) {
        if (turn < c.left_bound_0) return {0};
        if (turn < c.left_bound_1) return rolled ? Gait{1, 0, c.rolling_frames_1} : Gait{1, c.left_own_1};
        if (turn < c.left_bound_2) return {2, own(c.left_rolling_2, c.left_own_2)};
        if (turn < c.left_bound_3) return {3, own(c.left_rolling_3, c.left_own_3)};
        return {4, own(c.left_rolling_4, c.left_own_4)};
    }
    if (turn > c.right_bound_0) return {first_gait_to_the_right};
    if (turn > c.right_bound_1) return {6, rolled ? 0 : -c.right_own_1.value()};
    if (turn > c.right_bound_2) return {7, -own(c.right_rolling_2, c.right_own_2)};
    if (turn > c.right_bound_3) return {8, -own(c.right_own_4, c.right_own_3)};
    return {9, -c.right_own_4.value()};
}

/// On stairs he goes on with the steps that they have; slowly, and always so when he goes down.
s16 first_step_on_stairs(const Character& player, bool to_the_left) {
    constexpr u8 down = 2;
    const bool walks_on = stick_of(player).length < gait_constants->quick_push_on_stairs || player.stairs == down;
    if (!walks_on) return motions::runs_on_stairs.by_weapon(player);
    const CharacterMotion& walks = motions::walks_on_stairs;
    // Only a launcher with a turn to the right takes the upright motion for both hands; otherwise
    // the weapon decides.
    const bool has_launcher = weapon_class_of(player) == Weapon::launcher_class;
    return has_launcher && !to_the_left ? walks.both_hands.upright : walks.by_weapon(player);
}

} // namespace

void player_gait_select(Ptr<Character> at) {
    const Character& player = *at;
    const float turn = player.turn;
    player.last_turn = turn;

    const bool to_the_left = turn >= 0;
    player.flags |= Character::other_foot;
    if (to_the_left) player.flags |= Character::to_the_left;
    else player.flags.clear(Character::to_the_left);

    // The flag `may_not_aim` serves here as the sign that he comes out of a roll.
    const Gait gait = gait_of(turn, player.flags.has(Character::may_not_aim));
    player.gait = gait.number;
    player.turn_frames = 7;
    // In degrees, a turn of 90 with an animation that makes 60 of it leaves 30, which is about 4.3
    // in each of seven frames.
    player.turn_step = float((turn - gait.own_turn) / gait.frames);

    const bool goes_ahead = gait.number % first_gait_to_the_right == 0;
    if (goes_ahead) player.flags.clear(Character::other_foot);
    if (goes_ahead && player.flags.has(Character::on_stairs))
        request_beside_reload(player, first_step_on_stairs(player, to_the_left));
    else player_gait_animation(at);
}

void player_gait_animation(Ptr<Character> at) {
    const Character& player = *at;
    const bool reloads = player.intents.has(Character::reloads), at_wall = player.flags.has(Character::at_wall);
    // With no earlier push on record the start is quick, however short the push is now.
    const bool pushed_slowly =
        stick_of(player).length < gait_constants->quick_push && last_pushes[u32(player.number)] != 0;
    forget_pushes(player);

    if (reloads) {
        // Who reloads starts straight ahead. At a wall he keeps his side, so gait 7 becomes 5 and
        // gait 3 becomes 0; elsewhere it becomes 0.
        player.gait = at_wall && player.gait >= first_gait_to_the_right ? first_gait_to_the_right : u8(0);
        player.flags.clear(Character::other_foot);
    }
    const Weapon::Class weapon = weapon_class_of(player);
    const bool has_launcher = weapon == Weapon::launcher_class;
    // The launcher uses the common tables even at a wall, and a reload takes the slow ones.
    const Ptr<Ptr<FirstSteps>> starts = at_wall && !has_launcher   ? starts_at_wall + 0
                                        : pushed_slowly || reloads ? slow_starts + 0
                                                                   : quick_starts + 0;
    const bool stands = !player.flags.has(Character::crouches) && player.kind != CharacterKind::seeking_opponent;
    // Each grip has a pair, crouching first: grip 1 standing is entry 3. There are six entries, so
    // the grip must be 0 to 2. Seeking opponents take the crouching one even when upright.
    request_beside_reload(player, starts[player.gait]->animations[2 * s32(grip_of(weapon)) + stands]);
}

s16 player_stance_id(Ptr<Character> at) {
    const Character& player = *at;
    const bool crouches = player.flags.has(Character::crouches);
    const Weapon::Class weapon = weapon_class_of(player);
    // The tables for the wall have four entries and are indexed by the weapon class itself.
    if (player.flags.has(Character::at_wall)) return crouches ? crouching_at_wall[weapon] : standing_at_wall[weapon];
    return crouches ? crouching->of(player) : standing->of(player);
}

extern const std::span<const RoutineEntry> gait_routines{
    routines<player_stick_heading, player_gait_select, player_gait_animation, player_stance_id,
             character_heading_add_offset>};

} // namespace game
