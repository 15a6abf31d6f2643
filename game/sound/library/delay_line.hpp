/// What the effects of both synthesizers have in common: how their sections are set, and how a sub-frame passes through
/// them. Each effect has buffers and commands of its own.
#pragma once

#include "game/sound/library/effect.hpp"

#include <algorithm>

namespace game::delay_line {

/// Sets a section from its parameters. The records are for modulation and for damping; null where it has none.
void set_section(const DelaySection& section, const SectionParameters& parameters, s32 output_rate, double depth_scale,
                 Ptr<ResamplerFilter> resampler, Ptr<LowpassFilter> lowpass);

/// Makes an effect with just the memory that it needs.
void create(Ptr<FxFilter> effect, Ptr<EffectParameters> parameters, s32 output_rate, double depth_scale,
            double damping_scale, Ptr<AudioHeap> heap);

/// Changes one value of a section; see audio_fx_set_param. Without an output rate, the modulation keeps its own.
void change_section(Ptr<FxFilter> effect, s32 number, s32 value, s32 output_rate, double depth_scale);

/// Where a modulated tap reads now: faster or slower than the line is written.
struct ModulatedTap {
    Ptr<s16> position; // transfers begin at whole 8 bytes
    s32 before;        // samples from there to the tap
    s32 samples;       // behind them
    s32 pitch;
};
ModulatedTap read_modulated(Ptr<FxFilter> effect, Ptr<DelaySection> section, s32 samples);

/// Adds the one or two pieces that a stretch of the ring consists of: add_piece(end, address, place, bytes).
inline Ptr<AudioCommand> transfer(Ptr<FxFilter> effect, Ptr<s16> position, s32 place, s32 samples,
                                  Ptr<AudioCommand> end, auto add_piece) {
    if (position < effect->line) position += effect->length;
    const s32 before_end = std::min(samples, effect->line + effect->length - position);
    end = add_piece(end, audio::physical(position), place, 2 * before_end);
    if (before_end == samples) return end;
    return add_piece(end, audio::physical(effect->line.value()), place + 2 * before_end, 2 * (samples - before_end));
}

/// Leads the aux buffers through the effect; what comes out is in both. `Unit` tells what is particular to an effect.
template <class Unit> Ptr<AudioCommand> pull(Ptr<FxFilter> effect, s32 samples, Ptr<AudioCommand> end) {
    constexpr s32 half_power = 0x5A82, whole = 0x7FFF;
    const Ptr<s16> now = effect->write_position;

    // Both sides go into the line as one. The left side is there already, so it is brought down to its share.
    end = append(end, {audio::mix(half_power - whole, Unit::aux_left, Unit::aux_left),
                       audio::mix(half_power, Unit::aux_right, Unit::aux_left)});
    end = Unit::save(effect, now, Unit::aux_left, samples, end);
    end = append(end, {audio::clear(Unit::aux_right, 2 * samples)});

    s32 in = Unit::first_work, out = Unit::second_work;
    Ptr<s16> reusable;
    for (u32 i = 0; i < effect->section_count; ++i) {
        const Ptr<DelaySection> section = effect->sections + i;
        const Ptr<s16> input = now - section->input_tap, output = now - section->output_tap;
        if (input == reusable) std::swap(in, out);
        else end = Unit::load(effect, input, in, samples, end);
        end = Unit::load_output(effect, section, out, samples, end);

        if (section->feed_forward != 0) end = append(end, {audio::mix(section->feed_forward, in, out)});
        if (section->feedback != 0) {
            end = append(end, {audio::mix(section->feedback, out, in)});
            end = Unit::save(effect, input, in, samples, end);
        }
        if (section->lowpass) end = Unit::damp(section->lowpass, out, samples, end);
        if (!section->resampler) end = Unit::save(effect, output, out, samples, end);
        if (section->gain != 0) end = append(end, {audio::mix(section->gain, out, Unit::aux_right)});
        reusable = Unit::reusable_input(now, section);
    }

    const Ptr<s16> next = now + samples;
    effect->write_position = next > effect->line + effect->length ? next - effect->length : next;
    return append(end, {audio::move(Unit::aux_right, Unit::aux_left, 2 * samples)});
}

} // namespace game::delay_line
