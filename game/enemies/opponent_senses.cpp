/*
 * Keeps up what the opponent knows of the player and judges from it. ai_track_target writes
 * distance and bearings and, in every sixth frame, has ai_line_of_fire_check note in
 * opponent_memory what stands between his hand and the player. ai_attack_permitted makes no search
 * of its own, so its answer is as old as those notes. ai_turn_toward moves the heading by one step
 * but leaves the stored bearings as they were, so they fit again after the next tracking.
 */
#include "game/enemies/opponent_senses.hpp"

#include "game/camera/camera.hpp"
#include "game/math/angles.hpp"
#include "game/math/bearings.hpp"
#include "game/system/pad_input.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/nodes.hpp"
#include "game/world/sight.hpp"
#include "game/world/sweeps.hpp"
#include "game/world/wall_search.hpp"

#include <numbers>
#include <optional>

namespace game {

void ai_view_and_steer(Ptr<Character> at) {
    find_in_view(*at, body_reach(*at->body), *view_of_opponents);
    const Restore sight(sight_may_end_at_wall, 1);
    const Ptr<Vector> eye = cameras[0]->position;
    // The flag is set or cleared in each call, so it tells of the latest look; anything but
    // sight_free counts as no free line.
    if (line_of_sight_test(at->slot, pointer_to(at->joints[Bone::head]), eye) == sight_free)
        at->notices |= Character::has_free_line;
    else at->notices.clear(Character::has_free_line);
}

namespace {

constexpr u16 aims_button = 0x10; // of the player's `input_held`

/// Who holds his weapon in one hand aims along it.
Point origin_of_aim(const Character& opponent) {
    switch (opponent.kind) {
    case CharacterKind::first_opponent:
    case CharacterKind::cloaked_opponent:
    case CharacterKind::humming_opponent:
    case CharacterKind::wandering_opponent:
    case CharacterKind::routed_opponent:
    case CharacterKind::last_opponent:
        return opponent.joints[opponent.opponent_action == OpponentMotion::throws ? Bone::left_hand : Bone::right_hand];
    default: return *opponent.position;
    }
}

// Zero points along z and the angle grows toward x: a target at the same z and a greater x gives a
// quarter turn.
float heading_to(Point from, Point to) { return atan2_f32(to.x - from.x, to.z - from.z); }

/// Nothing when he has no other goal than the player.
std::optional<Point> goal_of(const Character& opponent) {
    const OpponentMemory& memory = *opponent_memory;
    // The way round an obstacle comes first. While it lasts, home holds its far point, and the
    // route or place is taken up again afterwards.
    if (memory.goes_round != 0) return Point(*opponent.home);
    if (opponent.opponent_flags & (is_on_route | goes_to_place | goes_home))
        return Point{memory.goal_x, 0, memory.goal_z};
    return {};
}

} // namespace

void ai_track_target(Ptr<Character> at) {
    const Character &opponent = *at, &player = *player_records[0];
    const OpponentMemory& memory = *opponent_memory;
    const OpponentMind& mind = *opponent_mind;
    const Point place = *opponent.position, target = *player.position;
    opponent.player_distance = plan_distance(place, target);
    opponent.player_bearing = heading_to(origin_of_aim(opponent), target);
    // The character's own player_bearing is a heading on the map. This one is measured from where
    // he faces, so zero is straight ahead, as the arcs and ai_turn_toward expect.
    mind.player_bearing = wrapped_angle(opponent.player_bearing - opponent.heading);

    const bool approaches = opponent.state == OpponentState::approaches, is_aimed_at = input_held[0] & aims_button;
    if (const std::optional<Point> goal = goal_of(opponent)) {
        mind.goal_bearing = wrapped_angle(heading_to(place, *goal) - opponent.heading);
        if (opponent.opponent_flags & (goes_to_place | goes_home) && approaches && is_aimed_at)
            mind.goal_bearing += memory.sway.value();
    } else {
        mind.goal_bearing = mind.player_bearing.value();
        if (approaches && opponent.kind == CharacterKind::humming_opponent) mind.goal_bearing += memory.sway.value();
        if (approaches && opponent.kind == CharacterKind::cloaked_opponent && is_aimed_at)
            mind.goal_bearing += memory.sway / 2;
    }
    constexpr u32 frames_between_looks = 6;
    // Between looks the last result stands, so line_of_fire can be five frames old when
    // ai_attack_permitted reads it.
    if (memory.frames % frames_between_looks == 0)
        ai_line_of_fire_check(at, pointer_to(opponent.joints[Bone::right_hand]), player.hip);
}

void ai_line_of_fire_check(Ptr<Character> opponent, Ptr<Vector> from, Ptr<Vector> to) {
    const OpponentMemory& memory = *opponent_memory;
    const float way = plan_distance(*from, *to), pitch = atan2_f32(to->y - from->y, way);
    const Local<Vector> wall, thing;
    const Local<float> wall_distance, thing_distance;
    const Local<s16> node;
    const Local<Ptr<ObjectSlot>> hit;
    const bool meets_wall = node_find_nearest(from, to, wall, node, wall_distance, pitch, Node::seen);
    const bool meets_thing = sweep_test_objects(opponent->slot, hit, from, to, thing, way, thing_distance, pitch,
                                                swept_things, nearest_hit) != 0;
    if (!meets_wall && !meets_thing) {
        memory.line_of_fire = s16(OpponentMemory::is_free);
        // Counts blocked looks in a row: one free look starts it over.
        memory.blocked_looks = 0;
        return;
    }
    // Both searches run and the nearer hit counts; on a tie the wall does. With a wall at 300 and
    // a thing at 200 the line ends at the thing, 200 away.
    const bool wall_is_nearer = meets_wall && (!meets_thing || *wall_distance <= *thing_distance);
    *memory.obstacle = Point(wall_is_nearer ? *wall : *thing);
    memory.obstacle_distance = wall_is_nearer ? float(*wall_distance) : float(*thing_distance);
    memory.line_of_fire = s16(wall_is_nearer ? OpponentMemory::ends_at_wall : OpponentMemory::ends_at_thing);
    ++memory.blocked_looks;
}

s32 ai_attack_permitted(Ptr<Character> opponent) {
    const OpponentMind& mind = *opponent_mind;
    const OpponentMemory& memory = *opponent_memory;
    const auto chance = [&] {
        // The first reason that applies is returned, so the order matters: with a blocked line and
        // the player too near the answer is line_is_blocked, and a caller that watches for
        // is_too_near doesn't see it.
        if (mind.phases.has(OpponentMind::never_attacks) || opponent->opponent_flags & (goes_to_place | goes_home) ||
            memory.goes_round != 0)
            return AttackChance::no;
        if (memory.line_of_fire != OpponentMemory::is_free) return AttackChance::line_is_blocked;
        if (least_shooting_distance * opponent_kinds[mind.kind].distance > opponent->player_distance)
            return AttackChance::is_too_near;
        return firing_arc->has(mind.player_bearing) ? AttackChance::yes : AttackChance::is_aside;
    };
    return s32(chance());
}

void ai_turn_toward(Ptr<Character> opponent, float angle, u32 fast) {
    const OpponentTurns& turns = *opponent_turns;
    const double speed = fast ? 0.06f : 0.02f;
    // A small remaining angle is turned in one go, so he ends on the bearing and doesn't swing
    // about it. If turns.left were 1, the slow speed would turn 0.02 for an angle of 0.5, but 0.01
    // for an angle of 0.01.
    const double turn = angle > turns.far_left              ? 2 * speed * turns.double_left
                        : angle > speed * turns.left        ? speed * turns.left
                        : angle < turns.far_right           ? -2 * speed * turns.double_right
                        : angle < speed * turns.least_right ? -speed * turns.right
                                                            : angle;
    opponent->heading += turn;
    ai_wrap_heading(opponent);
}

void ai_wrap_heading(Ptr<Character> opponent) {
    // Brings the heading into the range from 0 to a whole turn: -0.5 becomes about 5.78.
    const float heading = wrapped_angle(opponent->heading);
    opponent->heading = heading < 0 ? float(heading + 2 * std::numbers::pi) : heading;
}

extern const std::span<const RoutineEntry> opponent_sense_routines{
    routines<ai_view_and_steer, ai_track_target, ai_line_of_fire_check, ai_attack_permitted, ai_turn_toward,
             ai_wrap_heading>};

} // namespace game
