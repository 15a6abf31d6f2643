/*
 * Checks a list in which entries are stored under a board and two keys and handed out by board and
 * first key, oldest first. One test goes through the rules by hand; the other plays thousands of
 * random additions and removals against a plain vector and compares count, order and links after
 * each. Both rely on the reset in the fixture, since the list is global.
 */
#include "game/system/keyed_list.hpp"
#include "tests/support/game_machine.hpp"

#include <gtest/gtest.h>

#include <algorithm>
#include <optional>
#include <random>

using namespace game;

constexpr Board first = for_doors, second = for_props;

struct KeyedList : testing::Test {
    GameMachine machine;
    KeyedList() { keyed_list_reset(); }

    struct Taken {
        s16 second_key;
        u32 value;
        bool operator==(const Taken&) const = default;
    };
    // Fills both results with marks first, so that a search that finds nothing can be shown to
    // leave them alone. With remove at 0 the entry stays in the list.
    static std::optional<Taken> take(Board board, s16 key, s16 remove = 1) {
        const auto second_key = GameMachine::scratch<s16>();
        const auto value = GameMachine::scratch<u32>(8);
        *second_key = -99;
        *value = 99u;
        if (keyed_list_take(board, key, second_key, remove, value)) return Taken{*second_key, *value};
        EXPECT_TRUE(*second_key == -99 && *value == 99u) << "nothing found, nothing written";
        return {};
    }
};

TEST_F(KeyedList, HandsOutTheOldestFirst) {
    EXPECT_TRUE(keyed_list_add(first, 1, 2, 100));
    EXPECT_FALSE(keyed_list_add(first, 1, 2, 200));
    EXPECT_TRUE(keyed_list_add(first, 1, 3, 300));
    EXPECT_TRUE(keyed_list_add(second, 1, 2, 400));
    EXPECT_FALSE(keyed_list_add(no_board, 1, 2, 500)) << "an entry without a board counts as free";

    EXPECT_EQ(take(first, 1, 0), (Taken{2, 100}));
    EXPECT_EQ(take(first, 1), (Taken{2, 100}));
    EXPECT_EQ(take(first, 1), (Taken{3, 300}));
    EXPECT_EQ(take(first, 1), std::nullopt);
    EXPECT_EQ(take(second, 2), std::nullopt);
    EXPECT_EQ(take(second, 1), (Taken{2, 400}));
    // By now the list is empty, and unlinking an entry that isn't in it must be refused without
    // upsetting the count.
    EXPECT_FALSE(keyed_list_unlink(keyed_entries));
    EXPECT_EQ(keyed_list_count, 0);
    EXPECT_TRUE(!keyed_list_head && !keyed_list_tail);
}

TEST_F(KeyedList, HoldsTheLastTwentyInAnyOrderOfUse) {
    std::vector<std::pair<s16, u32>> model;
    std::mt19937 random(3);
    for (int step = 0; step < 5000; ++step) {
        // Thirty keys for twenty places, so duplicates, misses and a full list all come up.
        const s16 key = s16(random() % 30);
        const auto found = std::ranges::find(model, key, &std::pair<s16, u32>::first);
        if (random() % 2) {
            const bool is_new = found == model.end();
            ASSERT_EQ(keyed_list_add(first, key, 0, u32(step)), is_new);
            // A new key in a full list pushes out the oldest; a refused duplicate pushes out
            // nothing.
            if (is_new && model.size() == 20) model.erase(model.begin());
            if (is_new) model.emplace_back(key, u32(step));
        } else {
            const auto taken = take(first, key);
            ASSERT_EQ(taken.has_value(), found != model.end());
            if (!taken) continue;
            ASSERT_EQ(taken->value, found->second);
            model.erase(found);
        }
        ASSERT_EQ(keyed_list_count, s32(model.size()));
        Ptr<KeyedEntry> entry = keyed_list_head, last;
        for (const auto& [owned, value] : model) {
            ASSERT_TRUE(entry && entry->key == owned && entry->previous == last);
            last = entry;
            entry = entry->next;
        }
        ASSERT_TRUE(!entry && keyed_list_tail == last);
    }
}
