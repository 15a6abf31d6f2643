#include "game/sound/synthesizer/decoder.hpp"

namespace game {

static constexpr s32 frame_samples = WaveReader::frame_samples, frame_bytes = WaveReader::frame_bytes;

s32 decoder_param(Ptr<PhysicalVoice> voice, SoundChange change, u32 value) {
    const WaveReader& reader = *voice->reader;
    if (change == SoundChange::reset) reader.rewind();
    if (change == SoundChange::wave_table) {
        reader.wave = Ptr<WaveTable>(value);
        if (value) reader.start(Ptr<WaveTable>(value));
    }
    return 0;
}
s32 decoder_param_entry(Ptr<PhysicalVoice> voice, SoundChange change, u32 value) {
    return decoder_param(voice, change, value);
}

/// Loads the next data to `place`, from whole 8 bytes on: returns how many of them lie before the data.
static s32 load_data(Ptr<AudioCommand>& end, const WaveReader& reader, s32 bytes, s32 place) {
    const u32 address = reader.fetch(reader.next, bytes, reader.fetch_state);
    const s32 before = address % 8;
    end = append(end, {audio::load(place, (before + bytes + 7) & ~7, address - before)});
    return before;
}

Ptr<AudioCommand> decoder_chunk(Ptr<AudioCommand> end, Ptr<PhysicalVoice> voice, s32 samples, s32 bytes, s16 output,
                                s32 input, u32 continuation) {
    const WaveReader& reader = *voice->reader;
    if (bytes > 0) input += load_data(end, reader, bytes, input);
    if (continuation & audio::from_loop) end = append(end, {audio::set_loop(reader.loop_state)});
    reader.first = 0;
    return append(end, {audio::decode(continuation, input, output, 2 * samples, reader.decoder_state)});
}

// --- ADPCM: frames of 16 samples in 9 bytes --------------------------------------------------------------------------

static Ptr<AudioCommand> decode_with_loop(Ptr<PhysicalVoice> voice, Ptr<s16> place, s32 wanted, Ptr<AudioCommand> end) {
    const WaveReader& reader = *voice->reader;
    s32 piece = reader.loop_end - reader.position;
    s32 samples = std::max(0, piece - reader.left_over()), frames = frames_for(samples);
    end = decoder_chunk(end, voice, samples, frame_bytes * frames, *place, 0, reader.first);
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
        end = decoder_chunk(end, voice, samples, frame_bytes * frames, s16(behind), 0, reader.first | audio::from_loop);
        end = append(end, {audio::move(behind + 2 * reader.used, to, 2 * piece)});
    }
    reader.position += piece;
    reader.used = (reader.used + piece) % frame_samples;
    reader.next += frame_bytes * frames;
    return end;
}

static Ptr<AudioCommand> decode_to_end(Ptr<PhysicalVoice> voice, Ptr<s16> place, s32 wanted, Ptr<AudioCommand> end) {
    const WaveReader& reader = *voice->reader;
    const s32 old = reader.left_over();
    const s32 frames = frames_for(std::max(0, wanted - old)), bytes = frame_bytes * frames;
    const s32 available = old + frame_samples * frames;
    const s32 past = reader.bytes_past_end(bytes), silent = past / frame_bytes * frame_samples;

    s32 silence = *place;
    if (silent < wanted) {
        end = decoder_chunk(end, voice, frame_samples * frames - silent, bytes - past, *place, 0, reader.first);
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

Ptr<AudioCommand> decoder_pull(Ptr<PhysicalVoice> voice, Ptr<s16> place, s32 samples, Ptr<AudioCommand> end) {
    if (samples == 0) return end;
    const WaveReader& reader = *voice->reader;
    const bool loops = reader.reaches_loop_end(samples);
    if (reader.wave->kind != WaveKind::adpcm)
        return loops ? load_with_loop(reader, place, samples, end) : load_to_end(reader, place, samples, end);
    end = append(end, {audio::load_table(reader.wave->book->coefficients, reader.book_size)});
    return loops ? decode_with_loop(voice, place, samples, end) : decode_to_end(voice, place, samples, end);
}

extern const std::span<const RoutineEntry> decoder_routines{
    routines<decoder_param, decoder_param_entry, decoder_pull, decoder_chunk>};

} // namespace game
