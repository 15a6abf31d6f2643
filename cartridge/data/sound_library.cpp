/*
 * Fills the constants of a second sound library: its effects, its pan gains, and the numbers with
 * which it computes volume ramps and pitch.
 */
#include "cartridge/sound/delay_effects.hpp"
#include "game/sound/unused_library/synth_driver.hpp"

#include <cmath>
#include <numbers>

namespace cartridge {

using namespace game;
using std::numbers::ln2, std::numbers::pi;

static void fill_effects() {
    fill({room_effect, hall_effect, chorus_effect, flanger_effect, echo_effect, plain_effect});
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
    // A double, so that the division below keeps its fraction.
    constexpr double last = pan_gains.count - 1;
    for (u32 i = 0; i < pan_gains.count; ++i) pan_gains[i] = s16(std::lround(0x7FFF * std::cos(i / last * pi / 2)));

    fill(*mantissa_constants);
    const RampConstants& constants = *ramp_constants;
    // Entry i holds the logarithm of (8 + i) sixteenths, starting from one half, the lowest
    // mantissa. A mantissa of 0.75 is 12 sixteenths, so entry 4 has its logarithm, about -0.415.
    // The 16 in logarithms_per_one is the same step and must change with it.
    for (u32 i = 0; i < constants.logarithms.count; ++i) constants.logarithms[i] = std::log2((8 + i) / 16.0);
    constants.one = 1;
    // One bit more would overflow a signed 32-bit number. step_divisor below has the same value
    // and has to follow any change.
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
