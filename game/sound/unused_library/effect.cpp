/*
 * Builds and runs a delay-line effect on the aux buffers. Creation picks a set of parameters and
 * allocates a ring of samples with its sections, whose input and output taps lie behind the write
 * position. A pull runs the source first, writes its sound into the ring as one channel, lets the
 * sections work on the ring in turn and adds their outputs up for both sides. The methods append
 * audio commands instead of touching samples, so the order of the calls is the order of
 * processing.
 */
#include "game/sound/unused_library/effect.hpp"
#include "game/sound/unused_library/commands.hpp"
#include "game/sound/unused_library/sub_frame.hpp"
#include "game/sound/unused_library/synth_driver.hpp"

#include <utility>

namespace game {

s32 audio_fx_set_param(Ptr<FxFilter> effect, s32 number, Ptr<s32> value) {
    // Without a driver the output rate is passed as 0.
    change_section(*effect, number, *value, synth_driver ? synth_driver->output_rate : 0,
                   modulation_constants->depth_scale);
    return 0;
}

// Changes other than a new source end here; unlike the envelope mixer, the effect does not hand
// them on to its source.
s32 audio_fx_source_param(Ptr<AudioFilter> filter, SoundChange change, u32 value) {
    if (change == SoundChange::source) filter->source = Ptr<AudioFilter>(value);
    return 0;
}

// --- creation --------------------------------------------------------------------------------------------------------

static Ptr<EffectParameters> parameters_of(const SynthConfig& config) {
    // Custom parameters are used through the config's own pointer, so the config has to supply
    // them. A kind without a case gets plain_effect.
    switch (config.effect) {
    case EffectKind::room: return room_effect;
    case EffectKind::hall: return hall_effect;
    case EffectKind::chorus: return chorus_effect;
    case EffectKind::flanger: return flanger_effect;
    case EffectKind::echo: return echo_effect;
    case EffectKind::custom: return config.custom_effect;
    default: return plain_effect;
    }
}

static Ptr<TapResampler> create_resampler(Ptr<AudioHeap> heap) {
    const auto resampler = allocate<TapResampler>(heap);
    resampler->state = allocate<u8>(heap, 32);
    return resampler;
}
static Ptr<LowpassFilter> create_lowpass(Ptr<AudioHeap> heap) {
    const auto lowpass = allocate<LowpassFilter>(heap);
    lowpass->state = allocate<u8>(heap, 8);
    return lowpass;
}

void create_effect(Ptr<FxFilter> effect, Ptr<EffectParameters> parameters, s32 output_rate, double depth_scale,
                   double damping_scale, Ptr<AudioHeap> heap) {
    // The count is cut to 8 bits, and both the allocation and the loop below go by the cut value.
    effect->section_count = u8(parameters->section_count);
    effect->length = parameters->length;
    effect->sections = allocate<DelaySection>(heap, effect->section_count);
    effect->line = allocate<s16>(heap, effect->length);
    effect->write_position = effect->line;
    // The length counts 16-bit samples, hence twice as many bytes. Taps reach back into parts that
    // no pull has written yet, and those must be silent.
    fill_memory(effect->line.value().address, 0, 2 * effect->length);
    for (u32 i = 0; i < effect->section_count; ++i) {
        const SectionParameters& section = parameters->sections()[i];
        // A rate or cutoff of 0 leaves the pointer null, and the pull goes by these pointers to
        // choose between a plain and a modulated tap and to skip the lowpass.
        const auto resampler = section.modulation_rate != 0 ? create_resampler(heap) : null;
        const auto lowpass = section.cutoff != 0 ? create_lowpass(heap) : null;
        set_section(effect->sections[i], section, output_rate, depth_scale, resampler, lowpass);
        if (lowpass) set_coefficients(*lowpass, damping_scale);
    }
}

void audio_fx_create(Ptr<FxFilter> effect, Ptr<SynthConfig> config, Ptr<AudioHeap> heap) {
    audio_filter_header_init(effect.as<AudioFilter>(), callback<audio_fx_pull>, callback<audio_fx_source_param>,
                             FilterKind::effect);
    effect->set_param = callback<audio_fx_set_param>;
    create_effect(effect, parameters_of(*config), config->output_rate, effect_constants->depth_scale,
                  effect_constants->lowpass_scale, heap);
}

// --- the delay line --------------------------------------------------------------------------------------------------

Ptr<AudioCommand> audio_delay_save(Ptr<FxFilter> effect, Ptr<s16> position, s32 place, s32 samples,
                                   Ptr<AudioCommand> end) {
    // A stretch that runs over the end of the ring is saved in two pieces. If 184 samples start
    // 100 before the end, 200 bytes go up to the end and the other 168 to the start of the line.
    const LineStretch stretch = find_stretch(*effect, position, samples);
    end = append(end, {audio::use_buffers(0, place, stretch.bytes), audio::save(stretch.address)});
    if (stretch.rest != 0)
        end = append(end, {audio::use_buffers(0, place + stretch.bytes, stretch.rest), audio::save(stretch.line)});
    return append(end, {audio::use_length(2 * samples)}); // for what mixes the whole stretch
}

Ptr<AudioCommand> audio_delay_load(Ptr<FxFilter> effect, Ptr<s16> position, s32 place, s32 samples,
                                   Ptr<AudioCommand> end) {
    // Callers subtract a tap from the write position without wrapping, so the position can lie
    // before the line's first sample; finding the real place is left to find_stretch.
    const LineStretch stretch = find_stretch(*effect, position, samples);
    end = append(end, {audio::use_buffers(place, 0, stretch.bytes), audio::load(stretch.address)});
    if (stretch.rest != 0)
        end = append(end, {audio::use_buffers(place + stretch.bytes, 0, stretch.rest), audio::load(stretch.line)});
    return append(end, {audio::use_length(2 * samples)});
}

Ptr<AudioCommand> audio_delay_output_tap(Ptr<FxFilter> effect, Ptr<DelaySection> section, s32 place, s32 samples,
                                         Ptr<AudioCommand> end) {
    const Ptr<TapResampler> resampler = section->resampler;
    if (!resampler) return audio_delay_load(effect, effect->write_position - section->output_tap, place, samples, end);

    // A modulated tap reads more or fewer samples than it puts out, depending on its pitch. They
    // go to a buffer of their own first, with some earlier samples before them, which the
    // resampler's input address then skips at 2 bytes each.
    const auto tap = read_modulated(*effect, section, samples);
    end = audio_delay_load(effect, tap.position, modulated_tap, tap.before + tap.samples, end);
    end = append(end, {audio::use_buffers(modulated_tap + 2 * tap.before, place, 2 * samples),
                       audio::resample(resampler->first, tap.pitch, resampler->state)});
    // From now on the resampler goes on from its saved state; starting anew in each pull would
    // break the sound at the seams.
    resampler->first = 0;
    return end;
}

Ptr<AudioCommand> audio_lowpass_commands(Ptr<LowpassFilter> lowpass, s32 place, s32 samples, Ptr<AudioCommand> end) {
    // Filters in place: input and output are the same buffer. The coefficients have to be loaded
    // before the filter command that uses them.
    end = append(end, {audio::use_buffers(place, place, 2 * samples), audio::load_table(lowpass->coefficients, 32),
                       audio::filter(lowpass->first, lowpass->gain, lowpass->state)});
    lowpass->first = 0;
    return end;
}

// --- the effect ------------------------------------------------------------------------------------------------------

Ptr<AudioCommand> audio_fx_pull(Ptr<AudioFilter> filter, Ptr<s16> place, s32 samples, s32 time, Ptr<AudioCommand> end) {
    // In units of 1/32768, half_power is about 0.707. Mixing adds to what is there, so the left
    // side gets (23170 - 32767) / 32768, about -0.293 of itself, which leaves 0.707.
    constexpr s32 half_power = 0x5A82, whole = 0x7FFF;
    const Ptr<AudioFilter> source = filter->source;
    end = source->pull(source, place, samples, time, end);

    // Both sides go into the line as one. The left side is there already, so it is brought down to its share.
    const auto effect = filter.as<FxFilter>();
    // The write position must not move until the last section is done: the taps are counted from
    // it, and audio_delay_output_tap reads the field itself.
    const Ptr<s16> now = effect->write_position;
    end = append(end, {audio::use_length(2 * samples), audio::mix(half_power - whole, aux_left, aux_left),
                       audio::mix(half_power, aux_right, aux_left)});
    end = audio_delay_save(effect, now, aux_left, samples, end);
    // The right side is already part of the line's input, so its buffer is free to gather the
    // sections' outputs.
    end = append(end, {audio::clear(aux_right, 2 * samples)});

    s32 in = first_work, out = second_work;
    Ptr<s16> reusable;
    for (u32 i = 0; i < effect->section_count; ++i) {
        const Ptr<DelaySection> section = effect->sections + i;
        const Ptr<s16> input = now - section->input_tap, output = now - section->output_tap;
        // The previous section's output is this one's input and still lies in the work buffer, so
        // exchanging the two buffers spares a load.
        if (input == reusable) std::swap(in, out);
        else end = audio_delay_load(effect, input, in, samples, end);
        end = audio_delay_output_tap(effect, section, out, samples, end);

        // The order matters: the output takes its share of the untouched input first, and the
        // feedback then returns that sum to the input, which is written back to the line at its
        // own tap.
        if (section->feed_forward != 0) end = append(end, {audio::mix(section->feed_forward, in, out)});
        if (section->feedback != 0) {
            end = append(end, {audio::mix(section->feedback, out, in)});
            end = audio_delay_save(effect, input, in, samples, end);
        }
        // Comes after the feedback, so this section's feedback is unfiltered, while what goes into
        // the line and the mix below is filtered.
        if (section->lowpass) end = audio_lowpass_commands(section->lowpass, out, samples, end);
        // A modulated output was resampled from a shifting place, so it is not written back over
        // the line.
        if (!section->resampler) end = audio_delay_save(effect, output, out, samples, end);
        if (section->gain != 0) end = append(end, {audio::mix(section->gain, out, aux_right)});
        reusable = now + section->output_tap; // only a section without any delay leaves its output to the next
    }

    const Ptr<s16> next = now + samples;
    // One subtraction is enough as long as a pull is not longer than the line. With a length of
    // 1000, going from 900 by 184 gives 1084 and so 84; exactly 1000 stays as it is.
    effect->write_position = next > effect->line + effect->length ? next - effect->length : next;
    // The outputs were gathered on the right, so both sides end up with the same sound.
    return append(end, {audio::move(aux_right, aux_left, 2 * samples)});
}

extern const std::span<const RoutineEntry> sound_effect_routines{
    routines<audio_fx_create, audio_fx_source_param, audio_fx_pull, audio_fx_set_param, audio_lowpass_commands,
             audio_delay_save, audio_delay_load, audio_delay_output_tap>};

} // namespace game
