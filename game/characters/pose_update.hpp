/// A character's frame: its animations go on or begin, what they set off happens, they carry the figure along as far as
/// walls and things let it, and the body takes its pose. The bones follow with `skeleton_pose_prepare`.
#pragma once

#include "game/world/character.hpp"

namespace game {

/// Once a frame.
void character_pose_update(Ptr<Character> character);
GUEST_ROUTINE(0x800532CC, character_pose_update);
/// For a character that is new, or begins anew where it stands: it has a pose at once.
void character_pose_init(Ptr<Character> character);
GUEST_ROUTINE(0x80053BB4, character_pose_init);

union PoseConstants {
    u8 bytes[40];
    Field<0x00, double> still_frame; // in which the figure doesn't move yet
    Field<0x08, double> whole_turn;  // headings stay below it
    Field<0x10, double> least_heading;
    // How near a height must be to that of stairs to get on them, and off.
    Field<0x18, double> onto_stairs;
    Field<0x20, double> off_stairs;
};
static_assert(fits(&PoseConstants::still_frame, &PoseConstants::whole_turn, &PoseConstants::least_heading,
                   &PoseConstants::onto_stairs, &PoseConstants::off_stairs));
inline constexpr Global<0x80116E50, PoseConstants> pose_constants;

// --- its steps -------------------------------------------------------------------------------------------------------

// Sounds, steps and shots of both halves' animations.
void character_anim_events_lower(Ptr<Character> character);
GUEST_ROUTINE(0x80052CB0, character_anim_events_lower, character_anim_events_a);
void character_anim_events_upper(Ptr<Character> character);
GUEST_ROUTINE(0x800530DC, character_anim_events_upper, character_anim_events_b);

/// Finds the way that the animation leads in this frame, and shortens it where something stands in it.
void character_root_motion(Ptr<Character> character);
GUEST_ROUTINE(0x80057810, character_root_motion);
inline constexpr Global<0x80117008, double> still_motion_frame;
inline constexpr Global<0x801B2770, u32> motion_was_hindered; // of the last character

/// Keeps zone and area up to date, and the motion out of walls and things. Not 0 when there was one in the way.
u32 character_area_update(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80053DF0, character_area_update);

/// For who was put elsewhere: others notice on their way where stairs and slopes begin and end.
void notice_ground(const Character& character);
/// For who is interrupted on his way down, and would stay in the air: he is on the ground at once.
void end_drop(const Character& character);

/// Finds out whether the stairs ahead go up or down.
void character_step_probe(Ptr<Character> character);
GUEST_ROUTINE(0x80053750, character_step_probe);

} // namespace game
