/*
 * Runs the camera of a scene as an object of its own. sequence_camera_begin and sequence_view_end
 * choose the view by shown_view, and each frame sequence_camera_update copies that view's eye,
 * target and angle into the event camera, for one or two pictures. The global scene_camera tells
 * whether such an object exists; clearing it or setting the mode to ends makes the object free
 * itself at its next update.
 */
#include "game/scenes/scene_camera.hpp"

#include "game/graphics/frame.hpp"
#include "game/math/bearings.hpp"
#include "game/props/flying_machine.hpp"
#include "game/scenes/sequences.hpp"
#include "game/scenes/views.hpp"
#include "game/stage/stages.hpp"
#include "game/world/areas.hpp"
#include "game/world/character.hpp"

#include <optional>

namespace game {

// --- angles ----------------------------------------------------------------------------------------------------------

static void put_angles(Ptr<float> angles, Point eye, Point target, double yaw_offset) {
    // The angles point from the target back to the eye. An eye 100 above the target and 100 away
    // in plan gives an eighth of a turn for the first one.
    const float x = eye.x - target.x, z = eye.z - target.z;
    angles[0] = atan2_f32(eye.y - target.y, plan_distance(eye, target));
    angles[1] = float(atan2_f32(x, z) + yaw_offset);
    angles[2] = 0.0f;
}
void view_direction_angles(Ptr<float> angles) { put_angles(angles, event_eye[0], event_target[0], 0); }
// Taken from the first player's own camera, with an offset on the yaw that the scene's view
// doesn't get.
void saved_view_angles(Ptr<float> angles) { put_angles(angles, player_eye[0], player_target[0], half_turn_to_camera); }

// --- the camera ------------------------------------------------------------------------------------------------------

void scene_camera_mode_set(SceneCameraMode::Number mode) {
    // Without a camera the mode is dropped, not kept for the next one.
    if (scene_camera) scene_camera->record.as<SceneKeeper>()->step = s16(mode);
}

bool spawn_sequence_camera() {
    const Ptr<ObjectSlot> camera = spawn_scene_keeper(callback<sequence_camera_update>, SceneCameraMode::shows_one);
    // A failed spawn leaves the pointer as it was.
    if (camera) scene_camera = camera;
    return bool(camera);
}

/// Areas without a lamp of their own are lit over the viewer's shoulder.
static void turn_light() {
    constexpr s16 dark_set = 39; // which is lit so in two of its areas only
    const Ptr<Character> player = player_records[0];
    if (!player || (stage_data_index == dark_set && player->area != 3 && player->area != 4)) return;
    const CurrentAreas& areas = current_areas[0];
    // -1 stands for no area and has to be ruled out before it is used as an index.
    const auto is_lit_from_viewer = [](s16 area) {
        return area != -1 && stage_areas[u32(area)].light_mode == Area::default_direction;
    };
    // One of the two current areas is enough.
    if (!is_lit_from_viewer(areas.first) && !is_lit_from_viewer(areas.second)) return;
    const Local<float, 3> angles;
    view_direction_angles(angles);
    light_turn(float(angles[1] + scene_camera_constants->half_turn), player->number);
}

// Any other zoom gives nothing, and the update then keeps the angle it had.
static std::optional<float> angle_of(s16 zoom) {
    switch (zoom) {
    case SceneView::widest: return 93.39f;
    case SceneView::normal: return 50.49f;
    case SceneView::near: return 29.71f;
    case SceneView::nearest: return 17.86f;
    default: return {};
    }
}

static void show(const SceneView& view, u32 on, double target_shift) {
    const Point eye = *view.eye;
    Point target = *view.target;
    // Looking straight up or down leaves no direction in plan, so the target is moved a little
    // aside. Only the copy moves; the view keeps its own target.
    if (eye.x == target.x && eye.z == target.z) target.x = float(target.x + target_shift);
    event_eye.set(on, eye);
    event_target.set(on, target);
}

void sequence_camera_update(Ptr<ObjectSlot> camera) {
    constexpr u32 machine_view = 8, second_view = 2;
    // Done before the view is shown, so the picture follows the machine without lagging a frame.
    if (view_follows_machine && scene_views[machine_view] && flying_machine)
        copy(scene_views[machine_view]->target, flying_machine->record.as<Prop>()->position);
    // Runs before show, so the light is turned by the eye that is already in event_eye.
    turn_light();

    const SceneKeeper& keeper = *camera->record.as<SceneKeeper>();
    if (keeper.step == SceneCameraMode::ends || !scene_camera) {
        // Cleared before the object is freed, so sequence_camera_begin finds none and makes a new
        // one.
        scene_camera = null;
        object_free(camera);
        return;
    }
    // While the view is closed the last eye, target and angle remain.
    if (!scene_view_is_open(shown_view)) return;
    const SceneView& view = *scene_views[shown_view];
    if (const auto angle = angle_of(view.zoom)) event_camera_angle = *angle;
    show(view, 0, scene_camera_constants->target_shift);

    if (keeper.step != SceneCameraMode::shows_two) return;
    // With one player the mode itself is changed, so the second picture doesn't return unless the
    // mode is set again.
    if (player_mode_bits.has(one_player)) keeper.step = s16(SceneCameraMode::shows_one);
    else if (scene_views[second_view]) show(*scene_views[second_view], 1, scene_camera_constants->second_target_shift);
}

// --- what it shows ---------------------------------------------------------------------------------------------------

bool sequence_camera_begin(s32 view) {
    // Set even if the view turns out not to be open.
    skip_next_frame = true;
    if (!scene_view_is_open(view)) return false;
    if (!drawing_enabled) drawing_resume();
    if (!scene_camera) spawn_sequence_camera();
    // A lost view doesn't replace the one shown, though the call still succeeds.
    if (scene_views[u32(view)]->zoom != SceneView::lost) shown_view = u8(view);
    return true;
}

bool sequence_view_end(s32 view) {
    // Drawing pauses even for a view that is refused below; sequence_camera_begin resumes it.
    drawing_pause();
    if (view <= 0) return false;
    if (shown_view == view) shown_view = 0;
    // Only marks the view as ending. The camera object lives on and can show the next one.
    if (scene_view_is_open(view)) scene_views[u32(view)]->state = u8(SceneView::ends);
    return true;
}

extern const std::span<const RoutineEntry> scene_camera_routines{
    routines<view_direction_angles, saved_view_angles, spawn_sequence_camera, sequence_camera_update,
             sequence_camera_begin, sequence_view_end>};

} // namespace game
