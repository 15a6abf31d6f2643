/*
 * Throws five pieces out from a place and lets them spin and fall. Where each piece starts and
 * which way it flies is drawn by lot at the spawn; the update then turns, moves and slows it once
 * a frame, and the draw uses the matrices so kept. The bits of flying link the two: a piece whose
 * bit is cleared is no longer drawn, and the burst ends when no bit is left or after 60 updates.
 */
#include "game/effects/debris.hpp"

#include "game/game_state.hpp"
#include "game/math/random.hpp"
#include "game/math/trigonometry.hpp"
#include "game/weapons/missiles.hpp"

namespace game {

static void throw_out(const Debris& debris, s32 piece, Point place, Point angles, float cone, float distance,
                      float speed) {
    const DebrisConstants& constants = *debris_constants;
    // The remainder keeps the sign of the draw: -300 % 256 is -44, so a draw with its top bit set
    // can give a negative step.
    const s32 turn = s32(random_u32()) % 256, slope = s32(random_u32()) % 256, spin = s32(random_u32()) % 512;
    const float around = float(2 * turn * constants.half_turn / constants.turn_steps),
                out = float(cone * slope / constants.cone_steps);
    debris.spins[piece] = float(2 * (constants.middle_spin - spin) * constants.half_spin / constants.spin_steps);

    // A direction of length 1 about the z axis; with out at 0 it is (0, 0, 1), the middle of the
    // cone.
    const Point way{cos_f32(around) * sin_f32(out), sin_f32(around) * sin_f32(out), cos_f32(out)};
    matrix_start();
    *current_matrix->translation = place;
    matrix_turn_zyx(angles);
    matrix_move(distance * way.x, distance * way.y, distance * way.z);
    matrix_copy(pointer_to(debris.matrices[piece]), current_matrix);
    // Subtracting the start leaves the direction alone, turned by the angles, so the motion is as
    // long as the speed.
    const Point start = *current_matrix->translation, ahead = matrix_point(way);
    debris.motions[piece] = {speed * (ahead.x - start.x), speed * (ahead.y - start.y), speed * (ahead.z - start.z)};
}

bool spawn_debris_burst(Ptr<Vector> place, Ptr<Vector> angles, float cone, Ptr<Vector> size, float distance,
                        float speed, u32 red, u32 green, u32 blue, u32 alpha) {
    const Ptr<ObjectSlot> slot = object_alloc(14, 4, 32);
    if (!slot) return false;
    slot->role = effect_role;
    slot->enable_bits |= event_is_updated;
    slot->update = callback<debris_burst_update>;
    slot->draw = callback<debris_burst_draw>;

    const Debris& debris = *slot->record.as<Debris>();
    const double divisor = debris_constants->size_divisor;
    // The speed comes in per second and is kept per frame: 300 becomes 10.
    constexpr float frames_a_second = 30;
    debris.in_use = 1;
    debris.frame = 0;
    debris.colour = (red & 255) << 24 | (green & 255) << 16 | (blue & 255) << 8 | (alpha & 255);
    *debris.size = {float(size->x / divisor), float(size->y / divisor), float(size->z / divisor)};
    for (s32 i = 0; i < Debris::count; ++i)
        throw_out(debris, i, *place, *angles, cone, distance, speed / frames_a_second);
    debris.flying = (1 << Debris::count) - 1;
    slot->drawable = 1;
    return true;
}
bool spawn_debris_burst_full(Ptr<Vector> place, Ptr<Vector> size, float distance, float speed, u32 red, u32 green,
                             u32 blue, u32 alpha) {
    return spawn_debris_burst(place, debris_angles, 360, size, distance, speed, red, green, blue, alpha);
}

void debris_burst_update(Ptr<ObjectSlot> slot) {
    const DebrisConstants& constants = *debris_constants;
    const Debris& debris = *slot->record.as<Debris>();
    if (++debris.frame > 60) {
        object_free(slot);
        return;
    }
    for (s32 i = 0; i < Debris::count; ++i) {
        const Matrix& matrix = debris.matrices[i];
        const Vector& motion = debris.motions[i];
        matrix_copy(current_matrix, pointer_to(matrix));
        // Turns the piece about its own x axis. The motion is then added to the translation alone,
        // so the spin does not bend the path.
        matrix_rotate_x(debris.spins[i]);
        matrix_copy(pointer_to(matrix), current_matrix);
        *matrix.translation = moved(*matrix.translation, motion);
        if (matrix.translation->y < 0) debris.flying.clear(u16(1 << i));
        motion.x *= constants.drag;
        // Gravity is damped along with the speed, so the fall levels off: with a drag of 0.5 and a
        // gravity of 1 it nears -1 a frame.
        motion.y = float((motion.y - constants.gravity) * constants.drag);
        motion.z *= constants.drag;
        debris.spins[i] *= constants.spin_kept;
    }
    if (debris.flying == 0) object_free(slot);
}

void debris_burst_draw(Ptr<ObjectSlot> slot) {
    using namespace gfx;
    const Debris& debris = *slot->record.as<Debris>();
    constexpr Mix painted{primitive, zero, shade, zero}, lit{texel, zero, shade, zero},
        textured{zero, zero, zero, texel};
    append(main_gfx_pointer,
           {pipe_sync(), primitive_colour(debris.colour, 255), combine(painted, painted, unchanged, unchanged)});
    for (s32 i = 0; i < Debris::count; ++i) {
        if (!debris.flying.has(u16(1 << i))) continue;
        const Ptr<FixedMatrix> placement = pointer_to(debris.fixed_matrices[i]);
        matrix_copy(second_matrix, pointer_to(debris.matrices[i]));
        // Scaling a scratch copy keeps the size out of the stored matrix, where it would be
        // applied again every frame.
        second_matrix_scale(debris.size->x, debris.size->y, debris.size->z);
        matrix_to_fixed(second_matrix, placement);
        // Each face is two triangles, and the second pair winds the other way, so a piece shows
        // from either side as it spins.
        append(main_gfx_pointer, {load_matrix(placement), load_vertices(debris_corners, 4), triangles(0, 2, 1, 1, 2, 3),
                                  triangles(3, 2, 0, 0, 1, 3)});
    }
    append(main_gfx_pointer, {pipe_sync(), combine(lit, textured, unchanged, unchanged)});
}

extern const std::span<const RoutineEntry> debris_routines{
    routines<spawn_debris_burst, spawn_debris_burst_full, debris_burst_update, debris_burst_draw>};

} // namespace game
