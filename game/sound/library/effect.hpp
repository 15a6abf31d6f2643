/// Echo, reverb and chorus: a delay line in guest memory. Each section puts something in at one tap, takes something
/// out at another further behind, and feeds each into the other.
#pragma once

#include "game/sound/library/resampler.hpp"

namespace game {

union SynthConfig;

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
    Field<0x24, Ptr<ResamplerFilter>> resampler; // only where the output tap is modulated
};
static_assert(fits(&DelaySection::input_tap, &DelaySection::output_tap, &DelaySection::feed_forward,
                   &DelaySection::feedback, &DelaySection::gain, &DelaySection::modulation_step,
                   &DelaySection::modulation_phase, &DelaySection::modulated_by, &DelaySection::modulation_depth,
                   &DelaySection::lowpass, &DelaySection::resampler));

union FxFilter {
    u8 bytes[44];
    Inner<0x00, AudioFilter> filter;
    Field<0x14, Ptr<s16>> line;
    Field<0x18, Ptr<s16>> write_position;
    Field<0x1C, s32> length; // of the line, in samples
    Field<0x20, Ptr<DelaySection>> sections;
    Field<0x24, u8> section_count;
    Field<0x28, Callback<s32(Ptr<FxFilter>, s32, Ptr<s32>)>> set_param;
};
static_assert(fits(&FxFilter::filter, &FxFilter::line, &FxFilter::write_position, &FxFilter::length,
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

inline constexpr Global<0x801133F0, EffectParameters> room_effect;   // with room for 3 sections
inline constexpr Global<0x80113458, EffectParameters> hall_effect;   // 4
inline constexpr Global<0x80113508, EffectParameters> chorus_effect; // 1, as all that follow
inline constexpr Global<0x80113530, EffectParameters> flanger_effect;
inline constexpr Global<0x801134E0, EffectParameters> echo_effect;
inline constexpr Global<0x80113558, EffectParameters> plain_effect;

inline constexpr Global<0x8011CE30, double> lowpass_scale;

union EffectConstants {
    u8 bytes[16];
    Field<0x00, double> lowpass_scale;
    Field<0x08, double> depth_scale;
};
inline constexpr Global<0x8011CE50, EffectConstants> effect_constants;

union ModulationConstants {
    u8 bytes[48];
    Field<0x00, double> depth_scale;
    Field<0x10, double> unchanged_pitch;
    Field<0x18, double> last_phase;
    Field<0x20, double> phases;
    Field<0x28, double> centre;
};
inline constexpr Global<0x8011CFB0, ModulationConstants> modulation_constants;

// --- routines --------------------------------------------------------------------------------------------------------

void audio_fx_create(Ptr<FxFilter> effect, Ptr<SynthConfig> config, Ptr<AudioHeap> heap);
GUEST_ROUTINE(0x800EFB34, audio_fx_create);
FilterChange audio_fx_source_param;
GUEST_ROUTINE(0x800F2344, audio_fx_source_param);
FilterPull audio_fx_pull;
GUEST_ROUTINE(0x800F1FD0, audio_fx_pull);

/// Changes one value of a section: the section's number times 8, plus the value's place in the section's parameters,
/// plus 2.
s32 audio_fx_set_param(Ptr<FxFilter> effect, s32 number, Ptr<s32> value);
GUEST_ROUTINE(0x800F2358, audio_fx_set_param);

/// Makes the coefficients from the cutoff.
void audio_lowpass_init(Ptr<LowpassFilter> lowpass);
GUEST_ROUTINE(0x800EFA90, audio_lowpass_init);
Ptr<AudioCommand> audio_lowpass_commands(Ptr<LowpassFilter> lowpass, s32 place, s32 samples, Ptr<AudioCommand> end);
GUEST_ROUTINE(0x800F2A40, audio_lowpass_commands);

// Between the delay line, which is a ring, and the microcode's memory.
Ptr<AudioCommand> audio_delay_save(Ptr<FxFilter> effect, Ptr<s16> position, s32 place, s32 samples,
                                   Ptr<AudioCommand> end);
GUEST_ROUTINE(0x800F28D0, audio_delay_save);
Ptr<AudioCommand> audio_delay_load(Ptr<FxFilter> effect, Ptr<s16> position, s32 place, s32 samples,
                                   Ptr<AudioCommand> end);
GUEST_ROUTINE(0x800F2760, audio_delay_load);
Ptr<AudioCommand> audio_delay_output_tap(Ptr<FxFilter> effect, Ptr<DelaySection> section, s32 place, s32 samples,
                                         Ptr<AudioCommand> end);
GUEST_ROUTINE(0x800F2548, audio_delay_output_tap);

/// Moves the modulation on and returns it, in samples: up and down in straight lines around 0.
float audio_fx_modulation(Ptr<DelaySection> section, s32 samples);
GUEST_ROUTINE(0x800F2ADC, audio_fx_modulation);

} // namespace game
