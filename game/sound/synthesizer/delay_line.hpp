/// Echo, reverb and chorus: a delay line in guest memory. Each section puts something in at one tap, takes something
/// out at another further behind, and feeds each into the other.
#pragma once

#include "game/sound/synthesizer/commands.hpp"
#include "guest/routine.hpp"

namespace game {

/// Damps high tones: each sample becomes a part of itself and a part of the one before.
union LowpassFilter {
    u8 bytes[48];
    Field<0x00, s16> cutoff; // 0: all passes; towards 0x7FFF ever less
    Field<0x02, s16> gain;
    Array<0x08, s16, 16> coefficients;
    Field<0x28, Ptr<u8>> state;
    Field<0x2C, u32> first; // 1: begin with a fresh state
};
static_assert(fits(&LowpassFilter::cutoff, &LowpassFilter::gain, &LowpassFilter::coefficients, &LowpassFilter::state,
                   &LowpassFilter::first));

/// Reads a tap that moves, which makes its tone higher or lower.
union TapResampler {
    u8 bytes[52];
    Field<0x14, Ptr<u8>> state;
    Field<0x20, float> fraction;
    Field<0x24, u32> first; // 1: begin with a fresh state
};
static_assert(fits(&TapResampler::state, &TapResampler::fraction, &TapResampler::first));

/// Taps are samples behind the place where new sound is written; gains have their one at 0x8000.
union DelaySection {
    u8 bytes[40];
    Field<0x00, s32> input_tap;
    Field<0x04, s32> output_tap;
    Field<0x08, s16> feed_forward;
    Field<0x0A, s16> feedback;
    Field<0x0C, s16> gain;
    Field<0x10, float> modulation_step; // per sample
    Field<0x14, float> modulation_phase;
    Field<0x18, s32> modulated_by; // how far the output tap has moved, in samples
    Field<0x1C, float> modulation_depth;
    Field<0x20, Ptr<LowpassFilter>> lowpass;
    Field<0x24, Ptr<TapResampler>> resampler; // only where the output tap is modulated
};
static_assert(fits(&DelaySection::input_tap, &DelaySection::output_tap, &DelaySection::feed_forward,
                   &DelaySection::feedback, &DelaySection::gain, &DelaySection::modulation_step,
                   &DelaySection::modulation_phase, &DelaySection::modulated_by, &DelaySection::modulation_depth,
                   &DelaySection::lowpass, &DelaySection::resampler));

union FxFilter {
    u8 bytes[44];
    Field<0x00, u32> source; // the address of the bus that it belongs to
    Field<0x14, Ptr<s16>> line;
    Field<0x18, Ptr<s16>> write_position;
    Field<0x1C, s32> length; // of the line, in samples
    Field<0x20, Ptr<DelaySection>> sections;
    Field<0x24, u8> section_count;
    Field<0x28, Callback<s32(Ptr<FxFilter>, s32, Ptr<s32>)>> set_param;
};
static_assert(fits(&FxFilter::source, &FxFilter::line, &FxFilter::write_position, &FxFilter::length,
                   &FxFilter::sections, &FxFilter::section_count, &FxFilter::set_param));

// --- what effects are made from --------------------------------------------------------------------------------------

union SectionParameters {
    u8 bytes[32];
    Field<0x00, s32> input_tap;
    Field<0x04, s32> output_tap;
    Field<0x08, s32> feedback;
    Field<0x0C, s32> feed_forward;
    Field<0x10, s32> gain;
    Field<0x14, s32> modulation_rate;  // in thousandths of a hertz; 0: none
    Field<0x18, s32> modulation_depth; // hundredths of a cent, from lowest to highest pitch
    Field<0x1C, s32> cutoff;           // 0: no filter
};
static_assert(fits(&SectionParameters::input_tap, &SectionParameters::output_tap, &SectionParameters::feedback,
                   &SectionParameters::feed_forward, &SectionParameters::gain, &SectionParameters::modulation_rate,
                   &SectionParameters::modulation_depth, &SectionParameters::cutoff));

union EffectParameters {
    u8 bytes[8];
    Field<0x00, s32> section_count;
    Field<0x04, s32> length; // of the delay line, in samples

    Ptr<SectionParameters> sections() const { return (pointer_to(*this) + 1).as<SectionParameters>(); }
};
static_assert(fits(&EffectParameters::section_count, &EffectParameters::length));

/// Sets a section from its parameters. The records are for modulation and for damping; null where it has none.
void set_section(const DelaySection& section, const SectionParameters& parameters, s32 output_rate, double depth_scale,
                 Ptr<TapResampler> resampler, Ptr<LowpassFilter> lowpass);

/// Changes one value of a section: `number` is the section's number times 8, plus the value's place in the section's
/// parameters, plus 2. Without an output rate, the modulation keeps its own.
void change_section(const FxFilter& effect, s32 number, s32 value, s32 output_rate, double depth_scale);

/// Makes the coefficients from the cutoff.
inline constexpr Global<0x8011CE30, double> lowpass_scale;
void audio_lowpass_init(Ptr<LowpassFilter> lowpass);
GUEST_ROUTINE(0x800EFA90, audio_lowpass_init);
void set_coefficients(const LowpassFilter& lowpass, double scale);

// --- reading and writing the line ------------------------------------------------------------------------------------

/// The one or two pieces that a stretch of the line, which is a ring, consists of.
struct LineStretch {
    u32 address; // for the microcode, as the next
    u32 line;    // where the rest lies
    s32 bytes, rest;
};
LineStretch find_stretch(const FxFilter& effect, Ptr<s16> position, s32 samples);

/// Where a modulated tap reads now: faster or slower than the line is written.
struct ModulatedTap {
    Ptr<s16> position; // transfers begin at whole 8 bytes
    s32 before;        // samples from there to the tap
    s32 samples;       // behind them
    s32 pitch;
};
ModulatedTap read_modulated(const FxFilter& effect, Ptr<DelaySection> section, s32 samples);

union ModulationConstants {
    u8 bytes[48];
    Field<0x00, double> depth_scale;
    Field<0x10, double> unchanged_pitch;
    Field<0x18, double> last_phase;
    Field<0x20, double> phases;
    Field<0x28, double> centre;
};
inline constexpr Global<0x8011CFB0, ModulationConstants> modulation_constants;

/// Moves the modulation on and returns it, in samples: up and down in straight lines around 0.
float audio_fx_modulation(Ptr<DelaySection> section, s32 samples);
GUEST_ROUTINE(0x800F2ADC, audio_fx_modulation);

} // namespace game
