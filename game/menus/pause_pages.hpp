/// The pages of the pause screen: the choice of pages, the map, weapons, things, and the figures that the player has
/// met. Each has its rows, their texts and its drawing; pause_screen.hpp turns them over.
#pragma once

#include "game/objects/object_pool.hpp"
#include "game/two_d/text.hpp"

namespace game {

inline constexpr Global<0x8011D5E4, s32> page_cursor;
inline constexpr Global<0x8010C26B, u8> found_item; // that the screen opened for, or the menu screen that follows
enum : u8 { nothing_found = 255 };

// --- places ----------------------------------------------------------------------------------------------------------

/// Places belong to groups on the map, and groups to a region, whose places stand on one page.
enum : u8 { no_region = 255 };
u8 location_code_category(u8 map, Ptr<u8> first_group, Ptr<u8> groups);
GUEST_ROUTINE(0x8007D6F8, location_code_category);
struct Region {
    u8 number; // or no_region
    u8 first_group, groups;
    s32 place; // of the map's own group among them
};
Region region_of(u8 map);

void top_page_draw();
GUEST_ROUTINE(0x8007DB50, top_page_draw);
void location_page_draw();
GUEST_ROUTINE(0x8007D934, location_page_draw);
/// Where the player has to go, if that is in this group of the region; -1 is the one that he is in.
void location_marker_draw(s32 group);
GUEST_ROUTINE(0x8007D7EC, location_marker_draw);

inline constexpr GlobalArray<0x8010C31C, Ptr<Sprite2D>, 6> top_rows;
inline constexpr GlobalArray<0x8010C334, Ptr<Sprite2D>, 6> selected_top_rows;
inline constexpr Global<0x8010B2C0, Sprite2D> list_title; // and the fourth row of the first page
inline constexpr Global<0x8010B2E8, Sprite2D> selected_list_row;
inline constexpr GlobalArray<0x8010C34C, Ptr<Sprite2D>, 5> top_region_names;
inline constexpr GlobalArray<0x8010C2E8, Ptr<Sprite2D>, 8> place_names;
inline constexpr GlobalArray<0x8010C308, Ptr<Sprite2D>, 5> region_names;
inline constexpr Global<0x8010B248, Sprite2D> places_title;
inline constexpr Global<0x8010BD38, Sprite2D> place_frame;
inline constexpr Global<0x8010BE00, Sprite2D> place_cursor;
inline constexpr Global<0x8010BDD8, Sprite2D> place_marker;
inline constexpr GlobalText<0x801180D0, 16> play_time_text;

// --- weapons ---------------------------------------------------------------------------------------------------------

s32 progress_index_to_code(s32 item); // the weapon that an item belongs to, or -1
GUEST_ROUTINE(0x8007DCD4, progress_index_to_code);
s32 code_to_progress_index(s32 weapon);
GUEST_ROUTINE(0x8007DD28, code_to_progress_index);
s32 equip_entry_to_code(s32 row); // the weapon of a row
GUEST_ROUTINE(0x8007DD78, equip_entry_to_code);
s32 equip_code_to_entry(s32 weapon);
GUEST_ROUTINE(0x8007DDC8, equip_code_to_entry);

// To the next row that the player has something of. False when there is none.
bool equip_select_prev(Ptr<s32> cursor, s32 first);
GUEST_ROUTINE(0x8007E554, equip_select_prev);
bool equip_select_next(Ptr<s32> cursor, s32 last);
GUEST_ROUTINE(0x8007E5F0, equip_select_next);

void equip_page_text(s32 row);
GUEST_ROUTINE(0x8007DDE8, equip_page_text);
void equip_page_counts();
GUEST_ROUTINE(0x8007DF94, equip_page_counts);
void equip_page_draw();
GUEST_ROUTINE(0x8007E1E4, equip_page_draw);

inline constexpr GlobalArray<0x8010C374, Ptr<char>, 5> calibres;
inline constexpr GlobalArray<0x8010C360, Ptr<char>, 5> magazines;
inline constexpr Global<0x8010C388, Ptr<char>> large_magazine_text;
inline constexpr GlobalArray<0x8010C38C, Ptr<Sprite2D>, 5> weapon_pictures;
inline constexpr GlobalArray<0x8010C3A0, Ptr<Sprite2D>, 5> weapon_frames;
inline constexpr GlobalArray<0x8010C3B4, Ptr<Sprite2D>, 5> weapon_names;
inline constexpr Global<0x8010B338, Sprite2D> weapons_title;
inline constexpr Global<0x8010B680, Sprite2D> unlimited_sign;
inline constexpr GlobalText<0x801181A8, 12> scatter_gun_calibre;
inline constexpr GlobalText<0x801181B4, 12> calibre_text;
inline constexpr GlobalText<0x801181C0, 12> magazine_text;
inline constexpr GlobalText<0x801181CC, 8> rounds_text;
inline constexpr GlobalText<0x801181D4, 4> count_text;

// --- things ----------------------------------------------------------------------------------------------------------

s32 progress_first_set(); // of the found things, from 2 on; -1 is none
GUEST_ROUTINE(0x8007E518, progress_first_set);
bool has_thing(s32 row);
bool status_select_prev(Ptr<s32> cursor, s32 first);
GUEST_ROUTINE(0x8007E68C, status_select_prev);
bool status_select_next(Ptr<s32> cursor, s32 last);
GUEST_ROUTINE(0x8007E6E8, status_select_next);

void status_page_text(s32 row);
GUEST_ROUTINE(0x8007E8B8, status_page_text);
void status_page_draw();
GUEST_ROUTINE(0x8007EB04, status_page_draw);

inline constexpr GlobalArray<0x8010C3C8, u8, 3> things_of_rows;
inline constexpr GlobalArray<0x8010C3CC, Ptr<Sprite2D>, 5> thing_pictures;
inline constexpr GlobalArray<0x8010C3E0, Ptr<Sprite2D>, 5> thing_names;
inline constexpr GlobalArray<0x8010C3F4, Ptr<Sprite2D>, 5> thing_frames;
inline constexpr Global<0x8010B1D0, Sprite2D> status_title;
inline constexpr Global<0x8010B928, Sprite2D> no_thing_sign;
inline constexpr GlobalText<0x801181D8, 4> lamp_on_text;
inline constexpr GlobalText<0x801181DC, 4> lamp_off_text;
inline constexpr GlobalText<0x801181E0, 12> charges_left_text;

// --- figures ---------------------------------------------------------------------------------------------------------

inline constexpr s32 listed_figures = 10;
void list_page_select(s32 row); // has the figure move as befits his state
GUEST_ROUTINE(0x8007ECF0, list_page_select);
void list_page_text();
GUEST_ROUTINE(0x8007ED54, list_page_text);
void list_page_draw();
GUEST_ROUTINE(0x8007EED8, list_page_draw);

inline constexpr GlobalArray<0x8010C4D4, u32, listed_figures> kinds_of_figures;
union FigurePlace {
    u8 bytes[4];
    Field<0, s16> x;
    Field<2, s16> heading; // 100 times
};
inline constexpr GlobalArray<0x8010C4FC, FigurePlace, listed_figures> places_of_figures;
union FigureMotions {
    u8 bytes[4];
    Field<0, s16> usual;
    Field<2, s16> in_state_2;
};
inline constexpr GlobalArray<0x8010C408, FigureMotions, listed_figures> motions_of_figures;
union FigureMeasures {
    u8 bytes[4];
    Field<0, u8> weight;
    Field<1, u8> weight_fraction;
    Field<2, u8> height;
    Field<3, u8> age;
};
inline constexpr GlobalArray<0x8010C430, FigureMeasures, listed_figures> measures_of_figures;
inline constexpr GlobalArray<0x8010C458, Ptr<Sprite2D>, listed_figures> figure_rows;
inline constexpr GlobalArray<0x8010C480, Ptr<Sprite2D>, listed_figures> figure_names;
inline constexpr GlobalArray<0x8010C4A8, Ptr<Sprite2D>, 3> state_signs; // by what the scripts tell of a figure
inline constexpr GlobalArray<0x8010C4B4, Ptr<Sprite2D>, 3> large_state_signs;
inline constexpr GlobalText<0x801181EC, 8> age_text;
inline constexpr GlobalText<0x801181F4, 16> height_text;
inline constexpr GlobalText<0x80118204, 16> fine_weight_text;
inline constexpr GlobalText<0x80118214, 16> weight_text;

u32 count_ratio_percent(); // of shots that hit; nobody calls it
GUEST_ROUTINE(0x8007F10C, count_ratio_percent);

} // namespace game
