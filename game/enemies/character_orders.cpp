/*
 * Copies the masked values into a living character's orders, then hands on the same mask.
 */
#include "game/enemies/character_orders.hpp"
#include "game/enemies/enemy_senses.hpp"

namespace game {

void character_orders_set(Ptr<Character> character, u32 mask, Ptr<u32> values) {
    if (character->health <= 0) return; // the dead would get up
    if (mask & 1) character->orders->options = u16(values[0]);
    // Mask 4 sets only orders value 1, from values[2].
    for (u32 i = 0; i < character->orders->values.count; ++i)
        if (mask & 2u << i) character->orders->values[s32(i)] = u8(values[s32(i) + 1]);
    ai_apply_option_bits(character, mask);
}

} // namespace game
