#include "cartridge/image.hpp"

#include "game/events/event_archive.hpp"
#include "game/stage/stages.hpp"

#include <algorithm>

namespace cartridge {

using namespace game;

void stages_data() {
    // Two maps for each stage, and both look alike.
    constexpr u32 last_look = 40;
    for (u32 stage = 0; stage < first_maps.count; ++stage) first_maps[stage] = u8(2 * stage);
    for (u32 map = 0; map < stage_data_indices.count; ++map) stage_data_indices[map] = u8(std::min(map / 2, last_look));
    stage_names[0] = place_text("Harbour");
    stage_names[1] = place_text("Salt Mine");
    stage_names[2] = place_text("Old Town");
    stage_names[3] = place_text("Grelmark");

    event_command_code[event_switch_archive] = switch_archive_code;
    event_command_code[event_checkpoint] = checkpoint_code;
    for (const EventCommand command : {event_wait, event_switch_archive, event_checkpoint})
        event_command_formats[command].operand_count = 1;
    event_command_formats[event_wait].wide_operands = 1;
}

} // namespace cartridge
