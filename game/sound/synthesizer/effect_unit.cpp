#include "game/sound/synthesizer/effect_unit.hpp"
#include "game/sound/library/delay_line.hpp"
#include "game/sound/synthesizer/frame.hpp"

#include <cstdio>

namespace game {

// --- presets ---------------------------------------------------------------------------------------------------------

static s32 highest_in_presets(auto value_of) {
    s32 highest = 0;
    for (u32 i = 0; i < effect_presets.count && is_usable(effect_presets[i].value()); ++i)
        highest = std::max<s32>(highest, value_of(effect_presets[i].value()));
    return highest;
}
static s32 sections_of(Ptr<EffectParameters> parameters) { return parameters->section_count; }
static s32 length_of(Ptr<EffectParameters> parameters) { return parameters->length; }

s32 fx_presets_max_sections() { return highest_in_presets(sections_of); }
s32 fx_presets_max_length() { return highest_in_presets(length_of); }

// The effect that the game begins with needs not be a preset.
static s32 most_sections() { return std::max(fx_presets_max_sections(), sections_of(game_effect)); }
static s32 longest_line() { return std::max(fx_presets_max_length(), length_of(game_effect)); }

/// Whether the memory that all presets share is enough, with every tap in the line.
static bool has_room_for(Ptr<EffectParameters> parameters) {
    const s32 section_count = sections_of(parameters), length = length_of(parameters);
    if (section_count < 0 || section_count > most_sections()) return false;
    if (length < sub_frame_samples || length > longest_line()) return false;
    const auto is_in_line = [&](s32 tap) { return tap >= 0 && tap <= length; };
    for (s32 i = 0; i < section_count; ++i) {
        const SectionParameters& section = parameters->sections()[i];
        if (!is_in_line(section.input_tap) || !is_in_line(section.output_tap)) return false;
    }
    return true;
}

void fx_load_preset(Ptr<EffectParameters> parameters) {
    const FxFilter& effect = *synthesizer->effect_bus->effects[0].value();
    effect.sections = effect_memory->sections;
    effect.line = effect_memory->line;
    effect.write_position = effect.line;

    const s32 section_count = sections_of(parameters), length = length_of(parameters);
    if (!effect.sections || !effect.line || !has_room_for(parameters)) {
        std::fprintf(stderr, "[audio] no room for an effect of %d sections and %d samples\n", section_count, length);
        effect.section_count = 0;
        effect.length = 0;
        return;
    }
    effect.section_count = u8(section_count);
    effect.length = length;
    fill_memory(effect.line.value().address, 0, 2 * length);
    for (s32 i = 0; i < section_count; ++i) {
        const SectionParameters& section = parameters->sections()[i];
        const auto resampler = section.modulation_rate != 0 ? effect_memory->resampler.value() : null;
        const auto lowpass = section.cutoff != 0 ? effect_memory->lowpass.value() : null;
        if (resampler) resampler->state = effect_memory->resampler_state;
        if (lowpass) lowpass->state = effect_memory->lowpass_state;
        delay_line::set_section(effect.sections[i], section, synthesizer->output_rate, preset_depth_scale, resampler,
                                lowpass);
        if (lowpass) audio_lowpass_init(lowpass);
    }
}

s32 synth_set_fx_preset(s32 preset) {
    if (preset < 0 || preset >= std::min<s32>(effect_preset_count, effect_presets.count)) return 1;
    const Ptr<EffectParameters> parameters = effect_presets[u32(preset)];
    if (!is_usable(parameters)) return 1;
    fx_load_preset(parameters);
    const Ptr<EffectBus> bus = synthesizer->effect_bus;
    audio_fx_source_param(bus->effect->filter, SoundChange::source, bus.address);
    return 0;
}

s32 fx_set_section_param(Ptr<FxFilter> effect, s32 number, Ptr<s32> value) {
    delay_line::change_section(effect, number, *value, synthesizer->output_rate, section_depth_scale);
    return 0;
}

// --- creation --------------------------------------------------------------------------------------------------------

static Ptr<Ptr<FxFilter>> effect_slot(s32 number) {
    const Ptr<Ptr<FxFilter>> slots = synthesizer->effect_bus->effects;
    return slots + number;
}

Ptr<FxFilter> synth_alloc_fx(s32 slot, Ptr<SynthConfig> config, Ptr<AudioHeap> heap) {
    fx_new_presets(effect_slot(slot), config, heap);
    return *effect_slot(slot);
}
Ptr<FxFilter> synth_alloc_fx_plain(s32 slot, Ptr<SynthConfig> config, Ptr<AudioHeap> heap) {
    fx_new_builtin(effect_slot(slot), config, heap);
    return *effect_slot(slot);
}

static Ptr<FxFilter> create_effect(Ptr<Ptr<FxFilter>> slot, Ptr<AudioHeap> heap) {
    const auto effect = allocate<FxFilter>(heap);
    *slot = effect;
    effect->filter->source = null; // until a preset is chosen
    effect->set_param = callback<audio_fx_set_param>;
    return effect;
}

void fx_new_presets(Ptr<Ptr<FxFilter>> slot, Ptr<SynthConfig> config, Ptr<AudioHeap> heap) {
    create_effect(slot, heap);
    effect_memory->sections = allocate<DelaySection>(heap, most_sections());
    effect_memory->line = allocate<s16>(heap, longest_line());
    effect_memory->resampler = allocate<ResamplerFilter>(heap);
    effect_memory->resampler_state = allocate<u8>(heap, 32);
    effect_memory->lowpass = allocate<LowpassFilter>(heap);
    effect_memory->lowpass_state = allocate<u8>(heap, 8);
    fx_load_preset(config->custom_effect);
}

static Ptr<EffectParameters> builtin_parameters(const SynthConfig& config) {
    switch (config.effect) {
    case EffectKind::room: return builtin_room_effect;
    case EffectKind::hall: return builtin_hall_effect;
    case EffectKind::chorus: return builtin_chorus_effect;
    case EffectKind::flanger: return builtin_flanger_effect;
    case EffectKind::echo: return builtin_echo_effect;
    case EffectKind::custom: return config.custom_effect;
    default: return builtin_plain_effect;
    }
}

void fx_new_builtin(Ptr<Ptr<FxFilter>> slot, Ptr<SynthConfig> config, Ptr<AudioHeap> heap) {
    delay_line::create(create_effect(slot, heap), builtin_parameters(*config), config->output_rate, preset_depth_scale,
                       lowpass_scale, heap);
}

// --- a sub-frame -----------------------------------------------------------------------------------------------------

Ptr<AudioCommand> fx_save_block(Ptr<FxFilter> effect, Ptr<s16> position, s32 place, Ptr<AudioCommand> end) {
    const auto save = [](Ptr<AudioCommand> end, u32 to, s32 from, s32 bytes) {
        return append(end, {audio::save(from, bytes, to)});
    };
    return delay_line::transfer(effect, position, place, sub_frame_samples, end, save);
}

Ptr<AudioCommand> fx_load_block(Ptr<FxFilter> effect, Ptr<s16> position, s32 place, s32 samples,
                                Ptr<AudioCommand> end) {
    const auto load = [](Ptr<AudioCommand> end, u32 from, s32 to, s32 bytes) {
        return append(end, {audio::load(to, bytes, from)});
    };
    return delay_line::transfer(effect, position, place, samples, end, load);
}

Ptr<AudioCommand> fx_load_modulated(Ptr<FxFilter> effect, Ptr<DelaySection> section, s32 place, Ptr<AudioCommand> end) {
    const Ptr<ResamplerFilter> resampler = section->resampler;
    if (!resampler)
        return fx_load_block(effect, effect->write_position - section->output_tap, place, sub_frame_samples, end);

    const auto tap = delay_line::read_modulated(effect, section, sub_frame_samples);
    end = fx_load_block(effect, tap.position, synth_buffers::modulated_tap, tap.before + tap.samples, end);
    end = append(end, {audio::resample(resampler->first, tap.pitch, synth_buffers::modulated_tap + 2 * tap.before,
                                       place != synth_buffers::first_work, resampler->state)});
    resampler->first = 0;
    return end;
}

Ptr<AudioCommand> fx_filter_block(Ptr<LowpassFilter> lowpass, s32, Ptr<AudioCommand> end) {
    end = append(end, {audio::load_table(lowpass->coefficients, 32),
                       audio::filter(lowpass->first, lowpass->gain, synth_buffers::size, lowpass->state)});
    lowpass->first = 0;
    return end;
}

namespace {
struct GameEffect {
    static constexpr s32 first_work = synth_buffers::second_work, second_work = synth_buffers::first_work;
    static constexpr s32 aux_left = synth_buffers::aux_left, aux_right = synth_buffers::aux_right;
    static constexpr auto* load = fx_load_block;

    static Ptr<AudioCommand> save(Ptr<FxFilter> effect, Ptr<s16> position, s32 place, s32, Ptr<AudioCommand> end) {
        return fx_save_block(effect, position, place, end);
    }
    static Ptr<AudioCommand> load_output(Ptr<FxFilter> effect, Ptr<DelaySection> section, s32 place, s32,
                                         Ptr<AudioCommand> end) {
        return fx_load_modulated(effect, section, place, end);
    }
    static Ptr<AudioCommand> damp(Ptr<LowpassFilter> lowpass, s32 place, s32, Ptr<AudioCommand> end) {
        return fx_filter_block(lowpass, place, end);
    }

    /// What a section has put into the line needs no loading. A modulated one puts nothing there.
    static Ptr<s16> reusable_input(Ptr<s16> now, Ptr<DelaySection> section) {
        return section->resampler ? null : now - section->output_tap;
    }
};
} // namespace

Ptr<AudioCommand> fx_pull(s32 time, Ptr<AudioCommand> end) {
    end = aux_bus_pull(time, end);
    const Ptr<FxFilter> effect = synthesizer->effect_bus->effect;
    if (effect->length == 0) return append(end, {audio::clear(synth_buffers::aux_left, 2 * synth_buffers::size)});
    return delay_line::pull<GameEffect>(effect, sub_frame_samples, end);
}

extern const std::span<const RoutineEntry> effect_unit_routines{
    routines<synth_set_fx_preset, fx_load_preset, fx_presets_max_sections, fx_presets_max_length, fx_set_section_param,
             synth_alloc_fx, synth_alloc_fx_plain, fx_new_presets, fx_new_builtin, fx_pull, fx_save_block,
             fx_load_block, fx_load_modulated, fx_filter_block>};

} // namespace game
