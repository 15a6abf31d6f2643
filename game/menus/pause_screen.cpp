/*
 * Runs the pages laid over a halted stage as a state machine with one step per update.
 * `page_with_input` picks the step and `page_drawn` picks what is painted, so an old page can stay
 * visible while the next state waits for a fade. `start_screen_transition` saves the mode and
 * starts the darkening; the update then goes through opening, the pages or a menu screen, closing
 * and closed, after which play gets its mode and graphics back. Pages change through
 * `main_screen_open_page` and `main_screen_return_to_top`, which pause drawing while they replace
 * art. The pages share one cursor, and `found_item` holds either an item or the number of a menu
 * screen.
 */
#include "game/menus/pause_screen.hpp"

#include "game/characters/figures_in_memory.hpp"
#include "game/events/commands.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/hooks.hpp"
#include "game/hud/area_map.hpp"
#include "game/hud/display.hpp"
#include "game/hud/life_bars.hpp"
#include "game/menus/dialog.hpp"
#include "game/menus/figures_on_screens.hpp"
#include "game/menus/menu_screens.hpp"
#include "game/menus/page_frames.hpp"
#include "game/menus/pause_pages.hpp"
#include "game/menus/scene_view.hpp"
#include "game/objects/screen_record.hpp"
#include "game/player/gait.hpp"
#include "game/saves/save_file.hpp"
#include "game/sound/requests.hpp"
#include "game/stage/ambience.hpp"
#include "game/stage/pad_reading.hpp"
#include "game/stage/progress.hpp"
#include "game/stage/stage_steps.hpp"
#include "game/stage/stages.hpp"
#include "game/system/archives.hpp"
#include "game/system/cartridge_reads.hpp"
#include "game/system/rumble.hpp"
#include "game/two_d/fade.hpp"
#include "game/two_d/message_window.hpp"
#include "game/upward_calls.hpp"
#include "game/world/character.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/character_states.hpp"

#include <algorithm>

namespace game {
namespace {

using Page = PausePage;

// Set when a menu result ends the stage. `leave` then sets the stage's run flags instead of
// restoring the earlier mode.
constexpr Global<0x8010C26D, u8> stage_is_over;
// Tells the two visits of `show_menu_screens` apart: false means the screen has yet to be started,
// true means `menu_result` is ready to be read.
constexpr Global<0x8010C4C3, u8> menu_screen_is_open;
// The mode bits as they were before opening. `leave` also reads them to decide how much has to be
// loaded again.
constexpr Global<0x8011D5E0, u16> mode_before;

// Fixed places for pictures: `first_art` gets archive entry 0 once at opening, while `page_art` is
// overwritten at each page that has its own entry. Menu screens build their texts in either one,
// so what was there is lost.
constexpr Ptr<u8> first_art(0x8026F200), page_art(0x8029DA00), room_of_dialogs(0x8028EA00);
// The selected row of whichever page is open; on the page of places it is the map group counted
// from the region's first.
const Ptr<s32> cursor = page_cursor;

bool opened_by(Page page) { return screen_opener == u8(page); }
// Meaningful only while `found_item` was stored as a menu screen; on the weapon page the same
// variable is an item.
MenuScreen wanted_screen() { return MenuScreen(found_item.value()); }
Character& player() { return *player_records[0]; }
bool is_between(Page page, Page first, Page last) { return page >= first && page <= last; }

void play_screen_sound(u16 sound) { sound_play(4, sound, 64, 64, 12); }
enum ScreenSound : u16 { opening_sound = 119, closing_sound = 120 };

// --- what stands behind the pages ------------------------------------------------------------------------------------

/// The weapon in a row of the page.
void show_weapon(s32 row) {
    // Rows 0 to 2 follow each other from `hand_gun_scene`, so row 2 shows `hand_gun_scene + 2`;
    // rows 3 and 4 have scenes of their own.
    scene_view_select(row == 3 ? launcher_scene : row == 4 ? quiet_gun_scene : hand_gun_scene + row);
}
void show_thing(s32 row) {
    // Row 2 stands for several possible things, and the first one set in the progress decides the
    // model. If that is number 4, the scene is `first_thing_scene + 4`, not `+ 2`.
    const s32 thing = row == 2 ? progress_first_set() : row;
    // The test for a negative row comes first, because -1 stands for an empty page and must not
    // reach `has_thing`.
    scene_view_select(row >= 0 && has_thing(row) ? first_thing_scene + thing : s32(no_scene));
}
// Puts the figure of this row into cast slot 0, the same slot that `use_figures` and
// `finish_closing` dismiss.
void show_figure(s32 row, u8 kind, float x, float heading) {
    cast_slot_set(0, kind, 1, x, -134, 55, 0, heading, 1013);
    list_page_select(row);
}

// Shows the part of the map where the player is, and overwrites the cursor with that part's place
// in its region. A caller that wants another cursor must set it afterwards, as
// `main_screen_return_to_top` does.
void show_map() {
    const Region region = region_of(u8(current_map));
    spawn_map_display();
    *cursor = region.place;
    // With a first group of 5 and a place of 2, group 7 is loaded.
    map_display_load(u8(region.first_group + region.place));
    scene_view_select(player_arrow);
}
void leave_map() {
    map_display_free();
    scene_view_select(no_scene);
}

// --- opening and closing ---------------------------------------------------------------------------------------------

void finish_opening() {
    // Needs at least two updates after the fade: one to change the mode and pause drawing, and a
    // later one, once typing is no longer held, to replace the models and art. Drawing stays
    // paused in between.
    constexpr u16 paused = mode_screen | screen_is_updated;
    if (screen_fade_active()) return;
    if (game_mode_bits != paused) {
        drawing_pause();
        game_mode_bits = paused;
        return;
    }
    if (typing_held) return; // something is still being drawn

    // This overwrites `segment_1` with the models for screens, which is why `leave` has to load
    // the stage's data again. The match screen keeps what is there.
    if (wanted_screen() != MenuScreen::match)
        rom_read_chunked(paused_models_place, Ptr<u8>(segment_1), paused_models_size);
    drawing_resume();
    *cursor = 0;
    text_records_clear();
    screen_fade_start(fade_to_picture);
    // Passing `places` puts the cursor on row 0, since the row is the page number less 2.
    if (opened_by(Page::top)) main_screen_return_to_top(Page::places);
    else main_screen_open_page(Page(screen_opener.value()));
    resident_load_player_only();
    rom_archive_read_entry(first_art, two_d_art, 0);
}

/// Whatever was changed is saved with the games. When that fails, the player is asked about it.
void save_options(Ptr<ObjectSlot> object) {
    // Answering no on the stage results declines saving altogether, so changed options aren't
    // written either.
    const bool was_told_no = wanted_screen() == MenuScreen::stage_results && menu_result == s32(MenuLabel::no);
    // The cheap tests come first, so that the pak is only probed when there is a pak and something
    // to write.
    if (save_pak == no_pak || was_told_no || !options_block_changed()) return;
    pak_probe_channel(save_pak);
    if (pak_save_options(save_pak)) return;
    switch (ensure_save_file(save_pak)) {
    case SaveFile::is_there:
    case SaveFile::was_made: return;
    case SaveFile::has_no_room: return menu_screen_step(MenuScreen::no_room_for_options, object, room_of_dialogs);
    case SaveFile::failed: return menu_screen_step(MenuScreen::options_not_saved, object, room_of_dialogs);
    }
}

// Clears away what the pages left behind once the screen is black. Drawing is paused here and
// resumed in `leave`, which runs in a later update.
void finish_closing(Ptr<ObjectSlot> object) {
    if (screen_fade_active()) return;
    // Menu screens opened directly had no opening sound, so they get no closing sound either.
    if (!opened_by(Page::menu_screens)) play_screen_sound(closing_sound);
    cast_slot_dismiss(0);
    scene_view_select(no_scene);
    message_window_free();
    text_records_clear();
    drawing_pause();
    // Set before the options are saved: if a dialog has to take over the object, the next step of
    // this screen is still `leave`.
    page_with_input = Page::closed;
    // With this value `main_screen_draw` returns at once, so nothing is painted from art that is
    // about to be replaced.
    page_drawn = Page::opening;
    save_options(object);
}

/// The pages lay over much that play needs.
void restore_stage() {
    // The counterpart of the loading in `finish_opening`, with `resident_load_saved` answering
    // `resident_load_player_only`. The sound hook may be unset and is therefore tested.
    load_stage_common_data();
    resident_load_saved();
    hud_load_graphics();
    if (current_map == training_map) escape_sprites_load();
    if (sound_restart_hook) sound_restart_hook();
}

void leave() {
    // Tried again at each update until typing has ended and the cast slot dismissed in
    // `finish_closing` is idle; only then is memory loaded over.
    if (typing_held || !cast_slots_all_idle()) return;
    screen_fade_start(fade_to_picture);
    if (stage_is_over) {
        // The old mode is deliberately not put back on this path, and no stage graphics are
        // loaded.
        stage_run_flags = u16(stage_is_left);
    } else {
        if (opened_by(Page::menu_screens)) {
            if (wanted_screen() == MenuScreen::stage_results)
                event_wait_complete(EventWait::sequence_step, SequenceControl::ends_stage);
            // The cast turns the -1 of an unanswered screen into the largest number, so -1 counts
            // as above 1 together with 2 and up; only 0 and 1 give false.
            if (wanted_screen() == MenuScreen::load) leave_screen(restarting, u32(menu_result) > 1);
        }
        if (mode_before.has(mode_play)) restore_stage();
        else load_stage_common_data(); // a wide picture shows what is drawn behind the title
        game_mode_bits = mode_before;
    }
    // Matches the switching off in `start_screen_transition`; it is done on both paths, whether or
    // not the stage is over.
    rumble_switch(true);
    drawing_resume();
}

// Called twice for each screen: the first call starts it, and the next one acts on its result.
// Where it goes then depends on whether the player came from the first page or the screen was
// opened directly.
void show_menu_screens(Ptr<ObjectSlot> object) {
    const bool from_first_page = opened_by(Page::top);
    const MenuScreen screen = wanted_screen();
    // `use_top` has just begun to darken the first page, which must be fully dark before the menu
    // screen replaces it.
    if (from_first_page && screen_fade_active()) return;
    if (!menu_screen_is_open) {
        // These four screens get the larger-numbered work of slots and results in `first_art`; the
        // others build in `page_art`.
        const bool shows_slots = screen == MenuScreen::load || screen == MenuScreen::stage_results ||
                                 screen == MenuScreen::match_results || screen == MenuScreen::game_summary;
        screen_fade_start(fade_to_picture);
        page_drawn = Page::menu_screens;
        // Cleared before the step, so that an old answer can't be taken for one given on this
        // screen.
        menu_result = -1;
        menu_screen_is_open = true;
        return menu_screen_step(screen, object, shows_slots ? first_art : page_art);
    }

    menu_screen_is_open = false;
    if (from_first_page) {
        if (menu_result == stage_is_quit) stage_is_over = true;
        if (menu_result == stage_is_quit || menu_result == menus_are_left) return main_screen_open_page(Page::closing);
        // `use_top` had stored the system screen here. Left in place, the weapon page would take
        // that number for a found item.
        found_item = u8(nothing_found);
        screen_fade_start(fade_to_picture);
        // No page has the number 6; it only serves the sum 6 - 2 = 4, which is `system_row` in
        // `use_top`.
        return main_screen_return_to_top(Page(6)); // its row is the one of the system
    }
    // Results in gauntlet mode and the summary of a game have no stage to go back to, so `leave`
    // must take its other path.
    if ((screen == MenuScreen::stage_results && player_mode_bits.has(gauntlet_mode)) ||
        screen == MenuScreen::game_summary)
        stage_is_over = true;
    main_screen_open_page(Page::closing);
}

// --- what buttons do on the pages ------------------------------------------------------------------------------------

bool step_cursor(u16 pressed, s32 last) {
    if (pressed == pad_up) return step_value_down_with_sound(cursor, 0);
    return pressed == pad_down && step_value_up_with_sound(cursor, last);
}
// The page being left decides the row under the cursor: from `figures`, 5, the player returns to
// row 3.
void go_back(Page from) {
    play_back_sound();
    main_screen_return_to_top(from);
}

void use_top(u16 pressed) {
    constexpr s32 figures_row = 3, system_row = 4, last_row = 5;
    step_cursor(pressed, last_row);
    if (pressed == pad_b) return main_screen_open_page(Page::closing);
    // In gauntlet mode the row of figures is refused; `main_screen_return_to_top` dims it to show
    // this.
    if (pressed != pad_a || (player_mode_bits.has(gauntlet_mode) && *cursor == figures_row)) return;
    play_choice_sound();
    // The first page shows the map too, so its display is freed before another page sets up its
    // scene. The cursor isn't touched and can still be read below.
    leave_map();
    if (*cursor == last_row) return main_screen_open_page(Page::closing);
    // Rows 0 to 3 lead to pages 2 to 5, so row 1 opens `weapons`, which is 3. The last row and the
    // system row are dealt with apart from this sum.
    if (*cursor != system_row) return main_screen_open_page(Page(*cursor + 2));
    found_item = u8(MenuScreen::system);
    main_screen_open_page(Page::menu_screens);
    page_drawn = Page::top; // until it is dark
    screen_fade_start(fade_to_colour);
}

void use_places(u16 pressed) {
    const Region region = region_of(u8(current_map));
    if (pressed == pad_b) {
        // Freed first, because `go_back` spawns a new map display for the first page.
        leave_map();
        return go_back(Page::places);
    }
    // A region of one group has nothing to turn to. With three groups the cursor runs from 0 to 2.
    if (region.groups < 2 || !step_cursor(pressed, region.groups - 1)) return;
    // The arrow marks the player, so it is shown only with the group he is in.
    scene_view_select(*cursor == region.place ? player_arrow : no_scene);
    map_display_load(u8(region.first_group + *cursor));
}

// Puts the weapon of this row in the player's hands. Rows and weapon codes are numbered
// differently, so the row is translated first.
void take_weapon(s32 row) {
    Character& wren = player();
    constexpr u8 launcher = 3, quiet_gun = 20;
    wren.weapon = u8(equip_entry_to_code(row));
    // Cleared for every weapon and set again only for the quiet gun, so the bit can't outlast a
    // change.
    wren.intents.clear(Character::has_quiet_gun);
    if (wren.weapon == quiet_gun) wren.intents |= Character::has_quiet_gun;
    if (wren.weapon == launcher && wren.flags.has(Character::at_wall)) { // there is no room for it at a wall
        wren.last_turn = 0;
        wren.flags.clear(Character::at_wall);
        wren.state = s16(PlayerState::stands);
        wren.phase = u8(MovePhase::starts);
    }
    // Set for each weapon taken, also when the player was not at a wall.
    wren.intents |= Character::will_idle;
}

void use_weapons(u16 pressed) {
    constexpr s32 last_row = 4;
    if (pressed == pad_b) {
        found_item = u8(nothing_found);
        return go_back(Page::weapons);
    }
    const bool moved = (pressed == pad_up && equip_select_prev(cursor, 0)) ||
                       (pressed == pad_down && equip_select_next(cursor, last_row));
    if (moved) play_cursor_sound();
    const s32 row = *cursor;
    // Rows 0, 3 and 4 are accepted without a look at the items; rows 1 and 2 need `items[6]` and
    // `items[7]`.
    const bool has_it = row == 0 || row > 2 || stage_progress->items[row + 5] != 0;
    if (pressed == pad_a && has_it) {
        play_choice_sound();
        take_weapon(row);
        show_weapon(row);
        equip_page_text(row);
        found_item = u8(nothing_found);
    } else if (moved && found_item != nothing_found) {
        found_item = u8(nothing_found);
        const s32 held = equip_code_to_entry(player().weapon);
        show_weapon(held);
        equip_page_text(held);
    }
}

void use_things(u16 pressed) {
    constexpr s32 lamp_row = 1, last_row = 2;
    // Health below 0 counts as 0, and the gauge works in tenths: health 7 is 70 on it.
    const s32 life = 10 * std::max<s32>(player().health, 0);
    if (shown_life[0] != life) { // the gauge fills first
        // Rises by 10 in each update, and input waits meanwhile: from 40 to 70 takes three
        // updates. A gauge that is too high drops to the right value in one.
        shown_life[0] = s16(std::min(shown_life[0] + 10, life));
        return;
    }
    if (pressed == pad_b) return go_back(Page::things);
    // Without any thing there is no row to act on; only B above and Start in `main_screen_update`
    // still work.
    if (*cursor == -1) return;
    const bool moved = (pressed == pad_up && status_select_prev(cursor, 0)) ||
                       (pressed == pad_down && status_select_next(cursor, last_row));
    if (moved) {
        play_cursor_sound();
        show_thing(*cursor);
    }
    if (pressed == pad_a && *cursor == lamp_row) {
        play_choice_sound();
        // The bit is flipped, so the same button allows the lamp and forbids it again; the text is
        // then written anew below.
        player().intents ^= Character::may_use_lamp;
    }
    if (moved || pressed == pad_a) status_page_text(*cursor);
}

void use_figures(u16 pressed) {
    if (pressed == pad_b) {
        cast_slot_dismiss(0);
        return go_back(Page::figures);
    }
    if (pressed == pad_a) return list_page_select(*cursor); // he shows himself once more
    if (!step_cursor(pressed, listed_figures - 1)) return;
    const u32 row = u32(*cursor);
    const FigurePlace& place = places_of_figures[row];
    // Headings are stored in hundredths: 22 becomes 0.22.
    show_figure(*cursor, u8(kinds_of_figures[row]), place.x, float(place.heading) / 100);
    list_page_text();
}

void use_page(Page page, u16 pressed) {
    switch (page) {
    case Page::top: return use_top(pressed);
    case Page::places: return use_places(pressed);
    case Page::weapons: return use_weapons(pressed);
    case Page::things: return use_things(pressed);
    case Page::figures: return use_figures(pressed);
    default: // ways out ask for a page that isn't there
        // Here one of these buttons among others is enough, unlike the exact comparisons of the
        // other pages.
        if (pressed & (pad_a | pad_b | pad_start)) main_screen_open_page(Page::closing);
    }
}

} // namespace

// --- pages -----------------------------------------------------------------------------------------------------------

void main_screen_load_page_art(Page page) {
    const auto load = [](u32 entry) { rom_archive_read_entry(page_art, two_d_art, entry); };
    switch (page) {
    case Page::places: return load(3);
    case Page::weapons: return load(1);
    case Page::things: return load(2);
    case Page::figures: return load(4);
    default: return;
    }
}

// Makes a page current for input and drawing and prepares its models and texts. Drawing is paused
// throughout, since art and scene change underneath it.
void main_screen_open_page(Page page) {
    page_with_input = page;
    drawing_pause();
    main_screen_load_page_art(page);
    // On closing the last page stays drawn until the fade has covered it.
    if (page != Page::closing) page_drawn = page;
    switch (page) {
    case Page::places: show_map(); break;
    case Page::weapons: {
        const bool is_about_item = found_item != nothing_found;
        // A found item is turned from its index into a weapon code first, and both cases then give
        // a row through `equip_code_to_entry`.
        const s32 weapon = is_about_item ? progress_index_to_code(found_item) : s32(player().weapon);
        *cursor = equip_code_to_entry(weapon);
        show_weapon(*cursor);
        equip_page_text(*cursor);
        equip_page_counts();
        break;
    }
    case Page::things:
        text_records_clear();
        *cursor = has_thing(0) ? 0 : has_thing(1) ? 1 : has_thing(2) ? 2 : -1;
        show_thing(*cursor);
        if (*cursor != -1) status_page_text(*cursor);
        break;
    case Page::figures:
        *cursor = 0;
        scene_view_select(no_scene);
        // The cast must exist before `show_figure` fills its slot 0.
        spawn_cast_characters(1);
        list_page_text();
        show_figure(0, CharacterKind::player, 12, 0.22f);
        break;
    case Page::closing:
        // B or Start on the first page comes here without `leave_map`, so the map is freed at this
        // point.
        map_display_free();
        screen_fade_start_black();
        break;
    // Makes the next `show_menu_screens` start a screen instead of reading a result.
    case Page::menu_screens: menu_screen_is_open = false; break;
    default: break;
    }
    drawing_resume();
}

void main_screen_return_to_top(Page from) {
    drawing_pause();
    main_screen_load_page_art(Page::places);
    show_map();
    page_with_input = page_drawn = Page::top;
    *cursor = s32(from) - 2;
    const u8 light = player_mode_bits.has(gauntlet_mode) ? 160 : 255; // practice has no figures to show
    for (const Ptr<Sprite2D> row : {Ptr<Sprite2D>(list_title), Ptr<Sprite2D>(selected_list_row)})
        sprite_set_rgba(row, light, light, light, 255);
    drawing_resume();
    text_records_clear();
}

// --- the object ------------------------------------------------------------------------------------------------------

bool spawn_main_screen_object() {
    const Ptr<ObjectSlot> object = object_alloc(3, 4, 256);
    if (!object) return false;
    object->update = callback<main_screen_update>;
    object->draw = callback<main_screen_draw>;
    object->role = keeper_role;
    object->drawable = true;
    object->enable_bits = mode_screen | screen_is_updated;
    object->record.as<ScreenRecord>()->in_use = 1;
    return true;
}

// Opens the screen, or for a found weapon or thing merely shows a text and leaves the mode alone.
// The order of the tests matters: a lock stops both, a running demo only the opening.
void start_screen_transition(Page page, s32 item) {
    constexpr u8 texts_about_items = 38;
    if (pause_screen_is_locked) return;
    // `item` indexes a table of 14 entries and must lie below that.
    if (page == Page::weapons || page == Page::things)
        return text_page_setup(texts_about_items, pages_about_items[u32(item)], 60);
    if (demo_counter != 0) return;

    if (page != Page::menu_screens) {
        sound_stop_effects(0);
        play_screen_sound(opening_sound);
    }
    page_with_input = page_drawn = Page::opening;
    // Must be read before the next line changes it. The high byte stays as it was until
    // `finish_opening` replaces the whole mode.
    mode_before = game_mode_bits;
    game_mode_bits = (game_mode_bits & 0xFF00) | screen_is_updated;
    screen_fade_start_black();
    screen_opener = u8(page);
    found_item = u8(item);
    stage_is_over = false;
    // The first page begins without the frame, other pages with it complete, so no frame fades in
    // on a page opened directly.
    frame_alpha = u8(page == Page::top ? 0 : 255);
    rumble_switch(false);
}
void open_menu_screen(MenuScreen screen) { start_screen_transition(Page::menu_screens, s32(screen)); }

void main_screen_update(Ptr<ObjectSlot> object) {
    constexpr s32 fade_step = 30;
    // Fades the frame out on the first page and in on the others. From 255 it takes nine updates:
    // eight steps reach 15, and the last is held at 0.
    if (page_drawn == Page::top) frame_alpha = u8(std::max(frame_alpha - fade_step, 0));
    else if (is_between(page_drawn, Page::places, Page::figures))
        frame_alpha = u8(std::min(frame_alpha + fade_step, 255));

    const Page page = page_with_input;
    switch (page) {
    case Page::opening: return finish_opening();
    case Page::closing: return finish_closing(object);
    case Page::closed: return leave();
    case Page::menu_screens: return show_menu_screens(object);
    default: break;
    }
    const u16 pressed = menu_pad_input(0, pad_up | pad_down);
    use_page(page, pressed);
    // Read again, since `use_page` may have changed it: a page that is already closing or has gone
    // to a menu screen must not be closed a second time by Start.
    const bool still_open = is_between(page_with_input, Page::top, Page::figures);
    if (still_open && pressed & pad_start && !screen_fade_active()) main_screen_open_page(Page::closing);
}

// Paints from the back forwards: ground, side columns, frame, then the page itself. It goes by
// `page_drawn`, which can differ from the page that takes input.
void main_screen_draw(Ptr<ObjectSlot>) {
    constexpr auto& list = main_gfx_pointer;
    const Page page = page_drawn;
    if (page == Page::opening) return;
    gfx_begin_2d(list);
    if (is_between(page, Page::weapons, Page::figures)) {
        sprite_set_depth(model_ground, -10000);
        sprite_set_scale(model_ground, 6, 6);
        sprite_set_rgba(model_ground, 41, 132, 132, 255);
        sprite_draw_at(list, model_ground, 144, 57);
    }
    if (page != Page::menu_screens) {
        // The hooks bracket the columns, and the edge is switched between the left and the right
        // one.
        hooks.hud_begin_draw();
        hooks.hud_set_edge(false);
        panel_draw_column(0, 0, 200, screen_height, 8, 41, 41, 255);
        hooks.hud_set_edge(true);
        panel_draw_column(250, 0, 200, screen_height, 66, 7, 7, 255);
        hooks.hud_end_draw();
        // Needed only while the frame isn't complete; at 255 this part is left out.
        if (frame_alpha != 255) frame_draw_teal();
    }
    // On the first page this draws the frame only while it is still fading away.
    if (frame_alpha != 0 && is_between(page, Page::top, Page::figures)) {
        frame_draw_bevel();
        frame_draw_red();
    }
    switch (page) {
    case Page::top: top_page_draw(); break;
    case Page::places: location_page_draw(); break;
    case Page::weapons: equip_page_draw(); break;
    case Page::things: status_page_draw(); break;
    case Page::figures: list_page_draw(); break;
    default: break;
    }
    gfx_end_2d(list);
}

void forget_screens() {
    menu_depth = screen_depth = 0;
    menu_fade = MenuFade::in;
    menu_alpha = 0;
    map_display_free();
    // The slots are only emptied, and the characters they pointed to aren't released here.
    for (u32 slot = 0; slot < cast_slot_limit; ++slot) {
        cast_characters[slot] = null;
        cast_frames_left[slot] = 0;
    }
}

s32 main_screen_debug_counter() {
    const u16 held = pad_input[1].held;
    // Counts at every call while a button is held, not once per press. With both held, A wins.
    if (held & (pad_a | pad_b)) debug_counter += held & pad_a ? 1 : -1;
    return debug_counter;
}

extern const std::span<const RoutineEntry> pause_screen_routines{
    routines<spawn_main_screen_object, start_screen_transition, main_screen_update, main_screen_draw,
             main_screen_open_page, main_screen_return_to_top, main_screen_load_page_art, main_screen_debug_counter>};

} // namespace game
