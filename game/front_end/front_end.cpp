/*
 * Runs everything outside play as one state machine: logos, title, demonstrations, menus,
 * questions about the paks, and the way into stages and matches. `front_end_update` counts the
 * frames, waits while a fade holds things up, carries out a requested transition or otherwise lets
 * `step` act on the current state. A state changes in one of three ways: by plain assignment, by
 * `front_end_enter_state`, which also clears menu and texts, or by a request that fades out first.
 * A reloading request leaves for a stage, and its target is the state in which the front end
 * resumes afterwards. The cursor, the counter and the mode bits are shared by nearly all states,
 * so the order in which they are reset and set matters.
 */
#include "game/front_end/front_end.hpp"

#include "game/boot/boot.hpp"
#include "game/events/game_flags.hpp"
#include "game/front_end/main_menu.hpp"
#include "game/front_end/title_codes.hpp"
#include "game/graphics/frame.hpp"
#include "game/graphics/graphics_tasks.hpp"
#include "game/menus/dialog.hpp"
#include "game/menus/menu_controls.hpp"
#include "game/menus/menu_screens.hpp"
#include "game/menus/menus.hpp"
#include "game/objects/screen_record.hpp"
#include "game/player/stick.hpp"
#include "game/saves/note_list.hpp"
#include "game/saves/pak_dialogs.hpp"
#include "game/sound/music_tracks.hpp"
#include "game/sound/requests.hpp"
#include "game/stage/options.hpp"
#include "game/stage/pad_reading.hpp"
#include "game/stage/progress.hpp"
#include "game/stage/stage_steps.hpp"
#include "game/stage/stages.hpp"
#include "game/system/archives.hpp"
#include "game/two_d/fade.hpp"
#include "game/two_d/text.hpp"
#include "game/upward_calls.hpp"
#include "game/versus/match.hpp"
#include "game/versus/match_settings.hpp"

namespace game {
namespace {

using State = FrontEndState;

// What the screen is cleared with, as two pixels.
enum Ground : u32 { blue_ground = 0x4AD94AD9, white_ground = 0xFFFFFFFF, black_ground = 0x00010001 };

void load_art(FrontEndArt art) {
    wait_for_graphics_tasks(); // the last frame may still be drawn from what was there
    rom_archive_read_entry(front_end_art, two_d_art, art);
}
void list_main_menu() { last_main_menu_entry = main_menu_build_list(); }
// The cursor is among these words, so whoever wants it at a certain entry has to set it after the
// clearing.
void clear_menu_words() { fill_memory(front_end_menu.address, 0, sizeof(FrontEndMenu)); }
bool start_is_held() { return pad_input[0].held.has(pad_start); }

constexpr s32 yes = s32(MenuLabel::yes);

void say_that_it_failed(s32 y = 72, PakPage page = pak_failed) {
    open_pak_dialog(y, page, asks_menu_1 | holds_world, 156);
}
void say_that_it_worked(PakPage page) {
    // Paks are counted from 0 inside and shown from 1.
    shown_pak = u8(save_pak + 1);
    open_pak_dialog(102, page, closes_by_itself | holds_world, 0);
}

// --- new games -------------------------------------------------------------------------------------------------------

constexpr u8 special_modes = one_hit_mode | arsenal_mode;

// Sets up a game of the chosen kind but doesn't start it: `begin_first_stage` does that, perhaps
// only after the player has been asked about saved games.
void prepare_new_game(u8 special_mode) {
    frames_before_stage = 0;
    new_game_reset();
    set_play_mode(1);
    // Has to come after `set_play_mode`, which overwrites all mode bits.
    player_mode_bits |= special_mode;
    const auto& difficulty = stage_progress->difficulty;
    difficulty = options->difficulty;
    if (special_mode == one_hit_mode) {
        // This mode has a fixed difficulty, whatever the options say.
        difficulty = 2;
    } else if (special_mode == arsenal_mode) {
        const auto& items = stage_progress->items;
        items[StageProgress::shots_of_weapon_1] = 20;
        items[StageProgress::shots_of_weapon_2] = 20;
        items[StageProgress::shots_of_weapon_20] = 7;
        items[StageProgress::shots_of_weapon_3] = 4;
        difficulty = options->arsenal_difficulty;
    }
    // Looks at the final difficulty, after the special modes have had their say. So the arsenal
    // game can get the magazine by its own setting, and the one-hit game can't.
    if (difficulty == 0) stage_progress->items[StageProgress::large_magazine] = 1;
    restarting = false;
}

void begin_first_stage() {
    options->last_slot = 0;
    leave_screen(0, 1);
}

enum class Saved { none, some, unreadable };

/// Whether the pak has a game of the chosen kind.
Saved look_for_saved_game() {
    pak_probe_channel(save_pak);
    if (!pak_read_slots(save_pak)) return Saved::unreadable;
    for (s32 i = 0; i < save_slot_count; ++i) {
        const SaveSlot& slot = save_slots[i];
        // Compares only the bits of the special modes: the exclusive or leaves a bit where the two
        // differ. A one-hit game in the slot doesn't count for a plain new game, nor the other way
        // round. A slot without played frames is empty.
        if (slot.frames != 0 && ((slot.player_mode ^ player_mode_bits) & special_modes) == 0) return Saved::some;
    }
    return Saved::none;
}

void begin_new_game(State state) {
    // The mode must be set before the pak is searched, because `look_for_saved_game` compares the
    // slots with it.
    prepare_new_game(state == State::one_hit_game   ? u8(one_hit_mode)
                     : state == State::arsenal_game ? u8(arsenal_mode)
                                                    : u8(0));
    // An unreadable pak leads to the menu too. The player hears of the trouble there, when he
    // chooses to load.
    if (save_pak == no_pak || look_for_saved_game() == Saved::none) begin_first_stage();
    else front_end->state = State::continue_menu;
    front_end_menu->cursor = 0;
}

// --- logos, titles and demonstrations --------------------------------------------------------------------------------

void power_on() {
    screen_fade_start(fade_to_picture);
    front_end_menu->cursor = 0;
    title_background = blue_ground;
    load_art(logo_art);
    // START held at power-on opens the way to the pak repair and the note manager; otherwise the
    // logos come as usual.
    if (start_is_held()) {
        problem_pak = 0;
        front_end->state = pak_report_next_problem() ? State::pak_problems : State::notes_begin;
    } else {
        front_end->state = State::attract;
    }
}

void report_paks() {
    // After a repair the number stays, so the same pak is looked at again. Any other answer moves
    // on to the next one.
    if (dialog_page == pak_is_damaged && dialog_choice == yes) pak_repair_channel(u32(problem_pak));
    else ++problem_pak;
    if (!pak_report_next_problem()) front_end->state = State::notes_begin;
}
void open_notes() {
    shown_notes = 0;
    // If the manager can't be opened, the front end goes on as if nobody had asked for it.
    front_end->state = note_manager_open() ? State::notes : State::attract;
}

/// START leads to the title, once the logos have been seen.
bool skip_logos() {
    if (attraction->logos_must_be_seen || !start_is_held()) return false;
    // Counts as if the first title scene had been shown, so the next turn of the logos phase
    // brings the second one.
    front_end->title_scene = State::first_title_scene;
    front_end_request_state(State::title_begins, true);
    return true;
}

void show_first_logo() {
    if (skip_logos()) return;
    // The later limit is asked first. From 150 on the picture goes black, and from 180 on the
    // second logo takes over with its count at zero; asked the other way round, the second case
    // would never be reached.
    if (front_end->counter > 179) {
        front_end->state = State::second_logo;
        front_end->counter = 0;
        title_background = black_ground;
        screen_fade_start(fade_to_picture);
    } else if (front_end->counter > 149) {
        screen_fade_start_black();
    }
}

void show_second_logo() {
    if (skip_logos() || front_end->counter < 150) return;
    front_end_request_state(State::first_title_scene, true);
    // Both logos have now been shown in full, so from the next time on START can skip them.
    attraction->logos_must_be_seen = false;
}

// Chooses what runs while nobody plays. In the logos phase the two title scenes take turns: after
// the first comes the second, after the second the logos again, which lead back to the first. In
// the other phases a demonstration runs. Each call moves one phase on and wraps around.
void attract() {
    // A reference, so the steps below change the stored number, and the next demonstration is
    // another one.
    const auto& next = attraction->next_demo;
    if (attraction->phase != Attraction::logos) {
        // A map of 0 marks the end of the list, and the list starts over.
        if (demo_maps[next] == 0) next = 0;
        start_demo_map(demo_maps[next]);
        ++next;
    } else if (front_end->title_scene == State::first_title_scene) {
        front_end->state = State::second_title_scene;
    } else {
        load_art(logo_art);
        front_end_restart_logos();
    }
    front_end->counter = 0;
    attraction->phase = (attraction->phase + 1) % Attraction::phases;
}

// A title scene runs as a stage with a map of its own. It leaves through a reload, and the title
// itself begins when the stage is over.
void begin_title_scene(State scene) {
    new_game_reset();
    set_play_mode(1);
    stage_data_index = scene == State::first_title_scene ? 22 : 39;
    current_map = title_scene_map(scene);
    front_end->title_scene = scene;
    front_end_request_reload_state(State::title_begins);
}

// --- the title -------------------------------------------------------------------------------------------------------

void show_title() {
    constexpr u32 longest_wait = 300;
    const u16 pressed = menu_pad_input(0, 0), held = pad_input[0].held;
    // Codes are followed by the buttons held, every frame, while the choice below depends on those
    // newly pressed.
    follow_codes(held);
    if (pressed & (pad_a | pad_start)) {
        // The codes must be finished before the menu is entered, because `front_end_enter_state`
        // unlocks there what they promise.
        finish_codes();
        play_choice_sound();
        // Once a pak has been chosen, the paks aren't checked again on the way to the menu.
        if (save_pak != no_pak) return front_end_enter_state(State::main_menu);
        front_end->state = State::pak_check;
        problem_pak = 0;
    } else if (front_end->counter >= longest_wait) {
        front_end_request_state(State::attract, true);
        // A code that was begun doesn't carry over to the next time the title is shown.
        forget_codes();
    }
}

void check_paks() {
    // Set before anything is looked at, so that the next step goes to `answer_dialog`.
    front_end->state = State::dialog;
    if (pak_report_next_problem()) return;
    problem_pak = 0;
    pak_startup_check();
}

// --- menus -----------------------------------------------------------------------------------------------------------

/// Moves the cursor, and says whether an entry was chosen. More than one button at a time does nothing.
bool choose(u16 pressed, s32 last_entry) {
    // The cursor is the first word of the menu data. The buttons are compared as a whole, not bit
    // by bit, which is why two at a time match nothing.
    const Ptr<s32> cursor(front_end_menu.address);
    if (pressed == pad_up) front_end_cursor_up(cursor, last_entry);
    if (pressed == pad_down) front_end_cursor_down(cursor, last_entry);
    if (pressed != pad_start && pressed != pad_a) return false;
    play_choice_sound();
    return true;
}
void go_back_to(State state, s32 cursor) {
    play_back_sound();
    front_end_enter_state(state);
    // Must follow the change of state, which puts the cursor back to 0.
    front_end_menu->cursor = cursor;
}

void show_main_menu() {
    constexpr u32 longest_wait = 3601; // a minute
    const u16 pressed = menu_pad_input(0, pad_up | pad_down);
    if (pressed) {
        // Any input that arrives starts the wait anew; only an untouched menu falls back to the
        // title.
        front_end->counter = 0;
        front_end->delay = 0;
    } else if (front_end->counter >= longest_wait) {
        front_end->state = State::title_begins;
    }
    if (pressed == pad_b) return go_back_to(State::title_begins, 0);
    if (!choose(pressed, last_main_menu_entry)) return;

    const s32 entry = front_end_menu->cursor;
    switch (entry) {
    case new_game_entry: front_end->state = State::new_game; break;
    case match_entry:
        front_end_menu->cursor = 0;
        front_end->state = State::match_menu;
        break;
    case options_entry:
        // The state is the one for afterwards: when the options screen gives control back, the
        // front end goes on with `options_closed`. Stages and matches are chosen in the same way.
        front_end->state = State::options_closed;
        open_menu_screen(MenuScreen::options);
        break;
    case training_entry: front_end->state = State::training; break;
    default:
        // Entries past the table lead nowhere, and the menu stays.
        if (entry >= s32(main_menu_entries.count)) return;
        // The unlocked entries follow the fixed ones, and each has the number of its state as its
        // id. So what is chosen there can be entered without a case of its own here.
        front_end->state = main_menu_extra_entry_id(entry - first_unlocked_entry);
        if (front_end->state == State::gauntlet) stage_progress->stage = no_stage;
    }
}

void show_continue_menu() {
    const u16 pressed = menu_pad_input(0, pad_up | pad_down);
    if (pressed == pad_b) return go_back_to(State::main_menu, new_game_entry);
    if (!choose(pressed, continue_menu_entries.count - 1)) return;

    const auto begin_anew = [] { // a won game may have been looked at before
        // The special mode is read from the mode bits before the call, since the function clears
        // them. This way a new game stays of the kind that was chosen in the main menu.
        prepare_new_game(player_mode_bits & special_modes);
        begin_first_stage();
    };
    // The second entry begins a new game; the first one goes on to load.
    if (front_end_menu->cursor == 1) return begin_anew();
    // The pak is read again, as it may have been changed or pulled out since the menu was opened.
    switch (look_for_saved_game()) {
    case Saved::none: return begin_anew();
    case Saved::some: return front_end_request_state(State::continue_game, false);
    case Saved::unreadable: break;
    }
    const u32 status = pak_statuses[save_pak];
    // Damaged data is reported only when the status of the pak itself is one of these two and its
    // options block fails the test. In all other cases the pak gets the blame.
    if ((status == 0 || status == 2) && !pak_verify_options_block(save_pak)) {
        say_that_it_failed(92, data_is_damaged);
    } else {
        shown_pak = u8(save_pak + 1);
        say_that_it_failed();
    }
}

void show_match_menu() {
    const u16 pressed = menu_pads_input(pad_up | pad_down);
    if (pressed == pad_b) return go_back_to(State::main_menu, match_entry);
    if (!choose(pressed, match_menu_entries.count - 1)) return;

    for (u32 i = 0; i < match_results.count; ++i) match_results[i] = 0;
    // The first entry is for two players, so cursor 2 means four. `return_from_match_screen`
    // reckons the other way to find the entry again.
    set_play_mode(u32(front_end_menu->cursor) + 2);
    front_end->state = State::match_prepared;
    music_track_request(menu_track);
    open_menu_screen(MenuScreen::match);
}

// --- play of other kinds ---------------------------------------------------------------------------------------------

void begin_training() {
    // Prepares the training map as a game for one player, with the first ten game fields at 0.
    // Afterwards the front end resumes at the title.
    current_map = training_map;
    stage_data_index = 1;
    new_game_reset();
    set_play_mode(1);
    for (u32 field = 0; field < 10; ++field) game_field_set(field, 0);
    escape_sprites_load();
    front_end_request_reload_state(State::title_begins);
}

void leave_gauntlet_screen() {
    // Anything but a chosen stage means going back. The title is set up again, and the cursor goes
    // to the first of the unlocked entries once the change of state has cleared it.
    if (menu_result != s32(MenuLabel::stage)) {
        title_setup();
        front_end_enter_state(State::main_menu);
        front_end_menu->cursor = first_unlocked_entry;
        return;
    }
    frames_before_stage = 0;
    stage_progress->difficulty = options->gauntlet_difficulty;
    if (stage_progress->difficulty == 0) stage_progress->items[StageProgress::large_magazine] = 1;
    set_play_mode(1);
    game_flag_set(plain_ending_flag, false);
    game_flag_set(second_ending_flag, false);
    game_flag_set(practises_flag, true);
    // Added after `set_play_mode`, which would wipe it out. `last_checkpoint` looks at this bit to
    // decide where a game resumes.
    player_mode_bits |= gauntlet_mode;
    // With this target the player comes back to the list of stages after play, not to the title.
    front_end_request_reload_state(State::gauntlet);
}

void return_from_match_screen() {
    if (menu_result == s32(MenuLabel::begin_match)) {
        front_end->state = State::match_begins;
        return;
    }
    front_end->counter = 0;
    front_end->delay = 0;
    music_fade_out();
    front_end->state = State::match_menu;
    // Puts the cursor on the number of players chosen before: with three players it is entry 1.
    front_end_menu->cursor = player_count - 2;
    load_art(title_art);
}

void begin_match() {
    versus_match_setup();
    new_game_reset();
    stage_progress->items[StageProgress::rounds_won] = 0;
    // When the stage is over, the front end resumes in `match_over`, where `judge_match` reads the
    // outcome.
    front_end_request_reload_state(State::match_over);
}

// Decides where a finished match leads. The next round goes straight back to `begin_match` and
// keeps the number of players; the settings screen does so too, but its mode bits are set anew.
// After the end of the match the game is for one player again. With any other outcome the state
// stays, and the next step judges again.
void judge_match() {
    attraction->phase = Attraction::logos;
    flow_settings_restore();
    switch (match_outcome) {
    case MatchOutcome::over:
        front_end->state = State::title_begins;
        title_setup();
        flow_reset_counters();
        set_play_mode(1);
        break;
    case MatchOutcome::next_round: front_end->state = State::match_begins; break;
    case MatchOutcome::to_settings:
        flow_reset_counters();
        set_play_mode(player_count);
        front_end->state = State::matches;
        music_track_request(menu_track);
        open_menu_screen(MenuScreen::match);
        break;
    default: break;
    }
}

// --- dialogs ---------------------------------------------------------------------------------------------------------

void look_at_next_pak() {
    ++problem_pak;
    front_end_enter_state(State::pak_check);
}

// Goes by the page that was shown last. Those about damage or another device walk through the paks
// one after the other; the messages of success lead to the main menu, and those of lost or missing
// data back to the title.
void answer_dialog() {
    const s32 choice = dialog_choice;
    switch (dialog_page) {
    case pak_is_damaged:
        if (choice != yes) return look_at_next_pak();
        // `problem_pak` isn't raised here, so the check that follows still has the number of the
        // repaired pak.
        pak_repair_channel(u32(problem_pak));
        return front_end_enter_state(State::pak_check);
    case pak_failed:
    case other_device_there: return look_at_next_pak();

    case no_pak_there:
    case no_room_on_pak: return front_end_enter_state(choice == yes ? State::main_menu : State::title_begins);

    case game_was_loaded:
    case game_was_saved:
    case file_was_made:
    case pak_was_repaired: return front_end_enter_state(State::main_menu);
    case file_was_not_made:
    case data_is_damaged: return front_end_enter_state(State::title_begins);

    case choose_pak_for_file:
        // On these two pages the choice isn't a label but the result of what was tried with the
        // pak, and it decides which message comes next.
        if (choice == pak_is_fine) return say_that_it_worked(file_was_made);
        screen_fade_start(fade_to_picture);
        return say_that_it_failed(72, choice == no_room_for_options ? file_was_not_made : pak_failed);
    case choose_pak_to_load:
        if (choice == pak_is_fine) return say_that_it_worked(game_was_loaded);
        screen_fade_start(fade_to_picture);
        return choice == options_are_damaged ? say_that_it_failed(92, data_is_damaged) : say_that_it_failed();
    }
}

// --- each frame ------------------------------------------------------------------------------------------------------

void step(State state) {
    switch (state) {
    case State::power_on: return power_on();
    case State::notes_begin: return open_notes();
    case State::pak_problems: return report_paks();
    case State::notes: return note_manager_step();
    case State::first_logo: return show_first_logo();
    case State::second_logo: return show_second_logo();
    case State::attract: return attract();
    case State::first_title_scene:
    case State::second_title_scene: return begin_title_scene(state);
    case State::title_begins:
        title_setup();
        music_track_request(title_track); // its scene ended with the stage, and so did the tune
        front_end->state = State::title;
        return;
    case State::title: return show_title();
    case State::pak_check: return check_paks();

    case State::main_menu: return show_main_menu();
    case State::new_game:
    case State::arsenal_game:
    case State::one_hit_game: return begin_new_game(state);
    case State::continue_menu: return show_continue_menu();
    // The state is set back first, so that closing the load screen without loading leads to the
    // question again.
    case State::continue_game: front_end->state = State::continue_menu; return open_menu_screen(MenuScreen::load);
    case State::options_closed:
        front_end_enter_state(State::main_menu);
        front_end_menu->cursor = options_entry;
        return;
    case State::training: return begin_training();
    case State::gauntlet:
        open_menu_screen(MenuScreen::stages);
        front_end->state = State::gauntlet_chosen;
        return;
    case State::gauntlet_chosen: return leave_gauntlet_screen();

    case State::match_menu: return show_match_menu();
    // Lets one step pass before the result of the match screen is read.
    case State::match_prepared: front_end->state = State::matches; return;
    case State::matches: return return_from_match_screen();
    case State::match_begins: return begin_match();
    case State::match_over: return judge_match();

    case State::dialog: return answer_dialog();
    case State::last_checkpoint:
        // The reset comes first; after the restoring it would wipe out what was restored.
        new_game_reset();
        checkpoint_state_restore();
        return front_end_request_reload_state(player_mode_bits.has(gauntlet_mode) ? State::gauntlet
                                                                                  : State::title_begins);
    default: // there is no such state
        list_main_menu();
        front_end->state = State::main_menu;
    }
}

/// Leaves the title for a stage. The main thread begins with it as soon as it is told, so that comes last.
void reload(State target) {
    // Nothing of the front end may go on running for the frame while the stage's data takes over.
    set_frame_routine(null);
    if (attraction->demo_follows) {
        demo_counter = 1;
        // Used up here, so it marks only this one stage as a demonstration.
        attraction->demo_follows = false;
    }
    music_fade_out();
    load_stage_common_data();
    game_mode_bits = mode_play | play_is_updated;
    // Only notes where to resume. The mode bits are already those of play, and the front end's
    // object is enabled for the title, so the state isn't stepped until the title mode is back.
    front_end_enter_state(target);
    game_mode_request = enter_stage;
}

/// Fades hold everything up for a moment, but not who presses START at the title: then it stays.
bool is_held_up() {
    if (front_end->counter >= front_end->delay) return false;
    // START at the title takes the pending transition back and brightens the picture again. The
    // title is then stepped in this same frame.
    if (front_end->state != State::title || !(input_pressed[0] & pad_start)) return true;
    front_end->transition = FrontEnd::none;
    front_end->delay = 0;
    screen_fade_start(fade_to_picture);
    return false;
}

} // namespace

void front_end_update(Ptr<ObjectSlot>) {
    // Stops at the highest count instead of wrapping around to 0, which would look like a new
    // beginning to the states that wait.
    if (front_end->counter < FrontEnd::highest_count) ++front_end->counter;
    if (is_held_up()) return;
    const u8 transition = front_end->transition;
    // Taken out before it is carried out, since a step may request the next transition, and that
    // one must not be erased.
    front_end->transition = FrontEnd::none;
    switch (transition) {
    case FrontEnd::none: return step(front_end->state);
    // Only the state changes now; its first step comes with the next frame.
    case FrontEnd::plain: front_end->state = front_end->target; return;
    case FrontEnd::reloading: return reload(front_end->target);
    }
}

bool spawn_front_end_object() {
    const Ptr<ObjectSlot> object = object_alloc(3, 4, 256);
    if (!object) return false;
    object->role = keeper_role;
    object->record.as<ScreenRecord>()->in_use = 4;
    object->drawable = true;
    // Ties the object to the title mode, so it rests during play and finds its state unchanged
    // later.
    object->enable_bits = mode_title | title_is_updated;
    object->update = callback<front_end_update>;
    object->draw = callback<front_end_draw>;
    return true;
}

// --- going on to another state ---------------------------------------------------------------------------------------

void front_end_enter_state(State state) {
    front_end->state = state;
    clear_menu_words();
    text_records_clear();
    if (state == State::main_menu) {
        constexpr u16 channel = 4, shot = 55;
        // Has to come before the list is built, or what was just unlocked would be missing from
        // it.
        if (unlock_what_codes_promise()) sound_play(channel, shot, 127, 64, 12);
        list_main_menu();
        front_end->counter = 0;
        front_end->delay = 0;
        music_fade_out();
    } else if (state == State::matches) {
        music_track_request(menu_track);
    }
}

void front_end_start_fade_out() {
    front_end->counter = 0;
    // The counter rises before it is compared, so 14 updates are held up and the 15th carries out
    // the transition.
    front_end->delay = 15;
    screen_fade_start_black();
}
// Only notes what is to come. The old state stays in force until the fade is over, which is why
// START can still take it back at the title.
static void request(State state, FrontEnd::Transition transition) {
    text_records_clear();
    front_end->transition = transition;
    front_end->target = state;
}
void front_end_request_state(State state, u32 clear_menu) {
    request(state, FrontEnd::plain);
    // Without this the cursor keeps its place, as it should for a screen that returns to the same
    // menu.
    if (clear_menu) clear_menu_words();
    front_end_start_fade_out();
}
void front_end_request_reload_state(State state) {
    request(state, FrontEnd::reloading);
    front_end_start_fade_out();
}

void front_end_restart_logos() {
    front_end->counter = 0;
    text_records_clear();
    screen_fade_start(fade_to_picture);
    title_background = white_ground;
    front_end_enter_state(State::first_logo);
}

// Restores picture, art and menu list of the title but doesn't touch the state; callers set it
// themselves.
void title_setup() {
    screen_fade_start(fade_to_picture);
    title_background = black_ground;
    load_art(title_art);
    front_end->counter = 0;
    list_main_menu();
    text_records_clear();
}

void front_end_init_state() {
    attraction->logos_must_be_seen = true;
    front_end->state = State::attract;
    // With the second scene noted as shown and the phase at the logos, the first call of `attract`
    // begins with the logos.
    front_end->title_scene = State::second_title_scene;
    attraction->phase = Attraction::logos;
    attraction->next_demo = 0;
}
void front_end_return_to_checkpoint() {
    if (demo_counter == 0) front_end->state = State::last_checkpoint; // nobody goes on with a demonstration
}

// --- before play -----------------------------------------------------------------------------------------------------

void start_demo_map(u32 map) {
    demo_counter = 1;
    set_current_map(u8(map));
    new_game_reset();
    set_play_mode(1);
    stage_progress->difficulty = 0;
    // Must come before the reload, so that the demonstration starts with its own button layout and
    // the player's choice is kept aside.
    demo_controls_set();
    front_end_request_reload_state(State::title_begins);
}

void set_play_mode(u32 players) {
    player_count = u8(players);
    // One bit stands for each number of players: 3 gives 1 << 2, which is 4. All other mode bits
    // are lost, so special modes are added afterwards. The number must be at least 1.
    player_mode_bits = u8(1 << (players - 1));
}

// What the first player had chosen, kept while a demonstration uses his option for its own layout.
static constexpr Global<0x8011D77C, u8> kind_before_demo;
static void set_first_player_kind(u8 kind) {
    options->control_options[0] = kind;
    // The option alone changes nothing in play; the button assignment has to be set again from it.
    player_button_assignment_set(0);
}
void demo_controls_set() {
    constexpr u8 demo_kind = 20;
    // Saved before it is overwritten. Each call needs its `demo_controls_restore` before the next
    // one, or the demonstration's kind would be saved as the player's.
    kind_before_demo = options->control_options[0];
    set_first_player_kind(demo_kind);
}
void demo_controls_restore() { set_first_player_kind(kind_before_demo); }
u8 first_players_controls() {
    // During a demonstration the option holds a borrowed value, so the player's own choice comes
    // from the saved one.
    return demo_counter != 0 ? kind_before_demo.value() : options->control_options[0].value();
}

// --- menus -----------------------------------------------------------------------------------------------------------

static void move_cursor(Ptr<s32> cursor, s32 to, s32 scroll) {
    *cursor = to;
    // Only the main menu turns like a carousel; the sign gives the direction, and other menus just
    // move their cursor.
    if (front_end->state == State::main_menu) carousel_scroll = scroll;
    play_cursor_sound();
}
// Both directions wrap around: with a last entry of 3, down from 3 leads to 0, and up from 0 to 3.
void front_end_cursor_down(Ptr<s32> cursor, s32 last) { move_cursor(cursor, *cursor == last ? 0 : *cursor + 1, 14); }
void front_end_cursor_up(Ptr<s32> cursor, s32 last) { move_cursor(cursor, *cursor == 0 ? last : *cursor - 1, -14); }

extern const std::span<const RoutineEntry> front_end_routines{
    routines<spawn_front_end_object, front_end_update, front_end_enter_state, front_end_request_state,
             front_end_request_reload_state, front_end_start_fade_out, front_end_restart_logos, title_setup,
             front_end_init_state, front_end_return_to_checkpoint, start_demo_map, set_play_mode, demo_controls_set,
             demo_controls_restore, front_end_cursor_down, front_end_cursor_up>};

} // namespace game
