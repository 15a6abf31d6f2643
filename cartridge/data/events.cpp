/*
 * Writes the starting values of the event system: its state before a script runs, the angle units,
 * door messages, speaker names, command formats and sprites. The put functions write one group
 * each, and events_data calls them in turn. Once the command formats are written, it enters the
 * code of switch_archive and checkpoint under their command numbers, which serve as indexes.
 */
#include "cartridge/event_pictures.hpp"
#include "cartridge/scripts/command_forms.hpp"

#include "game/events/commands.hpp"
#include "game/events/overlay_object.hpp"
#include "game/events/places.hpp"
#include "game/events/scripts.hpp"
#include "game/events/text_pages.hpp"
#include "game/events/triggers.hpp"
#include "game/events/waits.hpp"
#include "game/world/things.hpp"

#include <numbers>

namespace cartridge {

using namespace game;

static void put_state() {
    event_archive = Ptr<EventArchive>(0x8020A800);
    loaded_event_archive = no_event_archive;
    running_script_index = running_script_id = -1;
    ended_script = -1;
    script_timer = -1;
    loaded_text_entry = 255;
    no_event_wait->kind = script_holder->kind = u8(EventWaitEntry::nothing);
    scenes_have_bars = true;
}

static void put_angles() {
    // Half a turn is pi against 180 units, the ratio of radians to degrees: 90 units times pi /
    // 180 make pi / 2.
    for (const AngleUnit* unit : {&*queued_turn_unit, &*heading_unit, &*turn_unit, &*orbit_unit}) {
        unit->half_turn = std::numbers::pi;
        unit->units = 180;
    }
    marker_turn = 0;
}

static void put_door_messages() {
    constexpr std::array<s32, 8> messages{Door::open,
                                          Door::close,
                                          Door::open_at_once,
                                          Door::shut_at_once,
                                          Door::open | Door::fast,
                                          Door::close | Door::fast,
                                          Door::somebody_there,
                                          Door::somebody_there};
    for (u32 i = 0; i < messages.size(); ++i) door_messages[i] = messages[i];
}

static void put_speakers() {
    const Ptr<char> nobody = place_text("");
    // The slots share one text at first. Then 1 to 4 get names of their own, while 0 and those
    // after 4 keep the shared one.
    for (u32 i = 0; i < speaker_names.count; ++i) speaker_names[i] = nobody;
    u32 i = 1;
    for (const char* name : {"WREN", "ODO", "CAPTAIN", "FALCONER"}) speaker_names[i++] = place_text(name);
}

void events_data() {
    put_state();
    put_command_formats();
    event_command_code[EventCommand::switch_archive] = switch_archive_code;
    event_command_code[EventCommand::checkpoint] = checkpoint_code;
    put_angles();
    put_door_messages();
    put_speakers();
    put_event_sprites();
}

} // namespace cartridge
