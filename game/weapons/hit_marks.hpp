/// The marks that shots leave, on the map or on what they hit. Those on a thing move with it and go with it.
#pragma once

#include "game/objects/model_drawing.hpp"
#include "game/objects/object_pool.hpp"

namespace game {

union HitMark {
    /// How it lies in the picture's depth, and its layer.
    enum Depth : s16 { over_surface = 32, on_surface = 64 };
    enum Holder : s16 { on_object = 2, on_map = 16 };
    enum Stamp : s16 { made_in_play = 1, made_in_scene = 8 };

    u8 bytes[184];
    Inner<0x00, Placement> placement; // of one on an object, the angles are those from it
    Inner<0x24, Vector> place_on_object;
    Inner<0x30, Matrix> matrix;
    Inner<0x60, FixedMatrix> fixed_matrix;
    Field<0xA0, u16> age;
    Field<0xA2, s16> depth;
    Field<0xA4, u16> material;
    Field<0xA6, s16> stamp;
    Field<0xA8, Ptr<DisplayCommand>> model;
    Field<0xAC, s16> in_use;
    Field<0xAE, s16> holder;
    Field<0xB4, Ptr<ObjectSlot>> slot;
};
static_assert(fits(&HitMark::placement, &HitMark::place_on_object, &HitMark::matrix, &HitMark::fixed_matrix,
                   &HitMark::age, &HitMark::depth, &HitMark::material, &HitMark::stamp, &HitMark::model,
                   &HitMark::in_use, &HitMark::holder, &HitMark::slot));

/// Leaves a mark on an object, or on the map when it is null. Things that fly take none. The last 40 marks stay.
bool spawn_hit_mark(Ptr<Vector> place, Ptr<ObjectSlot> on, Ptr<Vector> angles, s16 depth, u8 material);
GUEST_ROUTINE(0x8005036C, spawn_hit_mark);
void hit_mark_update(Ptr<ObjectSlot> mark);
GUEST_ROUTINE(0x8004FE50, hit_mark_update);
void hit_mark_draw(Ptr<ObjectSlot> mark);
GUEST_ROUTINE(0x800501D0, hit_mark_draw);

inline constexpr Ptr<DisplayCommand> marks_begin(0x01000E58), marks_end(0x01000E78), dark_mark(0x01000EA8),
    wide_mark(0x01000F00), stone_mark(0x01000F58), plain_mark(0x01000FE8);

} // namespace game
