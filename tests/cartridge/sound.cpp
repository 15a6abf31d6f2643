/*
 * Encodes sample instruments and measures the noise that this adds, then compiles short songs and
 * compares the complaints about their notation. refusal turns an exception into its text and gives
 * an empty string for a song that is accepted.
 */
#include "cartridge/sound/adpcm.hpp"
#include "cartridge/sound/songs.hpp"
#include "cartridge/sound/sound_bank.hpp"

#include <gtest/gtest.h>

#include <cmath>

using namespace cartridge;

TEST(SampleSounds, AreHardlyChangedByTheirEncoding) {
    const struct {
        MakeWave* make;
        double noise_below; // the sound's own level, in decibels
    } cases[]{{pad, 38}, {mallet, 38}, {flute, 34}, {cello, 32}, {kick, 38}, {snare, 12}, {gunshot, 12}};
    for (const auto& c : cases) {
        std::vector<s16> samples;
        for (const double sample : c.make().samples) samples.push_back(s16(std::lround(sample * 32767)));
        const Adpcm sound = encode(samples);
        // 16 samples take 9 bytes, and a started frame counts whole: 17 samples make 18 bytes.
        ASSERT_EQ(sound.frames.size(), (samples.size() + 15) / 16 * 9);
        double power = 0, noise = 0;
        for (size_t i = 0; i < samples.size(); ++i) {
            power += double(samples[i]) * samples[i];
            noise += std::pow(samples[i] - sound.decoded[i], 2);
        }
        // At 38 decibels the sound has about 6300 times the power of the noise, at 12 about 16
        // times.
        EXPECT_GT(10 * std::log10(power / noise), c.noise_below) << &c - cases;
    }
}

static std::string refusal(const Song& song) {
    try {
        compile(song);
    } catch (const std::runtime_error& error) {
        return error.what();
    }
    return "";
}

TEST(Notation, SaysWhatIsWrong) {
    const Instrument horn{.name = "horn", .wave = flute, .envelope = {}, .volume = 100};
    // A bar lasts one whole note: d/2 e/4 leaves a quarter open, while c4/2 d/4 e/8. f/16 adds up,
    // as the dot makes an eighth 3/16.
    const struct {
        const char *notes, *problem;
    } cases[]{
        {"c4/1 | d/2 e/4 |", "horn: bar 2 isn't full"},
        {"c4/1 | h |", "horn: what is h?"},
        {"c4/x |", "horn: what is c4/x?"},
        {"@loud c4/1 |", "horn: how loud is @loud?"},
        {"@< c4/1 |", "horn: it must be known how loud it is before that changes"},
        {"c4+e/1 |", "horn: more notes than voices in bar 1"},
        {"c4/2 d/4 e/8. f/16 |", ""},
        {"(c4/4)*4 |", ""},
    };
    for (const auto& c : cases) EXPECT_EQ(refusal({120, {{horn, c.notes}}, {}}), c.problem) << c.notes;

    EXPECT_EQ(refusal({120, {{horn, "c4/1 | d |"}, {horn, "c4/1 |"}}, {}}), "horn: 1 bars instead of 2");
    EXPECT_EQ(refusal({120, {}, {{horn, "x..."}}}), "");
    EXPECT_EQ(refusal({120, {}, {{horn, "x..?"}}}), "horn: what is ??");
}
