#include "game/sound/library/loader.hpp"

#include <algorithm>

namespace game {

static constexpr s32 frame_samples = 16, frame_bytes = 9;
static s32 frames_for(s32 samples) { return (samples + frame_samples - 1) / frame_samples; }

void audio_loader_create(Ptr<LoaderFilter> loader, Callback<FetchSetup> set_up, Ptr<AudioHeap> heap) {
    audio_filter_header_init(loader->filter, callback<audio_adpcm_pull>, callback<audio_loader_param>,
                             FilterKind::loader);
    loader->decoder_state = allocate<u8>(heap, 32);
    loader->loop_state = allocate<u8>(heap, 32);
    loader->wave = null;
    loader->fetch = set_up(Ptr<u32>(loader.address + loader->fetch_state.offset));
    loader->used = 0;
    loader->first = 1;
    loader->next = 0;
}

static void set_wave(Ptr<LoaderFilter> loader, Ptr<WaveTable> wave) {
    loader->wave = wave;
    loader->position = 0;
    loader->next = wave->data;
    if (wave->kind == WaveKind::adpcm) {
        loader->filter->pull = callback<audio_adpcm_pull>;
        wave->length = wave->length / frame_bytes * frame_bytes;
        loader->book_size = wave->book->order * wave->book->predictors * 16;
        if (wave->loop) audio_byte_copy(wave->loop->state, loader->loop_state, 32);
    } else if (wave->kind == WaveKind::raw) {
        loader->filter->pull = callback<audio_raw_pull>;
    } else {
        return;
    }
    loader->loop_start = wave->loop ? wave->loop->start : 0;
    loader->loop_end = wave->loop ? wave->loop->end : 0;
    loader->loop_count = wave->loop ? wave->loop->count : 0;
}

static void rewind(Ptr<LoaderFilter> loader) {
    loader->used = 0;
    loader->first = 1;
    loader->position = 0;
    const Ptr<WaveTable> wave = loader->wave;
    if (!wave) return;
    loader->next = wave->data;
    if (wave->kind <= WaveKind::raw && wave->loop) loader->loop_count = wave->loop->count;
}

s32 audio_loader_param(Ptr<AudioFilter> filter, SoundChange change, u32 value) {
    if (change == SoundChange::reset) rewind(filter.as<LoaderFilter>());
    if (change == SoundChange::wave_table) set_wave(filter.as<LoaderFilter>(), Ptr<WaveTable>(value));
    return 0;
}

/// Loads the next data to `place`, from whole 8 bytes on: returns how many of them lie before the data.
static s32 load_data(Ptr<AudioCommand>& end, Ptr<LoaderFilter> loader, s32 bytes, s32 place) {
    const u32 address = loader->fetch(loader->next, bytes, loader->fetch_state);
    const s32 before = address % 8;
    const s32 whole = (before + bytes) / 8 * 8 + 8;
    end = append(end, {audio::use_buffers(place, 0, whole), audio::load(address - before)});
    return before;
}

static bool reaches_loop_end(Ptr<LoaderFilter> loader, s32 samples) {
    return loader->loop_count != 0 && loader->loop_end < loader->position + samples &&
           loader->loop_start < loader->loop_end; // an empty loop would never fill the request
}
static void count_pass(Ptr<LoaderFilter> loader) {
    if (loader->loop_count != 0 && loader->loop_count != -1) --loader->loop_count;
}
static s32 bytes_past_end(Ptr<LoaderFilter> loader, s32 bytes) {
    return std::max(0, s32(loader->next + bytes - (loader->wave->data + loader->wave->length)));
}

// --- ADPCM: frames of 16 samples in 9 bytes --------------------------------------------------------------------------

Ptr<AudioCommand> audio_adpcm_decode_chunk(Ptr<AudioCommand> end, Ptr<LoaderFilter> loader, s32 samples, s32 bytes,
                                           s16 output, s32 input, u32 continuation) {
    if (bytes > 0) input += load_data(end, loader, bytes, input);
    if (continuation & audio::from_loop) end = append(end, {audio::set_loop(loader->loop_state)});
    loader->first = 0;
    return append(end,
                  {audio::use_buffers(input, output, 2 * samples), audio::decode(continuation, loader->decoder_state)});
}

/// Samples of the last frame that are still to be played.
static s32 left_over(Ptr<LoaderFilter> loader) { return loader->used ? frame_samples - loader->used : 0; }

/// From where a chunk was decoded to, to where its samples go on.
static s32 skip_used(Ptr<LoaderFilter> loader, s32 place) {
    return place + 2 * (loader->used ? loader->used : frame_samples);
}

static Ptr<AudioCommand> decode_with_loop(Ptr<LoaderFilter> loader, Ptr<s16> place, s32 wanted, Ptr<AudioCommand> end) {
    s32 piece = loader->loop_end - loader->position;
    s32 samples = std::max(0, piece - left_over(loader)), frames = frames_for(samples);
    end = audio_adpcm_decode_chunk(end, loader, samples, frame_bytes * frames, *place, 0, loader->first);
    *place = skip_used(loader, *place);

    // The loop's state holds the frame in which it starts, so the data goes on with the one after that.
    loader->used = loader->loop_start % frame_samples;
    loader->position = loader->loop_start;
    loader->next = loader->wave->data + frame_bytes * (loader->loop_start / frame_samples + 1);

    s32 to = *place;
    for (s32 remaining = wanted - piece; remaining > 0; remaining -= piece) {
        to += 2 * piece;
        const s32 behind = (to + 31) & ~31;
        piece = std::min(remaining, loader->loop_end - loader->loop_start);
        count_pass(loader);
        samples = std::max(0, loader->used + piece - frame_samples);
        frames = frames_for(samples);
        end = audio_adpcm_decode_chunk(end, loader, samples, frame_bytes * frames, behind, 0,
                                       loader->first | audio::from_loop);
        end = append(end, {audio::move(behind + 2 * loader->used, to, 2 * piece)});
    }
    loader->position += piece;
    loader->used = (loader->used + piece) % frame_samples;
    loader->next += frame_bytes * frames;
    return end;
}

static Ptr<AudioCommand> decode_to_end(Ptr<LoaderFilter> loader, Ptr<s16> place, s32 wanted, Ptr<AudioCommand> end) {
    const s32 old = left_over(loader);
    const s32 frames = frames_for(std::max(0, wanted - old)), bytes = frame_bytes * frames;
    const s32 available = old + frame_samples * frames;
    const s32 past = bytes_past_end(loader, bytes);
    const s32 silent = std::min(past / frame_bytes * frame_samples, available);

    s32 silence = *place;
    if (silent / frame_samples * frame_samples < wanted) {
        end = audio_adpcm_decode_chunk(end, loader, frame_samples * frames - silent, bytes - past, *place, 0,
                                       loader->first);
        *place = skip_used(loader, *place);
        silence = *place + 2 * (available - silent);
        loader->position += wanted;
        loader->used = (loader->used + wanted) % frame_samples;
    } else {
        loader->used = 0;
    }
    loader->next += bytes;
    if (silent == 0) return end;
    loader->used = 0;
    return append(end, {audio::clear(silence, 2 * silent)});
}

Ptr<AudioCommand> audio_adpcm_pull(Ptr<AudioFilter> filter, Ptr<s16> place, s32 samples, s32, Ptr<AudioCommand> end) {
    if (samples == 0) return end;
    const auto loader = filter.as<LoaderFilter>();
    end = append(end, {audio::load_table(loader->wave->book->coefficients, loader->book_size)});
    return reaches_loop_end(loader, samples) ? decode_with_loop(loader, place, samples, end)
                                             : decode_to_end(loader, place, samples, end);
}

// --- raw samples of 16 bits ------------------------------------------------------------------------------------------

static Ptr<AudioCommand> load_with_loop(Ptr<LoaderFilter> loader, Ptr<s16> place, s32 wanted, Ptr<AudioCommand> end) {
    s32 piece = loader->loop_end - loader->position;
    if (piece > 0) *place += load_data(end, loader, 2 * piece, *place);
    loader->next = loader->wave->data + 2 * loader->loop_start;

    s32 to = *place;
    for (s32 remaining = wanted - piece; remaining > 0; remaining -= piece) {
        to += 2 * piece;
        piece = std::min(remaining, loader->loop_end - loader->loop_start);
        count_pass(loader);
        const s32 whole = (to + 7) & ~7;
        const s32 loaded = whole + load_data(end, loader, 2 * piece, whole);
        if (loaded != to) end = append(end, {audio::move(loaded, to, 2 * piece)});
    }
    loader->position = loader->loop_start + piece;
    loader->next += 2 * piece;
    return end;
}

static Ptr<AudioCommand> load_to_end(Ptr<LoaderFilter> loader, Ptr<s16> place, s32 wanted, Ptr<AudioCommand> end) {
    const s32 bytes = 2 * wanted, past = std::min(bytes_past_end(loader, bytes), bytes);
    if (past < bytes) {
        *place += load_data(end, loader, bytes - past, *place);
        loader->position += wanted;
    }
    loader->next += bytes;
    if (past == 0) return end;
    return append(end, {audio::clear(*place + bytes - past, past)});
}

Ptr<AudioCommand> audio_raw_pull(Ptr<AudioFilter> filter, Ptr<s16> place, s32 samples, s32, Ptr<AudioCommand> end) {
    if (samples == 0) return end;
    const auto loader = filter.as<LoaderFilter>();
    return reaches_loop_end(loader, samples) ? load_with_loop(loader, place, samples, end)
                                             : load_to_end(loader, place, samples, end);
}

extern const std::span<const RoutineEntry> loader_routines{
    routines<audio_loader_create, audio_loader_param, audio_adpcm_pull, audio_raw_pull, audio_adpcm_decode_chunk>};

} // namespace game
