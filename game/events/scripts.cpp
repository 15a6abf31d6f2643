/*
 * Interprets the scripts of an archive that lies in one fixed buffer: a header, the list of
 * scripts, then commands of varying length. event_script_run starts a script or goes on at
 * next_command, and stops when commands_left is used up, a wait holds the script or the archive
 * changes. event_script_finish then leaves the id in ended_script for the triggers. There is one
 * set of running state, so starting a script drops whatever the last one waited for.
 */
#include "game/events/scripts.hpp"

#include "game/events/commands.hpp"
#include "game/events/text_pages.hpp"
#include "game/events/triggers.hpp"
#include "game/events/waits.hpp"
#include "game/graphics/frame.hpp"
#include "game/sound/music_tracks.hpp"
#include "game/stage/progress.hpp"
#include "game/system/archives.hpp"
#include "game/system/bytes.hpp"
#include "game/system/cartridge_faults.hpp"
#include "game/two_d/fade.hpp"
#include "game/world/areas.hpp"

#include <algorithm>

namespace game {
namespace {

u32 archive_end() { return event_archive.value().address + event_archive_room; }

struct DoneBit {
    Reference<u32> word;
    u32 bit;
};
DoneBit done_bit(s32 script) {
    // Each archive has four words, one bit per script: script 37 of archive 2 is bit 5 of word 9.
    return {event_progress->done[4 * loaded_event_archive + (script >> 5)], 1u << (script & 31)};
}

/// Names the first thing in the archive that no script can have. It does no harm; but what follows it is misread.
void look_for_faults(u8 archive, u32 size) {
    const u32 start = event_archive.value().address, end = start + size;
    for (s32 i = 0; i < event_archive->script_count; ++i) {
        const EventScript& script = *event_script(i);
        u32 at = start + event_archive->commands + script.commands;
        // Both the entry in the list and the two bytes of the command count have to lie within
        // what was loaded.
        if (start + sizeof(EventArchive) + u32(i + 1) * sizeof(EventScript) > end || at + 2 > end)
            return report_cartridge_fault("the list of scripts of map %u is damaged after %d of them", archive, i);
        const u32 count = read_packed<u16>(at);
        at += 2;
        for (u32 command = 0; command < count; ++command) {
            const u8 number = at < end ? *Ptr<u8>(at) : u8(255);
            if (number >= event_command_count)
                return report_cartridge_fault(
                    "command %u of script %u of map %u has the number %u, which means nothing", command + 1,
                    script.id.value(), archive, number);
            // The length is looked up by number, so the number has to be checked first. One wrong
            // length would shift all the commands behind it.
            at += u32(event_command_length(number));
        }
    }
}

} // namespace

// --- archives --------------------------------------------------------------------------------------------------------

void event_archive_load(u8 archive) {
    const bool is_common = archive == common_event_archive;
    if (is_common) ++stage_progress->deaths;
    // Entry 0 holds the common scripts, so map 5 is entry 6.
    const u32 size = rom_archive_read_entry(event_archive.as<u8>(), event_archives, is_common ? 0 : u8(archive + 1));
    // The new archive already lies in the buffer, but finishing needs only the id. It leaves that
    // id in ended_script, which is cleared below, or a trigger of the new archive could take it
    // for one of its own.
    event_script_finish(s16(running_script_id));
    release_script(); // or the new ones would wait for what it waited for
    loaded_event_archive = archive;
    ended_script = -1;
    event_flags.clear(script_has_run);
    if (size >= sizeof(EventArchive) && size <= event_archive_room) return look_for_faults(archive, size);
    report_cartridge_fault("the scripts of map %u are missing or damaged; none runs there", archive);
    // An empty header has a script count of 0, so no id is found and nothing starts.
    fill_memory(event_archive.value().address, 0, sizeof(EventArchive)); // its floors call enemies all the same
}

void event_system_init() {
    loaded_event_archive = no_event_archive;
    event_system_reset();
    event_flags = 0; // the next map has its own scripts, whatever was chosen before
    progress_block_clear();
    pause_screen_is_locked = unread_switch = false;
    player_has_died = false;
    stage_picks_music = false;
    event_waits_clear();
}

void event_system_reset() {
    release_script();
    running_script_index = running_script_id = -1;
    next_command = null;
    scene_is_skipped = false;
    object_was_used = 0;
    ended_script = -1;
    event_flags.clear(skips_scene | only_brings_enemies);
    event_wait_drop_moves(255, false);
}

void event_flags_clear_executed() { event_flags.clear(command_has_run); }

// --- running ---------------------------------------------------------------------------------------------------------

static void begin(s32 index) {
    const EventScript& script = *event_script(index);
    event_flags |= script_has_run;
    running_script_index = index;
    running_script_id = script.id;
    // Marked at the start and not at the end: a script that is broken off counts as done, too.
    event_script_done_set(script.id);
    const Ptr<u8> commands = event_archive.as<u8>() + event_archive->commands + script.commands;
    commands_left = read_packed<u16>(commands.address);
    // The commands begin behind their count of two bytes.
    next_command = commands + 2;
    text_page_close();
}

// A start resets the system before it looks for the id. Even when it returns false, the script
// that ran before has lost its place and its wait. True only says that the script ran, not that it
// reached its end.
bool event_script_run(s32 id, u32 goes_on) {
    if (!goes_on) {
        event_system_reset();
        const s32 index = event_script_index(u16(id));
        if (index < 0) return false;
        running_script = event_script(index);
        if (!event_script_may_run(running_script)) return false;
        begin(index);
    }
    // A command may load another archive into the same buffer. Then `next` would point into
    // foreign data, so the loop has to notice the change.
    const u8 archive = loaded_event_archive;
    while (commands_left > 0) {
        const Ptr<u8> command = next_command, end = script_end();
        if (command >= end) { // of a damaged archive
            commands_left = 0;
            break;
        }
        const Ptr<u8> next = command + event_command_execute(command, running_script);
        // Another archive lies there now, or the script was told to end.
        if (loaded_event_archive != archive || running_script_index == -1) return true;

        // A command may pass over others behind it. Each one passed is counted: if commands of 4
        // and 6 bytes follow each other and the result is 10, two are taken off. Otherwise
        // commands_left would no longer fit next_command.
        for (Ptr<u8> passed = command; passed < next && commands_left > 0; passed += event_command_length(*passed))
            --commands_left;
        // Stored before the waits are looked at, so that a held script goes on behind the command
        // that held it.
        next_command = next;
        // This wait ends only the present run. It is released at once, and the next call with
        // `goes_on` continues from here.
        if (script_holder->kind == EventWaitEntry::next_trigger) return release_script(), true;
        if (script_is_held()) return true;
    }
    event_script_finish(s16(running_script_id));
    return true;
}

void event_script_finish(s16 id) {
    if (id == -1) return;
    // A script may end while drawing is still paused.
    drawing_resume();
    ended_script = -1;
    // Only the index says that none runs; running_script_id keeps its value.
    running_script_index = -1;
    scene_zone_set(-1);
    if (event_flags.has(script_has_run)) ended_script = id;
}

// Walks over the commands that are left, so the result holds only while next_command and
// commands_left belong together. A last length may reach past the buffer, hence the limit at the
// end.
Ptr<u8> script_end() {
    Ptr<u8> end = next_command;
    for (s32 i = 0; i < commands_left && end.address < archive_end(); ++i) end += event_command_length(*end);
    return std::min(end, Ptr<u8>(archive_end()));
}

// --- the archive's scripts -------------------------------------------------------------------------------------------

s32 event_script_index(u16 id) {
    // 128 is what the four words of done bits hold; a higher index would reach into the bits of
    // the next archive. Of several scripts with the same id the first is found.
    const s32 count = std::min<s32>(event_archive->script_count, 128);
    for (s32 i = 0; i < count; ++i)
        if (event_script(i)->id == id) return i;
    return -1;
}

bool event_script_done_test(u16 id) {
    const s32 script = event_script_index(id);
    return script >= 0 && done_bit(script).word.has(done_bit(script).bit);
}
void event_script_done_set(u16 id) {
    const s32 script = event_script_index(id);
    if (script >= 0) done_bit(script).word |= done_bit(script).bit;
}
void script_done_bits_clear() {
    const auto& done = event_progress->done;
    fill_memory(Ptr<u32>(done).address, 0, done.size);
}

bool event_script_may_run(Ptr<EventScript> script) {
    // This bars repeatable scripts as well.
    if (script->flags.has(EventScript::not_after_jump) && stage_progress->starts_at_checkpoint) return false;
    return script->flags.has(EventScript::repeatable) || !event_script_done_test(script->id);
}
bool event_script_enabled(Ptr<EventScript> script) {
    // Only this test asks for the enabled flag. event_script_run doesn't, so a script can be
    // started by its id while triggers pass it over.
    return script->flags.has(EventScript::enabled) && event_script_may_run(script);
}

// --- skipping --------------------------------------------------------------------------------------------------------

void event_scene_skip() {
    drawing_resume();
    release_script();
    event_wait_count = 0;
    script_timer = 0;
    scene_is_skipped = true;
    event_flags |= skips_scene;
    text_page_close();
    // Counted now, while next_command still stands where the script will go on.
    figures_to_skip = u8(event_count_load_commands(next_command));
    // Has to follow release_script, which would drop this wait too.
    begin_wait(EventWait::fade_over, 0);
    screen_fade_start_black();
    screen_fade_notify();
}

// commands_left counts from next_command, so `from` has to point there. With five commands left,
// of which the first and the fourth load figures, the result is 2.
s32 event_count_load_commands(Ptr<u8> from) {
    s32 count = 0;
    for (s32 i = 0; i < commands_left && from.address < archive_end(); ++i, from += event_command_length(*from))
        count += *from == EventCommand::load_figures;
    return count;
}

extern const std::span<const RoutineEntry> event_script_routines{
    routines<event_archive_load, event_system_init, event_system_reset, event_flags_clear_executed, event_script_run,
             event_script_finish, event_script_index, event_script_done_test, event_script_done_set,
             script_done_bits_clear, event_script_may_run, event_script_enabled, event_scene_skip,
             event_count_load_commands>};

} // namespace game
