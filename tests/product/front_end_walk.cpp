/// From power-on to the main menu, as a player gets there, in the game's own time.
#include "cartridge/image.hpp"
#include "game/boot/boot.hpp"
#include "game/front_end/front_end.hpp"
#include "game/graphics/frame.hpp"
#include "game/hooks.hpp"
#include "game/sound/music_tracks.hpp"
#include "libtrelix/cartridge.hpp"
#include "product/scripted_presses.hpp"
#include "tests/game/game_threads.hpp"
#include "tests/support/reference_pictures.hpp"
#include "vesperin/callbacks.hpp"

using namespace game;
using State = FrontEndState;

namespace {

constexpr double steps_per_second = 60;

struct Stop {
    const char* name;
    double seconds;
    State state;
    u8 track;
};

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
            if (on_step) on_step(double(steps) / steps_per_second);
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
        threads.start(10, [] { game_idle_thread(0); });
        for (u32 waited = 0; steps < u32(seconds * steps_per_second); ++waited) {
            ASSERT_LT(waited, 20000u) << "the game stands still";
            const u32 before = steps;
            vesperin::update_vi(GameThreads::vi);
            vesperin::post_vi_message();
            for (int i = 0; i < 100 && steps == before; ++i) std::this_thread::sleep_for(std::chrono::microseconds(50));
        }
    }

    /// The frame that was built last, as the renderer shows it.
    Picture last_frame() {
        const std::vector<vesperin::OSTask>& tasks = GameThreads::started;
        u32 image = 0;
        for (size_t i = tasks.size() - 2; i < tasks.size(); ++i) {
            const Ptr<DisplayCommand> list(tasks[i].data);
            for (u32 j = 0; j < tasks[i].data_size / sizeof(DisplayCommand); ++j)
                if (list[s32(j)]->w0 == gfx::colour_image(screen_width, 0).w0) image = list[s32(j)]->w1;
            screen.run(tasks[i].data);
        }
        return screen.show(image);
    }

    GameThreads threads;
    OffscreenScreen screen{guest::memory};

private:
    static inline std::vector<kestrun::ScriptedPress> presses;
    static inline std::atomic<u32> steps = 0;
    static inline std::function<void(double)> on_step;
};

TEST_F(FrontEndWalk, ShowsLogosTitleAndMenu) {
    screen.start();
    State last = State::power_on;
    play("start@7.5,down@8.5", 9, [&](double seconds) {
        if (front_end->state != last) {
            printf("%.2f state %d track %d fade %d\n", seconds, int(front_end->state.value()), current_track.value(), *Ptr<u8>(0x8010AF14));
            last = front_end->state;
        }
    });
}

} // namespace
