/*
 * Plays short stories in a running game and checks what they leave behind: counters, flags, the
 * map, the player's place and whether a script is still held. Most tests start a map, hand over a
 * script as text, set it off by a trigger or a passing frame, and then step until it ends. The
 * wait tests go one level lower and begin and complete entries of the wait table by hand. The last
 * ones build archives from bytes, so that arbitrary operands reach the commands. What they look at
 * is global game state, so values set by hand come after the start.
 */
#include "game/events/scripts.hpp"

#include "cartridge/figures/motions.hpp"
#include "cartridge/scripts/command_forms.hpp"
#include "game/characters/damage.hpp"
#include "game/characters/strips.hpp"
#include "game/enemies/enemy_keeper.hpp"
#include "game/events/commands.hpp"
#include "game/events/game_flags.hpp"
#include "game/events/triggers.hpp"
#include "game/math/bearings.hpp"
#include "game/player/creation.hpp"
#include "game/scenes/actors.hpp"
#include "game/stage/stages.hpp"
#include "game/system/keyed_list.hpp"
#include "game/two_d/fade.hpp"
#include "game/world/map_memory.hpp"
#include "game/world/weapons.hpp"
#include "game/world/zones.hpp"
#include "tests/support/sanitizers.hpp"
#include "tests/support/story_play.hpp"

#include <gtest/gtest.h>

#include <random>

using namespace game;
using cartridge::Bytes;

constexpr u8 done = 5; // a flag that scripts set

// --- running ---------------------------------------------------------------------------------------------------------

TEST(Scripts, RunOnceOrAgainAndAgain) {
    StoryPlay play;
    play.start(5);
    play.tell("script once\n when trained 1\n count 1 add 1\n"
              "script often again\n when trained 2\n count 2 add 1\n"
              "script waits again\n when trained 3\n wait 0.1s\n count 3 add 1\n");
    // Scripts 1 and 2 are each triggered twice, so the counters tell once (1) from again (2). The
    // one that waits is triggered last, so its wait can't get in the way of the others.
    for (s16 exercise : {1, 1, 2, 2, 3}) event_trigger(EventTrigger::trained, exercise);
    EXPECT_EQ(event_counter_get(1), 1);
    EXPECT_EQ(event_counter_get(2), 2);
    EXPECT_EQ(event_counter_get(3), 0) << "it waits";
    // A minute is 1800 frames, as the conditions below show, so 0.1s is 3 frames and 5 steps are
    // enough.
    play.step(5);
    EXPECT_EQ(event_counter_get(3), 1);
}

TEST(Scripts, ChooseTheFirstCaseThatFits) {
    StoryPlay play;
    play.start(5);
    // 7 has a case of its own, but it stands behind the otherwise, which fits every value and is
    // met first: 30 is expected, not 40.
    for (const auto& [value, expected] : {std::pair(0, 10), {1, 20}, {7, 30}}) {
        event_progress->counters[1] = u32(value);
        play.tell(
            "script s again\n when trained 1\n choose counter 1\n case 0\n  count 2 set 10\n case 1\n  count 2 set 20\n"
            " case otherwise\n  count 2 set 30\n case 7\n  count 2 set 40\n end\n count 3 add 1\n");
        event_trigger(EventTrigger::trained, 1);
        EXPECT_EQ(event_counter_get(2), expected) << value;
    }
    // Counter 3 isn't set back between the rounds, and telling the script anew doesn't clear it,
    // so three rounds add up to 3.
    EXPECT_EQ(event_counter_get(3), 3) << "each goes on behind the choice";
}

TEST(Scripts, StartWhenAllConditionsHold) {
    StoryPlay play;
    play.start(0);
    // Each row has the conditions, the event that is raised with its value, and whether the script
    // must run. Some limits are tried from both sides: minute 1 holds at frame 1800 and not at
    // 1799. "crossed 2 1" fits 0x201, so its first operand is the high byte, and "last_died 9"
    // fits 0x89, so the top bit of that byte doesn't count. With "enough" the script starts
    // although flag 9 is clear.
    const struct {
        const char* conditions;
        EventTrigger kind;
        s16 value;
        bool starts;
        // Does nothing unless a row has something to set up.
        void (*prepare)() = [] {};
    } cases[]{
        {"", EventTrigger::frame_began, 0, false},
        {"when minutes 0\n", EventTrigger::frame_began, 0, true},
        {"when minutes 1\n", EventTrigger::frame_began, 0, true, [] { frame_counter = 1800; }},
        {"when minutes 1\n", EventTrigger::frame_began, 0, false, [] { frame_counter = 1799; }},
        {"when broken 0x21\n", EventTrigger::prop_broken, 0x21, true},
        {"when broken 0x21\n", EventTrigger::prop_broken, 0x22, false},
        {"when broken 0x21\n", EventTrigger::enemy_hit, 0x21, false},
        {"when hurt 3\n when flag 9 1\n", EventTrigger::enemy_hit, 3, false},
        {"when hurt 3\n when flag 9 1\n", EventTrigger::enemy_hit, 3, true, [] { game_flag_set(9, 1); }},
        {"when enough\n when flag 9 1\n", EventTrigger::enemy_hit, 3, true},
        {"when counter 4 7\n", EventTrigger::enemy_hit, 3, true, [] { event_progress->counters[4] = 7; }},
        {"when counter_from 4 7\n", EventTrigger::enemy_hit, 3, true, [] { event_progress->counters[4] = 300; }},
        {"when counter 33 8\n", EventTrigger::enemy_hit, 3, true, [] { game_flag_set(35, 1); }}, // behind the others
        {"when crossed 2 1\n", EventTrigger::line_crossed, 0x201, true},
        {"when last_died 9\n", EventTrigger::enemy_died, 0x89, true},
        {"when in_zone 2\n", EventTrigger::frame_began, 0, false},
        {"when in_zone 2\n", EventTrigger::frame_began, 0, true,
         [] {
             // If several zones have the script bit, the last of them is the one she is put in.
             for (s32 i = 0; i < zone_count; ++i)
                 if (stage_zones[u32(i)].flags.has(Zone::script)) StoryPlay::player().zone = s16(i);
         }},
        {"when object_used\n", EventTrigger::object_used, 5, true},
        {"when health_up_to 3 99\n", EventTrigger::frame_began, 0, false}, // nobody is there
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.conditions);
        // Told anew for each row, so a script that has run in an earlier row can run again.
        play.tell(std::string("script s\n ") + c.conditions + " flag 5 1\n");
        frame_counter = 0;
        // The order matters: the common values are cleared first, then prepare sets what its row
        // needs, and the event comes last. Flag 9 would otherwise stay set from one row and make a
        // later one start.
        for (const u8 flag : {done, u8(9)}) game_flag_set(flag, 0);
        event_progress->counters[4] = 0;
        play.player().zone = 0;
        c.prepare();
        event_trigger(c.kind, c.value);
        EXPECT_EQ(game_flag_test(done), c.starts);
    }
}

TEST(Scripts, MayRefuseADoor) {
    StoryPlay play;
    play.start(5);
    // The answer is the state of flag 9, so door 3 is refused until that flag is set. No script
    // asks about door 2, which leaves it allowed.
    play.tell("script s again\n when door_tried 3\n answer 9\n");
    EXPECT_TRUE(event_door_allowed(2));
    EXPECT_FALSE(event_door_allowed(3));
    game_flag_set(9, 1);
    EXPECT_TRUE(event_door_allowed(3));
}

TEST(Scripts, TakeThePlayerToAnotherMap) {
    StoryPlay play;
    play.start(5);
    play.tell("script leave\n when trained 1\n go_to 1 2\n count 1 add 1\n");
    event_trigger(EventTrigger::trained, 1);
    // The map itself hasn't changed yet, as no frame is stepped here. What go_to does at once is
    // to note the goal and to give up the archive.
    EXPECT_EQ(next_map, 1);
    EXPECT_EQ(entrance, 2);
    EXPECT_TRUE(player_leaves_map) << "enemies let him go";
    EXPECT_EQ(loaded_event_archive, no_event_archive) << "the next map has its own";
    // The command behind go_to doesn't run any more.
    EXPECT_EQ(event_counter_get(1), 0);
}

TEST(Scripts, TakeThePlayerToAnotherPlaceOfTheMap) {
    StoryPlay play;
    // The goal is the map she is already on, once from plain play and once from the middle of a
    // scene, where the script has to go on behind the go_to.
    for (const char* story : {"go_to 5 0\n", "scene begins\n go_to 5 0\n play wren reach\n wait 3s\n scene ends\n"}) {
        play.start(5);
        play.tell(std::string("script s\n when trained 1\n ") + story);
        const Point start = *play.player().position;
        play.step(30, {.stick_y = 80});
        play.step(30, {.held = pad_r});
        // Makes sure she is far from the start, or the distance of 10 below would prove nothing.
        ASSERT_GT(plan_distance(start, *play.player().position), 150);
        event_trigger(EventTrigger::trained, 1);
        play.step(30); // she lowers her weapon
        // The 3s in the second story are 90 frames, which fit into the 30 steps above and the 120
        // here.
        EXPECT_TRUE(play.ends_within(120));
        EXPECT_LT(plan_distance(start, *play.player().position), 10) << story;
    }
}

TEST(Scripts, KeepWhoGoesOutInTheFrameInWhichASceneBegins) {
    StoryPlay play;
    for (const char* story : {"scene begins\n", "scene player_acts\n", "scene stage_ends\n scene begins\n"}) {
        SCOPED_TRACE(story);
        play.start(16);
        play.tell(std::string("script s\n when trained 1\n ") + story + " scene ends\n flag 5 1\n");
        // Sets things up as if she had gone out to map 17 in this very frame: the change is
        // pending but not carried out when the scene begins. The scene has to call it off, so that
        // the map is still 16 at the end.
        next_map = 17;
        map_change_pending = player_leaves_map = 1;
        event_trigger(EventTrigger::trained, 1);
        // The story with stage_ends brings up a screen of results, and the script can't go on
        // until it is left.
        if (game_mode_bits.has(screen_is_updated)) play.leave_results();
        EXPECT_TRUE(play.ends_within(60));
        EXPECT_TRUE(game_flag_test(done));
        EXPECT_EQ(current_map, 16);
        EXPECT_FALSE(player_leaves_map) << "or nobody would fight her";
    }
}

TEST(Scripts, CheckpointsBringTheirScriptBack) {
    StoryPlay play;
    play.start(0);
    // The checkpoint saves counter 1 as 3. The 9 and flag 7 come after it, so restoring must undo
    // them both.
    play.tell("script s\n when trained 1\n count 1 set 3\n checkpoint 1\n count 1 set 9\n flag 7 1\n");
    event_trigger(EventTrigger::trained, 1);
    EXPECT_EQ(event_counter_get(1), 9);
    checkpoint_state_restore();
    EXPECT_EQ(event_counter_get(1), 3);
    EXPECT_FALSE(game_flag_test(7));
    EXPECT_EQ(event_progress->checkpoint, 1);
    EXPECT_FALSE(event_script_done_test(1)) << "or what follows the checkpoint would never come";
}

TEST(Scripts, WhoFallsAtACheckpointHasntReachedIt) {
    // Both rows are a player who has fallen: one without health, the other with 90 of 100 in
    // one_hit_mode, where any loss is enough.
    const struct {
        u8 mode;
        s8 health;
    } cases[]{{0, 0}, {one_hit_mode, 90}};
    for (const auto& [mode, health] : cases) {
        StoryPlay play;
        play.start(16);
        play.tell("script s\n when trained 1\n checkpoint 1\n");
        player_mode_bits |= mode;
        play.player().health = health;
        event_trigger(EventTrigger::trained, 1);
        // Bounds the loop at 900 steps, or 30 seconds, so a player who doesn't come back fails the
        // test instead of hanging it.
        u32 steps = 0;
        // The record is tested first because it can be null while she is brought back. Full health
        // is the sign of a new start: a checkpoint that had saved her as she was would bring back
        // 0 or 90.
        const auto is_back = [] { return player_records[0] && player_records[0]->health == 100; };
        while (!is_back() && ++steps < 30 * 30) play.step();
        EXPECT_TRUE(is_back()) << int(health);
    }
}

TEST(Scripts, WhoIsShotAsASceneBeginsReachesItsCheckpoint) {
    StoryPlay play;
    play.start(16);
    play.tell("script s\n when trained 1\n scene player_acts\n checkpoint 1\n scene ends\n");
    player_mode_bits |= one_hit_mode;
    // The damage is only noted here and not yet taken from her health. In one_hit_mode this single
    // point would fell her if the scene didn't come first.
    play.player().damage = 1;
    event_trigger(EventTrigger::trained, 1);
    EXPECT_TRUE(play.ends_within(60));
    // Gives damage that was merely put off the time to show.
    play.step(10);
    EXPECT_EQ(play.player().health, 100) << "the scene has saved her";
    EXPECT_EQ(saved_event_progress->checkpoint, 1);
}

TEST(Scripts, SkippableOnesAreSkippedAgain) {
    StoryPlay play;
    play.start(0);
    // The choice takes case 1 when the first wait has been skipped, so the second wait is reached
    // by skipping and must then be skippable itself. Unskipped, the two waits would last 40
    // seconds, or 1200 frames. The test leaves the script fewer than 200.
    play.tell("script s skippable\n when minutes 0\n scene begins\n wait 20s\n choose skipping\n case 1\n"
              "  wait 20s\n end\n scene ends\n");
    for (const u32 steps : {30, 90}) {
        play.step(steps);
        // Start is held for one step and let go during the next 90, so the second time is a new
        // press.
        play.step(1, {.held = pad_start});
    }
    EXPECT_TRUE(play.ends_within(60));
}

TEST(Scripts, KeepTheWeaponOfWhoHoldsNothingInAScene) {
    StoryPlay play;
    // Begins a scene that places her with nothing in her hands, although she held the repeater
    // just before. The end given by the caller decides how her weapon is carried on: by a
    // checkpoint or by a change of the map.
    const auto begin = [&](std::string end) {
        play.start(16);
        play.tell("script s\n when trained 1\n scene begins\n place wren wren 5000 0 4950 0 none here\n" + end);
        // Set after the start and before the trigger, so the scene finds the repeater in her
        // hands.
        play.player().weapon = u8(Weapon::repeater);
        event_trigger(EventTrigger::trained, 1);
    };
    begin(" checkpoint 1\n");
    EXPECT_TRUE(play.ends_within(60));
    EXPECT_EQ(play.player().weapon, Weapon::none);
    checkpoint_state_restore();
    // Her hands are empty in the scene, but what the checkpoint has saved is the weapon she had
    // before it.
    EXPECT_EQ(stage_progress->weapon, Weapon::repeater);

    begin(" scene stage_ends\n scene ends\n go_to 17 0\n");
    play.leave_results();
    EXPECT_EQ(current_map, 17);
    EXPECT_EQ(play.player().weapon, Weapon::repeater);

    play.player().weapon = u8(Weapon::none); // a story can disarm her until it gives the weapon back
    // No scene has emptied her hands this time, so none is her true weapon and must be stored as
    // it is.
    player_store_carried_values(player_records[0]);
    EXPECT_EQ(stage_progress->weapon, Weapon::none);
}

TEST(Scripts, PlaceThePlayerWhilePlayGoesOn) {
    StoryPlay play;
    play.start(5);
    const Point start = *play.player().position;
    // The script uses three places along x: 100 from the start, where she is put, 150, where she
    // goes in the end, and 400, the goal of the first order, which she must never reach.
    const s32 aside = s32(start.x) + 100, farther = aside + 50;
    // Writes an order to walk to x on the line of z she started on. The text of z is made once,
    // when the lambda is created.
    const auto go_to = [z = std::to_string(s32(start.z))](s32 x) {
        return " player " + std::to_string(x) + " " + z + " as_before 1 0\n";
    };
    play.tell("script s\n when minutes 0\n scene player_acts\n" + go_to(aside + 300) + " wait 1s\n place wren wren " +
              std::to_string(aside) + " 0 " + std::to_string(s32(start.z)) + " 0 none here\n wait 1s\n" +
              go_to(farther) + " wait_for figure wren\n scene ends\n");
    // The first wait takes 30 frames and the second another 30, so step 50 lies after she was
    // placed and before her next order. If the first order still held, she would be on her way to
    // 400 by now.
    play.step(50);
    EXPECT_NEAR(play.player().position->x, aside, 5) << "she goes no farther";
    // No step is needed in the body, because ends_within(1) in the condition plays a frame itself.
    // The 150 rounds bound the walk at about 5 seconds.
    for (int step = 0; step < 150 && !play.ends_within(1); ++step) {
        // Checked in each frame, so that even a short jump back to the old place or on to the old
        // goal is noticed.
        ASSERT_GT(play.player().position->x, aside - 5);
        ASSERT_LT(play.player().position->x, farther + 10);
    }
    EXPECT_TRUE(play.ends_within(1));
    EXPECT_NEAR(play.player().position->x, farther, 10) << "her next order";
}

/// Also where she has no order: she is seen at her new place, and doesn't slide on from the old one afterwards.
TEST(Scripts, PutThePlayerElsewhereInAScene) {
    StoryPlay play;
    play.start(5);
    const Character& player = play.player();
    const Point start = *player.position;
    const std::string there = std::to_string(s32(start.x)) + " 0 " + std::to_string(s32(start.z));
    // Three ways to the same spot: sent there before the scene, sent there within it, or placed
    // there. The start is where entrance 0 puts her, so one set of checks fits them all.
    const std::vector<std::string> stories{"go_to 5 0\n scene player_acts\n", "scene player_acts\n go_to 5 0\n",
                                           "scene player_acts\n place wren wren " + there + " 0 none here\n"};
    for (const std::string& story : stories) {
        SCOPED_TRACE(story);
        play.start(5);
        play.tell("script s\n when trained 1\n " + story + " wait 1s\n scene ends\n");
        play.step(30, {.stick_y = 80});
        ASSERT_GT(plan_distance(start, *player.position), 150);
        event_trigger(EventTrigger::trained, 1);
        play.step(10);
        // The posed strip is what gets drawn. It can still be at the old place when the position
        // and the hip are right already, so it is checked by itself. Its vertex lies away from the
        // hip, hence 40 instead of 10.
        const auto& waist = strip_slots[u32(player.strip_slot)].posed[Strip::belly].vertices[0].position;
        EXPECT_LT(plan_distance(start, *player.hip), 10);
        EXPECT_LT(plan_distance(start, {float(waist[0]), 0, float(waist[2])}), 40);
        EXPECT_TRUE(play.ends_within(60));
        play.step(30);
        EXPECT_LT(plan_distance(start, *player.position), 10);
    }
}

TEST(Scripts, LetMotionsGoOnAfterTheirScene) {
    for (const std::string before : {"", " go_to 5 0\n"}) {
        SCOPED_TRACE(before);
        StoryPlay play;
        play.start(5);
        play.tell("script s\n when minutes 0\n" + before +
                  " scene player_acts\n player 0 0 as_before makes reach\n wait 2.5s\n scene ends\n");
        play.step(10);
        ASSERT_TRUE(play.ends_within(90));
        // The scene is over here. Ten steps later the frame must be exactly 10 on, which would
        // fail if the end of the scene had stopped the motion, or begun it again from 0.
        const float frame = play.player().upper_frame;
        play.step(10);
        EXPECT_EQ(play.player().upper_animation, cartridge::Motion::reach_out);
        EXPECT_EQ(play.player().upper_frame, frame + 10);
    }
}

/// Also while she walks out of the map: that darkens the picture, too, and a scene in between brings it back.
TEST(Scripts, DarkenThePictureForTheirScenes) {
    constexpr u8 hall = 16, begins = 5, is_dark = 6, has_begun = 7, was_dark = 255;
    StoryPlay play;
    // Takes 0, 7, 14 and so on up to 49, so that the script cuts in at eight different points of
    // her way out and of the darkening that goes with it.
    for (u32 frame = 0; frame < 50; frame += 7) {
        SCOPED_TRACE(frame);
        play.start(hall);
        play.tell(R"(
script sets_the_scene
  when flag 5 1
  fade to_black
  scene player_acts
  flag 6 1
  wait 1s
  flag 7 1
  fade in
  scene ends
)");
        *play.player().position = {5000, 0, 4380}; // at the way out
        play.player().heading = std::numbers::pi_v<float>;
        play.player().flags |= Character::was_put_elsewhere;
        play.step(5);
        // One press of A at this place sends her on her way out.
        play.step(1, {.held = pad_a});
        play.step(frame);
        // No trigger is raised by hand: the script looks at this flag and begins within the next
        // frames.
        game_flag_set(begins, true);
        // Both loops stop after 60 frames, so a script that is stuck leads to a failed check and
        // not to an endless test.
        for (int i = 0; i < 60 && !game_flag_test(is_dark); ++i) play.step();
        for (int i = 0; i < 60 && !game_flag_test(has_begun); ++i) {
            // Between flags 6 and 7 lies 1s, or 30 frames, in which the picture must stay fully
            // dark. The fade of the way out, which is still under way, must not lighten it.
            ASSERT_EQ(screen_fade->level, was_dark);
            play.step();
        }
        EXPECT_TRUE(play.ends_within(60));
        // Leaves the script's own fade in the time to reach 0.
        play.step(20);
        EXPECT_EQ(screen_fade->level, 0);
    }
}

TEST(Scripts, GoOnWhenThePlayersFigureIsNotThere) {
    StoryPlay play;
    play.start(5);
    // Her figure is given over to nobody, and then she gets an order and is waited for. That wait
    // could never be fulfilled, so the script must pass over it.
    play.tell("script s\n when minutes 0\n scene player_acts\n place wren nobody 5000 0 5000 0 none here\n"
              " player 5100 5000 as_before 1 0\n wait_for figure wren\n scene ends\n");
    play.step();
    EXPECT_TRUE(play.ends_within(200));
}

/// Nobody waits there for what a script of the last map has begun.
TEST(Scripts, BeginOnEachMapAnew) {
    StoryPlay play;
    // 30s are 900 frames, so after 5 steps the hold can't have ended by itself when the map
    // changes.
    for (const char* command : {"wait 30s", "scene countdown"}) {
        play.start(5);
        play.tell(std::string("script s\n when minutes 0\n ") + command);
        play.step(5);
        EXPECT_TRUE(script_is_held());
        play.go_to(6);
        EXPECT_FALSE(script_is_held()) << command;
    }
}

/// Floors call enemies without any script.
TEST(Scripts, MapsWithoutScriptsHaveTheirTriggers) {
    StoryPlay play;
    play.start(5);
    event_archive_load(100);
    const Local<s16> called;
    const Local<u32> value;
    // -1 says that no script fits. The call of an enemy has to be noted even then, and it is found
    // in the list below.
    EXPECT_EQ(event_trigger_lookup(EventTrigger::frame_began, 0), -1);
    event_trigger(EventTrigger{EventCondition::called}, 1);
    EXPECT_TRUE(keyed_list_take(called_enemies, 0, called, 1, value));
}

// --- waits -----------------------------------------------------------------------------------------------------------

TEST(EventWaits, EndAsTheirKindHasIt) {
    StoryPlay play;
    play.start(5);
    // kind and value are what the script waits for, completed and id are what happens then. How
    // much of the value counts depends on the kind: a figure's motion looks at the low byte, so
    // 0x1303 ends with 3 and not with 4, whatever the bits above hold. A camera step needs the
    // whole number, so 0x8003 doesn't end with 3.
    const struct {
        EventWait kind;
        s64 value;
        EventWait completed;
        u16 id;
        bool ends;
    } cases[]{
        {EventWait::fade_over, 0, EventWait::fade_over, 0, true},
        {EventWait::fade_over, 0, EventWait::text_gone, 0, false},
        {EventWait::sequence_step, 9, EventWait::sequence_step, 2, true}, // any step
        {EventWait::button_pressed, 0xD000, EventWait::button_pressed, 0x80, true},
        {EventWait::camera_step, 0x8003, EventWait::camera_step, 3, false},
        {EventWait::camera_step, 0x8003, EventWait::camera_step, 0x8003, true},
        {EventWait::character_moved, s64(-90) << 24 | 0x1303, EventWait::character_moved, 3, true},
        {EventWait::character_moved, 0x1303, EventWait::character_moved, 4, false},
        {EventWait::path_walked, 3, EventWait::path_walked, 3, true},
    };
    for (const auto& c : cases) {
        // The table of waits and the hold on the script are separate, and a row whose wait doesn't
        // end leaves both behind. Both are cleared, or the next row would count one wait too many.
        event_waits_clear();
        release_script();
        begin_wait(c.kind, c.value);
        event_wait_complete(c.completed, c.id);
        EXPECT_EQ(script_is_held(), !c.ends) << int(c.kind) << ' ' << c.value;
        EXPECT_EQ(event_wait_count, c.ends ? 0 : 1) << int(c.kind) << ' ' << c.value;
    }
}

TEST(EventWaits, QueueTheMotionsOfEachFigure) {
    StoryPlay play;
    play.start(5);
    event_waits_clear();
    // Holds::nothing enters the waits without stopping the script. The hold comes from the call
    // below, which names figure 5 without saying which of his two motions.
    for (const u8 id : {5, 6, 5}) begin_wait(EventWait::character_moved, 0x100 | id, Holds::nothing);
    hold_script(u8(EventWait::character_moved), 5);
    // The result tells whether another motion of the same figure is still in the table: true after
    // the first of two, false after the second. Figure 6 is not touched by either.
    EXPECT_TRUE(event_wait_complete(EventWait::character_moved, 5));
    EXPECT_TRUE(script_is_held()) << "his second motion has begun";
    EXPECT_FALSE(event_wait_complete(EventWait::character_moved, 5));
    EXPECT_FALSE(script_is_held());
    EXPECT_TRUE(event_wait_find(EventWait::character_moved, 6));
}

TEST(EventWaits, AreGivenUpWhenNothingHappens) {
    constexpr u32 longest = 1800;
    StoryPlay play;
    play.start(5);
    event_waits_clear();
    no_event_wait->frames = ~0u; // cartridges may have anything there
    begin_wait(EventWait::character_moved, scene_id_of_player);
    // After exactly 1800 checks, a minute of frames, the script is still held. One more check lets
    // it go.
    for (u32 frame = 0; frame < longest; ++frame) event_wait_check_holder();
    EXPECT_TRUE(script_is_held());
    event_wait_check_holder();
    EXPECT_FALSE(script_is_held());
}

TEST(EventWaits, EndWhenSomethingElseComesBetween) {
    const struct {
        const char* command;
        void (*happens)();
    } cases[]{
        {"fade to_black", [] { screen_fade_start(fade_to_picture); }}, // of a screen or a door
        {"play 2 look_about\n wait_for figure 2",
         [] {
             // With 100 health he survives a hit of 1, so it is the hit that breaks off his motion
             // and not his death.
             const Ptr<Character> watchman = event_find_active_character(2);
             watchman->health = 100;
             character_apply_damage(1, watchman, 0);
         }},
    };
    for (const auto& c : cases) {
        StoryPlay play;
        play.leave_out_stories();
        play.start(0);
        play.step(30); // until the stage is seen
        play.tell(std::string("script s\n when minutes 0\n bring 1\n ") + c.command);
        play.step(8);
        // Without this a command that never held the script would pass the test.
        ASSERT_TRUE(script_is_held()) << c.command;
        c.happens();
        EXPECT_TRUE(play.ends_within(10)) << c.command;
    }
}

/// Who waits for scripts repeats his motion.
TEST(EventWaits, LastWhileSomebodyRepeatsHisMotion) {
    StoryPlay play;
    play.leave_out_stories();
    play.start(0);
    play.step(30);
    play.tell("script s\n when minutes 0\n bring 1\n order 2 2 0 5 0 0 0 0\n play 2 look_about\n wait_for figure 2\n");
    // Four seconds, far longer than the 10 frames in which the test above expects a broken motion
    // to end its wait.
    play.step(120);
    EXPECT_TRUE(script_is_held());
    event_find_active_character(2)->damage = 100;
    EXPECT_TRUE(play.ends_within(200)) << "he has fallen";
}

TEST(EventWaits, RememberThePlayersWayFromScriptToScript) {
    StoryPlay play;
    play.start(5);
    event_waits_clear();
    // Begun as a walk along a path, it is found after the reset as a plain motion of the same
    // figure. A later script can therefore still wait for her to arrive.
    begin_wait(EventWait::path_walked, scene_id_of_player, Holds::nothing);
    event_system_reset(); // as the next script does
    EXPECT_TRUE(event_wait_find(EventWait::character_moved, scene_id_of_player));
    event_wait_drop_moves(scene_id_of_player, true);
    EXPECT_FALSE(event_wait_find(EventWait::character_moved, scene_id_of_player)) << "he has left";
}

TEST(EventWaits, ForgetTheOldestWhenThereAreTooMany) {
    StoryPlay play;
    play.start(5);
    event_waits_clear();
    const u8 skipping = scene_is_skipped; // lies right behind the table
    // This is the oldest entry of all and the one that holds the script. The 59 below hold
    // nothing, so they have to make room for each other while this one stays.
    begin_wait(EventWait::fade_over, 0);
    for (u8 id = 1; id < 60; ++id) begin_wait(EventWait::path_walked, id, Holds::nothing);
    // The table is full but no further: the count stops at its size, and the byte behind it keeps
    // its value.
    EXPECT_EQ(event_wait_count, event_waits.count);
    EXPECT_EQ(scene_is_skipped, skipping);
    EXPECT_TRUE(event_wait_find(EventWait::fade_over, 0)) << "the script needs this one";
    EXPECT_TRUE(event_wait_find(EventWait::path_walked, 59));
}

// --- no script can hang the game -------------------------------------------------------------------------------------

namespace {

/// An archive with one script, which starts by itself.
Bytes archive_of(const Bytes& commands, u16 count) {
    // The condition asks for 0 minutes, which the first frame fulfils.
    Bytes bytes{0, 1, 0, 14, 0, 18, 0, 1, 0, 1, 0, 0, 0, 0, 1, EventCondition::minutes_played, 0, 0};
    // High byte first: 300 goes in as 1, 44. The count is taken as given and not compared with the
    // commands, which lets a caller claim more or fewer than there are.
    bytes.push_back(u8(count >> 8));
    bytes.push_back(u8(count));
    bytes.insert(bytes.end(), commands.begin(), commands.end());
    return bytes;
}

// Appends a command and as many operands as its format asks for, calling operand once for each in
// order. A wide operand takes two bytes, a narrow one keeps the low byte: 300 becomes 1, 44 or
// just 44, and -1 becomes 255, 255 or just 255. The command must be below event_command_count, as
// it is the index into the formats.
void put_command(Bytes& bytes, u8 command, auto&& operand) {
    bytes.push_back(command);
    const EventCommandFormat& format = event_command_formats[command];
    for (s32 i = 0; i < format.operand_count; ++i) {
        const u32 value = u32(operand());
        if (format.wide_operands >> i & 1) bytes.push_back(u8(value >> 8));
        bytes.push_back(u8(value));
    }
}

/// Whether the script has ended, or has taken the game somewhere else: to another map, to a menu or back to the title.
bool goes_on(StoryPlay& play, u8 map) {
    constexpr u32 longest = 40 * 30; // a wait of a script can take 33 seconds
    for (u32 step = 0; step < longest; ++step) {
        // A button now and then, but not the one that skips.
        play.step(1, {.held = u16(step % 30 == 29 ? pad_a : 0)});
        // An index of -1 means that no script is running.
        if (running_script_index == -1 || !game_mode_bits.has(play_is_updated | event_is_updated) ||
            loaded_event_archive != map || current_map != map || stage_run_flags.has(stage_is_left))
            return true;
        // A dialog or a screen waits for the player and not for the script, so it counts as going
        // on.
        if (game_mode_bits.has(dialog_is_updated | screen_is_updated)) return true;
    }
    return false;
}

} // namespace

TEST(Scripts, NoCommandWaitsForWhatIsNotThere) {
    StoryPlay play;
    constexpr u8 map = 5; // with nothing in it
    // The beginning is put before the tested command, so each one is tried outside a scene and in
    // two kinds of scene.
    const struct {
        const char* name;
        Bytes beginning;
    } states[]{
        {"in play", {}},
        {"in a scene", {EventCommand::sequence, 1}},
        {"while the player acts", {EventCommand::sequence, 3}},
    };
    int round = 0;
    for (const auto& state : states) {
        for (u8 command = 0; command < event_command_count; ++command) {
            for (const s32 value : {0, 1, 2, 3, 5, 8, 14, 33, 60, 127, 128, 254, 255, -1, 300, 9999, 32767}) {
                // There are 17 values, and 17 leaves 2 when divided by 5, so the choice shifts
                // from command to command: the first gets 5, 127 and 300, the second 2, 33 and
                // 255.
                if (has_sanitizer && ++round % 5) continue; // some values for each command, others for the next
                play.start(map);
                Bytes commands = state.beginning;
                put_command(commands, command, [&] { return value; });
                // Waits for whatever the command may have begun. The counter i makes the first
                // operand 0 and the others the tested value.
                put_command(commands, EventCommand::wait_for, [i = 0, value]() mutable { return i++ ? value : 0; });
                // Two commands, or three where the state has a beginning.
                play.load(archive_of(commands, u16(2 + !state.beginning.empty())));
                play.step();
                EXPECT_TRUE(goes_on(play, map))
                    << cartridge::command_forms()[command].name << ' ' << value << ' ' << state.name << " waits for "
                    << int(script_holder->kind.value()) << ", " << script_holder->value.value();
            }
        }
    }
}

TEST(Scripts, DamagedArchivesEndOrGoOn) {
    StoryPlay play;
    // The fixed seed gives the same archives in each run, so the number of a failing round is
    // enough to find it again.
    std::mt19937 random(1);
    constexpr u8 map = 5;
    const int rounds = std::getenv("KESTRUN_LONG_TESTS") ? 20000 : 400;
    for (int round = 0; round < rounds; ++round) {
        SCOPED_TRACE(round);
        play.start(map);
        Bytes commands;
        const u32 count = 1 + random() % 20;
        // Two operands in three are below 12, where they often name something that exists. The
        // rest can be any number, cut to the operand's width.
        for (u32 i = 0; i < count; ++i)
            put_command(commands, u8(random() % event_command_count),
                        [&] { return random() % 3 ? random() % 12 : random(); });
        // Every fourth round claims a random number of commands, whatever the archive really
        // holds.
        Bytes archive = archive_of(commands, u16(round % 4 == 0 ? random() : count));
        // In rounds 1, 9, 17 and so on, five bytes anywhere are overwritten, those before the
        // commands included.
        for (u32 bytes = round % 8 == 1 ? 5 : 0; bytes > 0; --bytes) archive[random() % archive.size()] = u8(random());
        // Nothing is expected of the outcome. A round fails by crashing, by a sanitizer's report
        // or by never coming back from a step.
        play.load(archive);
        // The front end and menus need the game's threads, which aren't here.
        for (u32 step = 0;
             step < 60 && game_mode_bits.has(play_is_updated | event_is_updated) && !stage_run_flags.has(stage_is_left);
             ++step)
            play.step(1, {.held = u16(random() & (game_mode_bits.has(event_is_updated) ? pad_a | pad_start : pad_a))});
    }
}
