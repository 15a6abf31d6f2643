/*
 * Turns a text list of timed presses into input for a pad. The first call of
 * `apply_scripted_presses` parses the environment's list and keeps it. From then on the game's
 * clock is compared with the presses: console buttons and stick pushes go onto the pad, controller
 * buttons are returned for the caller to bind. No press is used up, so what is held follows from
 * the time alone.
 */
#include "product/scripted_presses.hpp"

#include "product/levels.hpp"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <string>

namespace kestrun {

static constexpr struct {
    std::string_view name;
    ScriptedPress press;
} names[] = {
    {"a", {.buttons = pad::a}},
    {"b", {.buttons = pad::b}},
    {"z", {.buttons = pad::z}},
    {"start", {.buttons = pad::start}},
    {"l", {.buttons = pad::l}},
    {"r", {.buttons = pad::r}},
    {"du", {.buttons = pad::d_up}},
    {"dd", {.buttons = pad::d_down}},
    {"dl", {.buttons = pad::d_left}},
    {"dr", {.buttons = pad::d_right}},
    {"cu", {.buttons = pad::c_up}},
    {"cd", {.buttons = pad::c_down}},
    {"cl", {.buttons = pad::c_left}},
    {"cr", {.buttons = pad::c_right}},
    {"su", {.stick = StickPush::up}},
    {"sd", {.stick = StickPush::down}},
    {"sl", {.stick = StickPush::left}},
    {"sr", {.stick = StickPush::right}},
    {"ru", {.stick = StickPush::right_stick_up}},
    {"rd", {.stick = StickPush::right_stick_down}},
    {"rl", {.stick = StickPush::right_stick_left}},
    {"rr", {.stick = StickPush::right_stick_right}},
    {"pad_a", {.raw_buttons = controller::a}},
    {"pad_b", {.raw_buttons = controller::b}},
    {"pad_x", {.raw_buttons = controller::x}},
    {"pad_y", {.raw_buttons = controller::y}},
    {"pad_lb", {.raw_buttons = controller::left_shoulder}},
    {"pad_rb", {.raw_buttons = controller::right_shoulder}},
    {"pad_dl", {.raw_buttons = controller::dpad_left}},
    {"pad_dr", {.raw_buttons = controller::dpad_right}},
    {"pad_dd", {.raw_buttons = controller::dpad_down}},
    {"pad_start", {.raw_buttons = controller::start}},
    {"pad_lt", {.raw_buttons = controller::left_trigger}},
    {"pad_rt", {.raw_buttons = controller::right_trigger}},
};

std::vector<ScriptedPress> parse_scripted_presses(std::string_view list) {
    std::vector<ScriptedPress> presses;
    while (!list.empty()) {
        const std::string piece(list.substr(0, list.find(',')));
        // Drops the piece and its comma. The last piece has no comma, so the minimum keeps the cut
        // inside the list: "a@1,b@2" loses 4 characters, then 3.
        list.remove_prefix(std::min(piece.size() + 1, list.size()));

        const size_t at = piece.find('@');
        // Without an '@' the whole piece is looked up, which does no harm, as the next check
        // refuses it anyway.
        const auto named =
            std::ranges::find(names, std::string_view(piece).substr(0, at), [](auto& n) { return n.name; });
        if (at == piece.npos || named == std::end(names)) {
            std::printf("[input] no such press: %s\n", piece.c_str());
            continue;
        }
        ScriptedPress press = named->press;
        // `atof` stops at the '+', so "a@5+0.5" starts at 5. Text that isn't a number counts as 0.
        press.start = std::atof(&piece[at + 1]);
        if (const size_t plus = piece.find('+', at); plus != piece.npos) press.duration = std::atof(&piece[plus + 1]);
        presses.push_back(press);
    }
    return presses;
}

// Adds to what the pad already holds. Buttons of overlapping presses combine; on a stick's axis
// the later one in the list wins, while up and left together make a diagonal.
u32 play_scripted_presses(std::span<const ScriptedPress> presses, double seconds, PadState& pad) {
    u32 raw_buttons = 0;
    for (const ScriptedPress& press : presses) {
        // The end is exclusive: a@5+0.5 is held from 5 until just before 5.5, and a duration of 0
        // presses nothing.
        if (seconds < press.start || seconds >= press.start + press.duration) continue;
        pad.buttons |= press.buttons;
        raw_buttons |= press.raw_buttons;
        switch (press.stick) {
        case StickPush::none: break;
        case StickPush::up: pad.stick_y = 1; break;
        case StickPush::down: pad.stick_y = -1; break;
        case StickPush::left: pad.stick_x = -1; break;
        case StickPush::right: pad.stick_x = 1; break;
        case StickPush::right_stick_up: pad.right_y = pad.look_y = 1; break;
        case StickPush::right_stick_down: pad.right_y = pad.look_y = -1; break;
        case StickPush::right_stick_left: pad.right_x = pad.look_x = -1; break;
        case StickPush::right_stick_right: pad.right_x = pad.look_x = 1; break;
        }
    }
    return raw_buttons;
}

/// Says so when the last press is over and the game has had a second to answer it.
static void report_end(std::span<const ScriptedPress> presses, double seconds) {
    // Without the variable this starts as true, so ordinary play prints nothing.
    static bool reported = !std::getenv("KESTRUN_AUTOPRESS");
    if (reported) return;
    for (const ScriptedPress& press : presses)
        if (seconds < press.start + press.duration + 1) return;
    reported = true;
    std::printf("[input] all scripted presses are played\n");
}

ScriptedController apply_scripted_presses(PadState& pad) {
    static const std::vector<ScriptedPress> presses = [] {
        const char* const list = std::getenv("KESTRUN_AUTOPRESS");
        return parse_scripted_presses(list ? list : "");
    }();
    // Asks about the whole list, not the present moment, so the answer stays the same between
    // presses.
    static const bool in_use = std::ranges::any_of(presses, &ScriptedPress::raw_buttons);
    const double seconds = game_seconds();
    report_end(presses, seconds);
    return {in_use, play_scripted_presses(presses, seconds, pad)};
}

} // namespace kestrun
