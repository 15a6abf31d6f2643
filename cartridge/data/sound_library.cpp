#include "cartridge/image.hpp"

#include "game/sound/library/driver.hpp"

#include <cmath>
#include <numbers>

namespace cartridge {

using namespace game;
using std::numbers::ln2, std::numbers::pi;

struct Section {
    s32 input_tap, output_tap; // samples, at least a sub-frame apart
    double feedback, feed_forward, gain;
    s32 modulation_rate = 0, modulation_depth = 0;
    double damping = 0;
};

static void fill(const EffectParameters& effect, s32 length, std::initializer_list<Section> sections) {
    constexpr auto fixed = [](double part) { return s32(part * 0x7FFF); };
    effect.section_count = s32(sections.size());
    effect.length = length;
    Ptr<SectionParameters> parameters = effect.sections();
    for (const Section& section : sections) {
        parameters->input_tap = section.input_tap;
        parameters->output_tap = section.output_tap;
        parameters->feedback = fixed(section.feedback);
        parameters->feed_forward = fixed(section.feed_forward);
        parameters->gain = fixed(section.gain);
        parameters->modulation_rate = section.modulation_rate;
        parameters->modulation_depth = section.modulation_depth;
        parameters->cutoff = fixed(section.damping);
        ++parameters;
    }
}

static void fill_effects() {
    // Each section goes on with what the one before put out. Fed forward as much as back, but for the sign, it adds
    // echoes without favouring any tone.
    fill(*room_effect, 2400,
         {{0, 600, 0.5, -0.5, 0.3}, {600, 1400, 0.45, -0.45, 0.3}, {1400, 2000, 0.4, -0.4, 0.3, 0, 0, 0.4}});
    fill(*hall_effect, 9600,
         {{0, 1400, 0.7, -0.7, 0.25},
          {1400, 3400, 0.65, -0.65, 0.25},
          {3400, 6200, 0.6, -0.6, 0.25},
          {6200, 8800, 0.55, -0.55, 0.25, 0, 0, 0.6}});
    fill(*chorus_effect, 1200, {{0, 800, 0, 0, 0.9, 600, 4000}});
    fill(*flanger_effect, 600, {{0, 200, 0.5, 0, 0.8, 250, 2500}});
    fill(*echo_effect, 6000, {{0, 5600, 0.4, 0, 0.6, 0, 0, 0.3}});
    fill(*plain_effect, 400, {{0, 200, 0, 0, 0.5}});

    lowpass_scale = 0x4000;
    effect_constants->lowpass_scale = 0x4000;
    constexpr double hundredths_of_a_cent = 100 * 1200 / ln2; // in a change of pitch by a small part
    effect_constants->depth_scale = hundredths_of_a_cent;
    modulation_constants->depth_scale = hundredths_of_a_cent;
    modulation_constants->unchanged_pitch = 1;
    modulation_constants->last_phase = 1;
    modulation_constants->phases = 2;
    modulation_constants->centre = 0.5;
}

static void fill(const MantissaConstants& constants) {
    constants.limit = 1;
    constants.half = 0.5;
    constants.lowest = 0.5;
}

static void fill_volumes() {
    constexpr double last = pan_gains.count - 1;
    for (u32 i = 0; i < pan_gains.count; ++i) pan_gains[i] = s16(std::lround(0x7FFF * std::cos(i / last * pi / 2)));

    fill(*mantissa_constants);
    const RampConstants& constants = *ramp_constants;
    for (u32 i = 0; i < constants.logarithms.count; ++i) constants.logarithms[i] = std::log2((8 + i) / 16.0);
    constants.one = 1;
    constants.steps = 1 << 30; // the most that fits a ramp of one sample
    fill(*constants.mantissa);
    constants.logarithms_per_one = 16;
    constants.natural_logarithm_of_two = ln2;
    constants.step_divisor = 1 << 30;
    constants.unchanged = 1;
    constants.fraction_scale = 65536;
}

void sound_library_data() {
    fill_effects();
    fill_volumes();
    highest_ratio = 1.99996;
    for (const SampleClock* clock : {&*sample_clock, &*sample_clock_16}) {
        clock->microseconds = 1e6;
        clock->rounding = 0.5;
    }
}

} // namespace cartridge
