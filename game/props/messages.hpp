/// What things are told. Scripts, and whoever opens a door, leave their messages on the boards of keyed_list; each
/// thing takes its own in every frame, whatever state it is in, or they would fill the room.
#pragma once

#include "game/system/keyed_list.hpp"

#include <optional>

namespace game {

/// What a prop understands; most kinds know only some of these.
enum PropMessage : u16 {
    show = 1,
    hide = 2,
    wreck = 3,
    destroy = 4,
    vanish = 5,
    start = 6,
    stop = 7,
    activate = 8,
    deactivate = 9,
    aim_anew = 10,
};

/// The oldest message for a thing. It may be 0: some things do the same whatever they are told.
std::optional<u16> next_message(Board board, s32 key, bool takes_it = true);
inline std::optional<u16> next_prop_message(u16 key, bool takes_it = true) {
    return next_message(for_props, key | 0x100, takes_it);
}

} // namespace game
