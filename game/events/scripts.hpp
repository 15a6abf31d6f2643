/// Runs the scripts of the map, one at a time. A trigger starts a script or has it go on; each runs until something
/// holds it (see game/events/waits.hpp). Once started, it doesn't start again on this map, unless it is repeatable.
#pragma once

#include "game/events/event_archive.hpp"
#include "game/objects/object_pool.hpp"

namespace game {

enum : u8 { common_event_archive = 127, no_event_archive = 255 };
inline constexpr Global<0x8010E0F0, Ptr<EventArchive>> event_archive;
inline constexpr u32 event_archive_room = 12288;

/// Loads a map's scripts, or the common ones. A script that runs ends.
void event_archive_load(u8 archive);
GUEST_ROUTINE(0x800996B0, event_archive_load);

inline constexpr Global<0x8010E0F4, u16> event_flags;
enum EventFlag : u16 {
    skips_scene = 0x01,
    events_are_off = 0x02,
    only_brings_enemies = 0x04, // all other commands are passed over
    keeps_archive = 0x08,       // a script has chosen one that isn't the map's
    script_has_run = 0x10,
    command_has_run = 0x20,
};

void event_system_init();
GUEST_ROUTINE(0x8009C6D8, event_system_init);
void event_system_reset(); // before each script
GUEST_ROUTINE(0x8009C62C, event_system_reset);
void event_flags_clear_executed();
GUEST_ROUTINE(0x8009914C, event_flags_clear_executed);

// --- the running script ----------------------------------------------------------------------------------------------

inline constexpr Global<0x8010E134, s32> running_script_index; // -1: none runs
inline constexpr Global<0x8010E138, s32> running_script_id;
inline constexpr Global<0x8010E144, Ptr<EventScript>> running_script;
inline constexpr Global<0x8010E13C, Ptr<u8>> next_command;
inline constexpr Global<0x8010E140, u16> commands_left;
inline constexpr Global<0x8010E0F6, s16> ended_script; // its id, until the trigger has told it; -1 is none
inline constexpr Global<0x8010DF30, s32> script_timer; // frames that it waits; -1: it doesn't

/// Starts a script by its id, or has the running one go on. False when it may not start.
bool event_script_run(s32 id, u32 goes_on);
GUEST_ROUTINE(0x8009BE18, event_script_run);
void event_script_finish(s16 id); // -1: nothing to do
GUEST_ROUTINE(0x80099638, event_script_finish);

/// Where its commands end: nothing behind that is one.
Ptr<u8> script_end();

// --- those of the archive --------------------------------------------------------------------------------------------

inline Ptr<EventScript> event_script(s32 index) {
    return Ptr<EventScript>(event_archive.value().address + u32(sizeof(EventArchive))) + index;
}
s32 event_script_index(u16 id); // -1: there is none
GUEST_ROUTINE(0x800991B0, event_script_index);
bool event_script_done_test(u16 id);
GUEST_ROUTINE(0x800991F0, event_script_done_test);
void event_script_done_set(u16 id);
GUEST_ROUTINE(0x800994D4, event_script_done_set);
void script_done_bits_clear();
GUEST_ROUTINE(0x8009C7A0, script_done_bits_clear);

bool event_script_may_run(Ptr<EventScript> script);
GUEST_ROUTINE(0x80099548, event_script_may_run);
bool event_script_enabled(Ptr<EventScript> script); // for triggers
GUEST_ROUTINE(0x8009C01C, event_script_enabled);

// --- skipping a scene ------------------------------------------------------------------------------------------------

inline constexpr Global<0x8011F770, u8> scene_is_skipped;
inline constexpr Global<0x8011F772, u8> figures_to_skip; // times that figures are loaded: only the last one counts

/// Covers the picture and passes over whatever is only for watching. The script says where that ends.
void event_scene_skip();
GUEST_ROUTINE(0x8009C144, event_scene_skip);
s32 event_count_load_commands(Ptr<u8> from);
GUEST_ROUTINE(0x8009A9C0, event_count_load_commands);

} // namespace game
