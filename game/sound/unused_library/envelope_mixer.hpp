/// The last filter of a voice: it brings the voice's volumes to their targets and adds it to the main buffers and to
/// the aux ones. The voice's events wait here; a pull stops at the time of each to let it happen.
#pragma once

#include "game/sound/synthesizer/heap.hpp"
#include "game/sound/synthesizer/physical_voice.hpp"
#include "game/sound/synthesizer/wave_table.hpp"
#include "game/sound/unused_library/filter.hpp"

namespace game {

union EnvmixerFilter {
    u8 bytes[76];
    Inner<0x00, AudioFilter> filter;
    Field<0x14, Ptr<u8>> state;
    Field<0x18, s16> pan; // 0 to 127
    Field<0x1A, s16> volume;
    Field<0x1C, s16> left_volume;
    Field<0x1E, s16> right_volume;
    Field<0x20, s16> dry;
    Field<0x22, s16> wet;
    Inner<0x24, VolumeRamp> left;
    Inner<0x2A, VolumeRamp> right;
    Field<0x30, s32> ramp_position; // in samples
    Field<0x34, s32> ramp_length;
    Field<0x38, u32> first; // 1: the ramps are to be made anew
    Field<0x3C, Ptr<UpdateEvent>> first_event;
    Field<0x40, Ptr<UpdateEvent>> last_event;
    Field<0x44, u32> unused;
    Field<0x48, u32> running;
};
static_assert(fits(&EnvmixerFilter::filter, &EnvmixerFilter::state, &EnvmixerFilter::pan, &EnvmixerFilter::volume,
                   &EnvmixerFilter::left_volume, &EnvmixerFilter::right_volume, &EnvmixerFilter::dry,
                   &EnvmixerFilter::wet, &EnvmixerFilter::left, &EnvmixerFilter::right, &EnvmixerFilter::ramp_position,
                   &EnvmixerFilter::ramp_length, &EnvmixerFilter::first, &EnvmixerFilter::first_event,
                   &EnvmixerFilter::last_event, &EnvmixerFilter::unused, &EnvmixerFilter::running));

/// The left side's share by pan; the right side's is found from the other end. Dry and wet go by it too.
inline constexpr GlobalArray<0x80113580, s16, 128> pan_gains;

/// For splitting a number into a mantissa from `lowest` to below `limit`, and a power of two.
union MantissaConstants {
    u8 bytes[24];
    Field<0x00, double> limit;
    Field<0x08, double> half;
    Field<0x10, double> lowest;
};
inline constexpr Global<0x8011CEB8, MantissaConstants> mantissa_constants;

union RampConstants {
    u8 bytes[0x90];
    Array<0x00, double, 8> logarithms; // to base 2, of eight sixteenths and up
    Field<0x40, double> one;
    Field<0x48, double> steps; // by which the exponential is approached, over as many samples
    Inner<0x50, MantissaConstants> mantissa;
    Field<0x68, double> logarithms_per_one;
    Field<0x70, double> natural_logarithm_of_two;
    Field<0x78, double> step_divisor;
    Field<0x80, double> unchanged;
    Field<0x88, double> fraction_scale;
};
static_assert(fits(&RampConstants::logarithms, &RampConstants::one, &RampConstants::steps, &RampConstants::mantissa,
                   &RampConstants::logarithms_per_one, &RampConstants::natural_logarithm_of_two,
                   &RampConstants::step_divisor, &RampConstants::unchanged, &RampConstants::fraction_scale));
inline constexpr Global<0x8011CED0, RampConstants> ramp_constants;

void audio_envmixer_create(Ptr<EnvmixerFilter> mixer, Ptr<AudioHeap> heap);
GUEST_ROUTINE(0x800EFFCC, audio_envmixer_create);
FilterChange audio_envmixer_param;
GUEST_ROUTINE(0x800F13E0, audio_envmixer_param);
FilterPull audio_envmixer_pull;
GUEST_ROUTINE(0x800F0EE0, audio_envmixer_pull);

/// Mixes the voice as it is now, and moves the input on behind the samples.
Ptr<AudioCommand> audio_envmixer_subframe(Ptr<EnvmixerFilter> mixer, Ptr<s16> input, Ptr<s16> output, s32 samples,
                                          s32 time, Ptr<AudioCommand> end);
GUEST_ROUTINE(0x800F14B4, audio_envmixer_subframe);

/// The rate that takes a volume to its target in that many samples: returns its whole part.
s16 audio_ramp_rate(double start, double target, s32 samples, Ptr<u16> fraction);
GUEST_ROUTINE(0x800F188C, audio_ramp_rate);

/// What a ramp has made of the volume after that many samples.
float audio_ramp_volume(float volume, s32 samples, s16 rate, u16 fraction);
GUEST_ROUTINE(0x800F1B0C, audio_ramp_volume);

double audio_frexp(double value, Ptr<s32> exponent);
GUEST_ROUTINE(0x800F1788, audio_frexp);
double audio_ldexp(double value, s32 exponent); // from 0 to 30
GUEST_ROUTINE(0x800F1868, audio_ldexp);

} // namespace game
