/*
 * Hangs a panelled cloth from a character's chest bone and swings it without keeping any speeds: a
 * corner's last place is its memory, so it lags when the anchors move. Spawning lays out 22
 * corners in global tables; each update then pins the anchors, swings the rest from the top down,
 * copies corners that meet at a seam and rebuilds the normals. Places are kept twice, as floats to
 * reckon with and as 16-bit records to draw. Drawing copies the records to the vertex buffer.
 */
#include "game/effects/cloth.hpp"

#include "game/effects/images.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/graphics/lights.hpp"
#include "game/math/bearings.hpp"
#include "game/math/trigonometry.hpp"
#include "game/objects/model_drawing.hpp"

#include <initializer_list>

namespace game {
namespace {

void set_record(s32 point, Point drawn) {
    const PosedVertex& vertex = cloth_vertex_records[u32(point)];
    vertex.position[0] = to_s16(drawn.x);
    vertex.position[1] = to_s16(drawn.y);
    vertex.position[2] = to_s16(drawn.z);
}

void copy_points(std::initializer_list<std::pair<s32, s32>> pairs) { // to, from
    for (const auto& [to, from] : pairs) cloth_point_copy(to, from);
}

/// Both sides share the waist's middle; the seam hangs between them.
void fasten(const Character& wearer) {
    matrix_copy(current_matrix, pointer_to(wearer.bones[Bone::chest]));
    // Anchors are given in the chest's frame, so its matrix has to be current. The place that
    // threads hang from differs from the drawn one: point 1 hangs from y -16, z 21 and is drawn at
    // y -9, z 15.
    cloth_point_set_anchor(1, -3, -16, 21, -9, 15);
    cloth_point_set_anchor(2, -3, -19, 0, -14, 0);
    cloth_point_set_anchor(6, -3, -16, -21, -9, -15);
    cloth_point_copy(5, 2);
}
// Needs the final places of 0, 1, 6 and 7, so it comes after the links are solved. Solving them
// overwrites current_matrix, which is why the chest is loaded again.
void close_sides(const Character& wearer, const ClothConstants::Side& side) {
    matrix_copy(current_matrix, pointer_to(wearer.bones[Bone::chest]));
    const Point left = matrix_point(side.up, 0.0, side.left), right = matrix_point(side.up, 0.0, side.right);
    cloth_point_set(17, left.x, left.y, left.z);
    cloth_point_set(21, right.x, right.y, right.z);
    copy_points({{16, 1}, {18, 0}, {19, 7}, {20, 6}});
}

// --- normals ---------------------------------------------------------------------------------------------------------

void set_normal(s32 vertex, s32 a, s32 b, s32 c) {
    const auto way = [](s32 from, s32 to) {
        const Point p = cloth_points[u32(from)], q = cloth_points[u32(to)];
        return Point{q.x - p.x, q.y - p.y, q.z - p.z};
    };
    const Point u = way(a, b), v = way(b, c);
    const Point normal{u.y * v.z - u.z * v.y, u.z * v.x - u.x * v.z, u.x * v.y - u.y * v.x};
    float length = distance_between({}, normal);
    // Corners in one line give a zero product; a length of 1 then leaves a zero normal and avoids
    // a division by zero.
    if (length == 0) length = 1;
    const double scale = cloth_constants->normal_length / length;
    const auto& direction = cloth_vertex_records[u32(vertex)].direction;
    direction[0] = to_s8(normal.x * scale);
    direction[1] = to_s8(normal.y * scale);
    direction[2] = to_s8(normal.z * scale);
}

/// Corners that lie at one place look the same way.
void share_normal(std::initializer_list<s32> vertices) {
    for (s32 axis = 0; axis < 3; ++axis) {
        s32 sum = 0;
        for (const s32 vertex : vertices) sum += cloth_vertex_records[u32(vertex)].direction[axis];
        const s32 count = s32(vertices.size());
        // A sum of -3 over two gives -2, while -4 over three gives -1. The shift is a true mean
        // for two and four vertices, but not for longer lists.
        const s8 mean = s8(count == 3 ? sum / 3 : sum >> count / 2); // halves and quarters are rounded down
        for (const s32 vertex : vertices) cloth_vertex_records[u32(vertex)].direction[axis] = mean;
    }
}

void update_normals() {
    for (s32 first = 0; first < 16; first += 4) {
        // Each triple goes round its panel in the sense 1-0-3-2, so the panel's four normals point
        // to one side.
        set_normal(first, first + 1, first, first + 3);
        set_normal(first + 1, first + 3, first + 2, first + 1);
        set_normal(first + 2, first + 1, first, first + 3);
        set_normal(first + 3, first, first + 3, first + 2);
    }
    const ClothConstants& constants = *cloth_constants;
    for (s32 i = 0; i < 6; ++i) set_normal(16 + i, constants.corners_before[i], 16 + i, constants.corners_after[i]);
    // Averaging needs the raw normals of all corners, so it comes last. The groups are corners
    // that the update keeps together, such as 9 and 18 with 0.
    share_normal({1, 16});
    share_normal({6, 20});
    share_normal({2, 5});
    share_normal({0, 9, 18});
    share_normal({7, 14, 19});
    share_normal({3, 4, 10, 13});
    share_normal({11, 12});
}

} // namespace

// --- corners ---------------------------------------------------------------------------------------------------------

void cloth_point_set(s32 point, float x, float y, float z) {
    cloth_points[u32(point)] = Point{x, y, z};
    set_record(point, {x, y, z});
}
void cloth_point_set_anchor(s32 point, float x, float y, float z, float drawn_y, float drawn_z) {
    cloth_points[u32(point)] = matrix_point(x, y, z);
    set_record(point, matrix_point(x, drawn_y, drawn_z));
}
void cloth_point_copy(s32 to, s32 from) {
    copy(cloth_points[u32(to)], cloth_points[u32(from)]);
    copy(cloth_vertex_records[u32(to)], cloth_vertex_records[u32(from)]);
}
void cloth_point_copy_lowered(s32 to, s32 from) {
    cloth_point_copy(to, from);
    const double length = cloth_constants->lower_length;
    cloth_points[u32(to)].y -= length;
    cloth_vertex_records[u32(to)].position[1] -= s16(length);
}

// Drags the point down a little, then puts it at exactly this length from its parent, in the
// direction of the dragged place. It reads the parent as it stands, so parents must be moved
// first, and it leaves current_matrix changed.
void cloth_link_solve(s32 point, s32 parent, float weight, float length) {
    // The frame's y leads on from one place to the other, and its z pulls what hangs aslant down.
    const auto turn_along = [](Point from, Point to) {
        // Counted from straight up: a quarter turn for a level thread, a half turn for one that
        // hangs plumb.
        const float slope = atan2_f32(plan_distance(from, to), to.y - from.y);
        matrix_rotate_y(atan2_f32(to.x - from.x, to.z - from.z));
        matrix_rotate_x(slope);
        return slope;
    };
    const Point here = cloth_points[u32(point)], above = cloth_points[u32(parent)];
    matrix_start();
    *current_matrix->translation = here;
    const float slope = turn_along(above, here);
    // With a sine of 1, a level thread gets the full pull; a plumb one gets none and rests.
    const Point pulled = matrix_point(0.0f, 0.0f, float(cloth_constants->weight * sin_f32(slope) * weight));

    matrix_start();
    *current_matrix->translation = above;
    turn_along(above, pulled);
    const Point place = matrix_point(0.0f, length, 0.0f);
    cloth_point_set(point, place.x, place.y, place.z);
}

// --- the object ------------------------------------------------------------------------------------------------------

bool cloth_flap_spawn(Ptr<ObjectSlot> character) {
    const Ptr<ObjectSlot> slot = object_alloc(5, 4, 2);
    if (!slot) return false;
    slot->role = keeper_role;
    slot->enable_bits |= event_is_updated | mode_event;
    slot->owner = character;
    slot->update = callback<cloth_flap_update>;
    slot->draw = callback<cloth_flap_draw>;
    *slot->record.as<s16>() = 2; // in use

    const Character& wearer = *character->record.as<Character>();
    fasten(wearer);
    const double length = cloth_constants->upper_length;
    const auto hang = [&](s32 point, s32 from) {
        const Point place = cloth_points[u32(from)];
        cloth_point_set(point, place.x, float(place.y + length), place.z);
    };
    hang(0, 1);
    hang(3, 2);
    hang(7, 6);
    copy_points({{4, 3}, {9, 0}, {10, 3}, {13, 4}, {14, 7}});
    for (const auto& [lower, upper] : {std::pair(8, 9), {11, 10}, {12, 13}, {15, 14}})
        cloth_point_copy_lowered(lower, upper);
    close_sides(wearer, *cloth_constants->first_side);

    for (u32 i = 0; i < cloth_corner_count; ++i) {
        const Vertex& vertex = cloth_vertex_buffer[i];
        vertex.texture[0] = cloth_texture_corners[i].s;
        vertex.texture[1] = cloth_texture_corners[i].t;
        vertex.colour[3] = 255;
    }
    slot->drawable = 1;
    return true;
}

void cloth_flap_update(Ptr<ObjectSlot> slot) {
    const Character& wearer = *slot->owner->record.as<Character>();
    if (wearer.flags.has(Character::leaves)) {
        object_free(slot);
        return;
    }
    constexpr float upper = 28, lower = 35;
    fasten(wearer);
    // Corners 3 and 4 are solved apart yet stay together: 4 began as a copy of 3, 5 is a copy of
    // 2, and weight and length are equal.
    for (const auto& [point, parent] : {std::pair(0, 1), {3, 2}, {4, 5}, {7, 6}})
        cloth_link_solve(point, parent, 1, upper);
    copy_points({{9, 0}, {10, 3}});
    cloth_link_solve(8, 9, 0.5f, lower);
    cloth_link_solve(11, 10, 0.7f, lower);
    // Corner 12 is copied from 11 and not solved, which keeps the middle seam closed.
    copy_points({{13, 4}, {14, 7}, {12, 11}});
    cloth_link_solve(15, 14, 0.5f, lower);
    close_sides(wearer, *cloth_constants->side);
    update_normals();
}

void cloth_flap_draw(Ptr<ObjectSlot> slot) {
    using namespace gfx;
    constexpr u8 shown_in_scenes = 2;
    const Character& wearer = *slot->owner->record.as<Character>();
    if (!wearer.scene_flags.has(shown_in_scenes) && game_mode_bits.has(mode_event)) return;
    if (wearer.flags.has(Character::hidden | Character::out_of_view)) return;
    view_fog_set(wearer.area);
    lights_append(*wearer.lights, 2);
    tex3d_copy_vertices(cloth_vertex_records, cloth_vertex_buffer, cloth_corner_count);

    // The corners already stand where the bones put them, so the identity matrix will do. Culling
    // is off for the panels, whose backs can be seen, and the last command below turns it on
    // again.
    append(main_gfx_pointer,
           {load_matrix(fixed_identity_matrix), pipe_sync(), geometry(cull_back, 0), texture_lookup(rgba_lookup)});
    load_image(cloth_image.address, {colour_index, bits_8, {}, {mirrored, 4}, 64, 16});
    load_colours(cloth_colours.address, 256);
    append(main_gfx_pointer, {load_vertices(cloth_vertex_buffer, cloth_corner_count)});
    for (u32 i = 0; i < 16; i += 4) append(main_gfx_pointer, {triangles(i, i + 1, i + 2, i, i + 2, i + 3)});
    // The side image holds the colours themselves, so the table lookup has to be off before it is
    // drawn.
    append(main_gfx_pointer, {pipe_sync(), texture_lookup(no_lookup)});
    load_image(cloth_side_image.address, {rgba, bits_16, {}, {}, 32, 12});
    append(main_gfx_pointer, {triangles(16, 18, 17, 19, 21, 20), pipe_sync(), geometry(0, cull_back)});
}

extern const std::span<const RoutineEntry> cloth_routines{
    routines<cloth_flap_spawn, cloth_flap_update, cloth_flap_draw, cloth_point_set, cloth_point_set_anchor,
             cloth_point_copy, cloth_point_copy_lowered, cloth_link_solve>};

} // namespace game
