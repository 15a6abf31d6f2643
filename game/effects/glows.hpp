/// Lights that machines and strange things give off: glows, flashes, rings of light, particles that gather, and what
/// burns on the cradle. Most of them lie or stand as they began; some turn to the viewer.
#pragma once

#include "game/effects/sprite_effects.hpp"

namespace game {

// --- light that grows or flashes -------------------------------------------------------------------------------------

bool spawn_glow(float x, float y, float z, float growth); // in a frame, for 40 of them
GUEST_ROUTINE(0x800BEA30, spawn_glow);
void glow_update(Ptr<ObjectSlot> glow);
GUEST_ROUTINE(0x800BE838, glow_update);
void glow_draw(Ptr<ObjectSlot> glow);
GUEST_ROUTINE(0x800BE8D0, glow_draw);

bool spawn_flash(float x, float y, float z); // for three frames
GUEST_ROUTINE(0x800BFC08, spawn_flash);
void flash_update(Ptr<ObjectSlot> flash);
GUEST_ROUTINE(0x800BFA4C, flash_update);
void flash_draw(Ptr<ObjectSlot> flash);
GUEST_ROUTINE(0x800BFAA8, flash_draw);

/// What a bomb or a seeking shot leaves on its way.
bool flight_spark_spawn(float x, float y, float z);
GUEST_ROUTINE(0x800C1B54, flight_spark_spawn);
void flight_spark_update(Ptr<ObjectSlot> spark);
GUEST_ROUTINE(0x800C17D8, flight_spark_update);
void flight_spark_draw(Ptr<ObjectSlot> spark);
GUEST_ROUTINE(0x800C1888, flight_spark_draw);

// --- what gathers ----------------------------------------------------------------------------------------------------

/// Comes from beside a place and reaches it after 40 frames.
bool spawn_converging_particle(float x, float y, float z, float from_x, float unused, float from_z, float size);
GUEST_ROUTINE(0x800BF8F8, spawn_converging_particle);
void converging_particle_update(Ptr<ObjectSlot> particle);
GUEST_ROUTINE(0x800BF6D0, converging_particle_update);
void converging_particle_draw(Ptr<ObjectSlot> particle);
GUEST_ROUTINE(0x800BF760, converging_particle_draw);

/// Particles make it grow until it flashes; then it shrinks, and leaves a glow.
bool spawn_gathering_orb(float x, float y, float z);
GUEST_ROUTINE(0x800BF5E4, spawn_gathering_orb);
void gathering_orb_update(Ptr<ObjectSlot> orb);
GUEST_ROUTINE(0x800BF170, gathering_orb_update);
void gathering_orb_draw(Ptr<ObjectSlot> orb);
GUEST_ROUTINE(0x800BF438, gathering_orb_draw);

/// The same, but in the end a beam falls from it.
bool spawn_charge_orb(float x, float y, float z);
GUEST_ROUTINE(0x800C23C4, spawn_charge_orb);
void charge_orb_update(Ptr<ObjectSlot> orb);
GUEST_ROUTINE(0x800C1FF8, charge_orb_update);
void charge_orb_draw(Ptr<ObjectSlot> orb);
GUEST_ROUTINE(0x800C222C, charge_orb_draw);

/// Waves that end in such an orb.
bool spawn_pulse(float x, float y, float z);
GUEST_ROUTINE(0x800BF090, spawn_pulse);
void pulse_update(Ptr<ObjectSlot> pulse);
GUEST_ROUTINE(0x800BEC44, pulse_update);
void pulse_draw(Ptr<ObjectSlot> pulse);
GUEST_ROUTINE(0x800BED7C, pulse_draw);

// --- a blast as high as a tower --------------------------------------------------------------------------------------

bool spawn_blast(float x, float y, float z);
GUEST_ROUTINE(0x800C0AE8, spawn_blast);
void blast_update(Ptr<ObjectSlot> blast);
GUEST_ROUTINE(0x800C0600, blast_update);
void blast_draw(Ptr<ObjectSlot> blast);
GUEST_ROUTINE(0x800C08A4, blast_draw);

bool spawn_blast_ring(float x, float y, float z, u8 lies); // else it stands like a pillar
GUEST_ROUTINE(0x800C1EA8, spawn_blast_ring);
void blast_ring_update(Ptr<ObjectSlot> ring);
GUEST_ROUTINE(0x800C1C20, blast_ring_update);
void blast_ring_draw(Ptr<ObjectSlot> ring);
GUEST_ROUTINE(0x800C1C90, blast_ring_draw);

// --- on the cradle ---------------------------------------------------------------------------------------------------

/// Two lights that blink while it is whole, red and green.
bool spawn_follow_marker();
GUEST_ROUTINE(0x800C0170, spawn_follow_marker);
void follow_marker_update(Ptr<ObjectSlot> marker);
GUEST_ROUTINE(0x800BFDFC, follow_marker_update);
void follow_marker_draw(Ptr<ObjectSlot> marker);
GUEST_ROUTINE(0x800BFFB0, follow_marker_draw);
bool spawn_green_follow_marker();
GUEST_ROUTINE(0x800C0560, spawn_green_follow_marker, spawn_follow_marker_b);
void green_follow_marker_update(Ptr<ObjectSlot> marker);
GUEST_ROUTINE(0x800C020C, green_follow_marker_update, follow_marker_b_update);
void green_follow_marker_draw(Ptr<ObjectSlot> marker);
GUEST_ROUTINE(0x800C03A0, green_follow_marker_draw, follow_marker_b_draw);

/// Fire on one of its parts while it burns. Variant 0 is before the eye.
bool spawn_flare(u8 variant);
GUEST_ROUTINE(0x800C1654, spawn_flare);
void flare_update(Ptr<ObjectSlot> flare);
GUEST_ROUTINE(0x800C0EA0, flare_update);
void flare_draw(Ptr<ObjectSlot> flare);
GUEST_ROUTINE(0x800C12E4, flare_draw);

// --- data ------------------------------------------------------------------------------------------------------------

// White where an image is bright, and in the sprite's other colour elsewhere.
inline constexpr GlobalArray<0x8010FB60, DisplayCommand, 12> glow_square; // it lies or stands
inline constexpr GlobalArray<0x8010FBC0, DisplayCommand, 11> pulse_model; // fades between two images
inline constexpr GlobalArray<0x8010FC18, DisplayCommand, 11> spark_square;
inline constexpr GlobalArray<0x80110048, DisplayCommand, 12> flare_model;
inline constexpr GlobalArray<0x8010FEE0, DisplayCommand, 45> blast_model;

inline constexpr u32 flight_spark_image = 0x802B8AB8;
// Images in a block of the stage's kind.
inline constexpr u32 glow_image = 0x8032C0E0, flash_image = 0x8032E520, ring_image = 0x8032EF20;
inline constexpr GlobalArray<0x8010FC70, u32, 16> pulse_images;
inline constexpr GlobalArray<0x8010FE9C, u32, 8> blast_images; // of colour numbers
inline constexpr GlobalArray<0x8010FEBC, u32, 8> blast_palettes;

union GlowConstants {
    u8 bytes[152];
    Field<0x00, double> orb_under_pulse;
    Field<0x08, double> pulse_loss; // of its size, in a frame
    Field<0x10, double> orb_growth;
    Field<0x18, double> orb_loss;
    Field<0x20, double> orb_late_growth;
    Field<0x28, double> orb_depth;
    Field<0x30, double> marker_x;
    Field<0x38, double> marker_y;
    Field<0x40, double> marker_z;
    Field<0x48, double> marker_turn;
    Field<0x50, double> marker_b_y;
    Field<0x58, double> marker_b_z;
    Field<0x60, double> marker_b_turn;
    Field<0x68, double> blast_glow_height;
    Field<0x70, double> far_blast_glow_height;
    Field<0x78, double> far_blast_growth;
    Field<0x80, double> far_blast_rise;
    Field<0x88, double> blast_growth;
    Field<0x90, double> blast_rise;
};
static_assert(fits(&GlowConstants::orb_under_pulse, &GlowConstants::pulse_loss, &GlowConstants::orb_growth,
                   &GlowConstants::orb_loss, &GlowConstants::orb_late_growth, &GlowConstants::orb_depth,
                   &GlowConstants::marker_x, &GlowConstants::marker_y, &GlowConstants::marker_z,
                   &GlowConstants::marker_turn, &GlowConstants::marker_b_y, &GlowConstants::marker_b_z,
                   &GlowConstants::marker_b_turn, &GlowConstants::blast_glow_height,
                   &GlowConstants::far_blast_glow_height, &GlowConstants::far_blast_growth,
                   &GlowConstants::far_blast_rise, &GlowConstants::blast_growth, &GlowConstants::blast_rise));
inline constexpr Global<0x8011AB80, GlowConstants> glow_constants;

union SparkLightConstants {
    u8 bytes[64];
    Field<0x00, double> spark_loss; // of its size, in a frame
    Field<0x08, double> spark_size;
    Field<0x10, double> spark_turn;
    Field<0x18, double> ring_turn;
    Field<0x20, double> glow_over_orb;
    Field<0x28, double> beam_under_orb;
    Field<0x30, double> orb_growth;
    Field<0x38, double> orb_loss;
};
static_assert(fits(&SparkLightConstants::spark_loss, &SparkLightConstants::spark_size, &SparkLightConstants::spark_turn,
                   &SparkLightConstants::ring_turn, &SparkLightConstants::glow_over_orb,
                   &SparkLightConstants::beam_under_orb, &SparkLightConstants::orb_growth,
                   &SparkLightConstants::orb_loss));
inline constexpr Global<0x8011ACB8, SparkLightConstants> spark_light_constants;

} // namespace game
