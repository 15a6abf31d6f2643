/*
 * Checks that character_orders_set hands out the values its mask selects, and only to characters
 * whose health is above zero. Bit 0 stands for the options, bits 1 to 5 for the five orders. The
 * replaced ai_apply_option_bits merely notes the masks it is given.
 */
#include "game/enemies/character_orders.hpp"
#include "game/enemies/enemy_senses.hpp"
#include "tests/support/game_machine.hpp"

#include <gtest/gtest.h>

using namespace game;

TEST(CharacterOrders, ReachTheLiving) {
    GameMachine machine;
    static std::vector<u32> masks;
    replace_routine(routines<ai_apply_option_bits>[0], [](u8*, trelix_context* c) { masks.push_back(u32(c->r[5])); });

    const auto character = GameMachine::scratch<Character>();
    const auto values = GameMachine::scratch<u32>(0x2000);
    // Options keep the low 16 bits, orders the low 8. So 0xABCD1201 becomes 0x1201, and mask 0x14,
    // bits 2 and 4, puts 3 into orders[1] and 5 into orders[3].
    for (u32 i = 0; i < 6; ++i) values[s32(i)] = 0xABCD1201 + i;
    const struct {
        s8 health;
        u32 mask;
        u16 options;
        std::array<u8, 5> orders;
    } cases[] = {
        {100, 0x3F, 0x1201, {2, 3, 4, 5, 6}}, {1, 0x01, 0x1201, {}}, {1, 0x02, 0, {2}}, {1, 0x14, 0, {0, 3, 0, 5, 0}},
        {1, 0x28, 0, {0, 0, 4, 0, 6}},        {0, 0x3F, 0, {}},      {-5, 0x3F, 0, {}},
    };
    for (const auto& [health, mask, options, orders] : cases) {
        masks.clear();
        character->health = health;
        character->orders->options = 0;
        for (u32 i = 0; i < 5; ++i) character->orders->values[s32(i)] = 0;
        character_orders_set(character, mask, values);
        EXPECT_EQ(character->orders->options, options) << mask;
        for (u32 i = 0; i < 5; ++i) EXPECT_EQ(character->orders->values[s32(i)], orders[i]) << mask << ' ' << i;
        EXPECT_EQ(masks, health > 0 ? std::vector<u32>{mask} : std::vector<u32>()) << "who applies them";
    }
    restore_routine(routines<ai_apply_option_bits>[0]);
}
