/*
 * Fires a missile from an opponent's left hand towards the first player and carries it until it
 * meets something, loses its hit points, leaves the world or loses its shooter. The course is set
 * once, at the spawn; the updates after that test the flight, move the shot and place its model. A
 * flight that ends marks the record as done, and the next update frees the slot. Flight and
 * drawing both reach the shooter through the slot's owner, so that character's record has to stay
 * valid as long as the shot.
 */
#include "game/weapons/seeking_shots.hpp"

#include "game/effects/flames.hpp"
#include "game/effects/glows.hpp"
#include "game/game_state.hpp"
#include "game/stage/progress.hpp"
#include "game/weapons/blasts.hpp"
#include "game/weapons/hits.hpp"

namespace game {
namespace {

/// Whether it flies on.
bool fly(Ptr<ObjectSlot> slot, const Missile& shot, const Character& shooter) {
    const SeekingShotConstants& constants = *seeking_shot_constants;
    const Point place = *shot.position;
    // Leaving the world or losing the shooter ends the flight quietly, before the step is made.
    // Height has only an upper limit here.
    if (place.y > constants.world_top || place.x > constants.world_edge || place.z > constants.world_edge ||
        place.x < 0 || place.z < 0 || shooter.health <= 0)
        return false;
    // A hit ends the flight with a burst, and so do hit points that have fallen from their initial
    // 1 to 0.
    if (!projectile_step(slot) && shot.hit_points > 0) return true;

    constexpr u8 seeking_shots_alone = 8;
    spawn_fire_burst(shot.position, null);
    play_explosion(place);
    spawn_small_blast(place.x, place.y, place.z, shot.area, Character::opponent,
                      blast_owner(shooter, seeking_shots_alone));
    return false;
}

} // namespace

bool spawn_character_shot(Ptr<ObjectSlot> shooter) {
    const Ptr<ObjectSlot> slot = missile_alloc(shooter, Missile::seeking_shot, shot_role, 2);
    if (!slot) return false;
    const Ptr<Missile> shot = slot->record.as<Missile>();
    const Character& character = *shooter->record.as<Character>();
    slot->enable_bits |= mode_event;
    slot->update = callback<character_shot_update>;
    slot->draw = callback<character_shot_draw>;

    shot->model = seeking_shot_model;
    shot->number = character.number;
    shot->area = character.area;
    shot->presence = Body::untouchable;
    shot->hit_points = 1;
    copy(shot->position, character.bones[Bone::left_hand].translation);
    missile_shape(shot, {10, 10, 10});
    *shot->size = {20, 0, 20};

    const SeekingShotConstants& constants = *seeking_shot_constants;
    shot->speed = float(constants.speed + constants.added_speed * stage_progress->difficulty);
    const Character& player = *player_records[0];
    // The hip gives the height, while x and z come from the player's position.
    missile_fly(*shot, bearing_between(*shot->position, {player.position->x, player.hip->y, player.position->z}),
                shot->speed);
    missile_place_model(shot);
    slot->drawable = 1;
    return true;
}

void character_shot_update(Ptr<ObjectSlot> slot) {
    const Ptr<Missile> shot = slot->record.as<Missile>();
    copy(shot->home, shot->position);
    if (shot->state == Missile::done) {
        object_free(slot);
        return;
    }
    // A shot that ends here still moves and leaves a spark in this update.
    if (shot->state == Missile::flying && !fly(slot, *shot, *slot->owner->record.as<Character>())) {
        shot->state = Missile::done;
        shot->hit_points = 0;
    }
    missile_move(*shot);
    flight_spark_spawn(shot->position->x, shot->position->y, shot->position->z);
    missile_place_model(shot);
}

void character_shot_draw(Ptr<ObjectSlot> slot) {
    const Character& shooter = *slot->owner->record.as<Character>();
    // The list runs in order, so the shooter's segments must be set before the model is drawn.
    append(main_gfx_pointer, {gfx::segment(7, shooter.segment_7), gfx::segment(9, shooter.segment_9),
                              gfx::segment(8, shooter.segment_8)});
    missile_draw(slot);
}

extern const std::span<const RoutineEntry> seeking_shot_routines{
    routines<spawn_character_shot, character_shot_update, character_shot_draw>};

} // namespace game
