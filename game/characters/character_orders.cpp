/*
 * Stores the masked values in a living character's record, bit 0 for the options and bit i + 1 for
 * order i, then passes the mask to ai_apply_option_bits.
 */
#include "game/characters/character_orders.hpp"

namespace game {

void patched_copy_object_fields(Ptr<CharacterRecord> character, u32 mask, Ptr<u32> values) {
    if (character->health <= 0) return; // the dead would get up
    if (mask & 1) character->options = u16(values[0]);
    for (u32 i = 0; i < character->orders.count; ++i)
        if (mask & 2u << i) character->orders[i] = u8(values[s32(i) + 1]);
    ai_apply_option_bits(character, mask);
}

} // namespace game
