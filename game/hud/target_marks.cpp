/*
 * Keeps a short trail of screen positions for each kind of mark and each player, and draws it as
 * thin crosses or corners. An update function finds the target; hud_target_project then turns its
 * place in the world into the newest entry of a ring of four, or lose shortens the trail. The draw
 * functions walk the ring from the newest entry back. A change of target starts the countdown
 * closing_in, which projecting counts down and drawing uses to gather the marks about the target,
 * so the update has to come before the drawing in a frame.
 */
#include "game/hud/target_marks.hpp"

#include "game/camera/camera.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/math/matrix.hpp"
#include "game/math/trigonometry.hpp"
#include "game/player/action_button.hpp"
#include "game/two_d/rectangles.hpp"
#include "game/world/character.hpp"
#include "game/world/things.hpp"

#include <algorithm>
#include <cmath>

namespace game {
namespace {

constexpr auto& list = main_gfx_pointer;
const MarkConstants& constants() { return *mark_constants; }

constexpr s32 closing_frames = 6, pulse_frames = 30;
constexpr Global<0x801109E8, s32> pulse_frame;

// What each kind was over in the frame before.
constexpr GlobalArray<0x80110E1C, Ptr<Character>, 4> looked_at;
constexpr GlobalArray<0x80110E2C, Ptr<Character>, 4> locked_on;
constexpr GlobalArray<0x80110E3C, Ptr<Body>, 4> fired_at;
constexpr GlobalArray<0x80110E4C, Ptr<Body>, 1> used;

/// True when the target is another one; then its mark closes in on it.
bool take_target(const TargetMarks& marks, s32 player, const auto& old, const auto& target) {
    if (old.value() == target) return false;
    // Null is stored too, so that a target who is lost and comes back counts as a new one and the
    // mark closes in again.
    old = target;
    marks.closing_in[player] = closing_frames;
    return true;
}
void lose(const TargetMarks& marks, s32 player) {
    const Reference<s32> count = marks.count[player];
    // The oldest entry goes first, so a full trail is gone after four calls without a target.
    count = std::max(count - 1, 0);
}

void follow_character(const TargetMarks& marks, s32 player, const auto& old, Ptr<Character> target) {
    take_target(marks, player, old, target);
    if (!target) return lose(marks, player);
    const Point chest = *target->hip;
    hud_target_project(player, pointer_to(marks), chest.x, chest.y, chest.z);
}

// --- where on the screen ---------------------------------------------------------------------------------------------

/// What of the screen a player's view has, whatever of it is shown.
struct View {
    float x, y, half_height;
};
// Centre and half height in pixels. Two players have their views one above the other; with three
// or more each has a quarter, so player 3 has its centre at 240, 180.
View view_of(s32 player) {
    if (player_mode_bits.has(one_player)) return {160, 120, 120};
    if (player_count <= 2) return {160, player == 0 ? 67.2f : 171.0f, 72};
    return {player % 2 == 0 ? 80.0f : 240.0f, player < 2 ? 60.0f : 180.0f, 60};
}

struct Seen {
    float side, up, depth; // from the eye
};
// Splits the way to the point into parts across, above and along the line of sight, first on the
// floor plan and then tilted by the view's pitch. For an eye at 0, 0, 0 that looks at 0, 0, 10,
// the point 3, 4, 20 has side 3, up 4 and depth 20.
Seen seen_from(Point eye, Point look_at, Point point) {
    const Point view{look_at.x - eye.x, look_at.y - eye.y, look_at.z - eye.z},
        way{point.x - eye.x, point.y - eye.y, point.z - eye.z};
    const float level = sqrt_f32(view.x * view.x + view.z * view.z), length = sqrt_f32(level * level + view.y * view.y);
    // A view straight up or down has no direction on the plan to divide by. The depth of 0 makes
    // hud_target_project treat the point as out of sight.
    if (level == 0) return {0, 0, 0};
    const float ahead = (way.x * view.x + way.z * view.z) / level;
    return {(way.x * view.z - way.z * view.x) / level, (level * way.y - view.y * ahead) / length,
            (ahead * level + view.y * way.y) / length};
}

// --- drawing ---------------------------------------------------------------------------------------------------------

void line(float x0, float y0, float x1, float y1) {
    rect_draw(list, to_s16(x0), to_s16(y0), to_s16(x1), to_s16(y1), 1);
}

// Four arms, each with a bar across its inner end, leave the middle free: with x at 160 and a
// width of 10 the left arm runs from 140 to 150 and the right one from 170 to 180.
void draw_cross(float x, float y, float width, float height) {
    const auto bar_height = float(constants().bar_height * height), bar_width = float(constants().bar_width * width);
    line(x - 2 * width, y, x - width, y);
    line(x - width, y - bar_height, x - width, y + bar_height);
    line(x + width, y, x + 2 * width, y);
    line(x + width, y - bar_height, x + width, y + bar_height);
    line(x, y - 2 * height, x, y - height);
    line(x - bar_width, y - height, x + bar_width, y - height);
    line(x, y + height, x, y + 2 * height);
    line(x - bar_width, y + height, x + bar_width, y + height);
}

void draw_corners(float x, float y, float width, float height) {
    const auto gap_width = float(constants().gap_width * width), gap_height = float(constants().gap_height * height);
    for (const float edge : {y - height, y + height}) {
        line(x - width, edge, x - gap_width, edge);
        line(x + gap_width, edge, x + width, edge);
    }
    for (const float edge : {x - width, x + width}) {
        line(edge, y - height, edge, y - gap_height);
        line(edge, y + gap_height, edge, y + height);
    }
}

/// Turns about itself above a target that is so low on the screen that its mark can't be seen well.
void draw_pointer(float x, float top, float scale, s32 step) {
    // The phase falls to 0 and rises again while pulse_frame runs from 0 to 29, and the width
    // follows it, which looks like a turn. The step sets the entries of a trail apart: at
    // pulse_frame 10, step 0 gives 5 and step 3 gives 2.
    const s32 phase = std::abs(pulse_frame + step - pulse_frames / 2);
    const auto scale_x = float(scale * float(phase) * 2 / constants().pulse);
    sprite_set_scale(mark_pointer, scale_x, scale);
    const float y = std::min(top - float(mark_pointer->height + 15) * scale, 210.0f);
    sprite_draw_at(list, mark_pointer, to_s32(x - float(mark_pointer->width) * scale_x / 2), to_s32(y));
}

} // namespace

void hud_target_project(s32 player, Ptr<TargetMarks> at, float x, float y, float z) {
    const TargetMarks& marks = *at;
    const Seen seen = seen_from(player_eye[u32(player)], player_target[u32(player)], {x, y, z});
    // Written this way round, the test also turns away a depth that is no number.
    if (!(seen.depth > 0)) return lose(marks, player);

    // All kinds and players share this counter and each projected target moves it on, so pointers
    // turn faster while several marks are up.
    pulse_frame = (pulse_frame + 1) % pulse_frames;
    const s32 newest = (marks.newest[player] + 1) % TargetMarks::places, place = player * TargetMarks::places + newest;
    marks.newest[player] = newest;
    const View view = view_of(player);
    const auto angle = float(player_view_angle * constants().half_turn_radians / constants().whole_turn);
    // Half the view's height, divided by the depth and by the tangent of half the view angle. With
    // 60 degrees, a half height of 120 and a depth of 200 that is 120 * 1.732 / 200 = 1.04 pixels
    // for a unit.
    const float scale = view.half_height * cos_f32(angle) / (sin_f32(angle) * seen.depth);
    marks.scales[place] = scale;
    marks.xs[place] = view.x - seen.side * scale;
    marks.ys[place] = view.y - seen.up * scale;
    marks.alphas[place] = 64;
    marks.count[player] = std::min(marks.count[player] + 1, TargetMarks::places);
    // This runs only for a target in front of the eye, so closing in waits until there is
    // something to close in on.
    if (marks.closing_in[player] != 0) --marks.closing_in[player];
}

void hud_draw_target_table(s32 player, Ptr<TargetMarks> at, u8 red, u8 green, u8 blue) {
    const TargetMarks& marks = *at;
    const s32 first = player * TargetMarks::places, newest = marks.newest[player],
              closing_in = marks.closing_in[player];
    // Adding places keeps the remainder from going negative: newest 1 and age 3 give (1 - 3 + 4) %
    // 4 = 2.
    const auto place_of = [&](s32 age) { return first + (newest - age + TargetMarks::places) % TargetMarks::places; };
    rect_set_color(red, green, blue, marks.alphas[place_of(0)]); // a batch is as translucent as its first colour
    rect_batch_begin(list);
    for (s32 age = 0; age < marks.count[player]; ++age) {
        const s32 place = place_of(age);
        float width = marks.width, height = marks.height;
        // One more entry joins with each projection: at closing_in 5 only the newest, grown by 5
        // steps; at 4 the two newest, grown by 4 and 5. The others stay where the old target left
        // them. At 6, as after the loss of a target, none joins and the trail just gets shorter.
        if (closing_in != 0 && age < closing_frames - closing_in) { // all about the target, each larger than the last
            const s32 target = place_of(0);
            // The ring itself is changed, so that once closing in is over no entry is left at the
            // old target's place and the trail goes on from the new one.
            marks.xs[place] = marks.xs[target].value();
            marks.ys[place] = marks.ys[target].value();
            marks.scales[place] = marks.scales[target].value();
            const s32 frames = closing_in + age;
            width = float(width + frames * constants().growth);
            height += float(2 * frames);
        }
        const float x = marks.xs[place], y = marks.ys[place], scale = marks.scales[place];
        width *= scale;
        height *= scale;
        rect_batch_color(list, red, green, blue, marks.alphas[place]);
        if (marks.style == TargetMarks::cross || marks.style == TargetMarks::wide_cross)
            draw_cross(x, y, width, height);
        else draw_corners(x, y, width, height);
        if (marks.style != TargetMarks::corners_with_pointer || y <= 210) continue;
        sprite_set_rgba(mark_pointer, red, green, blue, marks.alphas[place]);
        draw_pointer(x, y - height, scale, place - first);
        rect_batch_begin(list); // the pointer has its own image and palette
    }
    rect_batch_end();
}

// --- the four kinds --------------------------------------------------------------------------------------------------

void hud_update_look_marks(s32 player) {
    const Ptr<Camera> camera = cameras[u32(player)];
    follow_character(*look_marks, player, looked_at[u32(player)], camera ? camera->locked.value() : null);
}

void hud_update_lock_marks(s32 player) {
    const Ptr<Character> record = player_records[u32(player)];
    const bool aims = record && record->intents.has(Character::has_aimed);
    // When he doesn't aim the target counts as null, so the marks go even if locked_targets still
    // holds somebody.
    follow_character(*lock_marks, player, locked_on[u32(player)], aims ? locked_targets[u32(player)].value() : null);
}

void hud_update_fire_marks(s32 player) {
    constexpr float smallest = 20;
    const TargetMarks& marks = *fire_marks;
    const Ptr<Body> thing = aimed_bodies[u32(player)];
    // take_target stands first because it has to record a null as well. The size is measured only
    // when the target changes.
    if (take_target(marks, player, fired_at[u32(player)], thing) && thing) {
        const double size = constants().thing_size;
        marks.width = std::max(float(thing->size->x * size), smallest);
        marks.height = std::max(float(thing->size->y * size / constants().thing_height), smallest);
    }
    if (!thing) return lose(marks, player);
    const Point place = *thing->position;
    hud_target_project(player, fire_marks, place.x, float(place.y + thing->size->y / constants().thing_middle),
                       place.z);
}

void hud_update_use_marks() {
    constexpr float smallest = 20, largest = 30, above_door_handle = 110;
    constexpr u16 has_one_leaf = 0x01, opens_apart = 0x14;
    const TargetMarks& marks = *use_marks;
    const Ptr<Body> body = usable_things[0];
    const bool is_new = take_target(marks, 0, used[0], body);
    if (!body) return lose(marks, 0);

    const Door& thing = *body.as<Door>(); // props have a matrix and centre at the same places
    const Point centre = *thing.centre, size = *thing.size;
    const bool is_door = thing.role == door_thing, has_handle = is_door && !thing.kind.has(has_one_leaf);
    const auto within_limits = [&](float value) { return std::clamp(value, smallest, largest); };
    // A door with a handle has its 110 cut down to 30, while a thing 50 high gets 25. The height
    // then stays until the target changes, but the width below is set on each call.
    if (is_new) marks.height = within_limits(has_handle ? above_door_handle : size.y / 2);

    // matrix_point is given no matrix, so this copy has to come before both of its calls below.
    matrix_copy(current_matrix, thing.matrix);
    const float leaves = is_door && thing.kind.has(opens_apart) ? 2 : 1;
    const Point middle = matrix_point(centre.x * leaves, centre.y, centre.z * leaves);
    s32 height = to_s32(middle.y);
    const float head = player_records[0] ? float(player_records[0]->joints[Bone::head].y) : middle.y;
    // A middle above the player's head is first brought down to 30 above it, and only then raised:
    // a head at 160 and a middle at 200 give 190, which becomes 300 for a door with a handle.
    if (head < float(height)) height = to_s32(head + 30);
    height += has_handle ? s32(above_door_handle) : to_s32(size.y / 2);
    hud_target_project(0, use_marks, float(to_s32(middle.x)), float(height), float(to_s32(middle.z)));

    const float reach = matrix_point(std::abs(centre.x) + size.x, 0.0f, std::abs(centre.z) + size.z).x;
    marks.width = within_limits(float(to_s32(reach)) - thing.position->x);
}

void hud_draw_look_marks(s32 player) { hud_draw_target_table(player, look_marks, 0, 255, 40); }
void hud_draw_lock_marks(s32 player) { hud_draw_target_table(player, lock_marks, 0, 255, 40); }
void hud_draw_fire_marks(s32 player) { hud_draw_target_table(player, fire_marks, 255, 0, 0); }
void hud_draw_use_marks() { hud_draw_target_table(0, use_marks, 0, 222, 255); }

extern const std::span<const RoutineEntry> target_mark_routines{
    routines<hud_target_project, hud_draw_target_table, hud_update_look_marks, hud_draw_look_marks,
             hud_update_lock_marks, hud_draw_lock_marks, hud_update_fire_marks, hud_draw_fire_marks,
             hud_update_use_marks, hud_draw_use_marks>};

} // namespace game
