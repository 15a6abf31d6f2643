/*
 * Draws the pages of the pause screen and fills their texts from the progress record, the game's
 * fields and the player's own record. The draw routines put sprites on the graphics list, while
 * the text routines set up records at fixed addresses. Both rely on `page_cursor` for the current
 * row, and mostly don't check that it suits the page. On the weapon and thing pages one test of
 * whether a row has something decides both where the cursor can stop and what is drawn there.
 */
#include "game/menus/pause_pages.hpp"

#include "game/events/game_flags.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/hud/area_map.hpp"
#include "game/menus/figures_on_screens.hpp"
#include "game/menus/page_frames.hpp"
#include "game/saves/game_records.hpp"
#include "game/saves/note_list.hpp"
#include "game/stage/progress.hpp"
#include "game/system/clock.hpp"
#include "game/text/strings.hpp"
#include "game/world/character.hpp"

namespace game {
namespace {

constexpr auto& list = main_gfx_pointer;

Character& player() { return *player_records[0]; }
u8 count_of(s32 item) { return stage_progress->items[item]; }

// --- drawing ---

void draw_in_middle(const Ptr<Sprite2D> sprite, s32 y) {
    // The middle area starts at x 92 and is 202 wide: a sprite of 100 goes to 92 + 51 = 143.
    sprite_draw_at(list, sprite, 92 + (202 - sprite->width) / 2, y);
}
void draw_title(Ptr<Sprite2D> title) { sprite_draw_at(list, title, 31, 34); }
void draw_grey(Ptr<Sprite2D> sprite, s32 x, s32 y, u8 light, u8 alpha = 255) {
    // The colour is set before each drawing because the same sprite may be drawn again in another
    // shade, as the names in the list of figures are.
    sprite_set_rgba(sprite, light, light, light, alpha);
    sprite_draw_at(list, sprite, x, y);
}

// --- texts: those in the list, and those about what is shown in the middle ---

constexpr auto& page_texts = screen_texts;
// Record 0 is the description in the middle; the weapons' counts take records 1 to 4.
constexpr s32 description = 0, first_count = 1;
constexpr GlobalArray<0x802A2010, TextRecord, 3> thing_texts;

void list_text(Ptr<TextRecord> text, u32 image, s32 x, s32 y, s32 width, s32 height) {
    text_record_create(text, Ptr<u8>(image), x, y, width, height, TextRecord::small);
}
void list_count(Ptr<TextRecord> text, u32 image, s32 x, s32 y, s32 width) {
    list_text(text, image, x, y, width, 8);
    sprite_set_rgba_bytes(text->sprite, 226, 195, 110, 255);
}
void list_description(Ptr<TextRecord> text, u32 image, s32 x, s32 y, s32 width, s32 height) {
    list_text(text, image, x, y, width, height);
    sprite_set_rgba_bytes(text->sprite, 60, 120, 120, 255);
}
template <class... Args> void put(Ptr<TextRecord> text, s32 x, s32 y, Ptr<char> format, Args... arguments) {
    text_record_put_formatted(text, 0, x, y, format, PackedArguments<5>(arguments...));
}

/// Moves to the next row within the limits that has something.
template <class HasRow> bool step_to(Ptr<s32> cursor, s32 step, s32 limit, HasRow has_row) {
    // Multiplying by the step lets one test serve both directions: going up it holds while row <=
    // limit, going down while row >= limit. The limit itself is still tried, and the cursor
    // changes only when a row is found.
    for (s32 row = *cursor + step; (limit - row) * step >= 0; row += step) {
        if (!has_row(row)) continue;
        *cursor = row;
        return true;
    }
    return false;
}

} // namespace

// --- places ----------------------------------------------------------------------------------------------------------

u8 location_code_category(u8 map, Ptr<u8> first_group, Ptr<u8> groups) {
    // The rows are ordered by first group, and the last one that doesn't start after the map's
    // group wins. Group 16 finds {3, 15, 4}: region 3, groups 15 to 18. Region 0 has three rows of
    // one group each, so its number alone doesn't tell whether two maps share a page. Beyond the
    // last map neither output is written.
    constexpr u8 last_map = 81;
    struct Row {
        u8 region, first_group, groups;
    };
    constexpr Row rows[]{{0, 0, 1}, {0, 1, 1}, {0, 2, 1}, {1, 3, 6}, {2, 9, 1}, {3, 15, 4}, {4, 19, 1}};
    if (map > last_map) return no_region;
    const u8 group = map_group_find(map);
    const Row* row = rows;
    while (row + 1 < std::end(rows) && row[1].first_group <= group) ++row;
    *first_group = row->first_group;
    *groups = row->groups;
    return row->region;
}

// Check `number` against `no_region` before using the rest, which means nothing for a map without
// a region. `place` counts from the region's first group: group 16 in the region that starts at 15
// is place 1.
Region region_of(u8 map) {
    const Local<u8> first_group, groups;
    const u8 region = location_code_category(map, first_group, groups);
    return {region, *first_group, *groups, map_group_find(map) - *first_group};
}

void location_marker_draw(s32 group) {
    const u8 marked = event_progress->parameter;
    // Either a map of 255 or a negative x means that there is no place to mark.
    if (marked == 255 || event_progress->more_parameters[0] < 0) return;
    const Region there = region_of(marked), here = region_of(u8(current_map));
    // The first groups are compared, not the region numbers, since three separate entries share
    // number 0.
    if (there.number == no_region || here.number == no_region || there.first_group != here.first_group) return;
    // The first page passes -1 and so marks only the group the player is in; the page of places
    // passes its cursor, which counts groups from the region's first, just as `place` does.
    if (there.place != (group == -1 ? here.place : group)) return;

    const Local<s32> x, y;
    *x = event_progress->more_parameters[0].value();
    *y = event_progress->more_parameters[1].value();
    // Converts in place: the two locals go in as the place's coordinates on its map and come back
    // as the position on the screen.
    map_world_to_screen(marked, x, y);
    sprite_set_blinking(place_marker, true);
    sprite_set_rgba(place_marker, 220, 40, 40, 255);
    sprite_draw_at(list, place_marker, *x - 3, *y - 3);
}

void top_page_draw() {
    for (s32 row = 0; row < s32(top_rows.count); ++row)
        sprite_draw_at(list, (row == page_cursor ? selected_top_rows[u32(row)] : top_rows[u32(row)]), 31,
                       31 + 30 * row);
    location_marker_draw(-1);
    const Region region = region_of(u8(current_map));
    if (region.number != no_region) draw_in_middle(top_region_names[region.number], 194);

    const Local<u32, 3> parts;
    const Ptr<u32> clock = parts;
    frames_to_clock(frame_counter, clock, clock + 1, clock + 2);
    text_set_color(44, 174, 170, 255);
    text_draw_immediate(list, 148, 35, 80, 16, Ptr<u8>(0x80273300), 0, TextRecord::tall_digits, play_time_text,
                        PackedArguments<9>(clock[0].value(), clock[1].value(), clock[2].value()));
}

void location_page_draw() {
    location_marker_draw(page_cursor);
    const Region region = region_of(u8(current_map));
    struct Rows {
        s32 top, distance, first_name;
    };
    // Only regions 1 and 3 list their places, with different spacing and names from different
    // parts of one table. Row 1 of region 3 stands at 78 + 25 = 103 and takes name 4 + 1 = 5.
    // Elsewhere only the region's name and the title are drawn.
    const Rows rows = region.number == 1 ? Rows{72, 23, 0} : Rows{78, 25, 4};
    if (region.number == 1 || region.number == 3)
        for (s32 row = region.groups - 1; row >= 0; --row) {
            const s32 y = rows.top + rows.distance * row;
            const bool selected = row == page_cursor;
            if (selected) sprite_draw_at(list, place_cursor, 34, y - 4);
            draw_grey(place_names[u32(rows.first_name + row)], 36, y, 255, selected ? 255 : 80);
            sprite_draw_at(list, place_frame, 36, y);
        }
    if (region.number != no_region) draw_in_middle(region_names[region.number], 194);
    draw_title(places_title);
}

// --- weapons ---------------------------------------------------------------------------------------------------------

struct WeaponRow {
    u8 weapon;
    StageProgress::Item item;
};
// Ties together three numberings: the row on the page, the weapon's number in the player's record,
// and the item's index in the progress record. Row and weapon agree up to 3, but row 4 is weapon
// 20, so convert between them and don't use one for the other.
static constexpr WeaponRow weapon_rows[]{{0, StageProgress::large_magazine},
                                         {1, StageProgress::repeater},
                                         {2, StageProgress::scatter_gun},
                                         {3, StageProgress::shots_of_weapon_3},
                                         {20, StageProgress::shots_of_weapon_20}};
static constexpr s32 weapon_row_count = std::size(weapon_rows);

s32 progress_index_to_code(s32 item) {
    for (const WeaponRow& row : weapon_rows)
        if (row.item == item) return row.weapon;
    return -1;
}
s32 code_to_progress_index(s32 weapon) {
    for (const WeaponRow& row : weapon_rows)
        if (row.weapon == weapon) return row.item;
    return -1;
}
s32 equip_entry_to_code(s32 row) { return row >= 0 && row < weapon_row_count ? weapon_rows[row].weapon : 255; }
// An unknown weapon gives row 0, not an error: 20 gives 4, but -1 or 255 gives 0.
s32 equip_code_to_entry(s32 weapon) {
    for (s32 row = 0; row < weapon_row_count; ++row)
        if (weapon_rows[row].weapon == weapon) return row;
    return 0;
}

/// The first three always have a row, also before they are found.
static bool has_weapon_row(s32 row) {
    // Rows 3 and 4 appear only while their count isn't zero. A row above 4 would turn into weapon
    // 255 and then item -1, so the limits given to the two routines below must stay within the
    // table.
    return row < 3 || count_of(code_to_progress_index(equip_entry_to_code(row))) != 0;
}
bool equip_select_prev(Ptr<s32> cursor, s32 first) { return step_to(cursor, -1, first, has_weapon_row); }
bool equip_select_next(Ptr<s32> cursor, s32 last) { return step_to(cursor, 1, last, has_weapon_row); }

void equip_page_text(s32 row) {
    constexpr s32 scatter_gun = 2, launcher = 3, letter = 8;
    const Ptr<TextRecord> text = page_texts + description;
    // Rows without a description take the old text off the screen, so that the previous weapon's
    // doesn't stay.
    if (row < 0 || row >= weapon_row_count || row == launcher) return text_record_unlink(text);
    // The record is rebuilt while drawing is paused; a return added further down would have to
    // resume it too.
    drawing_pause();
    list_description(text, 0x802A1D20, 133, 192, 120, 20);
    const auto put_centred = [&](s32 y, s32 room, Ptr<char> format, Ptr<char> value) {
        // Centres the value in a room counted in letters of 8 pixels: four letters in a room of 7
        // are moved by (7 - 4) * 8 / 2 = 12.
        put(text, (room - s32(string_length(value))) * letter / 2, y, format, value);
    };
    if (row == scatter_gun) text_record_put_string(text, 0, 28, 2, scatter_gun_calibre);
    else put_centred(2, 7, calibre_text, calibres[u32(row)]);
    // The larger magazine is an item of its own and changes only the first weapon's text.
    const bool has_large_magazine = row == 0 && count_of(StageProgress::large_magazine) != 0;
    put_centred(10, 6, magazine_text, has_large_magazine ? large_magazine_text.value() : magazines[u32(row)].value());
    drawing_resume();
}

void equip_page_counts() {
    // Nothing is counted in this mode; `equip_page_draw` puts the unlimited sign in the same
    // places instead.
    if (player_mode_bits.has(arsenal_mode)) return;
    for (s32 kind = 0; kind < 2; ++kind) {
        const Ptr<TextRecord> text = page_texts + (first_count + kind);
        // Each count stands 19 below the top of its row in `equip_page_draw`: row 1 starts at 73 +
        // 28 = 101, so its text is at 120. The images follow each other 320 bytes apart, up to the
        // description's at 0x802A1D20, so a larger text would need all of them moved.
        list_count(text, 0x802A1820 + 320 * u32(kind), 34, 120 + 28 * kind, 40);
        // The second number grows with the bags, by 1 for the first kind and by 8 for the second:
        // three bags give 3 and 24.
        put(text, 0, 0, rounds_text, s32(count_of(kind)), s32(count_of(StageProgress::bags)) * (kind == 0 ? 1 : 8));
    }
    const auto put_rest = [](s32 record, u32 image, s32 y, s32 count) {
        // No record is made for a count of zero, which is also when `has_weapon_row` hides the
        // row.
        if (count == 0) return;
        list_count(page_texts + record, image, 34, y, 40);
        put(page_texts + record, 0, 0, count_text, count);
    };
    put_rest(first_count + 2, 0x802A1AA0, 176, count_of(StageProgress::shots_of_weapon_3));
    put_rest(first_count + 3, 0x802A1BE0, 204, count_of(StageProgress::shots_of_weapon_20));
}

void equip_page_draw() {
    const s32 held = equip_code_to_entry(player().weapon);
    // When the screen opened for a found item, that item's weapon is named instead of the held
    // one. An item that belongs to no weapon goes through -1 to row 0.
    const s32 shown = found_item == nothing_found ? held : equip_code_to_entry(progress_index_to_code(found_item));
    draw_in_middle(weapon_names[u32(shown)], 172);
    const bool unlimited = player_mode_bits.has(arsenal_mode);
    sprite_set_rgba(unlimited_sign, 226, 195, 110, 255);
    for (s32 row = 0; row < weapon_row_count; ++row) {
        const s32 y = 73 + 28 * row;
        menu_bar_draw(32, y, 46, 28, page_cursor == row);
        if (!has_weapon_row(row)) continue;
        // Rows 1 and 2 are there before their weapons are found, and then show the picture as a
        // half-transparent black shape inside the normal frame.
        const bool is_missing = (row == 1 || row == 2) && count_of(weapon_rows[row].item) == 0;
        draw_grey(weapon_frames[u32(row)], 32, y, 255);
        if (is_missing) draw_grey(weapon_pictures[u32(row)], 34, y, 0, 128);
        else draw_grey(weapon_pictures[u32(row)], 34, y, row == held ? 255 : 128);
        // The first weapon has this sign in every mode, the others only in arsenal mode and only
        // if their row is shown.
        if (row == 0 || unlimited) sprite_draw_at(list, unlimited_sign, 34, y + 19);
    }
    draw_title(weapons_title);
}

// --- things ----------------------------------------------------------------------------------------------------------

static constexpr s32 charges_row = 0, lamp_row = 1, found_row = 2;

// Things 2, 3 and 4 are items 8, 9 and 10. The lowest one present wins: with items 9 and 10 the
// result is 3, an index for the picture tables and not an item.
s32 progress_first_set() {
    for (s32 thing = found_row; thing < 5; ++thing)
        if (count_of(thing + 6) != 0) return thing;
    return -1;
}
/// Which picture a row has, or -1.
static s32 thing_in(s32 row) {
    // The last row stands for three possible things, so its picture can be 2, 3 or 4; in the other
    // rows picture and row are the same number.
    if (row == found_row) return progress_first_set();
    return count_of(things_of_rows[u32(row)]) != 0 ? row : -1;
}
// A negative row is turned away here, before `thing_in` could index the table with it.
bool has_thing(s32 row) { return row >= 0 && thing_in(row) != -1; }
bool status_select_prev(Ptr<s32> cursor, s32 first) { return step_to(cursor, -1, first, has_thing); }
bool status_select_next(Ptr<s32> cursor, s32 last) { return step_to(cursor, 1, last, has_thing); }

void status_page_text(s32 row) {
    u32 image = 0x802A21A8;
    for (s32 r = charges_row; r <= lamp_row; ++r) {
        const Ptr<TextRecord> text = thing_texts + r;
        list_count(text, image, 36, 90 + 28 * r, 24);
        // The next text's image starts right behind this one of 24 by 8, also when the row is
        // empty, so each text keeps its address whatever the player has.
        image += 24 * 8;
        if (!has_thing(r)) continue;
        if (r == charges_row) {
            put(text, 0, 0, count_text, s32(count_of(things_of_rows[charges_row])));
        } else {
            // The lamp shows whether it is on, read from the player's intents, where the charges
            // show a number.
            const bool is_on = player().intents.has(Character::may_use_lamp);
            text_record_put_string(text, 0, 0, 0, is_on ? Ptr<char>(lamp_on_text) : lamp_off_text);
        }
    }
    const Ptr<TextRecord> left = thing_texts + 2;
    list_description(left, image, 161, 202, 64, 8);
    // The cursor decides whether the line appears, but `row` decides what is counted, so callers
    // have to pass the cursor's row.
    if (page_cursor == charges_row) put(left, 0, 0, charges_left_text, s32(count_of(things_of_rows[u32(row)])));
}

void status_page_draw() {
    for (s32 row = charges_row; row <= found_row; ++row) {
        const s32 y = 73 + 28 * row, thing = thing_in(row);
        menu_bar_draw(30, y, 42, 28, page_cursor == row);
        if (thing == -1) {
            sprite_draw_at(list, no_thing_sign, 44, y + 9);
            continue;
        }
        draw_grey(thing_frames[u32(thing)], 31, y, 200);
        sprite_draw_at(list, thing_pictures[u32(thing)], 33, y + 2);
    }
    // The name goes by the thing, not the row: with thing 4 in the last row, name 4 is drawn.
    if (has_thing(page_cursor)) draw_in_middle(thing_names[u32(thing_in(page_cursor))], 180);
    draw_title(status_title);
}

// --- figures ---------------------------------------------------------------------------------------------------------

void list_page_select(s32 row) {
    const FigureMotions& motions = motions_of_figures[u32(row)];
    // Game fields 0 to 9 hold the states of the listed figures in the order of the rows. State 2
    // has a motion of its own; all others share the usual one. The row isn't checked, so it must
    // be within the list.
    cast_slot_set_animation(0, u16(game_field_get(u32(row)) == 2 ? motions.in_state_2 : motions.usual));
}

void list_page_text() {
    const FigureMeasures& measures = measures_of_figures[u32(page_cursor.value())];
    const Ptr<TextRecord> text = page_texts + description;
    drawing_pause();
    list_description(text, 0x802A1550, 137, 182, 112, 28);
    put(text, 24, 0, age_text, s32(measures.age));
    put(text, 0, 10, height_text, s32(measures.height));
    // A fraction of zero selects the format without one, so a whole weight is shown as a single
    // number.
    if (measures.weight_fraction != 0)
        put(text, 0, 20, fine_weight_text, s32(measures.weight), s32(measures.weight_fraction));
    else put(text, 0, 20, weight_text, s32(measures.weight));
    drawing_resume();
}

void list_page_draw() {
    const s32 selected = page_cursor;
    // With the cursor outside the list nothing is drawn, not even the title; this also protects
    // the lookups by `selected` below.
    if (selected < 0 || selected >= listed_figures) return;
    for (s32 row = 0; row < listed_figures; ++row) {
        const s32 y = 72 + 14 * row;
        const Ptr<Sprite2D> name = figure_rows[u32(row)];
        menu_bar_draw(28, y, 52, 14, selected == row);
        draw_grey(name, 32, y + 3, 0); // its shadow
        draw_grey(name, 31, y + 2, selected == row ? 255 : 110);
        // The remainder keeps the index inside the three signs: a field of 3 would show sign 0
        // again.
        sprite_draw_at(list, state_signs[game_field_get(u32(row)) % state_signs.count], 67, y + 3);
    }
    const Ptr<Sprite2D> name = figure_names[u32(selected)];
    // The name's lower edge stays at 178 whatever its height: one of 20 starts at 158.
    draw_in_middle(name, 178 - name->height);
    sprite_draw_at(list, large_state_signs[game_field_get(u32(selected)) % large_state_signs.count], 249, 47);
    rect_set_color(0, 0, 0, 255);
    rect_draw_wh(list, 0, 217, screen_width, 25); // the figure stands behind it
    draw_title(list_title);
}

// Without shots the result is 0, which avoids dividing by zero. The division rounds down: 2 hits
// of 3 shots give 66.
u32 count_ratio_percent() { return game_record->shots == 0 ? 0 : game_record->hits * 100u / game_record->shots; }

extern const std::span<const RoutineEntry> pause_page_routines{
    routines<location_code_category, top_page_draw, location_page_draw, location_marker_draw, progress_index_to_code,
             code_to_progress_index, equip_entry_to_code, equip_code_to_entry, equip_select_prev, equip_select_next,
             equip_page_text, equip_page_counts, equip_page_draw, progress_first_set, status_select_prev,
             status_select_next, status_page_text, status_page_draw, list_page_select, list_page_text, list_page_draw,
             count_ratio_percent>};

} // namespace game
