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
    locked_on = 9,
    struck = 10,
    healed = 11,
    set_off_charge = 12,
    looked_left = 14,
    looked_right = 15,
};

} // namespace game
