/*
 * Turns a request for output samples into one for as many input samples as the pitch needs, and
 * appends the commands that resample them. The ratio, the fraction and the first flag carry over
 * from one pull to the next, so the pieces of a voice join up. Changes that are not about pitch or
 * source go on to the source.
 */
#include "game/sound/unused_library/resampler.hpp"
#include "game/sound/unused_library/sub_frame.hpp"

namespace game {

void audio_resampler_create(Ptr<ResamplerFilter> resampler, Ptr<AudioHeap> heap) {
    audio_filter_header_init(resampler->filter, callback<audio_resampler_pull>, callback<audio_resampler_param>,
                             FilterKind::resampler);
    resampler->state = allocate<u8>(heap, 32);
    resampler->ratio = 1;
    resampler->unity = 0;
    resampler->fraction = 0;
    resampler->first = 1;
    for (u32 i = 0; i < 2; ++i) resampler->unused[i] = 0;
    resampler->started = 0;
}

s32 audio_resampler_param(Ptr<AudioFilter> filter, SoundChange change, u32 value) {
    const auto resampler = filter.as<ResamplerFilter>();
    switch (change) {
    case SoundChange::source: filter->source = Ptr<AudioFilter>(value); return 0;
    // The value holds the bits of a float, not a whole number.
    case SoundChange::pitch: resampler->ratio = std::bit_cast<float>(value); return 0;
    // A later pitch change leaves this set; a reset clears it.
    case SoundChange::unity_pitch: resampler->unity = 1; return 0;
    case SoundChange::reset:
        resampler->fraction = 0;
        resampler->first = 1;
        resampler->started = 0;
        resampler->unity = 0;
        value = 0;
        break;
    case SoundChange::start:
        resampler->started = 1;
        value = 0;
        break;
    default: break;
    }
    // Reset and start arrive here with a value of 0, after this filter has changed its own state.
    if (filter->source) filter->source->change(filter->source, change, value);
    return 0;
}

Ptr<AudioCommand> audio_resampler_pull(Ptr<AudioFilter> filter, Ptr<s16> place, s32 samples, s32 time,
                                       Ptr<AudioCommand> end) {
    if (samples == 0) return end;
    const auto resampler = filter.as<ResamplerFilter>();
    const Ptr<AudioFilter> source = filter->source;
    const Local<s16> input;
    *input = second_work;

    if (resampler->unity) {
        end = source->pull(source, input, samples, time, end);
        return append(end, {audio::move(*input, *place, 2 * samples)});
    }

    // Keeps the step below 65536 for such a ratio.
    if (resampler->ratio > highest_ratio) resampler->ratio = 1.99996f;
    const s32 pitch = to_s32(resampler->ratio * 32768.0f); // the microcode's steps, lest the two drift apart
    resampler->ratio = float(pitch) / 32768.0f;
    // The part of a sample that cannot be fetched is owed to the next pull. For 160 samples at 1.5
    // with 0.25 left over, 240.25 are needed: 240 are fetched and 0.25 stays.
    const float needed = float(samples) * resampler->ratio + resampler->fraction;
    const s32 whole = to_s32(needed);
    resampler->fraction = needed - float(whole);

    end = source->pull(source, input, whole, time, end);
    end = append(end, {audio::use_buffers(*input, *place, 2 * samples),
                       audio::resample(resampler->first, pitch, resampler->state)});
    // Later pulls go on from the saved state, until a reset.
    resampler->first = 0;
    return end;
}

extern const std::span<const RoutineEntry> resampler_routines{
    routines<audio_resampler_create, audio_resampler_param, audio_resampler_pull>};

} // namespace game
