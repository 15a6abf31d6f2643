/*
 * Keeps each character's strip vertices in a slot and fits them to his bones. Loading claims a
 * slot, reads the kind's vertices from ROM and splits them into two sets: complete ones in drawn,
 * and only places and directions in posed. After that, tex3d_slot_draw rewrites the posed set from
 * the corner tables and the bones, and tex3d_copy_vertices can put such results back into complete
 * vertices. The posing steps share current_matrix: each loads the bone that it needs, and none
 * restores what was there before.
 */
#include "game/characters/strips.hpp"

#include "game/graphics/graphics_tasks.hpp"

#include <algorithm>
#include <array>
#include <cstdio>
#include <iterator>
#include <numbers>

namespace game {

// --- slots -----------------------------------------------------------------------------------------------------------

void tex3d_slots_clear() {
    for (u32 i = 0; i < strip_slots.count; ++i) strip_slots[i].owner = null;
}

// The link goes both ways: the slot knows its owner and the owner his slot's index, so both must
// change together. He must come without a slot, because the search doesn't ask whether he has one.
s32 tex3d_slot_claim(Ptr<Character> owner) {
    for (u32 i = 0; i < strip_slots.count; ++i) {
        if (strip_slots[i].owner) continue;
        strip_slots[i].owner = owner;
        owner->strip_slot = s8(i);
        return 0;
    }
    owner->strip_slot = -1;
    return -1;
}

// Success gives -1, the number of a failed claim, so that tex3d_slot_load can hand it on as its
// own failure.
s32 tex3d_slot_release(Ptr<Character> owner) {
    if (owner->strip_slot == -1) return -2;
    strip_slots[u32(owner->strip_slot)].owner = null;
    owner->strip_slot = -1;
    return -1;
}

s32 tex3d_slot_load(Ptr<Character> owner) {
    constexpr Ptr<StripVertices> buffer(0x8020E400); // others use it, too
    tex3d_slot_claim(owner);
    if (owner->strip_slot == -1) return -1;
    // Counted from the first kind with strips, since the files lie in that order in ROM, each
    // strip_file_size long: the third such kind has number 2 and starts two sizes in.
    const s32 kind = owner->kind - first_kind_with_strips;
    if (kind < 0) return kind;
    if (kind >= s32(kinds_with_strips)) return tex3d_slot_release(owner); // nobody knows where its corners are

    wait_for_graphics_tasks(); // the last frame may still show the display's numbers from there
    rom_read_chunked(strip_files + u32(kind) * strip_file_size, buffer.as<u8>(), strip_file_size);
    const StripSlot& slot = strip_slots[u32(owner->strip_slot)];
    for (s32 i = 0; i < s32(Strip::count); ++i) {
        // The file has an order of its own, and stored_strips gives the strip number for each
        // place in it. Both sets are filled before returning because the buffer is shared and its
        // contents don't last.
        const Strip::Number strip = stored_strips[i];
        tex3d_pack_vertices(buffer[i].vertices, slot.posed[strip].vertices, 16);
        tex3d_copy_vertices_full(buffer[i].vertices, slot.drawn[strip].vertices, 16);
    }
    return 0;
}

// --- vertices --------------------------------------------------------------------------------------------------------

void tex3d_pack_vertices(Ptr<Vertex> from, Ptr<PosedVertex> to, s32 count) {
    for (; count > 0; --count, ++from, ++to) {
        for (s32 axis = 0; axis < 3; ++axis) {
            to->position[axis] = from->position[axis].value();
            // The colour bytes hold the vertex's direction as signed numbers: byte 166 becomes
            // -90.
            to->direction[axis] = s8(from->colour[axis].value());
        }
    }
}

void tex3d_copy_vertices_full(Ptr<Vertex> from, Ptr<Vertex> to, s32 count) {
    // As a u32, a negative count would ask for a huge copy.
    if (count > 0) copy_memory(to.address, from.address, u32(count) * sizeof(Vertex));
}

void tex3d_copy_vertices(Ptr<PosedVertex> from, Ptr<Vertex> to, s32 count) {
    for (; count > 0; --count, ++from, ++to) {
        for (s32 axis = 0; axis < 3; ++axis) {
            to->position[axis] = from->position[axis].value();
            // The reverse of tex3d_pack_vertices: -90 becomes byte 166 again.
            to->colour[axis] = u8(from->direction[axis].value());
        }
    }
}

// --- posing ----------------------------------------------------------------------------------------------------------

static void store_rounded(Ptr<s16> place, Point point) {
    // The half is a double, so the sum isn't rounded to float before it is converted. In float,
    // the number just below 0.5 plus 0.5 would already give 1.
    const auto rounded = [](float value) { return s16(to_s32(value + 0.5)); };
    place[0] = rounded(point.x);
    place[1] = rounded(point.y);
    place[2] = rounded(point.z);
}

static Point point_of(Ptr<StripCorner> corner) {
    return {float(corner->place[0]), float(corner->place[1]), float(corner->place[2])};
}

// The shift is added before the matrix is applied, so it goes along the bone's own x axis, however
// the bone is turned in the world.
void tex3d_transform_point_dx(Ptr<StripCorner> corner, Ptr<s16> place, float shift_x) {
    const Point point = point_of(corner);
    store_rounded(place, matrix_point(point.x + shift_x, point.y, point.z));
}
void tex3d_transform_point(Ptr<s16> place, Ptr<StripCorner> corner) {
    store_rounded(place, matrix_point(point_of(corner)));
}
// The matrix must have no translation here, or the bone's place would be added to the direction.
// Both callers clear it first.
void tex3d_transform_normal(Ptr<PosedVertex> vertex, Ptr<StripCorner> direction) {
    const Point way = matrix_point(point_of(direction));
    vertex->direction[0] = to_s8(way.x);
    vertex->direction[1] = to_s8(way.y);
    vertex->direction[2] = to_s8(way.z);
}

namespace {

// One rim of a strip: the bone that carries it, and the four vertices on it in the order in which
// the corner table lists their places.
struct Side {
    Bone::Number bone;
    std::array<u8, 4> vertices; // at its corners
};
// Side a takes the first corner table of the strip and side b the second, so swapping them would
// also swap the tables.
struct Joint {
    Side a, b;
};
// A strip is four quads in a ring, vertices 0 to 3, 4 to 7 and so on. One rim has 0, 1, 5 and 9,
// the other 3, 2, 6 and 10 opposite them. last_vertices names the second rim with its first two
// swapped.
constexpr std::array<u8, 4> first_vertices{0, 1, 5, 9}, last_vertices{2, 3, 6, 10}, last_from_right{3, 2, 6, 10};

constexpr Joint joint_of(Strip::Number strip) {
    const auto limb = [](Bone::Number before, Bone::Number behind) {
        // On a limb, the bone nearer the trunk carries the last vertices and the one beyond the
        // joint the first. The belly has it the other way round.
        return Joint{{before, last_from_right}, {behind, first_vertices}};
    };
    switch (strip) {
    case Strip::right_knee: return limb(Bone::right_thigh, Bone::right_shin);
    case Strip::left_knee: return limb(Bone::left_thigh, Bone::left_shin);
    case Strip::right_hip: return limb(Bone::waist, Bone::right_thigh);
    case Strip::left_hip: return limb(Bone::waist, Bone::left_thigh);
    case Strip::right_elbow: return limb(Bone::right_upper_arm, Bone::right_forearm);
    case Strip::left_elbow: return limb(Bone::left_upper_arm, Bone::left_forearm);
    default: return {{Bone::waist, first_vertices}, {Bone::chest, last_vertices}};
    }
}

/// Neighbouring quads meet: these vertices lie where an earlier one does.
struct Twin {
    u8 vertex, original;
};
// Only eight of the sixteen vertices are computed. Quad 4 to 7, for example, shares an edge with
// quad 0 to 3, so 4 repeats 1 and 7 repeats 2. The last quad closes the ring with 13 on 0 and 14
// on 3.
constexpr Twin twins[]{{4, 1}, {7, 2}, {8, 5}, {11, 6}, {12, 9}, {13, 0}, {14, 3}, {15, 10}};

Ptr<StripCorner> corners(u8 kind, Strip::Number strip, u32 side) {
    const auto place = std::ranges::find(posed_strips, strip) - std::begin(posed_strips);
    // The tables come in pairs, in the order of posed_strips and not of strip numbers: the third
    // strip there has tables 4 and 5. A strip missing from posed_strips would lead past its pairs.
    const u32 address = strip_corner_tables[2 * u32(place) + side].corners[kind - first_kind_with_strips];
    // The top byte is dropped and the rest taken as an offset into common_models: 0x04001234 would
    // mean 0x1234 from its start.
    return Ptr<StripCorner>(common_models + (address & 0xFFFFFF));
}

Ptr<PosedVertex> vertices_of(const Character& owner, Strip::Number strip) {
    // The owner must have a slot, because -1 as a u32 would be an index far outside the array.
    return strip_slots[u32(owner.strip_slot)].posed[strip].vertices;
}

void load_bone(const Character& owner, Bone::Number bone) {
    // Works on a copy, so that callers can turn it and clear its translation without moving the
    // bone.
    matrix_copy(current_matrix, pointer_to(owner.bones[bone]));
}

void place_side(const Character& owner, Strip::Number strip, u32 number, const Side& side) {
    load_bone(owner, side.bone);
    Ptr<StripCorner> corner = corners(owner.kind, strip, number);
    for (const u8 vertex : side.vertices) {
        const Ptr<s16> place = vertices_of(owner, strip)[vertex].position;
        // The belly moves both rims by +1 and converts without the added half that the other
        // strips get, so its places can differ by one from rounded ones.
        if (strip == Strip::belly) {
            const Point point = point_of(corner), at = matrix_point(point.x + 1.0f, point.y, point.z);
            place[0] = to_s16(at.x);
            place[1] = to_s16(at.y);
            place[2] = to_s16(at.z);
        } else if (strip == Strip::right_elbow || strip == Strip::left_elbow) {
            tex3d_transform_point(place, corner);
        } else {
            // With a corner at x 20, side 0 is placed at 19 and side 1 at 21, each in the frame of
            // its own bone.
            tex3d_transform_point_dx(corner, place, number == 0 ? -1.0f : 1.0f); // both sides overlap
        }
        ++corner;
    }
}

void place_strip(const Character& owner, Strip::Number strip) {
    const Joint joint = joint_of(strip);
    place_side(owner, strip, 0, joint.a);
    place_side(owner, strip, 1, joint.b);
    const Ptr<PosedVertex> vertices = vertices_of(owner, strip);
    // This has to wait for both sides, as the originals lie on both rims.
    for (const Twin& twin : twins)
        for (s32 axis = 0; axis < 3; ++axis)
            vertices[twin.vertex].position[axis] = vertices[twin.original].position[axis].value();
}

/// A leg's directions go with both of its bones, as its corners do.
void turn_leg_strip(const Character& owner, Strip::Number strip, Ptr<StripCorner> directions) {
    struct Entry {
        u8 vertex, direction;
    };
    const Ptr<PosedVertex> vertices = vertices_of(owner, strip);
    // Each vertex takes its direction from the bone that also places it. There are eight
    // directions for a strip, numbered without the twins, so vertex 5 reads direction 4 and vertex
    // 10 direction 7.
    const auto turn = [&](Bone::Number bone, std::initializer_list<Entry> entries) {
        load_bone(owner, bone);
        *current_matrix->translation = {0, 0, 0};
        for (const Entry& entry : entries)
            tex3d_transform_normal(vertices + entry.vertex, directions + entry.direction);
    };
    const Joint joint = joint_of(strip);
    turn(joint.b.bone, {{0, 0}, {1, 1}, {5, 4}, {9, 6}});
    turn(joint.a.bone, {{2, 2}, {3, 3}, {6, 5}, {10, 7}});
    for (const Twin& twin : twins)
        for (s32 axis = 0; axis < 3; ++axis)
            vertices[twin.vertex].direction[axis] = vertices[twin.original].direction[axis].value();
}

/// The others have one for each vertex, in the frame of one bone.
void turn_strip(const Character& owner, Strip::Number strip, Bone::Number bone, Ptr<StripCorner> directions) {
    load_bone(owner, bone);
    // The arms' directions are given in a frame a quarter turn off the bone's about two axes. The
    // turns don't commute, so their order matters.
    if (strip != Strip::belly) {
        constexpr float quarter = std::numbers::pi_v<float> / 2;
        matrix_rotate_y(-quarter);
        matrix_rotate_x(quarter);
    }
    *current_matrix->translation = {0, 0, 0};
    const Ptr<PosedVertex> vertices = vertices_of(owner, strip);
    // No twins are copied here: vertices that share a place have directions of their own and may
    // face different ways.
    for (s32 i = 0; i < 16; ++i) tex3d_transform_normal(vertices + i, directions + i);
}

} // namespace

void tex3d_slot_draw(Ptr<Character> owner) {
    // Having a slot isn't enough: an earlier kind can hold one after tex3d_slot_load, but the
    // corner tables have no entry for it.
    if (owner->strip_slot == -1 || owner->kind < first_kind_with_strips || owner->kind > last_kind_with_strips) return;
    tex3d_pose_right_leg(owner);
    tex3d_pose_left_leg(owner);
    tex3d_pose_elbows(owner);
    tex3d_pose_belly(owner);
}

void tex3d_pose_right_leg(Ptr<Character> owner) {
    place_strip(*owner, Strip::right_hip);
    place_strip(*owner, Strip::right_knee);
    tex3d_normals_right_hip(owner);
    tex3d_normals_right_knee(owner);
}
void tex3d_pose_left_leg(Ptr<Character> owner) {
    place_strip(*owner, Strip::left_hip);
    place_strip(*owner, Strip::left_knee);
    tex3d_normals_left_hip(owner);
    tex3d_normals_left_knee(owner);
}
void tex3d_pose_elbows(Ptr<Character> owner) {
    place_strip(*owner, Strip::right_elbow);
    place_strip(*owner, Strip::left_elbow);
    tex3d_normals_right_elbow(owner);
    tex3d_normals_left_elbow(owner);
}
void tex3d_pose_belly(Ptr<Character> owner) {
    place_strip(*owner, Strip::belly);
    tex3d_normals_belly(owner);
}

void tex3d_normals_right_knee(Ptr<Character> owner) {
    turn_leg_strip(*owner, Strip::right_knee, right_knee_directions);
}
void tex3d_normals_left_knee(Ptr<Character> owner) { turn_leg_strip(*owner, Strip::left_knee, left_knee_directions); }
void tex3d_normals_right_hip(Ptr<Character> owner) { turn_leg_strip(*owner, Strip::right_hip, right_hip_directions); }
void tex3d_normals_left_hip(Ptr<Character> owner) { turn_leg_strip(*owner, Strip::left_hip, left_hip_directions); }
void tex3d_normals_right_elbow(Ptr<Character> owner) {
    // The whole elbow is lit by the upper arm's frame, although its places follow the forearm,
    // too.
    turn_strip(*owner, Strip::right_elbow, Bone::right_upper_arm, right_elbow_directions);
}
void tex3d_normals_left_elbow(Ptr<Character> owner) {
    turn_strip(*owner, Strip::left_elbow, Bone::left_upper_arm, left_elbow_directions);
}
void tex3d_normals_belly(Ptr<Character> owner) { turn_strip(*owner, Strip::belly, Bone::hip, belly_directions); }

// Without extern, a const at namespace scope would be visible in this source only.
extern const std::span<const RoutineEntry> strip_routines{
    routines<tex3d_slots_clear, tex3d_slot_load, tex3d_slot_claim, tex3d_slot_release, tex3d_slot_draw,
             tex3d_pack_vertices, tex3d_copy_vertices_full, tex3d_copy_vertices, tex3d_pose_right_leg,
             tex3d_pose_left_leg, tex3d_pose_elbows, tex3d_pose_belly, tex3d_normals_right_knee,
             tex3d_normals_left_knee, tex3d_normals_right_hip, tex3d_normals_left_hip, tex3d_normals_right_elbow,
             tex3d_normals_left_elbow, tex3d_normals_belly, tex3d_transform_point_dx, tex3d_transform_point,
             tex3d_transform_normal>};

} // namespace game
