/// What a second of music costs: 24 voices that change with every tick, through a reverb. Most of it is the audio
/// microcode, which is measured against a plain one in the same run. A file name has the music written there as a WAV.
#include "tests/support/plain_microcode.hpp"
#include "tests/support/sound_studio.hpp"
#include "tests/support/wav_file.hpp"

#include <cmath>
#include <cstdio>
#include <ctime>
#include <numbers>
#include <random>

using namespace game;
using std::numbers::pi;

namespace {

constexpr s32 voice_count = 24, seconds = 20, frame = 2 * sub_frame_samples;

/// In nanoseconds, without what other threads took.
u64 processor_time() {
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return u64(time.tv_sec) * 1'000'000'000 + u64(time.tv_nsec);
}

/// A plucked string that goes on to sound.
Ptr<WaveTable> make_string(SoundStudio& studio) {
    constexpr s32 period = 100, length = 40 * period;
    std::vector<s16> samples;
    for (s32 i = 0; i < length; ++i) {
        double sample = 0;
        for (s32 partial = 1; partial <= 12; ++partial)
            sample += std::sin(2 * pi * partial * i / period) / partial * (1 + 3 * std::exp(-i * partial / 3000.0));
        samples.push_back(s16(6000 * sample));
    }
    return studio.wave(WaveKind::adpcm, samples, length - 8 * period, length);
}

/// Each voice begins a note every half second and lets it die away.
struct Player {
    static constexpr s32 note_ticks = 30;
    std::vector<Ptr<VirtualVoice>> voices;
    Ptr<WaveTable> string;
    std::mt19937 random{3};
    s32 tick = 0;

    void operator()() {
        for (s32 i = 0; i < voice_count; ++i) {
            const Ptr<VirtualVoice> voice = voices[u32(i)];
            const s32 age = (tick + i * note_ticks / voice_count) % note_ticks;
            if (age == 0 || tick == 0) {
                static constexpr s32 scale[]{0, 3, 5, 7, 10, 12, 15, 17, 19, 22};
                synth_stop_voice(voice);
                synth_start_voice(voice, string);
                synth_set_pitch(voice, float(std::exp2((scale[random() % std::size(scale)] - 12) / 12.0)));
                synth_set_pan(voice, u8(random() % 128));
                synth_set_fx_mix(voice, 40);
            }
            const double volume = age < note_ticks - 1 ? std::exp(-age / 12.0) : 0;
            synth_set_volume(voice, s16(0x2800 * volume), SoundStudio::tick);
        }
        ++tick;
    }
};

bool write(const char* name, const SoundStudio& studio) {
    std::vector<s16> samples;
    for (size_t i = 0; i < studio.left.size(); ++i)
        for (const float sample : {studio.left[i], studio.right[i]}) samples.push_back(s16(sample * 32768));
    return write_wav(name, samples, SoundStudio::rate);
}

} // namespace

int main(int argument_count, char** arguments) {
    SoundStudio studio(voice_count);
    Player player{.string = make_string(studio)};
    for (s32 i = 0; i < voice_count; ++i) player.voices.push_back(studio.voice());
    SoundStudio::player = std::ref(player);

    // The plain microcode gets a memory of its own, with all that the other one finds.
    std::vector<u8> copy(0x1000000);
    const u32 sound = audio::physical(sound_heap->base.value());
    PlainMicrocode plain(copy.data());

    u64 list_time = 0, microcode_time = 0, plain_time = 0;
    bool same = true;
    for (s32 i = 0; i < seconds * SoundStudio::rate / frame; ++i) {
        const u64 start = processor_time();
        const Ptr<AudioCommand> end = studio.write_list(frame);
        const u64 written = processor_time();
        std::memcpy(&copy[sound], memory + sound, u32(audio_heap_used()));

        const u64 copied = processor_time();
        studio.run_list(end);
        const u64 run = processor_time();
        for (Ptr<AudioCommand> place = studio.list; place < end; ++place) {
            const AudioCommand command = *place;
            plain.execute(command.w0, command.w1);
        }
        const u64 run_plainly = processor_time();

        const u32 output = audio::physical(studio.buffer);
        same = same && std::memcmp(memory + output, copy.data() + output, 4 * frame) == 0;
        studio.keep(frame);
        list_time += written - start;
        microcode_time += run - copied;
        plain_time += run_plainly - run;
    }

    const auto percent = [](u64 time) { return double(time) / seconds / 1e9 * 100; };
    std::printf("music of %d voices, in parts of a core:\n", voice_count);
    std::printf("  command lists:   %.2f %%\n", percent(list_time));
    std::printf("  microcode:       %.2f %%\n", percent(microcode_time));
    std::printf("  plain microcode: %.2f %%, %.1f times as much\n", percent(plain_time),
                double(plain_time) / double(microcode_time));
    std::printf("  together:        %.2f %%\n", percent(list_time + microcode_time));
    if (!same) std::printf("the two microcodes differ!\n");
    if (argument_count > 1 && !write(arguments[1], studio)) std::perror(arguments[1]);
    return same ? 0 : 1;
}
