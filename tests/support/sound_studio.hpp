/// The game's synthesizer on a machine of its own, without threads: whoever has a studio plays voices and gets back
/// what would be heard.
#pragma once

#include "cartridge/sound/adpcm.hpp"
#include "game/sound/audio_manager.hpp"
#include "game/sound/synthesizer/effect_unit.hpp"
#include "game/sound/synthesizer/frame.hpp"
#include "game/sound/synthesizer/physical_voice.hpp"
#include "rsp/audio.hpp"
#include "tests/support/game_machine.hpp"

#include <functional>

namespace game {

// Builds a synthesizer with one client, whose call is passed on to `player`, and drives it a frame
// at a time. Sounds and voices are taken from the sound heap that the constructor sets up. For
// each frame, `write_list` turns the synthesizer's state into commands in `list`, `run_list` has
// the microcode work through them, and `keep` copies the result out of `buffer`. Both are used
// again by the next frame, so these three steps must follow each other in this order, as they do
// in `play`.
struct SoundStudio : GameMachine {
    static constexpr s32 rate = 22050, tick = 16666; // microseconds
    static constexpr u32 client_address = 0x80030500; // of what calls the player

    static inline std::function<void()> player; // called every tick
    std::vector<float> left, right;             // all that was heard, the loudest sample being 1
    s32 most_commands = 0;                      // in a frame

    explicit SoundStudio(s32 voice_count = 32, s32 event_count = 256, s32 list_capacity = 2048) {
        // The lambda captures nothing and reaches `player` only because that is static. Register 2
        // carries a MIPS function's result: here the microseconds until the next call, whether
        // there is a player or not.
        trelix::add_function_to_map(client_address, [](u8*, trelix_context* registers) {
            if (player) player();
            registers->r[2] = tick;
        });
        // Being static, it outlives a studio: an earlier one's function, with whatever it
        // captured, would be called here too.
        player = {};
        vesperin::set_is_game_thread(true);
        sound_flags = samples_in_memory;
        audio_heap_setup(scratch<u8>(0x1000), heap_size);

        const Local<SynthConfig> config;
        config->voice_count = voice_count;
        config->event_count = event_count;
        config->set_up_fetch = dma_cache_new(8, 1024);
        config->heap = sound_heap;
        config->output_rate = rate;
        synth_init(scratch<Synthesizer>(), config);
        // Must be the count that `list` is allocated with on the next line.
        synthesizer->list_capacity = list_capacity;
        list = game::allocate<AudioCommand>(sound_heap, list_capacity);
        buffer = game::allocate<s16>(sound_heap, 2 * longest_frame);

        const auto client = game::allocate<SynthClient>(sound_heap);
        client->serve = Callback<s32(Ptr<SynthClient>)>(client_address);
        synth_add_client(client);
    }

    Ptr<VirtualVoice> voice(s16 priority = 0) {
        const Local<VoiceConfig> config;
        config->priority = priority;
        const auto voice = game::allocate<VirtualVoice>(sound_heap);
        synth_alloc_voice(voice, config);
        return voice;
    }

    /// A sound in memory; it loops if it has a loop.
    Ptr<WaveTable> wave(WaveKind kind, std::span<const s16> samples, s32 loop_start = 0, s32 loop_end = 0) {
        const auto wave = game::allocate<WaveTable>(sound_heap);
        wave->kind = kind;
        // For the loop's state below. ADPCM loses something, so there these become the decoded
        // samples, not those passed in.
        std::vector<s16> heard(samples.begin(), samples.end());
        if (kind == WaveKind::raw) {
            const auto data = game::allocate<s16>(sound_heap, s32(samples.size()));
            for (s32 i = 0; i < s32(samples.size()); ++i) data[i] = samples[u32(i)];
            wave->data = data.address;
            // In bytes, two for each sample.
            wave->length = 2 * s32(samples.size());
        } else {
            const cartridge::Adpcm encoded = cartridge::encode(samples);
            heard = encoded.decoded;
            const auto data = game::allocate<u8>(sound_heap, s32(encoded.frames.size()));
            write_bytes(data.address, encoded.frames);
            wave->data = data.address;
            wave->length = s32(encoded.frames.size());
            wave->book = game::allocate<AdpcmBook>(sound_heap);
            wave->book->order = 2;
            wave->book->predictors = s32(encoded.predictors.size());
            s32 place = 0;
            for (const auto& predictor : encoded.book())
                for (const s16 coefficient : predictor) wave->book->coefficients[place++] = coefficient;
        }
        if (loop_end > 0) {
            wave->loop = game::allocate<WaveLoop>(sound_heap);
            wave->loop->start = loop_start;
            wave->loop->end = loop_end;
            wave->loop->count = -1;
            const Ptr<s16> state = Ptr<u8>(wave->loop->state).as<s16>();
            // Sixteen samples from the start of the block that the loop begins in: for a start of
            // 100, those from 96 to 111. The sound must reach that far.
            for (s32 i = 0; i < 16; ++i) state[i] = heard[u32(loop_start / 16 * 16 + i)];
        }
        return wave;
    }

    /// What the audio manager does for each frame: has the list written, and then run.
    Ptr<AudioCommand> write_list(s32 samples) {
        dma_cache_age();
        const Local<s32> count;
        const Ptr<AudioCommand> end = audio_frame(list, count, audio::physical(buffer), samples);
        // The highest count of any frame so far, not the last one's.
        most_commands = std::max<s32>(most_commands, *count);
        return end;
    }
    void run_list(Ptr<AudioCommand> end) const {
        vesperin::OSTask task;
        task.data = list.address;
        task.data_size = end.address - list.address;
        // The task header fills the last 64 bytes of the 4 KB data memory, from 0xFC0 to 0xFFF.
        std::memcpy(&vesperin::rsp_data_memory[0xFC0], task.words.data(), sizeof task);
        rsp::aspMain(memory, 0);
    }

    /// Plays on for as many seconds and keeps what is heard.
    void play(double seconds) {
        constexpr s32 frame = 2 * sub_frame_samples;
        // Plays whole frames only, so the last may run past the time asked for, and `left` and
        // `right` get slightly more samples.
        for (s32 left_to_play = s32(seconds * rate); left_to_play > 0; left_to_play -= frame) {
            run_list(write_list(frame));
            keep(frame);
        }
    }

    void keep(s32 samples) {
        for (s32 i = 0; i < samples; ++i) {
            left.push_back(float(buffer[2 * i]) / 32768);
            right.push_back(float(buffer[2 * i + 1]) / 32768);
        }
    }

    Ptr<AudioCommand> list;
    Ptr<s16> buffer;

private:
    // `buffer` has room for this many pairs, so `write_list` must not be asked for more.
    static constexpr s32 heap_size = 0x70000, longest_frame = 4 * sub_frame_samples;
};

} // namespace game
