/// How figures are stored. Each kind of character has a set of models, one for each bone and level of detail, and three
/// blocks in the cartridge that hold them and their textures. Strips close the joints between the models.
#pragma once

#include "game/graphics/frame.hpp"
#include "game/system/cartridge_reads.hpp"

namespace game {

inline constexpr u32 character_kind_count = 62;

// --- models ----------------------------------------------------------------------------------------------------------

inline constexpr u32 bone_model_count = 15; // the hip has none: the first one is the waist's
inline constexpr Ptr<DisplayCommand> no_bone_model(0xFFFFFFFF);

/// The models' lists lie in the figure's own blocks. A list begins with the pipeline as `view_setup_list` leaves it,
/// lit, and leaves it so.
union ModelSet {
    u8 bytes[16];
    Field<0, u32> limb_layout;
    Array<4, Ptr<Ptr<DisplayCommand>>, 3> models; // near, in the middle, far: each points to `bone_model_count` lists
};
static_assert(fits(&ModelSet::limb_layout, &ModelSet::models));
inline constexpr GlobalArray<0x80109540, Ptr<ModelSet>, character_kind_count> model_sets;

/// The blocks by kind. Kinds below 18 come in three families, which share the packed ones.
inline constexpr GlobalArray<0x80104C20, CartridgeRange, character_kind_count> figure_blocks_7; // segment 7, plain
inline constexpr GlobalArray<0x80104E10, CartridgeRange, character_kind_count> figure_blocks_8; // segment 8, packed
inline constexpr GlobalArray<0x80105000, CartridgeRange, character_kind_count> figure_blocks_9; // segment 9, packed

// --- limbs -----------------------------------------------------------------------------------------------------------

/// Where a bone begins in its parent's frame.
union BonePlace {
    u8 bytes[8];
    Field<0, float> along; // x
    Field<4, float> aside; // z
};
/// The length of a limb's bone is the next one's `along`.
union LimbLayout {
    u8 bytes[120];
    Array<0, BonePlace, bone_model_count> places; // from bone 1 on

    const BonePlace& operator[](u32 bone) const { return places[s32(bone) - 1]; }
};
inline constexpr Global<0x80107490, LimbLayout> limb_layout_0;
inline constexpr Global<0x80107580, LimbLayout> limb_layout_1;
inline constexpr Global<0x80107508, LimbLayout> limb_layout_2;

// --- strips ----------------------------------------------------------------------------------------------------------

/// A strip is a ring of four quads around a joint. Four of its corners go with the bone before the joint (side A), four
/// with the one behind it (side B).
struct Strip {
    enum Number : u8 { right_knee, left_knee, right_hip, left_hip, right_elbow, left_elbow, belly, count };
};
inline constexpr u8 first_kind_with_strips = 34, last_kind_with_strips = 58;
inline constexpr u32 kinds_with_strips = last_kind_with_strips - first_kind_with_strips + 1;

/// Four vertices for each quad, of which only texture coordinates and alpha matter: all else comes from the pose.
/// Around the joint, quad q lies between the corners q and q + 1. Its vertices are B's q, B's q + 1, A's q + 1, A's q;
/// in the belly's strip they are A's q, A's q + 1, B's q + 1, B's q, and side B has its corners 0 and 1 changed over.
union StripVertices {
    u8 bytes[256];
    Array<0, Vertex, 16> vertices;
};
/// For each kind with strips, the vertices of these, in this order.
inline constexpr CartridgeOffset strip_files{0x83E340};
inline constexpr u32 strip_file_size = Strip::count * sizeof(StripVertices);
inline constexpr Strip::Number stored_strips[]{Strip::belly,    Strip::right_elbow, Strip::left_elbow, Strip::right_hip,
                                               Strip::left_hip, Strip::right_knee,  Strip::left_knee};

/// In the bone's frame. On a figure that stands with hanging arms, corner 0 lies in front on its left, 1 behind on its
/// left, 2 behind on its right, 3 in front on its right.
union StripCorner {
    u8 bytes[4];
    Array<0, s8, 3> place;
};
/// The corners of one side of one strip: for each kind, the address of four of them in segment 2.
union StripCornerTable {
    u8 bytes[4 * kinds_with_strips];
    Array<0, u32, kinds_with_strips> corners;
};
/// Side A and side B of each strip, in this order.
inline constexpr GlobalArray<common_models + 0x3150, StripCornerTable, 2 * Strip::count> strip_corner_tables;
inline constexpr Strip::Number posed_strips[]{Strip::right_hip, Strip::left_hip,    Strip::right_knee, Strip::left_knee,
                                              Strip::belly,     Strip::right_elbow, Strip::left_elbow};
/// Nobody else has this room in segment 2: it holds 84 sides of four corners.
inline constexpr u32 strip_corner_room = common_models + 0x2C00, strip_corner_room_end = common_models + 0x3150;

/// Draws the four quads of the vertices 0 to 15: two triangles each, (0, 1, 2) and (0, 2, 3).
inline constexpr Ptr<DisplayCommand> strip_quads(0x020036C8);

/// Images and palettes of the strips: offsets into the figure's block of segment 9, or for kinds that have no look of
/// their own, into that of the first figure in memory. Which table is which: see `strip_drawing.cpp`.
union StripImageTable {
    u8 bytes[52];
    Array<0, u16, 26> offsets; // by kind, from 34 on
};
inline constexpr GlobalArray<0x80105F10, StripImageTable, 16> strip_images;

} // namespace game
