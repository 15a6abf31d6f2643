/// The two modes in which the camera swings behind the character in equal steps, while he goes through a door or uses
/// a thing. Its distance and how far before him it looks change in the same steps.
#pragma once

#include "game/camera/camera.hpp"

namespace game {

void camera_enter_swing_to_door(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x800375D4, camera_enter_swing_to_door, camera_enter_swing_state7);
void camera_mode_swing_to_door(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80038070, camera_mode_swing_to_door, camera_mode_swing_state7);
void camera_enter_swing_to_thing(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80037818, camera_enter_swing_to_thing, camera_enter_swing_state9);
void camera_mode_swing_to_thing(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80038124, camera_mode_swing_to_thing, camera_mode_swing_state9);
void camera_swing_step(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x8003A354, camera_swing_step);

union SwingGoal {
    u8 bytes[48];
    Field<0x00, double> turn_share; // how much of his own turn is still to come, in frames
    Field<0x08, double> behind;     // from his heading
    Field<0x28, double> distance;
};
static_assert(fits(&SwingGoal::turn_share, &SwingGoal::behind, &SwingGoal::distance));
union SwingConstants {
    u8 bytes[128];
    // Frames that a swing is shorter or longer than the animation.
    Field<0x00, double> less_at_exit;
    Field<0x08, double> more_on_second_side;
    Field<0x10, double> more_on_first_side;
    Inner<0x18, SwingGoal> to_door;
    Field<0x48, double> less_to_thing;
    Inner<0x50, SwingGoal> to_thing;
};
static_assert(fits(&SwingConstants::less_at_exit, &SwingConstants::more_on_second_side,
                   &SwingConstants::more_on_first_side, &SwingConstants::to_door, &SwingConstants::less_to_thing,
                   &SwingConstants::to_thing));
inline constexpr Global<0x80116390, SwingConstants> swing_constants;

/// After these modes the camera looks ahead of him again, within 16 frames.
union LookAheadAgain {
    u8 bytes[16];
    Field<0, double> distance;
    Field<8, double> frames;
};
static_assert(fits(&LookAheadAgain::distance, &LookAheadAgain::frames));
inline constexpr Global<0x80116498, LookAheadAgain> after_leaning;
inline constexpr Global<0x801164A8, LookAheadAgain> after_door;
inline constexpr Global<0x801164B8, LookAheadAgain> after_thing;
void look_ahead_again(const Camera& camera, const LookAheadAgain& way);

} // namespace game
