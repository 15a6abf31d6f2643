/// From power-on to the main menu, as a player gets there, in the game's own time.
#include "cartridge/image.hpp"
#include "cartridge/microcodes.hpp"
#include "game/boot/boot.hpp"
#include "game/front_end/front_end.hpp"
#include "game/graphics/frame.hpp"
#include "game/graphics/graphics_tasks.hpp"
#include "game/hooks.hpp"
#include "game/pending.hpp"
#include "game/sound/music_tracks.hpp"
#include "game/stage/stages.hpp"
#include "game/two_d/fade.hpp"
#include "libtrelix/cartridge.hpp"
#include "product/scripted_presses.hpp"
#include "tests/game/game_threads.hpp"
#include "tests/support/reference_pictures.hpp"
#include "vesperin/callbacks.hpp"

using namespace game;
using State = FrontEndState;

namespace {

constexpr double steps_per_second = 60;

class FrontEndWalk : public testing::Test {
protected:
    FrontEndWalk() {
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
        hooks.levels_on_mode_update = [](bool) {
            looking = true;
            if (on_step) on_step(double(steps) / steps_per_second);
            looking = false;
            ++steps;
        };
        trelix::release_rom_image(cartridge::build_image(cartridge::initialised_data, cartridge::assets));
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

    /// The numbers of the front end's states, and the maps of the stages in between.
    std::string states(const char* script, double seconds) {
        std::string all, last;
        play(script, seconds, [&](double) {
            const std::string now = game_mode_bits.has(mode_play) ? "map" + std::to_string(current_map)
                                                                  : std::to_string(int(front_end->state.value()));
            if (now != last) all += (all.empty() ? "" : " ") + now;
            last = now;
        });
        return all;
    }

    void start_screen() {
        screen.start();
        const auto bytes = [](u32 place) { return std::span(host(place), cartridge::microcode_size); };
        for (const auto& [microcode, family] : {std::pair(triangle_microcode, Ulvo::GBIFamily::F3DEX2),
                                                std::pair(line_microcode, Ulvo::GBIFamily::L3DEX2)}) {
            const Microcode& place = graphics_microcodes[u32(microcode)];
            screen.application.addMicrocode({"Sample", family, {}}, bytes(place.code), bytes(place.data));
        }
    }

    /// The frame that was built last, as the renderer shows it.
    Picture last_frame() {
        constexpr u32 console_addresses = 0x03FFFFFF;
        std::vector<vesperin::OSTask> tasks = GameThreads::started;
        std::erase_if(tasks, [](const vesperin::OSTask& task) { return task.type != vesperin::OSTask::graphics; });
        u32 image = 0;
        for (const vesperin::OSTask& task : std::span(tasks).last(2)) {
            const Ptr<DisplayCommand> list(task.data);
            for (u32 i = 0; i < task.data_size / sizeof(DisplayCommand); ++i)
                if (const DisplayCommand command = list[s32(i)]; command.w0 == gfx::colour_image(screen_width, 0).w0)
                    image = command.w1;
            screen.application.loadMicrocode(task.microcode & console_addresses,
                                             task.microcode_data & console_addresses);
            screen.application.processDisplayLists(guest::memory, task.data & console_addresses, 0, true);
        }
        return screen.show(image);
    }

    GameThreads threads;
    OffscreenScreen screen{guest::memory};

private:
    static inline std::vector<kestrun::ScriptedPress> presses;
    static inline std::atomic<u32> steps = 0;
    static inline std::atomic<bool> looking = false;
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
        {"title", 7.3, title_track, at_once},
        {"main_menu", 8, no_track, at_once},
        {"menu_turning", 8.5, no_track, [] { return carousel_scroll == 6; }},
        {"next_entry", 8.9, no_track, at_once},
        {"two_entries_back", 10, no_track, at_once},
    };
    start_screen();
    const auto* stop = stops;
    play("start@7.5,dd@8.5,du@9,du@9.5", 10.1, [&](double seconds) {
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
    const guest::Restore<bool> as_it_is(stages_exist, true);
    EXPECT_EQ(states("", 41), "6 4 5 7 map63 10 6 map2 10 6 map8 10 6 8 map80 10 6 map2 10 6 map8 10 6 4");
}

TEST_F(FrontEndWalk, ComesBackFromEachEntryOfTheMenu) {
    const char* const script = "start@1,start@2,a@3,start@4,start@5.2," // a new game
                               "dd@5.5,a@5.8,a@6.1,b@8,"                // players against each other
                               "dd@8.3,a@8.6,"                          // the options
                               "dd@10.4,a@10.7,start@11.8";             // training
    EXPECT_EQ(states(script, 12.8), "6 4 9 10 11 12 13 map0 10 11 12 22 16 30 22 12 15 12 17 map81 10");
}

} // namespace
