/*
 * Builds the game's menus from a table of forms, lays them out, fades them in and out, and closes
 * them again. menu_open puts a record on the stack, and build fills it in a fixed order: lines and
 * values, then positions and text images, then the cursor and whatever accompanies the menu.
 * Meanwhile the object that shows the menus runs menu_host_update and menu_stack_draw; its own
 * routines wait in host_update and host_draw until menu_close_top removes the last menu. That last
 * menu does not go at once: the first call starts a fade, and a second call at its end does the
 * closing. Items and text images lie behind their record, in room that the caller provides.
 */
#include "game/menus/menus.hpp"

#include "game/events/game_flags.hpp"
#include "game/game_state.hpp"
#include "game/graphics/graphics_tasks.hpp"
#include "game/menus/dialog.hpp"
#include "game/menus/menu_drawing.hpp"
#include "game/menus/menu_screens.hpp"
#include "game/menus/scene_view.hpp"
#include "game/saves/save_file.hpp"
#include "game/sound/music_tracks.hpp"
#include "game/stage/progress.hpp"
#include "game/stage/stages.hpp"
#include "game/system/rumble.hpp"
#include "game/two_d/fade.hpp"
#include "game/upward_calls.hpp"
#include "game/versus/match_settings.hpp"

#include <algorithm>
#include <array>
#include <bit>
#include <vector>

namespace game {
namespace {

using Label = MenuLabel;
using enum MenuRecord::LineStyle;

// A label that stands in a form once or several times in a row. {slot, 10} becomes ten lines with
// the same label, which value_of tells apart by their line numbers.
struct Line {
    Label label;
    u8 times;
    // Converts implicitly, so that a form can list bare labels next to pairs with a count.
    constexpr Line(Label line, u8 repeated = 1) : label(line), times(repeated) {}
};

// One bit for each pad that may steer the menu: 15 is 1 + 2 + 4 + 8.
enum Pads : u8 { first_pad = 1, all_pads = 15 };

// The fixed part of a menu. A second column width of zero, as in {9}, means that the menu has one
// column.
struct Form {
    MenuId id;
    std::array<u8, 2> columns; // their widths, in letters
    u8 titles;                 // lines without a choice, above the others
    MenuRecord::LineStyle style;
    Pads pads;
    std::vector<Line> lines;
};

using enum MenuLabel;
const Form forms[]{
    {MenuId::go_on_question, {9}, 1, joined, first_pad, {go_on_question, yes, no}},
    {MenuId::ok, {4}, 0, joined, first_pad, {ok}},
    {MenuId::yes_no, {4}, 0, apart, first_pad, {yes, no}},
    {MenuId::load_or_save, {9}, 0, joined, first_pad, {load_game, save_game, empty}},
    {MenuId::difficulty, {6}, 0, joined, first_pad, {easy, normal, hard}},
    {MenuId::match_pause, {8}, 0, joined, first_pad, {go_on, again, settings, to_title, help}},
    {MenuId::match_end, {8}, 0, joined, all_pads, {again, settings, to_title}},

    {MenuId::options, {14}, 0, apart, first_pad, {difficulty, sound, controls, records, paks, back}},
    {MenuId::difficulties, {10, 6}, 0, apart, first_pad, {new_game, gauntlet, arsenal, back}},
    {MenuId::sound, {10, 16}, 0, apart, first_pad, {music, effects, output, back}},
    {MenuId::difficulty_value, {6}, 0, joined, first_pad, {easy, normal, hard}},
    {MenuId::level, {16}, 0, joined, first_pad, {level}},
    {MenuId::output, {10}, 0, joined, first_pad, {stereo, mono, fine}},
    {MenuId::players, {4}, 0, apart, all_pads, {player_1, player_2, player_3, player_4, back}},
    {MenuId::controls_of_player,
     {11, 8},
     1,
     apart,
     all_pads,
     {player, aiming, grip, looking, camera, buttons, functions, back}},
    {MenuId::aiming, {7}, 0, joined, all_pads, {type_a, type_b}},
    {MenuId::grip, {7}, 0, joined, all_pads, {left, centre, right}},
    {MenuId::looking, {7}, 0, joined, all_pads, {type_a, type_b}},
    {MenuId::camera, {7}, 0, joined, all_pads, {automatic, fixed}},
    {MenuId::buttons, {6}, 0, joined, all_pads, {set_1, set_2, set_3, set_4}},
    {MenuId::paks, {8}, 0, apart, first_pad, {load_options, save_options, back}},

    {MenuId::match, {10}, 0, apart, all_pads, {rules, place, time_limit, fighters, controls, to_title, begin_match}},
    {MenuId::rules_for_two, {11}, 0, joined, all_pads, {survive, token, colours, lights, teams}},
    {MenuId::rules_for_more, {18}, 0, joined, all_pads, {free_for_all, two_teams, free_by_score, teams_by_score}},
    {MenuId::maps_for_two, {9}, 0, apart, all_pads, {{map_for_two, 9}}},
    {MenuId::maps_for_more, {9}, 0, apart, all_pads, {{map_for_more, 7}}},
    {MenuId::minutes, {8}, 0, joined, all_pads, {{minutes, 4}, no_limit}},
    {MenuId::thousands, {9}, 0, joined, all_pads, {{thousands, 4}, no_limit}},

    {MenuId::slots_to_load, {30}, 1, apart, first_pad, {pak_title, {slot, 10}}},
    {MenuId::save_question, {7}, 1, joined, first_pad, {save_question, yes, no}},
    {MenuId::pak_to_load, {16}, 0, apart, first_pad, {{pak, 4}}},
    {MenuId::pak_to_save, {16}, 0, apart, first_pad, {{pak, 4}}},
    {MenuId::system, {10}, 0, apart, first_pad, {controls, sound, quit, back}},
    {MenuId::own_controls,
     {11, 8},
     1,
     apart,
     first_pad,
     {player, aiming, grip, looking, camera, buttons, functions, back}},
    {MenuId::quit_question, {4}, 0, joined, first_pad, {yes, no}},
    {MenuId::any_button, {}, 0, invisible, first_pad, {}},
    {MenuId::slots_to_save, {30}, 1, apart, first_pad, {pak_title, {slot, 10}}},

    {MenuId::results_of_two, {11, 3}, 0, panel, first_pad, {players, survive, token, colours, lights, teams, total}},
    {MenuId::results_of_more, {5, 3}, 0, panel, first_pad, {players, first, second, third, fourth, points}},
    {MenuId::parts, {6}, 0, apart, first_pad, {part_1, part_2, part_3, part_4, back}},
    {MenuId::stages, {23}, 1, apart, first_pad, {part_title, stage}},
    {MenuId::records, {6}, 0, apart, first_pad, {easy, normal, hard}},
    {MenuId::overwrite_question, {10}, 1, joined, first_pad, {overwrite_question, yes, no}},
};

constexpr s32 most_stages_of_part = 10; // which the screen has room for

// Turns a form into the actual list of labels: repeats are written out, then the few menus that
// depend on progress, settings, host or parameter are adjusted. Values are worked out later from
// positions in this final list.
std::vector<Label> lines_of(const Form& form, const ObjectSlot& host, s32 parameter) {
    std::vector<Label> lines;
    for (const Line& line : form.lines) lines.insert(lines.end(), line.times, line.label);
    switch (form.id) {
    case MenuId::difficulties:
        if (!gauntlet_is_unlocked()) std::erase(lines, gauntlet);
        if (!arsenal_is_unlocked()) std::erase(lines, arsenal);
        break;
    case MenuId::match:
        if (match_is_by_score()) std::ranges::replace(lines, time_limit, score_limit);
        break;
    case MenuId::pak_to_load:
    case MenuId::pak_to_save:
        // The empty line at the end does more than leave a gap: build sees it and joins the lines,
        // and finish_menu then lets the player go back. Under a dialog neither happens.
        if (host.role != dialog_role) lines.push_back(empty);
        break;
    case MenuId::results_of_more: lines.erase(lines.begin() + 1 + player_count, lines.end() - 1); break;
    case MenuId::stages: {
        // Entry n of stage_parts is the first stage of part n, and the next entry is where that
        // part ends, so their difference is the number of stages.
        const s32 stages = stage_parts[u32(parameter + 1)] - stage_parts[u32(parameter)];
        // The form already has the title and one stage. Seven stages give eight lines, and a part
        // without stages is cut down to its title.
        lines.resize(size_t(1 + std::clamp(stages, 0, most_stages_of_part)), stage);
        break;
    }
    default: break;
    }
    return lines;
}

/// What a line has in its second column, or says in its first one.
s32 value_of(MenuId menu, Label label, s32 line, s32 parameter) {
    constexpr std::array<u8, 5> minutes_to_choose{1, 2, 3, 5, MatchSettings::no_limit},
        thousands_to_choose{10, 20, 30, 50, MatchSettings::no_limit};
    // Only called for labels about controls, as the parameter is a player's number just for those
    // menus.
    const auto controls_of_player = [&] { return options->control_options[parameter & 3].value(); };
    switch (label) {
    case new_game: return options->difficulty;
    case gauntlet: return options->gauntlet_difficulty;
    case arsenal: return options->arsenal_difficulty;
    case music: return options->music_level;
    case effects: return options->effect_level;
    // The choice is in bits 4 and 5: 0x20 gives 2, the third line of the menu.
    case output: return options->sound_mode >> 4 & 3;
    case aiming:
    case grip:
    case looking:
    case camera:
    case buttons:
    case functions: return control_option(label, controls_of_player());
    case map_for_two:
    case map_for_more:
    case pak: return line;
    case minutes: return minutes_to_choose[size_t(line)];
    case thousands: return thousands_to_choose[size_t(line)];
    case no_limit: return MatchSettings::no_limit;
    case slot: return line - 1;
    case stage: return stage_parts[u32(parameter)] + line - 1;
    case level:
    case player:
    case pak_title:
    case part_title: return parameter;
    default: break;
    }
    // The remaining lines of the two tables of results get the number of players as their value;
    // other labels without a value get 0.
    return menu == MenuId::results_of_two ? 2 : menu == MenuId::results_of_more ? player_count.value() : 0;
}

/// What differs from a line of the usual size. Works on the menu's width, too.
void shape_line(MenuRecord& menu, MenuItem& line, s32 number, s32 side_width) {
    // Overwrites the first width, so a case that still needs the old widths must read them before.
    const auto one_column = [&](s32 width) {
        line.columns = 1;
        line.widths[0] = width;
    };
    // Both tables come out 272 wide: 104 + 166 + 2 for two players, 56 + 214 + 2 for more.
    const auto table_of_results = [&](s32 width) {
        line.widths[1] = width;
        menu.width = line.widths[0] + width + 2;
    };
    if (menu.id == MenuId::results_of_two) table_of_results(166);
    if (menu.id == MenuId::results_of_more) table_of_results(214);
    // Replaces the position that menu_layout has just given: the three lines start at 0, 56 and
    // 112.
    if (menu.id == MenuId::records) line.y = 56 * number;

    switch (line.label) {
    // Goes on into the next case because this line, too, is set apart in the match menu. As the
    // menu's height follows from the line's position, the lines below move down with it.
    case to_title: one_column(line.widths[0]); [[fallthrough]];
    case controls:
        if (menu.id == MenuId::match) line.y += 12;
        break;
    case back: one_column(line.widths[0]); break;
    case player: one_column(96); break;
    case functions:
        one_column(152);
        line.height = 60;
        line.selectable = false;
        // Flush with the menu's right edge. The controls are 104 + 80 + 2 = 186 wide, so this
        // begins at 34.
        line.x = menu.width - 152;
        break;
    case not_selectable:
        line.selectable = false;
        line.style = MenuItem::unavailable;
        break;
    case fighters: line.y += 16; break;
    case begin_match:
        // As wide as the screen less the same margin on both sides: a menu at x = 40 gets a line
        // of 240.
        one_column(side_width);
        line.y += 12;
        break;
    case pak:
        // The parameter has a bit for each pak that can be chosen: 5 leaves paks 0 and 2
        // selectable and greys out 1 and 3.
        line.selectable = u32(menu.parameter & 1 << line.value);
        if (!line.selectable) line.style = MenuItem::unavailable;
        break;
    case players:
        // The heading stands above the second column only. Its x must be taken before one_column
        // replaces the first width.
        line.x = line.widths[0] + 2;
        one_column(line.widths[1]);
        break;
    default: break;
    }
}

/// Slots without a game of the chosen kind can't be loaded. The cursor is behind the last line when there is none.
void leave_out_other_games(const MenuRecord& menu) {
    constexpr u8 kinds = one_hit_mode | arsenal_mode;
    for (s32 i = 0; i < save_slot_count; ++i) {
        const SaveSlot& game = save_slots[i];
        // A slot with zero frames counts as empty. The exclusive or leaves the bits in which the
        // two modes differ, and only the two kinds are compared, so other differences don't
        // matter.
        if (game.frames != 0 && ((game.player_mode ^ player_mode_bits) & kinds) == 0) continue;
        menu.item(i + 1).style = MenuItem::unavailable;
        menu.item(i + 1).selectable = false;
    }
    // Starts from the cursor that finish_menu has set, which is the slot used last, and looks at
    // each slot once.
    for (s32 tries = 0; tries < save_slot_count; ++tries) {
        if (menu.selected().selectable) return;
        menu.cursor = menu.cursor % save_slot_count + 1;
    }
    menu.cursor = save_slot_count + 1;
}

// Falls back to the first line when no line has the value.
s32 line_with_value(const MenuRecord& menu, s32 value) {
    for (s32 i = 0; i < menu.count; ++i)
        if (menu.item(i).value == value) return i;
    return 0;
}
// Finds the first part that ends after the stage. A stage beyond the last part counts as part 0.
s32 part_of_stage(u8 number) {
    for (s32 part = 0; part < 4; ++part)
        if (stage_parts[u32(part + 1)] > number) return part;
    return 0;
}

/// A menu beside this one shows what the line under the cursor has.
void open_beside(MenuId id, Ptr<ObjectSlot> host, const MenuRecord& menu, s32 gap, s32 parameter) {
    // The menu being finished is on the stack but not yet counted, since menu_open does that last.
    // Counting it for the moment puts the new menu one place above it, and keeps menu_open from
    // saving the host's routines a second time.
    ++menu_depth;
    // The new record goes where this menu's images end, so the layout must be complete before this
    // is called.
    menu_open(id, host, menu.end.value().as<MenuRecord>(), menu.x + menu.width + gap, menu.y - 20, parameter);
    --menu_depth;
}

// The dialog stays beside the menu of rules until menu_close_top closes both.
void show_help(s32 page) {
    constexpr u8 texts_about_matches = 39;
    spawn_dialog(0, 124, texts_about_matches, u8(page), close_lines, 0);
}

/// Where the cursor is at first, and what belongs to a menu besides its lines.
void finish_menu(Ptr<ObjectSlot> host, const MenuRecord& menu) {
    const s32 parameter = menu.parameter;
    switch (menu.id) {
    case MenuId::difficulty:
    case MenuId::options:
    case MenuId::difficulty_value:
    case MenuId::output:
    case MenuId::match:
    case MenuId::system:
    case MenuId::records: menu.cursor = parameter; break;
    case MenuId::go_on_question: screen_fade_start(fade_to_picture); break;
    case MenuId::ok:
    case MenuId::yes_no:
    // These need an answer. menu_open has allowed going back beforehand, so it is taken away here.
    case MenuId::save_question: menu.may_go_back = false; break;

    case MenuId::match_pause: // 16 times the cursor, and the pad that paused
        menu.cursor = parameter / 16;
        menu.pads = parameter & 12 ? u8(all_pads) : u8(1 << (parameter & 3));
        break;
    case MenuId::players: open_beside(MenuId::controls_of_player, host, menu, 20, 0); break;
    case MenuId::controls_of_player:
        // Item 6 is the line of functions, whose tall space the box takes.
        menu_info_box_init(pointer_to(menu), menu.items() + 6);
        menu.cursor = -1;
        menu.focus = false;
        // Taken off after the layout, so the line already has its place and image and needs only
        // to be counted again.
        --menu.count; // the way back, until it has the focus
        break;
    case MenuId::own_controls: menu_info_box_init(pointer_to(menu), menu.items() + 6); break;
    case MenuId::aiming: menu.cursor = control_option(aiming, options->control_options[parameter]); break;
    case MenuId::grip: menu.cursor = control_option(grip, options->control_options[parameter]); break;
    case MenuId::looking: menu.cursor = control_option(looking, options->control_options[parameter]); break;
    case MenuId::camera: menu.cursor = control_option(camera, options->control_options[parameter]); break;
    case MenuId::buttons: menu.cursor = control_option(buttons, options->control_options[parameter]); break;

    case MenuId::rules_for_two:
        menu.cursor = parameter;
        show_help(menu_help_page(parameter + 1));
        break;
    case MenuId::rules_for_more:
        menu.cursor = parameter;
        show_help(menu_help_page_for_more(parameter + 1));
        break;
    case MenuId::maps_for_two:
        menu.cursor = parameter;
        menu_preview_select(maps_for_two[u32(parameter)]);
        break;
    case MenuId::maps_for_more:
        menu.cursor = parameter;
        menu_preview_select(maps_for_more[u32(parameter)]);
        break;
    case MenuId::minutes: menu.cursor = line_with_value(menu, match_settings->minutes); break;
    case MenuId::thousands: menu.cursor = line_with_value(menu, match_settings->thousands); break;

    case MenuId::slots_to_load:
    case MenuId::slots_to_save:
        menu.cursor = options->last_slot < save_slot_count ? options->last_slot + 1 : 1;
        if (menu.id == MenuId::slots_to_load) leave_out_other_games(menu);
        break;
    case MenuId::pak_to_load:
    case MenuId::pak_to_save:
        // The style is still apart only if lines_of has added no empty line, which is the case
        // under a dialog.
        menu.may_go_back = menu.line_style != apart;
        menu.cursor = save_pak < pak_count && parameter & 1 << save_pak ? s32(save_pak)
                                                                        : std::countr_zero(u32(parameter & 15) | 16);
        break;
    case MenuId::quit_question: menu.cursor = 1; break;
    case MenuId::overwrite_question: menu.cursor = 2; break;
    case MenuId::results_of_two:
    case MenuId::results_of_more: menu.cursor = -1; break;

    case MenuId::parts:
        menu.cursor = part_of_stage(stage_progress->stage);
        // The stages menu reads the current stage to place its cursor, so the stage may be cleared
        // only after this call.
        open_beside(MenuId::stages, host, menu, 10, menu.cursor);
        stage_progress->stage = no_stage;
        break;
    case MenuId::stages: {
        const s32 line = stage_progress->stage - stage_parts[u32(parameter)] + 1;
        const bool is_here = line > 0 && line < menu.count;
        // The stage is looked for in the part shown. If it belongs to another part, no line is
        // marked and the focus stays with the parts.
        menu.cursor = is_here ? line : -1;
        menu.focus = is_here;
        // menu_host_update gives input to the lowest menu that has the focus, so the parts must
        // lose it for the stages to be usable.
        if (is_here && menu_depth > 0) top_menu()->focus = false;
        break;
    }
    default: break;
    }
}

// Needs the record to be on the stack already, with its id and focus set, because finish_menu may
// change the focus and open another menu beside this one.
void build(const Form& form, Ptr<ObjectSlot> host, Ptr<MenuRecord> menu, s32 x, s32 y, s32 parameter) {
    const std::vector<Label> lines = lines_of(form, *host, parameter);
    const Ptr<u8> images = menu_items_clear(menu, menu, s32(lines.size()));
    menu->end = images;
    menu->pads = form.pads;
    // Until the layout is done this is the number of titles: menu_layout makes the lines before
    // the cursor titles. Afterwards it is the first line that can be chosen, unless finish_menu
    // moves it.
    menu->cursor = form.titles;
    menu->parameter = parameter;
    const bool leads_back = !lines.empty() && lines.back() == empty;
    menu->line_style = leads_back ? joined : form.style;
    for (s32 i = 0; i < menu->count; ++i) {
        menu->item(i).label = lines[size_t(i)];
        menu->item(i).value = value_of(form.id, lines[size_t(i)], i, parameter);
    }
    // A menu without lines, like the one that waits for any button, has its end and pads by now
    // and needs neither layout nor finish.
    if (lines.empty()) return;

    const Local<s32, 2> widths;
    widths[0] = form.columns[0];
    widths[1] = form.columns[1];
    menu_layout(menu, form.columns[1] ? 2 : 1, widths, images, x, y);
    finish_menu(host, *menu);
}

} // namespace

// Where an option lies in a player's byte of controls: the lowest bit, and the mask after shifting
// down.
struct ControlBits {
    s32 first, mask;
};
static ControlBits bits_of(MenuLabel label) {
    switch (label) {
    case aiming: return {0, 1};
    case looking: return {1, 1};
    case camera: return {2, 1};
    case grip: return {4, 3};
    default: return {6, 3}; // the buttons, and what they do
    }
}
// Takes one option out of the byte. 0x92 has buttons 2, grip 1 and looking 1, with aiming and
// camera 0.
s32 control_option(MenuLabel label, u8 all) { return all >> bits_of(label).first & bits_of(label).mask; }
// Changes one option and keeps the other bits: grip 2 in 0x92 clears 0x30 and sets 0x20, which
// gives 0xA2. A value too large for its mask is cut off.
u8 with_control_option(MenuLabel label, u8 all, s32 value) {
    const ControlBits bits = bits_of(label);
    return u8((all & ~(bits.mask << bits.first)) | (value & bits.mask) << bits.first);
}

// Opens a menu over the others and returns where its own images end. When nothing is opened,
// because the stack is full or there is no pak to save to, the given place comes back unchanged.
Ptr<MenuRecord> menu_open(MenuId id, Ptr<ObjectSlot> host, Ptr<MenuRecord> menu, s32 x, s32 y, s32 parameter) {
    if (menu_depth == s32(menu_stack.count)) return menu;
    menu_result = -1;
    if (id == MenuId::save_question && save_pak == no_pak) {
        screen_fade_start(fade_to_colour);
        return menu;
    }
    // Only the first menu saves the routines. Later the host already runs menu_host_update, and
    // saving that would make it call itself without end.
    if (menu_depth == 0) {
        host_update = host->update;
        host_draw = host->draw;
    }
    // Stored before building, since a menu opened beside this one finds it through the stack.
    menu_stack[u32(menu_depth.value())] = menu;
    menu->focus = menu->may_go_back = true;
    menu->id = id;
    if (const auto form = std::ranges::find(forms, id, &Form::id); form != std::end(forms)) {
        build(*form, host, menu, x, y, parameter);
    } else {
        menu->count = 0;
        menu->end = menu->items().as<u8>();
    }
    host->update = callback<menu_host_update>;
    host->draw = callback<menu_stack_draw>;
    ++menu_depth;
    return menu->end.value().as<MenuRecord>();
}

// Clears the items at a place that may differ from the record that gets the count. Even a menu
// without lines gets one cleared item. Returns the first byte behind the items.
Ptr<u8> menu_items_clear(Ptr<MenuRecord> menu, Ptr<MenuRecord> place, s32 count) {
    const u32 size = sizeof(MenuItem) * u32(std::max(count, 1));
    fill_memory(place->items().address, 0, size);
    menu->count = count;
    return place->items().as<u8>() + s32(size);
}

// Works in two passes: the first gives lines their sizes and adds up the menu's height, the second
// places texts and images, which needs the final position. An x or y of -1 means centred.
void menu_layout(Ptr<MenuRecord> record, s32 columns, Ptr<s32> widths, Ptr<u8> images, s32 x, s32 y) {
    constexpr s32 letter_width = 8, text_height = 8, gap = 2;
    MenuRecord& menu = *record;
    // Starts one gap below zero because a gap is added for each column and line. One column of 14
    // letters gives -2 + 128 + 2 = 128, and the first line is at 0.
    menu.width = menu.height = -gap;
    for (s32 c = 0; c < columns; ++c) menu.width += letter_width * (widths[c] + 2) + gap;
    for (s32 i = 0; i < menu.count; ++i) {
        MenuItem& line = menu.item(i);
        const bool is_title = i < menu.cursor;
        line.columns = columns;
        line.selectable = !is_title;
        line.style = is_title ? MenuItem::title : MenuItem::normal;
        line.height = 10;
        line.x = 0;
        line.y = menu.height + gap;
        for (s32 c = 0; c < columns; ++c) line.widths[c] = letter_width * (widths[c] + 2);
        // Must come before the height and the strings, as it may move the line, make it taller or
        // leave it with one column.
        shape_line(menu, line, i, 320 - 2 * x);
        // Lines are 12 from one to the next when joined and 16 when apart.
        menu.height = line.y + line.height + (menu.line_style == apart ? 4 : 0);
        for (s32 c = 0; c < line.columns; ++c) line.strings[c] = menu_item_string(line.label, c, line.value);
    }

    if (x == -1) {
        const bool is_first = menu_depth == 0;
        // The first menu is centred on the screen, a later one on the menu below it.
        x = is_first ? (320 - menu.width) / 2 : top_menu()->x + (top_menu()->width - menu.width) / 2;
    }
    menu.x = x;
    menu.y = y == -1 ? (240 - menu.height) / 2 : y;

    for (s32 i = 0; i < menu.count; ++i) {
        const MenuItem& line = menu.item(i);
        s32 column_x = menu.x + line.x;
        for (s32 c = 0; c < line.columns; ++c) {
            const s32 width = line.widths[c];
            // A column without a string takes no image room, but the next column still moves on by
            // its width.
            if (line.strings[c]) {
                const Ptr<TextRecord> text = pointer_to(line.texts[c]);
                text_record_init_from_template(text, images, column_x,
                                               menu.y + line.y + (line.height - text_height) / 2, width, text_height,
                                               TextRecord::small);
                text_record_init_defaults(text, TextRecord::small);
                menu_item_text_setup(pointer_to(line), c);
                // Each image takes one byte per pixel of its box: 8 rows of 128 are 1024 bytes.
                images += text_height * width;
            }
            column_x += width + gap;
        }
    }
    menu.end = images;
}

// --- each frame ------------------------------------------------------------------------------------------------------

static constexpr s32 alpha_step = 64, full_alpha = 256;
// Set while a fade of the screen runs during closing. Once that fade is over, the menus go at once
// instead of fading by themselves.
static constexpr Global<0x8011210C, u32> waits_for_fade;

// Takes four frames from 0: 64, 128, 192, 256. Until then menu_host_update handles no input.
static void fade_menus_in() {
    menu_alpha += alpha_step;
    if (menu_alpha < full_alpha) return;
    menu_alpha = full_alpha;
    menu_fade = MenuFade::over;
}
/// The menus close when they are gone, or when a fade of the whole screen has covered them.
static void fade_menus_out(Ptr<ObjectSlot> host) {
    if (screen_fade_active()) {
        waits_for_fade = true;
        return;
    }
    menu_alpha -= alpha_step;
    // After a fade of the screen one step is enough, whatever the alpha still is.
    if (menu_alpha > 0 && !waits_for_fade) return;
    waits_for_fade = false;
    menu_alpha = 0;
    while (menu_depth != 0) menu_close_top(host);
}

// Does one thing in a frame: a fade, input for one menu, or the host's own update. The host
// therefore stands still under a menu with the focus, but goes on behind panels and menus without
// it.
void menu_host_update(Ptr<ObjectSlot> host) {
    if (menu_fade == MenuFade::in && menu_alpha < full_alpha) return fade_menus_in();
    if (menu_fade == MenuFade::out && menu_alpha > 0) return fade_menus_out(host);
    for (s32 level = 0; level < menu_depth; ++level) {
        const Ptr<MenuRecord> menu = menu_stack[u32(level)];
        if (!menu->focus || menu->line_style == panel) continue;
        menu_handle_input(host, menu);
        return;
    }
    if (host_update) host_update(host);
}

// --- closing ---------------------------------------------------------------------------------------------------------

/// Screens stay dark after these, until the next one has its picture.
static bool last_screen_darkens(const ObjectSlot& host) {
    const s32 result = menu_result;
    // Results are labels as numbers, or nothing_was_chosen. With other screens below, nothing
    // darkens, since one of them shows again.
    return screen_depth == 1 && (host.role == dialog_role || result == nothing_was_chosen || result == s32(back) ||
                                 result == s32(begin_match) || result == s32(to_title));
}

// Comes last in closing, because the callers still need the id of the closed menu.
static void forget(const MenuRecord& menu) {
    wait_for_graphics_tasks(); // the last frame may still load images from there
    menu.id = MenuId::none;
    menu.count = 0;
}

// Removes the top menu. Upper ones go at once, but for the last one the first call only starts the
// fade, and fade_menus_out calls again when it has ended.
void menu_close_top(Ptr<ObjectSlot> host) {
    if (menu_depth == 0) return;
    if (menu_depth == 1) {
        if (menu_fade != MenuFade::out) {
            if (last_screen_darkens(*host)) screen_fade_start(fade_to_colour);
            menu_fade = MenuFade::out;
            return;
        }
        // Prepares the next menu to be opened, which fades in from nothing.
        menu_fade = MenuFade::in;
        menu_alpha = 0;
    }
    const MenuRecord& closed = *top_menu();
    --menu_depth;
    if (menu_depth != 0) {
        // The menu below takes input again, whether or not it had the focus before.
        top_menu()->focus = true;
    } else {
        host->update = host_update;
        host->draw = host_draw;
        host_update = host_draw = null;
        if (closed.id == MenuId::match_pause) rumble_switch(true);
    }
    switch (closed.id) {
    case MenuId::level:
        // Here the top menu is already the one that opened the level.
        if (menu_depth != 0 && top_menu()->parameter != 0) music_fade_out();
        break;
    case MenuId::maps_for_two:
    case MenuId::maps_for_more: scene_view_select(no_scene); break;
    case MenuId::rules_for_two:
    case MenuId::rules_for_more: dialog_close(); break;
    default: break;
    }
    forget(closed);
}

// Only starts the fade. The menus stay on the stack until fade_menus_out closes them one after
// another, so the host must go on being updated.
void menu_close_all() {
    if (menu_result == pak_has_failed) screen_fade_start(cover_at_once);
    else if (screen_depth == 1) screen_fade_start(fade_to_colour);
    menu_fade = MenuFade::out;
}

// Closes without a fade and tells a waiting sequence to go on. At least one menu must be open, as
// the depth is not checked.
void menu_close_and_dispatch(Ptr<ObjectSlot> host, u32 wait_id) {
    const MenuRecord& closed = *top_menu();
    if (--menu_depth == 0) {
        // The host goes away with its last menu, so its saved routines are dropped rather than
        // given back.
        object_free(host);
        host_update = host_draw = null;
        menu_fade = MenuFade::in;
        menu_alpha = 0;
    }
    forget(closed);
    event_wait_complete(EventWait::sequence_step, u16(wait_id));
}

extern const std::span<const RoutineEntry> menu_routines{
    routines<menu_open, menu_close_top, menu_close_all, menu_close_and_dispatch, menu_host_update, menu_items_clear,
             menu_layout>};

} // namespace game
