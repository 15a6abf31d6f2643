/// What most objects do to be seen: build the matrix that places their model, test whether it is in view, and append
/// the matrix and the model to the frame's list. The matrices are built in the current matrix and kept in the record.
#pragma once

#include "game/graphics/display_list.hpp"
#include "game/math/fixed_matrix.hpp"
#include "game/math/matrix.hpp"

namespace game {

/// How the records of things and of effects begin. Angles are in radians.
union Placement {
    u8 bytes[36];
    Inner<0x00, Vector> position;
    Inner<0x0C, Vector> angles;
    Inner<0x18, Vector> scale;
};
static_assert(fits(&Placement::position, &Placement::angles, &Placement::scale));

union EffectRecord {
    u8 bytes[368];
    Inner<0x000, Placement> placement;
    Inner<0x030, Matrix> matrix;
    Inner<0x060, FixedMatrix> fixed_matrix;
    Field<0x168, Ptr<DisplayCommand>> model;
    Field<0x16C, u16> in_use;
};
static_assert(fits(&EffectRecord::placement, &EffectRecord::matrix, &EffectRecord::fixed_matrix, &EffectRecord::model,
                   &EffectRecord::in_use));
inline constexpr GlobalArray<0x80134740, EffectRecord, 35> effect_records;

union SmallEffectRecord {
    u8 bytes[200];
    Inner<0x00, Placement> placement;
    Inner<0x48, Matrix> matrix;
    Inner<0x78, FixedMatrix> fixed_matrix;
    Field<0xC0, Ptr<DisplayCommand>> model;
    Field<0xC4, u16> in_use;
};
static_assert(fits(&SmallEffectRecord::placement, &SmallEffectRecord::matrix, &SmallEffectRecord::fixed_matrix,
                   &SmallEffectRecord::model, &SmallEffectRecord::in_use));
inline constexpr GlobalArray<0x801C1750, SmallEffectRecord, 40> small_effect_records;

union ModelRecord {
    u8 bytes[0x1E8];
    Inner<0x000, Vector> position;
    Inner<0x048, Vector> centre; // of the box around it, from its position
    Inner<0x054, Vector> size;   // half of it, but the whole height
    Inner<0x060, Vector> angles;
    Field<0x08E, s16> area;
    Inner<0x134, Vector> scale;
    Inner<0x14C, Matrix> matrix;
    Inner<0x180, FixedMatrix> fixed_matrix;
    Field<0x1E4, Ptr<DisplayCommand>> model;
};
static_assert(fits(&ModelRecord::position, &ModelRecord::centre, &ModelRecord::size, &ModelRecord::angles,
                   &ModelRecord::area, &ModelRecord::scale, &ModelRecord::matrix, &ModelRecord::fixed_matrix,
                   &ModelRecord::model));

// --- matrices --------------------------------------------------------------------------------------------------------

void object_matrix_build(Ptr<ModelRecord> record);
GUEST_ROUTINE(0x800283AC, object_matrix_build);
inline constexpr Global<0x80115960, double> flat_scale; // of x and y: with none for z, the model keeps its size
/// Places the record in the frame that the current matrix holds: that of a parent.
void object_matrix_build_child(Ptr<ModelRecord> record);
GUEST_ROUTINE(0x80028594, object_matrix_build_child);
void object_rotation_build(Ptr<ModelRecord> record); // turned only
GUEST_ROUTINE(0x800286D8, object_rotation_build);

void effect_matrix_build(Ptr<EffectRecord> record);
GUEST_ROUTINE(0x80028740, effect_matrix_build);
void effect_matrix_build_yx(Ptr<EffectRecord> record); // not turned about z
GUEST_ROUTINE(0x80028A68, effect_matrix_build_yx);
void small_effect_matrix_build(Ptr<SmallEffectRecord> record);
GUEST_ROUTINE(0x800288D4, small_effect_matrix_build);

// --- drawing ---------------------------------------------------------------------------------------------------------

void effect_draw_model(Ptr<EffectRecord> record);
GUEST_ROUTINE(0x800282BC, effect_draw_model);
void small_effect_draw_model(Ptr<SmallEffectRecord> record);
GUEST_ROUTINE(0x80028334, small_effect_draw_model);

/// Draws the model with the light of its area, unless it is out of view.
void object_draw_model(Ptr<ModelRecord> record);
GUEST_ROUTINE(0x8002815C, object_draw_model);

/// Sets the fog of an area, if the players are in any. -1 if not.
s16 view_fog_set(s16 area);
GUEST_ROUTINE(0x8003E800, view_fog_set);

/// Whether a square around the point may be seen from the current view's camera. Heights don't count.
bool object_in_view_test(Ptr<Vector> position, float radius);
GUEST_ROUTINE(0x80028BB4, object_in_view_test);

/// The camera sees a wedge of the ground. Half its angle is the field of view times `half` and a factor for the
/// picture's shape.
union ViewWedgeConstants {
    u8 bytes[48];
    Field<0x00, double> event_half_turn; // in degrees
    Field<0x08, double> event_half_turn_radians;
    Field<0x10, double> half_turn_radians;
    Field<0x18, double> added_factor; // while the camera glides
    Field<0x20, double> half_turn;
    Field<0x28, double> half;
};
static_assert(fits(&ViewWedgeConstants::event_half_turn, &ViewWedgeConstants::event_half_turn_radians,
                   &ViewWedgeConstants::half_turn_radians, &ViewWedgeConstants::added_factor,
                   &ViewWedgeConstants::half_turn, &ViewWedgeConstants::half));
inline constexpr Global<0x80115968, ViewWedgeConstants> view_wedge_constants;

} // namespace game
