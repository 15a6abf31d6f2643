/*
 * Keeps the cameras of scenes and moves their eyes and targets. Each view is a SceneView record in
 * an object slot, found by number through scene_views. The routines for scripts mostly write a
 * goal, flags and a state. view_update acts on them later: move does what the state asks, then
 * stay_with_goals ties eye and target to what the flags name. Progress is told through
 * event_wait_complete, with the plain number at the beginning and with 0x8000 added at the end.
 */
#include "game/scenes/views.hpp"

#include "game/camera/camera.hpp"
#include "game/graphics/frame.hpp"
#include "game/math/bearings.hpp"
#include "game/math/trigonometry.hpp"
#include "game/props/machines.hpp"
#include "game/scenes/actors.hpp"
#include "game/scenes/scene_camera.hpp"
#include "game/upward_calls.hpp"

#include <algorithm>
#include <cmath>
#include <optional>

namespace game {
namespace {

constexpr u16 end_of_step = 0x8000;

Point sum(Point a, Point b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
Point difference(Point a, Point b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }

std::optional<Point> place_of(u32 character) {
    const Ptr<Character> actor = find_actor(u8(character));
    return actor ? std::optional<Point>(*actor->position) : std::nullopt;
}

const SceneView* find_view(s32 number) {
    return scene_view_is_open(number) ? &*scene_views[u32(number)].value() : nullptr;
}
/// One that may begin to move.
const SceneView* find_idle_view(s32 number) {
    const SceneView* view = find_view(number);
    // Idle means only that no fresh movement waits for its first update. A view in the middle of a
    // glide passes, and the new movement takes over its state.
    return view && !view->flags.has(SceneView::has_just_begun) ? view : nullptr;
}

// Clearing the flags also unties eye and target from characters and goals. Glides and jumps end by
// setting the state alone, so that stay_with_goals goes on following.
void rest(const SceneView& view) {
    view.state = u8(SceneView::rests);
    view.flags = 0;
}

void tell_begin(const SceneView& view) { event_wait_complete(EventWait::camera_step, u16(view.number)); }
void tell_end(const SceneView& view) { event_wait_complete(EventWait::camera_step, u16(view.number | end_of_step)); }

} // namespace

// --- opening ---------------------------------------------------------------------------------------------------------

bool view_spawn(s32 number, float eye_x, float eye_y, float eye_z, float x, float y, float z) {
    if (number < 1 || number >= s32(scene_views.count)) return false;
    const Ptr<ObjectSlot> slot = object_alloc(10, 4, not_drawn);
    if (!slot) return false;
    slot->role = u8(scene_role);
    slot->enable_bits |= mode_play | event_is_updated;
    const Ptr<SceneView> view = slot->record.as<SceneView>();
    fill_memory(view.address, 0, sizeof(SceneView));
    view->number = s16(number);
    view->zoom = s16(SceneView::normal);
    view->slot = slot;
    *view->eye = {eye_x, eye_y, eye_z};
    *view->target = {x, y, z};
    scene_views[u32(number)] = view;
    slot->update = callback<view_update>;
    event_wait_complete(EventWait::view_ready, u16(number));
    return true;
}

bool view_open(s32 number) {
    // An open view stays where it is and gets its normal zoom back, which also lifts lost. The
    // event is completed all the same, so a waiting script goes on though the result is false.
    if (const SceneView* view = find_view(number)) {
        view->zoom = s16(SceneView::normal);
        event_wait_complete(EventWait::view_ready, u16(number));
        return false;
    }
    const Point eye = player_eye[0], target = player_target[0];
    return view_spawn(number, eye.x, eye.y, eye.z, target.x, target.y, target.z);
}

// Only marks the views. Each frees itself in its next view_update, and until then its number still
// counts as open.
void end_scene_views() {
    for (u32 i = 0; i < scene_views.count; ++i)
        if (scene_views[i]) scene_views[i]->state = u8(SceneView::ends);
}

// --- settings --------------------------------------------------------------------------------------------------------

bool view_set_goals(s32 number, float eye_x, float eye_y, float eye_z, float x, float y, float z) {
    if (number <= 0) return false;
    const SceneView* view = find_view(number);
    if (!view) return view_spawn(number, eye_x, eye_y, eye_z, x, y, z);
    view->state = u8(SceneView::jumps);
    *view->eye_goal->place = {eye_x, eye_y, eye_z};
    *view->target_goal->place = {x, y, z};
    // Keeps other movements from changing the state before the jump is made. The jump then clears
    // it with all other flags.
    view->flags |= SceneView::has_just_begun;
    return true;
}

bool view_mode_set(s32 number, u8 zoom) {
    const SceneView* view = find_view(number);
    if (!view || view->zoom == SceneView::lost) return false;
    // Zoom 0 leaves the stored zoom as it was. Zooms from 5 up change nothing but still return
    // true, so lost can't be set from here.
    if (zoom == 0) rest(*view);
    else if (zoom <= SceneView::nearest) view->zoom = s16(zoom);
    return true;
}

// --- movements -------------------------------------------------------------------------------------------------------

namespace {

enum class Part : u8 { eye, target };
struct Movement {
    s32 view;
    u8 flags;
    u32 character;
    Point place; // or from somebody
    s32 frames;  // 0: at once
};

// The begin is told here because no update will do it: rest clears has_just_begun. With zoom lost,
// view_mode_set then refuses the view.
bool lose_character(const SceneView& view) {
    tell_begin(view);
    rest(view);
    view.zoom = s16(SceneView::lost);
    return false;
}

/// The game's own camera jumps.
bool move_game_camera(const Movement& movement, Part part) {
    // The frames aren't looked at, so a move over 60 frames also arrives at once. The character's
    // place is read now and isn't followed afterwards.
    const bool follows = movement.flags & (part == Part::eye ? SceneView::eye_follows : SceneView::target_follows);
    Point from{0, 0, 0};
    if (follows) {
        const auto place = place_of(movement.character);
        // Without the character the camera stays where it is, but the event is completed and the
        // result is true, so a waiting script isn't held up.
        if (!place) return event_wait_complete(EventWait::camera_step, game_camera), true;
        from = *place;
    } else if (part == Part::eye && movement.flags & SceneView::eye_goes_with_target) {
        from = player_target[0];
    }
    const Point to = sum(from, movement.place);
    part == Part::eye ? player_eye.set(0, to) : player_target.set(0, to);
    if (const Ptr<Camera> camera = cameras[0]) {
        camera->mode = s16(Camera::follows);
        (part == Part::eye ? *camera->position : *camera->target) = to;
    }
    event_wait_complete(EventWait::camera_step, game_camera);
    return true;
}

bool begin(const Movement& movement, Part part) {
    if (movement.view == game_camera) return move_game_camera(movement, part);
    const SceneView* found = find_idle_view(movement.view);
    if (!found) return false;
    const SceneView& view = *found;
    const bool at_once = movement.frames <= 0;
    const u8 needs_character = part == Part::eye || at_once ? SceneView::eye_follows : SceneView::target_follows;
    if (movement.flags & needs_character && !find_actor(u8(movement.character))) return lose_character(view);

    // Only bits of the part that moves are cleared, so a target that follows a character goes on
    // doing so while the eye gets a new goal.
    constexpr u8 of_eye = SceneView::eye_stays_with_goal | SceneView::eye_follows | SceneView::eye_goes_with_target;
    constexpr u8 of_target = SceneView::target_stays_with_goal | SceneView::target_follows;
    const ViewGoal& goal = part == Part::eye ? *view.eye_goal : *view.target_goal;
    *goal.place = movement.place;
    if (!at_once) goal.frames = float(movement.frames);
    if (part == Part::eye) {
        view.eye_character = u8(movement.character);
        view.flags.clear(of_eye);
    } else {
        view.target_character = u8(movement.character);
        view.flags.clear(of_target);
    }
    // Because has_just_begun stays set until the next update, a second movement in the same frame
    // is refused, even one for the other part.
    view.flags |= movement.flags | SceneView::has_just_begun;
    view.state = u8(!at_once ? SceneView::glides : part == Part::eye ? SceneView::eye_jumps : SceneView::target_jumps);
    return true;
}

} // namespace

bool view_eye_move(s32 view, u32 flags, u32 character, s32 x, s32 y, s32 z, s32 frames) {
    if (view != game_camera && frames <= 0) return view_eye_set(view, flags, character, x, y, z);
    return begin({view, u8(flags), character, {float(x), float(y), float(z)}, frames}, Part::eye);
}
bool view_target_move(s32 view, u32 flags, u32 character, s32 x, s32 y, s32 z, s32 frames) {
    if (view != game_camera && frames <= 0) return view_target_set(view, flags, character, x, y, z);
    return begin({view, u8(flags), character, {float(x), float(y), float(z)}, frames}, Part::target);
}
bool view_eye_set(s32 view, u32 flags, u32 character, s32 x, s32 y, s32 z) {
    return begin({view, u8(flags), character, {float(x), float(y), float(z)}, 0}, Part::eye);
}
bool view_target_set(s32 view, u32 flags, u32 character, s32 x, s32 y, s32 z) {
    return begin({view, u8(flags), character, {float(x), float(y), float(z)}, 0}, Part::target);
}

bool view_orbit_start(s32 number, float distance, float yaw, float pitch, s32 frames) {
    const SceneView* found = find_idle_view(number);
    if (!found) return false;
    const SceneView& view = *found;
    // Flags that tie the eye to a character or the target are kept. stay_with_goals looks at
    // eye_orbits first, and orbit turns the goal back into their form at the end.
    view.flags |= SceneView::has_just_begun | SceneView::eye_stays_with_goal | SceneView::eye_orbits;
    view.state = u8(SceneView::orbits);
    view.eye_goal->frames = float(frames);
    // The goal's place now holds distance, yaw and pitch as they are at the start. An eye at (0,
    // 0, 100) with the target at (0, 0, 0) gives 100, 0 and 0.
    const Point eye = *view.eye, target = *view.target, way = difference(eye, target);
    *view.eye_goal->place = {distance_between(eye, target), atan2_f32(way.x, way.z),
                             atan2_f32(way.y, plan_distance(eye, target))};
    // The arguments are changes over the whole movement, not end values: starting 100 away, a
    // distance of 50 over 25 frames adds 2 each time and ends at 150. The max avoids a division by
    // zero; with 0 frames orbit ends in its first update without a step.
    const float steps = float(std::max(frames, 1));
    *view.orbit_step = {distance / steps, yaw / steps, pitch / steps};
    return true;
}

// --- each frame ------------------------------------------------------------------------------------------------------

namespace {

/// Nothing: whom it follows isn't there.
std::optional<Point> eye_goal(const SceneView& view) {
    const Point place = *view.eye_goal->place;
    if (view.flags.has(SceneView::eye_follows)) {
        const auto from = place_of(view.eye_character);
        return from ? std::optional(sum(*from, place)) : std::nullopt;
    }
    return view.flags.has(SceneView::eye_goes_with_target) ? sum(*view.target, place) : place;
}
std::optional<Point> target_goal(const SceneView& view) {
    const Point place = *view.target_goal->place;
    if (!view.flags.has(SceneView::target_follows)) return place;
    const auto from = place_of(view.target_character);
    return from ? std::optional(sum(*from, place)) : std::nullopt;
}
void jump(const Vector& point, const std::optional<Point>& to) {
    if (to) point = *to;
}

/// True when it has just begun. That takes a frame of its own.
bool begins_now(const SceneView& view) {
    if (!view.flags.has(SceneView::has_just_begun)) return false;
    view.flags.clear(SceneView::has_just_begun);
    tell_begin(view);
    return true;
}

/// A frame on the way to a goal. False when it was there already.
bool glide(const Vector& point, const ViewGoal& goal, const std::optional<Point>& to) {
    // The last step was made when the count came down to 1, so this call only ends the glide. From
    // 0 to 90 with frames 4, the counts 3, 2 and 1 lead to 30, 60 and 90.
    if (goal.frames <= 1) {
        goal.frames = 0.0f;
        return false;
    }
    const float frames = --goal.frames;
    if (to) {
        // The rest of the way is measured anew each time, so even a goal that moves is met in the
        // last step, where the divisor is 1.
        const Point from = point, way = difference(*to, from);
        point = {from.x + way.x / frames, from.y + way.y / frames, from.z + way.z / frames};
    }
    return true;
}

// Makes the goal the offset that the eye really has now. The character may have walked on since
// the last step, and stay_with_goals would otherwise pull the eye after it with a jerk.
void keep_distance(const SceneView& view) {
    if (!view.flags.has(SceneView::eye_follows)) return;
    if (const auto from = place_of(view.eye_character)) *view.eye_goal->place = difference(*view.eye, *from);
}

void glide(const SceneView& view) {
    // begins_now is asked first, so the eye doesn't move in the frame that begins. The target
    // below takes a step in that frame already.
    if (!begins_now(view) && !glide(*view.eye, *view.eye_goal, eye_goal(view))) {
        // One state serves both parts, so the view rests only when the other has no frames left
        // either.
        if (view.target_goal->frames == 0) view.state = u8(SceneView::rests);
        keep_distance(view);
        tell_end(view);
    }
    if (!glide(*view.target, *view.target_goal, target_goal(view))) {
        if (view.eye_goal->frames == 0) view.state = u8(SceneView::rests);
        tell_end(view);
    }
}

void orbit(const SceneView& view) {
    // The result isn't used: unlike the eye in a glide, an orbit takes its first step in the frame
    // that begins.
    begins_now(view);
    if (view.eye_goal->frames > 0) {
        *view.eye_goal->place = sum(*view.eye_goal->place, *view.orbit_step);
        --view.eye_goal->frames;
        return;
    }
    view.state = u8(SceneView::rests);
    // The goal still holds distance, yaw and pitch, but without eye_orbits it is read as an
    // offset, so it is rewritten before the flag goes. When both flags are set the offset from the
    // target stays, the one stay_with_goals asks for first.
    keep_distance(view);
    if (view.flags.has(SceneView::eye_goes_with_target)) *view.eye_goal->place = difference(*view.eye, *view.target);
    view.flags ^= SceneView::eye_orbits;
    tell_end(view);
}

void follow_cradle(const SceneView& view) {
    if (!cradle) {
        view.state = u8(SceneView::rests);
        return;
    }
    const Point place = *cradle->position;
    // Any flag means that it still waits. With the target at z 200 and the cradle at 199.5 the
    // difference is below 1, so the flags go and the target is on the cradle from this update on.
    if (std::abs(view.target->z - place.z) < 1) view.flags = 0;
    if (view.flags == 0) *view.target = {place.x, float(place.y + above_cradle), place.z};
}

void end(const SceneView& view) {
    if (shown_view == view.number) shown_view = 0;
    scene_views[u32(view.number)] = null;
    // Comes last, since the view is read from this slot's record up to here. Its number is cleared
    // before, so find_view can't lead to a freed record.
    object_free(view.slot);
}

void move(const SceneView& view) {
    switch (view.state) {
    case SceneView::jumps:
        copy(view.eye, view.eye_goal->place);
        copy(view.target, view.target_goal->place);
        view.state = view.flags = 0;
        event_wait_complete(EventWait::view_ready, u16(view.number));
        event_wait_complete(EventWait::view_ready, u16(view.number | end_of_step));
        return;
    case SceneView::eye_jumps:
    case SceneView::target_jumps:
        // Begin and end are told in the same update. If the flags tie the part to its goal,
        // stay_with_goals keeps it there from now on.
        if (begins_now(view)) tell_end(view);
        if (view.state == SceneView::eye_jumps) jump(*view.eye, eye_goal(view));
        else jump(*view.target, target_goal(view));
        view.state = u8(SceneView::rests);
        return;
    case SceneView::glides: return glide(view);
    case SceneView::orbits: return orbit(view);
    case SceneView::follows_machine: return follow_cradle(view);
    }
}

void stay_with_goals(const SceneView& view) {
    const bool glides = view.state == SceneView::glides;
    // Both bits are needed: 0x18 keeps the target with the character, 0x10 alone takes it there
    // without staying. The target is done before the eye, whose place may be measured from it.
    constexpr u8 stays_with_somebody = SceneView::target_stays_with_goal | SceneView::target_follows;
    if (!(glides && view.target_goal->frames != 0) && (view.flags & stays_with_somebody) == stays_with_somebody)
        jump(*view.target, target_goal(view));

    if ((glides && view.eye_goal->frames != 0) || !view.flags.has(SceneView::eye_stays_with_goal)) return;
    if (view.flags.has(SceneView::eye_orbits)) {
        const float distance = view.eye_goal->place->x, yaw = view.eye_goal->place->y, pitch = view.eye_goal->place->z;
        // The reverse of what view_orbit_start measures: distance 100 with yaw and pitch 0 puts
        // the eye 100 from the target along z.
        const float across = distance * cos_f32(pitch);
        *view.eye = sum(*view.target, {across * sin_f32(yaw), distance * sin_f32(pitch), across * cos_f32(yaw)});
    } else if (view.flags.has(SceneView::eye_goes_with_target)) {
        *view.eye = sum(*view.target, *view.eye_goal->place);
    } else if (view.flags.has(SceneView::eye_follows)) {
        jump(*view.eye, eye_goal(view));
    }
}

} // namespace

void view_update(Ptr<ObjectSlot> slot) {
    const SceneView& view = *slot->record.as<SceneView>();
    if (view.state == SceneView::ends) return end(view);
    move(view);
    stay_with_goals(view);
}

// --- for single scenes -----------------------------------------------------------------------------------------------

bool view_reset_to_saved(s32 number) {
    const SceneView* view = find_view(number);
    if (!view) return false;
    view->zoom = s16(SceneView::normal);
    *view->eye = player_eye[0];
    *view->target = player_target[0];
    // Without this a glide or a tie to a goal could move the view away again in its next update.
    rest(*view);
    return true;
}

bool view_copy_to_camera(s32 number) {
    const SceneView* view = find_view(number);
    if (!view || !cameras[0]) return false;
    const Point eye = *view->eye, target = *view->target;
    *cameras[0]->position = eye;
    *cameras[0]->target = target;
    player_eye.set(0, eye);
    player_target.set(0, target);
    return true;
}

static const SceneView* track_cradle() {
    const SceneView* view = find_view(1);
    if (view) view->state = u8(SceneView::follows_machine);
    return view;
}
bool view1_track_wait() {
    const SceneView* view = track_cradle();
    // Any flag makes follow_cradle wait. This one also keeps other movements from beginning, as
    // find_idle_view refuses the view until the cradle clears it.
    if (view) view->flags |= SceneView::has_just_begun; // what it follows now, it follows until then
    return view;
}
bool view1_track() {
    const SceneView* view = track_cradle();
    if (view) view->flags = 0;
    return view;
}

extern const std::span<const RoutineEntry> view_routines{
    routines<view_spawn, view_open, view_update, view_set_goals, view_mode_set, view_eye_move, view_target_move,
             view_eye_set, view_target_set, view_orbit_start, view_reset_to_saved, view_copy_to_camera,
             view1_track_wait, view1_track>};

} // namespace game
