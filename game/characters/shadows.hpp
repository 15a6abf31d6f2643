/// What lies on the ground under a character.
#pragma once

#include "game/characters/strips.hpp"
#include "game/objects/object_pool.hpp"

namespace game {

// --- the player's shadow ---------------------------------------------------------------------------------------------

/// Two quads that meet under the hip; the outer edges lie behind the feet.
union GroundShadow {
    /// Feet on two steps of stairs have the shadow on both.
    enum Placement : s16 { on_ground = 0, on_both_floors = 1, on_floor = 2 };

    u8 bytes[232];
    Field<0x00, s16> in_use;
    Field<0x02, s16> placement;
    Inner<0x08, FixedMatrix> left_fixed;
    Inner<0x48, FixedMatrix> right_fixed;
    Inner<0x88, Matrix> left_floor;
    Inner<0xB8, Matrix> right_floor;
};
static_assert(fits(&GroundShadow::in_use, &GroundShadow::placement, &GroundShadow::left_fixed,
                   &GroundShadow::right_fixed, &GroundShadow::left_floor, &GroundShadow::right_floor));

/// False when the pool is empty.
bool ground_shadow_spawn(Ptr<ObjectSlot> character);
GUEST_ROUTINE(0x8004A050, ground_shadow_spawn);
void ground_shadow_update(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x800489D0, ground_shadow_update);
void ground_shadow_draw(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80049C50, ground_shadow_draw);

union ShadowVertices {
    u8 bytes[128];
    Array<0, Vertex, 8> vertices;
};
inline constexpr GlobalArray<0x801042F0, ShadowVertices, 4> shadow_vertices; // by player; what is posed and drawn
union ShadowCorners {
    u8 bytes[96];
    Array<0, PosedVertex, 8> corners;
};
inline constexpr GlobalArray<0x80178E28, ShadowCorners, 4> shadow_corners;

/// Where its corners lie: seen from a foot, looking to the hip, and in the middle, looking from the left foot to the
/// right one.
union ShadowShape {
    union Foot {
        u8 bytes[48];
        Field<0x00, double> height; // over the ground
        Field<0x08, double> x;
        Field<0x10, double> z;
        Field<0x18, double> other_x;
        Field<0x20, double> other_z;
        Field<0x28, double> other_height; // on slopes
    };
    union Middle {
        u8 bytes[32];
        Field<0x00, double> height;
        Field<0x08, double> x;
        Field<0x10, double> other_x;
        Field<0x18, double> other_height;
    };
    u8 bytes[128];
    Inner<0x00, Foot> left;
    Inner<0x30, Middle> middle;
    Inner<0x50, Foot> right;
};
static_assert(fits(&ShadowShape::left, &ShadowShape::middle, &ShadowShape::right));
inline constexpr Global<0x801169A0, ShadowShape> shadow_shape;
inline constexpr Ptr<u8> shadow_texture(0x802B69B8); // 16 x 16 grey texels of half a byte

// --- the model under everybody else ----------------------------------------------------------------------------------

/// As wide as the character's box. False when the pool is empty.
bool footprint_model_spawn(Ptr<ObjectSlot> character);
GUEST_ROUTINE(0x8004A370, footprint_model_spawn);
void footprint_model_update(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x8004A0D4, footprint_model_update);
void footprint_model_draw(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x8004A2B8, footprint_model_draw);

inline constexpr Ptr<DisplayCommand> footprint_model(0x01007B38);
union FootprintConstants {
    u8 bytes[24];
    Field<0x00, double> height;
    Field<0x08, double> model_size; // half of it
    Field<0x10, double> first_height;
};
static_assert(fits(&FootprintConstants::height, &FootprintConstants::model_size, &FootprintConstants::first_height));
inline constexpr Global<0x80116A20, FootprintConstants> footprint_constants;

} // namespace game
