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
#include "game/events/scripts.hpp"
#include "game/events/text_pages.hpp"
#include "game/events/waits.hpp"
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
};
