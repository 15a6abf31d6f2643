/// What the scripts of the training map wait for: each is told by the action that it is about.
#pragma once

#include "game/upward_calls.hpp"

namespace game {

enum Training : s16 {
    took_aim = 0,
    fired = 1,
    reloaded = 2,
    stood_at_wall = 3,
    is_off_wall = 4,
    fired_leaning = 5,
    rolled = 7,
    changed_weapon = 8,
    struck = 10,
    healed = 11,
};

} // namespace game
