/// What the game asks of the program around it. The program fills the table before it starts the game; an entry that it
/// leaves alone behaves as on the console.
#pragma once

#include "guest/memory.hpp"

#include <string>

namespace game {
using namespace guest;

union Camera;
struct DisplayCommand;

struct Hooks {
    // --- stage jumps and checkpoints ---------------------------------------------------------------------------------

    /// First thing in each of the two frame routines: whether it is that of a stage, or that of the front end.
    void (*levels_on_mode_update)(bool gameplay) = [](bool) {};
    void (*levels_apply_pending_checkpoint)() = [] {}; // while a stage is set up
    void (*levels_on_spawn)() = [] {};                 // before the player is placed on the map
    void (*levels_mark_checkpoint_reached)() = [] {};

    // --- the player's view -------------------------------------------------------------------------------------------

    /// Turns the view by the right stick. False when the game is to turn it by its own controls.
    bool (*apply_right_stick_look)(Ptr<Camera> camera, bool camera_option,
                                   float step) = [](Ptr<Camera>, bool, float) { return false; };
    bool (*take_camera_reset_press)(u32 pad) = [](u32) { return false; };

    /// Widens a factor of the half view angle, as a wider screen shows more to the sides.
    float (*widescreen_adjust)(float factor, double half_angle, s32 enable) = [](float factor, double, s32) {
        return factor;
    };

    /// What the player presses for the console's button with this letter, for texts.
    std::string (*name_of_button)(char letter) = [](char letter) { return std::string(1, letter); };

    /// The status word of the audio interface. Its highest bit is set while enough sound waits to be played.
    u32 (*get_audio_status)() = [] { return 0u; };

    // --- the head-up display: around its drawing, and before each element --------------------------------------------

    void (*hud_begin_draw)() = [] {};
    void (*hud_set_element)(s32 element) = [](s32) {};
    void (*hud_set_aim_element)(s32 left) = [](s32) {};
    void (*hud_end_draw)() = [] {};
    void (*hud_set_edge)(bool right) = [](bool) {}; // for what belongs to an edge of the picture, wherever that is

    // --- for developers ----------------------------------------------------------------------------------------------

    void (*commands_appended)(Ptr<DisplayCommand> first, u32 count) = [](Ptr<DisplayCommand>, u32) {};
};

extern Hooks hooks;

} // namespace game
