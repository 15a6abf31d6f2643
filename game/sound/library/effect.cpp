#include "game/sound/library/effect.hpp"
#include "game/sound/library/driver.hpp"
#include "game/sound/library/sub_frame.hpp"

#include <algorithm>
#include <cmath>

namespace game {

// --- parameters ------------------------------------------------------------------------------------------------------

static void set_coefficients(Ptr<LowpassFilter> lowpass, double scale) {
    const s32 kept = lowpass->cutoff >> 1; // of the sample before
    lowpass->gain = s16(0x4000 - kept);
    for (u32 i = 0; i < 8; ++i) lowpass->coefficients[i] = 0;
    lowpass->coefficients[8] = s16(kept);
    const double factor = kept / scale;
    double power = factor;
    for (u32 i = 9; i < 16; ++i) {
        power *= factor;
        lowpass->coefficients[i] = to_s16(power * scale);
    }
    lowpass->first = 1;
}

void audio_lowpass_init(Ptr<LowpassFilter> lowpass) { set_coefficients(lowpass, lowpass_scale); }

static void set_modulation_rate(const DelaySection& section, s32 rate, s32 output_rate) {
    section.modulation_step = float(2.0f * (float(rate) / 1000.0f) / double(output_rate));
}
static void set_modulation_depth(const DelaySection& section, s32 depth, double scale) {
    section.modulation_depth = float(float(depth) / scale * u32(section.output_tap - section.input_tap));
}

s32 audio_fx_set_param(Ptr<FxFilter> effect, s32 number, Ptr<s32> value) {
    constexpr s32 first = 2;
    if (number < first) return 0;
    const DelaySection& section = effect->sections[(number - first) / 8];
    switch ((number - first) % 8) {
    case 0: section.input_tap = *value & ~7; break;
    case 1: section.output_tap = *value & ~7; break;
    case 2: section.feedback = s16(*value); break;
    case 3: section.feed_forward = s16(*value); break;
    case 4: section.gain = s16(*value); break;
    case 5:
        if (synth_driver) set_modulation_rate(section, *value, synth_driver->output_rate);
        break;
    case 6: set_modulation_depth(section, *value, modulation_constants->depth_scale); break;
    case 7:
        if (!section.lowpass) break;
        section.lowpass->cutoff = s16(*value);
        audio_lowpass_init(section.lowpass);
    }
    return 0;
}

s32 audio_fx_source_param(Ptr<AudioFilter> filter, SoundChange change, u32 value) {
    if (change == SoundChange::source) filter->source = Ptr<AudioFilter>(value);
    return 0;
}

// --- creation --------------------------------------------------------------------------------------------------------

static Ptr<EffectParameters> parameters_of(const SynthConfig& config) {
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

static void create_section(const DelaySection& section, const SectionParameters& parameters, s32 output_rate,
                           Ptr<AudioHeap> heap) {
    section.input_tap = parameters.input_tap;
    section.output_tap = parameters.output_tap;
    section.feedback = s16(parameters.feedback);
    section.feed_forward = s16(parameters.feed_forward);
    section.gain = s16(parameters.gain);

    section.resampler = null;
    if (parameters.modulation_rate != 0) {
        set_modulation_rate(section, parameters.modulation_rate, output_rate);
        set_modulation_depth(section, parameters.modulation_depth, effect_constants->depth_scale);
        section.modulation_phase = 1;
        section.modulated_by = 0;
        section.resampler = allocate<ResamplerFilter>(heap);
        section.resampler->state = allocate<u8>(heap, 32);
        section.resampler->fraction = 0;
        section.resampler->first = 1;
    }

    section.lowpass = null;
    if (parameters.cutoff != 0) {
        section.lowpass = allocate<LowpassFilter>(heap);
        section.lowpass->state = allocate<u8>(heap, 8);
        section.lowpass->cutoff = s16(parameters.cutoff);
        set_coefficients(section.lowpass, effect_constants->lowpass_scale);
    }
}

void audio_fx_create(Ptr<FxFilter> effect, Ptr<SynthConfig> config, Ptr<AudioHeap> heap) {
    const Ptr<EffectParameters> parameters = parameters_of(*config);
    audio_filter_header_init(effect->filter, callback<audio_fx_pull>, callback<audio_fx_source_param>,
                             FilterKind::effect);
    effect->set_param = callback<audio_fx_set_param>;
    effect->section_count = u8(parameters->section_count);
    effect->length = parameters->length;
    effect->sections = allocate<DelaySection>(heap, effect->section_count);
    effect->line = allocate<s16>(heap, effect->length);
    effect->write_position = effect->line;
    fill_memory(effect->line.value().address, 0, 2 * effect->length);
    for (u32 i = 0; i < effect->section_count; ++i)
        create_section(effect->sections[i], parameters->sections()[i], config->output_rate, heap);
}

// --- the delay line --------------------------------------------------------------------------------------------------

/// Adds the one or two pieces that a stretch of the ring consists of. What follows may mix the whole stretch, so its
/// length is in use again afterwards.
static Ptr<AudioCommand> transfer(Ptr<FxFilter> effect, Ptr<s16> position, s32 place, s32 samples,
                                  Ptr<AudioCommand> end, auto add_piece) {
    if (position < effect->line) position += effect->length;
    const s32 before_end = std::min(samples, effect->line + effect->length - position);
    end = add_piece(end, audio::physical(position), place, 2 * before_end);
    if (before_end < samples)
        end = add_piece(end, audio::physical(effect->line.value()), place + 2 * before_end, 2 * (samples - before_end));
    return append(end, {audio::use_length(2 * samples)});
}

Ptr<AudioCommand> audio_delay_save(Ptr<FxFilter> effect, Ptr<s16> position, s32 place, s32 samples,
                                   Ptr<AudioCommand> end) {
    return transfer(effect, position, place, samples, end, [](Ptr<AudioCommand> end, u32 to, s32 from, s32 bytes) {
        return append(end, {audio::use_buffers(0, from, bytes), audio::save(to)});
    });
}

Ptr<AudioCommand> audio_delay_load(Ptr<FxFilter> effect, Ptr<s16> position, s32 place, s32 samples,
                                   Ptr<AudioCommand> end) {
    return transfer(effect, position, place, samples, end, [](Ptr<AudioCommand> end, u32 from, s32 to, s32 bytes) {
        return append(end, {audio::use_buffers(to, 0, bytes), audio::load(from)});
    });
}

float audio_fx_modulation(Ptr<DelaySection> section, s32 samples) {
    const ModulationConstants& constants = *modulation_constants;
    section->modulation_phase += section->modulation_step * float(samples);
    if (section->modulation_phase > constants.last_phase)
        section->modulation_phase = float(section->modulation_phase - constants.phases);
    return section->modulation_depth * float(std::abs(section->modulation_phase) - constants.centre);
}

Ptr<AudioCommand> audio_delay_output_tap(Ptr<FxFilter> effect, Ptr<DelaySection> section, s32 place, s32 samples,
                                         Ptr<AudioCommand> end) {
    const Ptr<ResamplerFilter> resampler = section->resampler;
    const Ptr<s16> tap = effect->write_position - section->output_tap;
    if (!resampler) return audio_delay_load(effect, tap, place, samples, end);

    // A tap that moves reads faster or slower than the line is written.
    const float way = audio_fx_modulation(section, samples) / float(u32(section->output_tap - section->input_tap));
    const float slower = float(to_s32(way * 32768.0f)) / 32768.0f;
    const float ratio = float(modulation_constants->unchanged_pitch - slower);
    const float needed = float(samples) * ratio + resampler->fraction;
    const s32 whole = to_s32(needed);
    resampler->fraction = needed - float(whole);

    const Ptr<s16> position = tap + section->modulated_by;
    const s32 before = position.address / 2 % 4; // transfers begin at whole 8 bytes
    end = audio_delay_load(effect, position - before, modulated_tap, whole + before, end);
    end = append(end, {audio::use_buffers(modulated_tap + 2 * before, place, 2 * samples),
                       audio::resample(resampler->first, to_s32(ratio * 32768.0f), resampler->state)});
    resampler->first = 0;
    section->modulated_by += whole - samples;
    return end;
}

Ptr<AudioCommand> audio_lowpass_commands(Ptr<LowpassFilter> lowpass, s32 place, s32 samples, Ptr<AudioCommand> end) {
    end = append(end, {audio::use_buffers(place, place, 2 * samples), audio::load_table(lowpass->coefficients, 32),
                       audio::filter(lowpass->first, lowpass->gain, lowpass->state)});
    lowpass->first = 0;
    return end;
}

// --- the effect ------------------------------------------------------------------------------------------------------

Ptr<AudioCommand> audio_fx_pull(Ptr<AudioFilter> filter, Ptr<s16> place, s32 samples, s32 time, Ptr<AudioCommand> end) {
    constexpr s32 half_power = 0x5A82, whole = 0x7FFF;
    const auto effect = filter.as<FxFilter>();
    const Ptr<AudioFilter> source = filter->source;
    const Ptr<s16> now = effect->write_position;
    const s32 bytes = 2 * samples;

    // Both sides go into the line as one. The left side is there already, so it is brought down to its share.
    end = source->pull(source, place, samples, time, end);
    end = append(end, {audio::use_length(bytes), audio::mix(half_power - whole, aux_left, aux_left),
                       audio::mix(half_power, aux_right, aux_left)});
    end = audio_delay_save(effect, now, aux_left, samples, end);
    end = append(end, {audio::clear(aux_right, bytes)});

    s32 in = first_work, out = second_work;
    Ptr<s16> reusable;
    for (u32 i = 0; i < effect->section_count; ++i) {
        const Ptr<DelaySection> section = effect->sections + i;
        const Ptr<s16> input = now - section->input_tap, output = now - section->output_tap;
        if (input == reusable) std::swap(in, out);
        else end = audio_delay_load(effect, input, in, samples, end);
        end = audio_delay_output_tap(effect, section, out, samples, end);

        if (section->feed_forward != 0) {
            end = append(end, {audio::mix(section->feed_forward, in, out)});
            if (!section->resampler && !section->lowpass) end = audio_delay_save(effect, output, out, samples, end);
        }
        if (section->feedback != 0) {
            end = append(end, {audio::mix(section->feedback, out, in)});
            end = audio_delay_save(effect, input, in, samples, end);
        }
        if (section->lowpass) end = audio_lowpass_commands(section->lowpass, out, samples, end);
        if (!section->resampler) end = audio_delay_save(effect, output, out, samples, end);
        if (section->gain != 0) end = append(end, {audio::mix(section->gain, out, aux_right)});
        reusable = now + section->output_tap; // so only a section without any delay leaves its output to the next
    }

    const Ptr<s16> next = now + samples;
    effect->write_position = next > effect->line + effect->length ? next - effect->length : next;
    return append(end, {audio::move(aux_right, aux_left, bytes)});
}

extern const std::span<const RoutineEntry> sound_effect_routines{
    routines<audio_fx_create, audio_fx_source_param, audio_fx_pull, audio_fx_set_param, audio_lowpass_init,
             audio_lowpass_commands, audio_delay_save, audio_delay_load, audio_delay_output_tap, audio_fx_modulation>};

} // namespace game
