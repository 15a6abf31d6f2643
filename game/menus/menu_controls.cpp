/*
 * Turns pad state into menu input, plays the interface sounds and hands a finished screen back to
 * the front end. The repeat timers of the sticks live in global arrays, one element for each pad,
 * and a call of menu_pad_input moves its pad's timer on by one. Asking twice in a frame would
 * therefore hasten the repeat.
 */
#include "game/menus/menu_controls.hpp"

#include "game/front_end/front_end.hpp"
#include "game/math/bounded_values.hpp"
#include "game/sound/requests.hpp"
#include "game/stage/stages.hpp"

#include <cstdlib>

namespace game {

u16 menu_pad_input(s32 pad, u16 directions) {
    constexpr s32 dead_zone = 16, first_delay = 24, next_delay = 8;
    const s32 x = pad_input[pad].stick_x, y = pad_input[pad].stick_y;
    // Both names stand for the stored elements themselves, so what is assigned here lasts until
    // the next call.
    const auto countdown = stick_repeat_countdown[pad];
    const auto repeats = stick_repeat_count[pad];
    if (std::abs(x) < dead_zone && std::abs(y) < dead_zone) {
        countdown = 0;
        repeats = 0;
    }

    u16 direction = 0;
    if (countdown != 0) {
        --countdown;
    } else {
        const auto offer = [&](bool leans, u16 wanted) {
            // The first match wins, so down and up go before left and right. A direction that is
            // masked out leaves 0, which gives the other axis its turn.
            if (direction == 0 && leans) direction = wanted & directions;
        };
        offer(y < -dead_zone, pad_down);
        offer(y > dead_zone, pad_up);
        offer(x < -dead_zone, pad_left);
        offer(x > dead_zone, pad_right);
        if (direction) {
            // The reporting call counts too, hence 1 less: 23 silent calls follow the first report
            // and 7 follow each later one.
            countdown = u8((repeats ? next_delay : first_delay) - 1);
            ++repeats;
        }
    }
    return input_pressed[pad] | direction;
}

u16 menu_pads_input(u16 directions) {
    u16 pressed = 0;
    for (s32 pad = 0; pad < 4; ++pad) pressed |= menu_pad_input(pad, directions);
    return pressed;
}

static constexpr s32 menu_channel = 4;
static constexpr u16 move_sound = 49, choice_sound = 124;

bool play_cursor_sound() {
    sound_play(menu_channel, move_sound, 64, 64, 12);
    return true;
}
void play_back_sound() { sound_play(menu_channel, move_sound, 100, 64, 12); }
void play_choice_sound() { sound_play(menu_channel, choice_sound, 100, 64, 12); }

// The && keeps it silent when the value did not move.
bool step_value_up_with_sound(Ptr<s32> value, s32 limit) { return step_up_one(value, limit) && play_cursor_sound(); }
bool step_value_down_with_sound(Ptr<s32> value, s32 limit) {
    return step_down_one(value, limit) && play_cursor_sound();
}

void leave_screen(u32 keep_stage, u32 start) {
    if (!keep_stage && !start) {
        front_end->counter = 0;
        front_end->delay = 0;
        front_end->state = FrontEndState::continue_menu;
        return;
    }
    if (!keep_stage) set_current_stage(0);
    front_end->title_scene = FrontEndState::second_title_scene;
    front_end_request_reload_state(FrontEndState::title_begins);
}

extern const std::span<const RoutineEntry> menu_control_routines{
    routines<menu_pad_input, menu_pads_input, play_cursor_sound, play_back_sound, play_choice_sound,
             step_value_up_with_sound, step_value_down_with_sound, leave_screen>};

} // namespace game
