/*
 * Keeps a stack of menu screens on one host object, whose update and draw it takes over until the
 * last screen is left. Entering a screen rebuilds it from nothing: Setup reads pictures, lays out
 * text records in the screen's memory and notes which menu to open. The host's update then opens
 * that menu in the memory that is left. Once the menu has closed, menu_screen_result_dispatch
 * turns menu_result into the next step: a screen on top, another in the same place, or the one
 * below. Screens are told which one was left, and some choose their starting line or their fade by
 * it.
 */
#include "game/menus/menu_screens.hpp"

#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/menus/dialog.hpp"
#include "game/menus/figures_on_screens.hpp"
#include "game/menus/results.hpp"
#include "game/menus/versus_results.hpp"
#include "game/menus/versus_selection.hpp"
#include "game/menus/versus_settings.hpp"
#include "game/saves/game_records.hpp"
#include "game/saves/pak_dialogs.hpp"
#include "game/stage/progress.hpp"
#include "game/stage/stage_data.hpp"
#include "game/stage/stage_steps.hpp"
#include "game/system/archives.hpp"
#include "game/system/cartridge_reads.hpp"
#include "game/text/formatted_text.hpp"
#include "game/text/strings.hpp"
#include "game/two_d/fade.hpp"
#include "game/versus/match_settings.hpp"

namespace game {
namespace {

using Screen = MenuScreen;
constexpr auto& list = main_gfx_pointer;

// The menu that the screen opens as soon as it is updated.
constexpr Global<0x8011FCA4, MenuId> menu_to_open;
// Its meaning depends on the menu: a difficulty for the records, a pak for the slots, the number
// of players for match results.
constexpr Global<0x8011FCA8, s32> menu_parameter;
constexpr Global<0x8011FCAC, s32> menu_x;
constexpr Global<0x8011FCB0, s32> menu_y;
constexpr Global<0x80112158, s32> menu_wait; // frames before; -1 is until somebody presses A or START
// Set just before menu_open. When the host's own update runs again and finds it set, the menu has
// closed and its result can be read.
constexpr Global<0x80112B74, u32> menu_was_opened;

constexpr Global<0x80112148, Callback<void(Ptr<ObjectSlot>)>> host_update_before;
constexpr Global<0x8011214C, Callback<void(Ptr<ObjectSlot>)>> host_draw_before;

decltype(auto) screen_at(s32 level) { return screen_stack[u32(level - 1)]; }
// Host and room matter only for the first screen; deeper ones stay with those that are in use.
void push(Screen screen) { menu_screen_step(screen, screen_host, screen_room); }

// --- what screens show -----------------------------------------------------------------------------------------------

/// Pictures of screens, where each is read to, and the room behind it.
struct ScreenArt {
    u32 entry;
    Ptr<u8> place, end;
};
constexpr ScreenArt options_art{5, Ptr<u8>(0x8029DA00), Ptr<u8>(0x8029E170)},
    results_art{16, Ptr<u8>(0x8026F200), Ptr<u8>(0x802788E8)};
constexpr Ptr<u8> room_of_dialogs(0x8028EA00);

// Builds one screen. `room` is the first free byte: whatever takes memory moves it on, and what
// remains at the end goes to the menu. Without a title, write_title leaves the items alone.
struct Setup {
    Ptr<u8> room = screen_room;
    Ptr<char> title;

    // Only notes the menu; menu_screen_host_update opens it later, when the room behind the screen
    // is final.
    void show(MenuId menu, s32 x, s32 y, s32 parameter) {
        menu_to_open = menu;
        menu_x = x;
        menu_y = y;
        menu_parameter = parameter;
    }
    void show_centred(MenuId menu, s32 parameter = 0) { show(menu, -1, -1, parameter); }

    void plain(Ptr<char> text) {
        title = text;
        add_items(1);
    }
    // Has to come before add_items, since it sets the room anew and would forget records that were
    // already placed.
    void load(const ScreenArt& art) {
        rom_archive_read_entry(art.place, two_d_art, art.entry);
        room = art.end;
    }
    void add_items(s32 count) { room = menu_screen_items_alloc(room, count); }
    void appear() {
        menu_alpha = 256;
        screen_fade_start(fade_to_picture);
    }

    // Shows a dialog in place of a menu. menu_to_open stays none, so the host's next update goes
    // straight to menu_screen_result_dispatch.
    void tell(PakPage page, u16 flags, s32 y = 72) {
        room = room_of_dialogs;
        plain(pak_dialog_title);
        screen_draw = callback<menu_screen_draw_dark_panels>;
        screen_fade_start(uncover_at_once);
        menu_alpha = 256;
        open_pak_dialog(y, page, flags | holds_world, 156);
    }

    /// Pictures of matches lie apart from the screen's texts.
    void load_match_art() { rom_archive_read_entry(match_screen_art, two_d_art, match_screen_art_entry); }

    void match_settings_screen(Screen from) {
        load_match_art();
        versus_settings_begin();
        title = match_title;
        add_items(1 + versus_line_count);
        screen_draw = callback<versus_settings_draw>;
        room = versus_settings_items_setup(room);
        if (from == Screen::match_fighters) screen_fade_start(fade_to_picture);
        // The parameter follows the screen that was left, so returning from the maps gives 1 and
        // from the fighters 3; arriving from elsewhere gives 6.
        show(MenuId::match, 30, 60,
             from == Screen::match_rules      ? 0
             : from == Screen::match_maps     ? 1
             : from == Screen::match_fighters ? 3
             : from == Screen::controls       ? 4
                                              : 6);
    }

    /// The figures need what stages have, for their weapons. Maybe there was none yet, or a dialog has drawn over it.
    void show_figures(Ptr<char> text) {
        title_band->y = 16;
        title = text;
        load_stage_common_data();
        rom_unpack(shared_blocks[0], effect_images_start, effect_images_end);
    }
    void match_fighters() {
        show_figures(match_fighters_title);
        appear();
        add_items(2);
        screen_update = callback<versus_select_update>;
        screen_draw = callback<versus_select_draw>;
        room = versus_select_setup(room);
        // Two records were reserved, but menu_screen_draw_frame draws as many as this says, and so
        // stops after the title.
        screen_item_count = 1; // the names are drawn apart
    }
    void match_results() {
        load_match_art();
        show_figures(match_results_title);
        add_items(1);
        screen_update = callback<versus_results_update>;
        screen_draw = callback<versus_results_draw>;
        versus_results_begin();
        if (player_count == 2) show(MenuId::results_of_two, -1, 142, player_count);
        else show(MenuId::results_of_more, -1, 148, player_count);
    }

    void records(Screen from) {
        load(results_art);
        title = records_title;
        add_items(13);
        screen_draw = callback<records_screen_draw>;
        // With the band at 32 and 11 high this is 63, and the summaries follow at 63, 119 and so
        // on.
        const s32 top = title_band->y + title_band->height + 20;
        for (s32 k = 0; k < s32(difficulty_count); ++k) room = record_slot_summary_setup(room, k, top + 56 * k);
        // show_record has put the difficulty just looked at into stage_progress, so coming back
        // from a summary finds the same one again.
        show(MenuId::records, 42, top,
             from == Screen::game_summary ? stage_progress->difficulty.value() : options->difficulty.value());
    }

    void stage_results(Screen from) {
        const bool is_new = from == Screen::none, practises = player_mode_bits.has(gauntlet_mode);
        load(results_art);
        add_items(20);
        screen_draw = callback<results_screen_draw>;
        room = stage_results_setup(room, is_new);
        appear();
        if (practises) --stage_progress->stage; // the way on is the same stage again
        if (practises || save_pak == no_pak) return show_centred(MenuId::any_button);
        show_centred(MenuId::save_question);
        // Fresh results stay until a button is pressed before the question comes up; on the way
        // back from another screen it comes at once. menu_screen_enter has cleared the wait before
        // this.
        menu_wait = is_new ? -1 : 0;
    }

    void game_summary(Screen from) {
        load(results_art);
        add_items(13);
        screen_draw = callback<results_screen_draw>;
        room = game_summary_setup(room);
        if (from != Screen::records) {
            // Read before new_game_reset, so that the difficulty is chosen by the game that was
            // just summed up. A summary opened from the records skips this, as show_record has set
            // up mode and difficulty itself.
            const bool arsenal = player_mode_bits.has(arsenal_mode);
            new_game_reset();
            stage_progress->difficulty = arsenal ? options->arsenal_difficulty.value() : options->difficulty.value();
        }
        appear();
        show_centred(MenuId::any_button);
    }

    void stages() {
        // The title is written only at the end, by write_title, so its text can't be a local. It
        // takes the first 64 bytes of the room, and the records follow behind it.
        constexpr s32 text_room = 64;
        const Ptr<char> text = room.as<char>();
        room += text_room;
        format_string(text, stages_title,
                      PackedArguments<2>(record_entry_name(options->gauntlet_difficulty, one_player)));
        plain(text);
        show(MenuId::parts, 22, 70, 0);
    }

    void enter(Screen screen, Screen from);
    void write_title();
};

void Setup::enter(Screen screen, Screen from) {
    const bool for_two = player_count == 2;
    const MatchSettings& match = *match_settings;
    switch (screen) {
    // Counts on the order of MenuScreen: a screen numbered 4 gives parameter 3, while 0 and 1 both
    // give 0.
    case Screen::options: plain(options_title); return show_centred(MenuId::options, s32(from) > 1 ? s32(from) - 1 : 0);
    case Screen::difficulties: plain(difficulties_title); return show_centred(MenuId::difficulties);
    case Screen::sound:
        load(options_art);
        plain(sound_title);
        return show_centred(MenuId::sound, from == Screen::options);
    case Screen::controls:
        load(options_art);
        plain(controls_title);
        if (from == Screen::system) return show(MenuId::own_controls, -1, 48, 0);
        return show(MenuId::players, 30, 70, 0);
    case Screen::records: return records(from);
    case Screen::paks: plain(paks_title); return show_centred(MenuId::paks);
    case Screen::system: plain(system_title); return show_centred(MenuId::system, from == Screen::sound);
    case Screen::stages: return stages();

    case Screen::load: plain(saved_games_title); return show(MenuId::slots_to_load, -1, 50, save_pak);
    case Screen::save:
        room = results_art.end; // its picture is still there
        plain(saved_games_title);
        screen_draw = callback<results_screen_draw>;
        return show(MenuId::slots_to_save, -1, 50, save_pak);
    case Screen::stage_results: return stage_results(from);
    case Screen::game_summary: return game_summary(from);

    case Screen::match: return match_settings_screen(from);
    case Screen::match_fighters: return match_fighters();
    case Screen::match_results: return match_results();
    case Screen::match_rules:
        room = room_of_dialogs; // a page of help lies in the other one
        plain(match_rules_title);
        // Rules are stored from 1, the menu's lines count from 0; menu_screen_result_dispatch adds
        // the 1 again.
        if (for_two) return show(MenuId::rules_for_two, -1, 56, match.rules_for_two - 1);
        return show(MenuId::rules_for_more, -1, 60, match.rules_for_more - 1);
    case Screen::match_maps:
        plain(match_maps_title);
        rom_read_chunked(place_models_place, Ptr<u8>(segment_1), place_models_size);
        return show(for_two ? MenuId::maps_for_two : MenuId::maps_for_more, 30, 60,
                    for_two ? match.map_for_two.value() : match.map_for_more.value());

    case Screen::pak_has_failed: return tell(pak_failed, asks_menu_1);
    case Screen::options_not_saved: return tell(save_options_again, asks_menu_2);
    case Screen::no_room:
    case Screen::no_room_for_options: return tell(file_was_not_made, asks_menu_1);
    case Screen::data_is_damaged: return tell(data_is_damaged, asks_menu_1, 92);

    // No menu is noted either, so the next update finds this result, matches no case with it and
    // pops the screen.
    default: menu_result = nothing_was_chosen; // it isn't there, so this leads back
    }
}

void Setup::write_title() {
    if (screen_item_count == 0 || !title) return;
    constexpr s32 letter = 8;
    const Ptr<TextRecord> item = screen_items;
    const s32 width = letter * s32(string_length(title));
    text_record_init_from_template(item, room, (s32(screen_width) - width) / 2, title_band->y, width, letter,
                                   TextRecord::small);
    text_record_init_defaults(item, TextRecord::small);
    sprite_set_rgba_bytes(item->sprite, 255, 255, 255, 255);
    sprite_clear_image(item->sprite);
    text_record_put_string(item, 0, 0, 0, title);
    // The image has 8 rows of one byte per pixel: a title of 10 letters is 80 wide and takes 640
    // bytes.
    room += letter * width;
}

/// Tries it once more when the player wants it. False when another screen has opened.
bool save_options_once_more() {
    if (dialog_choice != s32(MenuLabel::yes)) return true;
    pak_probe_channel(save_pak);
    if (pak_save_options(save_pak)) return true;
    switch (ensure_save_file(save_pak)) {
    case SaveFile::is_there:
    case SaveFile::was_made: return true;
    // Replaces the dialog instead of putting a screen on top, so repeated tries don't fill the
    // stack.
    case SaveFile::has_no_room: menu_screen_enter(Screen::no_room_for_options, current_screen); return false;
    case SaveFile::failed: menu_screen_enter(Screen::options_not_saved, current_screen); return false;
    }
    return true;
}

// The summary shows game_record, so the stored record is copied there first. Since it is pushed
// from the records, game_summary sees that as `from` and doesn't start a new game.
void show_record(s32 difficulty) {
    copy(game_record, best_games + difficulty);
    stage_progress->difficulty = u8(difficulty);
    player_mode_bits = u8(one_player);
    if (game_record->score == 0) game_record->ending = u8(GameRecord::plain_ending);
    push(Screen::game_summary);
}

} // namespace

void menu_screen_step(Screen screen, Ptr<ObjectSlot> host, Ptr<u8> room) {
    // A full stack ignores the call, and the current screen stays as it is.
    if (screen_depth == s32(screen_stack.count)) return;
    const Screen from = screen_depth == 0 ? Screen::none : screen_at(screen_depth).value();
    if (screen_depth == 0) {
        host_update_before = host->update;
        host_draw_before = host->draw;
        host->update = callback<menu_screen_host_update>;
        host->draw = callback<menu_screen_host_draw>;
        screen_host = host;
        screen_room = room;
        menu_was_opened = false;
    }
    // Must come first, because menu_screen_enter writes the screen into the level that
    // screen_depth names.
    ++screen_depth;
    menu_screen_enter(screen, from);
    if (!screen_fade_active()) return;
    menu_fade = MenuFade::over; // the whole screen fades in instead
    menu_alpha = 256;
}

void menu_screen_pop() {
    if (screen_depth == 0) return;
    // Read before the depth goes down: the screen below is built again and wants to know which one
    // was left.
    const Screen from = screen_at(screen_depth);
    if (--screen_depth != 0) {
        menu_screen_enter(screen_at(screen_depth), from);
        return;
    }
    screen_host->update = host_update_before;
    screen_host->draw = host_draw_before;
    host_update_before = null;
    screen_host = null;
}

bool menu_screen_enter(Screen screen, Screen from) {
    // The setup writes new records and pictures over those that are being drawn, so drawing stands
    // still until it is done.
    drawing_pause();
    current_screen = screen;
    screen_at(screen_depth) = screen;
    // From here to the empty menu below are the defaults. They are set before Setup runs, so a
    // screen changes only what differs, and nothing is left over from the one before.
    screen_item_count = menu_wait = 0;
    title_band->y = 32;
    title_band->height = 11;
    title_band->colour->whole = 0xFF0000FF;
    screen_update = callback<menu_screen_result_dispatch>;
    screen_draw = callback<menu_screen_draw_panels>;

    Setup setup;
    setup.show_centred(MenuId::none);
    setup.enter(screen, from);
    setup.write_title();
    free_screen_room = setup.room;
    drawing_resume();
    return true;
}

Ptr<u8> menu_screen_items_alloc(Ptr<u8> room, s32 count) {
    screen_items = room.as<TextRecord>();
    screen_item_count = count;
    const s32 size = count * s32(sizeof(TextRecord));
    fill_memory(room.address, 0, u32(size));
    // Rounds to a multiple of 8: 44 bytes take 48, and 40 stay 40. This covers the records only
    // while their size is a multiple of 4; a remainder below 4 would be cut off.
    return room + ((size + 4) & ~7);
}

void menu_screen_host_update(Ptr<ObjectSlot>) {
    if (menu_to_open == MenuId::none) return screen_update();
    if (menu_was_opened) { // and has closed
        // Cleared before screen_update, since that may enter a screen which notes a menu of its
        // own; clearing it afterwards would lose that menu. The flag is cleared after it, so that
        // the new menu is opened by the next update.
        menu_to_open = MenuId::none;
        screen_update();
        menu_was_opened = false;
        return;
    }
    if (menu_wait != 0) {
        // A positive wait runs down by one each update, while -1 stays. A or START ends either,
        // but only when nothing else is pressed with it. The menu opens on the update after the
        // wait reaches 0.
        if (menu_wait > 0) --menu_wait;
        const u16 pressed = menu_pads_input(0);
        if (pressed == pad_start || pressed == pad_a) menu_wait = 0;
        return;
    }
    menu_was_opened = true;
    free_screen_room =
        menu_open(menu_to_open, screen_host, free_screen_room.value().as<MenuRecord>(), menu_x, menu_y, menu_parameter)
            .as<u8>();
}

void menu_screen_result_dispatch() {
    const Screen screen = current_screen;
    switch (screen) {
    case Screen::options_not_saved:
        if (save_options_once_more()) menu_screen_pop();
        return;
    case Screen::no_room_for_options: menu_screen_enter(Screen::options_not_saved, screen); return;
    case Screen::pak_has_failed:
    case Screen::no_room:
    // menu_result may still hold what led to this dialog, which would open it again. No case takes
    // ok, so it pops the screen.
    case Screen::data_is_damaged: menu_result = s32(MenuLabel::ok); break;
    default: break;
    }

    const s32 result = menu_result;
    switch (result) {
    case s32(MenuLabel::easy):
    case s32(MenuLabel::normal):
    case s32(MenuLabel::hard):
        if (screen == Screen::records) return show_record(result - s32(MenuLabel::easy));
        return menu_screen_pop();
    case s32(MenuLabel::difficulty): return push(Screen::difficulties);
    case s32(MenuLabel::sound): return push(Screen::sound);
    case s32(MenuLabel::controls): return push(Screen::controls);
    case s32(MenuLabel::records): return push(Screen::records);
    case s32(MenuLabel::paks): return push(Screen::paks);
    case s32(MenuLabel::rules): return push(Screen::match_rules);
    case s32(MenuLabel::place): return push(Screen::match_maps);
    case s32(MenuLabel::fighters):
        // While a slot is busy nothing happens here. No menu is noted any more, so the next update
        // comes back with the same result and tries again.
        if (cast_slots_all_idle()) push(Screen::match_fighters);
        return;
    case s32(MenuLabel::survive):
    case s32(MenuLabel::token):
    case s32(MenuLabel::colours):
    case s32(MenuLabel::lights):
    case s32(MenuLabel::teams):
        // Survive is stored as 1, teams as 5.
        match_settings->rules_for_two = u8(result - s32(MenuLabel::survive) + 1);
        return menu_screen_pop(); // to where they are applied
    case s32(MenuLabel::free_for_all):
    case s32(MenuLabel::two_teams):
    case s32(MenuLabel::free_by_score):
    case s32(MenuLabel::teams_by_score):
        match_settings->rules_for_more = u8(result - s32(MenuLabel::free_for_all) + 1);
        return menu_screen_pop();

    // These go on top, so leaving them returns to the present screen.
    case slots_follow: return push(Screen::save);
    case won_game_was_loaded: return push(Screen::game_summary);
    case pak_has_failed: return push(Screen::pak_has_failed);
    case options_are_damaged: return push(Screen::data_is_damaged);
    case no_room_for_options: return push(Screen::no_room);
    // These stand in place of the list of slots, which can't be shown.
    case slots_have_failed: menu_screen_enter(Screen::pak_has_failed, screen); return;
    case slots_are_damaged: menu_screen_enter(Screen::data_is_damaged, screen); return;
    case no_room_for_slots: menu_screen_enter(Screen::no_room, screen); return;
    case look_again: menu_screen_enter(screen, screen); return;

    case slot_was_saved:
    // Forgets the levels between, so that the pop below takes the last one and gives the host its
    // own update and draw back.
    case menus_are_left: screen_depth = 1; [[fallthrough]];
    default: return menu_screen_pop();
    }
}

// --- drawing ---------------------------------------------------------------------------------------------------------

void menu_screen_host_draw(Ptr<ObjectSlot> host) {
    // The host may have no draw of its own. When it has one it goes first, and the screen lies
    // over it.
    if (host_draw_before) host_draw_before(host);
    gfx_begin_2d(list);
    screen_draw();
    gfx_end_2d(list);
}

void menu_screen_draw_frame() {
    const TitleBand& band = *title_band;
    rect_set_color(0, 0, 0, 64);
    // rect_draw takes the far edges, not a size, hence the sum; the band itself is drawn over this
    // dark strip.
    rect_draw(list, 0, band.y, screen_width, band.y + band.height, 2);
    const Colour& colour = *band.colour;
    panel_draw_band(0, band.y, screen_width, band.height, colour.red, colour.green, colour.blue, colour.alpha);
    for (s32 i = 0; i < screen_item_count; ++i)
        menu_draw_sprite_item(list, (screen_items + i)->sprite, with_fading_shadow, 2);
}

void menu_screen_draw_panels() {
    panel_draw_column(0, 0, 200, screen_height, 8, 41, 41, 255);
    panel_draw_column(250, 0, 200, screen_height, 66, 7, 7, 255);
    menu_screen_draw_frame();
}
void menu_screen_draw_dark_panels() {
    // Covers the whole screen in solid black first, so that nothing drawn by the host shows
    // between the panels.
    rect_set_color(0, 0, 0, 255);
    rect_draw_wh(list, 0, 0, screen_width, screen_height);
    menu_screen_draw_panels();
}

extern const std::span<const RoutineEntry> menu_screen_routines{
    routines<menu_screen_step, menu_screen_pop, menu_screen_enter, menu_screen_items_alloc, menu_screen_host_update,
             menu_screen_host_draw, menu_screen_result_dispatch, menu_screen_draw_panels, menu_screen_draw_dark_panels,
             menu_screen_draw_frame>};

} // namespace game
