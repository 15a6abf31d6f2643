/*
 * Changes finished sound in place, one left and right pair at a time: it folds the sides together
 * for mono and runs a recursive filter with a history for each side. The chosen preset and set
 * give the coefficients, and the preset adds a last gain. Histories carry over from one buffer to
 * the next, so the filter runs on without a seam.
 */
#include "game/sound/output_filter.hpp"

#include "game/sound/requests.hpp"

namespace game {

void sound_output_filter(Ptr<s16> buffer, s32 samples) {
    if (!sound_any_playing()) return;
    const bool mono = output_mode == OutputMode::mono, filtered = filter_enabled != 0;
    if (!mono && !filtered) return;
    for (const Ptr<s16> end = buffer + 2 * samples; buffer != end; buffer += 2) {
        s16 left = buffer[0], right = buffer[1];
        // The sum is an int, so two samples of 32767 make 65534 and come back as 32767 without
        // overflow.
        if (mono) left = s16((left + right) >> 1);
        if (filtered) left = sound_filter_sample(left, left_filter);
        // Mono is filtered once and copied, so only left_filter moves on.
        if (mono) right = left;
        else right = sound_filter_sample(right, right_filter);
        buffer[0] = left;
        buffer[1] = right;
    }
}

s16 sound_filter_sample(s16 sample, Ptr<FilterState> state) {
    const FilterCoefficients& set = filter_presets[filter_preset][filter_set];
    const float input = set.input_gain * float(sample);
    const float output = set.inputs[0] * input + set.inputs[1] * state->inputs[0] + set.inputs[2] * state->inputs[1] +
                         set.outputs[0] * state->outputs[0] + set.outputs[1] * state->outputs[1];
    // Older values move down before the new ones overwrite them. The output is kept as it is
    // before the last gains and the clamping, so neither feeds back into the filter.
    state->inputs[1] = state->inputs[0].value();
    state->inputs[0] = input;
    state->outputs[1] = state->outputs[0].value();
    state->outputs[0] = output;

    const float result = filter_gain * (set.output_gain * output);
    if (result > loudest_sample) return 0x7FFF;
    if (result < lowest_sample) return -0x8000;
    return to_s16(result);
}

void sound_filter_reset() {
    fill_memory(left_filter.address, 0, sizeof(FilterState));
    fill_memory(right_filter.address, 0, sizeof(FilterState));
}

void sound_set_filter_enabled(u32 on) { filter_enabled = on & 1; }
u16 sound_get_filter_enabled() { return filter_enabled; }

void sound_set_filter_preset(u16 preset) {
    preset %= filter_preset_count;
    if (preset == filter_preset) return;
    // A history made with other coefficients mustn't run on into the new ones. Choosing the same
    // preset again returns above and keeps it.
    sound_filter_reset();
    filter_preset = preset;
    filter_gain = filter_preset_gains[preset].value();
}
u16 sound_get_filter_preset() { return filter_preset; }
void sound_set_filter_set(u16 set) { filter_set = set % filter_set_count; }
u16 sound_get_filter_set() { return filter_set; }

extern const std::span<const RoutineEntry> output_filter_routines{
    routines<sound_output_filter, sound_filter_sample, sound_filter_reset, sound_set_filter_enabled,
             sound_get_filter_enabled, sound_set_filter_preset, sound_get_filter_preset, sound_set_filter_set,
             sound_get_filter_set>};

} // namespace game
