/// Plays stages with scripts of the test's own:
///
///     StoryPlay play;
///     play.start(0);
///     play.tell(R"(
///     script greeting
///       when minutes 0
///       wait 1s
///       flag 5 1
///     )");
///     play.step(40);
///     EXPECT_TRUE(game_flag_test(5));
#pragma once

#include "cartridge/scripts/story.hpp"
#include "game/enemies/enemy_keeper.hpp"
#include "game/enemies/opponent.hpp"
#include "game/events/game_flags.hpp"
#include "game/events/scripts.hpp"
#include "game/events/text_pages.hpp"
#include "game/events/triggers.hpp"
#include "game/events/waits.hpp"
#include "game/menus/menu_screens.hpp"
#include "game/world/map_memory.hpp"
#include "game/world/placements.hpp"
#include "tests/support/stage_play.hpp"

class StoryPlay : public StagePlay {
public:
    /// Replaces the map's scripts and the entry of texts 0. What runs is over.
    void tell(std::string_view story) {
        const cartridge::Story made = cartridge::assemble({"the test", 0, story});
        load(made.scripts);
        guest::write_bytes(game::text_entry.address, made.pages);
        game::loaded_text_entry = 0;
    }
    void load(const cartridge::Bytes& scripts) {
        using namespace game;
        event_system_reset();
        event_waits_clear();
        script_done_bits_clear();
        guest::write_bytes(event_archive.value().address, scripts);
        loaded_event_archive = u8(current_map);
    }

    /// Steps until no script runs, for so many steps at most. Whether that is so.
    bool ends_within(u32 steps) {
        for (; steps > 0 && game::running_script_index != -1; --steps) step();
        return game::running_script_index == -1;
    }

    /// On the roof: all three cloaks, one after the other. Credits follow when she has come there through the story.
    void beat_the_falconer(bool in_story) {
        using namespace game;
        constexpr u8 story_began = 130, last_cloak = 3;
        game_flag_set(story_began, in_story);
        for (u8 cloak = 1; cloak <= last_cloak; ++cloak) {
            const auto fights = [&] {
                return running_script_index == -1 && opponent_present && opponent->call_class == cloak;
            };
            for (u32 i = 0; i < 20 * 30 && !fights(); ++i) {
                step();
                player().health = 100; // she only stands there
            }
            opponent_defeat();
        }
    }
    /// Reads a stage's results as soon as they show, and goes on.
    void leave_results() {
        using namespace game;
        for (u32 step_number = 0; step_number < 20 * 30 && screen_depth == 0; ++step_number) step();
        step(60);
        step(2, {.held = pad_a});
        step(60);
    }
};
