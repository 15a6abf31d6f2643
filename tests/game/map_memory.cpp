/*
 * Checks what is remembered of characters and props when the player moves between maps. Each map
 * visited gets a share, a start and a length, in one common table for characters and one for
 * props, and finds it again on return. The tests load small rooms, open the tables for them and
 * then read the stage progress directly. Further tests store and restore a single enemy and change
 * a single prop's byte.
 */
#include "game/world/map_memory.hpp"
#include "game/enemies/saved_enemies.hpp"
#include "game/game_state.hpp"
#include "game/stage/progress.hpp"
#include "game/stage/stages.hpp"
#include "game/world/character_states.hpp"
#include "game/world/placements.hpp"
#include "tests/support/game_machine.hpp"
#include "tests/support/text_map.hpp"

#include <gtest/gtest.h>

using namespace game;

struct MapMemory : testing::Test {
    GameMachine machine;
    const StageProgress& progress = *stage_progress;
    const Ptr<s16> first = GameMachine::scratch<s16>(), count = first + 1;

    MapMemory() { map_entry_tables_reset(); }

    /// Goes to a map with that many characters and props.
    static void enter(s16 map, int characters, int props, bool keeps = true) {
        // Loads the room's placements and sets current_map before the tables are opened, since
        // opening works on both. With keeps at false the memory starts afresh.
        TextMap room{"####", "#a.#", "####"};
        for (int i = 0; i < characters; ++i) room.plan.character(0, {4150, 0, 4150}, 90, 3);
        for (int i = 0; i < props; ++i) room.plan.prop(0, {4150, 0, 4150}, {}, 9);
        room.load();
        current_map = map;
        saved_characters_open(keeps);
        saved_props_open(keeps);
    }
};

TEST_F(MapMemory, EachMapHasItsShare) {
    enter(7, 3, 2, false);
    enter(8, 0, 4);
    enter(9, 5, 1);
    // Changed by hand to have something to recognise when map 7 is entered again.
    progress.characters[1].health = 1;
    enter(7, 3, 2);
    EXPECT_EQ(progress.characters[1].health, 1) << "as it was left";
    // 3 + 0 + 5. The second visit to map 7 takes no new places.
    EXPECT_EQ(saved_character_count(), 8);
    // Map, start and length. Map 8 has no characters but still owns a share, which begins at 3;
    // map 10 was never entered and gives -1 for both.
    const std::array<s16, 3> shares[]{{7, 0, 3}, {8, 3, 0}, {9, 3, 5}, {10, -1, -1}};
    for (const auto& [map, start, length] : shares) {
        current_map = map;
        EXPECT_EQ(saved_characters_find(first, count), start != -1) << map;
        EXPECT_EQ(first[0], start) << map;
        EXPECT_EQ(count[0], length) << map;
    }
    const Ptr<s32> prop = GameMachine::scratch<s32>(16);
    current_map = 9;
    EXPECT_TRUE(saved_props_find(prop, prop + 1));
    // Behind the 2 props of map 7 and the 4 of map 8. The one prop here is set to 1, and the byte
    // after it is untouched.
    EXPECT_EQ(prop[0], 6);
    EXPECT_EQ(progress.props[6], 1);
    EXPECT_EQ(progress.props[7], 0);

    for (const s16 map : {11, 12, 13}) enter(map, 1, 1);
    EXPECT_FALSE(saved_characters_find(first, count)) << "the sixth map forgets";
}

TEST_F(MapMemory, StopsWhereTheTablesEnd) {
    enter(1, 99, 99, false);
    enter(2, 99, 99);
    progress.life_restored = 0x5A5A; // right behind the characters
    enter(3, 99, 99);
    EXPECT_TRUE(saved_characters_find(first, count));
    // Two maps with 99 each fill 198 of the 200 places, so the third gets the last 2 instead of
    // 99.
    EXPECT_EQ(first[0], 198);
    EXPECT_EQ(count[0], 2);
    EXPECT_EQ(progress.prop_shares[2].count, 2);
    EXPECT_EQ(progress.life_restored, 0x5A5A);
    EXPECT_EQ(progress.character_shares[0].map, 1) << "which lies right behind the props";
}

TEST_F(MapMemory, CharactersBeginAsTheirKind) {
    const struct {
        u8 kind, traits, mode, health;
    } cases[]{{3, 0, one_player, 12},
              {41, 0, one_player, 127},
              {50, 0, one_player, 1},
              {41, CharacterPlacement::frail, one_player, 1},
              {3, 0, one_player | one_hit_mode, 1},
              {25, 0, one_player, 1}}; // from the table of styles
    for (const auto& c : cases) {
        player_mode_bits = c.mode;
        TextMap room{"####", "#a.#", "####"};
        CharacterPlacement& placed = room.plan.character(0, {4150, 0, 4150}, 90, c.kind);
        placed.traits = c.traits;
        placed.orders->interval = 155;
        room.load();
        current_map = 31;
        saved_characters_open(false);
        const SavedCharacter& saved = progress.characters[0];
        EXPECT_EQ(saved.health, c.health) << int(c.kind);
        EXPECT_EQ(saved.heading, 1) << "a quarter turn in whole radians";
        // Four fifths of the 155 given in the placement: 155 * 0.8 = 124.
        EXPECT_EQ(saved.orders->interval, 124);
        EXPECT_EQ(saved.area, SavedCharacter::never_stored);
    }
}

TEST_F(MapMemory, EnemiesComeBackAsTheyLeft) {
    TextMap room{"######", "#a..b#", "######"};
    CharacterPlacement& placed = room.plan.character(0, {4150, 0, 4150}, 90, 44);
    placed.weapon = 11;
    placed.event_id = 5;
    room.plan.route(1, {{4250, 4150}, {4450, 4150}});
    room.load();
    saved_characters_open(false);

    // Restoring into a second character shows that the values went through the saved record and
    // weren't just left in the first.
    const Ptr<Character> enemy = GameMachine::scratch<Character>(), next = enemy + 1;
    enemy_restore(enemy, 0);
    EXPECT_EQ(enemy->position->x, 4150);
    EXPECT_EQ(enemy->role, Character::opponent);
    EXPECT_EQ(enemy->area, 0);
    EXPECT_EQ(enemy->style, 1);
    // The event id of 5 with the top bit set: 0x80 | 5.
    EXPECT_EQ(enemy->scene_id, 0x85);

    // What he was doing when stored, and what he comes back with. An x of 4300 means that he stays
    // where he stood; 4250 and 4450 are the two ends of his route.
    const struct {
        EnemyState::Number state;
        u32 notices;
        u16 options;
        u8 route_end;
        float x;
    } cases[]{
        {EnemyState::stands, 0, Orders::sleeps, Orders::to_and_fro, 4300},  // keeps everything
        {EnemyState::fires, 0, 0, Orders::no_route, 4300},                  // is awake
        {EnemyState::patrols, 0, Orders::sleeps, Orders::to_and_fro, 4250}, // goes to his route
        {EnemyState::patrols, Character::goes_back, Orders::sleeps, Orders::nearest_point, 4450},
        {EnemyState::stands, Character::on_route, Orders::sleeps, Orders::to_and_fro, 4250},
        {EnemyState::patrols, Character::changed_zone, Orders::keeps_stance | Orders::stays, Orders::no_route, 4300},
    };
    for (const auto& c : cases) {
        enemy->position->x = 4300.0f;
        enemy->old_state = c.state;
        enemy->notices = c.notices;
        // Set again in each round, because storing and restoring may change the orders: the second
        // row comes back without sleeps.
        enemy->orders->options = Orders::sleeps;
        enemy->orders->route_end = Orders::to_and_fro;
        enemy->route_start = 0;
        enemy->route_length = 2;
        enemy->health = 3;
        enemy_store(enemy, 0);
        enemy_restore(next, 0);
        const size_t row = size_t(&c - cases);
        EXPECT_EQ(next->orders->options, c.options) << row;
        EXPECT_EQ(next->orders->route_end, c.route_end) << row;
        EXPECT_EQ(next->position->x, c.x) << row;
        EXPECT_EQ(next->health, 3) << row;
    }
}

TEST_F(MapMemory, APropsByteChangesByItsMask) {
    const struct {
        // With sets at 1 the bits are added, 0x0F | 0x90 = 0x9F; with 0 they are a mask, 0x0F &
        // 0x08 = 0x08. Bits whose low byte is 0 clear the byte either way, and so does 0x100.
        u32 sets, bits;
        u8 before, after;
    } cases[]{{0, 0, 0x0F, 0}, {1, 0, 0x0F, 0}, {1, 0x90, 0x0F, 0x9F}, {0, 0x08, 0x0F, 0x08}, {1, 0x100, 0x0F, 0}};
    for (const auto& c : cases) {
        progress.props[5] = c.before;
        EXPECT_EQ(saved_prop_change(5, c.sets, c.bits), c.after);
        EXPECT_EQ(progress.props[5], c.after);
    }
}
