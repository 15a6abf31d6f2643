/// What things are told. Scripts, and whoever opens a door, leave their messages on the board of keyed_list; each thing
/// takes its own in every frame, whatever state it is in, or they would fill the board.
#pragma once

#include "guest/routine.hpp"

namespace game {
using namespace guest;

/// Their owners on the board. Doors go by their placement's index, props by the key that their map gives them.
enum MessageBoard : u32 { for_doors = 0x80001, for_props = 0x80002 };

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

/// The oldest message for a thing; 0 is none.
u16 next_message(MessageBoard board, s32 key, bool takes_it = true);
inline u16 next_prop_message(u16 key, bool takes_it = true) { return next_message(for_props, key | 0x100, takes_it); }

} // namespace game
