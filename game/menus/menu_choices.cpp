/// What buttons do on menus.
#include "game/menus/menus.hpp"

#include "game/front_end/front_end.hpp"
#include "game/graphics/frame.hpp"
#include "game/menus/dialog.hpp"
#include "game/menus/menu_screens.hpp"
#include "game/menus/scene_view.hpp"
#include "game/menus/versus_settings.hpp"
#include "game/player/stick.hpp"
#include "game/saves/save_file.hpp"
#include "game/sound/music_tracks.hpp"
#include "game/sound/requests.hpp"
#include "game/stage/progress.hpp"
#include "game/stage/stages.hpp"
#include "game/system/clock.hpp"
#include "game/text/strings.hpp"
#include "game/two_d/fade.hpp"
#include "game/versus/match_settings.hpp"
#include "vesperin/os_routines.hpp"

#include <algorithm>
#include <cstdlib>

namespace game {
namespace {

using enum MenuLabel;
using Id = MenuId;

// The top menu is at menu_depth - 1. At least two menus must be open.
const MenuRecord& menu_below() { return *menu_stack[u32(menu_depth - 2)]; }

/// To the next line that can be chosen, round both ends.
bool move_cursor(const MenuRecord& menu, s32 step) {
    // The current line isn't tried again, so with no other line to choose the result is false and
    // no sound is played. An empty menu skips the loop and with it the division by its count.
    for (s32 i = 1; i < menu.count; ++i) {
        const s32 line = ((menu.cursor + step * i) % menu.count + menu.count) % menu.count;
        if (!menu.item(line).selectable) continue;
        menu.cursor = line;
        return play_cursor_sound();
    }
    return false;
}

/// A level is heard while it is chosen.
void try_level(MenuLabel which, s32 level_now) {
    if (which == music) music_track_set_volume(level_now);
    else sound_set_effect_master_volume(u16(level_now));
}
/// For who leaves the slider without having chosen.
void forget_tried_level() {
    // The options still hold the level from before, as set_level alone writes the chosen one to
    // them. The slider must still be open, or the menu below would be another.
    const MenuLabel which = menu_below().selected().label;
    try_level(which, which == music ? options->music_level : options->effect_level);
}

void leave_side_menu(const MenuRecord& menu) {
    menu.focus = false;
    // No line is under the cursor then, and menu_confirm ignores such a menu.
    menu.cursor = -1;
    // Takes back the line that go_to_side_menu added. The two must stay in step, or the count
    // would drift with every visit.
    if (menu.id == Id::controls_of_player) --menu.count;
    menu_below().focus = true;
}

/// What the line under the cursor does.
struct Choice {
    // The members are filled in this order, each from the one before, so the order of declaration
    // matters. The cursor must be on a line already. Label and value are copies and outlast a
    // change of the record; `menu` and `line` still refer to it.
    Ptr<ObjectSlot> host;
    Ptr<MenuRecord> place;
    const MenuRecord& menu = *place;
    const MenuItem& line = menu.selected();
    const MenuLabel label = line.label;
    const s32 value = line.value;

    void make() const;

private:
    void close() const { menu_close_top(host); }
    void close(s32 result) const {
        menu_result = result;
        close();
    }
    void close(MenuLabel result) const { close(s32(result)); }
    void close_all(s32 result) const {
        menu_result = result;
        menu_close_all();
    }
    void fail(u32 pak, MenuResult result = pak_has_failed) const {
        // Paks are counted from 0 here and from 1 on the screen, so pak 0 is shown as 1.
        shown_pak = u8(pak + 1);
        close_all(result);
    }

    void open(Id id, s32 x, s32 y, s32 parameter) const {
        menu.focus = false;
        // The new record starts where the memory used by this menu ends. The lower menu must
        // therefore have its final size before another is opened on it.
        menu_open(id, host, menu.end.value().as<MenuRecord>(), x, y, parameter);
    }
    void open_below(Id id, s32 parameter, s32 distance = 8) const {
        // For a menu at 60 and a line at 40 in it, the new one is at 108. A negative distance
        // moves it up over the line.
        open(id, -1, menu.y + line.y + distance, parameter);
    }
    void open_beside(Id id, s32 parameter, s32 distance) const {
        open(id, menu.x + line.x + line.widths[0] + distance, menu.y + line.y, parameter);
    }
    // The side menu is already open: menu_cursor_moved put it there when the cursor came to this
    // line. Now just the focus changes hands.
    void go_to_side_menu() const {
        menu.focus = false;
        const MenuRecord& side = *top_menu();
        side.focus = true;
        side.cursor = 1;
        // The controls have one more line while they have the focus. leave_side_menu takes it away
        // again.
        if (side.id == Id::controls_of_player) ++side.count;
    }

    void set_difficulty() const;
    void set_level() const;
    void set_output() const;
    void set_control(MenuLabel control) const;
    void choose_pak_to_load() const;
    void choose_pak_to_save() const;
    void begin_saving() const;
    void load_slot() const;
    void save_slot(s32 slot_number) const;
    void overwrite_options(u32 pak) const;
};

// --- options ---------------------------------------------------------------------------------------------------------

void Choice::set_difficulty() const {
    // One menu of difficulties serves three games. Which of them is meant is read from the line
    // still selected in the menu below.
    const MenuLabel game = menu_below().selected().label;
    // The labels of the difficulties must follow one another from `easy` on, as their distance is
    // what gets stored: `easy` is 0, the next one 1.
    const u8 chosen = u8(s32(label) - s32(easy));
    if (game == new_game) options->difficulty = chosen;
    if (game == gauntlet) options->gauntlet_difficulty = chosen;
    if (game == arsenal) options->arsenal_difficulty = chosen;
    // Finds the line by its label in the open menus, so the new difficulty can be read there after
    // this menu has closed.
    menu_set_item_value(game, chosen);
    close();
}

void Choice::set_level() const {
    const MenuItem& shown = menu_below().selected();
    // The line below keeps the level too, since its value is the parameter with which the slider
    // is opened the next time.
    shown.value = value;
    if (shown.label == music) options->music_level = u8(value);
    if (shown.label == effects) options->effect_level = u8(value);
    close();
}

void Choice::set_output() const {
    const s32 mode = s32(label) - s32(stereo);
    // The mode takes bits 4 and 5, and the mask keeps the others: 0x83 with mode 2 becomes 0xA3.
    options->sound_mode = u8((options->sound_mode & 0xCF) | mode << 4);
    sound_set_output_mode(u16(mode));
    menu_set_item_value(output, mode);
    close();
}

/// The chosen line is the setting's new value.
void Choice::set_control(MenuLabel control) const {
    const s32 player_number = menu.parameter, chosen = menu.cursor;
    const auto all = options->control_options[player_number];
    all = with_control_option(control, all, chosen);
    menu_set_item_value(control, chosen);
    // The box with the functions belongs to the same setting and has to change along with it.
    if (control == buttons) {
        menu_set_item_value(functions, chosen);
        player_button_assignment_set(player_number); // it counts at once
    }
    close();
}

// --- controller paks -------------------------------------------------------------------------------------------------

void Choice::choose_pak_to_load() const {
    const u32 chosen = u32(value);
    pak_probe_channel(chosen);
    if (pak_load_options_block(chosen)) return close(pak_is_fine);
    // The pak answers but its options don't hold together: that is told apart from a pak that
    // can't be used, which goes to fail.
    if (pak_is_usable(chosen) && !pak_verify_options_block(chosen)) return close_all(options_are_damaged);
    fail(chosen);
}

void Choice::choose_pak_to_save() const {
    const u32 chosen = u32(value);
    pak_probe_channel(chosen);
    // Without valid options there is nothing to lose, and no question is asked. Valid ones on a
    // pak other than the current one could be somebody else's, so the player has to agree first.
    if (!pak_verify_options_block(chosen)) options->last_slot = 0; // it was another pak's
    else if (chosen != save_pak) return open(Id::overwrite_question, -1, -1, s32(chosen) + save_slot_count);
    switch (ensure_save_file(chosen)) {
    case SaveFile::is_there:
    case SaveFile::was_made: return close(pak_is_fine);
    case SaveFile::has_no_room: return close_all(no_room_for_options);
    case SaveFile::failed: return fail(chosen);
    }
}

void Choice::begin_saving() const {
    const u32 chosen = save_pak;
    if (label == no) {
        close(no);
        return screen_fade_start(fade_to_colour);
    }
    // Without a pak nothing happens and the question stays open.
    if (chosen == no_pak) return;
    // A save file is made just when the slots couldn't be read. After that they are read once
    // more, and a second failure is final.
    if (pak_probe_channel(chosen) && pak_read_slots(chosen)) return close(slots_follow);
    switch (ensure_save_file(chosen)) {
    case SaveFile::is_there:
    case SaveFile::was_made: return pak_read_slots(chosen) ? close(slots_follow) : fail(chosen);
    case SaveFile::has_no_room: return close_all(no_room_for_options);
    case SaveFile::failed: return fail(chosen);
    }
}

/// The pak that the slots were read from, not another one in its place.
static bool same_pak_is_there() { return pak_probe_channel(save_pak) && pak_statuses[save_pak] == pak_is_known; }

void Choice::load_slot() const {
    if (same_pak_is_there()) {
        const SaveSlot& game = save_slots[value];
        // An empty slot can't be loaded. The menu stays as it is.
        if (game.frames == 0) return;
        // Looked up before the progress is restored, so it is the stage in the slot that decides.
        const bool was_won = game.stage == stage_count;
        slot_restore_progress(value);
        options->last_slot = u8(value);
        if (was_won) {
            restarting = false;
            return close(won_game_was_loaded);
        }
        menu_result = slot_was_loaded;
        screen_fade_start(fade_to_colour);
        return close();
    }
    // Another pak may be in its place. Its slots are read, and the player chooses again from the
    // new list instead of getting a game that wasn't shown.
    if (pak_read_slots(save_pak)) return close(look_again);
    if (pak_is_usable(save_pak) && !pak_verify_options_block(save_pak)) return close_all(slots_are_damaged);
    fail(save_pak, slots_have_failed);
}

void Choice::save_slot(s32 slot_number) const {
    // There are two ways here: from the list of slots, and from the question over that list. The
    // second has its answer already and must close both menus, hence close_all.
    const bool is_sure = menu.id == Id::overwrite_question;
    const auto done = [&](MenuResult result) { is_sure ? close_all(result) : close(result); };
    options->last_slot = u8(slot_number);
    if (same_pak_is_there()) {
        // A used slot is asked about first. The question's `yes` leads back here with the same
        // slot number, and is_sure then skips this line.
        if (!is_sure && save_slots[slot_number].frames != 0) return open(Id::overwrite_question, -1, -1, slot_number);
        if (!pak_write_slot(save_pak, slot_number)) return fail(save_pak);
        screen_fade_start(fade_to_colour);
        return done(slot_was_saved);
    }
    if (pak_read_slots(save_pak)) return done(look_again);
    // The slots can't be read, so a file is made if need be. Nothing is written to a slot yet: the
    // player is sent to look again.
    switch (ensure_save_file(save_pak)) {
    case SaveFile::is_there:
    case SaveFile::was_made: return close_all(look_again);
    case SaveFile::has_no_room: return close_all(no_room_for_slots);
    case SaveFile::failed: return fail(save_pak, slots_have_failed);
    }
}

/// The pak keeps its own last slot: its games are others.
void Choice::overwrite_options(u32 pak_number) const {
    const Local<Options> mine;
    const Ptr<Options> kept = mine;
    // Loading the pak's options below replaces those in memory, so the player's own are put aside
    // first.
    copy(kept, options);
    pak_probe_channel(pak_number);
    // If they can't be loaded, the player's options are saved as they are, with their own last
    // slot.
    if (pak_load_options_block(pak_number)) {
        const u8 its_slot = options->last_slot;
        copy(options, kept);
        options->last_slot = its_slot;
        // The sound has to follow the player's options again after the pak's were in their place.
        options_apply_to_sound();
    }
    if (!pak_save_options(pak_number)) return fail(pak_number);
    close_all(s32(yes));
}

// --- all menus -------------------------------------------------------------------------------------------------------

void Choice::make() const {
    switch (menu.id) {
    case Id::go_on_question:
        if (label == yes) front_end_return_to_checkpoint();
        // Both answers close the menu this way, as does going back in menu_back.
        return menu_close_and_dispatch(host, 5);
    case Id::load_or_save:
        if (label == load_game) slot_restore_progress(menu.parameter);
        options->last_slot = u8(menu.parameter);
        return close_all(s32(label));

    // The value of the line goes along as the parameter of the new menu.
    case Id::difficulties: return label == back ? close(back) : open_below(Id::difficulty_value, value);
    case Id::difficulty_value: return set_difficulty();
    case Id::sound:
        if (label == back) return close(back);
        if (label == output) return open_below(Id::output, value);
        // A song to judge the level by is started just when the menu was opened with a parameter
        // other than 0. The processor's running counter picks it, without its two lowest bits.
        if (label == music && menu.parameter != 0)
            music_track_request(songs_to_judge_by[u32(osGetCount_trelix()) / 4 % songs_to_judge_by.count]);
        return open_beside(Id::level, value, 2);
    case Id::level: return set_level();
    case Id::output: return set_output();

    // On the line `back` no side menu is open, since menu_cursor_moved has closed it. So close()
    // takes away this menu itself and not the one beside it.
    case Id::players: return label == back ? close(back) : go_to_side_menu();
    case Id::controls_of_player:
    case Id::own_controls: {
        const s32 player_number = menu.parameter;
        menu.focus = false;
        switch (label) {
        case aiming: return open_below(Id::aiming, player_number);
        case grip: return open_below(Id::grip, player_number);
        case looking: return open_below(Id::looking, player_number);
        case camera: return open_below(Id::camera, player_number);
        // The negative distance puts this menu higher than the line it belongs to.
        case buttons: return open_below(Id::buttons, player_number, -42);
        // A player's own controls are a menu like others and close. Beside the list of players
        // they stay in view and just lose the focus.
        default: return menu.id == Id::own_controls ? close(back) : leave_side_menu(menu);
        }
    }
    case Id::aiming: return set_control(aiming);
    case Id::grip: return set_control(grip);
    case Id::looking: return set_control(looking);
    case Id::camera: return set_control(camera);
    case Id::buttons: return set_control(buttons);

    case Id::paks:
        if (label == back) return close(back);
        // The paks may have been changed since the last look, so they are probed before they are
        // scanned.
        pak_probe_all();
        if (label == load_options) return open_below(Id::pak_to_load, s32(pak_scan_saved_games()));
        // For saving, paks with room for a new file are offered as well. Both are sets of bits: 1
        // and 4 together give 5.
        return open_below(Id::pak_to_save, s32(pak_scan_saved_games() | paks_with_room()));
    case Id::pak_to_load: return choose_pak_to_load();
    case Id::pak_to_save: return choose_pak_to_save();
    case Id::save_question: return begin_saving();
    case Id::slots_to_load: return load_slot();
    case Id::slots_to_save: return save_slot(value);
    case Id::overwrite_question:
        if (label == no) return close(no);
        // The number tells what the question was about: a slot to save over, or a pak whose
        // options are replaced.
        if (menu.parameter < save_slot_count) return save_slot(menu.parameter);
        return overwrite_options(u32(menu.parameter - save_slot_count));

    case Id::system: return label == quit ? open_below(Id::quit_question, 0) : close(label);
    case Id::quit_question: return label == yes ? close_all(stage_is_quit) : close(no);
    case Id::parts: return label == back ? close(back) : go_to_side_menu();
    case Id::stages:
        new_game_reset();
        // Comes after the reset, so that the chosen stage is the one that remains.
        set_current_stage(u8(value));
        return close_all(s32(label));

    case Id::match:
        menu.focus = false;
        if (label == time_limit) return open_beside(Id::minutes, 0, 12);
        if (label == score_limit) return open_beside(Id::thousands, 0, 12);
        menu_result = s32(label);
        if (label != fighters) return close();
        // The choice of fighters doesn't close the menu here: it is marked to fade out while the
        // screen fades.
        menu_fade = MenuFade::out;
        return screen_fade_start(fade_to_colour);
    case Id::maps_for_two: match_settings->map_for_two = u8(value); return close(label);
    case Id::maps_for_more: match_settings->map_for_more = u8(value); return close(label);
    case Id::minutes: versus_time_limit_set(u8(value)); return close(label);
    case Id::thousands: versus_score_limit_set(u8(value)); return close(label);

    default: return close(label);
    }
}

} // namespace

void menu_confirm(Ptr<ObjectSlot> host, Ptr<MenuRecord> menu) {
    // A side menu without the focus has the cursor at -1. Choice reads the selected line at once,
    // so this has to be checked before one is made.
    if (menu->cursor < 0 || menu->cursor >= menu->count) return;
    if (menu->selected().label == empty) return menu_back(host, menu);
    play_choice_sound();
    Choice{host, menu}.make();
}

void menu_back(Ptr<ObjectSlot> host, Ptr<MenuRecord> menu) {
    play_back_sound();
    switch (menu->id) {
    case Id::go_on_question: return menu_close_and_dispatch(host, 5);
    case Id::controls_of_player:
    // The side menu stays open beside its list and just gives the focus back.
    case Id::stages: return leave_side_menu(*menu);
    case Id::players:
    // The side menu may be on top of these, and closing the top one alone would leave the list
    // behind.
    case Id::parts: menu_result = nothing_was_chosen; return menu_close_all();
    case Id::buttons: // what was only shown so far
        // Moving the cursor has shown other assignments in the box. The stored one is shown again
        // before the menu closes.
        menu_set_item_value(functions, control_option(buttons, options->control_options[menu->parameter]));
        return menu_close_top(host);
    default: menu_result = nothing_was_chosen; return menu_close_top(host);
    }
}

void menu_start_pressed(Ptr<ObjectSlot> host, Ptr<MenuRecord> menu) {
    if (screen_depth != 0 && screen_stack[0] == MenuScreen::system) {
        // The tried level is given up while the slider and the menu below it are still on the
        // stack, as both are needed to find out which level it was.
        if (menu->id == Id::level) forget_tried_level();
        menu_result = menus_are_left;
        screen_fade_start(fade_to_colour);
        return menu_close_all();
    }
    if (menu->id == Id::match_pause) return menu_back(host, menu);
    // The first press goes to the last line, the second confirms it.
    if (menu->id == Id::match && menu->cursor < menu->count - 1) {
        play_choice_sound();
        menu->cursor = menu->count - 1;
        return;
    }
    menu_confirm(host, menu);
}

bool menu_cursor_up(Ptr<MenuRecord> menu) { return move_cursor(*menu, -1); }
bool menu_cursor_down(Ptr<MenuRecord> menu) { return move_cursor(*menu, 1); }

void menu_cursor_moved(Ptr<ObjectSlot> host, Ptr<MenuRecord> menu) {
    const s32 cursor = menu->cursor;
    const auto show_beside = [&](Id id, s32 gap) {
        drawing_pause();
        // If another menu is on top, it is the one shown for the line before. It must go first,
        // since the new one is put into the same memory, from this menu's end on.
        if (top_menu() != menu) menu_close_top(host);
        if (menu->selected().label != back)
            menu_open(id, host, menu->end.value().as<MenuRecord>(), menu->x + menu->width + gap, menu->y - 20, cursor);
        drawing_resume();
    };
    const auto show_help = [&](s32 page) {
        // There is room for one dialog, so the page shown so far is removed before the next is
        // spawned.
        dialog_close();
        spawn_dialog(0, 124, 39, u8(page), close_lines, 0);
    };
    switch (menu->id) {
    case Id::players: return show_beside(Id::controls_of_player, 20);
    case Id::parts: return show_beside(Id::stages, 10);
    // A preview: the options don't change until the line is confirmed.
    case Id::buttons: return menu_set_item_value(functions, cursor);
    case Id::rules_for_two: return show_help(menu_help_page(cursor + 1));
    case Id::rules_for_more: return show_help(menu_help_page_for_more(cursor + 1));
    case Id::maps_for_two: return menu_preview_select(maps_for_two[u32(cursor)]);
    case Id::maps_for_more: return menu_preview_select(maps_for_more[u32(cursor)]);
    default: return;
    }
}

bool menu_handle_input(Ptr<ObjectSlot> host, Ptr<MenuRecord> menu) {
    u16 pressed = 0;
    s32 push = 0; // of all sticks together
    for (s32 pad = 0; pad < 4; ++pad) {
        if (!(menu->pads & 1 << pad)) continue;
        // The buttons of all the menu's pads are put together. Two players pressing different ones
        // at once give a mixture that no case below matches.
        pressed |= menu_pad_input(pad, pad_up | pad_down);
        const PadInput& input = pad_input[u32(pad)];
        // The axis that is pushed further counts, or the horizontal one when both are equal.
        push += std::abs(input.stick_x) < std::abs(input.stick_y) ? input.stick_y : input.stick_x;
        if (input.held.has(pad_l) && input.held.has(pad_r)) menu_player_controls_reset(menu);
    }

    if (menu->id == Id::any_button) {
        if (pressed == pad_a || pressed == pad_b || pressed == pad_start) {
            menu_result = nothing_was_chosen;
            menu_close_top(host);
        }
        // The menu takes no other input, so nothing below may see the buttons.
        return true;
    }
    const bool is_slider = menu->id == Id::level;
    constexpr s32 rest = 48; // as far as a stick may lean without changing anything
    if (is_slider && std::abs(push) > rest) {
        const auto& value = menu->selected().value;
        // The further the push, the faster the change: 80 adds (80 - 48) / 8 = 4 in a frame, -56
        // takes away 1. From 49 to 55 the division still gives 0. The value stays from 1 to 127.
        value = std::clamp(value + (push < 0 ? push + rest : push - rest) / 8, 1, 127);
        try_level(menu_below().selected().label, value);
    }

    switch (pressed) { // more than one button at a time does nothing
    case pad_start: menu_start_pressed(host, menu); break;
    case pad_up:
        if (menu_cursor_up(menu)) menu_cursor_moved(host, menu);
        break;
    case pad_down:
        if (menu_cursor_down(menu)) menu_cursor_moved(host, menu);
        break;
    case pad_b:
        // Has to come before menu_back, which closes the slider and with it the way to the menu
        // below.
        if (is_slider) forget_tried_level();
        if (menu->may_go_back) menu_back(host, menu);
        break;
    case pad_a: menu_confirm(host, menu); break;
    }
    return true;
}

// --- values that several menus show ----------------------------------------------------------------------------------

void menu_set_item_value(MenuLabel label, s32 value) {
    // All open menus are searched, not just the top one, because the line that shows a setting is
    // often in a menu further down.
    for (s32 level_of_menu = 0; level_of_menu < menu_depth; ++level_of_menu) {
        const MenuRecord& menu = *menu_stack[u32(level_of_menu)];
        for (s32 i = 0; i < menu.count; ++i) {
            const MenuItem& line = menu.item(i);
            if (line.label != label) continue;
            line.value = value;
            // This line is a drawn box, not a name with a value beside it, so it is filled anew
            // instead of getting another string.
            if (label == functions) {
                menu_info_box_fill(pointer_to(line), value);
            } else {
                line.strings[1] = menu_item_string(label, 1, value);
                menu_item_text_setup(pointer_to(line), 1);
            }
        }
    }
}

void menu_info_box_init(Ptr<MenuRecord> menu, Ptr<MenuItem> item) {
    const Ptr<TextRecord> text = pointer_to(item->texts[0]);
    const s32 width = item->widths[0], height = item->height;
    text_record_init_from_template(text, menu->end, menu->x + item->x, menu->y + item->y, width, height,
                                   TextRecord::small);
    text_record_init_defaults(text, TextRecord::small);
    // The box's image lies at the end of the menu, and the end moves past it: 80 by 40 takes 3200.
    // What is opened later starts behind it.
    menu->end += width * height;
    menu_info_box_fill(item, item->value);
}

void menu_info_box_fill(Ptr<MenuItem> item, s32 preset) {
    constexpr s32 middle_x = 69, middle_y = 46, letter_width = 8, on_the_left = 1;
    const Ptr<TextRecord> text = pointer_to(item->texts[0]);
    drawing_pause();
    // Names are drawn into an image that stays, so the old ones have to be wiped out first.
    sprite_clear_image(text->sprite);
    for (s32 button = 0; button < 3; ++button) {
        // The table has three entries for each preset: preset 2 uses entries 6, 7 and 8.
        const Ptr<char> function = button_functions[functions_of_presets[u32(3 * preset + button)]];
        s32 x = middle_x + places_of_functions[u32(2 * button)];
        // On this side the name has to end at its place, so it starts further left by its whole
        // width: 40 for five letters.
        if (button == on_the_left) x -= letter_width * s32(string_length(function));
        text_record_put_string(text, 0, x, middle_y + places_of_functions[u32(2 * button + 1)], function);
    }
    drawing_resume();
}

static constexpr u8 default_controls = 23;
bool player_controls_are_default(s32 player_number) {
    // All the settings of a player are packed into one number, so a single comparison covers them.
    return options->control_options[player_number] == default_controls;
}

void menu_player_controls_reset(Ptr<MenuRecord> menu) {
    if (menu->id != Id::controls_of_player && menu->id != Id::own_controls) return;
    const s32 player_number = menu->parameter;
    // While L and R are held this is called in every frame. Settings that are already the default
    // are left alone, and no sound is played.
    if (player_controls_are_default(player_number)) return;
    control_options_default(player_number);
    player_button_assignment_set(player_number);
    drawing_pause();
    // The lines on the screen keep values of their own and wouldn't follow the options by
    // themselves.
    for (const MenuLabel control : {aiming, grip, looking, camera, buttons, functions})
        menu_set_item_value(control, control_option(control, options->control_options[player_number]));
    drawing_resume();
    play_choice_sound();
}

void menu_preview_select(u8 map) {
    constexpr s32 by_chance = 9;
    // Unsigned on purpose: a map before the first one for matches wraps round to a huge number and
    // fails the test below, just as one beyond the last does.
    const u32 place_of_map = map - first_match_map;
    // Scene 9 stands for maps without a scene of their own. For the others the table's entry is
    // added: 4 gives scene 13.
    scene_view_select(place_of_map < scenes_of_match_maps.count ? by_chance + scenes_of_match_maps[place_of_map]
                                                                : by_chance);
}

extern const std::span<const RoutineEntry> menu_choice_routines{
    routines<menu_handle_input, menu_cursor_up, menu_cursor_down, menu_cursor_moved, menu_start_pressed, menu_back,
             menu_confirm, menu_set_item_value, menu_info_box_init, menu_info_box_fill, menu_player_controls_reset,
             player_controls_are_default, menu_preview_select>};

} // namespace game
