/*
 * Plays computed waves through the synthesizer and measures the samples that come out. A test gets
 * a voice and a wave from the studio, start() sets the voice going, and studio.play() renders some
 * seconds into studio.left and studio.right. Tests clear these before the stretch they judge, so
 * that left() and right() count their seconds from there. find_tone() then gives level and noise,
 * loudness() finds silence, and highest_step() finds clicks. The later tests put the synthesizer
 * under strain: stolen voices, no free events, full command lists and senseless wave records.
 */
#include "game/sound/unused_library/plain_synthesizer.hpp"
#include "tests/support/sound_studio.hpp"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <random>

using namespace game;
using std::numbers::pi;

namespace {

// The period is in samples and the level a part of full scale: at 0.5 the peaks are 16384. The
// wave starts at zero, so its start is no jump in itself.
std::vector<s16> sine(double period, s32 length, double level = 0.5) {
    std::vector<s16> samples;
    for (s32 i = 0; i < length; ++i) samples.push_back(s16(std::lround(32767 * level * std::sin(2 * pi * i / period))));
    return samples;
}

struct Tone {
    double level, noise; // the noise as a part of the tone
};

/// How much of a stretch is the sine of that period, and how much anything else.
Tone find_tone(std::span<const float> heard, double period) {
    double in_phase = 0, out_of_phase = 0, power = 0;
    // Only whole periods are summed, as a part of one would leak into both sums and pass for
    // noise: of 1030 samples with a period of 40, the first 1000 count.
    const size_t length = size_t(period * std::floor(double(heard.size()) / period));
    for (size_t i = 0; i < length; ++i) {
        in_phase += heard[i] * std::sin(2 * pi * double(i) / period);
        out_of_phase += heard[i] * std::cos(2 * pi * double(i) / period);
        power += heard[i] * heard[i];
    }
    // Sine and cosine together find the tone whatever its phase. A tone of level 0.5 adds up to a
    // quarter of the length, and twice that over the length is 0.5 again.
    const double level = 2 * std::hypot(in_phase, out_of_phase) / double(length);
    // A sine has a mean power of half its squared level; what is left over is noise. Rounding may
    // take the rest just below zero, hence the maximum before the root. The result is divided by
    // the level, so the tone has to be there at all.
    const double rest = power / double(length) - level * level / 2;
    return {level, std::sqrt(std::max(0.0, rest)) / (level / std::sqrt(2))};
}

// Root mean square; a sine of level 0.5 gives 0.354. An empty stretch gives NaN, on which the
// comparisons fail, so a test that recorded nothing doesn't pass.
double loudness(std::span<const float> heard) {
    double power = 0;
    for (const float sample : heard) power += sample * sample;
    return std::sqrt(power / double(heard.size()));
}
// A click is a jump between neighbouring samples. A sine of level 0.5 and period 100 rises by at
// most 0.5 * 2 * pi / 100 = 0.031 a sample, so the limit of 0.04 used below leaves little room
// above the tone itself.
float highest_step(std::span<const float> heard) {
    float highest = 0;
    for (size_t i = 1; i < heard.size(); ++i) highest = std::max(highest, std::abs(heard[i] - heard[i - 1]));
    return highest;
}

struct SynthesizerVoices : testing::Test {
    static constexpr s32 rate = SoundStudio::rate;

    SoundStudio studio;

    /// What comes after the given second.
    std::span<const float> left(double from = 0) const { return std::span(studio.left).subspan(size_t(from * rate)); }
    std::span<const float> right(double from = 0) const { return std::span(studio.right).subspan(size_t(from * rate)); }

    // Full volume at once, pan 0 for the left side alone and no reverb are the defaults, so most
    // tests need to look only at the left channel.
    void start(Ptr<VirtualVoice> voice, Ptr<WaveTable> wave, float pitch = 1, u8 pan = 0, u8 reverb = 0) const {
        synth_start_voice(voice, wave);
        synth_set_pitch(voice, pitch);
        synth_set_volume(voice, 0x7FFF, 0);
        synth_set_pan(voice, pan);
        synth_set_fx_mix(voice, reverb);
    }
};

TEST_F(SynthesizerVoices, PlaysCleanTones) {
    // The loops hold whole periods of 40 samples, 20 of them from 37 to 837 and a single one from
    // 10 to 50, so a correct loop continues the sine without a seam.
    const struct {
        const char* name;
        WaveKind kind;
        s32 length, loop_start, loop_end;
        float pitch;
        double most_noise;
    } cases[]{
        {"raw", WaveKind::raw, 30000, 0, 0, 1, 0.0002},
        {"raw, looping", WaveKind::raw, 1000, 37, 837, 1, 0.0002},
        {"raw, one short loop", WaveKind::raw, 200, 10, 50, 1, 0.0002},
        {"raw, higher", WaveKind::raw, 1000, 0, 1000, 1.4983f, 0.003},
        {"ADPCM", WaveKind::adpcm, 30000, 0, 0, 1, 0.01},
        {"ADPCM, looping", WaveKind::adpcm, 1000, 37, 837, 1, 0.01},
        {"ADPCM, one short loop", WaveKind::adpcm, 200, 10, 50, 1, 0.01},
        {"ADPCM, lower", WaveKind::adpcm, 1000, 0, 1000, 0.7492f, 0.01},
        {"ADPCM, as high as it goes", WaveKind::adpcm, 1000, 0, 1000, 2.5f, 0.01},
    };
    constexpr double period = 40;
    for (const auto& c : cases) {
        const Ptr<VirtualVoice> voice = studio.voice();
        start(voice, studio.wave(c.kind, sine(period, c.length), c.loop_start, c.loop_end), c.pitch);
        studio.left.clear(), studio.right.clear();
        studio.play(1);
        // The pitch is cut to steps of 1/32768 and ends at 65534 of them, just below 2: a pitch of
        // 2.5 is heard as 1.99994. The expected period has to follow the same steps, as
        // find_tone() takes any drift for noise.
        const double ratio = std::min(std::floor(c.pitch * 32768.0) / 32768, 65534 / 32768.0);
        const Tone tone = find_tone(left(0.1), period / ratio);
        EXPECT_NEAR(tone.level, 0.5, 0.005) << c.name;
        EXPECT_LT(tone.noise, c.most_noise) << c.name;
        EXPECT_LT(loudness(right(0.1)), 0.0001) << c.name;
        // The voice gets a tenth of a second to fall silent, so that it doesn't sound into the
        // next case.
        synth_stop_voice(voice);
        studio.play(0.1);
    }
    EXPECT_EQ(loudness(left(1.1)), 0);
}

TEST_F(SynthesizerVoices, EndsWithTheSound) {
    for (const WaveKind kind : {WaveKind::raw, WaveKind::adpcm}) {
        studio.left.clear();
        start(studio.voice(), studio.wave(kind, sine(40, 2000)));
        studio.play(0.2);
        // The 2000 samples have to be heard almost to their end and be gone soon after it; the
        // samples from 1990 to 2020 are left unjudged.
        EXPECT_GT(loudness(left().first(1990)), 0.3);
        EXPECT_EQ(loudness(left().subspan(2020)), 0) << u32(kind);
    }
}

TEST_F(SynthesizerVoices, PansWithTheSamePower) {
    const Ptr<WaveTable> wave = studio.wave(WaveKind::raw, sine(40, 400), 0, 400);
    const Ptr<VirtualVoice> voice = studio.voice();
    start(voice, wave);
    for (const u8 pan : {0, 32, 64, 100, 127}) {
        synth_set_pan(voice, pan);
        // Lets the change of pan finish before the stretch that is measured.
        studio.play(0.1);
        studio.left.clear(), studio.right.clear();
        studio.play(0.2);
        // Pan runs along a quarter circle, and as the squares of cosine and sine add up to 1, the
        // power stays the same. Pan 64 is 45.4 degrees: 0.351 on the left and 0.356 on the right.
        const double angle = pan / 127.0 * pi / 2;
        EXPECT_NEAR(find_tone(left(), 40).level, 0.5 * std::cos(angle), 0.003) << u32(pan);
        EXPECT_NEAR(find_tone(right(), 40).level, 0.5 * std::sin(angle), 0.003) << u32(pan);
    }
}

TEST_F(SynthesizerVoices, StopWithoutClicksWhileTheyFade) {
    const Ptr<WaveTable> wave = studio.wave(WaveKind::raw, sine(100, 1000), 0, 1000);
    for (const s16 goal : {0, 0x7FFF})
        for (const double seconds : {0.02, 0.03, 0.04}) {
            const Ptr<VirtualVoice> voice = studio.voice();
            start(voice, wave);
            // The volume starts at the opposite end, so a goal of 0 fades down from full and a
            // goal of 0x7FFF fades up from nothing.
            synth_set_volume(voice, s16(0x7FFF - goal), 0);
            studio.play(0.1);
            studio.left.clear();
            // Times are in microseconds, so the fade takes 0.1 s, and each stop after 20 to 40 ms
            // falls into the middle of it.
            synth_set_volume(voice, goal, 100'000);
            studio.play(seconds);
            synth_stop_voice(voice);
            studio.play(0.1);
            EXPECT_LT(highest_step(left()), 0.04) << "to " << goal << ", after " << seconds;
        }
}

TEST_F(SynthesizerVoices, StopWithoutClicksRightAfterAnotherChange) {
    const Ptr<VirtualVoice> voice = studio.voice();
    const Ptr<WaveTable> wave = studio.wave(WaveKind::raw, sine(100, 1000), 0, 1000);
    for (int stops = 0; stops < 12; ++stops) { // at other places of a sub-frame each time, as ticks are a bit shorter
        start(voice, wave);
        studio.play(0.5);
        studio.left.clear();
        // Run from within the sound player, the stop follows the change of pan with no samples
        // between them. The hook removes itself, so this happens once a round.
        SoundStudio::player = [&] {
            synth_set_pan(voice, 1);
            synth_stop_voice(voice);
            SoundStudio::player = {};
        };
        studio.play(0.1);
        EXPECT_LT(highest_step(left()), 0.04) << stops;
        EXPECT_EQ(loudness(left(0.05)), 0);
    }
}

TEST_F(SynthesizerVoices, VolumesChangeWithoutClicks) {
    const Ptr<VirtualVoice> voice = studio.voice();
    start(voice, studio.wave(WaveKind::adpcm, sine(100, 1000), 0, 1000));
    studio.play(0.5);

    // Squared volumes, in ramps of many sub-frames and of less than one.
    const struct {
        s16 volume;
        s32 milliseconds;
    } cases[]{{0x4000, 400}, {0, 100}, {0x7FFF, 500}, {0x2000, 20}, {0x6000, 17}, {0, 17}};
    for (const auto& c : cases) {
        synth_set_volume(voice, c.volume, 1000 * c.milliseconds);
        studio.left.clear();
        studio.play(c.milliseconds / 1000.0);
        EXPECT_LT(highest_step(left()), 0.04) << c.volume << " in " << c.milliseconds;
        // A tenth of a second beyond the ramp gives a steady stretch; the tone is measured from 20
        // ms after the ramp's end.
        studio.play(0.1);
        const double volume = c.volume / 32767.0;
        // The volume counts squared: 0x4000 is half of full, so the level is 0.5 * 0.25 = 0.125.
        EXPECT_NEAR(find_tone(left(c.milliseconds / 1000.0 + 0.02), 100).level, 0.5 * volume * volume, 0.003)
            << c.volume << " in " << c.milliseconds;
    }
}

TEST_F(SynthesizerVoices, ReverbFollowsAndDiesAway) {
    // Without the delay line no preset could be heard, and the checks below would say nothing
    // about the presets.
    ASSERT_TRUE(bool(effect_memory->line));
    const Ptr<WaveTable> click = studio.wave(WaveKind::raw, sine(20, 200));
    const Ptr<VirtualVoice> voice = studio.voice();
    for (s32 preset = 0; preset < effect_preset_count; ++preset) {
        EXPECT_EQ(synth_set_fx_preset(preset), 0);
        // A fully wet click, 200 samples long: what is heard after it comes from the effect, which
        // has to be there in the first second, be gone after eleven and be equal on both sides.
        start(voice, click, 1, 64, 127);
        studio.left.clear(), studio.right.clear();
        studio.play(12);
        EXPECT_GT(loudness(left().first(rate)), 0.005) << preset;
        EXPECT_LT(loudness(left(11)), 0.0002) << preset;
        EXPECT_EQ(studio.left, studio.right) << preset;
    }
    synth_set_fx_preset(2);
    start(voice, click, 1, 64, 127);
    studio.play(0.2);
    // The click is long over, but preset 2 still echoes. The change has to drop what the old
    // effect had stored.
    EXPECT_EQ(synth_set_fx_preset(1), 0);
    studio.left.clear();
    studio.play(1);
    EXPECT_EQ(loudness(left()), 0) << "a new effect starts in silence";

    // Presets run from 0 to effect_preset_count - 1; the numbers next to either end are refused
    // with 1.
    EXPECT_EQ(synth_set_fx_preset(-1), 1);
    EXPECT_EQ(synth_set_fx_preset(effect_preset_count), 1);
}

TEST_F(SynthesizerVoices, SoundThroughAnEffectOfTheConfigurationToo) {
    // The fixture's synthesizer has to be closed before another one is set up.
    synth_close();
    const Local<SynthConfig> config;
    config->voice_count = 4;
    config->event_count = 32;
    config->set_up_fetch = dma_cache_new(8, 1024);
    config->heap = sound_heap;
    config->output_rate = rate;
    config->effect = EffectKind::echo;
    synth_init_plain(GameMachine::scratch<Synthesizer>(), config);
    // The studio's client is added to the new synthesizer by hand, as it was known only to the one
    // just closed.
    const auto client = allocate<SynthClient>(sound_heap);
    client->serve = Callback<s32(Ptr<SynthClient>)>(SoundStudio::client_address);
    synth_add_client(client);

    // The tap lies so many samples back in the delay line; divided by the rate, that is the time
    // until the echo in seconds.
    const double echo_after = double(builtin_echo_effect->sections()->output_tap) / rate;
    start(studio.voice(), studio.wave(WaveKind::raw, sine(20, 200)), 1, 64, 127);
    studio.play(8);
    const auto echo = left(echo_after).first(rate / 10);
    // Half-way to the echo nothing may be heard, not even the click itself: with a mix of 127 no
    // direct sound is left.
    EXPECT_LT(loudness(left(echo_after / 2).first(rate / 20)), 0.0001) << "silence before the echo";
    EXPECT_GT(loudness(echo), 0.005);
    EXPECT_LT(loudness(left(7)), 0.0002);
}

TEST_F(SynthesizerVoices, ModulatedEchoesHaveNoSeams) {
    constexpr s32 flanger = 5;
    // Stops the test if the list has no sixth preset, as index 5 would then be refused.
    ASSERT_GT(effect_preset_count, flanger);
    synth_set_fx_preset(flanger);
    // The looping wave keeps feeding the effect, so a place where the moving echo doesn't join up
    // would show as a high step in a steady tone.
    start(studio.voice(), studio.wave(WaveKind::raw, sine(100, 1000), 0, 1000), 1, 64, 127);
    studio.play(3);
    EXPECT_GT(loudness(left(1)), 0.1);
    EXPECT_LT(highest_step(left(1)), 0.1);
}

TEST_F(SynthesizerVoices, StealsTheLeastImportantVoiceWithAFade) {
    const Ptr<WaveTable> wave = studio.wave(WaveKind::adpcm, sine(100, 1000), 0, 1000);
    const Ptr<VirtualVoice> first = studio.voice(5), quiet = studio.voice(2);
    // With first and quiet these make 32 voices, and each physical voice is taken. Priorities are
    // 5, 2 and thirty times 3, so quiet is the least important.
    for (s32 i = 2; i < 32; ++i) studio.voice(3);
    start(quiet, wave);
    studio.play(0.2);
    EXPECT_FALSE(studio.voice(1)->physical) << "less important than all";

    studio.left.clear();
    // Remembered here because quiet loses it to the next voice.
    const Ptr<PhysicalVoice> physical = quiet->physical;
    // An equal priority is enough to steal: 2 takes the place of 2, while 1 got nothing above.
    const Ptr<VirtualVoice> next = studio.voice(2);
    EXPECT_TRUE(next->physical == physical);
    EXPECT_FALSE(quiet->physical);
    EXPECT_TRUE(bool(first->physical));
    start(next, wave, 0.5f);
    studio.play(0.5);
    EXPECT_LT(highest_step(left()), 0.04);
    // At pitch 0.5 the wave's period of 100 becomes 200, which tells the new sound from the stolen
    // one.
    EXPECT_NEAR(find_tone(left(0.1), 200).level, 0.5, 0.005);
    EXPECT_FALSE(studio.voice(2)->physical == physical) << "it isn't stolen twice";
}

TEST_F(SynthesizerVoices, ChangesWaitForTheirSubFrame) {
    const Ptr<VirtualVoice> voice = studio.voice();
    // A constant wave of 0x4000 stands at 0.5 on the left, so a single sample shows whether the
    // pan to the right has been made yet.
    start(voice, studio.wave(WaveKind::raw, std::vector<s16>(1000, 0x4000), 0, 1000));
    studio.play(0.1);
    // A change dated 91 samples ahead is made in the first sub-frame and one dated 92 ahead in the
    // second. One that is 500 samples late is made at once.
    for (const auto& [ahead, waits] : {std::pair(91, false), {92, true}, {-500, false}}) {
        synth_set_pan(voice, 127);
        // The play before has used up the earlier events, so the first one is that of the pan, and
        // its time can be set by hand.
        voice->physical->first_event->time = synthesizer->time + ahead;
        studio.left.clear();
        studio.run_list(studio.write_list(2 * sub_frame_samples));
        studio.keep(2 * sub_frame_samples);
        EXPECT_EQ(studio.left[100] > 0.4, waits) << ahead;
        EXPECT_LT(studio.left[300], 0.1) << ahead;
        synth_set_pan(voice, 0);
        studio.play(0.1);
    }
}

TEST_F(SynthesizerVoices, DoesNothingWithoutEvents) {
    const Ptr<VirtualVoice> voice = studio.voice();
    // Takes all free events, so that none is left for the changes start() asks for; the voice then
    // has to stay silent.
    while (synth_event_alloc()) {
    }
    start(voice, studio.wave(WaveKind::raw, sine(40, 400), 0, 400));
    studio.play(0.1);
    EXPECT_EQ(loudness(left()), 0);
}

/// Short loops take many commands. Those voices that would need more than there is room for wait.
TEST_F(SynthesizerVoices, ListsStayInTheirRoom) {
    const Ptr<WaveTable> wave = studio.wave(WaveKind::adpcm, sine(8, 64), 16, 32);
    // At pitch 1.9 the loop of 16 samples is over after 8 or 9 samples of output, so each voice
    // needs many commands, and there are 32 of them.
    for (s32 i = 0; i < 32; ++i) start(studio.voice(), wave, 1.9f, 0, 40);
    for (s32 i = 0; i < 60; ++i) studio.run_list(studio.write_list(4 * sub_frame_samples));
    EXPECT_LE(studio.most_commands, 2048);
    // The lists also have to come near the limit, or the check above would prove nothing.
    EXPECT_GT(studio.most_commands, 1700);
    studio.play(0.5);
    EXPECT_GT(loudness(left()), 0.3);
}

/// Records from a damaged cartridge may say anything, as long as they lie in memory.
TEST_F(SynthesizerVoices, SurvivesDamagedSounds) {
    const Ptr<VirtualVoice> voice = studio.voice();
    const Ptr<WaveTable> wave = studio.wave(WaveKind::adpcm, sine(40, 400), 100, 300);
    std::mt19937 random(7);
    // Half of the numbers are of the full 32-bit range and half lie within 999 of zero. The small
    // ones make lengths and loops that look possible and so get further than the absurd ones. The
    // fixed seed makes each run the same.
    const auto any = [&] {
        const s32 number = s32(random());
        return random() % 2 ? number : number % 1000;
    };
    for (s32 i = 0; i < 2000; ++i) {
        wave->kind = random() % 2 ? WaveKind::adpcm : WaveKind::raw;
        wave->data = u32(any());
        wave->length = any();
        wave->loop->start = any();
        wave->loop->end = any();
        wave->loop->count = any();
        // The record was changed in place, so the voice is started anew each round to take up the
        // new values.
        start(voice, wave, 2);
        for (s32 frame = 0; frame < 3; ++frame) studio.run_list(studio.write_list(4 * sub_frame_samples));
        ASSERT_LE(studio.most_commands, 2048);
        synth_stop_voice(voice);
    }
    // Starting with no wave at all is allowed too, and gives silence.
    synth_start_voice(voice, null);
    studio.play(0.1);
    EXPECT_EQ(loudness(left()), 0);
}

} // namespace
