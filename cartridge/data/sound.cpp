/*
 * Works out the numbers that the music driver, the synthesizer and the filters run on, most of
 * them from formulas. Songs are numbers that point to a smaller set of tunes, and the tunes'
 * places follow from their compiled sizes. Effects are filled first and then listed by preset
 * number. Each filter preset is a run of coefficient sets that step down in frequency. The four
 * parts read nothing from one another.
 */
#include "cartridge/sound/delay_effects.hpp"
#include "cartridge/sound/songs.hpp"
#include "game/sound/driver/tick.hpp"
#include "game/sound/output_filter.hpp"
#include "game/sound/requests.hpp"
#include "game/sound/synthesizer/effect_unit.hpp"
#include "game/sound/synthesizer/physical_voice.hpp"

#include <array>
#include <cmath>
#include <numbers>

namespace cartridge {

using namespace game;
using std::numbers::ln2, std::numbers::pi;

// Each coefficient comes from the one before, times ln 2 over its number, which gives (ln 2)^n /
// n!: 1, 0.6931, 0.2402, 0.0555 and so on. The running product has to pass through the terms in
// order. At x = 1 the seven terms add up to about 1.99998 instead of 2.
static void fill(const PowerSeries& series) { // e to the power of x ln 2
    double coefficient = 1;
    series.constant = coefficient;
    for (s32 i = 0; i < 4; ++i) series.first_to_fourth[i] = coefficient *= ln2 / (i + 1);
    series.fifth = coefficient *= ln2 / 5;
    series.sixth = coefficient *= ln2 / 6;
}

static void fill_driver() {
    driver_callbacks->set_up = callback<snd_thread_setup>;
    driver_callbacks->wait_for_frame = callback<snd_thread_wait>;
    driver_callbacks->run_task = callback<snd_task_run>;
    const std::vector<u32> routines = command_routines();
    // Entries past the last routine are set to 0. Routines beyond the table's size would be
    // dropped without a word, so the table has to be at least as long as the list.
    for (u32 i = 0; i < stream_commands.count; ++i)
        stream_commands[i] = Callback<StreamCommand>(i < routines.size() ? routines[i] : 0);

    tuning_scale = 128;
    octaves_per_semitone = 1 / 12.0;
    highest_pitch_ratio = 2;
    bend_centre = 64;
    bend_range_unit = 1 / 64.0;
    fill(*upward_series);
    fill(*downward_series);
    one_for_drum_envelopes = one_for_envelopes = 1;
    constexpr double hundredths = 100;
    for (const Ptr<double> vibrato : {Ptr<double>(vibrato_up_constants), Ptr<double>(vibrato_down_constants)}) {
        vibrato[0] = hundredths;
        vibrato[1] = 2 * pi;
    }
    pitch_offset_divisor = hundredths;
}

static void fill_synthesizer() {
    for (const SampleClock* clock : {&*synth_clock, &*synth_clock_16}) {
        clock->microseconds = 1e6;
        clock->rounding = 0.5;
    }
    // This is a double so that i / last keeps its fraction; between whole numbers it would be 0
    // for all but the last entry.
    constexpr double last = equal_power_gains.count - 1;
    // The gains follow a quarter of a cosine from 32767 down to 0. Two entries equally far from
    // the two ends are cosine and sine of one angle, so their squares add up to full power; at the
    // middle each side would have about 23170.
    for (u32 i = 0; i < equal_power_gains.count; ++i)
        equal_power_gains[i] = s16(std::lround(0x7FFF * std::cos(i / last * pi / 2)));
    lowest_ramp_volume = 1;
    highest_pitch = 1.99996;

    // A small hall. The delays have little in common, lest their echoes fall together; transfers want whole 8 bytes.
    fill(*game_effect, 4200,
         {{0, 432, 0.6, -0.6, 0.34},
          {432, 1136, 0.62, -0.62, 0.26},
          {1136, 2232, 0.66, -0.66, 0.2},
          {2232, 3848, 0.68, -0.68, 0.16}});
    // The order is the one this fill expects, not that of the preset numbers below: echo is fifth
    // here but has number 3 there.
    fill({builtin_room_effect, builtin_hall_effect, builtin_chorus_effect, builtin_flanger_effect, builtin_echo_effect,
          builtin_plain_effect});
    const Ptr<EffectParameters> presets[]{game_effect,         builtin_room_effect,   builtin_hall_effect,
                                          builtin_echo_effect, builtin_chorus_effect, builtin_flanger_effect,
                                          builtin_plain_effect};
    effect_preset_count = s32(std::size(presets));
    // The count covers only the listed presets; the rest of the table gets null pointers.
    for (u32 i = 0; i < effect_presets.count; ++i)
        effect_presets[i] = i < std::size(presets) ? presets[i] : Ptr<EffectParameters>();
    // A small part d changes the pitch by about 1200 * d / ln 2 cents. For d = 0.001 that is 1.73
    // cents, or 173 hundredths.
    constexpr double hundredths_of_a_cent = 100 * 1200 / ln2; // in a change of pitch by a small part
    preset_depth_scale = section_depth_scale = hundredths_of_a_cent;
}

static void fill_requests() {
    std::array<SongIndex, song_count> tunes;
    // Songs not named below keep the quiet tune, so this has to come before them.
    tunes.fill(quiet_tune);
    for (const u32 song : {4, 10, 13, 14}) tunes[song] = castle_tune;
    tunes[0] = title_tune, tunes[8] = defeat_tune, tunes[15] = danger_tune, tunes[16] = worried_tune;

    // One entry more than there are tunes, so that the start of the next tune is the end of this
    // one, even for the last. The tunes must lie end to end from songs_place in the order of their
    // numbers. Songs with the same tune get the same range.
    CartridgeOffset starts[tune_count + 1]{songs_place};
    for (u32 tune = 0; tune < tune_count; ++tune)
        starts[tune + 1] = starts[tune] + u32(compiled_song(SongIndex(tune)).size());
    for (u32 song = 0; song < song_count; ++song) {
        song_starts[song] = starts[tunes[song]];
        song_ends[song] = starts[tunes[song] + 1];
    }
    lowest_sound_pitch = -12;
    highest_sound_pitch = 12;
}

// --- the sound of places ---------------------------------------------------------------------------------------------

enum FilterKind { muffled, thin, narrow };

/// A filter of second order, as digital audio usually has it.
static void fill(const FilterCoefficients& set, FilterKind kind, double frequency, double resonance) {
    // The filter is made for 22050 samples a second, so the frequency has to stay below half of
    // that, 11025. The resonance is a divisor and must not be 0.
    const double angle = 2 * pi * frequency / 22050, cosine = std::cos(angle);
    const double width = std::sin(angle) / (2 * resonance), one = 1 + width;
    const double low = (1 - cosine) / 2, high = (1 + cosine) / 2;
    // The rows are chosen by the number of the kind, so they must stand in the order of
    // FilterKind: lows pass, highs pass, a band passes.
    const double inputs[3][3]{{low, 2 * low, low}, {high, -2 * high, high}, {width, 0, -width}};
    set.input_gain = set.output_gain = 1.0f;
    for (s32 i = 0; i < 3; ++i) set.inputs[i] = float(inputs[kind][i] / one);
    // The signs are already turned, so that earlier outputs are added and not taken away. For the
    // muffled kind a steady input then comes out at its own level.
    set.outputs[0] = float(2 * cosine / one);
    set.outputs[1] = float((width - 1) / one);
}

static void fill_filters() {
    static constexpr struct {
        FilterKind kind;
        double resonance;
        float gain;
    } presets[filter_preset_count]{{muffled, 0.7, 1}, {muffled, 2, 0.7f},  {muffled, 0.5, 1}, {thin, 0.7, 1},
                                   {thin, 1.5, 0.8f}, {narrow, 0.7, 1.2f}, {narrow, 2, 1.5f}};
    for (u32 preset = 0; preset < filter_preset_count; ++preset) {
        // The records of all presets lie in one run, filter_set_count of them to a preset.
        filter_presets[preset] = filter_records + s32(preset * filter_set_count);
        filter_preset_gains[preset] = presets[preset].gain;
        // Each set lies at about 0.81 of the frequency before it: set 10 comes to some 979 hertz.
        for (u32 set = 0; set < filter_set_count; ++set) // from 8000 hertz down to 225
            fill(filter_presets[preset][s32(set)], presets[preset].kind, 8000 * std::exp2(-0.303 * set),
                 presets[preset].resonance);
    }
    // The gain in force at the start is that of preset 0.
    filter_gain = presets[0].gain;
    loudest_sample = 32767;
    lowest_sample = -32768;

    for (u32 i = 0; i < acoustics.count; ++i) acoustics[i].reverb = s16(8 + 4 * i); // from a closet to a cave
}

void sound_data() {
    fill_driver();
    fill_synthesizer();
    fill_requests();
    fill_filters();
}

} // namespace cartridge
