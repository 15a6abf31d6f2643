/*
 * Draws the pages and acts on the press in the same pass: the call that paints a row also returns
 * whether it was chosen or changed. A page doesn't open or close anything itself but leaves its
 * wish in MenuTurn: next for a page, close for the menu, then for work that waits until the
 * picture is built. first_page() leads to the others, and stages_page() hands its choice to
 * checkpoints_page() through chosen_stage. Rows belong between begin() and end(), and their order
 * is what the focus counts.
 */
#include "product/ui/menu_pages.hpp"

#include "game/front_end/front_end.hpp"
#include "game/player/stick.hpp"
#include "product/checkpoint_snapshots.hpp"
#include "product/input.hpp"
#include "product/levels.hpp"
#include "product/program.hpp"
#include "product/ui/mod_pages.hpp"

#include <algorithm>
#include <string>

namespace kestrun {

// Works on a fresh copy of the settings for each picture and hands it back only if a row has
// changed it.
static void display_page(MenuScreen& screen, MenuTurn& turn) {
    screen.begin("Display", turn.press, turn.place);
    Settings settings = get_settings();
    bool changed = false;
    // With |= each row is still called after one has changed; a short-circuiting || would leave
    // the rest unpainted.
    for (const Setting& setting : display_table()) changed |= screen.setting(setting, settings);
    // Captured by value, because settings is gone when this runs.
    if (changed) turn.then = [now = settings.display] { set_display_settings(now); };
    screen.end();
}

/// The game's own options may have A, B and the lower C button change places, and the two that look aside.
static std::pair<std::string, u16> assigned(const char* task, u16 button) {
    // The last case takes whatever is left, so button has to be one of these five.
    const char* const name = button == pad::a        ? " (A)"
                             : button == pad::b      ? " (B)"
                             : button == pad::c_down ? " (C down)"
                             : button == pad::c_left ? " (C left)"
                                                     : " (C right)";
    return {std::string(task) + name, button};
}

static void keyboard_page(MenuScreen& screen, MenuTurn& turn) {
    // Asked for with each picture, so the labels follow the game's options. Rows with a fixed
    // button carry its name in the text.
    const game::ButtonSet buttons = game::button_set(game::first_players_controls());
    const std::pair<std::string, u16> rows[]{assigned("Use things, fire", buttons.action),
                                             assigned("Reload", buttons.reload),
                                             {"Aim (R)", pad::r},
                                             {"Crouch (Z)", pad::z},
                                             {"Next weapon (C up)", pad::c_up},
                                             assigned("Follow an enemy", buttons.third),
                                             assigned("Look left", look_button(false)),
                                             assigned("Look right", look_button(true)),
                                             {"Throw a charge (pad down)", pad::d_down},
                                             {"L", pad::l},
                                             {"Pause (Start)", pad::start}};
    constexpr const char* help = "Keys can't be changed. In brackets is the console's button.";
    screen.begin("Keyboard", turn.press, turn.place);
    // What action() returns is ignored here, as these rows only inform.
    screen.action("Walk, turn the aim (stick)", stick_key_names().c_str(), help);
    for (const auto& [label, button] : rows) screen.action(label.c_str(), key_name(button).c_str(), help);
    screen.end();
}

static void controls_page(MenuScreen& screen, MenuTurn& turn) {
    screen.begin("Controls", turn.press, turn.place);
    if (screen.action("Keyboard", "", "Which keys do what.")) turn.next = keyboard_page;
    Settings settings = get_settings();
    ControlsSettings& controls = settings.controls;
    const std::span<const Setting> rows = controls_table();
    // The first row works on settings itself, before the preset is read below, so a preset changed
    // here already counts for the other rows of this picture.
    bool changed = screen.setting(rows.front(), settings);

    const bool custom = controls.preset == ControlsPreset::Custom;
    // The rows show the layout in force from a copy. With a preset chosen, the player's own layout
    // in controls.custom thus stays as it was, and the rows can't be changed.
    Settings in_force = settings;
    in_force.controls.custom = resolve_controls_layout(controls);
    for (const Setting& setting : rows.subspan(1)) changed |= screen.setting(setting, in_force, custom);
    if (custom) {
        // Only now do changes made in the copy's rows reach the settings that are saved below.
        controls.custom = in_force.controls.custom;
        for (const auto& [label, preset] :
             {std::pair("Start from PS2", ControlsPreset::PS2), std::pair("Start from N64", ControlsPreset::N64)}) {
            if (!screen.action(label, "", "Gives all of your buttons what they do in that layout.")) continue;
            // Replaces the whole custom layout. The rows above are painted already and show it
            // with a later picture.
            controls.custom = make_preset_controls(preset);
            changed = true;
        }
    }
    if (changed) turn.then = [now = controls] { set_controls_settings(now); };
    screen.end();
}

// An index into stage_checkpoint_list(), not a stage's number. stages_page() sets it before it
// asks for checkpoints_page().
static size_t chosen_stage = 0; // of the list

static void checkpoints_page(MenuScreen& screen, MenuTurn& turn) {
    const Stage& stage = stage_checkpoint_list()[chosen_stage];
    screen.begin(stage.name.c_str(), turn.press, turn.place);
    // -2 is nothing chosen, -1 the stage's start, and from 0 on an index into its checkpoints.
    s32 chosen = -2;
    if (screen.action("From the start", "", "Starts the stage anew.")) chosen = -1;
    for (s32 i = 0; i < s32(stage.checkpoints.size()); ++i) {
        const bool recorded = is_checkpoint_recorded(stage.number, stage.checkpoints[size_t(i)]);
        const std::string label = "Checkpoint " + std::to_string(i + 1);
        if (screen.action(label.c_str(), recorded ? "As you left it" : "",
                          recorded ? "Goes on with what you had when you were there."
                                   : "Goes on there with what the stage gives you at its start."))
            chosen = i;
    }
    if (chosen >= -1) {
        // Both are indices: the row "Checkpoint 3" sends 2.
        request_stage_select(s32(chosen_stage), chosen);
        turn.close = true;
    }
    screen.end();
}

static void stages_page(MenuScreen& screen, MenuTurn& turn) {
    screen.begin("Stages", turn.press, turn.place);
    const std::vector<Stage>& stages = stage_checkpoint_list();
    for (size_t i = 0; i < stages.size(); ++i) {
        // Of stages that begin on the same map only the first is listed: first maps 4, 7, 7, 9
        // give three rows. The index i still counts the skipped one, as chosen_stage needs it to.
        const auto begins_there = [&](const Stage& stage) { return stage.first_map == stages[i].first_map; };
        if (std::any_of(stages.begin(), stages.begin() + i, begins_there)) continue; // a cartridge may have fewer
        if (!screen.action(stages[i].name.c_str(), std::to_string(stages[i].number).c_str(),
                           "Starts this stage, or goes on at one of its checkpoints."))
            continue;
        chosen_stage = i;
        turn.next = checkpoints_page;
    }
    screen.end();
}

// The root of the menu. Its rows set wishes in turn, and the page is painted to its end whichever
// was chosen.
void first_page(MenuScreen& screen, MenuTurn& turn) {
    screen.begin("Kestrun", turn.press, turn.place);
    if (screen.action("Continue", "", "Back to the game.")) turn.close = true;
    if (screen.action("Display", "", "The window and the picture.")) turn.next = display_page;
    if (screen.action("Controls", "", "The keys, and what the buttons of a game controller do."))
        turn.next = controls_page;
    if (screen.action("Stages", "", "Goes to any stage and checkpoint.")) turn.next = stages_page;
    if (screen.action("Mods", "", "Mods change the game. Put them into the folder mods beside the program."))
        turn.next = mods_page;
    if (screen.risky_action("Quit", "Ends the game. What it hasn't saved is lost."))
        turn.then = [] { restart_program(false); };
    screen.end();
}

} // namespace kestrun
