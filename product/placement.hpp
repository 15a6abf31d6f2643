/// Places the game's head-up display in a wide picture, and lets the right stick turn the view. The game calls all of
/// this through game/hooks.hpp.
///
/// KESTRUN_HUDLOG prints which part of the screen each element covers, and changes of the camera.
#pragma once

#include "guest/memory.hpp"

namespace game {
union Camera;
}

namespace kestrun {

/// Around the display's drawing. In a wide picture, each element in between goes to the edge of the screen that it is
/// near; otherwise the game's list stays as it is.
void hud_begin_draw();
void hud_end_draw();

/// What follows keeps its distance from the picture's left or right edge.
void hud_set_edge(bool right);

/// Before each element, by its number, and before each line of a gun sight, by its left end.
void hud_set_element(s32 element);
void hud_set_aim_element(s32 left);

/// Turns the view to the side for as long as the stick is held. False, with nothing changed, when it isn't, or when the
/// camera has to look elsewhere.
bool apply_right_stick_look(guest::Ptr<game::Camera> camera, bool camera_option, float step);

} // namespace kestrun
