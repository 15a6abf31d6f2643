/// Brings into the view what the character aims at.
#pragma once

#include "game/camera/camera.hpp"

namespace game {

void camera_partner_turn(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80036CD8, camera_partner_turn);

/// So that he doesn't hide what he aims at: the nearer it is to the view's middle, the faster the view turns.
union AsideTurn {
    u8 bytes[16];
    Field<0, double> angle;
    Field<8, double> share;
};
static_assert(fits(&AsideTurn::angle, &AsideTurn::share));

union AimViewConstants {
    u8 bytes[200];
    // While he raises his weapon.
    Field<0x00, double> far_from_behind;
    Field<0x08, double> share_behind;
    Field<0x10, double> raised_frame; // of that animation
    Inner<0x38, ShareOfView> width;   // within it lies what he aims at
    Field<0x48, double> hidden_left;
    Field<0x50, double> hidden_right;
    Inner<0x58, AsideTurn> to_the_left;
    Inner<0x68, AsideTurn> to_the_right;
    Field<0x78, double> kick_frame; // until then the view nods with him
    Field<0x80, double> ducking_share;
    Inner<0x88, ShareOfView> height;
    Field<0x98, double> fast_up;
    Field<0xA0, double> fast_down; // negative
    Field<0xA8, double> highest;
    Field<0xB0, double> lowest; // negative
    // Close to him the view follows the weapon.
    Field<0xB8, double> least_pitch;
    Field<0xC0, double> pitch_share;
};
static_assert(fits(&AimViewConstants::far_from_behind, &AimViewConstants::share_behind, &AimViewConstants::raised_frame,
                   &AimViewConstants::width, &AimViewConstants::hidden_left, &AimViewConstants::hidden_right,
                   &AimViewConstants::to_the_left, &AimViewConstants::to_the_right, &AimViewConstants::kick_frame,
                   &AimViewConstants::ducking_share, &AimViewConstants::height, &AimViewConstants::fast_up,
                   &AimViewConstants::fast_down, &AimViewConstants::highest, &AimViewConstants::lowest,
                   &AimViewConstants::least_pitch, &AimViewConstants::pitch_share));
inline constexpr Global<0x801162B0, AimViewConstants> aim_view_constants;

} // namespace game
