/*
 * Follows all codes side by side, each with its own progress and step, and turns completed ones
 * into unlocks. follow_codes has to see the last button held before finish_codes runs, or that
 * button does not count. finish_codes only sets bits in new_unlocks; unlock_what_codes_promise
 * spends them.
 */
#include "game/front_end/title_codes.hpp"

#include "game/events/game_flags.hpp"
#include "game/saves/save_file.hpp"

namespace game {

/// A step counts when its button was pressed alone, and with the release. Any other button begins the code anew.
static void follow_code(u32 code, u16 held) {
    // These are handles to guest memory, so assigning to them changes the arrays.
    const auto progress = code_progress[code];
    const auto step = code_steps[code];
    const u16 wanted = title_codes[code][s32(progress)];
    if (wanted & held) {
        // Once pressed alone, a step stays good even if other buttons join in. One that began with
        // others becomes good when they are let go first.
        if (wanted == held) step = CodeStep::pressed_alone;
        else if (step == CodeStep::open) step = CodeStep::pressed_with_others;
    } else if (step != CodeStep::open) {
        progress = step == CodeStep::pressed_alone ? progress + 1 : 0;
        step = CodeStep::open;
    } else if (held) {
        progress = 0;
    }
}
static void finish_code(u32 code) {
    const auto progress = code_progress[code];
    // The closing button is still down, so it counts here without its release.
    if (code_steps[code] == CodeStep::pressed_alone) ++progress;
    code_steps[code] = CodeStep::open;
    // Code 0 sets bit 1, code 5 sets bit 32, as they are tested below.
    if (title_codes[code][s32(progress)] == 0) new_unlocks |= 1 << code;
    progress = 0;
}

void follow_codes(u16 held) {
    for (u32 code = 0; code < title_code_count; ++code) follow_code(code, held);
}
void finish_codes() {
    for (u32 code = 0; code < title_code_count; ++code) finish_code(code);
}
void forget_codes() {
    for (u32 code = 0; code < title_code_count; ++code) code_progress[code] = 0;
}

bool unlock_what_codes_promise() {
    bool anything_new = false;
    const auto give = [&](bool has_it, auto give_it) {
        if (has_it) return;
        give_it();
        anything_new = true;
    };
    const auto give_flag = [&](u8 flag) { give(game_flag_test(flag), [=] { game_flag_set(flag, true); }); };

    // Needs a pak as well. The bit is cleared below in either case.
    if (new_unlocks.has(1) && save_pak != no_pak) give(first_code_entered != 0, [] { first_code_entered = 1; });
    if (new_unlocks.has(2))
        for (u8 flag = first_bonus_flag; flag <= last_bonus_flag; ++flag) give_flag(flag);
    if (new_unlocks.has(4)) give_flag(gauntlet_unlocked);
    if (new_unlocks.has(8)) give_flag(arsenal_unlocked);
    if (new_unlocks.has(16)) give_flag(one_hit_unlocked);
    if (new_unlocks.has(32)) give(last_code_entered != 0, [] { last_code_entered = 1; });
    new_unlocks = 0;
    return anything_new;
}

} // namespace game
