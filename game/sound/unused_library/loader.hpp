/// The first filter of a voice: it fetches a sound's data and has it decoded, over and over where the sound loops.
#pragma once

#include "game/sound/synthesizer/heap.hpp"
#include "game/sound/synthesizer/wave_reader.hpp"
#include "game/sound/unused_library/filter.hpp"

namespace game {

union LoaderFilter {
    u8 bytes[72];
    Inner<0x00, AudioFilter> filter;
    Inner<0x14, WaveReader> reader;
};
static_assert(fits(&LoaderFilter::filter, &LoaderFilter::reader));

void audio_loader_create(Ptr<LoaderFilter> loader, Callback<FetchSetup> set_up, Ptr<AudioHeap> heap);
GUEST_ROUTINE(0x800F0084, audio_loader_create);
FilterChange audio_loader_param;
GUEST_ROUTINE(0x800F0AA0, audio_loader_param);

// Both pulls leave in `place` where the samples begin.
FilterPull audio_adpcm_pull;
GUEST_ROUTINE(0x800F02C0, audio_adpcm_pull);
FilterPull audio_raw_pull;
GUEST_ROUTINE(0x800F0704, audio_raw_pull);

/// Fetches data to `input` and decodes it to `output`, where the last frame's samples come first.
Ptr<AudioCommand> audio_adpcm_decode_chunk(Ptr<AudioCommand> end, Ptr<LoaderFilter> loader, s32 samples, s32 bytes,
                                           s16 output, s32 input, u32 continuation);
GUEST_ROUTINE(0x800F0C4C, audio_adpcm_decode_chunk);

} // namespace game
