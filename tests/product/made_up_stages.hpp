/// Stages with two maps each, for what goes through many of them.
#pragma once

#include "cartridge/image.hpp"
#include "game/events/event_archive.hpp"
#include "game/stage/stages.hpp"

namespace cartridge {
void events_data();
void stages_data();
}

inline void put_made_up_stages() {
    cartridge::events_data();
    cartridge::stages_data();
    for (u32 stage = 0; stage < game::first_maps.count; ++stage) game::first_maps[stage] = u8(2 * stage);
}

/// Their cartridge, with these scripts.
inline cartridge::Bytes made_up_cartridge(cartridge::Bytes (*scripts)()) {
    const cartridge::Data stages{"stages", put_made_up_stages};
    const cartridge::Asset archives{"scripts", game::event_archives, scripts};
    return cartridge::build_image({&stages, 1}, {&archives, 1});
}
