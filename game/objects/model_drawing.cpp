#include "game/objects/model_drawing.hpp"

#include "game/graphics/frame.hpp"
#include "game/hooks.hpp"
#include "game/math/trigonometry.hpp"
#include "game/pending.hpp"

#include <algorithm>
#include <cmath>

namespace game {

// --- matrices --------------------------------------------------------------------------------------------------------

static void start_at_origin() { matrix_copy(current_matrix, identity_matrix); }

static void move_to(const Vector& place) {
    const Matrix& matrix = *current_matrix;
    for (u32 column = 0; column < 3; ++column) {
        const float moved = place.y * matrix(1, column) + place.x * matrix(0, column) + place.z * matrix(2, column);
        matrix(3, column) = moved + matrix(3, column);
    }
}

static void turn_zyx(const Vector& angles) {
    if (angles.z != 0) matrix_rotate_z(angles.z);
    matrix_rotate_y(angles.y);
    if (angles.x != 0) matrix_rotate_x(angles.x);
}
static void turn_xyz(const Vector& angles) {
    matrix_rotate_x(angles.x);
    matrix_rotate_y(angles.y);
    matrix_rotate_z(angles.z);
}
static void scale_by(const Vector& scale) { matrix_scale(scale.x, scale.y, scale.z); }

static void place(const Placement& placement) {
    start_at_origin();
    move_to(*placement.position);
    turn_zyx(*placement.angles);
    scale_by(*placement.scale);
}

void object_matrix_build(Ptr<ModelRecord> record) {
    start_at_origin();
    move_to(*record->position);
    turn_zyx(*record->angles);
    const Vector& scale = *record->scale;
    if (scale.x != flat_scale || scale.y != flat_scale || scale.z != 0) scale_by(scale);
    matrix_copy(record->matrix, current_matrix);
}

void object_matrix_build_child(Ptr<ModelRecord> record) {
    move_to(*record->position);
    turn_xyz(*record->angles);
    scale_by(*record->scale);
    matrix_copy(record->matrix, current_matrix);
}

void object_rotation_build(Ptr<ModelRecord> record) {
    start_at_origin();
    turn_xyz(*record->angles);
    matrix_copy(record->matrix, current_matrix);
}

void object_matrix_build_b(Ptr<EffectRecord> record) {
    place(*record->placement);
    matrix_copy(record->matrix, current_matrix);
}
void object_matrix_build_c(Ptr<SmallEffectRecord> record) {
    place(*record->placement);
    matrix_copy(record->matrix, current_matrix);
}

void object_matrix_build_yx(Ptr<EffectRecord> record) {
    const Placement& placement = *record->placement;
    start_at_origin();
    move_to(*placement.position);
    matrix_rotate_y(placement.angles->y);
    matrix_rotate_x(placement.angles->x);
    scale_by(*placement.scale);
    matrix_copy(record->matrix, current_matrix);
}

// --- drawing ---------------------------------------------------------------------------------------------------------

static void emit(const auto& record) {
    matrix_to_fixed(record->matrix, record->fixed_matrix);
    append(main_gfx_pointer, {gfx::load_matrix(record->fixed_matrix), gfx::call(record->model)});
}
void emit_matrix_and_display_list(Ptr<EffectRecord> record) { emit(record); }
void emit_matrix_and_display_list_b(Ptr<SmallEffectRecord> record) { emit(record); }

void object_draw_model(Ptr<ModelRecord> record) {
    const Vector &centre = *record->centre, &size = *record->size;
    const float radius = std::max(std::abs(centre.x) + size.x, std::abs(centre.z) + size.z);
    if (!object_in_view_test(record->position, radius)) return;

    matrix_to_fixed(record->matrix, record->fixed_matrix);
    append(main_gfx_pointer, {gfx::load_matrix(record->fixed_matrix)});
    get_view_entry_index(record->area);
    object_lights_set(record);
    append(main_gfx_pointer, {gfx::call(record->model)});
}

s16 get_view_entry_index(s16 area) {
    const bool anywhere =
        current_areas[0].second != -1 || (!player_mode_bits.has(one_player) && current_areas[1].second != -1);
    return anywhere ? area_fog_set(area) : s16(-1);
}

bool object_in_view_test(Ptr<Vector> position, float radius) {
    const ViewWedgeConstants& constants = *view_wedge_constants;
    const u8 view = view_index;
    float camera_x, camera_z, backwards;
    float factor = player_mode_bits.has(two_players) ? 2.0277777f : 1.2166667f;
    double half_angle;
    if (!game_mode_bits.has(mode_event) && !event_camera_on) {
        const CameraRecord& camera = *cameras[view];
        if (distance_3d(position, camera.position) > 5000.0f) return false;
        camera_x = camera.position->x;
        camera_z = camera.position->z;
        backwards = float(camera.yaw + constants.half_turn_radians);
        if (camera.mode == CameraRecord::gliding) factor = float(factor + constants.added_factor);
        half_angle = player_view_angle / constants.half_turn * constants.half_turn_radians * constants.half;
    } else {
        if (player_mode_bits.has(one_player) && player_records[0]->health == 0) return true;
        camera_x = event_eye.x[view];
        camera_z = event_eye.z[view];
        backwards = atan2_f32(camera_x - event_target.x[view], camera_z - event_target.z[view]);
        half_angle =
            event_camera_angle / constants.event_half_turn * constants.event_half_turn_radians * constants.half;
    }
    const s32 may_be_wider =
        (player_mode_bits & (one_player | two_players)) | (game_mode_bits & (mode_screen | mode_title));
    const float half_width = float(hooks.widescreen_adjust(factor, half_angle, may_be_wider) * half_angle);

    const float xs[]{position->x + radius - camera_x, position->x - radius - camera_x};
    const float zs[]{position->z + radius - camera_z, position->z - radius - camera_z};
    const auto has_corner_inside = [&](float edge, float side) {
        const float sine = sin_f32(edge), cosine = cos_f32(edge);
        return std::ranges::any_of(xs, [&](float x) {
            return std::ranges::any_of(zs, [&](float z) { return side * (z * sine - x * cosine) > 0; });
        });
    };
    return has_corner_inside(backwards - half_width, 1) && has_corner_inside(backwards + half_width, -1);
}

extern const std::span<const RoutineEntry> model_drawing_routines{
    routines<object_matrix_build, object_matrix_build_child, object_rotation_build, object_matrix_build_b,
             object_matrix_build_yx, object_matrix_build_c, emit_matrix_and_display_list,
             emit_matrix_and_display_list_b, object_draw_model, get_view_entry_index, object_in_view_test>};

} // namespace game
