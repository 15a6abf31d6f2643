/// Who a character is: its figure, voice and fighting follow from this number. Only the kinds that the game itself
/// tells from others have names here; what else there is, the cartridge decides.
#pragma once

#include "guest/types.hpp"

namespace game {

struct CharacterKind {
    enum Number : u8 {
        brings_repeater = 28,    // among three or four players
        brings_scatter_gun = 29, // the same
        player = 34,             // who plays alone
        low_voiced = 35,
        armour = 41,         // 127 health, and no single hit kills it
        first_opponent = 43, // from here on kinds fight on their own, each by rules of its own
        cloaked_opponent = 44,
        humming_opponent = 46,
        wandering_opponent = 47, // between nine places
        two_handed_opponent = 48,
        seeking_opponent = 49, // whose shots follow the player
        bombing_opponent = 50,
        burning_opponent = 51, // has tank and flame thrower
        routed_opponent = 52,
        last_opponent = 53,
        low_voiced_too = 57,
        none = 255,
    };
};

} // namespace game
