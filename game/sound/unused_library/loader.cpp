#include "game/sound/unused_library/loader.hpp"
#include "game/sound/unused_library/commands.hpp"

namespace game {

static constexpr s32 frame_samples = WaveReader::frame_samples, frame_bytes = WaveReader::frame_bytes;

void audio_loader_create(Ptr<LoaderFilter> loader, Callback<FetchSetup> set_up, Ptr<AudioHeap> heap) {
    audio_filter_header_init(loader->filter, callback<audio_adpcm_pull>, callback<audio_loader_param>,
                             FilterKind::loader);
    const WaveReader& reader = *loader->reader;
    reader.decoder_state = allocate<u8>(heap, 32);
    reader.loop_state = allocate<u8>(heap, 32);
    reader.wave = null;
    reader.fetch = set_up(Ptr<u32>(Ptr<WaveReader>(loader->reader).address + reader.fetch_state.offset));
    reader.used = 0;
    reader.first = 1;
    reader.next = 0;
}

s32 audio_loader_param(Ptr<AudioFilter> filter, SoundChange change, u32 value) {
    const WaveReader& reader = *filter.as<LoaderFilter>()->reader;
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
    const s32 whole = (before + bytes) / 8 * 8 + 8;
    end = append(end, {audio::use_buffers(place, 0, whole), audio::load(address - before)});
    return before;
}

Ptr<AudioCommand> audio_adpcm_decode_chunk(Ptr<AudioCommand> end, Ptr<LoaderFilter> loader, s32 samples, s32 bytes,
                                           s16 output, s32 input, u32 continuation) {
    const WaveReader& reader = *loader->reader;
    if (bytes > 0) input += load_data(end, reader, bytes, input);
    if (continuation & audio::from_loop) end = append(end, {audio::set_loop(reader.loop_state)});
    reader.first = 0;
    return append(end,
                  {audio::use_buffers(input, output, 2 * samples), audio::decode(continuation, reader.decoder_state)});
}

// --- ADPCM: frames of 16 samples in 9 bytes --------------------------------------------------------------------------

static Ptr<AudioCommand> decode_with_loop(Ptr<LoaderFilter> loader, Ptr<s16> place, s32 wanted, Ptr<AudioCommand> end) {
    const WaveReader& reader = *loader->reader;
    s32 piece = reader.loop_end - reader.position;
    s32 samples = std::max(0, piece - reader.left_over()), frames = frames_for(samples);
    end = audio_adpcm_decode_chunk(end, loader, samples, frame_bytes * frames, *place, 0, reader.first);
    *place = s16(reader.skip_used(*place));

    // The loop's state holds the frame in which it starts, so the data goes on with the one after that.
    reader.used = reader.loop_start % frame_samples;
    reader.position = reader.loop_start;
    reader.next = reader.wave->data + frame_bytes * (reader.loop_start / frame_samples + 1);

    s32 to = *place;
    for (s32 remaining = wanted - piece; remaining > 0; remaining -= piece) {
        to += 2 * piece;
        const s32 behind = (to + 31) & ~31;
        piece = std::min(remaining, reader.loop_end - reader.loop_start);
        reader.count_pass();
        samples = std::max(0, reader.used + piece - frame_samples);
        frames = frames_for(samples);
        end = audio_adpcm_decode_chunk(end, loader, samples, frame_bytes * frames, s16(behind), 0,
                                       reader.first | audio::from_loop);
        end = append(end, {audio::move(behind + 2 * reader.used, to, 2 * piece)});
    }
    reader.position += piece;
    reader.used = (reader.used + piece) % frame_samples;
    reader.next += frame_bytes * frames;
    return end;
}

static Ptr<AudioCommand> decode_to_end(Ptr<LoaderFilter> loader, Ptr<s16> place, s32 wanted, Ptr<AudioCommand> end) {
    const WaveReader& reader = *loader->reader;
    const s32 old = reader.left_over();
    const s32 frames = frames_for(std::max(0, wanted - old)), bytes = frame_bytes * frames;
    const s32 available = old + frame_samples * frames;
    const s32 past = reader.bytes_past_end(bytes), silent = past / frame_bytes * frame_samples;

    s32 silence = *place;
    if (silent < wanted) {
        end = audio_adpcm_decode_chunk(end, loader, frame_samples * frames - silent, bytes - past, *place, 0,
                                       reader.first);
        *place = s16(reader.skip_used(*place));
        silence = *place + 2 * (available - silent);
        reader.position += wanted;
        reader.used = (reader.used + wanted) % frame_samples;
    } else {
        reader.used = 0;
    }
    reader.next += bytes;
    if (silent == 0) return end;
    reader.used = 0;
    return append(end, {audio::clear(silence, 2 * silent)});
}

// --- raw samples of 16 bits ------------------------------------------------------------------------------------------

static Ptr<AudioCommand> load_with_loop(const WaveReader& reader, Ptr<s16> place, s32 wanted, Ptr<AudioCommand> end) {
    s32 piece = reader.loop_end - reader.position;
    if (piece > 0) *place += load_data(end, reader, 2 * piece, *place);
    reader.next = reader.wave->data + 2 * reader.loop_start;

    s32 to = *place;
    for (s32 remaining = wanted - piece; remaining > 0; remaining -= piece) {
        to += 2 * piece;
        piece = std::min(remaining, reader.loop_end - reader.loop_start);
        reader.count_pass();
        const s32 whole = (to + 7) & ~7;
        const s32 loaded = whole + load_data(end, reader, 2 * piece, whole);
        if (loaded != to) end = append(end, {audio::move(loaded, to, 2 * piece)});
    }
    reader.position = reader.loop_start + piece;
    reader.next += 2 * piece;
    return end;
}

static Ptr<AudioCommand> load_to_end(const WaveReader& reader, Ptr<s16> place, s32 wanted, Ptr<AudioCommand> end) {
    const s32 bytes = 2 * wanted, past = reader.bytes_past_end(bytes);
    if (past < bytes) {
        *place += load_data(end, reader, bytes - past, *place);
        reader.position += wanted;
    }
    reader.next += bytes;
    if (past == 0) return end;
    return append(end, {audio::clear(*place + bytes - past, past)});
}

// --- both ------------------------------------------------------------------------------------------------------------

Ptr<AudioCommand> audio_adpcm_pull(Ptr<AudioFilter> filter, Ptr<s16> place, s32 samples, s32, Ptr<AudioCommand> end) {
    if (samples == 0) return end;
    const auto loader = filter.as<LoaderFilter>();
    const WaveReader& reader = *loader->reader;
    end = append(end, {audio::load_table(reader.wave->book->coefficients, reader.book_size)});
    return reader.reaches_loop_end(samples) ? decode_with_loop(loader, place, samples, end)
                                            : decode_to_end(loader, place, samples, end);
}
Ptr<AudioCommand> audio_raw_pull(Ptr<AudioFilter> filter, Ptr<s16> place, s32 samples, s32, Ptr<AudioCommand> end) {
    if (samples == 0) return end;
    const WaveReader& reader = *filter.as<LoaderFilter>()->reader;
    return reader.reaches_loop_end(samples) ? load_with_loop(reader, place, samples, end)
                                            : load_to_end(reader, place, samples, end);
}

extern const std::span<const RoutineEntry> loader_routines{
    routines<audio_loader_create, audio_loader_param, audio_adpcm_pull, audio_raw_pull, audio_adpcm_decode_chunk>};

} // namespace game
