/// What the lines of menus say: a label, and in a second column the value that it has.
#pragma once

#include "game/two_d/text.hpp"

namespace game {

union MenuItem;

enum class MenuLabel : s32 {
    empty = 0, // leads back
    ok = 1,
    no,
    yes,
    load_game,
    save_game,
    easy, // the values of the difficulties
    normal,
    hard,
    go_on_question,
    go_on,
    again,
    to_title,
    help,

    difficulty,
    sound,
    controls,
    records,
    paks,
    back,

    new_game,
    gauntlet,
    arsenal,

    music,
    effects,
    output,
    level,
    stereo,
    mono,
    fine,

    player_1,
    player_2,
    player_3,
    player_4,
    player, // a title with a number
    aiming,
    grip,
    looking,
    camera,
    buttons,
    functions, // of the buttons, as a picture
    type_a,    // values of aiming and looking
    type_b,
    automatic, // of the camera
    fixed,
    left, // of the grip
    centre,
    right,
    set_1, // of the buttons
    set_2,
    set_3,
    set_4,

    rules,
    not_selectable,
    place,
    time_limit,
    fighters,
    begin_match,
    score_limit,
    survive, // kinds of matches for two
    token,
    colours,
    lights,
    teams,
    free_for_all, // and for more
    two_teams,
    free_by_score,
    teams_by_score,
    map_for_two,
    map_for_more,
    minutes,
    thousands,
    no_limit,

    pak_title, // with a number
    slot,
    save_question,
    load_options,
    save_options,
    pak,
    quit,

    players = 82, // over a table of results
    first,
    second,
    third,
    fourth,
    points,
    total,
    settings,
    part_1,
    part_2,
    part_3,
    part_4,
    part_title,
    stage,
    overwrite_question,
    // 97 to 104 are other results than labels: see MenuResult.
};
inline constexpr GlobalArray<0x80111F24, Ptr<char>, 106> menu_labels;
inline decltype(auto) text_of(MenuLabel label) { return menu_labels[u32(label)]; }

/// The label, or in another column than 0 the text of its value. Null where the column stays empty, or shows numbers.
Ptr<char> menu_item_string(MenuLabel label, s32 column, s32 value);
GUEST_ROUTINE(0x800D695C, menu_item_string);
/// Writes a column's text.
void menu_item_text_setup(Ptr<MenuItem> item, s32 column);
GUEST_ROUTINE(0x800D6B4C, menu_item_text_setup);
/// How hard a game is; the kinds of games that are unlocked have names of their own.
Ptr<char> record_entry_name(u8 difficulty, u8 player_mode);
GUEST_ROUTINE(0x800D6AFC, record_entry_name);

// The page of help about a kind of match, by the line that it is chosen on, counted from 1.
s32 menu_help_page(s32 line);
GUEST_ROUTINE(0x800D66FC, menu_help_page, menu_choice_value_offset);
s32 menu_help_page_for_more(s32 line);
GUEST_ROUTINE(0x800D6704, menu_help_page_for_more, menu_choice_value_from_table);
inline constexpr GlobalArray<0x80111E90, s32, 4> help_pages_for_more;

inline constexpr GlobalArray<0x80111EB0, Ptr<char>, 9> names_of_maps_for_two;
inline constexpr GlobalArray<0x80111ED4, Ptr<char>, 7> names_of_maps_for_more;
inline constexpr GlobalArray<0x801120CC, Ptr<char>, 3> difficulty_names;
inline constexpr GlobalArray<0x801120D8, Ptr<char>, 3> arsenal_names;
inline constexpr Global<0x801120E4, Ptr<char>> one_hit_name;

// --- formats ---------------------------------------------------------------------------------------------------------

inline constexpr GlobalText<0x8011BA8C, 124> best_time_line;
inline constexpr GlobalText<0x8011BB08, 32> slot_line;
inline constexpr GlobalText<0x8011BDA4, 20> pak_line;
inline constexpr GlobalText<0x8011BDB8, 20> player_title;
inline constexpr GlobalText<0x8011BF00, 16> empty_slot_line;
inline constexpr GlobalText<0x8011BF10, 20> two_teams_line;
inline constexpr GlobalText<0x8011BF24, 20> teams_by_score_line;
inline constexpr GlobalText<0x8011BF38, 28> no_time_line;
inline constexpr GlobalText<0x8011BF54, 4> player_of_results;
inline constexpr GlobalText<0x8011BF58, 4> number_of_results;
inline constexpr GlobalArray<0x8011BF5C, s32, 4> points_for_places; // the last one first
inline constexpr GlobalText<0x8011BF6C, 8> minutes_line;
inline constexpr GlobalText<0x8011BF74, 8> thousands_line;

} // namespace game
