/// What menus, screens and pages say, and the numbers that they go by.
#include "game/menus/countdown.hpp"
#include "game/menus/figures_on_screens.hpp"
#include "game/menus/menu_drawing.hpp"
#include "game/menus/menu_labels.hpp"
#include "game/menus/menu_screens.hpp"
#include "game/menus/page_frames.hpp"
#include "game/menus/pause_pages.hpp"
#include "game/menus/pause_screen.hpp"
#include "game/menus/results.hpp"
#include "game/menus/scene_view.hpp"
#include "game/saves/note_list.hpp"
#include "game/saves/save_file.hpp"
#include "game/stage/progress.hpp"
#include "game/stage/stages.hpp"

#include "cartridge/figures/motions.hpp"
#include "cartridge/maps/maps.hpp"
#include "cartridge/models/menu_scenes.hpp"
#include "cartridge/people.hpp"

#include <numbers>

namespace cartridge {
namespace {

using namespace game;

// --- menus -----------------------------------------------------------------------------------------------------------

struct LabelText {
    MenuLabel label;
    std::string_view text;
};
using enum MenuLabel;
// Each row names its own label, so the rows may stand in any order. If a label stood here twice,
// the later text would win.
constexpr LabelText labels[]{
    {empty, "BACK"}, // it leads there
    {ok, "OK"},
    {no, "NO"},
    {yes, "YES"},
    {load_game, "LOAD"},
    {save_game, "SAVE"},
    {easy, "EASY"},
    {normal, "NORMAL"},
    {hard, "HARD"},
    {go_on_question, "GO ON?"},
    {go_on, "GO ON"},
    {again, "AGAIN"},
    {to_title, "TITLE"},
    {help, "HELP"},

    {difficulty, "DIFFICULTY"},
    {sound, "SOUND"},
    {controls, "CONTROLS"},
    {records, "RECORDS"},
    {paks, "SAVED DATA"},
    {back, "BACK"},
    {new_game, "NEW GAME"},
    {gauntlet, "GAUNTLET"},
    {arsenal, "ARSENAL"},

    {music, "MUSIC"},
    {effects, "SOUNDS"},
    {output, "OUTPUT"},
    {stereo, "STEREO"},
    {mono, "MONO"},
    {fine, "HEADPHONES"},

    {player_1, "1P"},
    {player_2, "2P"},
    {player_3, "3P"},
    {player_4, "4P"},
    {aiming, "UP AIMS UP"},
    {grip, "GRIP"},
    {looking, "INVERT LOOK"},
    {camera, "CAMERA"},
    {buttons, "BUTTONS"},
    {type_a, "YES"},
    {type_b, "NO"},
    {automatic, "AUTO"},
    {fixed, "FIXED"},
    {left, "LEFT"},
    {centre, "CENTRE"},
    {right, "RIGHT"},
    {set_1, "SET 1"},
    {set_2, "SET 2"},
    {set_3, "SET 3"},
    {set_4, "SET 4"},

    {rules, "TYPE"},
    {place, "PLACE"},
    {time_limit, "TIME"},
    {fighters, "FIGHTERS"},
    {begin_match, "START: A CONTROLLER EACH"},
    {score_limit, "SCORE"},
    {survive, "SURVIVE"},
    {token, "TOKEN"},
    {colours, "COLOURS"},
    {lights, "LIGHTS"},
    {teams, "TEAMS"},
    {free_for_all, "FREE FOR ALL"},
    {free_by_score, "FREE, BY SCORE"},
    {no_limit, "NO LIMIT"},

    {save_question, "SAVE?"},
    {load_options, "LOAD"},
    {save_options, "SAVE"},
    {quit, "QUIT GAME?"},
    {overwrite_question, "OVERWRITE?"},
    {first, "1ST"},
    {second, "2ND"},
    {third, "3RD"},
    {fourth, "4TH"},
    {points, "POINTS"},
    {total, "TOTAL"},
    {settings, "SETTINGS"},
    {part_1, "PART 1"},
    {part_2, "PART 2"},
    {part_3, "PART 3"},
    {part_4, "PART 4"},

    // Others are written in their place: these are as long, or only say that there is a text.
    {two_teams, "2 AGAINST 2"},
    {teams_by_score, "2 : 2, BY SCORE"},
    {minutes, "1 MIN"},
    {thousands, "100,000"},
    {slot, "-"},
    {pak, "-"},
    {players, "-"},
    {stage, "-"},
};

void put_menus() {
    // This has to run first: the difficulty names below, and the prompts in put_pages, take over
    // texts that are placed here.
    for (const auto& [label, text] : labels) text_of(label) = place_text(text);
    // The namespace must be spelled out, because plain "place" is also a menu label in here. The
    // room includes the closing zero, so 15 characters fit.
    text_of(player) = cartridge::place<char>(16); // written by the game
    text_of(pak_title) = cartridge::place<char>(20);
    constexpr u8 any_map = 255;
    names_of_maps_for_two[0] = names_of_maps_for_more[0] = place_text("BY CHANCE");
    maps_for_two[0] = maps_for_more[0] = any_map;
    for (u32 line = 1; line < names_of_maps_for_two.count; ++line) {
        const MatchPlace& match = match_places[line - 1];
        names_of_maps_for_two[line] = place_text(match.name);
        maps_for_two[line] = u8(match.map);
        // The list for more players is the shorter one and holds the beginning of the other. Its
        // lines share the texts that are already placed, so a place that isn't fit for more
        // players has to stand behind those that are.
        if (line >= names_of_maps_for_more.count) continue;
        names_of_maps_for_more[line] = names_of_maps_for_two[line].value();
        maps_for_more[line] = u8(match.map);
    }
    for (u32 i = 0; i < difficulty_names.count; ++i) {
        // Counts on from the label for easy, so the labels of the difficulties must follow each
        // other in MenuLabel, in the order of the difficulties.
        difficulty_names[i] = menu_labels[u32(easy) + i].value();
        arsenal_names[i] = place_text("ARSENAL " + std::to_string(i + 1));
    }
    one_hit_name = place_text("ONE HIT");
    stage_names[0] = place_text("THE YARD");
    stage_names[1] = place_text("THE HALL");

    // The game fills in these lines, so the number, order and kind of the conversions must stay as
    // they are; only the words and spaces between them are free. The widths keep columns straight:
    // 1, 950, 1, 5, 9 gives " 1    950   1:05:09".
    put(best_time_line, "%2d  %5d  %2d:%02d:%02d");
    put(slot_line, "%2d STAGE %2d %s %d:%02d:%02d");
    put(pak_line, "PAK %d");
    put(player_title, "PLAYER %d");
    put(empty_slot_line, "%2d EMPTY");
    put(two_teams_line, "2 AGAINST %d");
    put(teams_by_score_line, "2 : %d, BY SCORE");
    put(no_time_line, "%2d  NOT CLEARED");
    put(player_of_results, "%dP");
    put(number_of_results, "%d");
    put(minutes_line, "%d MIN");
    // The number is in thousands: 100 is shown as 100,000.
    put(thousands_line, "%d,000");
    put(countdown_text, "%2d");

    // Writes the values one after another from index 0. It doesn't compare their number with the
    // table's length, so a list must not be longer than its table.
    const auto fill = [](auto table, auto... values) {
        u32 i = 0;
        ((table[i++] = values), ...);
    };
    menu_result = -1;
    fill(help_pages_for_more, 11, 12, 13, 14);
    fill(points_for_places, 1, 2, 3, 4);
    // Five bounds make four parts. The first three parts span 8 stages each, the last one 31 - 24
    // = 7.
    fill(stage_parts, 0, 8, 16, 24, 31);
    u32 function = 0;
    for (const char* name : {"FIRE", "LOAD", "LOOK"}) button_functions[function++] = place_text(name);
    // Four sets of three, one for each preset. The numbers are indexes into button_functions, and
    // every set holds each function once: the second, 0, 2, 1, is FIRE, LOOK, LOAD.
    fill(functions_of_presets, 0, 1, 2, 0, 2, 1, 1, 0, 2, 2, 0, 1);
    fill(places_of_functions, 34, -30, -21, -10, 34, 4);
    fill(songs_to_judge_by, 14, 13, 4, 10, 16, 15, 19, 0, 14, 13, 4, 10, 16, 15, 19);

    // Colours are written as one word with red in the highest byte and alpha in the lowest, so FF
    // at the end makes them opaque.
    const auto paint = [](const Colour& colour, u32 value) { colour.whole = value; };
    const BoxStyle& style = box_styles[0];
    paint(style.edges[0], 0xC0B8B0FF);
    paint(style.edges[1], 0x605C58FF);
    paint(*style.fill, 0xC0B8B0FF); // names are cut into it
    paint(team_colours[0], 0xFF4D40FF);
    paint(team_colours[1], 0x5078FFFF);
}

// --- screens ---------------------------------------------------------------------------------------------------------

void put_screens() {
    put(options_title, "OPTIONS");
    put(difficulties_title, "DIFFICULTY");
    put(sound_title, "SOUND");
    put(controls_title, "CONTROLS");
    put(paks_title, "SAVED DATA");
    put(pak_dialog_title, "CONTROLLER PAK");
    put(match_title, "VERSUS");
    put(match_rules_title, "RULES");
    put(match_maps_title, "PLACE");
    put(match_fighters_title, "ALL CHOOSE"); // it waits for everybody
    put(match_results_title, "RESULTS");
    put(saved_games_title, "SAVED GAMES");
    put(system_title, "SYSTEM");
    put(stages_title, "STAGES, %s");
    put(records_title, "RECORDS");

    put(stage_heading, "STAGE %d %s");
    put(clock_text, "%02d:%02d:%02d");
    put(points_heading, "POINTS");
    // The words of these three lines are padded to 13 characters, so that their numbers stand
    // below each other. A new wording needs the same width.
    put(life_lost_text, "LIFE LOST    %3d");
    put(enemies_down_text, "ENEMIES DOWN %3d");
    put(clean_hits_text, "CLEAN HITS   %3d");
    put(row_points_text, "%3d");
    put(unhurt_text, "UNHURT");
    put(hand_gun_only_text, "HAND GUN ONLY");
    put(no_remedies_text, "NO MEDICINE");
    put(this_stage_text, "THIS STAGE");
    put(stage_points_text, "%4d");
    put(best_of_all_text, "BEST OF ALL");
    put(so_far_text, "SO FAR");
    put(score_text, "%5d");
    put(new_fighter_text, "A NEW FIGHTER FOR VERSUS");
    put(game_heading, "GRELMARK, %s");
    put(score_heading, "SCORE");
    put(large_score_text, "%d");
    put(stages_text, "STAGES");
    put(ending_text, "ENDING");
    put(time_text, "TIME");
    put(gauntlet_opens_text, "GAUNTLET IS OPEN");
    put(new_fighters_text, "NEW FIGHTERS FOR VERSUS");
    put(arsenal_opens_text, "ARSENAL IS OPEN");
    put(one_hit_opens_text, "ONE HIT IS OPEN");
    for (u32 i = 0; i < starred_items.count; ++i) starred_items[i] = -1;
    // The ends lie three apart: 78, 81, 84 and so on.
    for (u32 i = 0; i < difficulty_unlock_ends.count; ++i) difficulty_unlock_ends[i] = s32(78 + 3 * i);
}

// --- the pause screen ------------------------------------------------------------------------------------------------

void put_pages() {
    put(play_time_text, "%02d:%02d:%02d");
    put(scatter_gun_calibre, ""); // the page's two lines about a weapon would touch each other: one is enough
    put(calibre_text, "");
    put(magazine_text, "MAGAZINE %s");
    put(rounds_text, "%d/%d");
    put(count_text, "%d");
    put(lamp_on_text, "ON");
    put(lamp_off_text, "OFF");
    put(charges_left_text, "%d LEFT");
    put(age_text, "AGE %d");
    put(height_text, "HEIGHT %d CM");
    put(fine_weight_text, "WEIGHT %d.%d KG");
    put(weight_text, "WEIGHT %d KG");

    // One text per row of weapons, with an empty one where there is no magazine to tell of. The
    // loop runs to the length of calibres, so this list needs at least as many rows.
    constexpr const char* magazines_of_rows[]{"8", "30", "8", "", "7"};
    for (u32 row = 0; row < calibres.count; ++row) {
        calibres[row] = place_text("");
        magazines[row] = place_text(magazines_of_rows[row]);
    }
    large_magazine_text = place_text("14");
    // Item and page have the same number, so the pages must be kept in the order of the items.
    for (u32 item = 0; item < pages_about_items.count; ++item) pages_about_items[item] = u8(item);
    constexpr u8 charges = 3, lamp = 5;
    // The first three rows show these things. The numbers are those that the game knows them by,
    // not places in a list.
    things_of_rows[0] = charges;
    things_of_rows[1] = lamp;
    things_of_rows[2] = u8(StageProgress::detector);

    // The fields are bytes, so heights in centimetres and weights in kilograms must stay below
    // 256. The fraction is in tenths: 62 and 5 are 62.5 kg.
    struct Measures {
        u8 kind, weight, weight_fraction, height, age;
    };
    constexpr Measures people[]{{Person::wren, 62, 5, 176, 27},
                                {Person::odo, 71, 0, 168, 63},
                                {Person::watchman, 84, 0, 182, 35},
                                {Person::captain, 90, 0, 186, 44},
                                {Person::armour, 140, 0, 195, 80},
                                {Person::cloaked_falconer, 78, 5, 184, 51},
                                {Person::seeking_falconer, 78, 5, 184, 51},
                                {Person::burning_falconer, 78, 5, 184, 51},
                                {Person::squire, 95, 0, 170, 55},
                                {Person::cook, 88, 0, 180, 38}};
    // The row ties the tables together: kind, place, motions and measures of a person share one
    // index. Moving a person in the list moves all four at once, and the first one is the figure
    // whose place is set apart.
    u32 row = 0;
    for (const Measures& person : people) {
        kinds_of_figures[row] = person.kind;
        places_of_figures[row].x = s16(row == 0 ? 12 : 17); // the page opens with 12
        places_of_figures[row].heading = 22;
        motions_of_figures[row].usual = s16(Motion::portrait);
        motions_of_figures[row].in_state_2 = s16(Motion::portrait_looking_about);
        const FigureMeasures& measures = measures_of_figures[row];
        measures.weight = person.weight;
        measures.weight_fraction = person.weight_fraction;
        measures.height = person.height;
        measures.age = person.age;
        ++row;
    }

    page_with_input = page_drawn = PausePage::opening;
    found_item = u8(nothing_found);
    frame_alpha = 255;
    u32 i = 0;
    // The values go to prompt_places in this order, twelve in all. A line that is added or dropped
    // shifts those behind it.
    for (const u8 place_of_line : {0, 0, 16, 0, 28, 0, 0, 0, 16, 0, 28, 0}) prompt_places[i++] = place_of_line;
    prompt_texts[0] = prompt_texts[1] = place_text("SURE?");
    // These point to the menus' own YES and NO, so put_menus must have placed them before. A
    // change to those labels shows here too.
    prompt_texts[2] = text_of(yes).value();
    prompt_texts[3] = text_of(no).value();
}

/// The weapons, as the hand holds them, and found things.
void put_scene_models() {
    // Every scene starts without a model, and the loops below fill in those that have one. Scenes
    // that none of them reaches keep null. The b entries aren't touched again, so they stay at
    // keeps_bank.
    for (u32 scene = 0; scene < scene_count; ++scene) {
        scene_entries_a[scene] = scene_entries_b[scene] = u8(keeps_bank);
        scene_models[scene] = null;
    }
    // Entry 0 goes to the weapons; found things and places each have an entry of their own.
    for (const WeaponScene& scene : weapon_scenes) {
        scene_entries_a[u32(scene.scene)] = 0;
        scene_models[u32(scene.scene)] = scene.list();
    }
    for (u32 thing = 0; thing < found_thing_count; ++thing) {
        scene_entries_a[first_thing_scene + thing] = u8(found_things_entry);
        scene_models[first_thing_scene + thing] = list_of_thing(thing);
    }
    // The end is included, as number 0 is the choice by chance and real places count from 1, just
    // like the lines of the menu in put_menus. With two places, numbers 0, 1 and 2 get a scene.
    for (u32 number = 0; number <= match_places.size(); ++number) {
        const u32 scene = u32(first_place_scene) + number;
        scene_entries_a[scene] = u8(match_places_entry);
        scene_models[scene] = list_of_place(number);
        // The way back, from a map to its scene's number. The index counts from first_match_map,
        // so no place may use a map below that: the unsigned difference would wrap round to a huge
        // index. Chance has no map and is left out.
        if (number > 0) scenes_of_match_maps[u32(match_places[number - 1].map) - first_match_map] = s32(number);
    }
    scene_models[player_arrow] = place_map_arrow();
    for (u32 i = 0; i < scene_places.count; ++i) { // before the ground that the page has for them
        scene_places[i].x = 11;
        scene_places[i].y = 5;
        scene_places[i].z = 115;
    }
    // Overwrites what the loop has just written, so it has to follow it. Only the scene for
    // chance, the first of the places, is moved; its z stays at 115.
    scene_places[first_place_scene].x = 24; // beside their menu
    scene_places[first_place_scene].y = 0;
}

void put_scenes() {
    constexpr double half_turn = std::numbers::pi, turn = 2 * half_turn;
    const SceneTurning& turning = *scene_turning;
    // Angles are kept between -pi and pi. One that passes an end is brought back by a whole turn,
    // which is why the steps below are 2 pi.
    turning.highest = turning.highest_yaw = half_turn;
    turning.lowest = turning.lowest_yaw = -half_turn;
    turning.turn_down = turning.turn_up = turning.turn_back = turning.turn_on = turning.whole_turn = turn;
    turning.step = 0.01;
    // Together with the divisor, the stick's deflection is scaled by pi / 4500: 75 gives pi / 60,
    // or 3 degrees.
    turning.stick_yaw = turning.stick_pitch = turning.mirrored_turn = half_turn;
    turning.stick_yaw_divisor = turning.stick_pitch_divisor = 4500;
    scene_view_id = no_scene;
    put_scene_models();

    const CastTurning& cast = *cast_turning;
    cast.back_divisor = cast.divisor_beyond = 1;
    cast.most = 0.1;
    cast.divisor = 2;
    cast.yaw_divisor = 10;
    // Every slot of the cast begins with the value for leaving, so no kind of person is set in any
    // of them yet.
    for (u32 slot_number = 0; slot_number < cast_slot_limit; ++slot_number) cast_kinds[slot_number] = u8(cast_leaves);
}

// --- saved games -----------------------------------------------------------------------------------------------------

void put_saves() {
    put(save_file_name, "GRELMARK");
    put(save_file_extension, "A");
    save_file_company = 0x4B31;
    save_file_game = 0x4B475245;
    // The slots lie at a fixed address instead of in room that is placed here, so that memory has
    // to be kept free for them.
    save_slots = Ptr<SaveSlot>(0x80108000);

    put(notes_title, ""); // it would touch the line below, as the way to choose would touch the list
    put(notes_other_paks, "PAK %d   L, R (Q, E): OTHER PAKS");
    put(notes_prompt, "A (F): DELETE  START: LEAVE");
    put(notes_how_to_choose, "");
    put(notes_free_pages, "%d PAGES FREE");
    put(notes_sure, "B (R): DELETE IT  DOWN: KEEP");
    put(empty_note, "%2d EMPTY");
    put(note_number, "%2d");
    put(note_pages, "%d");
    put(notes_leave, "LEAVE");
}

} // namespace

void menus_data() {
    // The menus come first because put_pages reuses their texts for its prompts. The other groups
    // don't read what is written here by one another.
    put_menus();
    put_screens();
    put_pages();
    put_scenes();
    put_saves();
}

} // namespace cartridge
