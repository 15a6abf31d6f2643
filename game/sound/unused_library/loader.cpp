/*
 * Turns a sound's stored data into commands that fetch and decode it. A wave table change starts
 * the reader on the sound and chooses the pull by its kind; both pulls hand the work to shared
 * templates through LoaderSource. The reader inside the filter carries the position and decoder
 * state from one pull to the next.
 */
#include "game/sound/unused_library/loader.hpp"
#include "game/sound/synthesizer/wave_pulls.hpp"
#include "game/sound/unused_library/commands.hpp"

namespace game {

void audio_loader_create(Ptr<LoaderFilter> loader, Callback<FetchSetup> set_up, Ptr<AudioHeap> heap) {
    audio_filter_header_init(loader->filter, callback<audio_adpcm_pull>, callback<audio_loader_param>,
                             FilterKind::loader);
    const WaveReader& reader = *loader->reader;
    reader.decoder_state = allocate<u8>(heap, 32);
    reader.loop_state = allocate<u8>(heap, 32);
    reader.wave = null;
    // The setup gets the address of the fetch state inside this very reader, and returns the
    // routine that load_data will call with that state.
    reader.fetch = set_up(Ptr<u32>(Ptr<WaveReader>(loader->reader).address + reader.fetch_state.offset));
    reader.used = 0;
    reader.first = 1;
    reader.next = 0;
}

s32 audio_loader_param(Ptr<AudioFilter> filter, SoundChange change, u32 value) {
    const WaveReader& reader = *filter.as<LoaderFilter>()->reader;
    // A loader is the start of the chain, so changes that it has no use for end here. A reset
    // rewinds the reader but leaves the pull as chosen.
    if (change == SoundChange::reset) reader.rewind();
    if (change == SoundChange::wave_table) {
        const Ptr<WaveTable> wave(value);
        reader.start(wave);
        if (wave->kind == WaveKind::adpcm) filter->pull = callback<audio_adpcm_pull>;
        if (wave->kind == WaveKind::raw) filter->pull = callback<audio_raw_pull>;
    }
    return 0;
}

/// Loads the next data to `place`, from whole 8 bytes on: returns how many of them lie before the data.
static s32 load_data(Ptr<AudioCommand>& end, const WaveReader& reader, s32 bytes, s32 place) {
    const u32 address = reader.fetch(reader.next, bytes, reader.fetch_state);
    const s32 before = address % 8;
    // Covers the bytes before the data as well. For an address 3 past a multiple of 8 and 20
    // bytes, 23 becomes 24; an exact 24 becomes 32, so the place needs up to 8 bytes to spare.
    const s32 whole = (before + bytes) / 8 * 8 + 8;
    end = append(end, {audio::use_buffers(place, 0, whole), audio::load(address - before)});
    return before;
}

Ptr<AudioCommand> audio_adpcm_decode_chunk(Ptr<AudioCommand> end, Ptr<LoaderFilter> loader, s32 samples, s32 bytes,
                                           s16 output, s32 input, u32 continuation) {
    const WaveReader& reader = *loader->reader;
    // Data that does not begin on a multiple of 8 lies a little further on, so the decoder's input
    // moves with it. With no bytes to fetch, it decodes what is at the input already.
    if (bytes > 0) input += load_data(end, reader, bytes, input);
    // The loop state has to be named before the decode command that starts from it.
    if (continuation & audio::from_loop) end = append(end, {audio::set_loop(reader.loop_state)});
    reader.first = 0;
    return append(end,
                  {audio::use_buffers(input, output, 2 * samples), audio::decode(continuation, reader.decoder_state)});
}

namespace {
struct LoaderSource {
    Ptr<LoaderFilter> loader;
    // Bound through the member above, which therefore has to be declared first.
    const WaveReader& reader = *loader->reader;

    s32 load(Ptr<AudioCommand>& end, s32 bytes, s32 place) const { return load_data(end, reader, bytes, place); }
    Ptr<AudioCommand> decode(Ptr<AudioCommand> end, s32 samples, s32 bytes, s16 output, s32 input,
                             u32 continuation) const {
        return audio_adpcm_decode_chunk(end, loader, samples, bytes, output, input, continuation);
    }
};
} // namespace

Ptr<AudioCommand> audio_adpcm_pull(Ptr<AudioFilter> filter, Ptr<s16> place, s32 samples, s32, Ptr<AudioCommand> end) {
    // With no samples wanted, the place is left as it was.
    return samples == 0 ? end : pull_adpcm(LoaderSource{filter.as<LoaderFilter>()}, place, samples, end);
}
Ptr<AudioCommand> audio_raw_pull(Ptr<AudioFilter> filter, Ptr<s16> place, s32 samples, s32, Ptr<AudioCommand> end) {
    return samples == 0 ? end : pull_raw(LoaderSource{filter.as<LoaderFilter>()}, place, samples, end);
}

extern const std::span<const RoutineEntry> loader_routines{
    routines<audio_loader_create, audio_loader_param, audio_adpcm_pull, audio_raw_pull, audio_adpcm_decode_chunk>};

} // namespace game
