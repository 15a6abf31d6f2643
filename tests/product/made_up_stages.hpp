/// Stages with two maps each, for what goes through many of them.
#pragma once

#include "cartridge/image.hpp"
#include "game/events/event_archive.hpp"
#include "game/stage/stages.hpp"

namespace cartridge {
void stages_data();
}

// Fills the command tables before stages_data runs, and writes first_maps after it, so that these
// values stand over whatever it put there.
inline void put_made_up_stages() {
    using game::EventCommand, game::event_command_formats;
    game::event_command_code[EventCommand::switch_archive] = game::switch_archive_code;
    game::event_command_code[EventCommand::checkpoint] = game::checkpoint_code;
    for (const u32 command : {EventCommand::wait, EventCommand::switch_archive, EventCommand::checkpoint})
        event_command_formats[command].operand_count = 1;
    event_command_formats[EventCommand::wait].wide_operands = 1;
    cartridge::stages_data();
    // Stage n begins on map 2n, which makes 2n + 1 its second map: stage 1 has maps 2 and 3.
    for (u32 stage = 0; stage < game::first_maps.count; ++stage) game::first_maps[stage] = u8(2 * stage);
}

/// Their cartridge, with these scripts.
inline cartridge::Bytes made_up_cartridge(cartridge::Bytes (*scripts)()) {
    const cartridge::Data stages{"stages", put_made_up_stages};
    const cartridge::Asset archives{"scripts", game::event_archives, scripts};
    return cartridge::build_image({&stages, 1}, {&archives, 1});
}

/// On each stage's second map lies a checkpoint; in stages 1, 5, 9 and so on there are two.
inline cartridge::Bytes scripts_with_checkpoints() {
    using game::EventCommand;
    const cartridge::Bytes nothing{0, 0}, one{0, 1, EventCommand::checkpoint, 1},
        two{0, 2, EventCommand::checkpoint, 1, EventCommand::checkpoint, 2};
    std::vector<cartridge::Bytes> archives;
    // Archive n is for map n - 1, so archive 0 has none. There map is -1, and both remainders are
    // -1 in C++, which picks nothing.
    for (int number = 0; number <= 64; ++number) {
        cartridge::Bytes& archive = archives.emplace_back(cartridge::Bytes{0, 1, 0, 0, 0, 14, 0, 1, 0, 0, 0, 0, 0, 0});
        const int map = number - 1;
        // The test for two has to come first, since 3, 11 and 19 are odd as well and would get
        // one. Map 3 belongs to stage 1, map 11 to stage 5.
        const cartridge::Bytes& script = map % 8 == 3 ? two : map % 2 == 1 ? one : nothing;
        archive.insert(archive.end(), script.begin(), script.end());
    }
    return cartridge::pack_archive(archives);
}
