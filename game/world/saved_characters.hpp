/// What a map that was left remembers of its characters: one of these for each placement, in `stage_progress`.
#pragma once

#include "game/world/orders.hpp"

namespace game {

union SavedCharacter {
    enum : s16 { never_stored = -1 }; // as `area`: he is as the map's data puts him
    u8 bytes[22];
    Array<0x00, s16, 3> position;
    Field<0x06, s16> heading; // in whole radians
    Field<0x08, s16> zone;
    Field<0x0A, u8> placement; // his index in `character_placements`
    Field<0x0B, s8> health;    // 0 or less: he doesn't come back
    Field<0x0C, s16> area;
    Inner<0x0E, Orders> orders;
};
static_assert(fits(&SavedCharacter::position, &SavedCharacter::heading, &SavedCharacter::zone,
                   &SavedCharacter::placement, &SavedCharacter::health, &SavedCharacter::area,
                   &SavedCharacter::orders));

} // namespace game
