/*
 * Sets up a voice's loader and writes the commands that fetch and decode its sound. A change of
 * wave table selects the ADPCM or the raw pull, and both hand the walk through the sound to
 * sound_data, with a routine from here for each piece. The fetch callback finds the data's
 * address, and the decoder state links one decoded piece to the next.
 */
#include "game/sound/library/loader.hpp"
#include "game/sound/library/sound_data.hpp"

namespace game {

void audio_loader_create(Ptr<LoaderFilter> loader, Callback<FetchSetup> set_up, Ptr<AudioHeap> heap) {
    audio_filter_header_init(loader->filter, callback<audio_adpcm_pull>, callback<audio_loader_param>,
                             FilterKind::loader);
    loader->decoder_state = allocate<u8>(heap, 32);
    loader->loop_state = allocate<u8>(heap, 32);
    loader->wave = null;
    // The setup gets the address of the loader's own fetch_state, whose value is then handed to
    // each fetch.
    loader->fetch = set_up(Ptr<u32>(loader.address + loader->fetch_state.offset));
    loader->used = 0;
    loader->first = 1;
    loader->next = 0;
}

s32 audio_loader_param(Ptr<AudioFilter> filter, SoundChange change, u32 value) {
    const auto loader = filter.as<LoaderFilter>();
    if (change == SoundChange::reset) sound_data::rewind(loader);
    if (change == SoundChange::wave_table) {
        const Ptr<WaveTable> wave(value);
        sound_data::set_wave(loader, wave);
        // The pull is replaced along with the wave, so one loader can play both kinds in turn.
        // Another kind would leave the pull as it was.
        if (wave->kind == WaveKind::adpcm) filter->pull = callback<audio_adpcm_pull>;
        if (wave->kind == WaveKind::raw) filter->pull = callback<audio_raw_pull>;
    }
    return 0;
}

/// Loads the next data to `place`, from whole 8 bytes on: returns how many of them lie before the data.
static s32 load_data(Ptr<AudioCommand>& end, Ptr<LoaderFilter> loader, s32 bytes, s32 place) {
    const u32 address = loader->fetch(loader->next, bytes, loader->fetch_state);
    const s32 before = address % 8;
    // Always goes past the data by 1 to 8 bytes: 4 before and 45 of data make 56, and so do 3 and
    // 45. `place` needs room for that.
    const s32 whole = (before + bytes) / 8 * 8 + 8;
    end = append(end, {audio::use_buffers(place, 0, whole), audio::load(address - before)});
    return before;
}

Ptr<AudioCommand> audio_adpcm_decode_chunk(Ptr<AudioCommand> end, Ptr<LoaderFilter> loader, s32 samples, s32 bytes,
                                           s16 output, s32 input, u32 continuation) {
    // With no bytes to fetch, decoding uses `input` as given; otherwise it skips the bytes loaded
    // for alignment.
    if (bytes > 0) input += load_data(end, loader, bytes, input);
    // The loop state must be set before the decode command that starts from it.
    if (continuation & audio::from_loop) end = append(end, {audio::set_loop(loader->loop_state)});
    loader->first = 0;
    return append(end,
                  {audio::use_buffers(input, output, 2 * samples), audio::decode(continuation, loader->decoder_state)});
}

Ptr<AudioCommand> audio_adpcm_pull(Ptr<AudioFilter> filter, Ptr<s16> place, s32 samples, s32, Ptr<AudioCommand> end) {
    return sound_data::pull_adpcm<audio_adpcm_decode_chunk>(filter.as<LoaderFilter>(), place, samples, end);
}
Ptr<AudioCommand> audio_raw_pull(Ptr<AudioFilter> filter, Ptr<s16> place, s32 samples, s32, Ptr<AudioCommand> end) {
    // Raw samples need no decoding, so the load alone serves as the step for each piece.
    return sound_data::pull_raw<load_data>(filter.as<LoaderFilter>(), place, samples, end);
}

extern const std::span<const RoutineEntry> loader_routines{
    routines<audio_loader_create, audio_loader_param, audio_adpcm_pull, audio_raw_pull, audio_adpcm_decode_chunk>};

} // namespace game
