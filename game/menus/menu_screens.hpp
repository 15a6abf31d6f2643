/// Full screens behind menus: options, saved games, records, results. Each shows one menu; what is chosen there leads
/// to the next screen, and back again. The object that shows them lends its routines, as it does to menus.
#pragma once

#include "game/menus/menu_drawing.hpp"

namespace game {

enum class MenuScreen : s32 {
    options = 0,
    difficulties = 1,
    sound = 2,
    controls = 3,
    records = 4,
    paks = 5,
    match = 6,
    match_rules = 7,
    match_maps = 9,
    match_fighters = 11,
    load = 12,
    stage_results = 13,
    system = 14,
    pak_has_failed = 15,
    save = 16,
    match_results = 17,
    stages = 18,
    options_not_saved = 19,
    game_summary = 20,
    no_room = 21,
    no_room_for_options = 22,
    data_is_damaged = 23,
    none = -1,
};

/// Opens a screen over those that are open. The first one brings the room for pictures, texts and menus.
void menu_screen_step(MenuScreen screen, Ptr<ObjectSlot> host, Ptr<u8> room);
GUEST_ROUTINE(0x800E3BB8, menu_screen_step);
/// Goes back to the screen below. The host has its own routines again when there is none.
void menu_screen_pop();
GUEST_ROUTINE(0x800DDC58, menu_screen_pop);

inline constexpr Global<0x80112140, s32> screen_depth;
inline constexpr Global<0x80112144, Ptr<ObjectSlot>> screen_host;
inline constexpr GlobalArray<0x80178860, MenuScreen, 4> screen_stack;

// --- what screens consist of -----------------------------------------------------------------------------------------

inline constexpr Global<0x8011FCA0, MenuScreen> current_screen;
inline constexpr Global<0x8011FCB4, Ptr<u8>> screen_room;
inline constexpr Global<0x8011FCB8, Ptr<u8>> free_screen_room;
inline constexpr Global<0x8011FCCC, Callback<void()>> screen_update;
inline constexpr Global<0x8011FCD0, Callback<void()>> screen_draw;

/// Behind the title.
union TitleBand {
    u8 bytes[12];
    Field<0, s32> y;
    Field<4, s32> height;
    Inner<8, Colour> colour;
};
static_assert(fits(&TitleBand::y, &TitleBand::height, &TitleBand::colour));
inline constexpr Global<0x8011FCC0, TitleBand> title_band;

// Texts: the first one is the title.
inline constexpr Global<0x80112150, Ptr<TextRecord>> screen_items;
inline constexpr Global<0x80112154, s32> screen_item_count;

// --- steps -----------------------------------------------------------------------------------------------------------

bool menu_screen_enter(MenuScreen screen, MenuScreen from);
GUEST_ROUTINE(0x800E2AFC, menu_screen_enter);
Ptr<u8> menu_screen_items_alloc(Ptr<u8> room, s32 count);
GUEST_ROUTINE(0x800E2ACC, menu_screen_items_alloc);
void menu_screen_host_update(Ptr<ObjectSlot> host);
GUEST_ROUTINE(0x800E295C, menu_screen_host_update);
void menu_screen_host_draw(Ptr<ObjectSlot> host);
GUEST_ROUTINE(0x800E2A74, menu_screen_host_draw);

/// What follows when a screen's menu or dialog has closed.
void menu_screen_result_dispatch();
GUEST_ROUTINE(0x800DDCD8, menu_screen_result_dispatch);

void menu_screen_draw_panels();
GUEST_ROUTINE(0x800DDBD8, menu_screen_draw_panels);
void menu_screen_draw_dark_panels();
GUEST_ROUTINE(0x800E28A8, menu_screen_draw_dark_panels);
void menu_screen_draw_frame(); // title and texts
GUEST_ROUTINE(0x800DDACC, menu_screen_draw_frame);

inline constexpr Ptr<u8> match_screen_art(0x802D8400);
inline constexpr u32 match_screen_art_entry = 9;

// Segment 1 while places of matches are shown.
inline constexpr CartridgeOffset place_models_place{0x11CE10};
inline constexpr u32 place_models_size = 0x1C10;

// --- titles ----------------------------------------------------------------------------------------------------------

inline constexpr GlobalText<0x8011CA28, 8> options_title;
inline constexpr GlobalText<0x8011CA30, 12> difficulties_title;
inline constexpr GlobalText<0x8011CA3C, 8> sound_title;
inline constexpr GlobalText<0x8011CA44, 12> controls_title;
inline constexpr GlobalText<0x8011CA50, 16> paks_title;
inline constexpr GlobalText<0x8011CA60, 24> pak_dialog_title;
inline constexpr GlobalText<0x8011CA78, 8> match_title;
inline constexpr GlobalText<0x8011CA80, 8> match_rules_title;
inline constexpr GlobalText<0x8011CA88, 8> match_maps_title;
inline constexpr GlobalText<0x8011CA90, 12> match_fighters_title;
inline constexpr GlobalText<0x8011CA9C, 12> saved_games_title;
inline constexpr GlobalText<0x8011CAA8, 8> system_title;
inline constexpr GlobalText<0x8011CAB0, 8> match_results_title;
inline constexpr GlobalText<0x8011CAB8, 12> stages_title; // with the difficulty
inline constexpr GlobalText<0x8011CAC4, 12> records_title;

} // namespace game
