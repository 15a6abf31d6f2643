/// Brings a voice to its pitch: it takes more or fewer samples from its source than it is asked for.
#pragma once

#include "game/sound/synthesizer/heap.hpp"
#include "game/sound/unused_library/filter.hpp"

namespace game {

union ResamplerFilter {
    u8 bytes[52];
    Inner<0x00, AudioFilter> filter;
    Field<0x14, Ptr<u8>> state;
    Field<0x18, float> ratio; // input samples per output sample
    Field<0x1C, u32> unity;   // not 0: samples pass as they are
    Field<0x20, float> fraction;
    Field<0x24, u32> first; // 1: begin with a fresh state
    Array<0x28, u32, 2> unused;
    Field<0x30, u32> started;
};
static_assert(fits(&ResamplerFilter::filter, &ResamplerFilter::state, &ResamplerFilter::ratio, &ResamplerFilter::unity,
                   &ResamplerFilter::fraction, &ResamplerFilter::first, &ResamplerFilter::unused,
                   &ResamplerFilter::started));

inline constexpr Global<0x8011CF60, double> highest_ratio;

void audio_resampler_create(Ptr<ResamplerFilter> resampler, Ptr<AudioHeap> heap);
GUEST_ROUTINE(0x800F0134, audio_resampler_create);
FilterChange audio_resampler_param;
GUEST_ROUTINE(0x800F1F0C, audio_resampler_param);
FilterPull audio_resampler_pull;
GUEST_ROUTINE(0x800F1D20, audio_resampler_pull);

} // namespace game
