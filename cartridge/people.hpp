/// Who there is on the sample cartridge, by the numbers that the game has for kinds of characters.
#pragma once

#include "guest/types.hpp"

namespace cartridge {

struct Person {
    enum Kind : u8 {
        watchman = 3,
        captain = 6,
        squire = 28,
        cook = 29,
        wren = 34,
        odo = 35,
        armour = 41,
        // The falconer, who fights otherwise in each of his cloaks.
        cloaked_falconer = 44,
        seeking_falconer = 49,
        burning_falconer = 51,
    };
};

} // namespace cartridge
