/*
 * Plays through the game's stories and checks what scripts, enemies, checkpoints, endings and text
 * pages do. A test starts a map with StoryPlay, lets the opening scene pass, then brings something
 * about by walking, by go_to_zone, by writing health or by reporting an event, and steps on until
 * the scripts have answered. Thirty steps are a second, which is why waits are written as 5 * 30.
 * Scripts, zones and characters are known by number only, and the tests name those they use in
 * local constants. The later tests build on helpers for defeat and return, and end in random games
 * that a robot has to finish.
 */
#include "game/enemies/enemy_keeper.hpp"
#include "game/enemies/enemy_states.hpp"
#include "game/enemies/opponent.hpp"
#include "game/events/commands.hpp"
#include "game/events/event_screens.hpp"
#include "game/events/game_flags.hpp"
#include "game/events/triggers.hpp"
#include "game/hooks.hpp"
#include "game/math/bearings.hpp"
#include "game/menus/menu_screens.hpp"
#include "game/player/stick.hpp"
#include "game/scenes/actors.hpp"
#include "game/sound/music_tracks.hpp"
#include "game/stage/options.hpp"
#include "game/system/archives.hpp"
#include "game/system/keyed_list.hpp"
#include "game/two_d/fade.hpp"
#include "game/world/character_states.hpp"
#include "game/world/map_memory.hpp"
#include "game/world/map_tables.hpp"
#include "game/world/placements.hpp"
#include "tests/support/robot_player.hpp"
#include "tests/support/steering.hpp"
#include "tests/support/story_play.hpp"

#include <gtest/gtest.h>

#include <numbers>
#include <optional>
#include <random>
#include <ranges>

using namespace game;

namespace {

/// Puts the player on the zone that starts a script.
void go_to_zone(StoryPlay& play, s16 id) {
    const Character& player = play.player();
    // The search doesn't stop at the first match: if several zones start the script, the player
    // ends up on the last of them.
    for (s32 i = 0; i < zone_count; ++i) {
        const Zone& zone = stage_zones[u32(i)];
        if (!zone.flags.has(Zone::script) || zone.id != id) continue;
        player.position->x = (zone.box->low->x + zone.box->high->x) / 2;
        player.position->z = (zone.box->low->z + zone.box->high->z) / 2;
        // The middle is taken from the box, but the height from the zone itself.
        player.position->y = float(zone.height);
        // Zone and area are set together with the position, as nothing here works them out from
        // it. The flag tells the game that the player hasn't walked there.
        player.zone = s16(i);
        player.area = area_of_zone(s16(i));
        player.flags |= Character::was_put_elsewhere;
    }
    play.step(2);
}

/// The smallest floor at a place, as the game chooses it.
s16 floor_at(Point place) {
    s16 found = -1;
    // Larger than any floor, so the first one that fits is taken. Of two equal floors the earlier
    // stays, and -1 is left if none lies there.
    float smallest = 1e9f;
    for (s32 i = 0; i < zone_count; ++i) {
        const Zone& zone = stage_zones[u32(i)];
        const Vector &low = *zone.box->low, &high = *zone.box->high;
        const float size = (high.x - low.x) * (high.z - low.z);
        const bool is_over = place.x >= low.x && place.x <= high.x && place.z >= low.z && place.z <= high.z;
        // The height must match exactly, so the place has to be given at the floor's own height
        // and not a little above it.
        if (is_over && float(zone.height) == place.y && size < smallest) smallest = size, found = s16(i);
    }
    return found;
}

} // namespace

TEST(Stories, LeadThroughTheYard) {
    StoryPlay play;
    play.start(0);
    EXPECT_TRUE(game_mode_bits.has(event_is_updated)) << "Odo has news";
    play.step(10);
    const u8 music = current_track;
    EXPECT_NE(music, no_track) << "the scene is silent";
    // At most 40 seconds for the opening scene; ends_within tells whether it was over by then.
    ASSERT_TRUE(play.ends_within(40 * 30));
    EXPECT_EQ(current_track, music) << "it goes on in play";
    EXPECT_EQ(game_mode_bits, mode_play | play_is_updated);
    EXPECT_TRUE(game_flag_test(99));

    // Zone 2 is the yard's checkpoint. Reaching it must also save the progress, and show a page
    // that goes away by itself within five seconds.
    go_to_zone(play, 2);
    EXPECT_EQ(event_progress->checkpoint, 1);
    EXPECT_EQ(saved_event_progress->map, 0);
    EXPECT_TRUE(text_page_is_shown());
    play.step(5 * 30);
    EXPECT_FALSE(text_page_is_shown());
}

/// He walks to Wren, turns to the keep and to her, and runs away again.
TEST(Stories, OdoTurnsLikeAPerson) {
    StoryPlay play;
    play.start(0);
    constexpr float most = 20; // degrees in a step
    // Empty until he is first seen, so his first direction isn't compared with anything.
    std::optional<float> before;
    while (running_script_index != -1) {
        play.step();
        const Ptr<Character> odo = find_actor(1);
        if (!odo) continue;
        const Vector &left = *odo->bones[Bone::left_thigh].translation,
                     &right = *odo->bones[Bone::right_thigh].translation;
        // The line from the right thigh to the left gives the direction of his hips, in degrees.
        // This follows what is seen of him, whatever heading his record holds.
        const float way = atan2_f32(left.x - right.x, left.z - right.z) * 180 / std::numbers::pi_v<float>;
        if (before) {
            // remainder brings the difference into the range from -180 to 180. From 179 to -179
            // degrees is then a turn of 2 and not of 358.
            EXPECT_LT(std::abs(std::remainder(way - *before, 360.0f)), most);
        }
        before = way;
    }
    // He must have been seen at least once, or the loop would have passed without checking
    // anything.
    EXPECT_TRUE(before);
}

TEST(Stories, NobodyComesToTheHallUnseen) {
    StoryPlay play;
    play.start(0);
    ASSERT_TRUE(play.ends_within(40 * 30));
    for (const auto& [x, z] :
         {std::pair(5000.0f, 4900.0f), {5000, 5900}, {5000, 6100}}) // while she is told how to fight
        ASSERT_TRUE(goes_to(play, x, z));
    const Ptr<Character> guard = event_find_active_character(3);
    ASSERT_TRUE(guard);
    EXPECT_TRUE(guard->notices.has(Character::sees_player));
}

/// She runs from him to the keep's door, where the ford isn't in play: whoever wades there is neither seen nor hit.
TEST(Stories, TheFirstWatchmanNeverWades) {
    constexpr s32 first_watchman = 2, second_watchman = 3;
    for (const bool runs_at_once : {false, true}) { // and is over the ford when he comes
        SCOPED_TRACE(runs_at_once);
        StoryPlay play;
        play.start(0);
        ASSERT_TRUE(play.ends_within(40 * 30));
        // In this run she waits until the watchman is there, and he is put at z = 4000. She walks
        // from z = 4900 upwards, so he comes after her from behind.
        if (!runs_at_once) {
            while (!event_find_active_character(first_watchman)) play.step();
            const Character& watchman = *event_find_active_character(first_watchman);
            *watchman.position = {4900, 0, 4000};
            watchman.heading = 0;
            watchman.flags |= Character::was_put_elsewhere;
        }
        for (const auto& [x, z] : {std::pair(5000.0f, 4900.0f), {5000, 5900}, {5000, 6110}})
            ASSERT_TRUE(goes_to(play, x, z));
        // Enough damage to take the second watchman out, if he is there, so that he can't be the
        // one who hurts her in what follows.
        if (const Ptr<Character> second = event_find_active_character(second_watchman)) second->damage = 100;
        play.step(10 * 30);
        // Ten seconds have passed for him to catch up. Only from here on are his area and her
        // health watched, for another ten.
        play.player().health = 100;
        for (int frame = 0; frame < 10 * 30; ++frame) {
            play.step();
            const Ptr<Character> watchman = event_find_active_character(first_watchman);
            ASSERT_TRUE(watchman) << "gone after " << frame << " frames";
            ASSERT_EQ(watchman->area, play.player().area) << "he wades after " << frame << " frames";
        }
        if (!runs_at_once) {
            EXPECT_EQ(play.player().health, 100) << "who reads there isn't shot from behind";
        }
        // Back the way she came, into the yard. There the same watchman has to hit her within ten
        // seconds, which shows that he held back at the door but hasn't given up.
        for (const float z : {5900.0f, 4900.0f}) ASSERT_TRUE(goes_to(play, 5000, z));
        play.player().health = 100;
        // Ends with the first hit, or after 300 frames without one.
        for (int frame = 0; frame < 10 * 30 && play.player().health == 100; ++frame) play.step();
        EXPECT_LT(play.player().health, 100) << "in the yard he fights on";
    }
}

TEST(Stories, DoorsOfTheHallAskForTheKey) {
    StoryPlay play;
    play.start(16);
    // Gives the hall's opening five seconds, so that the page seen below is the one about the
    // locked door.
    play.step(5 * 30);
    constexpr s16 open_door = 1, locked_door = 3, captains_class = 1;
    EXPECT_TRUE(event_door_allowed(open_door));
    EXPECT_FALSE(event_door_allowed(locked_door));
    EXPECT_TRUE(text_page_is_shown());
    play.step(5 * 30);

    const Local<s16> first, count;
    ASSERT_TRUE(saved_characters_find(first, count));
    // Writing health into the saved characters tells no script about it. The death is therefore
    // reported by hand in the next line, and the door is asked again five seconds later.
    for (s32 i = *first; i < *first + *count; ++i) stage_progress->characters[i].health = 0;
    event_trigger(EventTrigger::enemy_died, captains_class);
    play.step(5 * 30);
    EXPECT_TRUE(event_door_allowed(locked_door));
}

/// As a player does it, but that she can't be beaten: to the captain, who has the key, past the beams, to the lever in
/// the vaults, and up the tower to another captain.
TEST(Stories, LeadFromTheYardToTheRoof) {
    // What is done at the end of a stretch: nothing, one press of A, or shooting until the
    // captain's class is gone.
    enum Task { walks, acts, fights };
    struct Stretch {
        float x, z;
        Task then = walks;
    };
    // Each row is a map with the way through it and the map that must follow. Only the yard leads
    // on without ending a stage, and in map 52 the captain is of class 2.
    const struct {
        u8 map;
        std::vector<Stretch> way;
        u8 next_map;
        bool ends_stage = true;
        u8 captains_class = 1;
    } walks_through[]{
        {0, {{5000, 4900}, {5000, 5900}, {5000, 6130, acts}}, 16, false},
        {16,
         {{5000, 4850, fights},
          {5305, 5500},
          {5305, 5640, acts},
          {5305, 5850},
          {5800, 6200},
          {5920, 6200, acts},
          {5850, 6620}},
         17},
        {17, {{5010, 4800}, {5010, 5200}, {4700, 5850, acts}, {4500, 5700}, {4500, 6010}}, 52},
        {52, {{4500, 5480}, {4500, 4700}, {4640, 4500}, {5400, 4500}, {5430, 4700, fights}, {5430, 5590}}, 62, true, 2},
    };
    StoryPlay play;
    play.start(0);
    for (const auto& [map, way, next_map, ends_stage, captains_class] : walks_through) {
        SCOPED_TRACE(int(map));
        ASSERT_EQ(current_map, map);
        ASSERT_TRUE(play.ends_within(40 * 30));
        play.step(30);
        const u8 stage = stage_progress->stage;
        // Health on the next map has to be 100, so this 40 must not be what is carried over.
        stage_progress->health = 40; // as he was when he came
        for (const auto& [x, z, then] : way) {
            // Short attempts, up to 60 of them, so that her health can be filled up in between. A
            // point that is never reached isn't reported here, but shows when the next map doesn't
            // come.
            for (u32 i = 0; i < 60 && !goes_to(play, x, z, 10); ++i) play.player().health = 100;
            if (then == acts) {
                // A short press, then 100 steps with the pad released for whatever it has set off.
                play.step(2, {.held = pad_a});
                play.step(100);
            }
            // Ends as soon as no entry of the captain's class is left, and after 20 shots in any
            // case.
            for (u32 shot = 0; then == fights && shot < 20 && event_map_entry_count(captains_class) != 0; ++shot)
                for (const u16 fires : {0, 0, int(pad_a)}) {
                    // R is held throughout and A only in the last of three turns. A shot thus
                    // takes 30 steps, 20 of them for aiming, and A is released before it is
                    // pressed again.
                    play.step(10, {.held = u16(pad_r | fires)});
                    play.player().health = 100;
                }
        }
        play.step(40);
        if (ends_stage) {
            ASSERT_TRUE(game_mode_bits.has(screen_is_updated));
            EXPECT_EQ(current_screen, MenuScreen::stage_results);
            // The stage has to be counted up while the results are still shown, before A leaves
            // them.
            EXPECT_EQ(stage_progress->stage, stage + 1);
            play.step(2, {.held = pad_a});
            play.step(60);
        }
        EXPECT_EQ(current_map, next_map);
        EXPECT_EQ(stage_progress->health, 100);
    }
}

TEST(Stories, TellHowToManTheGun) {
    constexpr s16 at_the_gun = 4;
    StoryPlay play;
    play.start(16);
    play.step(5 * 30);
    // The zone's script must show its page within the two steps that go_to_zone takes.
    go_to_zone(play, at_the_gun);
    EXPECT_TRUE(text_page_is_shown());
}

TEST(Stories, TheArmourSleepsUntilTheAlarmOrAShot) {
    constexpr s16 blue_beam = 0x21, armours_class = 2, armours_id = 3;
    for (const bool is_shot : {false, true}) {
        SCOPED_TRACE(is_shot);
        StoryPlay play;
        play.start(16);
        play.step(5 * 30);
        // Calls the armour's class into play directly, without whatever would bring it in the
        // story.
        keyed_list_add(called_enemies, 0, armours_class, 0);
        play.step(5);
        const Ptr<Character> armour = event_find_active_character(armours_id);
        ASSERT_TRUE(armour);
        // A copy, since the position itself changes once the armour wakes.
        const Point asleep = *armour->position;
        *play.player().position = {asleep.x + 90, asleep.y, asleep.z - 30}; // she passes by
        // She stands about 95 units away, the root of 90² + 30², for two seconds. Being near must
        // neither wake it nor cost her health.
        play.step(2 * 30);
        EXPECT_NEAR(plan_distance(*armour->position, asleep), 0, 5);
        EXPECT_EQ(play.player().health, 100);

        *play.player().position = {asleep.x + 600, asleep.y, asleep.z - 200};
        // Now she is about 632 units away, so that what follows comes from the alarm or the shot
        // and not from her being close.
        play.step(10);
        // One point of damage stands for a shot. The other run reports that the blue beam was
        // touched and leaves the armour unhurt.
        if (is_shot) armour->damage = 1;
        else event_trigger(EventTrigger::beam_touched, blue_beam);
        play.step(2 * 30);
        EXPECT_TRUE(text_page_is_shown()) << "she is warned";
        play.step(2 * 30);
        // Two seconds are left for the warning before it must have come more than 100 units.
        EXPECT_GT(plan_distance(*armour->position, asleep), 100);
    }
}

TEST(Stories, BarTheWaysUpUntilSomethingIsDone) {
    constexpr s16 way_up = 1, lever = 0x64, guards_class = 2;
    for (const u8 map : {17, 52}) {
        SCOPED_TRACE(int(map));
        StoryPlay play;
        play.start(map);
        keyed_list_add(called_enemies, 0, guards_class, 0); // one of them is the captain
        play.step(5 * 30);
        play.player().health = 100;
        go_to_zone(play, way_up);
        play.step(30);
        // Pressing A must not get her past the bar either: the map stays the same and the reason
        // is shown.
        play.step(5, {.held = pad_a}); // the lift may have had something to say in between
        EXPECT_EQ(current_map, map);
        EXPECT_TRUE(text_page_is_shown()) << "she is told why";
        const Local<s16> first, count;
        ASSERT_TRUE(saved_characters_find(first, count));
        // Empties the map of living characters in the saved table. The report below is still
        // needed, as it is what the scripts wait for.
        for (s32 i = *first; i < *first + *count; ++i) stage_progress->characters[i].health = 0;
        play.step(3 * 30);
        // The cellar opens by its lever, the tower by the death of the captain among the guards.
        // The same zone that was barred before must now end the stage.
        if (map == 17) event_trigger(EventTrigger::object_used, lever);
        else event_trigger(EventTrigger::enemy_died, guards_class);
        play.step(8 * 30);
        go_to_zone(play, way_up);
        play.step(4 * 30);
        EXPECT_TRUE(game_mode_bits.has(screen_is_updated)) << "the stage has ended";
    }
}

TEST(Stories, TheWellIsLitOnceTheSluiceIsOpen) {
    StoryPlay play;
    play.start(17);
    play.step(30);
    constexpr u32 well = 9;
    // Dark has to be checked first, or a well that is lit all along would pass.
    EXPECT_EQ(area_states[well], area_dark);
    event_trigger(EventTrigger::object_used, 0x64);
    play.step(10);
    EXPECT_EQ(area_states[well], area_lit);
}

TEST(Stories, SayThatTheWellsWaterIsFoul) {
    constexpr u8 cellar = 17;
    constexpr s16 sluice = 0x64, round_the_well = 3;
    // The run without the sluice shows that the place alone does nothing: no page and no harm.
    // With it both must come.
    for (const bool has_risen : {false, true}) {
        StoryPlay play;
        play.start(cellar);
        play.step(5 * 30);
        if (has_risen) event_trigger(EventTrigger::object_used, sluice);
        // Ten seconds, so that what is said about the sluice is gone. Otherwise its page could be
        // taken for the one about the water.
        play.step(10 * 30);
        EXPECT_FALSE(text_page_is_shown());
        go_to_zone(play, round_the_well);
        EXPECT_EQ(text_page_is_shown(), has_risen);
        play.step(2 * 30);
        EXPECT_EQ(play.player().health < 100, has_risen);
    }
}

TEST(Stories, PraiseEachExerciseOnce) {
    StoryPlay play;
    play.start(81);
    play.step(6 * 30);
    // Numbers 4, 6 and 13 aren't among the exercises checked here.
    for (const s16 exercise : {0, 1, 2, 3, 5, 7, 8, 9, 10, 11, 12, 14, 15}) {
        event_trigger_in_training(exercise);
        EXPECT_TRUE(text_page_is_shown()) << exercise;
        // The praise has to be gone before the exercise is repeated, so that a page seen then
        // could only be a second praise.
        play.step(9 * 30);
        event_trigger_in_training(exercise);
        EXPECT_FALSE(text_page_is_shown()) << exercise;
    }
}

TEST(Stories, WhoCanTakeNoMoreIsToldWhy) {
    // Two entries of text. In the second, the page is chosen by what she can't carry any more of.
    constexpr u8 found_items = 38, carries_enough = 43;
    const struct {
        u8 entry;
        s32 page;
        const char* about;
    } cases[]{{found_items, 66, "HEALTH"},    {carries_enough, 0, "ROUNDS"},    {carries_enough, 1, "SHELLS"},
              {carries_enough, 5, "ROCKETS"}, {carries_enough, 6, "QUIET GUN"}, {carries_enough, 7, "ONE OF THESE"}};
    StoryPlay play;
    play.start(81);
    for (const auto& c : cases) {
        text_page_setup(c.entry, c.page, 60);
        play.step(2);
        // Looks in the expanded text, which is in capitals, so the words are given in capitals
        // too.
        EXPECT_NE(read_text(expanded_text).find(c.about), std::string::npos) << read_text(expanded_text);
    }
}

TEST(Stories, WatchmenComeAgainToBeShotAt) {
    StoryPlay play;
    play.start(81);
    for (s32 round = 0; round < 5; ++round) {
        play.step(30);
        ASSERT_EQ(count_enemies_in_play(), 3) << round;
        // Starts at 1 and so leaves the first character alone. Entries without a slot aren't in
        // play and are passed over.
        for (u32 i = 1; i < characters.count; ++i)
            if (characters[i].slot) characters[i].health = 0;
        // With the half second at the top of the next round they have 90 steps to come again, and
        // there must be exactly three each time.
        play.step(60);
    }
}

TEST(Stories, DeathLeadsBackToTheCheckpoint) {
    StoryPlay play;
    // Death has to work from standing, walking, and with Z or R held, and also by a shot, which
    // takes another way through the player's states.
    const struct {
        HeldPad before;
        bool by_shot = false;
    } cases[]{{{}}, {{.stick_y = 80}}, {{.held = pad_z}}, {{.held = pad_r}}, {{}, true}, {{.stick_y = 80}, true}};
    for (const auto& [before, by_shot] : cases) {
        SCOPED_TRACE(testing::Message() << before.held << ' ' << int(before.stick_y) << ' ' << by_shot);
        play.start(5);
        play.step(40, before);
        const Character& player = play.player();
        if (by_shot) {
            // By a shot the damage is left for the game to subtract. In the other cases health is
            // simply gone and the state stays what it was.
            player.damage = 100;
            player.state = s16(PlayerState::is_shot);
        } else {
            player.health = 0; // from now on he dies with every frame
        }
        screen_fade_start_black(); // as at the end of a stage
        play.step(2);
        // The music and the events of death must be there two steps later, whatever she was doing.
        EXPECT_EQ(int(pending_track), 8);
        EXPECT_EQ(loaded_event_archive, common_event_archive);
        // Height of the head above the player's own position, which tells lying from standing on
        // any floor.
        const auto head = [&] { return player.joints[Bone::head].y - player.position->y; };
        // Waits up to three seconds for the fall. The 20 frames after it must all keep the head
        // below 30, so nobody gets up again or starts to fall anew.
        for (int i = 0; i < 3 * 30 && head() > 30; ++i) play.step(1);
        for (int i = 0; i < 20; ++i) {
            play.step(1);
            EXPECT_LT(head(), 30) << "he stays on the ground";
        }
        // The screen was black when the player died, and the death must have faded it in again.
        EXPECT_EQ(screen_fade->level, 0) << "and is seen";
        EXPECT_NE(read_text(expanded_text).find("TRY AGAIN"), std::string::npos) << read_text(expanded_text);
        play.step(4 * 30);
        EXPECT_EQ(current_map, 5);
        EXPECT_EQ(loaded_event_archive, 5) << "the map has begun anew";
        EXPECT_EQ(stage_progress->starts_at_checkpoint, 1);
        // player() is asked again here, after the map was loaded anew, and doesn't rely on the
        // reference from before.
        EXPECT_EQ(play.player().health, 100);
    }
}

/// From a checkpoint the game would go on without a player.
TEST(Stories, DeathInADemonstrationLeadsToTheTitle) {
    StoryPlay play;
    // A demonstration is started from the title, so the title is asked for and given a step first.
    game_mode_request = enter_title;
    play.step();
    start_demo_map(16);
    play.step(60);
    ASSERT_TRUE(game_mode_bits.has(mode_play));
    play.player().health = 0;
    for (u32 i = 0; i < 10 * 30 && !game_mode_bits.has(mode_title); ++i) play.step();
    // One more step after the mode has changed, for the front end to reach its own state.
    play.step();
    EXPECT_EQ(front_end->state, FrontEndState::title);
}

/// One walks up the steps, and the stage ends at their head: neither before them nor beside.
TEST(Stories, StagesEndAtTheHeadOfTheirSteps) {
    // Distance from which she walks up, and half the width of the steps. Of the four lines tried,
    // -60, 0 and 60 are on the steps and 110 is past their side.
    constexpr float way_to_the_steps = 350, half_as_wide = 75;
    constexpr u8 water_has_risen = 5, captain_has_fallen = 6;
    const struct {
        u8 map, opens;
        Point door;
    } cases[]{{17, water_has_risen, {4500, -300, 6020}}, {52, captain_has_fallen, {5430, 560, 5600}}};
    for (const auto& [map, opens, door] : cases) {
        for (const float beside : {-60, 0, 60, 110}) {
            SCOPED_TRACE(testing::Message() << int(map) << ", " << beside);
            StoryPlay play;
            play.start(map);
            play.step(5 * 30);
            // The flag stands for what opens the way, so the walk is tried without playing the map
            // up to there.
            game_flag_set(opens, true);
            const Character& player = play.player();
            *player.position = Point{door.x + beside, door.y, door.z - way_to_the_steps};
            // Must follow the new position: floor_at needs the exact height of the floor, which
            // the door's height is.
            player.zone = floor_at(*player.position);
            player.area = area_of_zone(player.zone);
            player.flags |= Character::was_put_elsewhere;
            play.step(2);
            constexpr s16 way_up = 1;
            // Pushes toward a point 100 units beyond the door, for five seconds or until the
            // script of the way up runs.
            for (u32 i = 0; i < 5 * 30 && running_script_id != way_up; ++i)
                play.step(1, push_toward(door.x + beside, door.z + 100));
            const bool is_on_steps = std::abs(beside) < half_as_wide;
            EXPECT_EQ(running_script_id == way_up, is_on_steps);
            // The steps are 80 high. In map 52 she ends at 560 + 80 = 640, and beside them she
            // stays at 560.
            EXPECT_EQ(player.position->y, door.y + (is_on_steps ? 80 : 0));
        }
    }
}

TEST(Stories, TheWayToTheRoofIsOpenWhileTheLiftRests) {
    StoryPlay play;
    // Each time is a fresh start, so the lift is met at six different points of its way.
    for (const u32 second : {4, 6, 8, 10, 12, 14}) { // nobody is up there any sooner
        play.start(52);
        constexpr u8 captain_has_fallen = 6;
        game_flag_set(captain_has_fallen, true);
        play.step(30 * second);
        constexpr s16 way_to_the_roof = 1;
        // The script must run within five steps, two of them in go_to_zone. Waiting longer could
        // hide that the lift had held it back.
        go_to_zone(play, way_to_the_roof);
        play.step(3);
        EXPECT_EQ(running_script_id, way_to_the_roof) << "after " << second << " seconds";
    }
}

/// Along whichever side of stairs and gallery she goes.
TEST(Stories, NobodyGetsUpTheTowerWithoutItsCaptain) {
    constexpr u8 captain = 3;
    StoryPlay play;
    // Three lines up the stairs and three along the gallery make nine ways, each from a fresh
    // start.
    for (const float stairs : {4440.0f, 4500.0f, 4570.0f})
        for (const float aisle : {5290.0f, 5430.0f, 5580.0f}) {
            SCOPED_TRACE(testing::Message() << "up at " << stairs << ", along at " << aisle);
            play.start(52);
            play.step(5 * 30);
            *play.player().position = {4640, 280, stairs};
            play.step(10);
            // Along x on the chosen side of the stairs, then on to the chosen aisle. Both have to
            // be reached, so that the last stretch starts where it should.
            EXPECT_TRUE(goes_to(play, 5200, stairs, 150));
            EXPECT_TRUE(goes_to(play, aisle, stairs, 150));
            // Whether she gets to the end doesn't matter and isn't checked. What counts is that
            // the captain has come by then.
            goes_to(play, aisle, 4800, 150);
            EXPECT_TRUE(event_find_active_character(captain));
        }
}

/// Whatever begins a script closes the page that is read.
TEST(Stories, TheLiftInterruptsNobody) {
    StoryPlay play;
    play.start(52);
    play.step(5 * 30);
    constexpr u8 found_items = 38;
    constexpr s32 good_health = 66, seconds = 12; // the lift goes up and down meanwhile
    // The page is asked for 360 steps and looked at after each of the first eleven seconds, so it
    // is still due at every check.
    text_page_setup(found_items, good_health, seconds * 30);
    for (s32 second = 1; second < seconds; ++second) {
        play.step(30);
        EXPECT_TRUE(text_page_is_shown()) << "after " << second << " seconds";
    }
}

/// After a defeat. So many seconds later she has come some way, or can't do anything yet.
static bool comes_back_and_runs(StagePlay& play, u32 seconds) {
    // There may be no player at all while the map loads anew, so the record is checked before its
    // health.
    const auto is_back = [] { return player_records[0] && player_records[0]->health > 0; };
    // Up to ten seconds for the return. If she isn't back by then, the answer is false without any
    // attempt to run.
    for (u32 i = 0; i < 10 * 30 && !is_back(); ++i) play.step();
    if (!is_back()) return false;
    const Point start = *play.player().position;
    const auto has_run = [&] { return distance_between(start, *play.player().position) >= 100; };
    // Pushes the stick sideways until she is 100 units from where she came in. The seconds given
    // limit how long she may be unable to move.
    for (u32 i = 0; i < seconds * 30 && !has_run(); ++i) play.step(1, {.stick_x = 80});
    return has_run();
}

/// She comes in again, and can't do anything at first.
TEST(Stories, TheFalconerWaitsUntilSheCanMove) {
    StoryPlay play;
    play.start(62);
    play.step(2 * 30);
    play.player().health = 0;
    play.step(2);
    ASSERT_TRUE(comes_back_and_runs(play, 3));
    EXPECT_EQ(play.player().health, 100);
}

/// Who has beaten a cloak needn't beat it again, and comes back unhurt, with all that she has used up.
TEST(Stories, EachCloakIsACheckpoint) {
    StoryPlay play;
    play.start(62);
    // Waits up to 20 seconds for a living cloak of the given number. Her health is held at 60
    // meanwhile, so the 100 expected after a defeat can't be left over from before.
    const auto comes = [&](u8 cloak) {
        for (int step = 0; step < 20 * 30; ++step) {
            if (opponent_present && opponent->call_class == cloak && opponent->health > 0) return true;
            play.player().health = 60;
            play.step();
        }
        return false;
    };
    ASSERT_TRUE(comes(1));
    for (const u8 cloak : {u8(2), u8(3)}) {
        SCOPED_TRACE(int(cloak));
        opponent_defeat();
        // A number that tells the checkpoints apart: 20 shots for the second cloak, 30 for the
        // third. It is set before the cloak comes, so that it is saved with it.
        const u16 shots = stage_progress->shots_fired = u16(10 * cloak);
        ASSERT_TRUE(comes(cloak));
        // Twice, because the first return must not use up or change the checkpoint.
        for (int death = 0; death < 2; ++death) {
            play.step(30);
            // Shots fired since the checkpoint. After the defeat the count has to fall back to 20
            // or 30.
            stage_progress->shots_fired = 500;
            play.player().health = 0;
            play.step(2);
            ASSERT_TRUE(comes_back_and_runs(play, 4));
            EXPECT_EQ(play.player().health, 100);
            // Cloaks beaten earlier still count: one before the second, two before the third.
            EXPECT_EQ(stage_progress->kills, cloak - 1);
            EXPECT_EQ(stage_progress->shots_fired, shots);
            EXPECT_TRUE(comes(cloak));
        }
    }
}

/// All opponents share one memory: the next cloak may only come when the last one has gone.
TEST(Stories, CloaksComeOneAfterTheOther) {
    StoryPlay play;
    play.start(62);
    for (const u8 cloak : {1, 2, 3}) {
        // Goes through all 15 seconds even if the cloak is there sooner, so that the count is
        // checked in each frame of the change.
        for (u32 step = 0; step < 15 * 30; ++step) {
            play.step();
            ASSERT_LE(std::ranges::count_if(std::views::iota(1u, characters.count),
                                            [](u32 i) { return bool(characters[i].slot); }),
                      1)
                << "before cloak " << int(cloak);
        }
        ASSERT_TRUE(opponent_present);
        EXPECT_EQ(opponent->call_class, cloak);
        // One point left and marked as shot: this cloak falls in the steps that follow, and the
        // next round waits for its successor.
        opponent_mind->health = 1;
        opponent->phase |= was_shot;
        play.player().health = 100;
    }
}

namespace {

constexpr u8 yard = 0, hall = 16;
/// In each of them two live, whom scripts know by these numbers.
constexpr s16 watchman = 2, gate_guard = 3, captain = 2, armour = 3;

// Kills the enemy with this number and waits until what is said about it is over. An ASSERT in a
// helper leaves only the helper, so the test goes on with its own checks after a failure.
void falls(StoryPlay& play, s16 who) {
    const Ptr<Character> enemy = event_find_active_character(who);
    ASSERT_TRUE(enemy);
    enemy->health = 0;
    enter(*enemy, EnemyState::dies);
    play.step(2 * 30);
    ASSERT_TRUE(play.ends_within(10 * 30)) << "what is said then";
}
// The table of events holds plain functions that take nothing but the play, so the number is bound
// here.
void second_falls(StoryPlay& play) { falls(play, 2); }
void third_falls(StoryPlay& play) { falls(play, 3); }
void reaches_checkpoint(StoryPlay& play) {
    // She arrives with as little health as she can have. is_beaten then shows that a checkpoint
    // reached in this state doesn't hold her in defeat.
    play.player().health = 1;
    go_to_zone(play, 2);
    ASSERT_EQ(event_progress->checkpoint, 1);
}
void is_beaten(StoryPlay& play) {
    play.player().health = 0;
    // The steps let the game take note of the defeat before her return is awaited.
    play.step(2);
    ASSERT_TRUE(comes_back_and_runs(play, 4));
    // Two seconds more after she has run, to see that she stays alive.
    play.step(2 * 30);
    EXPECT_GT(play.player().health, 0) << "she isn't beaten for ever";
}
void goes_out_and_in(StoryPlay& play) {
    // Through entrance 2 of the yard and not its start, where the stage would begin anew and
    // forget who has fallen.
    play.go_to(yard, 2);
    play.step(30);
    EXPECT_EQ(game_mode_bits, mode_play | play_is_updated) << "the story doesn't begin anew";
    play.go_to(hall);
    play.step(30);
}

} // namespace

/// Maps forget whom scripts have brought, and after a defeat she begins behind the lines that have called them.
TEST(Stories, WhoLivesIsThereAgain) {
    // Who falls before the checkpoint stays dead after a defeat, and who falls later is there
    // again: compare the last two rows. Leaving the hall and coming back revives nobody. The
    // numbers in there go from low to high, as they are collected below.
    const struct {
        u8 map;
        std::vector<void (*)(StoryPlay&)> events;
        std::vector<s16> there;
    } cases[]{
        {yard, {reaches_checkpoint, is_beaten, is_beaten}, {watchman, gate_guard}},
        {yard, {third_falls, reaches_checkpoint, is_beaten}, {watchman}},
        {hall, {}, {captain, armour}},
        {hall, {goes_out_and_in}, {captain, armour}},
        {hall, {second_falls, goes_out_and_in}, {armour}},
        {hall, {third_falls, goes_out_and_in}, {captain}},
        {hall, {second_falls, third_falls, goes_out_and_in}, {}},
        {hall, {reaches_checkpoint, is_beaten, is_beaten}, {captain, armour}},
        {hall, {second_falls, reaches_checkpoint, is_beaten}, {armour}},
        {hall, {reaches_checkpoint, second_falls, third_falls, is_beaten}, {captain, armour}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        StoryPlay play;
        play.start(c.map);
        // Two things run one after the other when a map begins, and both have to be over before
        // the events start.
        for (const u32 scene_and_advice : {1, 2}) {
            ASSERT_TRUE(play.ends_within(40 * 30)) << scene_and_advice;
            play.step(30);
        }
        for (const auto event : c.events) event(play);
        std::vector<s16> there;
        for (const s16 who : {2, 3})
            if (event_find_active_character(who)) there.push_back(who);
        EXPECT_EQ(there, c.there);
        const bool has_key = stage_progress->items[StageProgress::token] != 0;
        // The key must be held exactly when the captain of the hall is gone. In the yard it must
        // not be there at all.
        EXPECT_EQ(has_key, c.map == hall && !event_find_active_character(captain));
        // A page due for 60 steps is still shown after ten, unless a script that begins closes it.
        text_page_setup(0, 0, 60);
        play.step(10);
        EXPECT_TRUE(text_page_is_shown()) << "or somebody is called for ever, and closes it";
    }
}

/// Whoever tries the bars again and again can still walk away.
TEST(Stories, NobodyIsHeldByBars) {
    for (const u8 map : {17, 52}) {
        SCOPED_TRACE(int(map));
        StoryPlay play;
        play.start(map);
        ASSERT_TRUE(play.ends_within(10 * 30));
        go_to_zone(play, 1);
        // Walks against the bars before the first press, so she stands as close as a player would.
        play.step(10, {.stick_y = 80});
        for (int press = 0; press < 3; ++press) {
            play.step(2, {.held = pad_a});
            play.step(30);
        }
        EXPECT_FALSE(play.player().flags.has(Character::at_wall));
        const Point before = *play.player().position;
        // Straight back for a second. More than 100 units show that neither the wall nor the page
        // keeps hold of her.
        play.step(30, {.stick_y = -80});
        EXPECT_GT(plan_distance(before, *play.player().position), 100);
    }
}

/// Goes where something may happen and does what can be done there, or fights, or is beaten.
static void wander(StoryPlay& play, std::mt19937& random) {
    // Steps on and keeps her healthy, but only while she lives. Without that check a defeat
    // brought about below would be undone at once.
    const auto go_on = [&](u32 steps, HeldPad pad = {}) {
        for (; steps > 0; --steps) {
            if (player_records[0] && play.player().health > 0) play.player().health = 100;
            play.step(1, pad);
        }
    };
    // Outside ordinary play, or without a player, there is nowhere to go, so Start is pressed to
    // get on.
    if (game_mode_bits != (mode_play | play_is_updated) || !player_records[0]) return go_on(30, {.held = pad_start});
    if (random() % 20 == 0) {
        play.player().health = 0;
        return go_on(9 * 30);
    }
    // One turn in five of those left goes to up to 19 shots. A is released for ten steps between
    // them, so that each is a new press.
    if (random() % 5 == 0) {
        for (u32 shots = random() % 20; shots > 0; --shots) {
            go_on(10, {.held = pad_r});
            go_on(2, {.held = pad_r | pad_a});
        }
        return;
    }
    // Draws until the zone has a script, an object or a door. The map must have at least one such
    // zone, or the loop wouldn't end.
    u32 goal;
    do goal = random() % u32(zone_count);
    while (!(stage_zones[goal].flags & (Zone::script | Zone::holds_object | Zone::door)));
    const Vector &low = *stage_zones[goal].box->low, &high = *stage_zones[goal].box->high;
    const float x = (low.x + high.x) / 2, z = (low.z + high.z) / 2;
    // Goes in a straight line and may be stopped by a wall. After five seconds A is pressed
    // wherever she is, which is as good for a random game.
    for (u32 i = 0; i < 5 * 30 && player_records[0] && !stands_at(x, z); ++i) go_on(1, push_toward(x, z));
    go_on(2, {.held = pad_a});
    go_on(4 * 30);
}

/// Whatever she does first, and however often she is beaten.
TEST(Stories, CanAlwaysBeFinished) {
    constexpr struct { u8 map, stage; } starts[]{{yard, 0}, {hall, 0}, {17, 1}, {52, 2}};
    const auto has_ended = [] {
        return game_mode_bits.has(screen_is_updated) && current_screen == MenuScreen::stage_results;
    };
    // The starts take turns, so 32 games give eight to each map. Game 6 begins on map 17, as 6 % 4
    // = 2.
    const u32 games = std::getenv("KESTRUN_LONG_TESTS") ? 1000 : 32;
    for (u32 number = 0; number < games; ++number) {
        SCOPED_TRACE(number);
        // The game's number is the seed, so one that fails can be played again by its number.
        std::mt19937 random(number);
        const auto& [map, stage] = starts[number % std::size(starts)];
        StoryPlay play;
        play.start(map);
        // Starting on a later map doesn't tell which stage it belongs to, so the number is set by
        // hand.
        stage_progress->stage = stage;
        for (u32 things = random() % 40; things > 0 && !has_ended(); --things) wander(play, random);
        // The robot knows the ways from checkpoints only, and may miss a door on them.
        constexpr u32 second = 30, minute = 60 * second;
        RobotPlayer robot(play, {});
        u8 checkpoint = event_progress->checkpoint;
        // next_defeat starts at 0, so she is beaten in the first step if she is alive, and the
        // robot sets out from a checkpoint. Ten minutes are 18,000 steps.
        for (u32 i = 0, next_defeat = 0; i < 10 * minute && !has_ended(); ++i) {
            if (event_progress->checkpoint != checkpoint) {
                checkpoint = event_progress->checkpoint;
                // A new checkpoint brings a defeat two seconds later, so that the return to it is
                // tried as well. Reached in step 500, it means defeat in step 560 and the next one
                // in step 2360.
                next_defeat = i + 2 * second;
            }
            if (player_records[0] && play.player().health > 0) {
                // Until the defeat is due nothing can beat her. Health is written only while she
                // is alive, so that a defeat can run its course.
                play.player().health = s8(i < next_defeat ? 100 : 0);
                if (i >= next_defeat) next_defeat = i + minute;
            }
            play.step(1, robot.next());
        }
        EXPECT_TRUE(has_ended()) << "on map " << current_map << ", checkpoint " << int(event_progress->checkpoint);
    }
}

TEST(Stories, NobodyHearsTheNewsAgainWhoComesBackToTheYard) {
    StoryPlay play;
    play.start(0);
    ASSERT_TRUE(play.ends_within(40 * 30));
    play.player().health = 0;
    // Six seconds cover both the defeat and the return to the yard.
    play.step(6 * 30);
    ASSERT_EQ(play.player().health, 100) << "the yard has begun anew";
    stage_progress->starts_at_checkpoint = false; // as a jump to a checkpoint leaves it
    play.step(30);
    EXPECT_FALSE(game_mode_bits.has(event_is_updated));
    EXPECT_TRUE(game_flag_test(99)) << "the ford is as it was";
}

TEST(Stories, VictoryLeadsToTheTitle) {
    // The end must lead to the title both ways, but the roll is shown only for a victory in the
    // story.
    for (const bool in_story : {true, false}) {
        StoryPlay play;
        play.start(62);
        play.beat_the_falconer(in_story);
        std::vector<MenuScreen> screens; // that somebody reads and leaves
        bool rolled = false;
        for (u32 second = 0; second < 60 && !game_mode_bits.has(mode_title); ++second) {
            play.step(30);
            rolled |= screen2d_state == EventScreen::all_roll;
            // A press during a fade might be lost or meant for another screen, so only a screen
            // that stands still is read and left.
            if (!game_mode_bits.has(screen_is_updated) || screen_fade_active()) continue;
            // The same screen seen in several seconds running counts once.
            if (screens.empty() || screens.back() != current_screen) screens.push_back(current_screen);
            play.step(2, {.held = pad_a});
        }
        EXPECT_TRUE(game_mode_bits.has(mode_title));
        EXPECT_EQ(rolled, in_story);
        EXPECT_EQ(screens, std::vector{MenuScreen::stage_results});
    }
}

// --- pages -----------------------------------------------------------------------------------------------------------

TEST(TextPages, FitTheirPlace) {
    const StoryPlay play;
    // Longer names than a single letter, so that pages which name buttons are measured with wide
    // words in them.
    hooks.name_of_button = [](char letter) { return std::string(letter == 'Z' ? "Space" : "RB"); };
    for (u8 entry = 0; entry < 44; ++entry) {
        // Each entry is read over the last one at the address where the game keeps its text. The
        // number is set along with it, so that the game's own functions agree on what is loaded.
        ASSERT_NE(rom_archive_read_entry(Ptr<u8>(text_entry.address), text_pages, entry), 0u);
        loaded_text_entry = entry;
        for (s32 page = 0; page < text_entry->page_count; ++page) {
            // The offsets of the pages start at the second 16-bit number of the entry, hence page
            // + 1. They count from the entry's start.
            const Ptr<u8> place(text_entry.address + Ptr<u16>(text_entry.address)[page + 1]);
            // The first byte of a page tells how it is shown, and the text begins after it. Values
            // between 0 and left_line are spoken lines.
            const bool is_spoken = *place > 0 && *place < left_line;
            text_expand_placeholders(expanded_text, (place + 1).as<char>());
            // Told is what the display leaves room for. A second line lies beside the weapon.
            const bool has_two = read_text(expanded_text).find('\n') != std::string::npos;
            const s32 room = *place == narration ? (has_two ? 174 : 216) : is_spoken ? 274 : 268;
            s32 lines = 1;
            for (Ptr<char> line = expanded_text; *line != 0; ++line) {
                // Measures only at the start of the text and after each line break, while every
                // break adds to the count of lines.
                if (line == expanded_text || *(line - 1) == '\n') {
                    EXPECT_LE(text_measure_width(line, 0), room) << int(entry) << ": " << read_text(line);
                }
                lines += *line == '\n';
            }
            EXPECT_LE(lines, is_spoken ? 2 : 12) << int(entry) << ", " << page;
        }
    }
    // A fresh Hooks holds the default, so later tests get the usual names again.
    hooks.name_of_button = Hooks().name_of_button;
}

TEST(TextPages, FillInNumbers) {
    const StoryPlay play;
    event_progress->counters[12] = 340;
    // Numbers come from counters, and 3 is still 0. An unknown sign after % stays as it is.
    // Letters become capitals, except in a character of two bytes: the second byte 0x61 is also
    // the code of 'a' and must be left alone.
    const struct {
        const char *text, *expanded;
    } cases[]{{"%N12 of 400", "340 OF 400"},
              {"100%x", "100%X"},
              {"%N3", "0"},
              {"\x82\x61z", "\x82\x61Z"},
              {"%BR aims", "RB AIMS"},
              {"%BA fires, %BB reloads, %BD follows", "BB FIRES, DB RELOADS, AB FOLLOWS"}};
    // Adds a b to the letter it is given, so the result shows which button was asked for. With the
    // fourth set, A gives "BB": the text asked for A and the hook was called with B.
    hooks.name_of_button = [](char letter) { return std::string{letter, 'b'}; };
    // The set lies in the top two bits, counted from 0, so 3 << 6 = 192 is the fourth. The
    // assignment has to be made again after this for it to take effect.
    options->control_options[0] = u8(3 << 6); // the fourth set of buttons
    player_button_assignment_set(0);
    for (const auto& [text, expanded] : cases) {
        text_expand_placeholders(expanded_text, StoryPlay::text(text));
        EXPECT_EQ(read_text(expanded_text), expanded);
    }
    hooks.name_of_button = Hooks().name_of_button;
    // Text that is too long must be cut with room left for its end, hence less than
    // expanded_text_room.
    text_expand_placeholders(expanded_text, StoryPlay::text(std::string(2000, 'a')));
    EXPECT_LT(read_text(expanded_text).size(), expanded_text_room);
}

TEST(TextPages, ThatAreNotThereHoldNoScript) {
    StoryPlay play;
    play.start(5);
    // A page beyond those of an entry, and an entry that doesn't exist.
    for (const auto& [entry, page] : {std::pair(0, 200), {200, 0}}) {
        // The wait begins before the page is asked for, as in a script. If the missing page didn't
        // release it, the script would wait for a text that never goes.
        begin_wait(EventWait::text_gone, 0);
        text_page_setup(u8(entry), page, 60);
        EXPECT_FALSE(script_is_held()) << entry << ' ' << page;
        EXPECT_FALSE(text_page_is_shown());
    }
}
