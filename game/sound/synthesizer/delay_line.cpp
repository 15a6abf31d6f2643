/*
 * Works out where and how a delay line is read and written, and leaves the commands to its
 * callers. Parameters enter a section's record through set_section or change_section; find_stretch
 * then splits a position in the ring into pieces, and read_modulated tells how much a moving tap
 * has to read. Phase, shift and fraction carry over between calls, so calling read_modulated moves
 * the tap on.
 */
#include "game/sound/synthesizer/delay_line.hpp"

#include <algorithm>
#include <cmath>

namespace game {

// --- parameters ------------------------------------------------------------------------------------------------------

void set_coefficients(const LowpassFilter& lowpass, double scale) {
    // Coefficients 8 to 15 are scale times rising powers of kept / scale. With a scale of 16384
    // and a cutoff of 0x4000, kept and gain are both 8192, and the coefficients run 8192, 4096,
    // 2048 and so on.
    const s32 kept = lowpass.cutoff >> 1; // of the sample before
    lowpass.gain = s16(0x4000 - kept);
    for (u32 i = 0; i < 8; ++i) lowpass.coefficients[i] = 0;
    lowpass.coefficients[8] = s16(kept);
    const double factor = kept / scale;
    double power = factor;
    for (u32 i = 9; i < 16; ++i) {
        power *= factor;
        lowpass.coefficients[i] = to_s16(power * scale);
    }
    lowpass.first = 1;
}

void audio_lowpass_init(Ptr<LowpassFilter> lowpass) { set_coefficients(*lowpass, lowpass_scale); }

static void set_modulation_rate(const DelaySection& section, s32 rate, s32 output_rate) {
    section.modulation_step = float(2.0f * (float(rate) / 1000.0f) / double(output_rate));
}
static void set_modulation_depth(const DelaySection& section, s32 depth, double scale) {
    // The taps must be set first. Their distance is taken as unsigned, so the output tap must not
    // be smaller than the input tap.
    section.modulation_depth = float(float(depth) / scale * u32(section.output_tap - section.input_tap));
}

void set_section(const DelaySection& section, const SectionParameters& parameters, s32 output_rate, double depth_scale,
                 Ptr<TapResampler> resampler, Ptr<LowpassFilter> lowpass) {
    section.input_tap = parameters.input_tap;
    section.output_tap = parameters.output_tap;
    section.feedback = s16(parameters.feedback);
    section.feed_forward = s16(parameters.feed_forward);
    section.gain = s16(parameters.gain);

    section.resampler = resampler;
    if (resampler) {
        set_modulation_rate(section, parameters.modulation_rate, output_rate);
        set_modulation_depth(section, parameters.modulation_depth, depth_scale);
        section.modulation_phase = 1;
        section.modulated_by = 0;
        resampler->fraction = 0;
        resampler->first = 1;
    }
    section.lowpass = lowpass;
    // Only the cutoff is stored here; the coefficients follow when audio_lowpass_init is called.
    if (lowpass) lowpass->cutoff = s16(parameters.cutoff);
}

void change_section(const FxFilter& effect, s32 number, s32 value, s32 output_rate, double depth_scale) {
    constexpr s32 first = 2;
    if (number < first) return;
    // Number 13, for example, is 11 after the offset: section 1, value 3, its feed_forward.
    const DelaySection& section = effect.sections[(number - first) / 8];
    switch ((number - first) % 8) {
    case 0: section.input_tap = value & ~7; break;
    case 1: section.output_tap = value & ~7; break;
    case 2: section.feedback = s16(value); break;
    case 3: section.feed_forward = s16(value); break;
    case 4: section.gain = s16(value); break;
    case 5:
        if (output_rate != 0) set_modulation_rate(section, value, output_rate);
        break;
    case 6: set_modulation_depth(section, value, depth_scale); break;
    case 7:
        if (!section.lowpass) break;
        section.lowpass->cutoff = s16(value);
        audio_lowpass_init(section.lowpass);
    }
}

// --- the line --------------------------------------------------------------------------------------------------------

LineStretch find_stretch(const FxFilter& effect, Ptr<s16> position, s32 samples) {
    const Ptr<s16> line = effect.line;
    // The position may lie up to one length before the line. At sample 900 of 1000, a stretch of
    // 160 becomes 200 bytes there and 120 at the start.
    if (position < line) position += effect.length;
    const s32 before_end = std::min(samples, line + effect.length - position);
    return {audio::physical(position), audio::physical(line), 2 * before_end, 2 * (samples - before_end)};
}

float audio_fx_modulation(Ptr<DelaySection> section, s32 samples) {
    const ModulationConstants& constants = *modulation_constants;
    section->modulation_phase += section->modulation_step * float(samples);
    if (section->modulation_phase > constants.last_phase)
        section->modulation_phase = float(section->modulation_phase - constants.phases);
    // The phase climbs and is thrown back below zero, so its absolute value falls and rises in
    // turn.
    return section->modulation_depth * float(std::abs(section->modulation_phase) - constants.centre);
}

ModulatedTap read_modulated(const FxFilter& effect, Ptr<DelaySection> section, s32 samples) {
    const Ptr<TapResampler> resampler = section->resampler;
    const float way = audio_fx_modulation(section, samples) / float(u32(section->output_tap - section->input_tap));
    const float slower = float(to_s32(way * 32768.0f)) / 32768.0f;
    const float ratio = float(modulation_constants->unchanged_pitch - slower);
    const float needed = float(samples) * ratio + resampler->fraction;
    const s32 whole = to_s32(needed);
    // The part of a sample left over counts towards the next call. For 160 samples at a ratio of
    // 1.01 with 0.5 left, 162.1 are needed: 162 are read, 0.1 stays and modulated_by grows by 2.
    resampler->fraction = needed - float(whole);

    const Ptr<s16> position = effect.write_position - section->output_tap + section->modulated_by;
    const s32 before = position.address / 2 % 4;
    section->modulated_by += whole - samples;
    return {position - before, before, whole, to_s32(ratio * 32768.0f)};
}

extern const std::span<const RoutineEntry> delay_line_routines{routines<audio_lowpass_init, audio_fx_modulation>};

} // namespace game
