/// Loads a character's animations and moves their tracks. Its lower and its upper half are animated apart, and each has
/// a record for the tracks of its animation. What the numbers mean is told in animation_data.hpp.
#pragma once

#include "game/characters/animation_data.hpp"
#include "game/world/character.hpp"

namespace game {

/// What a character has loaded: the file's beginning, and the keys behind it.
union LoadedAnimation {
    u8 bytes[2 * largest_animation_half];
    Inner<0, AnimationFile> lower;
    Inner<largest_animation_half, AnimationFile> upper;
};
inline constexpr GlobalArray<0x8020EB00, LoadedAnimation, 8> loaded_animations;

// --- starting an animation -------------------------------------------------------------------------------------------

// Start the requested animation of one half. The tracks begin in its second frame, and with `blends_from_pose` lead
// there from the present pose. One that isn't there or is damaged is told on standard error, and the old one goes on.
void skeleton_anim_load_lower(Ptr<Character> character);
GUEST_ROUTINE(0x80066E68, skeleton_anim_load_lower, skeleton_anim_load_a);
void skeleton_anim_load_upper(Ptr<Character> character);
GUEST_ROUTINE(0x80067728, skeleton_anim_load_upper, skeleton_anim_load_b);

/// Reads all characters' animations anew: whatever was unpacked meanwhile lies over them.
void character_records_refresh();
GUEST_ROUTINE(0x8006B298, character_records_refresh);
void skeleton_anim_reload_lower(Ptr<Character> character);
GUEST_ROUTINE(0x8006AF98, skeleton_anim_reload_lower, skeleton_anim_reload_a);
void skeleton_anim_reload_upper(Ptr<Character> character);
GUEST_ROUTINE(0x8006B0D8, skeleton_anim_reload_upper, skeleton_anim_reload_b);

/// How a track leads from the present pose into an animation.
enum class TrackBlend : u8 {
    from_value = 0,
    // The three tracks of a point: from where it is in the world.
    from_point_x = 1,
    from_point_y = 2,
    from_point_z = 3,
    leaves_out_point = 10,
    from_heading = 11, // which the figure may have turned away from
};
inline constexpr GlobalArray<0x80105D90, TrackBlend, Track::count> track_blends;

union AnimationStartConstants {
    u8 bytes[24];
    Field<0x00, double> first_frame;
    // What heights are multiplied by when a figure of that limb layout has an animation of another one.
    Field<0x08, double> layout_2_height;
    Field<0x10, double> layout_1_height;
};
static_assert(fits(&AnimationStartConstants::first_frame, &AnimationStartConstants::layout_2_height,
                   &AnimationStartConstants::layout_1_height));
inline constexpr Global<0x801179C8, AnimationStartConstants> animation_start_constants;

// --- moving the tracks -----------------------------------------------------------------------------------------------

// Bring one half's values and pose points to its present frame.
void skeleton_anim_step_lower(Ptr<Character> character);
GUEST_ROUTINE(0x80068104, skeleton_anim_step_lower, skeleton_anim_step_a);
void skeleton_anim_step_upper(Ptr<Character> character);
GUEST_ROUTINE(0x8006825C, skeleton_anim_step_upper, skeleton_anim_step_b);
inline constexpr Global<0x80117A68, double> still_frame; // in which the figure doesn't move yet

/// The same for the lower half, and says whether it carries the figure along.
void lower_half_step(const Character& character, bool carries);

// Make the pose points of a half from its values, relative to the hip.
void skeleton_track_values_lower(Ptr<Character> character);
GUEST_ROUTINE(0x80068324, skeleton_track_values_lower, skeleton_track_values_a);
void skeleton_track_values_upper(Ptr<Character> character);
GUEST_ROUTINE(0x80068480, skeleton_track_values_upper, skeleton_track_values_b);

// --- what others ask -------------------------------------------------------------------------------------------------

WordAndFloat animation_last_frame(s16 animation);
GUEST_ROUTINE(0x8006ADC4, animation_last_frame);
/// How far an animation carries a figure forward.
float anim_last_root_key_value(Ptr<Character> character, s16 animation);
GUEST_ROUTINE(0x8006AE04, anim_last_root_key_value);

} // namespace game
