/*
 * Keeps the vocabulary of the scripts in tables: commands with their operands, conditions with the
 * type they are stored as, and the words that may stand for numbers. A command's place in its
 * table is its number, and the operand strings are split by words_of whenever somebody needs the
 * single names. The name of an operand then leads to its words through operand_words.
 * put_command_formats goes the other way and turns the same strings into the counts and bit masks
 * in the game's own table, which holds nothing from here until it has run.
 */
#include "cartridge/scripts/command_forms.hpp"

#include "cartridge/figures/motions.hpp"
#include "cartridge/people.hpp"
#include "game/events/event_archive.hpp"
#include "game/events/event_screens.hpp"
#include "game/player/training.hpp"
#include "game/props/messages.hpp"
#include "game/scenes/actors.hpp"
#include "game/scenes/player_orders.hpp"
#include "game/scenes/special_actions.hpp"
#include "game/scenes/views.hpp"
#include "game/upward_calls.hpp"
#include "game/world/weapons.hpp"

namespace cartridge {

using namespace game;

// Gives the third column a readable name. Rows without it take the member's default, false, so
// `flag` and `bring` still take effect in a skipped scene while `say` and `wait` drop out.
static constexpr bool left_out = true;
// The row is the number: place is 0, bring 1, play 2. A row put in between renumbers those behind
// it, so the order has to stay the game's. Too many rows don't compile, but too few do: the rest
// of the array is then filled with forms that have no name and no operands. The two literals of
// `load` are joined by the compiler, and the blank at the end of the first keeps its last word
// apart from the next.
static constexpr std::array<CommandForm, event_command_count> forms{{
    {"place", "who figure *x *y *z *heading weapon *area"}, // waits until he stands there
    {"bring", "class"},                                     // waits for the enemies
    {"play", "who *motion *turn?", left_out},               // after what he has still to do
    {"order", "who mask *options value value value value value"},
    {"say", "tenths _entry page", left_out}, // waits for the page before
    {"wait", "*milliseconds", left_out},
    {"wait_for", "whom who", left_out},
    {"answer", "_nothing yes"}, // to who tries a door or uses a thing: a flag, or whether the player has something
    {"scene", "sequence"},
    {"flag", "flag value"},
    {"count", "counter how value"},
    {"carry", "luggage"},
    {"timer", "switch counter"},
    {"go_to", "map marker"},
    {"look", "view *x *y *z *x *y *z", left_out}, // a view's eye, and what it looks at
    {"remove", "who leaving?"},
    {"end_view", "view", left_out}, // and nothing is drawn until another one is shown
    {"show_view", "view", left_out},
    {"open_view", "view", left_out},
    {"zoom", "view zoom", left_out},
    {"prop", "key prop_message"},
    {"load", "figure figure? figure? figure? figure? figure? figure? figure? figure? figure? figure? figure? figure? "
             "figure? figure? figure?"},
    {"fade", "fade", left_out},
    {"any_button", "", left_out},
    {"glide", "part view follows who *x *y *z *milliseconds", left_out},
    {"walk", "who *bend *bend *x *z gait", left_out},
    {"light", "who x y z red green blue"},
    {"picture", "picture", left_out},
    {"door", "zone door_message"},
    {"music", "music song?"},
    {"sound", "*sound", left_out},
    {"field", "field value"},
    {"choose", "by what?"},
    {"case", "*value"},
    {"end", ""},
    {"nothing", ""},
    {"player", "*x *z *turned act *motion"},
    {"show_zone", "zone"},
    {"scripts", "archive"},
    {"hold", "who weapon hands?"},
    {"parameters", "value *value *value"},
    {"disable", "filter value"},
    {"checkpoint", "marker"},
    {"opponent", "route"},
}};
// Views the constant table without copying it, so the span stays valid as long as the program
// runs. An index into it is a command's number.
std::span<const CommandForm> command_forms() { return forms; }

// Splits at blanks only; a tab or a line break would stay inside a word. The words point into the
// caller's text, which therefore has to outlive them. Marks stay where they are: "who *motion
// *turn?" gives "who", "*motion" and "*turn?". An empty line, or one of blanks, gives no words.
std::vector<std::string_view> words_of(std::string_view line) {
    std::vector<std::string_view> words;
    // Skips a whole run of blanks at once, so double ones make no empty words. Behind the last
    // word the search finds nothing and returns npos, which ends the loop.
    for (size_t at = line.find_first_not_of(' '); at != line.npos; at = line.find_first_not_of(' ', at)) {
        // No blank follows the last word, and find returns npos there; the line's length takes its
        // place. In "add 5" the second word begins at 4 and ends at 5.
        const size_t end = std::min(line.find(' ', at), line.size());
        words.push_back(line.substr(at, end - at));
        at = end;
    }
    return words;
}

// Maps the word written in a condition to its type and operands. Types come from two enumerations,
// conditions that are states and triggers that are events, and share one byte, so a reader of the
// form can't tell from which it came. Where two operands are named, the first is the upper byte of
// the value: `flag 5 1` makes 0x0501, which is 1281. Each of the two then has to fit into a byte.
const std::map<std::string_view, ConditionForm>& condition_forms() {
    // The cast is needed because `kind` is a parameter: braces refuse to narrow a value that isn't
    // a constant.
    const auto happened = [](EventTrigger kind, std::string_view operands) {
        return ConditionForm{u8(kind), operands};
    };
    // Built at the first call and kept, so the reference returned stays valid for later callers.
    // The operand names are the commands' own, and operand_words serves both: `who` accepts wren
    // in `hurt` as it does in `place`. An empty string means that the condition stands alone, as
    // object_used does.
    static const std::map<std::string_view, ConditionForm> all{
        {"called", {EventCondition::called, ""}},
        {"in_zone", {EventCondition::player_in_zone, "zone"}},
        {"minutes", {EventCondition::minutes_played, "minutes"}},
        {"flag", {EventCondition::flag_is, "flag value"}},
        {"counter", {EventCondition::counter_is, "counter value"}},
        {"counter_from", {EventCondition::counter_from, "counter value"}},
        {"enough", {EventCondition::enough, ""}},
        {"action_button", {EventCondition::button_pressed, ""}},
        {"no_enemies", {EventCondition::enemies_gone, ""}},
        {"health_up_to", {EventCondition::health_up_to, "who value"}},
        {"health_from", {EventCondition::health_from, "who value"}},
        {"ended", happened(EventTrigger::script_ended, "script")},
        {"last_died", happened(EventTrigger::enemy_died, "class")}, // of a class
        {"at_point", happened(EventTrigger::enemy_at_point, "who nothing")},
        {"door_tried", happened(EventTrigger::door_tried, "door")},
        {"broken", happened(EventTrigger::prop_broken, "key")},
        {"object_used", happened(EventTrigger::object_used, "")},
        {"gave_up", happened(EventTrigger::player_lost, "who")}, // his search for the player
        {"hurt", happened(EventTrigger::enemy_hit, "who")},
        {"crossed", happened(EventTrigger::line_crossed, "who line")},
        {"trained", happened(EventTrigger::trained, "exercise")},
        {"alarm", happened(EventTrigger::alarm_raised, "who route")},
        {"beam_touched", happened(EventTrigger::beam_touched, "key")},
        {"object_tried", happened(EventTrigger::object_tried, "key")},
        {"lift_arrived", happened(EventTrigger::lift_arrived, "route point")},
        {"opponent", happened(EventTrigger::opponent_changed, "opponent")},
        {"player_died", happened(EventTrigger::player_died, "")},
    };
    return all;
}

// Expects the bare name, without marks: "weapon" is found, "*motion" and "figure?" are not, so a
// caller takes the marks off first. A name that has no words is no error; it gives an empty map,
// and such an operand is written as a number.
const std::map<std::string_view, int>& operand_words(std::string_view operand) {
    using Words = std::map<std::string_view, int>;
    using Operand = EventOperand;
    using Sequence = SequenceControl;
    // Added with `|`, so bit 7 tells an action from a screen: action 3 would be stored as 0x83.
    // This works while the numbers of the actions, and of the screens, stay below 0x80.
    constexpr int special = 0x80; // an action in a picture's place
    // Words are kept per operand since the same one differs in value: as_before is 254 for a
    // weapon, -1 for `turn` and 999 for `turned`. The values are int so that these fit side by
    // side. Their width depends on the form: 999 needs two bytes, so `turned` has to keep its "*"
    // there, while -1 cut to a single byte is 255.
    static const std::map<std::string_view, Words> all{
        {"who", {{"wren", scene_id_of_player}}},
        {"figure",
         {{"wren", Person::wren},
          {"odo", Person::odo},
          {"squire", Person::squire},
          {"cook", Person::cook},
          {"watchman", Person::watchman},
          {"captain", Person::captain},
          {"armour", Person::armour},
          {"nobody", 255}}},
        {"weapon",
         {{"none", Weapon::none},
          {"as_before", 254},
          {"hand_gun", Weapon::hand_gun},
          {"repeater", Weapon::repeater},
          {"scatter_gun", Weapon::scatter_gun}}},
        {"area", {{"here", -1}}},
        {"motion",
         {{"stop", 0},
          {"stand", 1},
          {"crouch", 2},
          {"fall", Motion::fall_aside},
          {"reach", 19},
          {"look_about", 24},
          {"turn_left", 26},
          {"turn_right", 27}}},
        {"turn", {{"as_before", -1}}},
        {"turned", {{"as_before", 999}}},
        {"act", {{"makes", PlayerOrder::makes_motion}}},
        {"whom", {{"figure", 0}, {"camera", 1}}},
        {"yes", {{"if_something_is_carried", 255}}},
        {"sequence",
         {{"ends", Sequence::ends},
          {"begins", Sequence::begins},
          {"back_to_title", Sequence::leaves_stage},
          {"player_acts", Sequence::player_acts},
          {"shows_summary", Sequence::shows_summary},
          {"countdown", Sequence::counts_down},
          {"back_to_checkpoint", Sequence::returns_to_checkpoint},
          {"can_not_be_skipped", Sequence::forbids_skipping},
          {"can_be_skipped", Sequence::allows_skipping},
          {"stage_ends", Sequence::ends_stage},
          {"locks_pause", Sequence::locks_pause},
          {"unlocks_pause", Sequence::unlocks_pause}}},
        {"how",
         {{"add", Operand::adds},
          {"subtract", Operand::subtracts},
          {"set", Operand::sets},
          {"subtract_counter", Operand::subtracts_counter}}},
        {"luggage",
         {{"gets_token", Operand::gains_token},
          {"loses_all", Operand::loses_all},
          {"gets_detector", Operand::gains_detector}}},
        {"switch", {{"starts", Operand::starts}, {"stops", Operand::stops}}},
        {"leaving", {{"at_once", 0}, {"blinking", 0x80}}},
        {"prop_message",
         {{"show", PropMessage::show},
          {"hide", PropMessage::hide},
          {"wreck", PropMessage::wreck},
          {"break", PropMessage::destroy},
          {"remove", PropMessage::vanish},
          {"start", PropMessage::start},
          {"stop", PropMessage::stop},
          {"on", PropMessage::activate},
          {"off", PropMessage::deactivate}}},
        {"fade", {{"in", Operand::to_picture}, {"to_black", Operand::to_black}, {"to_white", Operand::to_white}}},
        {"part", {{"eye", Operand::eye}, {"target", Operand::target}, {"orbit", Operand::round_target}}},
        {"follows",
         {{"nobody", 0},
          {"with_eye", SceneView::eye_follows},
          {"with_target", SceneView::target_follows | SceneView::target_stays_with_goal},
          {"from_target", SceneView::eye_goes_with_target | SceneView::eye_stays_with_goal}}},
        {"bend", {{"straight", -1}}},
        {"picture",
         {{"ends", EventScreen::ends},
          {"card", EventScreen::card_with_first_answer},
          {"other_card", EventScreen::card_with_second_answer},
          {"card_goes", EventScreen::card_goes},
          {"roll", EventScreen::roll_begins},
          {"first_rolls", EventScreen::first_rolls},
          {"all_roll", EventScreen::all_roll},
          {"bird_flies", special | SpecialAction::machine_flies},
          {"bird_is_followed", special | SpecialAction::machine_is_watched},
          {"bird_smokes_no_more", special | SpecialAction::bird_smokes_no_more},
          {"wren_stands", special | SpecialAction::player_stands},
          {"wren_is_healed", special | SpecialAction::player_is_healed},
          {"rooms_are_lit", special | SpecialAction::all_areas_are_lit}}},
        {"door_message",
         {{"open", 0}, {"close", 1}, {"open_at_once", 2}, {"close_at_once", 3}, {"open_fast", 4}, {"close_fast", 5}}},
        {"music", {{"begins", Operand::begins}, {"ends", Operand::ends}, {"of_stage", Operand::is_the_stages}}},
        {"by",
         {{"flag", Operand::flag},
          {"counter", Operand::counter},
          {"weapon", Operand::weapon},
          {"difficulty", Operand::difficulty},
          {"skipping", Operand::is_skipped},
          {"answer", Operand::answer}}},
        {"archive", {{"of_the_map", 255}}},
        {"exercise",
         {{"aims", Training::took_aim},
          {"fires", Training::fired},
          {"reloads", Training::reloaded},
          {"leans", Training::stood_at_wall},
          {"leans_no_more", Training::is_off_wall},
          {"fires_leaning", Training::fired_leaning},
          {"rolls", Training::rolled},
          {"changes_weapon", Training::changed_weapon},
          {"locks_on", Training::locked_on},
          {"strikes", Training::struck},
          {"heals", Training::healed},
          {"throws_charge", Training::set_off_charge},
          {"looks_left", Training::looked_left},
          {"looks_right", Training::looked_right}}},
        {"opponent", {{"is_weak", 0}, {"arrives", 1}}},
    };
    // Static, because a reference to it is returned; an ordinary local would be gone by then.
    static const Words none;
    // Uses find since the map is constant and [] would want to insert a missing name.
    const auto found = all.find(operand);
    return found == all.end() ? none : found->second;
}

// Derives each format from its row in forms, so a change to an operand string changes the game's
// table as well. For `player`, "*x *z *turned act *motion" gives five operands and the mask 0x17:
// bits 0, 1, 2 and 4 are set, and `act` leaves bit 3 clear.
void put_command_formats() {
    // The same constant is the size of forms, so the index stays inside it.
    for (u32 command = 0; command < event_command_count; ++command) {
        const EventCommandFormat& format = event_command_formats[command];
        u8 count = 0;
        // One bit for an operand, the first being bit 0. Sixteen bits are all there is: a "*" on a
        // seventeenth operand would be lost in the cast.
        u16 wide = 0;
        for (const std::string_view operand : words_of(forms[command].operands)) {
            // Tested before count goes up, so that the bit is the operand's place counted from 0.
            // Only a "*" at the very front is seen; put behind another mark, it would leave the
            // operand at one byte.
            if (operand.starts_with('*')) wide |= u16(1 << count);
            // Optional and unwritten operands count too, since they still have their place in the
            // command: "tenths _entry page" makes three, though a script writes two.
            ++count;
        }
        // Replaces the whole byte, so a command that isn't left out gets 0 whatever stood there
        // before.
        format.skipping = u8(forms[command].is_left_out ? EventCommandFormat::left_out : 0);
        format.operand_count = count;
        format.wide_operands = wide;
    }
}

} // namespace cartridge
