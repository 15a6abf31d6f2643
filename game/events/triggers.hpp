/// Hears what happens in a stage (see EventTrigger in game/upward_calls.hpp), has the running script go on, or starts
/// the first one whose conditions all hold.
#pragma once

#include "game/events/event_archive.hpp"
#include "game/upward_calls.hpp"

namespace game {

/// The script that this starts, as an id; -1 is none.
s32 event_trigger_lookup(EventTrigger kind, u16 value);
GUEST_ROUTINE(0x8009C050, event_trigger_lookup);
/// All conditions of a list hold. An empty list never does.
bool event_conditions_test(EventTrigger kind, u16 value, Ptr<u8> list);
GUEST_ROUTINE(0x8009BBB8, event_conditions_test);
/// How many enemies of a class are left on the map, be they in play or not.
s32 event_map_entry_count(u8 call_class);
GUEST_ROUTINE(0x8009C22C, event_map_entry_count);

/// Loads the scripts that all maps share, for the player's death.
void event_run_common_defeat();
GUEST_ROUTINE(0x8009CBB0, event_run_common_defeat, event_run_common_33);

// What the next frame tells the scripts.
inline constexpr Global<0x8010E0FA, u8> player_has_died;
inline constexpr Global<0x8010E0F8, s16> object_was_used;

/// What a script answers to somebody who asks: it may refuse.
inline constexpr Global<0x8011F771, u8> event_answer;
/// A word and a button of the second controller that open all doors.
inline constexpr Global<0x8010D570, s32> doors_can_be_forced;

} // namespace game
