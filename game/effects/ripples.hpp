/// Ripples on water: where a foot comes down into it, and where a shot goes in.
#pragma once

#include "game/effects/sprite_effects.hpp"

namespace game {

/// Stays with one of the feet: 4 is the left one, any other number the right one.
void spawn_step_ripple(Ptr<ObjectSlot> character, s32 foot);
GUEST_ROUTINE(0x800C81B0, spawn_step_ripple);
void step_ripple_update(Ptr<ObjectSlot> ripple);
GUEST_ROUTINE(0x800C82FC, step_ripple_update);
void step_ripple_draw(Ptr<ObjectSlot> ripple);
GUEST_ROUTINE(0x800C8764, step_ripple_draw);

bool spawn_splash_ripple(Ptr<Vector> place);
GUEST_ROUTINE(0x800C8FA0, spawn_splash_ripple);
void splash_ripple_update(Ptr<ObjectSlot> ripple);
GUEST_ROUTINE(0x800C8BC8, splash_ripple_update);
void splash_ripple_draw(Ptr<ObjectSlot> ripple);
GUEST_ROUTINE(0x800C8BF8, splash_ripple_draw);

// Three images each, for the water of some sets of stage data.
inline constexpr GlobalArray<0x801102D0, u32, 3> ripple_images_of_set_0;
inline constexpr GlobalArray<0x801102DC, u32, 3> ripple_images;
inline constexpr GlobalArray<0x801102E8, u32, 3> ripple_images_of_set_7;
inline constexpr GlobalArray<0x801102F4, u32, 3> ripple_images_of_set_6;
inline constexpr GlobalArray<0x80110300, Vertex, 4> ripple_corners;
inline constexpr GlobalArray<0x80110340, DisplayCommand, 8> ripple_model;

union RippleConstants {
    u8 bytes[32];
    Field<0x00, double> first_height; // above the water
    Field<0x08, double> height;
    Field<0x18, double> turn;
};
static_assert(fits(&RippleConstants::first_height, &RippleConstants::height, &RippleConstants::turn));
inline constexpr Global<0x8011B240, RippleConstants> ripple_constants;

} // namespace game
