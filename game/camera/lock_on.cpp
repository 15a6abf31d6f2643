/*
 * Scanning and choosing are separate here. A scan tests the one character at `camera.scanned` and
 * sets or clears this view's mark in his `notices`; toggling and cycling then pick only among
 * marked characters, so they can choose nobody whom a scan hasn't marked. The choice is kept in
 * `camera.locked`, with `lost_count` for the times its target wasn't seen. The yaw correction
 * turns the target's place in the view into `lock_turn` and a flag. Fields are written even
 * through a `const Camera&`.
 */
#include "game/camera/lock_on.hpp"

#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/math/angles.hpp"
#include "game/math/bearings.hpp"
#include "game/player/training.hpp"
#include "game/upward_calls.hpp"
#include "game/versus/match_settings.hpp"
#include "game/world/character.hpp"
#include "game/world/sight.hpp"
#include "game/world/weapons.hpp"

#include <algorithm>
#include <cmath>

namespace game {
namespace {

/// Whose distances and bearings count.
u32 measuring_view(const Camera& camera) { return player_mode_bits.has(one_player) ? 0 : u32(camera.view); }

bool takes_part(const Character& character) { return character.role != Character::free && character.health > 0; }

// A player counts at any distance. For others the range depends on their role, and is 400 longer
// unless `weapon`, which is that of the followed character, is one of the two short-ranged guns.
bool is_near(const Character& other, float distance, u8 weapon) {
    if (other.slot->role == player_role) return true;
    const float farther = weapon == Weapon::hand_gun || weapon == Weapon::scatter_gun ? 0.0f : 400.0f;
    if (other.role == Character::enemy) return lock_constants->enemy_range + farther > distance;
    if (other.role == Character::opponent) return lock_constants->opponent_range + farther > distance;
    return false;
}

// Bearing and distance are compared first, so that the line of sight is only traced for those who
// pass. In a team match a team-mate isn't seen even in plain view.
bool sees(const Camera& camera, const Character& him, const Character& other) {
    const s32 view = s32(measuring_view(camera));
    if (!(std::abs(other.view_bearings[view]) < lock_constants->sight->angle()) ||
        !is_near(other, other.view_distances[view], him.weapon))
        return false;
    const Restore sight(sight_may_end_at_wall, 1u);
    if (line_of_sight_test(other.slot, pointer_to(other.joints[Bone::head]), camera.position) != sight_free)
        return false;
    return !match_is_in_teams() || player_teams[u32(him.number)] != player_teams[u32(other.number)];
}

void look_at(const Camera& camera, const Character& him, const Character& other) {
    const u32 mark = sight_marks[u32(camera.view)];
    const bool is_target = camera.locked == pointer_to(other);
    if (sees(camera, him, other)) {
        other.notices |= mark;
        if (is_target) camera.lost_count = 0;
        return;
    }
    // What a wall hides from the eye for a moment may still be there.
    if (camera.flags.has(Camera::kept_by_walls)) return;
    if (is_target) {
        // The count rises only when the scan comes to the target, not in each frame. Seven
        // failures in a row leave lock and mark as they are, the eighth ends both; one success in
        // between starts again from 0. Anyone else loses his mark at the first failure.
        if (++camera.lost_count < 8) return;
        camera.locked = null;
        camera.lost_count = 0;
    }
    other.notices.clear(mark);
}

/// Who falls or goes may still be marked.
bool is_in_sight(const Camera& camera, const Character& other) {
    return takes_part(other) && other.notices.has(sight_marks[u32(camera.view)]);
}

} // namespace

void camera_lock_on_scan(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    const Character& other = characters[camera.scanned];
    if (takes_part(other) && other.slot != slot->owner) look_at(camera, *followed_by(slot), other);

    // When the target falls, the lock passes to a neighbour: first to the left, then to the right,
    // and if neither changed it, it ends. The fallen one has to stay locked until then, since
    // cycling measures from his bearing. His marks go last, for all views at once.
    const Ptr<Character> target = camera.locked;
    if (!target || takes_part(*target)) return;
    camera.lost_count = 0;
    camera_lock_on_cycle(slot, true);
    if (camera.locked == target) camera_lock_on_cycle(slot, false);
    if (camera.locked == target) camera.locked = null;
    target->notices.clear(Character::seen_by_any_view);
}

void camera_lock_on_toggle(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    if (camera.locked) {
        camera.locked = null;
        camera.lost_count = 0;
        return;
    }
    // Also a limit: whoever is 10000 or more away isn't chosen. Of two at the same distance the
    // earlier in the array wins.
    float nearest = 10000;
    for (u32 i = 0; i < characters.count; ++i) {
        const Character& other = characters[i];
        const float distance = other.view_distances[s32(measuring_view(camera))];
        if (!is_in_sight(camera, other) || other.slot == slot->owner || !(distance < nearest)) continue;
        nearest = distance;
        camera.locked = pointer_to(other);
    }
    if (!camera.locked) return;
    event_trigger_in_training(locked_on);
    camera.flags |= Camera::keeps_side;
}

void camera_lock_on_cycle(Ptr<ObjectSlot> slot, bool to_the_left) {
    const Camera& camera = camera_of(slot);
    if (!camera.locked) return;
    const LockConstants& constants = *lock_constants;
    const s32 view = s32(measuring_view(camera));
    const float now = camera.locked->view_bearings[view];
    // Starts as the farthest bearing allowed and closes in on `now`. To the left, with `now` 0.1
    // and a limit of 0.6, bearings of 0.5 and 0.3 bring it to 0.5 and then 0.3; in the other order
    // 0.5 is no longer between. To the right the signs are mirrored.
    float best = float((to_the_left ? constants.farthest_left : constants.farthest_right) *
                       constants.radians_per_degree * player_view_angle.value() * view_width_factor.value());
    Ptr<Character> next;
    for (u32 i = 0; i < characters.count; ++i) {
        const Character& other = characters[i];
        const float bearing = other.view_bearings[view];
        const bool is_between = to_the_left ? bearing > now && bearing < best : bearing < now && bearing > best;
        if (!is_between || !is_in_sight(camera, other)) continue;
        best = bearing;
        next = pointer_to(other);
    }
    if (next && next->slot != slot->owner) camera.locked = next;
}

void camera_lock_on_yaw_correction(Ptr<ObjectSlot> slot) {
    constexpr float fastest = 0.209439f;
    const Camera& camera = camera_of(slot);
    if (!camera.locked) return camera.flags.clear(Camera::turns_to_lock | Camera::holds_lock_elevation);

    const Point eye = *camera.position, target = *camera.locked->position, his = *followed_by(slot)->position;
    // Both bearings are taken from the eye, so this is how far the target stands from the
    // character in the view. The difference has to be wrapped: 3.0 less -3.0 gives 6.0, which is
    // really about -0.28.
    const float aside = wrapped_angle(atan2_f32(target.x - eye.x, target.z - eye.z) - //
                                      atan2_f32(his.x - eye.x, his.z - eye.z));
    const float limit = lock_constants->place->angle();
    if (!(std::abs(aside) > limit)) return camera.flags.clear(Camera::turns_to_lock);
    // Only what exceeds the limit is turned, at most about 12 degrees. With a limit of 0.3, 0.4
    // aside gives 0.1, -0.4 gives -0.1, and 0.6 is cut from 0.3 to 0.209439.
    camera.lock_turn = std::clamp(aside > 0 ? aside - limit : aside + limit, -fastest, fastest);
    camera.flags |= Camera::turns_to_lock;
}

extern const std::span<const RoutineEntry> lock_on_routines{
    routines<camera_lock_on_scan, camera_lock_on_toggle, camera_lock_on_cycle, camera_lock_on_yaw_correction>};

} // namespace game
