/// The game's system threads with all of its sound: what they hand to the speakers is kept, 22050 pairs of samples a
/// second, as time passes by retraces.
#pragma once

#include "cartridge/image.hpp"
#include "game/hooks.hpp"
#include "game/sound/requests.hpp"
#include "game/system/cartridge_reads.hpp"
#include "rsp/audio.hpp"
#include "tests/game/game_threads.hpp"
#include "vesperin/callbacks.hpp"

#include <algorithm>
#include <atomic>
#include <thread>

class SoundingConsole : public GameThreads {
public:
    static constexpr int rate = 22050;

    explicit SoundingConsole(std::vector<u8> cartridge = sample_sounds()) {
        trelix::release_rom_image(std::move(cartridge));
        vesperin::set_rsp_microcode_chooser([](const vesperin::OSTask&) { return &rsp::aspMain; });
        vesperin::Callbacks callbacks;
        callbacks.audio.queue_samples = [](guest::Ptr<s16> samples, u32 count) {
            for (u32 i = 0; i < count; ++i) heard.push_back(samples[s32(i)]);
            last_buffer = s32(count / 2);
            waiting += last_buffer;
        };
        callbacks.audio.get_frames_remaining = [] { return u32(waiting.load()); };
        vesperin::set_callbacks(callbacks);
        game::hooks.get_audio_status = [] { return waiting >= 2 * last_buffer ? 0x80000000 : 0u; };
        guest::replace_routine(game::routines<game::osSpTaskStartGo_trelix>[0], [](u8*, trelix_context* c) {
            const vesperin::OSTask task = *guest::Ptr<vesperin::OSTask>(u32(c->r[4]));
            if (!vesperin::run_rsp_microcode(task)) throw std::runtime_error("the microcode gave up");
            vesperin::post_sp_event();
        });
        heard.clear();
        waiting = 0;
        last_buffer = 1;
    }

    /// Starts the game's threads and its sound, and then runs the code, as the game's main thread would.
    void play(const std::function<void()>& code) {
        run([&] {
            game::pi_setup();
            game::scheduler_create(game::ntsc_mode, 1);
            game::sound_init();
            listen(0.2); // until as much waits to be played as the game wants, and each second makes a second of sound
            heard.clear();
            code();
        });
    }

    /// Lets time pass.
    static void listen(double seconds) {
        for (s64 frames = s64(seconds * 60); frames > 0; --frames) {
            play_frame();
            retrace();
        }
    }

    /// As long as there is one, time passes by itself, four times as fast as usual.
    class Television {
        std::atomic<bool> on = true;
        std::thread thread{[this] {
            while (on) {
                play_frame();
                vesperin::update_vi(vi);
                vesperin::post_vi_message();
                std::this_thread::sleep_for(std::chrono::milliseconds(4));
            }
        }};

    public:
        ~Television() {
            on = false;
            thread.join();
        }
    };

    /// The sample cartridge as far as it sounds.
    static std::vector<u8> sample_sounds() {
        std::vector<u8> image;
        for (const cartridge::Asset& asset : cartridge::assets) {
            if (asset.offset < game::effect_bank_place) continue;
            const cartridge::Bytes bytes = asset.make();
            image.resize(std::max(image.size(), asset.offset.value + bytes.size()));
            std::ranges::copy(bytes, image.begin() + asset.offset.value);
        }
        return image;
    }

    static inline std::vector<s16> heard; // left and right in turn

private:
    static void play_frame() { waiting -= std::min<s32>(waiting, rate / 60); }

    // In pairs of samples: what is still to be played, and what came last.
    static inline std::atomic<s32> waiting = 0, last_buffer = 1;
};
