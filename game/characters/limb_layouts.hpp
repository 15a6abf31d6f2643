/// Figures have one of three limb layouts. When one plays an animation that was made for another, its feet and hands
/// are moved to where its own limbs reach.
#pragma once

#include "game/world/character.hpp"

namespace game {

// Move the ends of the legs, and of the arms, in the character's values.
void skeleton_fit_legs(Ptr<Character> character);
GUEST_ROUTINE(0x8006863C, skeleton_fit_legs, skeleton_limb_matrices_a);
void skeleton_fit_arms(Ptr<Character> character);
GUEST_ROUTINE(0x80069294, skeleton_fit_arms, skeleton_limb_matrices_b);

/// Where a limb begins in the frame of waist or chest, and how long it is.
union LimbFit {
    union Begin {
        u8 bytes[16];
        Field<0, double> along; // x
        Field<8, double> aside; // z
    };
    union Own {
        u8 bytes[24];
        Inner<0x00, Begin> begin;
        Field<0x10, double> reach;
    };
    u8 bytes[72];
    Inner<0x00, Begin> animated; // in the animation's layout
    Inner<0x10, Own> layout_2;
    Inner<0x28, Own> other_layout;
    Field<0x40, double> animated_reach;
};
static_assert(fits(&LimbFit::animated, &LimbFit::layout_2, &LimbFit::other_layout, &LimbFit::animated_reach));

union LegFits {
    u8 bytes[160];
    Field<0x00, double> layout_2_height; // what hip and waist are multiplied by
    Field<0x08, double> layout_1_height;
    Inner<0x10, LimbFit> left;
    Inner<0x58, LimbFit> right;
};
inline constexpr Global<0x80117A70, LegFits> leg_fits;
union ArmFits {
    u8 bytes[144];
    Inner<0x00, LimbFit> left;
    Inner<0x48, LimbFit> right;
};
inline constexpr Global<0x80117B10, ArmFits> arm_fits;

} // namespace game
