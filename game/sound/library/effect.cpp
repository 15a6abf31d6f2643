/*
 * Builds an effect and turns each stretch of sound that passes through it into audio commands.
 * Creation picks a parameter set, takes the sections and a silent ring from the heap, and gives a
 * section a resampler or a lowpass only where its parameters ask for one. A pull lets the source
 * add its commands first, then has delay_line::pull lead the sound through the sections, with the
 * save, load, tap and damping routines from here. Those append at `end` and return the new end.
 * The write position, the modulation and the `first` flags carry over from one pull to the next.
 */
#include "game/sound/library/effect.hpp"
#include "game/sound/library/delay_line.hpp"
#include "game/sound/library/driver.hpp"
#include "game/sound/library/sub_frame.hpp"

#include <cmath>

namespace game {

// --- parameters ------------------------------------------------------------------------------------------------------

static void set_coefficients(Ptr<LowpassFilter> lowpass, double scale) {
    // The sample before gets half the cutoff, the new one the rest of 0x4000: a cutoff of 0x4000
    // gives 0x2000 to both, a cutoff of 0 leaves the new sample all 0x4000.
    const s32 kept = lowpass->cutoff >> 1; // of the sample before
    lowpass->gain = s16(0x4000 - kept);
    for (u32 i = 0; i < 8; ++i) lowpass->coefficients[i] = 0;
    lowpass->coefficients[8] = s16(kept);
    // Coefficients 8 to 15 are what is left of an earlier sample after 1 to 8 steps: kept, kept *
    // factor, kept * factor * factor and so on. The power stays a double, so rounding one
    // coefficient doesn't carry into the next.
    const double factor = kept / scale;
    double power = factor;
    for (u32 i = 9; i < 16; ++i) {
        power *= factor;
        lowpass->coefficients[i] = to_s16(power * scale);
    }
    // The state belongs to the old coefficients, so the next filter command begins afresh.
    lowpass->first = 1;
}

void audio_lowpass_init(Ptr<LowpassFilter> lowpass) { set_coefficients(lowpass, lowpass_scale); }

// A rate of 1000 moves the phase by 2 in a second of output; at 32000 samples a second that is
// 0.0000625 per sample.
static void set_modulation_rate(const DelaySection& section, s32 rate, s32 output_rate) {
    section.modulation_step = float(2.0f * (float(rate) / 1000.0f) / double(output_rate));
}
// The depth becomes a number of samples in proportion to the distance between the taps, so both
// taps must be set before. The distance is unsigned: the output tap must not lie ahead of the
// input tap.
static void set_modulation_depth(const DelaySection& section, s32 depth, double scale) {
    section.modulation_depth = float(float(depth) / scale * u32(section.output_tap - section.input_tap));
}

void delay_line::set_section(const DelaySection& section, const SectionParameters& parameters, s32 output_rate,
                             double depth_scale, Ptr<ResamplerFilter> resampler, Ptr<LowpassFilter> lowpass) {
    section.input_tap = parameters.input_tap;
    section.output_tap = parameters.output_tap;
    section.feedback = s16(parameters.feedback);
    section.feed_forward = s16(parameters.feed_forward);
    section.gain = s16(parameters.gain);

    section.resampler = resampler;
    // Without a resampler the modulation fields stay untouched; the output tap is then read
    // without them.
    if (resampler) {
        set_modulation_rate(section, parameters.modulation_rate, output_rate);
        set_modulation_depth(section, parameters.modulation_depth, depth_scale);
        section.modulation_phase = 1;
        section.modulated_by = 0;
        resampler->fraction = 0;
        resampler->first = 1;
    }
    section.lowpass = lowpass;
    // Only the cutoff is stored here. The coefficients don't exist until the caller makes them
    // from it, as create does.
    if (lowpass) lowpass->cutoff = s16(parameters.cutoff);
}

void delay_line::change_section(Ptr<FxFilter> effect, s32 number, s32 value, s32 output_rate, double depth_scale) {
    constexpr s32 first = 2;
    if (number < first) return;
    // Number 13 is 11 after the first two, which gives section 1 and value 3, its feed_forward.
    // The section isn't compared with section_count, so the number must belong to a section that
    // exists.
    const DelaySection& section = effect->sections[(number - first) / 8];
    switch ((number - first) % 8) {
    // Taps are rounded down to whole 8 samples, 16 bytes: 325 becomes 320. The depth in samples
    // isn't computed anew when a tap moves.
    case 0: section.input_tap = value & ~7; break;
    case 1: section.output_tap = value & ~7; break;
    case 2: section.feedback = s16(value); break;
    case 3: section.feed_forward = s16(value); break;
    case 4: section.gain = s16(value); break;
    case 5:
        if (output_rate != 0) set_modulation_rate(section, value, output_rate);
        break;
    case 6: set_modulation_depth(section, value, depth_scale); break;
    case 7:
        // A section created without a cutoff has no filter, and none is made for it now. Otherwise
        // the new coefficients also restart the filter.
        if (!section.lowpass) break;
        section.lowpass->cutoff = s16(value);
        audio_lowpass_init(section.lowpass);
    }
}

s32 audio_fx_set_param(Ptr<FxFilter> effect, s32 number, Ptr<s32> value) {
    // Without a driver the rate is passed as 0, which leaves the modulation's step as it is.
    delay_line::change_section(effect, number, *value, synth_driver ? synth_driver->output_rate : 0,
                               modulation_constants->depth_scale);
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

static Ptr<ResamplerFilter> create_resampler(Ptr<AudioHeap> heap) {
    const auto resampler = allocate<ResamplerFilter>(heap);
    resampler->state = allocate<u8>(heap, 32);
    return resampler;
}
static Ptr<LowpassFilter> create_lowpass(Ptr<AudioHeap> heap) {
    const auto lowpass = allocate<LowpassFilter>(heap);
    lowpass->state = allocate<u8>(heap, 8);
    return lowpass;
}

void delay_line::create(Ptr<FxFilter> effect, Ptr<EffectParameters> parameters, s32 output_rate, double depth_scale,
                        double damping_scale, Ptr<AudioHeap> heap) {
    effect->section_count = u8(parameters->section_count);
    effect->length = parameters->length;
    effect->sections = allocate<DelaySection>(heap, effect->section_count);
    effect->line = allocate<s16>(heap, effect->length);
    effect->write_position = effect->line;
    // The taps read behind the write position from the first pull on, so the ring must hold
    // silence before anything is written. The length counts samples of 2 bytes.
    fill_memory(effect->line.value().address, 0, 2 * effect->length);
    for (u32 i = 0; i < effect->section_count; ++i) {
        const SectionParameters& section = parameters->sections()[i];
        const auto resampler = section.modulation_rate != 0 ? create_resampler(heap) : null;
        const auto lowpass = section.cutoff != 0 ? create_lowpass(heap) : null;
        set_section(effect->sections[i], section, output_rate, depth_scale, resampler, lowpass);
        // This has to follow set_section, which stores the cutoff that the coefficients are made
        // from.
        if (lowpass) set_coefficients(lowpass, damping_scale);
    }
}

void audio_fx_create(Ptr<FxFilter> effect, Ptr<SynthConfig> config, Ptr<AudioHeap> heap) {
    audio_filter_header_init(effect->filter, callback<audio_fx_pull>, callback<audio_fx_source_param>,
                             FilterKind::effect);
    effect->set_param = callback<audio_fx_set_param>;
    delay_line::create(effect, parameters_of(*config), config->output_rate, effect_constants->depth_scale,
                       effect_constants->lowpass_scale, heap);
}

// --- the delay line --------------------------------------------------------------------------------------------------

Ptr<AudioCommand> audio_delay_save(Ptr<FxFilter> effect, Ptr<s16> position, s32 place, s32 samples,
                                   Ptr<AudioCommand> end) {
    const auto save = [](Ptr<AudioCommand> end, u32 to, s32 from, s32 bytes) {
        return append(end, {audio::use_buffers(0, from, bytes), audio::save(to)});
    };
    // A stretch that crosses the end of the ring takes two saves. In a ring of 1000 samples, 184
    // samples from 900 on become 200 bytes at the end and 168 bytes at the start, the latter from
    // `place` + 200.
    end = delay_line::transfer(effect, position, place, samples, end, save);
    return append(end, {audio::use_length(2 * samples)}); // for what mixes the whole stretch
}

Ptr<AudioCommand> audio_delay_load(Ptr<FxFilter> effect, Ptr<s16> position, s32 place, s32 samples,
                                   Ptr<AudioCommand> end) {
    const auto load = [](Ptr<AudioCommand> end, u32 from, s32 to, s32 bytes) {
        return append(end, {audio::use_buffers(to, 0, bytes), audio::load(from)});
    };
    end = delay_line::transfer(effect, position, place, samples, end, load);
    // Each piece has set its own length, so the full one is restored for the commands that follow.
    return append(end, {audio::use_length(2 * samples)});
}

float audio_fx_modulation(Ptr<DelaySection> section, s32 samples) {
    const ModulationConstants& constants = *modulation_constants;
    // The phase wraps at most once per call, so a stretch must not move it further than `phases`.
    section->modulation_phase += section->modulation_step * float(samples);
    if (section->modulation_phase > constants.last_phase)
        section->modulation_phase = float(section->modulation_phase - constants.phases);
    // The absolute value folds the steadily rising phase into a line that falls until 0 and rises
    // after it.
    return section->modulation_depth * float(std::abs(section->modulation_phase) - constants.centre);
}

delay_line::ModulatedTap delay_line::read_modulated(Ptr<FxFilter> effect, Ptr<DelaySection> section, s32 samples) {
    const Ptr<ResamplerFilter> resampler = section->resampler;
    // Dividing by the distance that the depth was multiplied with turns samples back into a
    // relative change of pitch. The two taps must therefore differ.
    const float way = audio_fx_modulation(section, samples) / float(u32(section->output_tap - section->input_tap));
    const float slower = float(to_s32(way * 32768.0f)) / 32768.0f;
    const float ratio = float(modulation_constants->unchanged_pitch - slower);
    // The resampler takes in `ratio` samples for each that it puts out. With a ratio of 1.0625,
    // 160 samples need 170; a part of a sample left over is kept in `fraction` for the next
    // stretch.
    const float needed = float(samples) * ratio + resampler->fraction;
    const s32 whole = to_s32(needed);
    resampler->fraction = needed - float(whole);

    const Ptr<s16> position = effect->write_position - section->output_tap + section->modulated_by;
    // Counts the samples since the last whole 8 bytes: an address of 0x1006 gives 3, and the
    // transfer begins at 0x1000.
    const s32 before = position.address / 2 % 4;
    // The position above needs the old value. The write position will move on by `samples` while
    // `whole` were read, so adding the difference makes the next read begin just where this one
    // ends.
    section->modulated_by += whole - samples;
    return {position - before, before, whole, to_s32(ratio * 32768.0f)};
}

Ptr<AudioCommand> audio_delay_output_tap(Ptr<FxFilter> effect, Ptr<DelaySection> section, s32 place, s32 samples,
                                         Ptr<AudioCommand> end) {
    const Ptr<ResamplerFilter> resampler = section->resampler;
    if (!resampler) return audio_delay_load(effect, effect->write_position - section->output_tap, place, samples, end);

    const auto tap = delay_line::read_modulated(effect, section, samples);
    end = audio_delay_load(effect, tap.position, modulated_tap, tap.before + tap.samples, end);
    // Reading starts behind the samples that were loaded only for alignment. The length is now
    // that of the output, no longer that of the load.
    end = append(end, {audio::use_buffers(modulated_tap + 2 * tap.before, place, 2 * samples),
                       audio::resample(resampler->first, tap.pitch, resampler->state)});
    resampler->first = 0;
    return end;
}

// Filters in place. The 32 bytes are all 16 coefficients, and clearing `first` lets the next
// stretch continue from the saved state.
Ptr<AudioCommand> audio_lowpass_commands(Ptr<LowpassFilter> lowpass, s32 place, s32 samples, Ptr<AudioCommand> end) {
    end = append(end, {audio::use_buffers(place, place, 2 * samples), audio::load_table(lowpass->coefficients, 32),
                       audio::filter(lowpass->first, lowpass->gain, lowpass->state)});
    lowpass->first = 0;
    return end;
}

// --- the effect ------------------------------------------------------------------------------------------------------

namespace {
struct LibraryEffect {
    // The members share their names with the outer constants, so `game::` is needed to reach
    // those.
    static constexpr s32 first_work = game::first_work, second_work = game::second_work;
    static constexpr s32 aux_left = game::aux_left, aux_right = game::aux_right;
    static constexpr auto *save = audio_delay_save, *load = audio_delay_load;
    static constexpr auto* load_output = audio_delay_output_tap;
    static constexpr auto* damp = audio_lowpass_commands;

    /// Only a section without any delay leaves its output to the next.
    static Ptr<s16> reusable_input(Ptr<s16> now, Ptr<DelaySection> section) { return now + section->output_tap; }
};
} // namespace

Ptr<AudioCommand> audio_fx_pull(Ptr<AudioFilter> filter, Ptr<s16> place, s32 samples, s32 time, Ptr<AudioCommand> end) {
    const Ptr<AudioFilter> source = filter->source;
    // The source's commands must come first, since the effect works on what they leave in the aux
    // buffers. The length is then set for the mixes that delay_line::pull begins with.
    end = source->pull(source, place, samples, time, end);
    end = append(end, {audio::use_length(2 * samples)});
    return delay_line::pull<LibraryEffect>(filter.as<FxFilter>(), samples, end);
}

extern const std::span<const RoutineEntry> sound_effect_routines{
    routines<audio_fx_create, audio_fx_source_param, audio_fx_pull, audio_fx_set_param, audio_lowpass_init,
             audio_lowpass_commands, audio_delay_save, audio_delay_load, audio_delay_output_tap, audio_fx_modulation>};

} // namespace game
