/*
 * Puts up guns on a stand and runs each as a small state machine, held in the prop's state and
 * timed by its frame count. A watching gun starts to fire when it is told to and sees the player,
 * and goes back to watching when one of the two no longer holds after a shot. Looking also aims,
 * and the swivel of the next frame follows that angle. Each update ends by fitting bounds, matrix
 * and footprint to the heading it has reached.
 */
#include "game/props/turrets.hpp"

#include "game/graphics/frame.hpp"
#include "game/math/angles.hpp"
#include "game/math/bearings.hpp"
#include "game/objects/model_drawing.hpp"
#include "game/props/messages.hpp"
#include "game/weapons/shots.hpp"
#include "game/world/body_boxes.hpp"
#include "game/world/character.hpp"
#include "game/world/wall_search.hpp"

#include <cmath>

namespace game {

static void place(const Turret& turret) {
    object_matrix_build(pointer_to(turret).as<ModelRecord>());
    footprint_place(*turret.prop->body);
}

bool spawn_gun_turret(Ptr<PropPlacement> placement, s32 memory, s32 number) {
    const Ptr<ObjectSlot> slot = object_alloc(19, 4, 2);
    if (!slot) return false;
    const Ptr<Turret> turret = slot->record.as<Turret>();
    const Prop& prop = *turret->prop;
    // Has to come before all other writes to the record, as it would wipe out the role and the
    // placement.
    fill_memory(turret.address, 0, sizeof(Turret));
    slot->role = target_role;
    slot->owner = null;
    slot->update = callback<gun_turret_update>;
    slot->draw = callback<gun_turret_draw>;
    prop.role = prop_thing;
    prop_record_init(slot, placement, memory, number);
    prop.presence = Body::normal;
    prop.model = turret_model;
    // Stays fixed from here on: aim and field of view are measured from it, not from where the gun
    // points now.
    prop.first_heading = prop.heading.value();
    prop.hit_points = 1;
    footprint_shape(*prop.body);
    place(*turret);
    group_records_link_object(slot, s16(number));
    slot->drawable = 1;
    return true;
}

void gun_turret_update(Ptr<ObjectSlot> slot) {
    constexpr s16 look_period = 3, shot_period = 5, cover_period = 3;
    constexpr s16 cover_shot = 4;
    const Turret& turret = *slot->record.as<Turret>();
    const Prop& prop = *turret.prop;
    const bool is_told = next_prop_message(prop.key) == PropMessage::activate;
    // Starting again at 0 makes the periods count from the change: a gun that begins to fire
    // shoots in its fifth frame after that.
    const auto change = [&](TurretState state) {
        prop.state = state;
        prop.frames = 0;
    };
    // Filled up again in each frame, so damage doesn't add up over several.
    prop.hit_points = 1;
    ++prop.frames;
    switch (prop.state) {
    case turret_watches:
        if (prop.frames % look_period == 0 && is_told && gun_turret_sees_player(slot)) change(turret_fires);
        break;
    case turret_fires:
        gun_turret_swivel(slot);
        // Whether to go on is asked only after a shot. In other frames, and when the player has no
        // health left, the gun just keeps aiming.
        if (prop.frames % shot_period == 0 && player_records[0]->health > 0) {
            spawn_projectile(slot, 0, 0, 0, 150, 0, silent_shot);
            if (!gun_turret_sees_player(slot) || !is_told) change(turret_watches);
        } else {
            gun_turret_aim(slot);
        }
        break;
    case turret_covers:
        if (event_camera_on) prop.state = turret_watches;
        if (prop.frames % cover_period == 0) spawn_projectile(slot, 0, 0, 0, 200, 0, cover_shot);
        break;
    }
    object_bounds_update(slot);
    place(turret);
}

// Cheap tests come first and the search for walls last. Within reach it also sets the aim, even
// when the answer is no.
bool gun_turret_sees_player(Ptr<ObjectSlot> slot) {
    const Turret& turret = *slot->record.as<Turret>();
    const Character& player = *player_records[0];
    const TurretConstants& c = *turret_constants;
    if (plan_distance(*turret.position, *player.position) > c.reach ||
        std::abs(player.position->y - turret.position->y) > c.height)
        return false;
    gun_turret_aim(slot);
    if (std::abs(turret.aim) > c.half_angle) return false;
    const Local<Vector> crossing;
    const Local<s16> wall;
    const Local<float> distance;
    return !node_find_nearest(turret.position, player.position, crossing, wall, distance, 0, Node::seen);
}

// The angle counts from the z axis towards x: a player straight along x is at a quarter turn.
// Wrapping keeps the difference from jumping by a full turn.
void gun_turret_aim(Ptr<ObjectSlot> slot) {
    const Turret& turret = *slot->record.as<Turret>();
    const Vector& player = *player_records[0]->position;
    const float heading = atan2_f32(player.x - turret.position->x, player.z - turret.position->z);
    turret.aim = wrapped_angle(float(heading + turret_constants->barrel_turn - turret.prop->first_heading));
}

void gun_turret_swivel(Ptr<ObjectSlot> slot) {
    constexpr float farthest = std::numbers::pi_v<float> / 4;
    const Turret& turret = *slot->record.as<Turret>();
    const TurretConstants& c = *turret_constants;
    if (turret.aim > c.farthest_left) turret.aim = farthest;
    else if (turret.aim < c.farthest_right) turret.aim = -farthest;
    // Covers a share of what is left in each frame, so it slows down towards the target; the last
    // small rest is made at once, or it would never quite arrive.
    const float target = turret.prop->first_heading + turret.aim, turn = target - turret.heading;
    turret.heading = std::abs(turn) > c.small_turn ? float(turret.heading + c.turn_share * turn) : target;
}

void gun_turret_draw(Ptr<ObjectSlot> slot) { object_draw_model(slot->record.as<ModelRecord>()); }

extern const std::span<const RoutineEntry> turret_routines{
    routines<spawn_gun_turret, gun_turret_update, gun_turret_sees_player, gun_turret_aim, gun_turret_swivel,
             gun_turret_draw>};

} // namespace game
