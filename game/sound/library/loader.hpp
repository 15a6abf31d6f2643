/// The first filter of a voice: it fetches a sound's data and has it decoded, over and over where the sound loops.
#pragma once

#include "game/sound/library/filter.hpp"
#include "game/sound/library/heap.hpp"
#include "game/sound/library/wave_table.hpp"

namespace game {

union LoaderFilter {
    u8 bytes[72];
    Inner<0x00, AudioFilter> filter;
    Field<0x14, Ptr<u8>> decoder_state;
    Field<0x18, Ptr<u8>> loop_state;
    Field<0x1C, s32> loop_start; // in samples
    Field<0x20, s32> loop_end;
    Field<0x24, s32> loop_count; // how often the loop is still played; -1: for ever
    Field<0x28, Ptr<WaveTable>> wave;
    Field<0x2C, s32> book_size;
    Field<0x30, Callback<FetchRoutine>> fetch;
    Field<0x34, u32> fetch_state;
    Field<0x38, s32> position; // in samples
    Field<0x3C, s32> used;     // samples of the frame that was decoded last
    Field<0x40, u32> first;    // 1: begin with a fresh state
    Field<0x44, u32> next;     // the data to fetch next
};
static_assert(fits(&LoaderFilter::filter, &LoaderFilter::decoder_state, &LoaderFilter::loop_state,
                   &LoaderFilter::loop_start, &LoaderFilter::loop_end, &LoaderFilter::loop_count, &LoaderFilter::wave,
                   &LoaderFilter::book_size, &LoaderFilter::fetch, &LoaderFilter::fetch_state, &LoaderFilter::position,
                   &LoaderFilter::used, &LoaderFilter::first, &LoaderFilter::next));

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
