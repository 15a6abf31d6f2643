/// Somebody presses buttons at random, from the title on, while his controller paks fail, fill up and come and go.
#include "game/menus/menu_screens.hpp"
#include "game/upward_calls.hpp"
#include "tests/support/fake_paks.hpp"
#include "tests/support/stage_play.hpp"

#include <random>

using namespace game;

TEST(Menus, RandomPressesLoseNoGame) {
    StagePlay play;
    const FakePaks paks;
    play.leave_out_stories();
    // Static, so that the lambdas below can use it without a capture. Seeding it anew gives the
    // same presses, failures and pak changes on each run.
    static std::mt19937 dice;
    dice.seed(1);
    const auto one_in = [](u32 n) { return dice() % n == 0; };
    FakePaks::before_access = [](FakePak&) -> s32 { return dice() % 8 == 0 ? trelix::pak_bad_data : trelix::pak_done; };
    game_mode_request = enter_title;
    front_end->state = FrontEndState::title_begins;

    // Counts the filled slots on all the paks. The count may stand still while writes fail or a
    // pak is missing, but it must not drop from one frame to the next.
    const auto games = [] {
        int count = 0;
        for (const FakePak& pak : FakePaks::paks)
            for (u32 slot = 0; slot < u32(save_slot_count); ++slot) count += !pak.game(slot).empty();
        return count;
    };
    int before = 0;
    // Repeated entries weight the draw: three in eight are A and two are down.
    constexpr u16 buttons[]{pad_a, pad_a, pad_a, pad_b, pad_up, pad_down, pad_down, pad_start};
    for (u32 frame = 0; frame < 40'000; ++frame) {
        if (one_in(300)) FakePaks::paks[dice() % 4].status = one_in(3) ? trelix::pak_missing : trelix::pak_done;
        StagePlay::pads[0] = {.held = one_in(9) ? buttons[dice() % std::size(buttons)] : u16(0)};
        const bool in_play = game_mode_bits == (mode_play | play_is_updated);
        // The mode bits have to be exactly those of updated play, and no other screen may be open,
        // before one is opened from here.
        if (in_play && screen_depth == 0 && one_in(400))
            open_menu_screen(one_in(2) ? MenuScreen::stage_results : MenuScreen::load);
        play.retrace();
        const int now = games();
        ASSERT_GE(now, before) << "frame " << frame;
        before = now;
    }
    EXPECT_GT(before, 0) << "some games were saved";
}
