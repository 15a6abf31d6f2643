/*
 * Fills the table through which the game calls the product. The entries point straight at the
 * product's functions, except that begin_step stands before levels_on_mode_update to deal with
 * missing frames first.
 */
#include "product/game_hooks.hpp"

#include "game/graphics/frame.hpp"
#include "game/hooks.hpp"
#include "product/audio.hpp"
#include "product/display.hpp"
#include "product/input.hpp"
#include "product/levels.hpp"
#include "product/placement.hpp"
#include "product/render_context.hpp"

namespace kestrun {

static void begin_step(bool gameplay) {
    // Reading and clearing the flag in one exchange means that a report set just afterwards is
    // kept for the next step.
    if (frames_are_missing.exchange(false)) game::whole_clears = 0; // or the title stays round the picture
    levels_on_mode_update(gameplay);
}

void install_game_hooks() {
    game::hooks = {
        .levels_on_mode_update = begin_step,
        .levels_apply_pending_checkpoint = levels_apply_pending_checkpoint,
        .levels_on_spawn = levels_on_spawn,
        .levels_mark_checkpoint_reached = levels_mark_checkpoint_reached,
        .apply_right_stick_look = apply_right_stick_look,
        .take_camera_reset_press = take_camera_reset_press,
        .widescreen_adjust = widescreen_adjust,
        .name_of_button = name_of_button,
        .get_audio_status = get_audio_status,
        .hud_begin_draw = hud_begin_draw,
        .hud_set_element = hud_set_element,
        .hud_set_aim_element = hud_set_aim_element,
        .hud_end_draw = hud_end_draw,
        .hud_set_edge = hud_set_edge,
    };
}

} // namespace kestrun
