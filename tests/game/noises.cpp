/*
 * Tests which noises an enemy hears, from how far and for how long. The fixture puts a player and
 * an enemy in one place; the tests then add noises to a shared list and ask through heard() what
 * reaches the enemy. With the keeper spawned, a noise is gone after two runs of the object
 * updates.
 */
#include "game/world/noises.hpp"
#include "tests/support/bodies.hpp"

#include <gtest/gtest.h>

using namespace game;

struct Noises : testing::Test {
    PeopledMachine machine;
    Ptr<Character> player = machine.character(player_role, {5000, 0, 5000})->record.as<Character>();
    Ptr<Character> listener = machine.character(enemy_role, {5000, 0, 5000})->record.as<Character>();

    Noises() {
        game_mode_bits = u16(play_is_updated);
        player_records[0] = player;
        *listener->hip = {5000, 0, 5000};
        EXPECT_TRUE(spawn_noise_event_keeper());
    }
    // A kind without a matching noise behind it would be a wrong answer, too, so the noise handed
    // back must be of the same kind.
    u8 heard() const {
        const Local<Ptr<Noise>> noise;
        const u8 kind = noise_event_find_heard(listener, noise);
        EXPECT_TRUE(kind == no_noise || (*noise).value()->kind == kind);
        return kind;
    }
};

TEST_F(Noises, AreHeardWithinTheReachOfTheirKind) {
    const struct {
        u8 kind;
        bool quiet_gun;
        float reach;
    } cases[]{{players_noise, false, 1500},
              {players_noise, true, 300},
              {loud_noise, true, 1500},
              {soft_noise, false, 600},
              {blast_noise, true, 1500}};
    for (const auto& c : cases) {
        player->intents = c.quiet_gun ? u32(Character::has_quiet_gun) : 0u;
        // The reach itself is already too far: a noise at 1499 is heard, one at 1500 isn't.
        for (const float distance : {c.reach - 1, c.reach}) {
            // Otherwise the noise of the round before could still be heard.
            for (u32 i = 0; i < noises.count; ++i) noises[i].kind = no_noise;
            noise_event_add(5000, 0, 5000 + distance, c.kind, 0);
            EXPECT_EQ(heard(), distance < c.reach ? c.kind : u8(no_noise)) << int(c.kind) << " at " << distance;
        }
    }
}

TEST_F(Noises, FadeAndMakeRoom) {
    noise_event_add(5000, 0, 5000, players_noise, 4);
    EXPECT_EQ(heard(), no_noise) << "from another area";
    current_areas[0].second = 4;
    EXPECT_EQ(heard(), players_noise) << "that is open to the player's";
    object_run_updates();
    EXPECT_EQ(heard(), players_noise);
    object_run_updates();
    EXPECT_EQ(heard(), no_noise);

    noise_event_add(0, 0, 0, soft_noise, 0);
    noise_event_add(5000, 0, 5000, soft_noise, 0);
    EXPECT_EQ(noises[1].kind, no_noise) << "one soft noise at a time";
    for (int i = 0; i < 6; ++i) noise_event_add(0, 0, 0, blast_noise, 0);
    EXPECT_EQ(noises[4].kind, blast_noise);

    spawn_noise_event_keeper();
    player_mode_bits = two_players;
    noise_event_add(5000, 0, 5000, blast_noise, 0);
    EXPECT_EQ(noises[0].kind, no_noise) << "nobody listens in matches";
}
