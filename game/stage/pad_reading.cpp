/*
 * Reads the pads once a step and hands their input to the game through the input arrays. While a
 * demonstration runs, recorded steps are written over what the first pad gave, and START on that
 * pad ends it. demo_counter, demo_state and next_demo_step carry this from step to step.
 */
#include "game/stage/pad_reading.hpp"

#include "game/boot/boot.hpp"
#include "game/stage/stages.hpp"
#include "game/system/archives.hpp"
#include "game/system/controllers.hpp"

namespace game {

static void stop_demo() {
    next_demo_step = demo_steps;
    demo_state = DemoState::none;
}

/// False when there is none for this map.
static bool start_demo() {
    constexpr u32 demos = 6;
    u32 demo = 0;
    while (demo < demos && demo_maps[demo] != 0 && demo_maps[demo] != current_map) ++demo;
    // A map's place in demo_maps is also its entry in the archive: a map found at place 2 loads
    // entry 2.
    if (demo == demos || rom_archive_read_entry(Ptr<u8>(demo_steps.address), demo_archive, demo) == 0) return false;
    next_demo_step = demo_steps;
    demo_state = DemoState::playing;
    return true;
}

/// Puts the next step in place of what the player does. False when it was the last one.
static bool play_demo(const PadInput& pad) {
    if (demo_counter == 0) demo_state = DemoState::none;
    const DemoStep& step = *next_demo_step;
    pad.held = step.held;
    pad.pressed = step.pressed;
    pad.stick_x = step.stick_x;
    pad.stick_y = step.stick_y;
    next_demo_step += 1;
    // The press was just taken from the recording, so a recorded pad_right ends it as the end mark
    // does.
    return next_demo_step->held != DemoStep::end_mark && !pad.pressed.has(pad_right);
}

/// Whether the pads' input is to reach the game.
static bool step_demo(const PadInput& pad) {
    if (demo_counter != 0 && pad.held.has(pad_start)) {
        // Jumps ahead to the fade, but never back from a later frame.
        if (demo_counter < demo_fades) demo_counter = demo_fades;
        stop_demo();
        return false;
    }
    if (demo_counter > demo_fades) return false;

    const bool goes_on = demo_state == DemoState::playing                     ? play_demo(pad)
                         : demo_state == DemoState::none && demo_counter != 0 ? start_demo()
                                                                              : true;
    if (!goes_on) {
        demo_counter = demo_is_over;
        stop_demo();
    }
    return goes_on;
}

void controller_step() {
    for (u32 i = 0; i < pad_input.count; ++i) {
        const PadInput& pad = pad_input[i];
        pad_read(pad_input + s32(i), s32(i));
        // Leaves the other pads unread, too, and the input arrays keep their values from the step
        // before.
        if (i == 0 && !step_demo(pad)) return;
        input_held[i] = pad.held;
        input_pressed[i] = pad.pressed;
        input_stick_x[i] = pad.stick_x;
        input_stick_y[i] = pad.stick_y;
    }
}

extern const std::span<const RoutineEntry> pad_reading_routines{routines<controller_step>};

} // namespace game
