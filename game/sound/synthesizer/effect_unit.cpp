/*
 * Runs the effect for a sub-frame and loads the presets it works from. fx_new_presets allocates
 * memory for the largest preset, up to a cap on the line, and fx_load_preset fills the same memory
 * again at each change. fx_pull has the voices mixed, writes their mono sum into the line, takes
 * it through the sections in order and adds up their outputs. The write position and the first
 * flags carry over from one sub-frame to the next.
 */
#include "game/sound/synthesizer/effect_unit.hpp"
#include "game/sound/synthesizer/frame.hpp"
#include "game/sound/unused_library/effect.hpp"

#include <algorithm>
#include <cstdio>

namespace game {

// --- presets ---------------------------------------------------------------------------------------------------------

static s32 highest_in_presets(auto value_of) {
    // Stops at the first entry that is not usable, so presets behind it do not count; without any
    // the result is 0.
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
static s32 longest_line() {
    constexpr s32 most_samples = 0x4000; // the voices need what is left of the game's heap
    return std::min(std::max(fx_presets_max_length(), length_of(game_effect)), most_samples);
}

/// Whether the memory that all presets share is enough, with every tap in the line.
static bool has_room_for(Ptr<EffectParameters> parameters) {
    const s32 section_count = sections_of(parameters), length = length_of(parameters);
    if (section_count < 0 || section_count > most_sections()) return false;
    // A line shorter than a sub-frame could wrap more than once in a stretch, and find_stretch
    // knows only two pieces.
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
        // A length of 0 makes fx_pull clear its output instead of touching the line.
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
        // set_section fills in these records but not their state pointers. As all sections share
        // the two records, the last cutoff set holds for every section that has a filter.
        if (resampler) resampler->state = effect_memory->resampler_state;
        if (lowpass) lowpass->state = effect_memory->lowpass_state;
        set_section(effect.sections[i], section, synthesizer->output_rate, preset_depth_scale, resampler, lowpass);
        if (lowpass) audio_lowpass_init(lowpass);
    }
}

s32 synth_set_fx_preset(s32 preset) {
    if (preset < 0 || preset >= std::min<s32>(effect_preset_count, effect_presets.count)) return 1;
    const Ptr<EffectParameters> parameters = effect_presets[u32(preset)];
    if (!is_usable(parameters)) return 1;
    // A lack of room does not show in the result: it is still 0, with the effect silent.
    fx_load_preset(parameters);
    const Ptr<EffectBus> bus = synthesizer->effect_bus;
    bus->effect->source = bus.address;
    return 0;
}

s32 fx_set_section_param(Ptr<FxFilter> effect, s32 number, Ptr<s32> value) {
    change_section(*effect, number, *value, synthesizer->output_rate, section_depth_scale);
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

void fx_new_presets(Ptr<Ptr<FxFilter>> slot, Ptr<SynthConfig> config, Ptr<AudioHeap> heap) {
    const auto effect = allocate<FxFilter>(heap);
    *slot = effect;
    effect->source = 0;                               // until a preset is chosen
    effect->set_param = callback<audio_fx_set_param>; // for mods: the game changes whole presets
    effect_memory->sections = allocate<DelaySection>(heap, most_sections());
    effect_memory->line = allocate<s16>(heap, longest_line());
    effect_memory->resampler = allocate<TapResampler>(heap);
    effect_memory->resampler_state = allocate<u8>(heap, 32);
    effect_memory->lowpass = allocate<LowpassFilter>(heap);
    effect_memory->lowpass_state = allocate<u8>(heap, 8);
    // This comes last because fx_load_preset finds the effect through the bus's first slot, and
    // its memory through effect_memory. So slot has to be that first one.
    fx_load_preset(config->custom_effect);
}

// --- a sub-frame -----------------------------------------------------------------------------------------------------

Ptr<AudioCommand> fx_save_block(Ptr<FxFilter> effect, Ptr<s16> position, s32 place, Ptr<AudioCommand> end) {
    const LineStretch stretch = find_stretch(*effect, position, sub_frame_samples);
    end = append(end, {audio::save(place, stretch.bytes, stretch.address)});
    // What does not fit before the line's end goes on at its start, taken from directly behind the
    // first piece in the buffer.
    if (stretch.rest == 0) return end;
    return append(end, {audio::save(place + stretch.bytes, stretch.rest, stretch.line)});
}

Ptr<AudioCommand> fx_load_block(Ptr<FxFilter> effect, Ptr<s16> position, s32 place, s32 samples,
                                Ptr<AudioCommand> end) {
    const LineStretch stretch = find_stretch(*effect, position, samples);
    end = append(end, {audio::load(place, stretch.bytes, stretch.address)});
    if (stretch.rest == 0) return end;
    return append(end, {audio::load(place + stretch.bytes, stretch.rest, stretch.line)});
}

Ptr<AudioCommand> fx_load_modulated(Ptr<FxFilter> effect, Ptr<DelaySection> section, s32 place, Ptr<AudioCommand> end) {
    const Ptr<TapResampler> resampler = section->resampler;
    if (!resampler)
        return fx_load_block(effect, effect->write_position - section->output_tap, place, sub_frame_samples, end);

    const ModulatedTap tap = read_modulated(*effect, section, sub_frame_samples);
    end = fx_load_block(effect, tap.position, synth_buffers::modulated_tap, tap.before + tap.samples, end);
    // The load began up to 3 samples early, so the input skips that many, at 2 bytes each. The
    // output can only be one of the two work buffers, and place tells which.
    end = append(end, {audio::resample(resampler->first, tap.pitch, synth_buffers::modulated_tap + 2 * tap.before,
                                       place != synth_buffers::first_work, resampler->state)});
    resampler->first = 0;
    return end;
}

Ptr<AudioCommand> fx_filter_block(Ptr<LowpassFilter> lowpass, s32, Ptr<AudioCommand> end) {
    // load_table also serves the code books of decode, so the 16 coefficients are loaded anew
    // before each filter command.
    end = append(end, {audio::load_table(lowpass->coefficients, 32),
                       audio::filter(lowpass->first, lowpass->gain, synth_buffers::size, lowpass->state)});
    lowpass->first = 0;
    return end;
}

Ptr<AudioCommand> fx_pull(s32 time, Ptr<AudioCommand> end) {
    using namespace synth_buffers;
    constexpr s32 half_power = 0x5A82, whole = 0x7FFF;
    end = aux_bus_pull(time, end);
    const Ptr<FxFilter> effect = synthesizer->effect_bus->effect;
    if (effect->length == 0) return append(end, {audio::clear(aux_left, 2 * size)});

    // Both sides go into the line as one. The left side is there already, so it is brought down to its share.
    const Ptr<s16> now = effect->write_position;
    // mix adds to what is there, so the left side gets a negative gain: 0x5A82 - 0x7FFF is -9597,
    // and 1000 becomes 1000 - 293 = 707.
    end =
        append(end, {audio::mix(half_power - whole, aux_left, aux_left), audio::mix(half_power, aux_right, aux_left)});
    // The line gets the new sound before any section reads, since an input tap of less than a
    // sub-frame reaches into it.
    end = fx_save_block(effect, now, aux_left, end);
    // The right side has been mixed in by now, and its buffer becomes the sum of the sections'
    // outputs.
    end = append(end, {audio::clear(aux_right, size)});

    s32 in = second_work, out = first_work;
    Ptr<s16> reusable; // what a section has put into the line needs no loading
    for (u32 i = 0; i < effect->section_count; ++i) {
        const Ptr<DelaySection> section = effect->sections + i;
        const Ptr<s16> input = now - section->input_tap, output = now - section->output_tap;
        // A section that starts where the last one ended finds those samples in the other work
        // buffer, so swapping the two saves a load.
        if (input == reusable) std::swap(in, out);
        else end = fx_load_block(effect, input, in, sub_frame_samples, end);
        end = fx_load_modulated(effect, section, out, end);

        if (section->feed_forward != 0) end = append(end, {audio::mix(section->feed_forward, in, out)});
        if (section->feedback != 0) {
            // The feedback is taken after the feed-forward. With a feed_forward of 0x4000 and a
            // feedback of -0x4000, 1000 in and 0 out become 500 out, then 750 in.
            end = append(end, {audio::mix(section->feedback, out, in)});
            end = fx_save_block(effect, input, in, end);
        }
        // Damping comes after the feedback, so it reaches the output but not the input just
        // written to the line.
        if (section->lowpass) end = fx_filter_block(section->lowpass, out, end);
        const bool modulated = bool(section->resampler);
        // A modulated output was read at another pitch from a shifted place, so it is not written
        // back, and the next section has to load its input.
        if (!modulated) end = fx_save_block(effect, output, out, end);
        if (section->gain != 0) end = append(end, {audio::mix(section->gain, out, aux_right)});
        reusable = modulated ? null : output;
    }

    const Ptr<s16> next = now + sub_frame_samples;
    // With 160 samples a sub-frame and a line of 1000, position 900 moves to 60. One that lands
    // exactly on the end stays there until the next sub-frame.
    effect->write_position = next > effect->line + effect->length ? next - effect->length : next;
    return append(end, {audio::move(aux_right, aux_left, size)});
}

extern const std::span<const RoutineEntry> effect_unit_routines{
    routines<synth_set_fx_preset, fx_load_preset, fx_presets_max_sections, fx_presets_max_length, fx_set_section_param,
             synth_alloc_fx, fx_new_presets, fx_pull, fx_save_block, fx_load_block, fx_load_modulated,
             fx_filter_block>};

} // namespace game
