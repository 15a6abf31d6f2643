/*
 * Checks small calculations on the game's world data: footprints of turned bodies, the areas that
 * are viewed or in play, light commands, timed turns and the wrapping of angles. Each test that
 * touches guest memory makes a machine first, then fills in records or globals, runs the routine
 * and reads the result back. The expected numbers follow from the inputs by hand, so a changed
 * rule shows up as a changed row.
 */
#include "game/game_state.hpp"
#include "game/graphics/lights.hpp"
#include "game/math/angles.hpp"
#include "game/world/areas.hpp"
#include "game/world/character.hpp"
#include "tests/support/game_machine.hpp"

#include <gtest/gtest.h>

#include <limits>
#include <numbers>

using namespace game;

constexpr float quarter = float(std::numbers::pi / 2);

TEST(WorldRecords, AFootprintFollowsItsBody) {
    GameMachine machine;
    const Ptr<Character> character = GameMachine::scratch<Character>();
    *character->position = Point{1000, 50, 2000};
    *character->centre = Point{-5, 0, 55}; // as a door's leaf hangs
    *character->size = Point{10, 220, 60};
    // The size counts from the middle to the side: at heading 0, x is 1000 - 5 ± 10 and z is 2000
    // + 55 ± 60. Turning goes about the position, not the footprint's middle. After a quarter
    // turn, the corner at offset (-15, -5) lies at (-5, 15), which is (995, 2015).
    const struct {
        float heading;
        std::array<std::array<float, 2>, 4> corners;
    } cases[]{
        {0, {{{985, 1995}, {1005, 1995}, {1005, 2115}, {985, 2115}}}},
        {quarter, {{{995, 2015}, {995, 1995}, {1115, 1995}, {1115, 2015}}}}, // +z has become +x
        {2 * quarter, {{{1015, 2005}, {995, 2005}, {995, 1885}, {1015, 1885}}}},
    };
    for (const auto& c : cases) {
        matrix_start();
        matrix_move(*character->position);
        matrix_rotate_y(c.heading);
        footprint_shape(*character->body);
        footprint_place(*character->body);
        for (s32 i = 0; i < 4; ++i) {
            const Point corner = character->body->corners[i];
            EXPECT_NEAR(corner.x, c.corners[size_t(i)][0], 0.01) << c.heading << ' ' << i;
            EXPECT_NEAR(corner.z, c.corners[size_t(i)][1], 0.01) << c.heading << ' ' << i;
            EXPECT_EQ(corner.y, 50);
        }
    }
    // The farthest side counts, 55 + 60 = 115 along z. The distance to a corner would be nearly
    // 116.
    EXPECT_EQ(body_reach(*character->body), 115);
}

TEST(WorldRecords, TheAreasThatCount) {
    GuestMachine machine;
    // `current` holds the first and second area of one player, then those of the other. For the
    // view, a missing first area (-1) becomes 0 and a missing second one repeats the first, so {3,
    // -1} is seen as {3, 3}. In play are both areas of a single player, or the first area of each
    // of two, and there -1 stays. View 3 uses the second pair, just as view 1 does.
    const struct {
        PlayerMode mode;
        u8 view;
        std::array<s16, 4> current;
        std::array<s16, 2> viewed, in_play;
    } cases[]{
        {one_player, 0, {3, 5, 7, 8}, {3, 5}, {3, 5}},     {one_player, 0, {3, -1, 7, 8}, {3, 3}, {3, -1}},
        {one_player, 0, {-1, -1, 7, 8}, {0, 0}, {-1, -1}}, {two_players, 0, {3, 5, 7, 8}, {3, 5}, {3, 7}},
        {two_players, 1, {3, 5, 7, -1}, {7, 7}, {3, 7}},   {two_players, 3, {3, 5, -1, 8}, {0, 8}, {3, -1}},
    };
    for (const auto& c : cases) {
        player_mode_bits = c.mode;
        view_index = c.view;
        for (u32 i = 0; i < 2; ++i) {
            current_areas[i].first = c.current[2 * i];
            current_areas[i].second = c.current[2 * i + 1];
        }
        const AreaPair viewed = viewed_areas(), in_play = areas_in_play();
        // The cases have no names, so a failure shows the row, counted from 0.
        const size_t row = size_t(&c - cases);
        EXPECT_EQ((std::array{viewed.first, viewed.second}), c.viewed) << row;
        EXPECT_EQ((std::array{in_play.first, in_play.second}), c.in_play) << row;
    }
}

TEST(WorldRecords, LightsGoIntoTheList) {
    GuestMachine machine;
    const Ptr<Area> area = stage_areas + 2;
    const u32 first = area.address + 0x38, second = area.address + 0x48, ambient = area.address + 0x30;
    const Ptr<u32> list(0x80700000);
    main_gfx_pointer = list.as<DisplayCommand>();
    lights_append(*area->lights, 1);
    lights_append(*area->lights);
    // The first call asks for one light, the second takes the default of two. The number in the
    // opening command is 24 for each light, and the ambient light comes behind the others, so its
    // slot moves from 09 to 0C when a second light is added.
    const u32 expected[]{0xDB020000, 24,         0xDC08060A, first,      0xDC08090A, ambient,    0xDB020000,
                         48,         0xDC08060A, first,      0xDC08090A, second,     0xDC080C0A, ambient};
    for (s32 i = 0; i < s32(std::size(expected)); ++i) EXPECT_EQ(list[i], expected[i]) << i;
    // The next command must go right behind these: 14 words, or 56 bytes, further on.
    EXPECT_EQ(main_gfx_pointer.value().address, list.address + sizeof expected);
}

TEST(WorldRecords, TurnsAndAimsComeToTheirEnd) {
    GuestMachine machine;
    const Ptr<Character> character(0x80700000);
    timed_turn_start(*character, -quarter, 6);
    float turned = 0;
    while (character->turn_frames--) turned += character->turn_step;
    EXPECT_NEAR(turned, -quarter, 1e-6);
    timed_turn_start(*character, 1, 0);
    // Zero frames must not lead to a division. The step left by the turn before isn't 0, so this
    // also shows that it is overwritten.
    EXPECT_EQ(character->turn_step, 0);

    character->aim_pitch = 0.5f;
    character->aim_yaw = -0.25f;
    aim_return_start(*character, 5);
    // The return is a step per frame with the opposite sign: five steps of -0.1 bring 0.5 back to
    // 0.
    EXPECT_NEAR(character->aim_pitch + 5 * character->aim_pitch_return, 0, 1e-6);
    EXPECT_NEAR(character->aim_yaw + 5 * character->aim_yaw_return, 0, 1e-6);
}

TEST(WorldRecords, AnglesWrapWithinHalfATurn) {
    const float half = 2 * quarter, infinite = std::numeric_limits<float>::infinity();
    // Whole turns are taken off until the angle lies within half a turn to either side; for 100
    // that is 16 turns, or 32 halves. What has no such remainder, infinity and NaN, gives 0.
    const std::array<float, 2> cases[]{{0, 0},
                                       {3, 3},
                                       {-3, -3},
                                       {4, 4 - 2 * half},
                                       {-4, 2 * half - 4},
                                       {100, 100 - 32 * half},
                                       {infinite, 0},
                                       {std::numeric_limits<float>::quiet_NaN(), 0}};
    for (const auto& [angle, wrapped] : cases) EXPECT_NEAR(wrapped_angle(angle), wrapped, 1e-5) << angle;
}
