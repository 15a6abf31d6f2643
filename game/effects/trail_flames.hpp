/// The flame behind something that flies, and the smoke that it leaves on its way, piece by piece.
#pragma once

#include "game/objects/model_drawing.hpp"
#include "game/objects/object_pool.hpp"

namespace game {

union TrailFlame {
    u8 bytes[200];
    Inner<0x00, SmallEffectRecord> effect;
    Inner<0x30, Vector> last_piece; // where it was left
    Field<0xB8, s32> frame;
    Field<0xBC, s32> image;
};
static_assert(fits(&TrailFlame::last_piece, &TrailFlame::frame, &TrailFlame::image));

union TrailPiece {
    u8 bytes[184];
    Inner<0x00, Placement> placement;
    Inner<0x30, Matrix> matrix;
    Inner<0x60, FixedMatrix> fixed_matrix;
    Field<0xA2, s16> image;
    Field<0xA4, u16> frame;
    Field<0xAC, s16> in_use;
    Field<0xB4, Ptr<ObjectSlot>> slot; // the pool asks for it when it needs the oldest one's record
};
static_assert(fits(&TrailPiece::placement, &TrailPiece::matrix, &TrailPiece::fixed_matrix, &TrailPiece::image,
                   &TrailPiece::frame, &TrailPiece::in_use, &TrailPiece::slot));

/// It lives as long as the rocket has hit points.
bool trail_flame_spawn(Ptr<ObjectSlot> rocket, float x, float y, float z, Ptr<Vector> angles);
GUEST_ROUTINE(0x80072D50, trail_flame_spawn);
void trail_flame_update(Ptr<ObjectSlot> flame);
GUEST_ROUTINE(0x8007275C, trail_flame_update);
void trail_flame_draw(Ptr<ObjectSlot> flame);
GUEST_ROUTINE(0x80072AA0, trail_flame_draw);

bool trail_piece_spawn(float x, float y, float z, Ptr<Vector> angles, float length);
GUEST_ROUTINE(0x8007320C, trail_piece_spawn);
void trail_piece_update(Ptr<ObjectSlot> piece);
GUEST_ROUTINE(0x80072EC4, trail_piece_update);
void trail_piece_draw(Ptr<ObjectSlot> piece);
GUEST_ROUTINE(0x80072F34, trail_piece_draw);

// --- data ------------------------------------------------------------------------------------------------------------

inline constexpr GlobalArray<0x80106AC8, u32, 5> trail_smoke_images; // thinner and thinner
inline constexpr GlobalArray<0x80106AEC, u32, 2> trail_flame_images;
inline constexpr GlobalArray<0x80106AF4, u32, 2> trail_flame_jet_images;

union TrailFlameConstants {
    u8 bytes[32];
    Field<0x00, double> turn; // so that it points back
    Field<0x08, double> first_turn;
    Field<0x10, double> half_length; // of the smoke's model
    Field<0x18, double> smoke_turn;
};
static_assert(fits(&TrailFlameConstants::turn, &TrailFlameConstants::first_turn, &TrailFlameConstants::half_length,
                   &TrailFlameConstants::smoke_turn));
inline constexpr Global<0x80117EA8, TrailFlameConstants> trail_flame_constants;

} // namespace game
