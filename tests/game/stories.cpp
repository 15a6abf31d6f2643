#include "game/enemies/enemy_keeper.hpp"
#include "game/events/commands.hpp"
#include "game/events/event_screens.hpp"
#include "game/events/game_flags.hpp"
#include "game/events/triggers.hpp"
#include "game/sound/music_tracks.hpp"
#include "game/system/archives.hpp"
#include "game/two_d/fade.hpp"
#include "game/world/map_memory.hpp"
#include "game/world/map_tables.hpp"
#include "game/world/placements.hpp"
#include "tests/support/story_play.hpp"

#include <gtest/gtest.h>

#include <map>

using namespace game;

namespace {

/// Puts the player on the zone that starts a script.
void go_to_zone(StoryPlay& play, s16 id) {
    const Character& player = play.player();
    for (s32 i = 0; i < zone_count; ++i) {
        const Zone& zone = stage_zones[u32(i)];
        if (!zone.flags.has(Zone::script) || zone.id != id) continue;
        player.position->x = (zone.box->low->x + zone.box->high->x) / 2;
        player.position->z = (zone.box->low->z + zone.box->high->z) / 2;
        player.position->y = float(zone.height);
        player.zone = s16(i);
        player.area = area_of_zone(s16(i));
        player.flags |= Character::was_put_elsewhere;
    }
    play.step(2);
}

} // namespace

TEST(Stories, LeadThroughTheYard) {
    StoryPlay play;
    play.start(0);
    EXPECT_TRUE(game_mode_bits.has(event_is_updated)) << "Odo has news";
    ASSERT_TRUE(play.ends_within(40 * 30));
    EXPECT_EQ(game_mode_bits, mode_play | play_is_updated);
    EXPECT_TRUE(game_flag_test(99));

    go_to_zone(play, 2);
    EXPECT_EQ(event_progress->checkpoint, 1);
    EXPECT_EQ(saved_event_progress->map, 0);
    EXPECT_TRUE(text_page_is_shown());
    play.step(5 * 30);
    EXPECT_FALSE(text_page_is_shown());
}

TEST(Stories, DoorsOfTheHallAskForTheKey) {
    StoryPlay play;
    play.start(16);
    play.step(5 * 30);
    constexpr s16 open_door = 1, locked_door = 3, captains_class = 1;
    EXPECT_TRUE(event_query_trigger9(open_door));
    EXPECT_FALSE(event_query_trigger9(locked_door));
    EXPECT_TRUE(text_page_is_shown());
    play.step(5 * 30);

    const Local<s16> first, count;
    ASSERT_TRUE(saved_characters_find(first, count));
    for (s32 i = *first; i < *first + *count; ++i) stage_progress->characters[i].health = s8(0);
    event_trigger(EventTrigger::enemy_died, captains_class);
    play.step(5 * 30);
    EXPECT_TRUE(event_query_trigger9(locked_door));
}

TEST(Stories, PraiseEachExerciseOnce) {
    StoryPlay play;
    play.start(81);
    play.step(6 * 30);
    for (const s16 exercise : {0, 1, 2, 3, 5, 7, 8, 9, 10, 11, 12, 14, 15}) {
        event_trigger_on_map81(exercise);
        EXPECT_TRUE(text_page_is_shown()) << exercise;
        play.step(5 * 30);
        event_trigger_on_map81(exercise);
        EXPECT_FALSE(text_page_is_shown()) << exercise;
    }
}

TEST(Stories, StrawMenComeAgain) {
    StoryPlay play;
    play.start(81);
    for (s32 round = 0; round < 5; ++round) {
        play.step(30);
        ASSERT_EQ(count_characters_in_state2(), 3) << round;
        for (u32 i = 1; i < characters.count; ++i)
            if (characters[i].slot) characters[i].health = s8(0);
        play.step(60);
    }
}

TEST(Stories, DeathLeadsBackToTheCheckpoint) {
    StoryPlay play;
    play.start(5);
    play.player().health = s8(0); // from now on he dies with every frame
    play.step(2);
    EXPECT_EQ(int(pending_track), 8);
    EXPECT_EQ(loaded_event_archive, common_event_archive);
    play.step(6 * 30);
    EXPECT_EQ(current_map, 5);
    EXPECT_EQ(loaded_event_archive, 5) << "the map has begun anew";
    EXPECT_EQ(stage_progress->starts_at_checkpoint, 1);
}

TEST(Stories, VictoryLeadsToTheCreditsAndTheTitle) {
    constexpr u8 story_began = 130, last_cloak = 3;
    for (const bool by_story : {true, false}) {
        StoryPlay play;
        play.start(62);
        game_flag_set(story_began, by_story);
        play.step(10 * 30);
        for (const u8 cloak : {u8(1), u8(2), last_cloak}) {
            const Local<s16> first, count;
            ASSERT_TRUE(saved_characters_find(first, count));
            for (s32 i = *first; i < *first + *count; ++i)
                if (character_placements[stage_progress->characters[i].placement].call_class == cloak)
                    stage_progress->characters[i].health = s8(0);
            event_trigger(EventTrigger::enemy_died, cloak);
            play.step(30);
        }
        bool rolled = false;
        for (u32 second = 0; second < 60 && !game_mode_bits.has(mode_title | screen_is_updated); ++second) {
            play.step(30);
            rolled |= screen2d_state == EventScreen::all_roll;
        }
        EXPECT_EQ(rolled, by_story);
        EXPECT_TRUE(game_mode_bits.has(by_story ? mode_title : screen_is_updated)) << "or results";
    }
}

TEST(Stories, LeaveTheSameBehindWhereverTheyAreSkipped) {
    StoryPlay play;
    constexpr u32 never = 0xFFFF;
    u32 last_frame = 0; // in which the scene ends
    const auto end_of_scene = [&](u32 skipped_at) {
        play.start(0);
        constexpr u32 first = 5; // frames in which the script may still be about to run
        for (u32 frame = 0; frame < 40 * 30 && (running_script_index != -1 || frame < first); ++frame) {
            if (skipped_at == never && game_mode_bits.has(event_is_updated)) last_frame = frame;
            play.step(1, {.held = u16(frame == skipped_at ? pad_start : 0)});
        }
        play.step(60);
        std::map<std::string, u32> state{{"map", u32(current_map)},
                                         {"mode", game_mode_bits},
                                         {"fade", screen_fade->level},
                                         {"scene", event_camera_on},
                                         {"drawn", drawing_enabled}};
        for (u32 i = 0; i < sizeof(EventProgress); i += 4)
            state["progress " + std::to_string(i)] = *Ptr<u32>(event_progress.address + i);
        return state;
    };
    const std::map<std::string, u32> watched = end_of_scene(never);
    const u32 step = std::getenv("KESTRUN_LONG_TESTS") ? 1 : 23;
    for (u32 frame = last_frame % step; frame <= last_frame; frame += step)
        for (const auto& [what, value] : end_of_scene(frame))
            EXPECT_EQ(value, watched.at(what)) << what << ", skipped at " << frame;
}

// --- pages -----------------------------------------------------------------------------------------------------------

TEST(TextPages, FitTheirPlace) {
    const StoryPlay play;
    for (u8 entry = 0; entry < 44; ++entry) {
        ASSERT_NE(rom_archive_read_entry(Ptr<u8>(text_entry.address), text_pages, entry), 0u);
        loaded_text_entry = entry;
        for (s32 page = 0; page < text_entry->page_count; ++page) {
            const Ptr<u8> place(text_entry.address + Ptr<u16>(text_entry.address)[page + 1]);
            const bool is_spoken = *place > 0 && *place < left_line;
            text_expand_placeholders(expanded_text, (place + 1).as<char>());
            s32 lines = 1;
            for (Ptr<char> line = expanded_text; *line != 0; ++line) {
                if (line == expanded_text || *(line - 1) == '\n') {
                    EXPECT_LE(text_measure_width(line, 0), is_spoken ? 274 : 268)
                        << int(entry) << ": " << read_text(line);
                }
                lines += *line == '\n';
            }
            EXPECT_LE(lines, is_spoken ? 2 : 12) << int(entry) << ", " << page;
        }
    }
}

TEST(TextPages, FillInNumbers) {
    const StoryPlay play;
    event_progress->counters[12] = 340;
    const struct {
        const char *text, *expanded;
    } cases[]{{"%N12 of 400", "340 OF 400"}, {"100%x", "100%X"}, {"%N3", "0"}, {"\x82\x61z", "\x82\x61Z"}};
    for (const auto& [text, expanded] : cases) {
        text_expand_placeholders(expanded_text, StoryPlay::text(text));
        EXPECT_EQ(read_text(expanded_text), expanded);
    }
    text_expand_placeholders(expanded_text, StoryPlay::text(std::string(2000, 'a')));
    EXPECT_LT(read_text(expanded_text).size(), expanded_text_room);
}

TEST(TextPages, ThatAreNotThereHoldNoScript) {
    StoryPlay play;
    play.start(5);
    for (const auto& [entry, page] : {std::pair(0, 200), {200, 0}}) {
        begin_wait(EventWait::text_gone, 0);
        text_page_setup(u8(entry), page, 60);
        EXPECT_FALSE(script_is_held()) << entry << ' ' << page;
        EXPECT_FALSE(text_page_is_shown());
    }
}
