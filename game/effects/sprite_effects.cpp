/*
 * Starts, places and draws sprites that live in object slots. effect_spawn fills a slot's record
 * and builds its matrix; after that the two routines it was given run the sprite. For drawing,
 * effect_matrix copies the stored matrix into the shared second matrix, turns or scales it there
 * and returns a fixed-point copy, which effect_draw puts on the main display list. The second
 * matrix is only scratch, so the stored one stays as it was for the next view.
 */
#include "game/effects/sprite_effects.hpp"

#include "game/camera/camera.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/math/bearings.hpp"
#include "vesperin/os_routines.hpp"

#include <numbers>

namespace game {

Ptr<ObjectSlot> effect_spawn(const EffectStart& start, ObjectRoutine update, ObjectRoutine draw) {
    const Ptr<ObjectSlot> slot = object_alloc(2, 4, start.draw_key);
    if (!slot) return slot;
    slot->role = effect_role;
    slot->enable_bits |= event_is_updated;
    slot->update = update;
    slot->draw = draw;
    const SpriteEffect& sprite = effect_of(slot);
    *sprite.position = start.place;
    *sprite.angles = start.angles;
    *sprite.scale = start.scale;
    *sprite.motion = Point{};
    sprite.timer = sprite.counter = 0;
    sprite.model = start.model;
    sprite.in_use = start.in_use;
    sprite.variant = 0;
    // Must follow the writes above, since the matrix is built from position, angles and scale.
    effect_place(slot);
    return slot;
}

void effect_place(Ptr<ObjectSlot> slot) {
    effect_matrix_build(effect_of(slot).effect);
    slot->drawable = 1;
}
void effect_stand(const SpriteEffect& sprite) {
    matrix_start();
    copy(current_matrix->translation, sprite.position);
    matrix_copy(sprite.matrix, current_matrix);
}

// --- drawing ---------------------------------------------------------------------------------------------------------

void face_viewer(Point place, const Facing& facing) {
    if (!game_mode_bits.has(mode_event) && !event_camera_on) {
        const Ptr<Camera> camera = cameras[view_index];
        // Without a camera the matrix keeps the turn it came with, and the sprite is still drawn.
        if (!camera) return;
        second_matrix_rotate_y(float(camera->yaw + facing.turn));
        if (facing.tilts) second_matrix_rotate_x(camera->pitch);
        return;
    }
    constexpr float quarter_turn = std::numbers::pi_v<float> / 2;
    const Point eye = event_eye[0], from = facing.upright_in_scenes ? Point(event_target[0]) : place;
    second_matrix_rotate_y(atan2_f32(eye.x - from.x, eye.z - from.z));
    if (facing.upright_in_scenes) return;
    // An eye level with the place gives atan2(d, 0), a quarter turn, so the tilt is 0; an eye as
    // far above as away gives an eighth less a quarter, so minus an eighth.
    if (facing.tilts) second_matrix_rotate_x(atan2_f32(plan_distance(place, eye), eye.y - place.y) - quarter_turn);
}

static void scale_second_matrix(const Vector& scale) { second_matrix_scale(scale.x, scale.y, scale.z); }
static Ptr<FixedMatrix> matrix_of_view(const SpriteEffect& sprite) {
    // Each view writes its own matrix, because the lists hold its address and read it later. The
    // mask keeps the index within the four.
    const Ptr<FixedMatrix> matrix = pointer_to(sprite.view_matrices[view_index & 3]);
    matrix_to_fixed(second_matrix, matrix);
    return matrix;
}
Ptr<FixedMatrix> effect_matrix(const SpriteEffect& sprite) {
    matrix_copy(second_matrix, sprite.matrix);
    return matrix_of_view(sprite);
}
Ptr<FixedMatrix> effect_matrix(const SpriteEffect& sprite, const Facing& facing) {
    matrix_copy(second_matrix, sprite.matrix);
    face_viewer(*sprite.position, facing);
    if (facing.scales) scale_second_matrix(*sprite.scale);
    return matrix_of_view(sprite);
}
Ptr<FixedMatrix> effect_matrix_scaled_again(const SpriteEffect& sprite) {
    matrix_copy(second_matrix, sprite.matrix);
    scale_second_matrix(*sprite.scale);
    return matrix_of_view(sprite);
}

void effect_draw(Ptr<FixedMatrix> matrix, const EffectLook& look, Ptr<DisplayCommand> model) {
    using namespace gfx;
    append(main_gfx_pointer, {load_matrix(matrix), pipe_sync()});
    load_image(look.image, look.shape);
    append(main_gfx_pointer, {primitive_colour(look.bright, 255), environment_colour(look.dim), call(model)});
}

void effect_draw_veil(Ptr<FixedMatrix> matrix, const EffectLook& look, Ptr<DisplayCommand> model) {
    using namespace gfx;
    // A mix is (a - b) * c + d: the colour is the primitive's alone, and the alpha is texel times
    // primitive. The mix set after the draw is texel times shade, with the texel's alpha.
    constexpr Mix plain{zero, zero, zero, primitive}, cover{texel, zero, primitive, zero};
    append(main_gfx_pointer, {pipe_sync(), combine(plain, cover, unchanged, unchanged)});
    effect_draw(matrix, look, model);
    constexpr Mix lit{texel, zero, shade, zero}, textured{zero, zero, zero, texel};
    append(main_gfx_pointer, {pipe_sync(), combine(lit, textured, unchanged, unchanged)});
}

// The mask needs a power of two: 8 gives 0 to 7, but 6 would give only 0, 1, 4 and 5.
s32 chance_below(s32 power_of_two) { return s32(u32(osGetCount_trelix()) & u32(power_of_two - 1)); }

} // namespace game
