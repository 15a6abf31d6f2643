/// The next samples of a sound, wherever its data ends: there it loops, or silence follows. The synthesizer and the
/// unused library both do it so, each with its own commands. A source has
///
///     const WaveReader& reader;
///     /// Loads the next data to `place`, from whole 8 bytes on: returns how many of them lie before the data.
///     s32 load(Ptr<AudioCommand>& end, s32 bytes, s32 place) const;
///     /// Loads data to `input` and decodes it to `output`.
///     Ptr<AudioCommand> decode(Ptr<AudioCommand> end, s32 samples, s32 bytes, s16 output, s32 input,
///                              u32 continuation) const;
#pragma once

#include "game/sound/synthesizer/commands.hpp"
#include "game/sound/synthesizer/wave_reader.hpp"

#include <algorithm>

namespace game {

// --- ADPCM: frames of 16 samples in 9 bytes --------------------------------------------------------------------------

template <class Source>
Ptr<AudioCommand> decode_with_loop(const Source& source, Ptr<s16> place, s32 wanted, Ptr<AudioCommand> end) {
    const WaveReader& reader = source.reader;
    s32 piece = reader.loop_end - reader.position;
    s32 samples = std::max(0, piece - reader.left_over()), frames = frames_for(samples);
    end = source.decode(end, samples, WaveReader::frame_bytes * frames, *place, 0, reader.first);
    *place = s16(reader.skip_used(*place));

    // The loop's state holds the frame in which it starts, so the data goes on with the one after that.
    reader.used = reader.loop_start % WaveReader::frame_samples;
    reader.position = reader.loop_start;
    reader.next = reader.wave->data + WaveReader::frame_bytes * (reader.loop_start / WaveReader::frame_samples + 1);

    s32 to = *place;
    for (s32 remaining = wanted - piece; remaining > 0; remaining -= piece) {
        to += 2 * piece;
        const s32 behind = (to + 31) & ~31;
        piece = std::min(remaining, reader.loop_end - reader.loop_start);
        reader.count_pass();
        samples = std::max(0, reader.used + piece - WaveReader::frame_samples);
        frames = frames_for(samples);
        end = source.decode(end, samples, WaveReader::frame_bytes * frames, s16(behind), 0,
                            reader.first | audio::from_loop);
        end = append(end, {audio::move(behind + 2 * reader.used, to, 2 * piece)});
    }
    reader.position += piece;
    reader.used = (reader.used + piece) % WaveReader::frame_samples;
    reader.next += WaveReader::frame_bytes * frames;
    return end;
}

template <class Source>
Ptr<AudioCommand> decode_to_end(const Source& source, Ptr<s16> place, s32 wanted, Ptr<AudioCommand> end) {
    const WaveReader& reader = source.reader;
    const s32 old = reader.left_over();
    const s32 frames = frames_for(std::max(0, wanted - old)), bytes = WaveReader::frame_bytes * frames;
    const s32 available = old + WaveReader::frame_samples * frames;
    const s32 past = reader.bytes_past_end(bytes), silent = past / WaveReader::frame_bytes * WaveReader::frame_samples;

    s32 silence = *place;
    if (silent < wanted) {
        end = source.decode(end, WaveReader::frame_samples * frames - silent, bytes - past, *place, 0, reader.first);
        *place = s16(reader.skip_used(*place));
        silence = *place + 2 * (available - silent);
        reader.position += wanted;
        reader.used = (reader.used + wanted) % WaveReader::frame_samples;
    } else {
        reader.used = 0;
    }
    reader.next += bytes;
    if (silent == 0) return end;
    reader.used = 0;
    return append(end, {audio::clear(silence, 2 * silent)});
}

// --- raw samples of 16 bits ------------------------------------------------------------------------------------------

template <class Source>
Ptr<AudioCommand> load_with_loop(const Source& source, Ptr<s16> place, s32 wanted, Ptr<AudioCommand> end) {
    const WaveReader& reader = source.reader;
    s32 piece = reader.loop_end - reader.position;
    if (piece > 0) *place += source.load(end, 2 * piece, *place);
    reader.next = reader.wave->data + 2 * reader.loop_start;

    s32 to = *place;
    for (s32 remaining = wanted - piece; remaining > 0; remaining -= piece) {
        to += 2 * piece;
        piece = std::min(remaining, reader.loop_end - reader.loop_start);
        reader.count_pass();
        const s32 whole = (to + 7) & ~7;
        const s32 loaded = whole + source.load(end, 2 * piece, whole);
        if (loaded != to) end = append(end, {audio::move(loaded, to, 2 * piece)});
    }
    reader.position = reader.loop_start + piece;
    reader.next += 2 * piece;
    return end;
}

template <class Source>
Ptr<AudioCommand> load_to_end(const Source& source, Ptr<s16> place, s32 wanted, Ptr<AudioCommand> end) {
    const WaveReader& reader = source.reader;
    const s32 bytes = 2 * wanted, past = reader.bytes_past_end(bytes);
    if (past < bytes) {
        *place += source.load(end, bytes - past, *place);
        reader.position += wanted;
    }
    reader.next += bytes;
    if (past == 0) return end;
    return append(end, {audio::clear(*place + bytes - past, past)});
}

// --- both ------------------------------------------------------------------------------------------------------------

// They leave in `place` where the samples begin.

template <class Source>
Ptr<AudioCommand> pull_adpcm(const Source& source, Ptr<s16> place, s32 samples, Ptr<AudioCommand> end) {
    const WaveReader& reader = source.reader;
    end = append(end, {audio::load_table(reader.wave->book->coefficients, reader.book_size)});
    return reader.reaches_loop_end(samples) ? decode_with_loop(source, place, samples, end)
                                            : decode_to_end(source, place, samples, end);
}
template <class Source>
Ptr<AudioCommand> pull_raw(const Source& source, Ptr<s16> place, s32 samples, Ptr<AudioCommand> end) {
    return source.reader.reaches_loop_end(samples) ? load_with_loop(source, place, samples, end)
                                                   : load_to_end(source, place, samples, end);
}

} // namespace game
