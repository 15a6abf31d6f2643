/*
 * Carries a thrown bomb from the throw to its blast. The spawn picks the first flight state and
 * the throw from the kind of thrower. Each update then moves the bomb one frame, and explodes and
 * frees it if the move met a body or if time, bounces, damage or nearness to the first player end
 * the flight. The move bends the motion according to the state, casts a ray along the planned step
 * and bounces the bomb off what it meets. The thrower's record is read until the end, so its slot
 * must outlast the bomb.
 */
#include "game/weapons/bombs.hpp"

#include "game/effects/flames.hpp"
#include "game/effects/glows.hpp"
#include "game/game_state.hpp"
#include "game/math/bearings.hpp"
#include "game/math/trigonometry.hpp"
#include "game/objects/model_drawing.hpp"
#include "game/stage/progress.hpp"
#include "game/weapons/blasts.hpp"
#include "game/weapons/ray.hpp"
#include "game/world/area_boxes.hpp"
#include "game/world/areas.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/sweeps.hpp"

#include <cmath>
#include <numbers>

namespace game {
namespace {

constexpr u8 highest_difficulty = 2;
constexpr s16 most_bounces = 3, longest_flight = 90;

/// How it is thrown.
struct Throw {
    Bearing bearing;
    float speed;
};
// The speed returned is a factor for the speed given to the spawn. Throwers other than the bombing
// opponent use a fixed pitch, an eighth or a tenth of a turn (45 or 36 degrees), and a factor of
// 1.
Throw throw_of(const Character& thrower, float pitch) {
    constexpr float turn = 2 * std::numbers::pi_v<float>;
    if (thrower.kind != CharacterKind::bombing_opponent)
        return {{thrower.kind == CharacterKind::first_opponent ? turn / 8 : turn / 10, thrower.heading}, 1};
    const BombConstants& constants = *bomb_constants;
    const float distance = thrower.player_distance;
    // Beyond far_target the factor is 20; nearer, it shrinks in proportion to the distance, so the
    // bomb doesn't overshoot as far.
    const double speed = constants.far_target < distance ? 20 : std::abs(distance) * constants.speed_share;
    return {{pitch, float(thrower.heading - constants.turn / (constants.turn_base + constants.turn_by_speed * speed))},
            float(speed)};
}

// A risen bomb passes through rises, turns_to_player and falls, one branch a frame: the frame that
// ends the rise only changes the state, and the next one aims. A bomb that starts in falls never
// aims.
void choose_motion(const Missile& bomb) {
    const BombConstants& constants = *bomb_constants;
    const Area& area = stage_areas[u32(bomb.area)];
    if (bomb.state == Bomb::rises) {
        bomb.motion->y -= constants.gravity_rising;
        if (bomb.motion->y <= 0) bomb.state = Bomb::turns_to_player;
        // Near the ceiling the upward motion is divided again in each frame, so the bomb slows
        // down before it gets there. An area of -1 has no ceiling to consult.
        if (bomb.area != -1 && area.ceiling - constants.ceiling_margin < bomb.position->y && bomb.motion->y > 0)
            bomb.motion->y /= constants.ceiling_brake;
    } else if (bomb.state == Bomb::turns_to_player) {
        const Point player = *player_records[0]->position;
        const Bearing bearing =
            bearing_between(*bomb.position, {player.x, float(player.y + constants.aimed_height), player.z});
        // Only the pitch is aimed at the player. The heading stays that of the flight, so he can
        // step aside, and the speed is the one given at the spawn, without the throw's factor.
        missile_fly(bomb, {bearing.pitch, bomb.heading}, bomb.speed);
        bomb.state = Bomb::falls;
    } else {
        bomb.motion->y -= constants.gravity;
    }
}

/// Turns the motion back from a wall that faces this way.
void bounce_off(const Missile& bomb, float facing) {
    const float normal_x = sin_f32(facing), normal_z = cos_f32(facing);
    // Mirrors the motion: v - 2(v.n)n. With facing 0 the normal is (0, 1); a motion of x 3, z -8
    // gives -16 here and becomes x 3, z 8, before both are cut to the share that is left. It is
    // worked out first because the next line but one already changes x. The vertical motion isn't
    // touched.
    const float into = 2 * (bomb.motion->x * normal_x + bomb.motion->z * normal_z);
    const double left = bomb_constants->bounce_on_wall;
    bomb.motion->x = float((bomb.motion->x - into * normal_x) * left);
    bomb.motion->z = float((bomb.motion->z - into * normal_z) * left);
}

// Walls and the sides of boxes put the bomb back where it was, so it never enters them. A top face
// throws it up and a bottom face sends it down from one bomb's height below the face.
void bounce_off_surface(const Missile& bomb, const Ray& ray, Point& next) {
    if (ray.met == Ray::wall) {
        // A quarter turn from the wall's heading gives its normal. Which of the two sides it
        // points to doesn't matter, as the mirrored motion is the same.
        bounce_off(bomb, float(wall_heading(ray.index) + std::numbers::pi / 2));
        next = *bomb.position;
    } else if (ray.face == top_face) {
        const float speed = std::abs(bomb.motion->y);
        next.y = ray.place.y + speed;
        bomb.motion->y = float(speed * bomb_constants->bounce_on_box);
    } else if (ray.face == bottom_face) {
        next.y = ray.place.y - bomb.size->y;
        bomb.motion->y = -std::abs(bomb.motion->y);
    } else {
        const Local<Vector> angles;
        face_bit_to_angles(angles, ray.face);
        constexpr double degree = std::numbers::pi / 180;
        // The face's angle is in radians but the box's turn is in degrees: 90 becomes half of pi.
        bounce_off(bomb, float(angles->y + area_boxes[u32(ray.index)].turn * degree));
        next = *bomb.position;
    }
}

/// The floor and the ceiling of its area.
bool bounce_off_level(const Missile& bomb, Point& next) {
    if (bomb.area == -1) return false;
    const Area& area = stage_areas[u32(bomb.area)];
    const float speed = std::abs(bomb.motion->y);
    if (next.y < area.floor) {
        // The bomb is lifted by its whole speed, and only the motion it keeps is reduced: falling
        // at 12 onto a floor at 0, it is placed at 12.
        next.y = area.floor + speed;
        bomb.motion->y = float(speed * bomb_constants->bounce_on_floor);
    } else if (next.y > area.ceiling && area.flags.has(Area::closed)) {
        // Only closed areas have a solid ceiling. The vertical motion is dropped, not reversed,
        // and gravity takes over from 0.
        next.y = area.ceiling - speed;
        bomb.motion->y = 0;
    } else return false;
    return true;
}

bool goes_off(const Bomb& bomb, const Character& thrower, float player_distance) {
    const Missile& missile = *bomb.missile;
    const bool near_only =
        thrower.kind == CharacterKind::bombing_opponent && stage_progress->difficulty != highest_difficulty;
    // Below the highest difficulty the bombing opponent's bombs must come within 20 of the player;
    // otherwise 150 is enough.
    const double range = near_only ? 20 : 150;
    // The frame count must stay the first operand, or another reason could skip its increment.
    // Counted from 0, the values up to 90 let the bomb fly on, so the 92nd check ends it.
    return missile.frames++ > longest_flight || bomb.bounces >= most_bounces || missile.hit_points <= 0 ||
           range > player_distance;
}

} // namespace

bool spawn_thrown_bomb(Ptr<ObjectSlot> thrower, float x, float y, float z, float pitch, float speed) {
    const Ptr<ObjectSlot> slot = missile_alloc(thrower, Missile::bomb, target_role, 2, Tracked::yes);
    if (!slot) return false;
    const Ptr<Missile> bomb = slot->record.as<Missile>();
    const Character& character = *thrower->record.as<Character>();
    slot->update = callback<thrown_bomb_update>;
    slot->draw = callback<thrown_bomb_draw>;

    bomb->model = bomb_model;
    bomb->zone = character.zone;
    bomb->area = character.area;
    bomb->presence = Body::untouchable;
    bomb->hit_points = 1;
    // The bombing opponent's throw is already measured to the player's distance, so its bomb skips
    // the rise and the later aiming.
    bomb->state = character.kind == CharacterKind::bombing_opponent ? Bomb::falls : Bomb::rises;
    bomb->speed = speed;
    *bomb->position = {x, y, z};
    const Throw thrown = throw_of(character, pitch);
    missile_fly(*bomb, thrown.bearing, thrown.speed * speed);
    missile_shape(bomb, {10, 40, 10});
    return true;
}

void thrown_bomb_update(Ptr<ObjectSlot> slot) {
    const Ptr<Bomb> bomb = slot->record.as<Bomb>();
    const Missile& missile = *bomb->missile;
    const Character& thrower = *slot->owner->record.as<Character>();
    // A bomb whose thrower is dead vanishes without a blast.
    if (thrower.health <= 0) {
        object_free(slot);
        return;
    }
    // Once it is near, it still comes a frame closer: small blasts don't reach as far as it notices him.
    const float player_distance = plan_distance(*missile.position, *player_records[0]->position);
    // The move comes first: it counts the bounces that goes_off then looks at, so a third bounce
    // ends the flight in the same frame.
    if (thrown_bomb_move(slot) || goes_off(*bomb, thrower, player_distance)) {
        thrown_bomb_explode(slot);
        object_free(slot);
        return;
    }
    flight_spark_spawn(missile.position->x, missile.position->y, missile.position->z);
    const float x = missile.motion->x, z = missile.motion->z;
    // Not just for the model: choose_motion reads this heading when it turns the bomb to the
    // player, so it has to follow each bounce.
    missile.heading = atan2_f32(x, z);
    missile.pitch = atan2_f32(sqrt_f32(x * x + z * z), missile.motion->y);
    object_matrix_build(bomb.as<ModelRecord>());
    slot->drawable = 1;
}

void thrown_bomb_draw(Ptr<ObjectSlot> slot) { missile_draw(slot); }

void thrown_bomb_explode(Ptr<ObjectSlot> slot) {
    const Missile& bomb = *slot->record.as<Missile>();
    const Character& thrower = *slot->owner->record.as<Character>();
    constexpr u8 bombs_alone = 7;
    // Raised in the record itself, before fire, sound and blast, so all three share the same
    // height.
    bomb.position->y += bomb_constants->blast_height;
    const Vector& place = *bomb.position;
    spawn_fire_burst(bomb.position, null);
    play_explosion(place);
    const bool small =
        thrower.kind == CharacterKind::bombing_opponent ||
        (thrower.kind == CharacterKind::first_opponent && stage_progress->difficulty != highest_difficulty);
    (small ? spawn_small_blast : spawn_large_blast)(place.x, place.y, place.z, bomb.area, Character::opponent,
                                                    blast_owner(thrower, bombs_alone));
}

bool thrown_bomb_move(Ptr<ObjectSlot> slot) {
    const Bomb& bomb = *slot->record.as<Bomb>();
    const Missile& missile = *bomb.missile;
    choose_motion(missile);
    Point next = moved(*missile.position, *missile.motion);
    Ray ray(*missile.position, next);
    ray.meet_walls();
    ray.meet_boxes();
    ray.meet_bodies(slot, swept_players | swept_foes | swept_things);
    ray.meet_slopes();
    // The position hasn't been changed yet, so the bomb explodes where this frame began, just
    // short of the body.
    if (ray.met == Ray::body) return true;

    const bool meets_surface = ray.met != Ray::nothing;
    if (meets_surface) bounce_off_surface(missile, ray, next);
    // bounce_off_level stands on the left so that it runs even when a surface was met; the other
    // way round, a bomb thrown back by a box could be left below the floor. Both together count as
    // one bounce.
    if (bounce_off_level(missile, next) || meets_surface) {
        constexpr u16 bounce_sound = 78, bounce_channel = 5;
        play_at(next, bounce_channel, bounce_sound, 100);
        if (++bomb.bounces >= most_bounces && meets_surface) next = ray.place; // it goes off there
    }
    *missile.position = next;
    return false;
}

extern const std::span<const RoutineEntry> bomb_routines{
    routines<spawn_thrown_bomb, thrown_bomb_update, thrown_bomb_draw, thrown_bomb_explode, thrown_bomb_move>};

} // namespace game
