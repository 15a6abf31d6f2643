/// Walks through menus and screens by presses, and keeps pictures of them on one sheet.
#pragma once

#include "tests/support/fake_paks.hpp"
#include "tests/support/game_screen.hpp"
#include "tests/support/picture_sheet.hpp"
#include "tests/support/stage_play.hpp"

class MenuWalk : public testing::Test {
protected:
    StagePlay play;
    FakePaks paks;

    GameScreen screen;
    PictureSheet sheet{4};

    MenuWalk() { play.leave_out_stories(); }
    void SetUp() override { screen.start(); }

    const Picture& look() {
        game::whole_clears = 0; // nobody has seen the frames before
        wait(2);
        return sheet.add(screen.show(StagePlay::frame));
    }

    void wait(u32 retraces = 40) {
        for (u32 i = 0; i < retraces; ++i) play.retrace();
    }
    /// One after the other, each as long as a player needs.
    void press(std::initializer_list<u16> buttons, u32 pad = 0) {
        for (const u16 button : buttons) {
            StagePlay::pads[pad] = {.held = button};
            wait(4);
            StagePlay::pads[pad] = {};
            wait(60);
        }
    }
};
