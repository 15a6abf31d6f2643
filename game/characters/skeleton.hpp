/// Places a character's bones: hip, waist, chest and head turn and point as the pose says, and arms and legs bend so
/// that hands and feet are where they have to be.
#pragma once

#include "game/characters/model_data.hpp"
#include "game/world/character.hpp"

namespace game {

/// Makes the bones' matrices from the pose points and the tracks' turns. The chest breathes.
void skeleton_pose_prepare(Ptr<Character> character);
GUEST_ROUTINE(0x80069D44, skeleton_pose_prepare);

/// Turns about z, y and x by three of the character's values.
void matrix_turn_by_values(Ptr<float> turns);

/// A limb, in the frame of waist or chest. Its end goes to a pose point, or as far as the limb reaches.
void limb_two_bone_matrices(Ptr<Character> character, s32 first_bone, s32 first_track, s32 pose_point);
GUEST_ROUTINE(0x8006A508, limb_two_bone_matrices);

const LimbLayout& limb_layout_of(const Character& character);

/// While he aims, one who holds his weapon in one hand bends his chest by a share of the pitch only.
float chest_pitch(const Character& character);

// --- pointing the current matrix's x axis at a place of the world ----------------------------------------------------

void matrix_aim_at_point(float x, float y, float z);
GUEST_ROUTINE(0x80066A50, matrix_aim_at_point);
/// The same for a head, which neither nods far from where its animation looks, nor turns fast.
void matrix_aim_at_point_limited(Ptr<Character> character, float x, float y, float z);
GUEST_ROUTINE(0x80066B4C, matrix_aim_at_point_limited);
/// The turns that this takes, about z and then about y.
void aim_sincos_at_point(float x, float y, float z, Ptr<float> sine_z, Ptr<float> cosine_z, Ptr<float> sine_y,
                         Ptr<float> cosine_y);
GUEST_ROUTINE(0x80066D6C, aim_sincos_at_point);

union HeadLimits {
    u8 bytes[48];
    Field<0x00, double> farthest_down; // a negative angle
    Field<0x08, double> kept_down;
    Field<0x10, double> farthest_up;
    Field<0x18, double> fastest_right; // in a frame; negative
    Field<0x20, double> step_right;
    Field<0x28, double> fastest_left;
};
static_assert(fits(&HeadLimits::farthest_down, &HeadLimits::kept_down, &HeadLimits::farthest_up,
                   &HeadLimits::fastest_right, &HeadLimits::step_right, &HeadLimits::fastest_left));
inline constexpr Global<0x80117910, HeadLimits> head_limits;

// --- breath ----------------------------------------------------------------------------------------------------------

/// The chest's scale goes to and fro between both bounds; the slower the breath, the smaller the steps.
union BreathBounds {
    u8 bytes[32];
    Field<0x00, double> largest;
    Field<0x08, double> step_in;
    Field<0x10, double> smallest;
    Field<0x18, double> step_out;
};
union BreathConstants {
    u8 bytes[88];
    Inner<0x00, BreathBounds> in_play;
    Field<0x20, double> slowest; // to which a character calms down
    Field<0x28, double> calming;
    Inner<0x30, BreathBounds> otherwise;
    Field<0x50, double> waist_share; // what the aim's yaw is divided by for the waist
};
static_assert(fits(&BreathConstants::in_play, &BreathConstants::slowest, &BreathConstants::calming,
                   &BreathConstants::otherwise, &BreathConstants::waist_share));
inline constexpr Global<0x80117BA0, BreathConstants> breath_constants;

} // namespace game
