/// What the screens around matches say, and the numbers that they go by.
#include "cartridge/figures/motions.hpp"
#include "cartridge/image.hpp"
#include "game/menus/versus_selection.hpp"
#include "game/menus/versus_settings.hpp"

#include <algorithm>
#include <array>

namespace cartridge {
namespace {

using namespace game;

template <class Table, class... Values> void fill(const Table& table, Values... values) {
    u32 i = 0;
    ((table[i++] = values), ...);
}

void fill_with_texts(const auto& table, std::initializer_list<const char*> texts) {
    u32 i = 0;
    for (const char* text : texts) table[i++] = place_text(text);
}

void put_settings() {
    fill_with_texts(names_of_rules_for_two,
                    {"LAST ONE STANDING", "CARRY THE TOKEN", "SEVEN COLOURS", "CATCH THE LIGHTS", "TEAMS OF THREE"});
    fill_with_texts(names_of_rules_for_more, {"FREE FOR ALL", "2 AGAINST %d", "FREE, BY SCORE", "2 : %d, BY SCORE"});
    put(no_limit_text, "NO LIMIT");
    put(score_limit_text, "%d,000");
    put(time_limit_text, "%d MIN");
    fill(letters_of_lines, 20, 10, 8);
    fill(places_of_lines, -1, 15, 31); // beside the menu
}

void put_choices() {
    constexpr std::array names{"WREN",  "ODO",   "SQUIRE", "COOK",   "WATCHMAN",
                               "EMBER", "FROST", "STORM",  "ARMOUR", "CAPTAIN"};
    constexpr std::array<u32, 6> of_more{0, 0, 1, 2, 3, 4};
    constexpr s16 standing = Motion::stand, looking_about = Motion::look_about, as_before = -1;
    const Ptr<char> chance = place_text("?");
    for (u32 choice = 0; choice < names_of_choices_for_two.count; ++choice)
        names_of_choices_for_two[choice] = choice < names.size() ? place_text(names[choice]) : chance;
    for (u32 choice = 0; choice < of_more.size(); ++choice) {
        names_of_choices_for_more[choice] = names_of_choices_for_two[of_more[choice]].value();
        waiting_poses_for_more[choice] = standing;
        winning_poses_for_more[choice] = looking_about;
        losing_poses_for_more[choice] = standing;
    }
    for (u32 choice = 0; choice < waiting_poses_for_two.count; ++choice) {
        waiting_poses_for_two[choice] = standing;
        winning_poses_for_two[choice] = choice < names.size() ? looking_about : as_before;
        losing_poses_for_two[choice] = standing;
        portraits_of_choices[choice] = u8(no_portrait);
    }
    for (const u32 player : {0, 1}) shown_portraits[player] = s32(no_portrait);
}

/// A mark for each corner of a choice, and the players in the boxes of their teams.
void put_places() {
    fill(places_of_marks_x, -2, 18, -2, 18);
    fill(places_of_marks_y, -3, -3, 20, 20);
    team_label_distance_x = 24;
    team_label_distance_y = 12;
    fill(team_labels_x, 92, 180);
    team_boxes_y = 182;
}

} // namespace

void versus_screens_data() {
    put_settings();
    put_choices();
    put_places();
}

} // namespace cartridge
