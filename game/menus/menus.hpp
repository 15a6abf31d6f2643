/// Menus: boxes of lines over whatever an object shows, one opened over the other. The object lends its routines to
/// them until the last one has closed; then `menu_result` says what was chosen.
///
///     menu_open(MenuId::options, object, room, -1, -1, 0);
///
/// Which menus there are, and what their lines are, stands in one table in menus.cpp; menu_choices.cpp tells what
/// happens when a line is chosen.
#pragma once

#include "game/menus/menu_controls.hpp"
#include "game/menus/menu_labels.hpp"
#include "game/objects/object_pool.hpp"

namespace game {

enum class MenuId : s32 {
    go_on_question, // for who has died
    ok,
    yes_no,
    load_or_save,
    difficulty,
    match_pause,
    match_end,
    options,
    difficulties,
    sound,
    difficulty_value,
    level,
    output,
    players,
    controls_of_player, // beside the players
    aiming,
    grip,
    looking,
    camera,
    buttons,
    paks,
    match,
    rules_for_two,
    rules_for_more,
    maps_for_two,
    maps_for_more,
    minutes,
    thousands,
    slots_to_load,
    save_question,
    pak_to_load,
    pak_to_save,
    system,
    own_controls,
    quit_question,
    any_button, // shows nothing
    slots_to_save,
    results_of_two,
    results_of_more,
    parts,
    stages, // beside the parts
    records,
    overwrite_question,
    none,
};

union MenuItem {
    enum Style : s32 { normal, unavailable, title };

    u8 bytes[184];
    Field<0x00, MenuLabel> label;
    Field<0x04, s32> columns;
    Array<0x08, s32, 2> widths;
    Field<0x10, s32> height;
    Field<0x14, s32> x; // in the menu
    Field<0x18, s32> y;
    Field<0x1C, s32> style;
    Field<0x20, u32> selectable;
    Array<0x24, Ptr<char>, 2> strings;
    Array<0x2C, TextRecord, 2> texts;
    Field<0xB4, s32> value;
};
static_assert(fits(&MenuItem::label, &MenuItem::columns, &MenuItem::widths, &MenuItem::height, &MenuItem::x,
                   &MenuItem::y, &MenuItem::style, &MenuItem::selectable, &MenuItem::strings, &MenuItem::texts,
                   &MenuItem::value));

/// Its lines follow, and behind them the images of their texts.
union MenuRecord {
    enum LineStyle : u8 { joined, apart, panel, invisible }; // panels only show something

    u8 bytes[0x28];
    Field<0x00, MenuId> id;
    Field<0x04, s32> cursor; // -1 is none
    Field<0x08, s32> x;
    Field<0x0C, s32> y;
    Field<0x10, s32> width;
    Field<0x14, s32> height;
    Field<0x18, s32> count;
    Field<0x1C, s32> parameter;
    Field<0x20, Ptr<u8>> end; // of the images
    Field<0x24, u8> pads;     // a bit for each that counts
    Field<0x25, u8> focus;
    Field<0x26, u8> may_go_back;
    Field<0x27, u8> line_style;

    Ptr<MenuItem> items() const { return (pointer_to(*this) + 1).as<MenuItem>(); }
    MenuItem& item(s32 line) const { return items()[line]; }
    MenuItem& selected() const { return item(cursor); }
};
static_assert(fits(&MenuRecord::id, &MenuRecord::cursor, &MenuRecord::x, &MenuRecord::y, &MenuRecord::width,
                   &MenuRecord::height, &MenuRecord::count, &MenuRecord::parameter, &MenuRecord::end, &MenuRecord::pads,
                   &MenuRecord::focus, &MenuRecord::may_go_back, &MenuRecord::line_style));

/// What `menu_result` says when it isn't the label of the chosen line.
enum MenuResult : s32 {
    nothing_was_chosen = 0,
    slot_was_loaded = 74,
    slots_follow = 75,
    pak_is_fine = 78,
    stage_is_quit = 79,
    pak_has_failed = 80,
    slot_was_saved = 81,
    menus_are_left = 97,
    won_game_was_loaded = 98,
    look_again = 99,
    slots_have_failed = 100,
    slots_are_damaged = 101,
    options_are_damaged = 102,
    no_room_for_options = 103,
    no_room_for_slots = 104,
};

/// Opens a menu; -1 puts it into the middle, of the screen or of the menu below. What `parameter` is depends on the
/// menu: mostly the line under the cursor. Returns where the next menu's record can lie.
Ptr<MenuRecord> menu_open(MenuId id, Ptr<ObjectSlot> host, Ptr<MenuRecord> menu, s32 x, s32 y, s32 parameter);
GUEST_ROUTINE(0x800DB8F0, menu_open);

/// The last menu fades out first.
void menu_close_top(Ptr<ObjectSlot> host);
GUEST_ROUTINE(0x800D75F8, menu_close_top);
void menu_close_all();
GUEST_ROUTINE(0x800D74D0, menu_close_all);
/// At once. A script that waits for it goes on.
void menu_close_and_dispatch(Ptr<ObjectSlot> host, u32 wait_id);
GUEST_ROUTINE(0x800D7564, menu_close_and_dispatch);

// --- the open menus --------------------------------------------------------------------------------------------------

inline constexpr Global<0x80111DD8, s32> menu_depth;
inline constexpr GlobalArray<0x8011FC80, Ptr<MenuRecord>, 8> menu_stack;
inline Ptr<MenuRecord> top_menu() { return menu_stack[u32(menu_depth - 1)]; }
inline bool top_menu_is(MenuId id) { return menu_depth != 0 && top_menu()->id == id; }

enum class MenuFade : s32 { in, out, over };
inline constexpr Global<0x80111DE8, MenuFade> menu_fade;
inline constexpr Global<0x80111DE4, s32> menu_alpha; // up to 256

inline constexpr Global<0x80111DDC, Callback<void(Ptr<ObjectSlot>)>> host_update; // while menus have the object
inline constexpr Global<0x80111DE0, Callback<void(Ptr<ObjectSlot>)>> host_draw;

inline constexpr GlobalArray<0x80112110, s32, 5> stage_parts; // the first stage of each, and the end

/// What a line of the controls' menu shows, out of a player's control options; and these with another value in its
/// place.
s32 control_option(MenuLabel label, u8 all);
u8 with_control_option(MenuLabel label, u8 all, s32 value);

// --- steps -----------------------------------------------------------------------------------------------------------

void menu_host_update(Ptr<ObjectSlot> host);
GUEST_ROUTINE(0x800DB078, menu_host_update);
/// Empties the lines, and returns the place behind them.
Ptr<u8> menu_items_clear(Ptr<MenuRecord> menu, Ptr<MenuRecord> place, s32 count);
GUEST_ROUTINE(0x800DB304, menu_items_clear);
/// Gives each line its place and texts. The columns' widths are in letters.
void menu_layout(Ptr<MenuRecord> menu, s32 columns, Ptr<s32> widths, Ptr<u8> images, s32 x, s32 y);
GUEST_ROUTINE(0x800DB37C, menu_layout);

// What buttons do: see menu_choices.cpp.
bool menu_handle_input(Ptr<ObjectSlot> host, Ptr<MenuRecord> menu);
GUEST_ROUTINE(0x800DAD08, menu_handle_input);
bool menu_cursor_up(Ptr<MenuRecord> menu);
GUEST_ROUTINE(0x800DA82C, menu_cursor_up);
bool menu_cursor_down(Ptr<MenuRecord> menu);
GUEST_ROUTINE(0x800DA8D8, menu_cursor_down);
void menu_cursor_moved(Ptr<ObjectSlot> host, Ptr<MenuRecord> menu);
GUEST_ROUTINE(0x800DA978, menu_cursor_moved);
void menu_start_pressed(Ptr<ObjectSlot> host, Ptr<MenuRecord> menu);
GUEST_ROUTINE(0x800DA764, menu_start_pressed);
void menu_back(Ptr<ObjectSlot> host, Ptr<MenuRecord> menu);
GUEST_ROUTINE(0x800D946C, menu_back);
void menu_confirm(Ptr<ObjectSlot> host, Ptr<MenuRecord> menu);
GUEST_ROUTINE(0x800D9584, menu_confirm);

/// Has all open menus show a new value.
void menu_set_item_value(MenuLabel label, s32 value);
GUEST_ROUTINE(0x800D9360, menu_set_item_value);
/// The picture of a controller that says what its buttons do.
void menu_info_box_init(Ptr<MenuRecord> menu, Ptr<MenuItem> item);
GUEST_ROUTINE(0x800D741C, menu_info_box_init);
void menu_info_box_fill(Ptr<MenuItem> item, s32 preset);
GUEST_ROUTINE(0x800D7310, menu_info_box_fill);
inline constexpr GlobalArray<0x801120E8, Ptr<char>, 3> button_functions;
inline constexpr GlobalArray<0x801120F4, u8, 12> functions_of_presets; // of three buttons each
inline constexpr GlobalArray<0x80112100, s16, 6> places_of_functions;

/// L and R together bring back what a player's controls were at first.
void menu_player_controls_reset(Ptr<MenuRecord> menu);
GUEST_ROUTINE(0x800DABAC, menu_player_controls_reset, menu_player_kind_reset);
bool player_controls_are_default(s32 player);
GUEST_ROUTINE(0x800DAB94, player_controls_are_default, player_kind_is_default);

/// Shows a map of matches behind the menu; 255 is by chance.
void menu_preview_select(u8 map);
GUEST_ROUTINE(0x800D7524, menu_preview_select);
inline constexpr GlobalArray<0x801129D0, u8, 12> maps_for_two;
inline constexpr GlobalArray<0x801129DC, u8, 8> maps_for_more;
inline constexpr u32 first_match_map = 64;
inline constexpr GlobalArray<0x8011BF98, s32, 16> scenes_of_match_maps;

inline constexpr GlobalArray<0x8011C184, u8, 15> songs_to_judge_by; // while the music's volume is chosen

} // namespace game
