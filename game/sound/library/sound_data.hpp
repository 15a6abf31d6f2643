/// How a voice works its way through a sound: over and over where it loops, and on into silence where it ends. Both
/// synthesizers' voices have the fields for it, by the same names, but load and decode with commands of their own.
#pragma once

#include "game/sound/library/commands.hpp"
#include "game/sound/library/heap.hpp"
#include "game/sound/library/wave_table.hpp"

#include <algorithm>

namespace game::sound_data {

inline constexpr s32 frame_samples = 16, frame_bytes = 9; // of ADPCM
constexpr s32 frames_for(s32 samples) { return (samples + frame_samples - 1) / frame_samples; }

template <class Voice> void set_wave(Ptr<Voice> voice, Ptr<WaveTable> wave) {
    voice->wave = wave;
    voice->position = 0;
    voice->next = wave->data;
    if (wave->kind == WaveKind::adpcm) {
        wave->length = wave->length / frame_bytes * frame_bytes;
        voice->book_size = wave->book->order * wave->book->predictors * 16;
        if (wave->loop) audio_byte_copy(wave->loop->state, voice->loop_state, 32);
    } else if (wave->kind != WaveKind::raw) {
        return;
    }
    voice->loop_start = wave->loop ? wave->loop->start : 0;
    voice->loop_end = wave->loop ? wave->loop->end : 0;
    voice->loop_count = wave->loop ? wave->loop->count : 0;
}

template <class Voice> void rewind(Ptr<Voice> voice) {
    voice->used = 0;
    voice->first = 1;
    voice->position = 0;
    const Ptr<WaveTable> wave = voice->wave;
    if (!wave) return;
    voice->next = wave->data;
    if (wave->kind <= WaveKind::raw && wave->loop && is_usable(wave->loop.value()))
        voice->loop_count = wave->loop->count;
}

template <class Voice> bool reaches_loop_end(Ptr<Voice> voice, s32 samples) {
    return voice->loop_count != 0 && voice->loop_end < voice->position + samples && voice->loop_start >= 0 &&
           voice->loop_start < voice->loop_end; // an empty loop would never fill the request
}
template <class Voice> void count_pass(Ptr<Voice> voice) {
    if (voice->loop_count != 0 && voice->loop_count != -1) --voice->loop_count;
}
template <class Voice> s32 bytes_past_end(Ptr<Voice> voice, s32 bytes) {
    return std::clamp(s32(voice->next + bytes - (voice->wave->data + voice->wave->length)), 0, bytes);
}

// --- ADPCM: frames of 16 samples in 9 bytes --------------------------------------------------------------------------

// `Decode` fetches data to a place and decodes it to another, where the last frame's samples come first:
// (end, voice, samples, bytes, output, input, continuation).

/// Samples of the last frame that are still to be played.
template <class Voice> s32 left_over(Ptr<Voice> voice) { return voice->used ? frame_samples - voice->used : 0; }

/// From where a chunk was decoded to, to where its samples go on.
template <class Voice> s32 skip_used(Ptr<Voice> voice, s32 place) {
    return place + 2 * (voice->used ? voice->used : frame_samples);
}

template <auto Decode, class Voice>
Ptr<AudioCommand> decode_with_loop(Ptr<Voice> voice, Ptr<s16> place, s32 wanted, Ptr<AudioCommand> end) {
    s32 piece = voice->loop_end - voice->position;
    s32 samples = std::max(0, piece - left_over(voice)), frames = frames_for(samples);
    end = Decode(end, voice, samples, frame_bytes * frames, *place, 0, voice->first);
    *place = skip_used(voice, *place);

    // The loop's state holds the frame in which it starts, so the data goes on with the one after that.
    voice->used = voice->loop_start % frame_samples;
    voice->position = voice->loop_start;
    voice->next = voice->wave->data + frame_bytes * (voice->loop_start / frame_samples + 1);

    s32 to = *place;
    for (s32 remaining = wanted - piece; remaining > 0; remaining -= piece) {
        to += 2 * piece;
        const s32 behind = (to + 31) & ~31;
        piece = std::min(remaining, voice->loop_end - voice->loop_start);
        count_pass(voice);
        samples = std::max(0, voice->used + piece - frame_samples);
        frames = frames_for(samples);
        end = Decode(end, voice, samples, frame_bytes * frames, s16(behind), 0, voice->first | audio::from_loop);
        end = append(end, {audio::move(behind + 2 * voice->used, to, 2 * piece)});
    }
    voice->position += piece;
    voice->used = (voice->used + piece) % frame_samples;
    voice->next += frame_bytes * frames;
    return end;
}

template <auto Decode, class Voice>
Ptr<AudioCommand> decode_to_end(Ptr<Voice> voice, Ptr<s16> place, s32 wanted, Ptr<AudioCommand> end) {
    const s32 old = left_over(voice);
    const s32 frames = frames_for(std::max(0, wanted - old)), bytes = frame_bytes * frames;
    const s32 available = old + frame_samples * frames;
    const s32 past = bytes_past_end(voice, bytes), silent = past / frame_bytes * frame_samples;

    s32 silence = *place;
    if (silent < wanted) {
        end = Decode(end, voice, frame_samples * frames - silent, bytes - past, *place, 0, voice->first);
        *place = skip_used(voice, *place);
        silence = *place + 2 * (available - silent);
        voice->position += wanted;
        voice->used = (voice->used + wanted) % frame_samples;
    } else {
        voice->used = 0;
    }
    voice->next += bytes;
    if (silent == 0) return end;
    voice->used = 0;
    return append(end, {audio::clear(silence, 2 * silent)});
}

template <auto Decode, class Voice>
Ptr<AudioCommand> pull_adpcm(Ptr<Voice> voice, Ptr<s16> place, s32 samples, Ptr<AudioCommand> end) {
    if (samples == 0) return end;
    end = append(end, {audio::load_table(voice->wave->book->coefficients, voice->book_size)});
    return reaches_loop_end(voice, samples) ? decode_with_loop<Decode>(voice, place, samples, end)
                                            : decode_to_end<Decode>(voice, place, samples, end);
}

// --- raw samples of 16 bits ------------------------------------------------------------------------------------------

// `Load` loads the next data to a place, from whole 8 bytes on, and returns how many of them lie before the data:
// (end, voice, bytes, place).

template <auto Load, class Voice>
Ptr<AudioCommand> load_with_loop(Ptr<Voice> voice, Ptr<s16> place, s32 wanted, Ptr<AudioCommand> end) {
    s32 piece = voice->loop_end - voice->position;
    if (piece > 0) *place += Load(end, voice, 2 * piece, *place);
    voice->next = voice->wave->data + 2 * voice->loop_start;

    s32 to = *place;
    for (s32 remaining = wanted - piece; remaining > 0; remaining -= piece) {
        to += 2 * piece;
        piece = std::min(remaining, voice->loop_end - voice->loop_start);
        count_pass(voice);
        const s32 whole = (to + 7) & ~7;
        const s32 loaded = whole + Load(end, voice, 2 * piece, whole);
        if (loaded != to) end = append(end, {audio::move(loaded, to, 2 * piece)});
    }
    voice->position = voice->loop_start + piece;
    voice->next += 2 * piece;
    return end;
}

template <auto Load, class Voice>
Ptr<AudioCommand> load_to_end(Ptr<Voice> voice, Ptr<s16> place, s32 wanted, Ptr<AudioCommand> end) {
    const s32 bytes = 2 * wanted, past = bytes_past_end(voice, bytes);
    if (past < bytes) {
        *place += Load(end, voice, bytes - past, *place);
        voice->position += wanted;
    }
    voice->next += bytes;
    if (past == 0) return end;
    return append(end, {audio::clear(*place + bytes - past, past)});
}

template <auto Load, class Voice>
Ptr<AudioCommand> pull_raw(Ptr<Voice> voice, Ptr<s16> place, s32 samples, Ptr<AudioCommand> end) {
    if (samples == 0) return end;
    return reaches_loop_end(voice, samples) ? load_with_loop<Load>(voice, place, samples, end)
                                            : load_to_end<Load>(voice, place, samples, end);
}

} // namespace game::sound_data
