/*
 * Draws flat discs that widen and fade. Plain and water rings share spawn, grow and draw: an
 * update enlarges the ring and stores its placement, the draw routine derives the alpha from the
 * frame count, and the slot is freed once the ring exceeds its final size. The endless ring has a
 * record of its own and starts over instead. All of them end in disc_draw.
 */
#include "game/effects/rings.hpp"

#include "game/effects/images.hpp"
#include "game/effects/sprite_effects.hpp"
#include "game/game_state.hpp"
#include "game/math/trigonometry.hpp"
#include "game/stage/stages.hpp"
#include "game/weapons/blasts.hpp"
#include "game/world/character.hpp"
#include "game/world/character_states.hpp"

#include <algorithm>

namespace game {
namespace {

constexpr float first_size = 0.1f;

bool spawn(Point centre, s16 size_class, ObjectRoutine update, ObjectRoutine draw) {
    const Ptr<ObjectSlot> slot = object_alloc(15, 4, 32);
    if (!slot) return false;
    slot->role = effect_role;
    slot->enable_bits |= event_is_updated | mode_event;
    slot->update = update;
    slot->draw = draw;
    const Ring& ring = *slot->record.as<Ring>();
    *ring.centre = centre;
    ring.size = first_size;
    ring.frame = 0;
    ring.size_class = size_class;
    return true;
}

void grow(Ptr<ObjectSlot> slot, const RingBob& bob, float height, double growth, double final_size) {
    const Ring& ring = *slot->record.as<Ring>();
    // The bob is taken from the size before this frame's growth, so it follows how wide the ring
    // is and not its age directly.
    const float up = height * sin_f32(float(bob.times * (bob.turn * ring.size)));
    ring.size += growth;
    ++ring.frame;
    if (final_size < ring.size) {
        // No placement is stored after this, and the record must not be used once its slot is
        // freed.
        object_free(slot);
        return;
    }
    matrix_start();
    *current_matrix->translation = {ring.centre->x, ring.centre->y + up, ring.centre->z};
    matrix_scale(ring.size, 1, ring.size);
    matrix_copy(ring.matrix, current_matrix);
    slot->drawable = 1;
}

void draw(Ptr<ObjectSlot> slot, u32 colour, double alpha) {
    const Ring& ring = *slot->record.as<Ring>();
    matrix_to_fixed(ring.matrix, ring.fixed_matrix);
    // Alpha is held at 0 from below before the mask: 200 - 5 * 41 = -5 would otherwise turn into
    // 251, and a faded ring would flash up again.
    disc_draw(ring.fixed_matrix, colour | (u32(std::max(to_s32(alpha), 0)) & 255));
}

// The result also picks the entry of water_ring_bobs, so the order of the enumerators and of that
// table have to agree.
Water water_of_stage() {
    switch (stage_data_index) {
    case 7:
    case 10: return Water::deep;
    case 0:
    case 6:
    case 24: return Water::clear;
    default: return Water::other;
    }
}

} // namespace

// The mixer passes on the primitive colour alone, so no image need be loaded. The render mode is
// put back to view_surface afterwards, while the mixer stays as set here.
void disc_draw(Ptr<FixedMatrix> matrix, u32 colour) {
    using namespace gfx;
    constexpr Mix flat{zero, zero, zero, primitive};
    append(main_gfx_pointer,
           {load_matrix(matrix), pipe_sync(), render_mode(translucent_in_fog), primitive_colour(colour, 255),
            combine(flat, flat, unchanged, unchanged), call(disc_model), render_mode(view_surface)});
}

// --- plain rings -----------------------------------------------------------------------------------------------------

bool spawn_ring_effect(float x, float y, float z) {
    return spawn({x, y, z}, 1, callback<ring_effect_update>, callback<ring_effect_draw>);
}
void ring_effect_update(Ptr<ObjectSlot> slot) {
    grow(slot, *ring_constants->bob, 2, ring_constants->growth, ring_constants->final_size);
}
void ring_effect_draw(Ptr<ObjectSlot> slot) { draw(slot, 0xE5E5E500, 200 - 5 * slot->record.as<Ring>()->frame); }

// --- on water --------------------------------------------------------------------------------------------------------

bool spawn_water_ring(Ptr<Character> character, float x, float y, float z) {
    const bool stands = character->runs == 0 || character->state == PlayerState::stands;
    return spawn({x, y, z}, stands ? 1 : 3, callback<water_ring_update>, callback<water_ring_draw>);
}
void water_ring_update(Ptr<ObjectSlot> slot) {
    const s16 size_class = slot->record.as<Ring>()->size_class;
    const float final_size = float(size_class * ring_constants->water_size);
    const Water water = water_of_stage();
    // Outside deep water the final size cancels out: each ring grows by 1 / 40 = 0.025 a frame,
    // and larger ones last longer. In deep water growth is a share of the final size, a 40th for
    // class 1 and a 60th for class 3.
    const float steps = water == Water::deep ? (size_class < 2 ? 40.0f : 60.0f) : 40 * final_size;
    grow(slot, water_ring_bobs[u32(water)], water == Water::clear ? 2 : 3, final_size / steps, final_size);
}
void water_ring_draw(Ptr<ObjectSlot> slot) {
    const Ring& ring = *slot->record.as<Ring>();
    // Class 1 gives 3 and class 3 gives 1, so small rings fade three times as fast where this is
    // used.
    const s32 frame = ring.frame, smallness = 4 - ring.size_class;
    const RingFade &deep = *deep_water_fade, &clear = *clear_water_fade;
    // Has to come before the switch, because water_of_stage counts stage 24 as clear and would
    // give it that colour.
    if (stage_data_index == 24) return draw(slot, 0x2A351C00, 100 - frame * smallness);
    switch (water_of_stage()) {
    case Water::deep: return draw(slot, 0x20201000, deep.first - deep.loss * frame);
    case Water::clear: return draw(slot, 0x657F8800, clear.first - clear.loss * frame * smallness);
    case Water::other: return draw(slot, 0x20201000, 200 - 5 * frame);
    }
}

// --- the endless one -------------------------------------------------------------------------------------------------

union PulseModel {
    u8 bytes[0x1E8];
    Inner<0x000, ModelRecord> model;
    Field<0x092, s16> in_use;
    Field<0x1CC, s16> frame;
};

bool pulse_model_spawn() {
    const Ptr<ObjectSlot> slot = object_alloc(1, 4, 32);
    if (!slot) return false;
    slot->role = keeper_role;
    slot->update = callback<pulse_model_update>;
    slot->draw = callback<pulse_model_draw>;
    const PulseModel& pulse = *slot->record.as<PulseModel>();
    pulse.in_use = 2;
    pulse.frame = 0;
    *pulse.model->scale = {first_size, 1, first_size};
    return true;
}
void pulse_model_update(Ptr<ObjectSlot> slot) {
    const PulseModelConstants& constants = *pulse_model_constants;
    const PulseModel& pulse = *slot->record.as<PulseModel>();
    const Vector& scale = *pulse.model->scale;
    scale.x += constants.growth;
    scale.z += constants.growth;
    ++pulse.frame;
    if (scale.x > constants.largest) {
        // Size and frame start over together, as the alpha is worked out from the frame and would
        // otherwise lose step with the size.
        scale.x = scale.z = first_size;
        pulse.frame = 0;
    }
    matrix_start();
    *current_matrix->translation = {float(constants.x), 2, float(constants.z)};
    matrix_scale(scale.x, 1, scale.z);
    matrix_copy(pulse.model->matrix, current_matrix);
    slot->drawable = 1;
}
void pulse_model_draw(Ptr<ObjectSlot> slot) {
    const PulseModel& pulse = *slot->record.as<PulseModel>();
    matrix_to_fixed(pulse.model->matrix, pulse.model->fixed_matrix);
    // There is no lower bound here: frame 35 gives 0, but 36 would give -6, which the mask makes
    // 250. Growth and largest size therefore have to bring the restart by frame 35.
    disc_draw(pulse.model->fixed_matrix, 0xE5E5E500 | (u32(210 - 6 * pulse.frame) & 255));
}

extern const std::span<const RoutineEntry> ring_routines{
    routines<spawn_ring_effect, ring_effect_update, ring_effect_draw, spawn_water_ring, water_ring_update,
             water_ring_draw, pulse_model_spawn, pulse_model_update, pulse_model_draw>};

} // namespace game
