/// The coat tails of an opponent: two panels that hang from his hips, each with an upper and a lower part. Their
/// corners are weights on threads of a fixed length, which swing as he moves. All of them lie in three tables, so only
/// one character can have such a coat.
#pragma once

#include "game/characters/strips.hpp"
#include "game/objects/object_pool.hpp"

namespace game {

/// False when there is no room for it.
bool cloth_flap_spawn(Ptr<ObjectSlot> character);
GUEST_ROUTINE(0x800737F0, cloth_flap_spawn);
void cloth_flap_update(Ptr<ObjectSlot> cloth);
GUEST_ROUTINE(0x800742E0, cloth_flap_update);
void cloth_flap_draw(Ptr<ObjectSlot> cloth);
GUEST_ROUTINE(0x80074D08, cloth_flap_draw);

// --- corners ---------------------------------------------------------------------------------------------------------

inline constexpr u32 cloth_corner_count = 22;
inline constexpr GlobalArray<0x801C1640, Vector, cloth_corner_count> cloth_points;
inline constexpr GlobalArray<0x80166640, PosedVertex, cloth_corner_count> cloth_vertex_records;
inline constexpr GlobalArray<0x801D2B08, Vertex, cloth_corner_count> cloth_vertex_buffer; // as they are drawn

void cloth_point_set(s32 point, float x, float y, float z);
GUEST_ROUTINE(0x80075234, cloth_point_set);
/// Fixes a point in the current matrix's frame; it is drawn at another y and z.
void cloth_point_set_anchor(s32 point, float x, float y, float z, float drawn_y, float drawn_z);
GUEST_ROUTINE(0x80075434, cloth_point_set_anchor);
void cloth_point_copy(s32 to, s32 from);
GUEST_ROUTINE(0x800752B0, cloth_point_copy);
void cloth_point_copy_lowered(s32 to, s32 from);
GUEST_ROUTINE(0x8007535C, cloth_point_copy_lowered);
/// Lets a point swing below another one, at this distance.
void cloth_link_solve(s32 point, s32 parent, float weight, float length);
GUEST_ROUTINE(0x800757D4, cloth_link_solve);

// --- data ------------------------------------------------------------------------------------------------------------

inline constexpr GlobalArray<0x80106B28, u8, 64 * 16> cloth_image; // colour numbers
inline constexpr GlobalArray<0x80106F30, u16, 256> cloth_colours;
inline constexpr GlobalArray<0x80107138, u16, 32 * 12> cloth_side_image;
union TextureCorner {
    u8 bytes[4];
    Field<0, s16> s;
    Field<2, s16> t;
};
inline constexpr GlobalArray<0x80107438, TextureCorner, cloth_corner_count> cloth_texture_corners;

union ClothConstants {
    /// The sides' outer corners, on the character's back.
    union Side {
        u8 bytes[24];
        Field<0x00, double> up;
        Field<0x08, double> left;
        Field<0x10, double> right;
    };
    u8 bytes[136];
    Field<0x08, double> upper_length; // negative: downwards
    Inner<0x10, Side> first_side;
    Inner<0x28, Side> side;
    Field<0x40, double> normal_length;
    // The sides' normals are those of the corner before, the corner itself, and the one after.
    Array<0x48, s32, 6> corners_before;
    Array<0x60, s32, 6> corners_after;
    Field<0x78, double> lower_length;
    Field<0x80, double> weight;
};
static_assert(fits(&ClothConstants::upper_length, &ClothConstants::first_side, &ClothConstants::side,
                   &ClothConstants::normal_length, &ClothConstants::corners_before, &ClothConstants::corners_after,
                   &ClothConstants::lower_length, &ClothConstants::weight));
inline constexpr Global<0x80117ED0, ClothConstants> cloth_constants;

} // namespace game
