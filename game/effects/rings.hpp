/// Rings: flat discs that grow, bob and fade. Feet in water make them.
#pragma once

#include "game/graphics/display_list.hpp"
#include "game/math/matrix.hpp"
#include "game/objects/object_pool.hpp"

namespace game {

union Character;

union Ring {
    u8 bytes[200];
    Inner<0x00, Vector> centre;
    Field<0x0C, float> size;
    Inner<0x48, Matrix> matrix;
    Inner<0x78, FixedMatrix> fixed_matrix;
    Field<0xB8, s32> frame;
    Field<0xC4, s16> size_class; // 1, or 3 for a ring three times as large
};
static_assert(fits(&Ring::centre, &Ring::size, &Ring::matrix, &Ring::fixed_matrix, &Ring::frame, &Ring::size_class));

bool spawn_ring_effect(float x, float y, float z);
GUEST_ROUTINE(0x80081BD8, spawn_ring_effect);
void ring_effect_update(Ptr<ObjectSlot> ring);
GUEST_ROUTINE(0x800818A0, ring_effect_update);
void ring_effect_draw(Ptr<ObjectSlot> ring);
GUEST_ROUTINE(0x80081A94, ring_effect_draw);

/// On water: small when the character stands still, and as muddy as the stage's water is.
bool spawn_water_ring(Ptr<Character> character, float x, float y, float z);
GUEST_ROUTINE(0x80082230, spawn_water_ring);
void water_ring_update(Ptr<ObjectSlot> ring);
GUEST_ROUTINE(0x80081C8C, water_ring_update);
void water_ring_draw(Ptr<ObjectSlot> ring);
GUEST_ROUTINE(0x80081F64, water_ring_draw);

/// Grows and fades at one place, over and over. The game itself has no use for it.
bool pulse_model_spawn();
GUEST_ROUTINE(0x80066548, pulse_model_spawn);
void pulse_model_update(Ptr<ObjectSlot> pulse);
GUEST_ROUTINE(0x80066214, pulse_model_update);
void pulse_model_draw(Ptr<ObjectSlot> pulse);
GUEST_ROUTINE(0x80066400, pulse_model_draw);

/// Draws the flat disc that blasts have, too.
void disc_draw(Ptr<FixedMatrix> matrix, u32 colour);

// --- data ------------------------------------------------------------------------------------------------------------

/// The sine of size * turn * times is how a ring bobs.
union RingBob {
    u8 bytes[16];
    Field<0, double> turn;
    Field<8, double> times;
};
union RingConstants {
    u8 bytes[40];
    Inner<0x00, RingBob> bob;
    Field<0x10, double> growth;
    Field<0x18, double> final_size;
    Field<0x20, double> water_size; // of the small ones
};
static_assert(fits(&RingConstants::bob, &RingConstants::growth, &RingConstants::final_size,
                   &RingConstants::water_size));
inline constexpr Global<0x801183D8, RingConstants> ring_constants;
enum class Water : u8 { deep, clear, other }; // of the stage, as the next table has it
inline constexpr GlobalArray<0x80118468, RingBob, 3> water_ring_bobs;

/// What rings lose of their alpha in a frame.
union RingFade {
    u8 bytes[16];
    Field<0, double> loss;
    Field<8, double> first;
};
inline constexpr Global<0x80118500, RingFade> deep_water_fade;
inline constexpr Global<0x80118510, RingFade> clear_water_fade;

union PulseModelConstants {
    u8 bytes[32];
    Field<0x00, double> growth;
    Field<0x08, double> largest;
    Field<0x10, double> x;
    Field<0x18, double> z;
};
static_assert(fits(&PulseModelConstants::growth, &PulseModelConstants::largest, &PulseModelConstants::x,
                   &PulseModelConstants::z));
inline constexpr Global<0x801178D0, PulseModelConstants> pulse_model_constants;

} // namespace game
