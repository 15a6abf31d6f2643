/*
 * Takes in the triggers of a stage and decides which script runs because of them. `event_trigger`
 * is the centre: it keeps the timers going, looks after what holds the running script, has that
 * script go on, and only when none runs looks for a new one. A script qualifies when it is enabled
 * and `event_conditions_test` accepts its list, which `holds` judges one condition at a time. The
 * senders at the end wrap `event_trigger` for callers who need an answer, or who send only under
 * certain circumstances.
 */
#include "game/events/triggers.hpp"

#include "game/enemies/enemy_keeper.hpp"
#include "game/events/commands.hpp"
#include "game/events/game_flags.hpp"
#include "game/events/scripts.hpp"
#include "game/events/waits.hpp"
#include "game/game_state.hpp"
#include "game/sound/music_tracks.hpp"
#include "game/stage/progress.hpp"
#include "game/stage/stages.hpp"
#include "game/system/keyed_list.hpp"
#include "game/system/pad_input.hpp"
#include "game/upward_calls.hpp"
#include "game/world/map_memory.hpp"
#include "game/world/placements.hpp"
#include "game/world/player_controls.hpp"
#include "game/world/zones.hpp"

namespace game {
namespace {

// Has the same number as the condition `called`, so that `holds` can compare a trigger with a
// condition type directly.
constexpr EventTrigger script_called{EventCondition::called};

// --- conditions ------------------------------------------------------------------------------------------------------

bool player_is_in_zone(u16 id) {
    if (!player_records[0]) return false;
    const s32 index = player_records[0]->zone;
    // The range is checked while the index is still signed: -1 turned into u32 would point far
    // outside the zones.
    if (index < 0 || index >= zone_count) return false;
    const Zone& zone = stage_zones[u32(index)];
    // Scripts name a zone by the id stored in it, not by its index, and only zones marked for
    // scripts count.
    return zone.flags.has(Zone::script) && zone.id == id;
}

u32 counter(u8 number) { return u32(event_counter_get(number)); }

// The high byte is the enemy's id and the low byte the limit, which itself still counts. An enemy
// who isn't in play fulfils neither condition.
bool health_is(const EventCondition& condition) {
    const Ptr<Character> enemy = event_find_active_character(condition.high);
    if (!enemy) return false;
    return condition.type == EventCondition::health_up_to ? enemy->health <= condition.low
                                                          : enemy->health >= condition.low;
}

bool holds(const EventCondition& condition, EventTrigger kind, u16 value) {
    const u8 high = condition.high, low = condition.low;
    // Some conditions need one wide number instead of two bytes: high 0x01 and low 0x2C make
    // 0x12C, which is 300.
    const u16 wanted = u16(high << 8 | low);
    switch (condition.type) {
    case EventCondition::called:
    // Only the kind of trigger matters here. The value is ignored, because `call_script` has
    // already picked the script by its id.
    case u8(EventTrigger::object_used): return u8(kind) == condition.type;
    case EventCondition::player_in_zone: return player_is_in_zone(wanted);
    // A minute is 1800 frames, 30 to the second, so a wanted 2 holds from frame 3600 on.
    case EventCondition::minutes_played: return frame_counter / 1800 >= wanted;
    case EventCondition::flag_is: return game_flag_test(high) == low;
    case EventCondition::counter_is: return counter(high) == low;
    case EventCondition::counter_from: return counter(high) >= low;
    case EventCondition::button_pressed: return input_pressed[0].has(button_assignments[0].action);
    case EventCondition::enemies_gone: return count_enemies_in_play() <= 0;
    case EventCondition::health_up_to:
    case EventCondition::health_from: return health_is(condition);
    // These types put no restriction on a script; its other conditions decide.
    case 22:
    case 24:
    case 25:
    case 27: return true;
    }
    // What has no case above and lies beyond the last trigger kind holds. Types up to
    // `player_died` need a trigger of exactly that kind with exactly that value.
    return condition.type > u8(EventTrigger::player_died) || (u8(kind) == condition.type && value == wanted);
}

Ptr<u8> conditions_of(const EventScript& script) {
    // Both offsets count in bytes: the first leads from the start of the archive to its condition
    // data, the second from there to the list of this script.
    return event_archive.as<u8>() + event_archive->conditions + script.conditions;
}

// --- what goes on with every trigger ---------------------------------------------------------------------------------

void step_timers() {
    // Counters used as timers go up by one on every third frame. Bit i of `timers` lets counter i
    // run.
    if (frame_counter % 3 != 0) return;
    const auto& counters = event_progress->counters;
    for (u32 i = 0; i < counters.count; ++i)
        if (event_progress->timers.has(1u << i)) ++counters[s32(i)];
}

// Whether START may cut the scene short. `always_skippable` is asked first and so outweighs both a
// skip already made and `unskippable`. Otherwise the script must be held by one of the waits
// listed; with no holder the kind is `nothing`, and the answer is no.
bool scene_may_be_skipped() {
    if (running_script_index == -1) return false;
    const u16 flags = running_script->flags;
    if (flags & EventScript::always_skippable) return true;
    if (scene_is_skipped || flags & EventScript::unskippable) return false;
    switch (EventWait(script_holder->kind.value())) {
    case EventWait::character_moved:
    case EventWait::text_gone:
    case EventWait::time_over:
    case EventWait::path_walked: return true;
    default: return false;
    }
}

// Below zero the timer is off. At zero it reports the end and then drops to -1, so it reports
// once: a timer of 2 goes to 1, then to 0, and completes its wait on the third call.
void step_script_timer() {
    if (script_timer < 0) return;
    if (script_timer == 0) event_wait_complete(EventWait::time_over, 0);
    --script_timer;
}

void call_script(u16 value) {
    constexpr u16 runs_script = 0x80;
    // Bit 0x80 tells scripts from classes of enemies and isn't part of the id: 0x85 calls script
    // 5, while 5 calls class 5.
    const u16 id = value & 0xFF7F;
    if (!(value & runs_script)) { // it calls a class of enemies
        keyed_list_add(called_enemies, 0, s16(id), 0);
        return;
    }
    const s32 index = event_script_index(id);
    if (index < 0 || !event_script_enabled(event_script(index))) return;
    // A call alone isn't enough. The script's whole list is tested, with the call as the trigger,
    // so its other conditions can still keep it from starting.
    if (event_conditions_test(script_called, 0, conditions_of(*event_script(index)))) event_script_run(id, false);
}

} // namespace

// The order of the steps decides what a trigger can do. While a script is held or running, the
// trigger starts nothing new and isn't kept for later; whoever sends it can't rely on its being
// heard. The result is 0 on every path.
s32 event_trigger(EventTrigger kind, s16 value) {
    if (event_flags.has(events_are_off) || loaded_event_archive == no_event_archive) return 0;
    // Only the trigger of the frame moves the counters and checks the holder. Others may come
    // several times in a frame and would make them run too fast.
    if (kind == EventTrigger::frame_began) {
        step_timers();
        event_wait_check_holder();
    }
    if (game_mode_bits.has(event_is_updated) && input_pressed[0].has(pad_start) && scene_may_be_skipped()) {
        event_scene_skip();
        return 0;
    }
    step_script_timer();
    if (script_is_held()) return 0;
    // The running script goes on with whatever trigger comes first after its hold has ended. The
    // trigger itself is used up by this.
    if (running_script_index != -1) {
        event_script_run(running_script_index, true);
        return 0;
    }

    if (kind == script_called) {
        call_script(u16(value));
        return 0;
    }
    // The value of a death is the enemy's class, with 0x100 added while others of it live. For
    // class 5 that is 0x105, and 5 once the last one is dead, so a condition can wait for either.
    if (kind == EventTrigger::enemy_died) {
        constexpr s16 others_live = 0x100;
        value &= 0xFF7F;
        if (event_map_entry_count(u8(value)) != 0) value |= others_live;
    }
    const s32 script = event_trigger_lookup(kind, u16(value));
    if (kind == EventTrigger::script_ended) ended_script = -1;
    if (script != -1) event_script_run(script, false);
    return 0;
}

// The first match in the order of the archive wins, so an earlier script takes precedence over a
// later one with the same conditions.
s32 event_trigger_lookup(EventTrigger kind, u16 value) {
    if (loaded_event_archive == no_event_archive) return -1;
    for (s32 i = 0; i < event_archive->script_count; ++i) {
        const Ptr<EventScript> script = event_script(i);
        if (event_script_enabled(script) && event_conditions_test(kind, value, conditions_of(*script)))
            return script->id;
    }
    return -1;
}

bool event_conditions_test(EventTrigger kind, u16 value, Ptr<u8> list) {
    const s32 count = *list;
    // The list is a byte with the count, and the conditions follow right behind it.
    const Ptr<EventCondition> conditions((list + 1).address);
    for (s32 i = 0; i < count; ++i) {
        const EventCondition& condition = *(conditions + i);
        // Ends the test early with success: what stands before it has held, and what comes after
        // it isn't looked at.
        if (condition.type == EventCondition::enough) return true;
        if (!holds(condition, kind, value)) return false;
    }
    return count != 0;
}

// Counts from the saved characters of the map instead of those in play. The class comes from the
// placement, and the dead are told by a health of zero. A map without saved characters counts as
// empty.
s32 event_map_entry_count(u8 call_class) {
    const Local<s16> first, count;
    if (!saved_characters_find(first, count)) return 0;
    s32 living = 0;
    for (s32 i = *first; i < *first + *count; ++i) {
        const SavedCharacter& saved = stage_progress->characters[i];
        living += character_placements[saved.placement].call_class == call_class && saved.health > 0;
    }
    return living;
}

// --- senders ---------------------------------------------------------------------------------------------------------

static bool ask(EventTrigger kind, s16 value) {
    // Yes is the default, so where no script objects the thing is allowed. The answer is read as
    // soon as `event_trigger` returns; a script that refuses must have done so by then.
    event_answer = true;
    event_trigger(kind, value);
    return event_answer;
}
bool event_door_allowed(s16 value) {
    // When a door is forced, `ask` isn't reached, so no script hears of the attempt.
    const bool forced = doors_can_be_forced != 0 && pad_input[1].held.has(pad_z);
    return forced || ask(EventTrigger::door_tried, value);
}
bool event_object_allowed(s16 value) { return ask(EventTrigger::object_tried, value); }

void event_trigger_in_training(s16 value) {
    if (current_map == training_map) event_trigger(EventTrigger::trained, value);
}

void event_player_died() { // says who is dead with every frame, but the scene of his death begins once
    // Once the common scripts are loaded, his death is already being dealt with, and the flag must
    // not be raised again.
    if (loaded_event_archive != common_event_archive) player_has_died = true;
}

// The archive has to be loaded before the lookup, which searches whatever archive is there. The
// script is started directly and not by `event_trigger`, so a hold or a script that was running
// can't swallow the defeat.
void event_run_common_defeat() {
    constexpr u8 defeat = 8;
    music_track_request(defeat);
    event_archive_load(common_event_archive);
    const s32 script = event_trigger_lookup(EventTrigger::player_died, 0);
    if (script != -1) event_script_run(script, false);
}

extern const std::span<const RoutineEntry> event_trigger_routines{
    routines<event_trigger, event_trigger_lookup, event_conditions_test, event_map_entry_count, event_door_allowed,
             event_object_allowed, event_trigger_in_training, event_player_died, event_run_common_defeat>};

} // namespace game
