/// Flames that flicker and are gone, and smoke that rises and thins out: what fires, hits and things that break leave
/// in the air. Each fades through eight images.
#pragma once

#include "game/effects/sprite_effects.hpp"

namespace game {

union Body;

// --- single ones. False: there are too many already ------------------------------------------------------------------

// A start of 0 puts them above the place at once; any other number scatters them, and a negative one lets them wait for
// so many frames.
enum SmokeLook : s32 { dark_smoke = 0, light_smoke = 1 };
bool spawn_smoke_sprite(Ptr<Vector> place, Ptr<Vector> unused, s32 look, s32 start, float size);
GUEST_ROUTINE(0x80097334, spawn_smoke_sprite);
enum FlameLook : s32 { plain_flame = 1, flash_flame = 2 }; // the latter lights the player's area
bool spawn_flame_sprite(Ptr<Vector> place, Ptr<Vector> unused, s32 start, float size, s32 look);
GUEST_ROUTINE(0x80097948, spawn_flame_sprite);
bool spawn_rising_smoke_puff(Ptr<Vector> place, Ptr<Vector> unused, s32 look, s32 start, float size);
GUEST_ROUTINE(0x8009771C, spawn_rising_smoke_puff);

// --- several at once -------------------------------------------------------------------------------------------------

bool spawn_fire_burst_dark_smoke(Ptr<Vector> place, Ptr<Vector> unused);
GUEST_ROUTINE(0x80097D54, spawn_fire_burst_dark_smoke);
bool spawn_fire_burst_light_smoke(Ptr<Vector> place, Ptr<Vector> unused);
GUEST_ROUTINE(0x80097E00, spawn_fire_burst_light_smoke);
bool spawn_fire_burst(Ptr<Vector> place, Ptr<Vector> unused);
GUEST_ROUTINE(0x80097EAC, spawn_fire_burst);
bool spawn_fire_burst_alt(Ptr<Vector> place, Ptr<Vector> unused); // which lights the area
GUEST_ROUTINE(0x80097F38, spawn_fire_burst_alt);
bool spawn_smoke_pair(Ptr<Vector> place, Ptr<Vector> unused);
GUEST_ROUTINE(0x80097FC4, spawn_smoke_pair);

// --- what stays longer -----------------------------------------------------------------------------------------------

/// The glow of something that burns out in an area: 40 seconds.
bool spawn_area_glow(Ptr<Vector> place, float width, float height, u32 unused, s16 area);
GUEST_ROUTINE(0x800983CC, spawn_area_glow);

/// What a machine blows out. It drifts away from the machine's heading; but for the last kind it goes with
/// `bird_smokes`.
enum DriftingSmoke : s32 { smoke_as_placed = 0, smoke_to_viewer = 1, lasting_smoke = 2 };
bool spawn_drifting_smoke(Ptr<Body> machine, Ptr<Vector> offset, float pitch, float heading, s32 speed, s32 kind);
GUEST_ROUTINE(0x80098AE0, spawn_drifting_smoke);

/// The puff of a shot: it drifts aside and grows.
bool rising_puff_spawn(Ptr<Vector> place, s16 image);
GUEST_ROUTINE(0x800A22B4, rising_puff_spawn);

// --- their routines --------------------------------------------------------------------------------------------------

void flame_sprite_update(Ptr<ObjectSlot> flame);
GUEST_ROUTINE(0x80095F00, flame_sprite_update);
void smoke_sprite_update(Ptr<ObjectSlot> smoke);
GUEST_ROUTINE(0x80095F58, smoke_sprite_update);
void rising_smoke_update(Ptr<ObjectSlot> smoke);
GUEST_ROUTINE(0x80095FFC, rising_smoke_update);
void flame_sprite_draw(Ptr<ObjectSlot> flame);
GUEST_ROUTINE(0x80096094, flame_sprite_draw);
void flame_sprite_draw_alt(Ptr<ObjectSlot> flame);
GUEST_ROUTINE(0x800965DC, flame_sprite_draw_alt);
void smoke_sprite_draw_dark(Ptr<ObjectSlot> smoke);
GUEST_ROUTINE(0x80096B24, smoke_sprite_draw_dark);
void smoke_sprite_draw_light(Ptr<ObjectSlot> smoke);
GUEST_ROUTINE(0x80096F20, smoke_sprite_draw_light);

void area_glow_update(Ptr<ObjectSlot> glow);
GUEST_ROUTINE(0x8009802C, area_glow_update);
void area_glow_draw(Ptr<ObjectSlot> glow);
GUEST_ROUTINE(0x800980C4, area_glow_draw);
void drifting_smoke_update(Ptr<ObjectSlot> smoke);
GUEST_ROUTINE(0x800985E0, drifting_smoke_update);
void drifting_smoke_draw(Ptr<ObjectSlot> smoke);
GUEST_ROUTINE(0x800986F0, drifting_smoke_draw);
void rising_puff_update(Ptr<ObjectSlot> puff);
GUEST_ROUTINE(0x800A1CF0, rising_puff_update);
void rising_puff_draw(Ptr<ObjectSlot> puff);
GUEST_ROUTINE(0x800A1F4C, rising_puff_draw);

// --- data ------------------------------------------------------------------------------------------------------------

inline constexpr GlobalArray<0x8010DDD0, DisplayCommand, 9> flame_model;
inline constexpr GlobalArray<0x8010DE18, DisplayCommand, 9> smoke_model;
inline constexpr GlobalArray<0x8010DED0, DisplayCommand, 12> glow_model;
inline constexpr GlobalArray<0x8010EE40, DisplayCommand, 8> puff_model;

inline constexpr u32 images_of_flames = 8;
inline constexpr GlobalArray<0x8010DE60, u32, images_of_flames> flame_images; // grey and alpha
inline constexpr GlobalArray<0x8010DE80, u32, images_of_flames> flash_flame_images;
inline constexpr GlobalArray<0x8010DEA0, u32, images_of_flames> smoke_images; // grey
inline constexpr GlobalArray<0x8010EDF0, u32, 4> puffs_of_shots;
// What each image loses with every frame since the sprite's start, or rather since a fixed frame of its life.
inline constexpr GlobalArray<0x8010DEC0, u8, images_of_flames> flame_fades;
inline constexpr GlobalArray<0x8010DEC8, u8, images_of_flames> smoke_fades;

union FlameConstants {
    u8 bytes[120];
    Field<0x00, double> smoke_rise; // a frame, for smoke of size 1
    Field<0x08, double> puff_rise;
    Field<0x18, double> flame_turn;
    Field<0x28, double> flash_flame_turn;
    Field<0x30, double> dark_smoke_turn;
    Field<0x38, double> light_smoke_turn;
    // Sprites are so much smaller than they are asked to be.
    Field<0x40, double> scattered_smoke_loss;
    Field<0x48, double> scattered_flame_loss;
    Field<0x50, double> flame_loss;
    Field<0x60, double> glow_turn;
    Field<0x70, double> drifting_smoke_turn;
};
static_assert(fits(&FlameConstants::smoke_rise, &FlameConstants::puff_rise, &FlameConstants::flame_turn,
                   &FlameConstants::flash_flame_turn, &FlameConstants::dark_smoke_turn,
                   &FlameConstants::light_smoke_turn, &FlameConstants::scattered_smoke_loss,
                   &FlameConstants::scattered_flame_loss, &FlameConstants::flame_loss, &FlameConstants::glow_turn,
                   &FlameConstants::drifting_smoke_turn));
inline constexpr Global<0x80119220, FlameConstants> flame_constants;

union PuffConstants {
    u8 bytes[32];
    Field<0x00, double> drift_indoors;
    Field<0x08, double> growth;
    Field<0x18, double> turn;
};
static_assert(fits(&PuffConstants::drift_indoors, &PuffConstants::growth, &PuffConstants::turn));
inline constexpr Global<0x801198F0, PuffConstants> puff_constants;

} // namespace game
