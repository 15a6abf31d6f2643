/*
 * Finds and writes the texts of menu lines. menu_item_string picks the string for a label and
 * column, formatting numbered titles on the spot. menu_item_text_setup clears one column's text
 * image and fills it, either from the string kept in the item or from numbers: saved games, best
 * times and match results. Several steps count from one MenuLabel to another, so the order of that
 * enumeration is part of how this works.
 */
#include "game/menus/menu_labels.hpp"

#include "game/game_state.hpp"
#include "game/menus/menus.hpp"
#include "game/saves/game_records.hpp"
#include "game/saves/save_file.hpp"
#include "game/system/clock.hpp"
#include "game/text/formatted_text.hpp"
#include "game/text/strings.hpp"
#include "game/versus/match_settings.hpp"

namespace game {
namespace {

using enum MenuLabel;

constexpr s32 letter_width = 8;

bool is_between(MenuLabel label, MenuLabel first_one, MenuLabel last_one) {
    return label >= first_one && label <= last_one;
}
// Adds a setting's value to the label of its first one, so the labels of values have to stay side
// by side: behind(easy, 2) is hard.
MenuLabel behind(MenuLabel label, s32 value) { return MenuLabel(s32(label) + value); }

/// The first text of those that a setting can have; empty when it has none.
MenuLabel first_value_of(MenuLabel setting) {
    switch (setting) {
    case new_game:
    case gauntlet:
    case arsenal: return easy;
    case output: return stereo;
    case aiming:
    case looking: return type_a;
    case grip: return left;
    case camera: return automatic;
    case buttons: return set_1;
    default: return empty;
    }
}

/// Writes into the text of one column.
struct Column {
    Ptr<TextRecord> text;
    s32 width, value;

    template <class... Args> void put(s32 x, Ptr<char> format, Args... arguments) const {
        const Local<char, 64> line;
        format_string(line, format, PackedArguments<2>(arguments...));
        text_record_put_string(text, 0, x, 0, line);
    }
    /// A number for each of so many players.
    template <class Number> void put_results(Number number) const {
        // Players share the width evenly. With a width of 198 and 4 players the step is 50, so the
        // numbers start at 16, 66, 116 and 166. With no players the loop doesn't run, and nothing
        // is divided by 0.
        for (s32 player = 0; player < value; ++player)
            put((player + 1) * ((width + 2) / value) - 34, number_of_results, number(player));
    }
};

// One flat table with four players to a row: row 2, player 1 is entry 9.
s32 result(s32 row, s32 player) { return match_results[u32(4 * row + player)]; }
s32 all_results(s32 player) {
    s32 sum = 0;
    for (s32 row = 0; row < 5; ++row) sum += result(row, player);
    return sum;
}

struct Clock {
    u32 hours, minutes, seconds;
};
Clock clock_of(u32 frames) {
    const Local<u32, 3> parts;
    const Ptr<u32> first_part = parts;
    frames_to_clock(frames, first_part, first_part + 1, first_part + 2);
    return {parts[0], parts[1], parts[2]};
}

void put_slot(const Column& column) {
    const s32 number = column.value;
    const SaveSlot& game = save_slots[number];
    // A slot that was played for 0 frames counts as empty. Slots and stages are stored from 0 and
    // shown from 1.
    if (game.frames == 0) return column.put(letter_width, empty_slot_line, number + 1);
    const Clock played = clock_of(game.frames);
    column.put(letter_width, slot_line, number + 1, game.stage + 1,
               record_entry_name(game.difficulty, game.player_mode), played.hours, played.minutes, played.seconds);
}
void put_best_time(const Column& column) {
    // One index serves both best_times and best_scores; a time of 0 marks a place without a
    // record.
    const s32 best = best_of(options->gauntlet_difficulty, u32(column.value));
    if (best_times[best] == 0) return column.put(0, no_time_line, column.value + 1);
    const Clock time = clock_of(best_times[best]);
    column.put(0, best_time_line, column.value + 1, s32(best_scores[best]), time.hours, time.minutes, time.seconds);
}

} // namespace

Ptr<char> menu_item_string(MenuLabel label, s32 column, s32 value) {
    if (column == 0) {
        switch (label) {
        // Formats into the label's own buffer, which is also what is returned: asking for another
        // value later changes the text under pointers handed out before.
        case player: format_string(text_of(label), player_title, PackedArguments<2>(value + 1)); break;
        case pak_title: format_string(text_of(label), pak_line, PackedArguments<2>(value + 1)); break;
        case map_for_two: return names_of_maps_for_two[u32(value)];
        case map_for_more: return names_of_maps_for_more[u32(value)];
        case part_title: return stage_names[u32(value)];
        default: break;
        }
        return text_of(label);
    }
    if (const MenuLabel first_value = first_value_of(label); first_value != empty)
        return text_of(behind(first_value, value));
    if (is_between(label, survive, teams) || is_between(label, first, total)) return text_of(label);
    return null;
}

void menu_item_text_setup(Ptr<MenuItem> item, s32 column) {
    const MenuLabel label = item->label;
    const Column here{pointer_to(item->texts[column]), item->widths[column], item->value};
    const Ptr<char> string = item->strings[column];
    const s32 length = string ? s32(string_length(string)) : 0, value = here.value;
    // A string of 5 letters in a width of 100 starts at (100 - 40) / 2 = 30. Formatted lines below
    // are placed by the length of the stored string too, not by that of the finished line.
    const s32 centred = (here.width - letter_width * length) / 2;
    sprite_clear_image(here.text->sprite);

    switch (label) {
    case two_teams: return here.put(centred, two_teams_line, player_count - 2);
    case teams_by_score: return here.put(centred, teams_by_score_line, player_count - 2);
    case slot: return put_slot(here);
    case stage: return put_best_time(here);
    case pak: return here.put(letter_width, pak_line, value + 1);
    case minutes: return here.put(centred, minutes_line, value);
    case thousands: return here.put(centred + letter_width / 2, thousands_line, value); // a digit more than its label
    case players:
        for (s32 k = 1; k <= value; ++k) here.put(k * ((here.width + 2) / value) - 26, player_of_results, k);
        return;
    default: break;
    }

    if (column != 0) {
        if (is_between(label, first, fourth))
            return here.put_results([&](s32 p) { return result(s32(label) - s32(first), p); });
        // These kinds of matches use the same five rows: survive reads row 0, teams row 4.
        if (is_between(label, survive, teams))
            return here.put_results([&](s32 p) { return result(s32(label) - s32(survive), p); });
        if (label == total) return here.put_results(all_results);
        if (label == points)
            return here.put_results([&](s32 p) {
                s32 sum = 0;
                // Only as many rows count as there are players. With 3 of them row 0 takes entry 2
                // of the points, and row 2 takes entry 0.
                for (s32 row = 0; row < value; ++row) sum += result(row, p) * points_for_places[u32(value - row - 1)];
                return sum;
            });
    }
    if (string) text_record_put_string(here.text, 0, centred, 0, string);
}

Ptr<char> record_entry_name(u8 difficulty, u8 player_mode) {
    if (player_mode & arsenal_mode) return arsenal_names[difficulty];
    if (player_mode & one_hit_mode) return one_hit_name;
    return difficulty_names[difficulty];
}

s32 menu_help_page(s32 line) { return line + 5; }
s32 menu_help_page_for_more(s32 line) { return help_pages_for_more[u32(line - 1)]; }

extern const std::span<const RoutineEntry> menu_label_routines{
    routines<menu_item_string, menu_item_text_setup, record_entry_name, menu_help_page, menu_help_page_for_more>};

} // namespace game
