/// A debugging aid: KESTRUN_AUTOPRESS lists presses with their times, and the input poll plays them on the first pad.
///
/// KESTRUN_AUTOPRESS=start@2,a@5+0.5,su@6+2,pad_x@9 holds Start after two seconds, A for half a second after five, the
/// stick up for two seconds after six, and a controller's X, as the player's layout binds it, after nine. The seconds
/// are the game's own, so that a list leads to the same page on every machine.
///
/// a b z start l r    buttons
/// du dd dl dr        the direction pad: up, down, left, right; the same for
/// c. s. r.           the C buttons, the stick, and a controller's right stick
/// pad_a pad_lt ...   a controller's buttons
#pragma once

#include "product/input.hpp"

#include <span>
#include <string_view>
#include <vector>

namespace kestrun {

enum class StickPush : u16 {
    none,
    up,
    down,
    left,
    right,
    right_stick_up,
    right_stick_down,
    right_stick_left,
    right_stick_right
};

struct ScriptedPress {
    u16 buttons = 0; // of the console pad
    StickPush stick = StickPush::none;
    double start = 0, duration = 0.15; // seconds
    u32 raw_buttons = 0;               // of a controller, to be bound like real ones

    friend bool operator==(const ScriptedPress&, const ScriptedPress&) = default;
};

std::vector<ScriptedPress> parse_scripted_presses(std::string_view list);

/// Puts onto the pad what is pressed at a time, and returns the controller buttons pressed then.
u32 play_scripted_presses(std::span<const ScriptedPress> presses, double seconds, PadState& pad);

struct ScriptedController {
    bool in_use = false; // the list has controller buttons at all
    u32 raw_buttons = 0; // pressed now
};

/// Plays the environment's list onto the pad.
ScriptedController apply_scripted_presses(PadState& pad);

} // namespace kestrun
