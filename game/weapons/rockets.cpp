/*
 * Launches rockets, flies them and ends them. The launch picks a start and a target by mode and
 * shooter, and turns them into a bearing and a motion per frame. Each update then steers, tests
 * the way ahead and moves; a hit sets off a blast, while other endings are silent. A finished
 * rocket keeps its slot until the next update frees it. The shooter's record is read on every
 * update, so the owner must be a character.
 */
#include "game/weapons/rockets.hpp"

#include "game/effects/flames.hpp"
#include "game/effects/trail_flames.hpp"
#include "game/game_state.hpp"
#include "game/math/angles.hpp"
#include "game/sound/requests.hpp"
#include "game/weapons/aim_line.hpp"
#include "game/weapons/blasts.hpp"
#include "game/weapons/hand/muzzle_flash.hpp"
#include "game/weapons/hits.hpp"
#include "game/world/body_boxes.hpp"
#include "game/world/place_sounds.hpp"
#include "game/world/weapons.hpp"

#include <algorithm>

namespace game {
namespace {

constexpr float rocket_speed = 30;
constexpr u16 launch_sound = 62;

u16 launch_channel(const ObjectSlot& shooter) { return shooter.role == player_role ? 0 : 1; }

struct Path {
    Point start, target;
};
// The target lies at the height of the muzzle in the hand's frame. Starts taken from the hand lie
// 3 lower in y, so those rockets close in on the barrel's line as they fly.
Path choose_path(const ObjectSlot& slot, const Character& shooter, Point place, s16 aim_line) {
    const RocketConstants& constants = *rocket_constants;
    const Muzzle& muzzle = muzzle_of_weapon(shooter.weapon);
    const double line = muzzle.y - 3;
    const auto ahead = [&](double reach) { return point_at_hand(shooter, muzzle.x + reach, muzzle.y); };

    // In scenes the place passed in is the target, not the start; an x of 0 means that none was
    // given, and the rocket goes straight ahead.
    if (game_mode_bits.has(event_is_updated))
        return {point_at_hand(shooter, muzzle.x, line), place.x == 0 ? ahead(constants.reach_in_scenes) : place};
    if (!player_mode_bits.has(one_player)) {
        // The cast makes a negative index, such as -1, too large for the table, so it falls back
        // to straight ahead like an empty entry.
        const Ptr<AimLine> aim =
            u32(aim_line) < aim_line_records.count ? aim_line_records[u32(aim_line)].value() : null;
        return {place, aim ? Point(*aim->end) : ahead(constants.reach_of_players)};
    }
    if (!is_player(slot)) return {place, ahead(constants.reach_of_enemies)};
    return {point_at_hand(shooter, constants.start_of_players, line), ahead(constants.reach_of_players)};
}

/// Smoke and a flash at either end of the launcher.
void show_launch(Ptr<ObjectSlot> shooter, Point at, Bearing bearing) {
    const Local<Vector> smoke, angles;
    *smoke = moved(at, way_along(bearing, rocket_speed));
    smoke->y -= rocket_constants->smoke_height;
    *angles = {bearing.pitch, bearing.heading, 0};
    spawn_rising_smoke_puff(smoke, angles, 1, -2, 0.7f);
    muzzle_flash_spawn(shooter, at.x, at.y, at.z, angles);
}

/// The first frames of its sound move with it.
void follow_sound(const Missile& rocket, u16 channel) {
    const float x = rocket.position->x, z = rocket.position->z;
    sound_channel_set_pan(channel, position_to_sound_pan(x, z));
    // A closeness of 1 gives 64, the volume the sound was started with; 2 would give 128 and is
    // held at 127.
    sound_channel_set_volume(channel, u16(std::min(to_s32(listener_closeness(x, z) * 64), 127)));
}

void explode(const Missile& rocket, const ObjectSlot& slot, const Character& shooter) {
    // Passed as the blast's owner when there is one player, in place of a character's number.
    constexpr u8 rockets_alone = 6;
    const Vector& place = *rocket.position;
    play_explosion(place);
    const u8 owner = blast_owner(shooter, rockets_alone);
    if (is_player(slot)) spawn_small_blast(place.x, place.y, place.z, rocket.area, 0, owner);
    else spawn_large_blast(place.x, place.y, place.z, rocket.area, Character::opponent, owner);
}

/// Whether it flies on.
bool fly(Ptr<ObjectSlot> slot, const Missile& rocket, const Character& shooter) {
    constexpr s16 steers_from = 10, longest_flight = 120;
    const bool by_enemy = slot->owner->role == enemy_role;
    // When the shooter dies, his rocket ends without a blast.
    if (shooter.health <= 0) return false;
    const s16 age = ++rocket.frames;
    // An enemy's rocket steers at ages 11 to 29, a player's at 11 to 49. This comes before
    // projectile_step, so that the way tested is the one flown.
    if (age > steers_from && age < steers_from + (by_enemy ? 20 : 40)) rocket_steer(slot);

    const RocketConstants& constants = *rocket_constants;
    const Point place = *rocket.position;
    // Leaving the world or flying for more than 120 frames ends the rocket silently. There is no
    // lower limit for y.
    if (age > longest_flight || place.x < 0 || place.x > constants.world_edge || place.z < 0 ||
        place.z > constants.world_edge || place.y > constants.world_top)
        return false;
    if (projectile_step(slot)) {
        explode(rocket, *slot->owner, shooter);
        return false;
    }
    if (age < steers_from) follow_sound(rocket, launch_channel(*slot->owner));
    return true;
}

} // namespace

bool rocket_launch(Ptr<ObjectSlot> shooter, float x, float y, float z, u32, s16 aim_line) {
    const Ptr<ObjectSlot> slot = missile_alloc(shooter, Missile::rocket, target_role, 2);
    if (!slot) return false;
    const Ptr<Missile> rocket = slot->record.as<Missile>();
    const Character& character = *shooter->record.as<Character>();
    slot->update = callback<rocket_update>;
    slot->draw = callback<rocket_draw>;

    rocket->weapon = Weapon::launcher;
    rocket->model = rocket_model;
    rocket->number = rocket->shooter_number = character.number;
    rocket->area = character.area;
    rocket->presence = Body::untouchable;
    rocket->hit_points = 1;
    const Point muzzle{x, y, z};
    const Path path = choose_path(*shooter, character, muzzle, aim_line);
    *rocket->position = path.start;
    // Needs the position set above. The angles are still zero from the cleared record, so the
    // footprint isn't turned, and it is made from 10, 10, 10 before the size changes.
    missile_shape(rocket, {10, 10, 10});
    *rocket->size = {20, 0, 20};
    const Bearing bearing = bearing_between(path.start, path.target);
    rocket->speed = rocket_speed;
    missile_fly(*rocket, bearing, rocket_speed);

    const float backwards = float(bearing.heading + rocket_constants->backwards);
    const Muzzle& shape = muzzle_of_weapon(character.weapon);
    constexpr double launcher_length = 90;
    show_launch(shooter, muzzle, bearing);
    trail_flame_spawn(slot, path.start.x, path.start.y, path.start.z, rocket->angles);
    // The rear blast leaves 90 units behind the muzzle. The opposite of a direction has its pitch
    // negated and its heading turned round: a rocket rising by 0.2 blows back at -0.2.
    show_launch(shooter, point_at_hand(character, shape.x - launcher_length, shape.y), {-bearing.pitch, backwards});
    play_at(path.start, launch_channel(*shooter), launch_sound, 64);
    missile_place_model(rocket);
    slot->drawable = 1;
    return true;
}

void rocket_update(Ptr<ObjectSlot> slot) {
    const Ptr<Missile> rocket = slot->record.as<Missile>();
    const Character& shooter = *slot->owner->record.as<Character>();
    object_bounds_update_moved(slot);
    object_grid_cell_update(slot);
    // Taken before the move, so home holds the place where this frame's flight began.
    copy(rocket->home, rocket->position);
    if (rocket->state == Missile::done) {
        object_free(slot);
        return;
    }
    // On the frame it ends, the rocket still moves and is placed once more; the next update sees
    // the state and frees it.
    if (rocket->state == Missile::flying && !fly(slot, *rocket, shooter)) {
        rocket->state = Missile::done;
        rocket->hit_points = 0;
    }
    missile_move(*rocket);
    missile_place_model(rocket);
}

void rocket_steer(Ptr<ObjectSlot> slot) {
    if (game_mode_bits.has(event_is_updated)) return;
    const RocketConstants& constants = *rocket_constants;
    const Missile& rocket = *slot->record.as<Missile>();
    const Character& shooter = *slot->owner->record.as<Character>();

    Point target;
    // Enemies' rockets follow the first player. A player's follows his locked target, or else the
    // middle of the body he aims at, and without either it keeps its course.
    if (shooter.role != Character::player) {
        if (!player_records[0]) return;
        target = *player_records[0]->hip;
    } else if (const Ptr<Character> locked = locked_targets[u32(shooter.number)]) {
        target = *locked->hip;
    } else if (const Ptr<Body> aimed = aimed_bodies[u32(shooter.number)]) {
        target = *aimed->position;
        target.y += 0.5f * aimed->size->y;
    } else return;

    target.y += constants.target_height;
    const Bearing wanted = bearing_between(*rocket.position, target);
    const float heading = rocket.heading, pitch = rocket.pitch;
    // Wrapping gives the short way round: from heading 3.1 to -3.1 the difference of -6.2 becomes
    // a turn of about 0.08.
    const float turn = wrapped_angle(wanted.heading - heading);
    // A target too far to either side isn't followed at all, not even by a limited turn. Within
    // the limits, each frame takes a share of what is left, so the course bends gradually while
    // the speed stays.
    if (turn > constants.widest_left || turn < constants.widest_right) return;
    const float rise = wrapped_angle(wanted.pitch - pitch);
    missile_fly(rocket, {float(pitch + rise * constants.pitch_share), float(heading + turn * constants.heading_share)},
                rocket.speed);
}

void rocket_draw(Ptr<ObjectSlot> slot) { missile_draw(slot); }

extern const std::span<const RoutineEntry> rocket_routines{
    routines<rocket_launch, rocket_update, rocket_steer, rocket_draw>};

} // namespace game
