/// From power-on to the main menu, as a player gets there, in the game's own time.
#include "game/boot/boot.hpp"
#include "game/front_end/front_end.hpp"
#include "game/graphics/frame.hpp"
#include "game/graphics/graphics_tasks.hpp"
#include "game/hooks.hpp"
#include "game/sound/music_tracks.hpp"
#include "game/stage/stages.hpp"
#include "game/two_d/fade.hpp"
#include "libtrelix/cartridge.hpp"
#include "product/scripted_presses.hpp"
#include "tests/game/game_threads.hpp"
#include "tests/support/game_screen.hpp"
#include "tests/support/sample_cartridge.hpp"
#include "vesperin/callbacks.hpp"

using namespace game;
using State = FrontEndState;

namespace {

constexpr double steps_per_second = 60;

class FrontEndWalk : public testing::Test {
protected:
    FrontEndWalk() {
        steps = 0;
        GameThreads::tasks_end_at_once = true;
        vesperin::Callbacks callbacks;
        callbacks.input.get_connected_device_info = [](u32 pad) {
            return vesperin::ConnectedDevice{pad == 0 ? vesperin::Device::controller : vesperin::Device::none};
        };
        callbacks.input.get_input = [](u32 pad, u16& buttons, float& x, float& y) {
            kestrun::PadState state;
            kestrun::play_scripted_presses(presses, double(steps) / steps_per_second, state);
            buttons = state.buttons, x = state.stick_x, y = state.stick_y;
            return pad == 0;
        };
        vesperin::set_callbacks(callbacks);
        hooks.levels_on_mode_update = [](bool gameplay) {
            looking = true;
            in_stage = gameplay;
            if (on_step) on_step(double(steps) / steps_per_second);
            looking = false;
            ++steps;
        };
        trelix::release_rom_image(sample_cartridge());
    }
    ~FrontEndWalk() override {
        on_step = nullptr;
        hooks = {};
    }

    /// Calls with the time before each of the game's steps; what the last one drew lies in memory then.
    void play(const char* script, double seconds, std::function<void(double)> look) {
        presses = kestrun::parse_scripted_presses(script);
        on_step = std::move(look);
        threads.start(10, game_boot_entry);
        for (u32 waited = 0; steps < u32(seconds * steps_per_second); ++waited) {
            ASSERT_LT(waited, 20000u) << "the game stands still";
            const u32 before = steps;
            vesperin::update_vi(GameThreads::vi);
            vesperin::post_vi_message();
            // No step follows while the game changes between title and stages.
            for (int i = 0; steps == before && (looking || i < 1000); ++i)
                std::this_thread::sleep_for(std::chrono::microseconds(50));
        }
    }

    static std::string state() {
        return in_stage ? "map" + std::to_string(current_map) : std::to_string(int(front_end->state.value()));
    }
    /// The numbers of the front end's states, and the maps of the stages in between.
    std::string states(const char* script, double seconds) {
        std::string all, last;
        play(script, seconds, [&](double) {
            const std::string now = state();
            if (now != last) all += (all.empty() ? "" : " ") + now;
            last = now;
        });
        return all;
    }

    /// The frame that was built last, as the renderer shows it.
    Picture last_frame() {
        std::vector<vesperin::OSTask> tasks = GameThreads::started;
        std::erase_if(tasks, [](const vesperin::OSTask& task) { return task.type != vesperin::OSTask::graphics; });
        return screen.show(std::span(tasks).last(2));
    }

    GameThreads threads;
    GameScreen screen;

private:
    static inline std::vector<kestrun::ScriptedPress> presses;
    static inline std::atomic<u32> steps = 0;
    static inline std::atomic<bool> looking = false, in_stage = false; // paused stages are stages too
    static inline std::function<void(double)> on_step;
};

TEST_F(FrontEndWalk, ShowsLogosTitleAndMenu) {
    const auto at_once = [] { return true; };
    const struct {
        const char* picture;
        double seconds;
        u8 track;
        bool (*ready)(); // when things move, a certain frame is waited for
    } stops[]{
        {"first_logo", 1.5, no_track, at_once},
        {"between_logos", 3, no_track, [] { return screen_fade->direction == 0 && screen_fade->level < 150; }},
        {"second_logo", 4.5, no_track, at_once},
        {"title", 8.6, title_track, at_once},
        {"main_menu", 10.8, no_track, at_once},
        {"menu_turning", 11.3, no_track, [] { return carousel_scroll == 6; }},
        {"next_entry", 11.7, no_track, at_once},
        {"two_entries_back", 12.8, no_track, at_once},
    };
    screen.start();
    const auto* stop = stops;
    play("start@7.5,start@9,dd@11.3,du@11.8,du@12.3", 12.9, [&](double seconds) {
        if (seconds > 0 && seconds < 0.1) last_frame(); // these clear the border too, and nobody does so again
        if (stop == std::end(stops) || seconds < stop->seconds || !stop->ready()) return;
        SCOPED_TRACE(stop->picture);
        EXPECT_EQ(current_track, stop->track);
        expect_reference_picture(last_frame(), std::string(stop->picture) + ".png", "product");
        ++stop;
    });
    EXPECT_EQ(stop, std::end(stops));
}

// Logos, then the title with its first scene and two demonstrations, then with its second scene, and so on.
TEST_F(FrontEndWalk, GoesRoundWhileNobodyPlays) {
    constexpr double demonstration = 27;
    std::string round, last;
    double since = 0;
    play("", 220, [&](double seconds) {
        const std::string now = state();
        if (now == last || round.ends_with(" 6 4 ")) return;
        if (last == "map16" || last == "map52") {
            EXPECT_NEAR(seconds - since, demonstration, 1) << last;
        }
        round += now + ' ';
        last = now;
        since = seconds;
    });
    EXPECT_EQ(round, "6 4 5 7 map63 10 6 map16 10 6 map52 10 6 8 map80 10 6 map16 10 6 map52 10 6 4 ");
}

/// Pauses a stage, and chooses "system", "quit" and "yes".
std::string quits(double seconds) {
    constexpr std::pair<const char*, double> presses[]{{"start", 0}, {"dd", 1.1}, {"dd", 1.4}, {"dd", 1.7},
                                                       {"dd", 2},    {"a", 2.3},  {"dd", 3.4}, {"dd", 3.7},
                                                       {"a", 4},     {"du", 4.3}, {"a", 4.6}};
    std::string list;
    for (const auto& [button, after] : presses) list += button + ('@' + std::to_string(seconds + after)) + ',';
    return list;
}

TEST_F(FrontEndWalk, ComesBackFromEachEntryOfTheMenu) {
    const std::string script = "start@1,start@2,a@3.8,start@5," + quits(7.4) + // a new game, without its first scene
                               "start@13,dd@13.3,a@13.6,a@13.9,b@15.8,"        // players against each other
                               "dd@16.1,a@16.4,b@17.4,"                        // the options
                               "dd@18.9,a@19.2," +                             // training
                               quits(21.5);
    EXPECT_EQ(states(script.c_str(), 27), "6 4 9 10 11 36 12 13 map0 10 12 22 16 30 22 12 15 12 17 map81 10");
}

} // namespace
