/*
 * Drives the event screens through their global state and checks them in two ways: by rendered
 * pixels and by the state, counter and sprites after an exact number of updates. The picture tests
 * advance a story with play.step and hand its frame to the screen, while the timing test calls
 * screen2d_update directly and draws nothing. Because the screen state is global, each event
 * starts from what the one before it left, so the order of the calls is part of what is tested.
 */
#include "game/events/event_screens.hpp"

#include "game/two_d/fade.hpp"
#include "tests/support/game_screen.hpp"
#include "tests/support/story_play.hpp"

#include <gtest/gtest.h>

using namespace game;

namespace {

// Copies row by row because a sheet row is wider than a picture row. The cell offset comes from
// the picture's own size, so all pictures must be equally large and the sheet's pixels already
// allocated. Column 1, row 2 starts 2 * height rows down and one picture width in.
void put_at(Picture& sheet, const Picture& picture, u32 column, u32 row) {
    for (u32 y = 0; y < picture.height; ++y)
        std::copy_n(&picture.pixels[y * picture.width * 4], picture.width * 4,
                    &sheet.pixels[((row * picture.height + y) * sheet.width + column * picture.width) * 4]);
}

} // namespace

TEST(EventScreens, ContactSheet) {
    StoryPlay play;
    GameScreen screen;
    screen.start();
    play.start(5);
    for (u32 frame = 0; frame < 4; ++frame) { // the first ones clear the border
        play.step();
        screen.show(play.frame);
    }
    play.tell("");
    game_mode_bits = mode_event | event_is_updated;
    // Nine cells: eight for the table below and the last for the speech, where i is 8, giving
    // column 2, row 2.
    constexpr u32 columns = 3, rows = 3;
    Picture sheet{columns * screen_width, rows * screen_height, {}};
    sheet.pixels.resize(size_t(sheet.width) * sheet.height * 4);

    const struct {
        std::vector<std::pair<s32, u32>> events; // and for how many steps each stays
    } pictures[]{
        {{{EventScreen::card_with_first_answer, 80}}},
        {{{EventScreen::card_with_second_answer, 40}}},
        {{{EventScreen::veiled_picture, 10}}},
        {{{EventScreen::picture, 20}}},
        {{{EventScreen::ground, 30}}},
        {{{EventScreen::roll_begins, 1}, {EventScreen::first_rolls, 100}}},
        {{{EventScreen::all_roll, 90}}},
        {{{EventScreen::ends, 5}}}, // black bars stay
    };
    u32 i = 0;
    for (const auto& picture : pictures) {
        for (const auto& [event, steps] : picture.events) {
            screen2d_run(event);
            play.step(steps);
        }
        put_at(sheet, screen.show(play.frame), i % columns, i / columns);
        ++i;
    }
    // Somebody speaks.
    play.tell("page hello odo\n  The kestrel hasn't come home.\nscript s\n when minutes 0\n say 5s hello\n wait 5s\n");
    play.step(30);
    put_at(sheet, screen.show(play.frame), i % columns, i / columns);
    // Alpha is the fourth byte of each pixel, hence the start at 3 and the stride of 4.
    for (size_t i = 3; i < sheet.pixels.size(); i += 4) sheet.pixels[i] = 255; // the console's own alpha
    expect_reference_picture(sheet, "event_screens.png");
}

TEST(EventScreens, GoTheirWay) {
    const StoryPlay play;
    const auto steps = [](u32 count) {
        for (; count > 0; --count) screen2d_update(null);
    };
    screen2d_run(EventScreen::picture);
    steps(30);
    EXPECT_EQ(screen2d_state, EventScreen::picture);
    // The boundary is exact: 30 updates keep the picture, the 31st lets it go.
    steps(1);
    EXPECT_EQ(screen2d_state, EventScreen::picture_goes);
    steps(5);
    // Interrupts the departure after five updates, so the counter has to settle at 0 from a
    // half-finished state.
    screen2d_run(EventScreen::veiled_picture);
    steps(5);
    EXPECT_EQ(screen2d_counter, 0) << "it stays half dark behind it, whatever was shown before";

    screen2d_run(EventScreen::card_with_second_answer);
    steps(30);
    EXPECT_EQ(card_subtitle->alpha, 0);
    EXPECT_FALSE(card_subtitle->flags.has(Sprite2D::fading_in));
    steps(1);
    EXPECT_TRUE(card_subtitle->flags.has(Sprite2D::fading_in));
    EXPECT_EQ(second_answer->x, 58);

    screen2d_run(EventScreen::turns_white);
    EXPECT_EQ(screen2d_state, EventScreen::card_with_second_answer) << "it only fades";
    EXPECT_EQ(fade_sprite->red, 255);
    screen2d_run(EventScreen::ends);
    EXPECT_EQ(screen2d_state, EventScreen::none);
}

/// Nobody clears it in play, and white would stay there. Nor what lies beside four views on a wide screen.
TEST(EventScreens, LeaveTheBorderOfThePictureBlack) {
    StoryPlay play;
    GameScreen screen(1, true);
    screen.start();
    for (const u32 players : {1u, 2u, 4u}) {
        SCOPED_TRACE(players);
        play.start(64, players);
        Picture picture;
        const auto show = [&](u32 steps) {
            for (; steps > 0; --steps) {
                play.step();
                picture = screen.show(play.frame);
            }
        };
        // Reads only the first channel, from the last picture shown, so show must have run with at
        // least one step.
        const auto light_at = [&](u32 x, u32 y) { return picture.pixels[(y * picture.width + x) * 4]; };
        // The sample has to fall outside the views, and with four players that is tested further
        // in, at x = 60.
        const u32 beside = players == 4 ? 60 : 10;
        show(4);
        screen2d_run(EventScreen::turns_white);
        show(20);
        for (const u32 x : {100u, picture.width / 2, picture.width - 100})
            for (const u32 y : {20u, picture.height / 2, picture.height - 20}) EXPECT_EQ(light_at(x, y), 255);
        EXPECT_EQ(light_at(beside, 120), 0);
        screen2d_run(EventScreen::uncovers);
        show(20);
        EXPECT_EQ(light_at(beside, 120), 0);
    }
}
