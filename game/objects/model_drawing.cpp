/*
 * Turns the position, angles and scale of objects and effects into matrices, and puts their models
 * into the main display list. The builders work in the shared current_matrix and copy the result
 * into the record; the drawing routines convert that copy to fixed point and append it with a call
 * of the model. A record must therefore be built before it is drawn. Objects are first tested
 * against the camera's view and get fog and lights, while effects are appended without either.
 */
#include "game/objects/model_drawing.hpp"

#include "game/camera/camera.hpp"
#include "game/graphics/frame.hpp"
#include "game/hooks.hpp"
#include "game/math/bearings.hpp"
#include "game/math/trigonometry.hpp"
#include "game/world/area_drawing.hpp"
#include "game/world/character.hpp"
#include "game/world/lights.hpp"

#include <algorithm>
#include <cmath>

namespace game {

// --- matrices --------------------------------------------------------------------------------------------------------

static void scale_by(const Vector& scale) { matrix_scale(scale.x, scale.y, scale.z); }

// The order matters: scaling acts in the model's own axes, then the model is turned, and only then
// moved. Moving last in the code would scale and turn the position too.
static void place(const Placement& placement) {
    matrix_start();
    matrix_move(*placement.position);
    matrix_turn_zyx(*placement.angles);
    scale_by(*placement.scale);
}

void object_matrix_build(Ptr<ModelRecord> record) {
    matrix_start();
    matrix_move(*record->position);
    matrix_turn_zyx(*record->angles);
    const Vector& scale = *record->scale;
    // The combination of flat_scale twice and 0 is a mark for no scaling. Taken literally, its 0
    // would press the model flat along z. If one component differs, the scale is applied as it
    // stands.
    if (scale.x != flat_scale || scale.y != flat_scale || scale.z != 0) scale_by(scale);
    matrix_copy(record->matrix, current_matrix);
}

// Does not start a new matrix but goes on from current_matrix, so it must follow the parent's
// build with nothing else touching that matrix in between. Afterwards the child's own matrix is
// current, and a further call nests below it.
void object_matrix_build_child(Ptr<ModelRecord> record) {
    matrix_move(*record->position);
    matrix_turn_xyz(*record->angles);
    scale_by(*record->scale);
    matrix_copy(record->matrix, current_matrix);
}

// Leaves out position and scale, so the model is turned about the origin.
void object_rotation_build(Ptr<ModelRecord> record) {
    matrix_start();
    matrix_turn_xyz(*record->angles);
    matrix_copy(record->matrix, current_matrix);
}

void effect_matrix_build(Ptr<EffectRecord> record) {
    place(*record->placement);
    matrix_copy(record->matrix, current_matrix);
}
void small_effect_matrix_build(Ptr<SmallEffectRecord> record) {
    place(*record->placement);
    matrix_copy(record->matrix, current_matrix);
}

// Turns about y and then x; the placement's angle z has no effect.
void effect_matrix_build_yx(Ptr<EffectRecord> record) {
    const Placement& placement = *record->placement;
    matrix_start();
    matrix_move(*placement.position);
    matrix_rotate_y(placement.angles->y);
    matrix_rotate_x(placement.angles->x);
    scale_by(*placement.scale);
    matrix_copy(record->matrix, current_matrix);
}

// --- drawing ---------------------------------------------------------------------------------------------------------

static void emit(const auto& record) {
    // The list is run later and reads the fixed matrix from the record, which therefore has to
    // stay in place until then.
    matrix_to_fixed(record->matrix, record->fixed_matrix);
    append(main_gfx_pointer, {gfx::load_matrix(record->fixed_matrix), gfx::call(record->model)});
}
void effect_draw_model(Ptr<EffectRecord> record) { emit(record); }
void small_effect_draw_model(Ptr<SmallEffectRecord> record) { emit(record); }

void object_draw_model(Ptr<ModelRecord> record) {
    const Vector &centre = *record->centre, &size = *record->size;
    // The furthest reach from the position along x or z, on whichever side the centre lies: a
    // centre.x of -30 with a size.x of 50 gives 80. Height plays no part.
    const float radius = std::max(std::abs(centre.x) + size.x, std::abs(centre.z) + size.z);
    if (!object_in_view_test(record->position, radius)) return;

    matrix_to_fixed(record->matrix, record->fixed_matrix);
    append(main_gfx_pointer, {gfx::load_matrix(record->fixed_matrix)});
    // Fog and lights have to be in the list before the model is called, since it is drawn with the
    // state that holds at that point.
    view_fog_set(record->area);
    object_lights_set(record.as<Prop>());
    append(main_gfx_pointer, {gfx::call(record->model)});
}

// Returns -1 and sets nothing while no current area is known. The second area counts only when the
// one_player bit is clear.
s16 view_fog_set(s16 area) {
    const bool anywhere =
        current_areas[0].second != -1 || (!player_mode_bits.has(one_player) && current_areas[1].second != -1);
    return anywhere ? area_fog_set(area) : s16(-1);
}

// Looks from above: a square of twice the radius around the position is tested against the wedge
// that the camera sees. Height matters only for the distance limit.
bool object_in_view_test(Ptr<Vector> position, float radius) {
    // The game's factors leave out the picture's edge, which televisions hid, and more of it the closer one zooms.
    constexpr double margin = 1.1;
    const ViewWedgeConstants& constants = *view_wedge_constants;
    const u8 view = view_index;
    float camera_x, camera_z, backwards;
    float factor = player_mode_bits.has(two_players) ? 2.0277777f : 1.2166667f;
    double half_angle;
    if (!game_mode_bits.has(mode_event) && !event_camera_on) {
        const Camera& camera = *cameras[view];
        // Measured to the position alone, so a large radius does not keep a distant object.
        if (distance_3d(position, camera.position) > 5000.0f) return false;
        camera_x = camera.position->x;
        camera_z = camera.position->z;
        // Points away from where the camera looks. The event branch gets the same direction by
        // going from the target to the eye, so both can share the test below.
        backwards = float(camera.yaw + constants.half_turn_radians);
        if (camera.mode == Camera::glides) factor = float(factor + constants.added_factor);
        half_angle = player_view_angle / constants.half_turn * constants.half_turn_radians * constants.half;
    } else {
        // In this state everything counts as visible, and no wedge is worked out.
        if (player_mode_bits.has(one_player) && player_records[0]->health == 0) return true;
        camera_x = event_eye.x[view];
        camera_z = event_eye.z[view];
        backwards = atan2_f32(camera_x - event_target.x[view], camera_z - event_target.z[view]);
        half_angle =
            event_camera_angle / constants.event_half_turn * constants.event_half_turn_radians * constants.half;
    }
    const s32 may_be_wider = // a view beside others keeps its shape
        (player_mode_bits & (one_player | two_players)) | (game_mode_bits & (mode_screen | mode_title));
    // Half the wedge in radians: a half_angle of 0.5 and an adjusted factor of 1.2166667 give
    // about 0.67 with the margin.
    const float half_width = float(hooks.widescreen_adjust(factor, half_angle, may_be_wider) * half_angle * margin);

    const float xs[]{position->x + radius - camera_x, position->x - radius - camera_x};
    const float zs[]{position->z + radius - camera_z, position->z - radius - camera_z};
    // Tells on which side of an edge through the camera the corners lie. With backwards 0 and a
    // half_width of 0.5, a corner at x 0, z -10 gives about 4.8 for both edges and is inside.
    const auto has_corner_inside = [&](float edge, float side) {
        const float sine = sin_f32(edge), cosine = cos_f32(edge);
        return std::ranges::any_of(xs, [&](float x) {
            return std::ranges::any_of(zs, [&](float z) { return side * (z * sine - x * cosine) > 0; });
        });
    };
    // Different corners may satisfy the two edges, so a large square that spans the whole view is
    // kept although none of its corners is in it. Some squares just outside pass as well, which
    // only costs drawing.
    return has_corner_inside(backwards - half_width, 1) && has_corner_inside(backwards + half_width, -1);
}

extern const std::span<const RoutineEntry> model_drawing_routines{
    routines<object_matrix_build, object_matrix_build_child, object_rotation_build, effect_matrix_build,
             effect_matrix_build_yx, small_effect_matrix_build, effect_draw_model, small_effect_draw_model,
             object_draw_model, view_fog_set, object_in_view_test>};

} // namespace game
