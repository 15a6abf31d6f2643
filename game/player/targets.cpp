/*
 * Picks whom a player locks on to, in two ways. player_choose_lock_on_target keeps a lock that
 * exists and otherwise looks for the nearest character in reach, while character_acquire_target
 * takes the first one who is close and in front. Both searches measure with sighting_of, pass over
 * the dead and team mates, and put their choice into locked_targets, with the one before in
 * old_targets.
 */
#include "game/player/targets.hpp"

#include "game/camera/camera.hpp"
#include "game/characters/stances.hpp"
#include "game/game_state.hpp"
#include "game/math/bearings.hpp"
#include "game/math/matrix.hpp"
#include "game/versus/match_settings.hpp"
#include "game/world/character_states.hpp"
#include "game/world/sight.hpp"

#include <cmath>

namespace game {

Sighting sighting_of(const Character& character, Point place) {
    matrix_start();
    matrix_move(*character.position);
    matrix_rotate_y(character.heading);
    // In the character's own axes z points ahead, so a place straight ahead has bearing 0 and one
    // directly to his side a quarter turn. The distance includes the difference in height.
    const Point seen = matrix_local_point(place);
    return {atan2_f32(seen.x, seen.z), std::sqrt(seen.x * seen.x + seen.y * seen.y + seen.z * seen.z)};
}

bool are_mates(const Character& a, const Character& b) {
    // A negative number becomes large as u16, -1 for example 65535, and so fails the comparison
    // with count instead of reading before the array.
    const u32 first = u16(a.number), second = u16(b.number);
    return match_is_in_teams() && first < player_teams.count && second < player_teams.count &&
           player_teams[first] == player_teams[second];
}

namespace {

bool is_alive(const Character& character) { return character.role != Character::free && character.health > 0; }

bool may_lock_on(const Character& player, const Character& other) {
    if (pointer_to(player) == pointer_to(other) || !is_alive(other) || are_mates(player, other)) return false;
    // Being noted as seen by this player is enough; only otherwise is a line tested, from his head
    // to the other's hip.
    return other.notices.has(seen_by_player[u32(player.number)]) ||
           line_of_sight_test(player.slot, pointer_to(player.joints[Bone::head]), other.hip) == sight_free;
}

/// How far a weapon locks on to somebody.
double reach(const Character& player, const Character& other) {
    const Weapon::Class weapon = weapon_class_of(player);
    const bool is_short = weapon == Weapon::one_hand || weapon == Weapon::scatter;
    const bool is_opponent = other.role == Character::opponent;
    return (is_short ? 0 : 400) + (is_opponent ? lock_on_constants->reach_of_opponents : lock_on_constants->reach);
}

} // namespace

void player_choose_lock_on_target(Ptr<Character> at) {
    const Character& player = *at;
    const auto number = u32(player.number);
    if (!player_mode_bits.has(one_player) && match_settings->type == catch_the_lights) {
        locked_targets[number] = null;
        return;
    }
    old_targets[number] = locked_targets[number].value();
    if (const Ptr<Character> held = cameras[number]->locked) {
        locked_targets[number] = held;
        return;
    }
    const bool at_wall = player.flags.has(Character::at_wall);
    // A lock that exists stays, however far away the target is by now. The loop below therefore
    // starts without one, and can take a set target as its own best find so far.
    if (locked_targets[number] ||
        (player.state != PlayerState::aims && player.state != PlayerState::leans_out && !at_wall))
        return;

    for (u32 i = 0; i < characters.count; ++i) {
        const Character& other = characters[i];
        if (!may_lock_on(player, other)) continue;
        const Sighting seen = sighting_of(player, *other.position);
        const bool is_ahead = std::abs(seen.bearing) < lock_on_constants->half_angle;
        const bool is_beside = seen.distance < lock_on_constants->all_round && other.position->y == player.position->y;
        if (!at_wall && !is_ahead && !is_beside) continue;
        // The first one found must be within the weapon's reach; after that only a nearer one
        // replaces him. After one at 900, one at 600 wins, but another at 900 doesn't.
        const double range = locked_targets[number] ? target_distances[number].value() : reach(player, other);
        if (!(seen.distance < range)) continue;
        target_distances[number] = seen.distance;
        locked_targets[number] = pointer_to(other);
    }
}

// Searches in the order of the array, not by distance. When nobody fits, the lock stays as it was.
bool character_acquire_target(Ptr<Character> at) {
    const Character& player = *at;
    if (player.health <= 0) return false;
    for (u32 i = 0; i < characters.count; ++i) {
        const Character& other = characters[i];
        if (pointer_to(player) == pointer_to(other) || !is_alive(other) || are_mates(player, other)) continue;
        if (!(std::abs(other.position->y - player.position->y) < strike_reach->height)) continue;
        if (other.state == EnemyState::is_hit || other.state == EnemyState::dies ||
            other.state == EnemyState::falls_over_edge)
            continue;
        const Sighting seen = sighting_of(player, *other.position);
        if (!(std::abs(seen.bearing) <= strike_reach->half_angle) || !(seen.distance < strike_reach->distance))
            continue;

        const auto number = u32(player.number);
        // The first who fits decides: if the line to him isn't free, the lock is dropped and
        // nobody after him is tried.
        if (line_of_sight_test(player.slot, player.position, other.position) != sight_free) {
            locked_targets[number] = null;
            return false;
        }
        old_targets[number] = locked_targets[number].value();
        locked_targets[number] = pointer_to(other);
        return true;
    }
    return false;
}

extern const std::span<const RoutineEntry> target_routines{
    routines<player_choose_lock_on_target, character_acquire_target>};

} // namespace game
