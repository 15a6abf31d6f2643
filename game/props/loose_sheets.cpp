/*
 * Keeps sheets of paper that rest until a character runs past, then lets their four corners
 * flutter until the sheet settles again. The index in `pickup` ties a sheet to its part of the
 * shared arrays: corners, lifts and vertices from 4 * index on, so sheet 3 has 12 to 15. While it
 * flies, flutter changes the heights of the corners and place_corners derives their x and z from
 * position and heading. The draw routine copies the corners into the vertices.
 */
#include "game/props/loose_sheets.hpp"

#include "game/graphics/frame.hpp"
#include "game/math/bearings.hpp"
#include "game/math/trigonometry.hpp"
#include "game/objects/model_drawing.hpp"
#include "game/world/area_drawing.hpp"
#include "game/world/character.hpp"
#include "vesperin/os_routines.hpp"

#include <algorithm>

namespace game {
namespace {

enum SheetState : s16 { lies = 0, flies = 1 };
constexpr float rest_height = 1; // above its floor, which `home` keeps
// A sheet of 30 by 40, in order round its rim. The triangles in loose_sheet_draw share the
// diagonal from corner 1 to corner 3 and rely on that order.
constexpr Point own_corners[]{{-15, 0, -20}, {-15, 0, 20}, {15, 0, 20}, {15, 0, -20}};

/// Puts the corners where the sheet is; they keep their heights.
void place_corners(const Prop& sheet) {
    matrix_start();
    matrix_move(Point(*sheet.position));
    matrix_rotate_y(sheet.heading);
    for (u32 i = 0; i < 4; ++i) {
        const Point place = matrix_point(own_corners[i]);
        const Vector& corner = sheet_corners[4 * u32(s32(sheet.pickup)) + i];
        corner.x = place.x;
        corner.z = place.z;
    }
}

void wait_for_runner(const Prop& sheet) {
    const SheetConstants& c = *sheet_constants;
    for (u32 i = 0; i < characters.count; ++i) {
        const Character& runner = characters[i];
        const Vector& motion = *runner.hip_motion;
        const float distance = plan_distance(*runner.position, *sheet.position);
        const float speed = sqrt_f32(motion.x * motion.x + motion.z * motion.z);
        // The first character in the list who is near and fast enough sets the sheet off; those
        // after him have no effect on it.
        if (runner.role == Character::free || distance >= c.reach || speed < c.slowest_runner) continue;

        const float lift = float((c.nearest_lift - distance / c.far) * (speed * c.lift_by_speed));
        // All four corners start with the same lift; the chance in flutter then makes them differ.
        for (u32 corner = 0; corner < 4; ++corner)
            sheet_lifts[4 * u32(s32(sheet.pickup)) + corner] = lift > c.highest_lift ? 20.0f : lift;
        // The push points from the runner to the sheet. Its strength is divided by his speed, so
        // at the same distance a faster runner gives less drift.
        const double nearness = c.nearest_drift - distance / c.far, drift = c.drift * nearness / speed;
        // `speed` is the turn in each frame, which flutter adds to the heading.
        sheet.speed = float(c.turn * nearness);
        *sheet.motion = {float((sheet.position->x - runner.position->x) * drift), 0,
                         float((sheet.position->z - runner.position->z) * drift)};
        sheet.state = flies;
        return;
    }
}

void flutter(const Prop& sheet) {
    const SheetConstants& c = *sheet_constants;
    const float floor = sheet.home->y;
    float heights = 0;
    for (u32 i = 0; i < 4; ++i) {
        const u32 corner = 4 * u32(s32(sheet.pickup)) + i;
        const Vector& place = sheet_corners[corner];
        // A corner at rest height must not pass this test, or it would be put back here in each
        // frame and the sheet could never leave the floor.
        if (place.y - floor < c.lowest) {
            place.y = floor + rest_height;
        } else {
            // The low three bits of the counter, 0 to 7, become -4 to 3, read anew for each
            // corner.
            const s32 chance = s32(u32(osGetCount_trelix()) & 7) - 4;
            float lift = float(sheet_lifts[corner] - c.weight * (c.chance * chance + c.lowest));
            // Drag works against the motion both ways. A rising corner loses a share of its lift;
            // for a falling one the square is positive, so adding it slows the fall.
            lift = float(lift >= 0 ? lift - lift * c.drag_upwards : lift + c.drag_downwards * (lift * lift));
            sheet_lifts[corner] = lift;
            place.y += lift;
        }
        heights += place.y - floor;
    }
    const float height = float(c.mean * heights);
    // All four heights count together, so one corner can touch the floor while the sheet still
    // flies.
    if (height > c.lies_below) {
        const Vector& drift = *sheet.motion;
        drift.x -= drift.x * c.drag;
        drift.z -= drift.z * c.drag;
        *sheet.position = {sheet.position->x + drift.x, floor + height, sheet.position->z + drift.z};
        sheet.heading += sheet.speed;
    } else {
        sheet.position->y = floor + rest_height;
        sheet.state = lies;
        // Corners still in the air come down too, so that a sheet at rest is flat.
        for (u32 i = 0; i < 4; ++i) sheet_corners[4 * u32(s32(sheet.pickup)) + i].y = floor + rest_height;
    }
    // Comes last, because it needs the new position and heading.
    place_corners(sheet);
}

} // namespace

s32 loose_sheet_slot_take() {
    for (u32 i = 0; i < sheet_count; ++i) {
        if (sheets_taken[i] != 0) continue;
        sheets_taken[i] = 1.0f;
        return s32(i);
    }
    return -1;
}
void loose_sheets_clear() {
    for (u32 i = 0; i < sheet_count; ++i) sheets_taken[i] = 0.0f;
}

bool loose_sheet_spawn(Ptr<PropPlacement> placement, s32 memory, s32 number) {
    const s32 index = loose_sheet_slot_take();
    if (index < 0) return false;
    const Ptr<ObjectSlot> slot = object_alloc(1, 4, 2);
    if (!slot) {
        // Gives the number back, which would otherwise stay taken without a sheet.
        sheets_taken[u32(index)] = 0.0f;
        return false;
    }
    constexpr s16 sheet_role = 4;
    const Ptr<Prop> pointer = slot->record.as<Prop>();
    const Prop& sheet = *pointer;
    // Has to come before the fields are set, as it wipes the whole record.
    fill_memory(pointer.address, 0, sizeof(Prop));
    slot->role = target_role;
    slot->owner = null;
    slot->update = callback<loose_sheet_update>;
    slot->draw = callback<loose_sheet_draw>;
    sheet.role = sheet_role;
    prop_take_placement(sheet, *placement, memory, number);
    // Needs the position from the placement; flutter later takes the height of the floor from
    // `home`.
    copy(sheet.home, sheet.position);
    sheet.presence = Body::gone;
    sheet.model = prop_model(placement->model);
    sheet.pickup = index;
    prop_place_footprint(*sheet.body);

    const u32 first = 4 * u32(index);
    for (u32 i = 0; i < 4; ++i) copy(sheet_vertices[first + i], sheet_model[i]);
    place_corners(sheet);
    // place_corners sets only x and z, so the heights are given here.
    for (u32 i = 0; i < 4; ++i) sheet_corners[first + i].y = sheet.position->y + rest_height;
    return true;
}

void loose_sheet_update(Ptr<ObjectSlot> slot) {
    const Prop& sheet = *slot->record.as<Prop>();
    // A sheet that is set off here begins to flutter in the next update.
    if (sheet.state == lies) wait_for_runner(sheet);
    else flutter(sheet);
    slot->drawable = 1;
}

void loose_sheet_draw(Ptr<ObjectSlot> slot) {
    using namespace gfx;
    const Prop& sheet = *slot->record.as<Prop>();
    if (!slot->drawable || !viewed_areas().has(sheet.area) ||
        !object_in_view_test(sheet.position, body_reach(*sheet.body)))
        return;
    const u32 first = 4 * u32(s32(sheet.pickup));
    for (u32 i = first; i < first + 4; ++i) {
        const Point place = sheet_corners[i];
        sheet_vertices[i].position[0] = to_s16(place.x);
        sheet_vertices[i].position[1] = to_s16(place.y);
        sheet_vertices[i].position[2] = to_s16(place.z);
    }
    view_entry_update(player_records[0]->area);
    constexpr Mix paper{primitive, zero, shade, zero};
    constexpr Mix lit_texture{texel, zero, shade, zero}, cover{zero, zero, zero, texel};
    constexpr u32 colour = 0xB9B4B4FF;
    // The corners are already in world coordinates, hence the identity matrix. Culling is off for
    // the two triangles, so the sheet shows from both sides; the last combine and geometry
    // commands set the state for what is drawn next.
    append(main_gfx_pointer, {load_matrix(fixed_identity_matrix), pipe_sync(), primitive_colour(colour, 0xFF),
                              combine(paper, paper, unchanged, unchanged), geometry(cull_back, 0),
                              load_vertices(sheet_vertices + first, 4), triangles(0, 1, 3, 1, 2, 3), pipe_sync(),
                              combine(lit_texture, cover, unchanged, unchanged), geometry(0, cull_back)});
}

extern const std::span<const RoutineEntry> loose_sheet_routines{
    routines<loose_sheet_slot_take, loose_sheets_clear, loose_sheet_spawn, loose_sheet_update, loose_sheet_draw>};

} // namespace game
