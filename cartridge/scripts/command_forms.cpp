#include "cartridge/scripts/command_forms.hpp"

#include "cartridge/figures/motions.hpp"
#include "cartridge/people.hpp"
#include "game/events/event_archive.hpp"
#include "game/events/event_screens.hpp"
#include "game/upward_calls.hpp"

namespace cartridge {

using namespace game;

static constexpr bool left_out = true;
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
std::span<const CommandForm> command_forms() { return forms; }

std::vector<std::string_view> words_of(std::string_view line) {
    std::vector<std::string_view> words;
    for (size_t at = line.find_first_not_of(' '); at != line.npos; at = line.find_first_not_of(' ', at)) {
        const size_t end = std::min(line.find(' ', at), line.size());
        words.push_back(line.substr(at, end - at));
        at = end;
    }
    return words;
}

const std::map<std::string_view, ConditionForm>& condition_forms() {
    const auto happened = [](EventTrigger kind, std::string_view operands) {
        return ConditionForm{u8(kind), operands};
    };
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

const std::map<std::string_view, int>& operand_words(std::string_view operand) {
    using Words = std::map<std::string_view, int>;
    static const std::map<std::string_view, Words> all{
        {"who", {{"wren", 255}}},
        {"figure",
         {{"wren", Person::wren},
          {"odo", Person::odo},
          {"squire", Person::squire},
          {"cook", Person::cook},
          {"watchman", Person::watchman},
          {"captain", Person::captain},
          {"armour", Person::armour},
          {"nobody", 255}}},
        {"weapon", {{"none", 255}, {"as_before", 254}, {"hand_gun", 0}, {"repeater", 1}, {"scatter_gun", 2}}},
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
        {"act", {{"makes", 6}}},
        {"whom", {{"figure", 0}, {"camera", 1}}},
        {"yes", {{"if_something_is_carried", 255}}},
        {"sequence",
         {{"ends", 0},
          {"begins", 1},
          {"back_to_title", 2},
          {"player_acts", 3},
          {"shows_summary", 4},
          {"countdown", 5},
          {"back_to_checkpoint", 6},
          {"can_not_be_skipped", 7},
          {"can_be_skipped", 8},
          {"stage_ends", 9},
          {"locks_pause", 10},
          {"unlocks_pause", 11}}},
        {"how", {{"add", 0}, {"subtract", 1}, {"set", 2}, {"subtract_counter", 3}}},
        {"luggage", {{"gets_token", 0}, {"loses_all", 1}, {"gets_detector", 2}}},
        {"switch", {{"starts", 0}, {"stops", 1}}},
        {"leaving", {{"at_once", 0}, {"blinking", 0x80}}},
        {"prop_message",
         {{"show", 1},
          {"hide", 2},
          {"wreck", 3},
          {"break", 4},
          {"remove", 5},
          {"start", 6},
          {"stop", 7},
          {"on", 8},
          {"off", 9}}},
        {"fade", {{"in", 0}, {"to_black", 1}, {"to_white", 3}}},
        {"part", {{"eye", 0}, {"target", 1}, {"orbit", 2}}},
        {"follows", {{"nobody", 0}, {"with_eye", 4}, {"with_target", 0x18}, {"from_target", 0x82}}},
        {"bend", {{"straight", -1}}},
        {"picture",
         {{"ends", EventScreen::ends},
          {"card", EventScreen::card_with_first_answer},
          {"other_card", EventScreen::card_with_second_answer},
          {"card_goes", EventScreen::card_goes},
          {"roll", EventScreen::roll_begins},
          {"first_rolls", EventScreen::first_rolls},
          {"all_roll", EventScreen::all_roll},
          {"bird_flies", 0x80 + 40},
          {"bird_is_followed", 0x80 + 49},
          {"wren_stands", 0x80 + 56},
          {"rooms_are_lit", 0x80 + 61}}},
        {"door_message",
         {{"open", 0}, {"close", 1}, {"open_at_once", 2}, {"close_at_once", 3}, {"open_fast", 4}, {"close_fast", 5}}},
        {"music", {{"begins", 0}, {"ends", 1}, {"of_stage", 2}}},
        {"by", {{"flag", 0}, {"counter", 1}, {"weapon", 2}, {"difficulty", 3}, {"skipping", 4}, {"answer", 5}}},
        {"archive", {{"of_the_map", 255}}},
        {"exercise",
         {{"aims", 0},
          {"fires", 1},
          {"reloads", 2},
          {"leans", 3},
          {"leans_no_more", 4},
          {"fires_leaning", 5},
          {"rolls", 7},
          {"changes_weapon", 8},
          {"locks_on", 9},
          {"strikes", 10},
          {"heals", 11},
          {"throws_charge", 12},
          {"looks_left", 14},
          {"looks_right", 15}}},
        {"opponent", {{"is_weak", 0}, {"arrives", 1}}},
    };
    static const Words none;
    const auto found = all.find(operand);
    return found == all.end() ? none : found->second;
}

void put_command_formats() {
    for (u32 command = 0; command < event_command_count; ++command) {
        const EventCommandFormat& format = event_command_formats[command];
        u8 count = 0;
        u16 wide = 0;
        for (const std::string_view operand : words_of(forms[command].operands)) {
            if (operand.starts_with('*')) wide |= u16(1 << count);
            ++count;
        }
        format.skipping = u8(forms[command].is_left_out ? EventCommandFormat::left_out : 0);
        format.operand_count = count;
        format.wide_operands = wide;
    }
}

} // namespace cartridge
