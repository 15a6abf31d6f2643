/// Strips close the joints between a figure's models: rings of quads whose corners go with the two bones of a joint.
/// Figures from kind 34 on have seven. Their vertices change in every frame, so each figure that is there takes a slot
/// for them; a ninth one goes without.
#pragma once

#include "game/characters/model_data.hpp"
#include "game/world/character.hpp"

namespace game {

/// What the pose changes of a vertex.
union PosedVertex {
    u8 bytes[12];
    Array<0, s16, 3> position;
    Array<8, s8, 3> direction;
};
static_assert(fits(&PosedVertex::position, &PosedVertex::direction));
union PosedStrip {
    u8 bytes[192];
    Array<0, PosedVertex, 16> vertices;
};

union StripSlot {
    u8 bytes[3144];
    Field<0x000, Ptr<Character>> owner; // null: it is free
    Array<0x008, StripVertices, Strip::count> drawn;
    Array<0x708, PosedStrip, Strip::count> posed;
};
static_assert(fits(&StripSlot::owner, &StripSlot::drawn, &StripSlot::posed));
inline constexpr GlobalArray<0x801CC710, StripSlot, 8> strip_slots;

void tex3d_slots_clear(); // for a new stage
GUEST_ROUTINE(0x8006B310, tex3d_slots_clear);
/// Takes a slot and reads the vertices of the character's kind. -1 when all slots are taken.
s32 tex3d_slot_load(Ptr<Character> owner);
GUEST_ROUTINE(0x8006B3B8, tex3d_slot_load);
s32 tex3d_slot_claim(Ptr<Character> owner); // 0, or -1
GUEST_ROUTINE(0x8006B334, tex3d_slot_claim);
s32 tex3d_slot_release(Ptr<Character> owner); // -1, or -2 when he had none
GUEST_ROUTINE(0x8006B374, tex3d_slot_release);

/// Once a frame, when the bones have their places: poses all strips. Draws nothing yet.
void tex3d_slot_draw(Ptr<Character> owner);
GUEST_ROUTINE(0x8006B564, tex3d_slot_draw);

// Draw them: those of the legs, then belly and arms. -2 when the character has no slot.
s32 tex3d_build_display_list(Ptr<Character> owner);
GUEST_ROUTINE(0x8006C68C, tex3d_build_display_list);
s32 tex3d_build_display_list_full(Ptr<Character> owner);
GUEST_ROUTINE(0x8006EF90, tex3d_build_display_list_full);

// --- vertices --------------------------------------------------------------------------------------------------------

void tex3d_pack_vertices(Ptr<Vertex> from, Ptr<PosedVertex> to, s32 count);
GUEST_ROUTINE(0x8006DC18, tex3d_pack_vertices);
void tex3d_copy_vertices_full(Ptr<Vertex> from, Ptr<Vertex> to, s32 count);
GUEST_ROUTINE(0x8006DB10, tex3d_copy_vertices_full);
/// Leaves texture coordinates and alpha alone.
void tex3d_copy_vertices(Ptr<PosedVertex> from, Ptr<Vertex> to, s32 count);
GUEST_ROUTINE(0x8006DBA4, tex3d_copy_vertices);

// --- the steps of posing: places of a strip's vertices, and the directions that they face
// -----------------------------

// Directions are 90 long at most: a strip's vertex has a byte for each number.
inline constexpr GlobalArray<0x80105DD0, StripCorner, 16> belly_directions;
inline constexpr GlobalArray<0x80105E10, StripCorner, 16> right_elbow_directions;
inline constexpr GlobalArray<0x80105E50, StripCorner, 16> left_elbow_directions;
inline constexpr GlobalArray<0x80105E90, StripCorner, 8> right_hip_directions;
inline constexpr GlobalArray<0x80105EB0, StripCorner, 8> left_hip_directions;
inline constexpr GlobalArray<0x80105ED0, StripCorner, 8> right_knee_directions;
inline constexpr GlobalArray<0x80105EF0, StripCorner, 8> left_knee_directions;

void tex3d_pose_right_leg(Ptr<Character> owner);
GUEST_ROUTINE(0x8006B5B4, tex3d_pose_right_leg, tex3d_pose_strips_2_0);
void tex3d_pose_left_leg(Ptr<Character> owner);
GUEST_ROUTINE(0x8006B9C0, tex3d_pose_left_leg, tex3d_pose_strips_3_1);
void tex3d_pose_elbows(Ptr<Character> owner);
GUEST_ROUTINE(0x8006E8B4, tex3d_pose_elbows, tex3d_pose_strips_4_5);
void tex3d_pose_belly(Ptr<Character> owner);
GUEST_ROUTINE(0x8006DCA4, tex3d_pose_belly, tex3d_pose_strip_6);

void tex3d_normals_right_knee(Ptr<Character> owner);
GUEST_ROUTINE(0x8006C22C, tex3d_normals_right_knee, tex3d_normals_strip_0);
void tex3d_normals_left_knee(Ptr<Character> owner);
GUEST_ROUTINE(0x8006C45C, tex3d_normals_left_knee, tex3d_normals_strip_1);
void tex3d_normals_right_hip(Ptr<Character> owner);
GUEST_ROUTINE(0x8006BDCC, tex3d_normals_right_hip, tex3d_normals_strip_2);
void tex3d_normals_left_hip(Ptr<Character> owner);
GUEST_ROUTINE(0x8006BFFC, tex3d_normals_left_hip, tex3d_normals_strip_3);
void tex3d_normals_right_elbow(Ptr<Character> owner);
GUEST_ROUTINE(0x8006EC50, tex3d_normals_right_elbow, tex3d_normals_strip_4);
void tex3d_normals_left_elbow(Ptr<Character> owner);
GUEST_ROUTINE(0x8006EDF0, tex3d_normals_left_elbow, tex3d_normals_strip_5);
void tex3d_normals_belly(Ptr<Character> owner);
GUEST_ROUTINE(0x8006E73C, tex3d_normals_belly, tex3d_normals_strip_6);

// Take a corner or a direction from a bone's frame, which the current matrix holds, into the world.
void tex3d_transform_point_dx(Ptr<StripCorner> corner, Ptr<s16> place, float shift_x);
GUEST_ROUTINE(0x80071A30, tex3d_transform_point_dx);
void tex3d_transform_point(Ptr<s16> place, Ptr<StripCorner> corner);
GUEST_ROUTINE(0x80071B60, tex3d_transform_point);
void tex3d_transform_normal(Ptr<PosedVertex> vertex, Ptr<StripCorner> direction);
GUEST_ROUTINE(0x8007192C, tex3d_transform_normal);

} // namespace game
