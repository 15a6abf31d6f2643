/*
 * Sheds flat puffs of fire from a firing stream and runs them until they are gone. On every third
 * tick of the stream's age up to five are taken from the object pool; from then on each is driven
 * by its own update and draw callbacks. A puff burns through eight images, then fades over five
 * more updates and frees its slot. Its counter serves both states: it counts updates first and
 * holds the density afterwards.
 */
#include "game/weapons/flame_puffs.hpp"

#include "game/camera/camera.hpp"
#include "game/effects/images.hpp"
#include "game/game_state.hpp"
#include "game/math/bearings.hpp"
#include "game/math/random.hpp"
#include "game/weapons/flame_stream.hpp"
#include "game/world/weapons.hpp"

namespace game {

constexpr u32 puffs_at_once = 5;
constexpr s16 frames_between = 3; // of the stream
constexpr s32 last_image = 7, frames_per_image = 3;
constexpr s32 full_density = 250, density_loss = 50;

static float towards_viewer(double turn) { return float((cameras[0] ? float(cameras[0]->yaw) : 0) + turn); }

void flame_stream_emit_puffs(Ptr<ObjectSlot> stream, Ptr<Vector> end) {
    const FlamePuffConstants& constants = *flame_puff_constants;
    const Character& character = *stream->owner->record.as<Character>();
    const double height = muzzle_of_weapon(character.weapon).y;
    const bool due = stream->record.as<FlameStream>()->age % frames_between == 0;
    for (u32 i = 1; i <= puffs_at_once; ++i) {
        // Chance is asked for each of them, or the rest of the game would go on otherwise.
        const s32 start_chance = s32(random_u32()) % 10, speed_chance = s32(random_u32()) % 10;
        // For the fifth puff this is five times the constant. It enters the start, is taken from
        // the speed and becomes the size.
        const double step = constants.step * i;
        const double start = constants.start_scale * (step + constants.start_chance * start_chance);
        const double speed =
            constants.speed_scale * (constants.first_speed - step + constants.speed_chance * speed_chance);
        // A puff that would start at or beyond the stream's tip is left out, so a short stream
        // sheds fewer.
        if (!due || !(stream_length > start)) continue;
        const Local<Vector> place, motion;
        // Both points lie on the hand's line, speed apart, so their difference is how far the puff
        // moves in one update before braking.
        const Point from = point_at_hand(character, start, height),
                    to = point_at_hand(character, start + speed, height);
        *place = from;
        *motion = {to.x - from.x, to.y - from.y, to.z - from.z};
        spawn_flame_puff(stream, place, motion, end, float(step));
    }
}

// False when the pool gives no slot. The vectors are copied because the caller's are locals that
// end with its loop pass.
bool spawn_flame_puff(Ptr<ObjectSlot> stream, Ptr<Vector> place, Ptr<Vector> motion, Ptr<Vector> stop, float size) {
    const Ptr<ObjectSlot> slot = object_alloc(15, 4, 32);
    if (!slot) return false;
    const FlamePuff& puff = *slot->record.as<FlamePuff>();
    const SmallEffectRecord& effect = *puff.effect;
    slot->role = shot_role;
    slot->enable_bits |= event_is_updated;
    slot->owner = stream;
    slot->update = callback<flame_puff_update>;
    slot->draw = callback<flame_puff_draw>;
    effect.in_use = 8;
    effect.model = inner_puff_model;
    copy(effect.placement->position, place);
    *effect.placement->angles = {0, towards_viewer(flame_puff_constants->first_turn), 0};
    *effect.placement->scale = {size, size, 1};
    copy(puff.motion, motion);
    copy(puff.stop, stop);
    puff.image = puff.counter = 0;
    puff.state = FlamePuff::burns;
    // Built before the slot becomes drawable, since drawing converts this matrix.
    small_effect_matrix_build(puff.effect);
    slot->drawable = 1;
    return true;
}

void flame_puff_update(Ptr<ObjectSlot> slot) {
    const FlamePuffConstants& constants = *flame_puff_constants;
    const FlamePuff& puff = *slot->record.as<FlamePuff>();
    const Placement& placement = *puff.effect->placement;
    const auto grow = [&](double by) {
        placement.scale->x += by;
        placement.scale->y += by;
    };
    puff.motion->x *= constants.brake;
    puff.motion->z *= constants.brake;
    placement.angles->y = towards_viewer(constants.turn);
    if (puff.state == FlamePuff::burns) {
        // Near the stop all motion ends, the vertical part too, and only the rise below still
        // lifts the puff.
        if (plan_distance(*placement.position, *puff.stop) < constants.stop_distance) *puff.motion = Point{};
        *placement.position = moved(*placement.position, *puff.motion);
        placement.position->y += constants.rise;
        grow(constants.growth);
        // The image changes at counts 3, 6 and so on, reaching 7 at 21. At 24 there is none left,
        // and fading starts at 250.
        if (++puff.counter % frames_per_image == 0) {
            if (puff.image < last_image) {
                ++puff.image;
            } else {
                puff.state = FlamePuff::fades;
                puff.counter = full_density;
            }
        }
    } else {
        placement.position->y += constants.fading_rise;
        grow(constants.fading_growth);
        puff.counter -= density_loss;
        // From 250 the density goes to 200, 150, 100 and 50; the next step gives 0, which is below
        // 50, and frees the puff. The return keeps the matrix build off a freed record.
        if (puff.counter < density_loss) {
            object_free(slot);
            return;
        }
    }
    small_effect_matrix_build(puff.effect);
}

void load_fire_image(u32 image) { load_image(image, glow_shape); }

void flame_puff_draw(Ptr<ObjectSlot> slot) {
    const FlamePuff& puff = *slot->record.as<FlamePuff>();
    const SmallEffectRecord& effect = *puff.effect;
    if (!object_in_view_test(effect.placement->position, 1)) return;
    // The low byte carries the density: the given one while the puff burns, the counter, 250 down
    // to 50, while it fades.
    const auto colour = [&](u32 rgb, u32 density) {
        return gfx::primitive_colour(rgb | (puff.state == FlamePuff::burns ? density : u32(puff.counter) & 255), 255);
    };
    const u32 image = puff_images[u32(puff.image) & 7];
    append(main_gfx_pointer, {colour(0x28140000, 160)});
    load_fire_image(image);
    matrix_to_fixed(effect.matrix, effect.fixed_matrix);
    append(main_gfx_pointer,
           {gfx::load_matrix(effect.fixed_matrix), gfx::call(outer_puff_model), colour(0xFF7D0000, 120)});
    load_fire_image(image);
    append(main_gfx_pointer, {gfx::call(effect.model)});
}

extern const std::span<const RoutineEntry> flame_puff_routines{
    routines<flame_stream_emit_puffs, spawn_flame_puff, flame_puff_update, flame_puff_draw>};

} // namespace game
