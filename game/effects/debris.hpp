/// Five flat pieces that something throws out when it breaks. They fly off within a cone, spin, and fall through the
/// floor.
#pragma once

#include "game/graphics/display_list.hpp"
#include "game/math/matrix.hpp"
#include "game/objects/object_pool.hpp"

namespace game {

union Debris {
    static constexpr s32 count = 5;
    u8 bytes[680];
    Field<0x000, u32> colour;
    Inner<0x004, Vector> size;
    Array<0x010, Vector, count> motions;
    Array<0x04C, float, count> spins;
    Array<0x060, Matrix, count> matrices;
    Array<0x150, FixedMatrix, count> fixed_matrices;
    Field<0x290, s32> frame;
    Field<0x294, u16> flying; // 1 << piece
    Field<0x2A4, s16> in_use;
};
static_assert(fits(&Debris::colour, &Debris::size, &Debris::motions, &Debris::spins, &Debris::matrices,
                   &Debris::fixed_matrices, &Debris::frame, &Debris::flying, &Debris::in_use));

/// The cone opens along z of a frame with these angles. Pieces start at a distance, with a speed a second; their size
/// follows from that of what breaks.
bool spawn_debris_burst(Ptr<Vector> place, Ptr<Vector> angles, float cone, Ptr<Vector> size, float distance,
                        float speed, u32 red, u32 green, u32 blue, u32 alpha);
GUEST_ROUTINE(0x800837DC, spawn_debris_burst);
/// To all sides.
bool spawn_debris_burst_full(Ptr<Vector> place, Ptr<Vector> size, float distance, float speed, u32 red, u32 green,
                             u32 blue, u32 alpha);
GUEST_ROUTINE(0x80083D6C, spawn_debris_burst_full);
void debris_burst_update(Ptr<ObjectSlot> debris);
GUEST_ROUTINE(0x800833F4, debris_burst_update);
void debris_burst_draw(Ptr<ObjectSlot> debris);
GUEST_ROUTINE(0x800835C8, debris_burst_draw);

inline constexpr GlobalArray<0x8010C740, Vertex, 4> debris_corners;
inline constexpr Global<0x80118580, Vector> debris_angles;
union DebrisConstants {
    u8 bytes[80];
    Field<0x00, double> drag;
    Field<0x08, double> gravity;
    Field<0x10, double> spin_kept;
    Field<0x18, double> size_divisor;
    // Angles are drawn by lot: so many steps of a half turn or of the cone.
    Field<0x20, double> half_turn;
    Field<0x28, double> turn_steps;
    Field<0x30, double> cone_steps;
    Field<0x38, double> middle_spin;
    Field<0x40, double> half_spin;
    Field<0x48, double> spin_steps;
};
static_assert(fits(&DebrisConstants::drag, &DebrisConstants::gravity, &DebrisConstants::spin_kept,
                   &DebrisConstants::size_divisor, &DebrisConstants::half_turn, &DebrisConstants::turn_steps,
                   &DebrisConstants::cone_steps, &DebrisConstants::middle_spin, &DebrisConstants::half_spin,
                   &DebrisConstants::spin_steps));
inline constexpr Global<0x80118530, DebrisConstants> debris_constants;

} // namespace game
