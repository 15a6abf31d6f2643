/// Scenery: models that stand about on the map and do nothing. Area boxes bring them: what stops shots is seen there.
#pragma once

#include "game/graphics/display_list.hpp"
#include "game/math/angles.hpp"
#include "game/math/fixed_matrix.hpp"
#include "game/objects/object_pool.hpp"
#include "game/world/area_boxes.hpp"

namespace game {

/// By kind of stage data, lists of models that area boxes number.
inline constexpr GlobalArray<0x8010CC34, Ptr<Ptr<DisplayCommand>>, 13> scenery_models;

/// Puts up all scenery of the map.
void scenery_pieces_spawn();
GUEST_ROUTINE(0x80084B30, scenery_pieces_spawn);

// --- plain pieces, which have their own colours ----------------------------------------------------------------------

union PlainScenery {
    u8 bytes[80];
    Field<0x00, s16> box; // its index
    Field<0x02, u16> in_use;
    Inner<0x08, FixedMatrix> matrix;
    Field<0x48, Ptr<DisplayCommand>> model;
};
static_assert(fits(&PlainScenery::box, &PlainScenery::in_use, &PlainScenery::matrix, &PlainScenery::model));

void scenery_plain_spawn(Ptr<AreaBox> box, s16 index);
GUEST_ROUTINE(0x80085D94, scenery_plain_spawn);
void scenery_plain_draw(Ptr<ObjectSlot> object);
GUEST_ROUTINE(0x80085F8C, scenery_plain_draw);

// --- pieces in the light of their area -------------------------------------------------------------------------------

union LitScenery {
    u8 bytes[184];
    Field<0x00, s16> box;
    Field<0x02, u16> in_use;
    Inner<0x08, FixedMatrix> matrix;
    Inner<0x48, FixedMatrix> shade_matrix;
    Field<0x88, Ptr<DisplayCommand>> model;
    Field<0x8C, Ptr<DisplayCommand>> shade; // on the floor below it; null is none
    Inner<0x90, LightSet<2>> lights;
};
static_assert(fits(&LitScenery::box, &LitScenery::in_use, &LitScenery::matrix, &LitScenery::shade_matrix,
                   &LitScenery::model, &LitScenery::shade, &LitScenery::lights));

void scenery_lit_spawn(Ptr<AreaBox> box, s16 index);
GUEST_ROUTINE(0x80084BEC, scenery_lit_spawn);
void scenery_lit_draw(Ptr<ObjectSlot> object);
GUEST_ROUTINE(0x80085BEC, scenery_lit_draw);
void scenery_lights_build(Ptr<LitScenery> piece, s16 area);
GUEST_ROUTINE(0x80084FEC, scenery_lights_build);

inline constexpr Global<0x801185D0, double> scenery_end; // the x behind the last box
inline constexpr Global<0x801185E8, double> shade_height;
inline constexpr Global<0x80118648, double> lit_height_of_scenery; // a share of its own, at which the lamp aims

inline constexpr Global<0x801185D8, HalfTurn> lit_scenery_turn;
inline constexpr Global<0x80118690, HalfTurn> plain_scenery_turn;

} // namespace game
