/// The front end: one object that runs everything between power-on and play. Logos, the title, demonstrations, the main
/// menu and its offshoots are states of it; other screens give control back to the state that it was left in.
#pragma once

#include "game/objects/object_pool.hpp"
#include "game/two_d/sprites.hpp"

namespace game {

enum class FrontEndState : u8 {
    power_on = 0,
    notes_begin = 1, // the files on controller paks
    pak_problems = 2,
    notes = 3,
    first_logo = 4,
    second_logo = 5,
    attract = 6, // chooses what is shown while nobody plays
    first_title_scene = 7,
    second_title_scene = 8,
    title_begins = 9,
    title = 10,
    pak_check = 11,
    main_menu = 12,
    new_game = 13,
    continue_menu = 14,
    options_closed = 15,
    match_prepared = 16,
    training = 17,
    gauntlet_chosen = 18,
    gauntlet = 19,
    arsenal_game = 20,
    one_hit_game = 21,
    match_menu = 22,
    matches = 30,
    continue_game = 31,
    match_begins = 32,
    match_over = 33,
    dialog = 36,
    last_checkpoint = 37, // all other numbers begin the main menu anew
};

union FrontEnd {
    enum Transition : u8 { none, plain, reloading };
    enum : u32 { highest_count = 0xFFFF };

    u8 bytes[20];
    Field<0x00, FrontEndState> state;
    Field<0x01, FrontEndState> target; // of the transition
    Field<0x02, u8> transition;
    Field<0x04, u32> counter;               // frames in this state
    Field<0x08, u32> delay;                 // frames before the state does anything
    Field<0x10, FrontEndState> title_scene; // shown last
};
static_assert(fits(&FrontEnd::state, &FrontEnd::target, &FrontEnd::transition, &FrontEnd::counter, &FrontEnd::delay,
                   &FrontEnd::title_scene));
inline constexpr Global<0x8010DBE8, FrontEnd> front_end;

bool spawn_front_end_object();
GUEST_ROUTINE(0x80091F18, spawn_front_end_object);
void front_end_update(Ptr<ObjectSlot> object);
GUEST_ROUTINE(0x800904E4, front_end_update);

/// The map where the title's scene takes place.
constexpr s16 title_scene_map(FrontEndState scene) { return scene == FrontEndState::first_title_scene ? 63 : 80; }

// --- going on to another state ---------------------------------------------------------------------------------------

void front_end_enter_state(FrontEndState state); // at once
GUEST_ROUTINE(0x8008EFFC, front_end_enter_state);
/// After a fade to black.
void front_end_request_state(FrontEndState state, u32 clear_menu);
GUEST_ROUTINE(0x8008EF94, front_end_request_state);
/// The same by way of a stage, with everything loaded anew. The front end goes on when the stage is left.
void front_end_request_reload_state(FrontEndState state);
GUEST_ROUTINE(0x8008F29C, front_end_request_reload_state);
void front_end_start_fade_out();
GUEST_ROUTINE(0x8008EF68, front_end_start_fade_out);

void front_end_restart_logos();
GUEST_ROUTINE(0x8008F260, front_end_restart_logos);
void title_setup();
GUEST_ROUTINE(0x800900E8, title_setup);
void front_end_init_state(); // as after power-on
GUEST_ROUTINE(0x8008EEE0, front_end_init_state);
void front_end_return_to_checkpoint();
GUEST_ROUTINE(0x8008EF18, front_end_return_to_checkpoint);

// --- before play -----------------------------------------------------------------------------------------------------

void start_demo_map(u32 map);
GUEST_ROUTINE(0x8008F37C, start_demo_map);
/// One player, or more against each other.
void set_play_mode(u32 players);
GUEST_ROUTINE(0x8008F2D8, set_play_mode);

// Demonstrations are played by a character of their own.
void demo_controls_set();
GUEST_ROUTINE(0x8008F318, demo_controls_set);
void demo_controls_restore();
GUEST_ROUTINE(0x8008F350, demo_controls_restore);
u8 first_players_controls(); // as he has set them, also during a demonstration

// --- menus -----------------------------------------------------------------------------------------------------------

union FrontEndMenu {
    u8 bytes[16];
    Field<0, s32> cursor;
};
inline constexpr Global<0x8011D754, FrontEndMenu> front_end_menu; // cleared with each change of state

// These go round at both ends.
void front_end_cursor_down(Ptr<s32> cursor, s32 last);
GUEST_ROUTINE(0x80090024, front_end_cursor_down);
void front_end_cursor_up(Ptr<s32> cursor, s32 last);
GUEST_ROUTINE(0x80090088, front_end_cursor_up);

// --- the way through logos, titles and demonstrations ----------------------------------------------------------------

union Attraction {
    enum : u32 { logos = 0, phases = 3 }; // two demonstrations lie between the logos

    u8 bytes[10];
    Field<0, u32> phase;
    Field<4, u32> next_demo;
    Field<8, u8> logos_must_be_seen;
    Field<9, u8> demo_follows; // with the next reload
};
static_assert(fits(&Attraction::phase, &Attraction::next_demo, &Attraction::logos_must_be_seen,
                   &Attraction::demo_follows));
inline constexpr Global<0x8010D590, Attraction> attraction;

// --- pictures --------------------------------------------------------------------------------------------------------

inline constexpr Ptr<u8> front_end_art(0x802D8400);      // what is shown now
enum FrontEndArt : u32 { title_art = 8, logo_art = 12 }; // in the archive of 2D art

/// The places in front_end_sprites that the game knows. Menus list the others.
enum FrontEndSprite : u32 {
    first_logo_sprite = 0,
    second_logo_sprite = 3,
    arsenal_sprite = 15,
    prompt_sprite = 18,
    one_hit_sprite = 22,
    gauntlet_sprite = 25,
    background_sprite = 29,
};
inline constexpr GlobalArray<0x8010D620, Sprite2D, 37> front_end_sprites;

void front_end_draw(Ptr<ObjectSlot> object);
GUEST_ROUTINE(0x80091C48, front_end_draw);

/// Three entries of a list that goes round, the selected one between its faded neighbours.
void draw_menu_carousel(Ptr<Ptr<DisplayCommand>> list, Ptr<Ptr<Sprite2D>> entries, s32 count, s32 selected, s32 top,
                        s32 row_height);
GUEST_ROUTINE(0x8008F43C, draw_menu_carousel);
inline constexpr Global<0x8010DCF0, s32> carousel_scroll; // how far it is still away from its rest
void draw_menu_column(Ptr<Ptr<DisplayCommand>> list, Ptr<Ptr<Sprite2D>> entries, s32 count, s32 selected, s32 top,
                      s32 row_height);
GUEST_ROUTINE(0x8008FF34, draw_menu_column);

} // namespace game
