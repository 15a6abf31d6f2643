/*
 * Moves a voice's volumes along exponential ramps and mixes the voice into the main and aux
 * buffers. Events wait in a queue; a pull cuts its samples at their times, mixes the piece before
 * an event with the old settings and then applies it. A change of volume, pan or effect mix first
 * settles the running ramps at their present volumes and sets the first flag, which makes the next
 * piece compute new ramps. The ramp arithmetic works with a factor for each eight samples, held as
 * a whole part and a 16-bit fraction.
 */
#include "game/sound/unused_library/envelope_mixer.hpp"
#include "game/sound/unused_library/sub_frame.hpp"
#include "game/sound/unused_library/synth_driver.hpp"

#include <algorithm>
#include <cmath>

namespace game {

// --- volumes ---------------------------------------------------------------------------------------------------------

static double split(double value, const MantissaConstants& constants, s32& exponent) {
    exponent = 0;
    // Doubling would never bring 0 up to the lowest mantissa, so it has to leave before the loops.
    if (value == 0) return 0;
    double mantissa = std::abs(value);
    // At most one of the two loops runs. For a range from 0.5 to below 1, 6 is halved three times
    // to 0.75 with exponent 3, and 0.1 is doubled three times to 0.8 with exponent -3.
    for (; mantissa >= constants.limit; ++exponent) mantissa *= constants.half;
    for (; mantissa < constants.lowest; --exponent) mantissa += mantissa;
    return value < 0 ? -mantissa : mantissa;
}

double audio_frexp(double value, Ptr<s32> exponent) {
    s32 power;
    const double mantissa = split(value, *mantissa_constants, power);
    *exponent = power;
    return mantissa;
}

// The shift uses just the low five bits of the exponent, so 32 would act like 0. Within the range,
// 3 with exponent 2 gives 12.
double audio_ldexp(double value, s32 exponent) { return exponent == 0 ? value : value * double(1 << (exponent & 31)); }

s16 audio_ramp_rate(double start, double target, s32 samples, Ptr<u16> fraction) {
    // No time for a ramp: the greatest factor upwards or 0 downwards takes the volume to its
    // target at once. This also keeps the division below from a zero.
    if (samples == 0) {
        *fraction = target >= start ? 0xFFFF : 0;
        return target >= start ? 0x7FFF : 0;
    }
    const RampConstants& constants = *ramp_constants;
    const double share = constants.one / samples;
    // A ratio needs two positive volumes, since 0 has no logarithm; a ramp to silence therefore
    // aims at the constant one.
    if (constants.one > target) target = constants.one;
    if (start <= 0) start = constants.one;

    s32 exponent;
    const double mantissa = split(target / start, *constants.mantissa, exponent);
    // The logarithm of the ratio is the exponent plus a table value for the mantissa. In
    // sixteenths, a mantissa of 0.75 is 12 and so entry 4; the 8 is taken off because mantissas
    // begin at 0.5.
    const double logarithm = constants.logarithms[to_s32(constants.logarithms_per_one * mantissa) - 8] + exponent;

    // e^x, as (1 + x / n)^n
    double factor = constants.natural_logarithm_of_two * logarithm / constants.step_divisor + constants.unchanged;
    double rate = constants.unchanged;
    // Raises the factor by squaring, one bit of the count at a time. The count is the steps' share
    // for one sample, so the result is the change from one sample to the next.
    for (u32 steps = to_u32(constants.steps * share); steps != 0; steps >>= 1, factor *= factor)
        if (steps & 1) rate *= factor;
    // Squaring three times gives the eighth power. Going from 100 to 200 in 800 samples takes a
    // factor of about 1.00696 for each eight, so the whole part is 1 and the fraction about 456.
    for (u32 i = 0; i < 3; ++i) rate *= rate; // for eight samples

    const s16 whole = to_s16(rate);
    *fraction = to_u16(constants.fraction_scale * (rate - whole));
    return whole;
}

float audio_ramp_volume(float volume, s32 samples, s16 rate, u16 fraction) {
    // Puts whole part and fraction together again, then raises the factor to the number of full
    // eights; a rest of up to seven samples does not count. A factor of 1.00696 over 800 samples
    // is applied 100 times and about doubles the volume.
    float factor = float(fraction + rate * 65536) / 65536.0f, change = 1;
    for (u32 steps = u32(samples >> 3); steps != 0; steps >>= 1, factor *= factor)
        if (steps & 1) change *= factor;
    return change * volume;
}

// Gains and volume are fractions of 32768, so the product is shifted back by 15. The pan is an
// index and must be from 0 to 127.
static s16 volume_at(const EnvmixerFilter& mixer, s32 pan) { return s16(pan_gains[pan] * mixer.volume >> 15); }

static void aim(const EnvmixerFilter& mixer) {
    mixer.left->target = volume_at(mixer, mixer.pan);
    mixer.right->target = volume_at(mixer, 127 - mixer.pan);
}
static void jump_to_target(const EnvmixerFilter& mixer) {
    aim(mixer);
    mixer.left_volume = mixer.left->target;
    mixer.right_volume = mixer.right->target;
}

static s16 ramped(s16 volume, const EnvmixerFilter& mixer, const VolumeRamp& ramp) {
    return to_s16(audio_ramp_volume(volume, mixer.ramp_position, ramp.rate, ramp.fraction));
}

/// Gives up the ramps where they are, so that new ones can begin there.
static void settle(const EnvmixerFilter& mixer) {
    // Within a ramp, the volume is worked out from its starting volume and the samples since.
    // After it, the target is recomputed from the present volume and pan, so settle has to run
    // before either of them is changed.
    if (mixer.ramp_position < mixer.ramp_length) {
        mixer.left_volume = ramped(mixer.left_volume, mixer, *mixer.left);
        mixer.right_volume = ramped(mixer.right_volume, mixer, *mixer.right);
    } else {
        jump_to_target(mixer);
        mixer.ramp_position = mixer.ramp_length;
    }
    if (mixer.left_volume == 0) mixer.left_volume = 1; // no factor leads away from 0
    if (mixer.right_volume == 0) mixer.right_volume = 1;
    // Makes the next piece compute its ramps from the volumes just found.
    mixer.first = 1;
}

static void set_volume(const EnvmixerFilter& mixer, s32 volume, s32 ramp_length) {
    mixer.ramp_position = 0;
    mixer.ramp_length = ramp_length;
    // Squares the volume as a fraction of 32768: half, 0x4000, becomes a quarter, 0x2000. The
    // first flag is left to the callers, without which no new ramp would begin.
    mixer.volume = s16(volume * volume >> 15);
}
static void set_effect_mix(const EnvmixerFilter& mixer, s32 amount) {
    // Both the amount and its mirror are indices, so it has to be from 0 to 127.
    mixer.dry = pan_gains[amount];
    mixer.wet = pan_gains[127 - amount];
}

// --- the filter ------------------------------------------------------------------------------------------------------

void audio_envmixer_create(Ptr<EnvmixerFilter> mixer, Ptr<AudioHeap> heap) {
    audio_filter_header_init(mixer->filter, callback<audio_envmixer_pull>, callback<audio_envmixer_param>,
                             FilterKind::envelope_mixer);
    mixer->state = allocate<u8>(heap, 80);
    // Volumes and targets start at 1, not 0, because a ramp multiplies. The first piece makes its
    // ramps anew, and nothing is pulled until a start sets the running flag.
    mixer->first = 1;
    mixer->running = 0;
    mixer->pan = 0;
    mixer->volume = 1;
    mixer->left_volume = 1;
    mixer->right_volume = 1;
    mixer->dry = 0;
    mixer->wet = 0;
    for (const VolumeRamp* ramp : {&*mixer->left, &*mixer->right}) {
        ramp->rate = 1;
        ramp->fraction = 0;
        ramp->target = 1;
    }
    mixer->ramp_position = 0;
    mixer->ramp_length = 0;
    mixer->first_event = null;
    mixer->last_event = null;
    mixer->unused = 0;
}

s32 audio_envmixer_param(Ptr<AudioFilter> filter, SoundChange change, u32 value) {
    const auto mixer = filter.as<EnvmixerFilter>();
    switch (change) {
    // A new source is kept here and not handed down the chain, unlike the changes that leave the
    // switch by a break.
    case SoundChange::source: filter->source = Ptr<AudioFilter>(value); return 0;
    case SoundChange::add_event: {
        const Ptr<UpdateEvent> event(value);
        // Events are appended without sorting, and the pull looks just at the first, so they have
        // to be added in order of time.
        if (mixer->last_event) mixer->last_event->next = event;
        else mixer->first_event = event;
        mixer->last_event = event;
        return 0;
    }
    case SoundChange::reset:
        mixer->first = 1;
        mixer->running = 0;
        mixer->volume = 1;
        break;
    case SoundChange::start: mixer->running = 1; break;
    default: break;
    }
    if (filter->source) filter->source->change(filter->source, change, value);
    return 0;
}

static void start(Ptr<EnvmixerFilter> mixer, s16 unity_pitch, u32 wave) {
    // The changes pass through to the source, which needs its wave before it is started.
    if (unity_pitch) audio_envmixer_param(mixer->filter, SoundChange::unity_pitch, 0);
    audio_envmixer_param(mixer->filter, SoundChange::wave_table, wave);
    audio_envmixer_param(mixer->filter, SoundChange::start, 0);
}

static void start_with_settings(Ptr<EnvmixerFilter> mixer, const UpdateEvent& event) {
    start(mixer, event.unity_pitch, event.wave.value().address);
    mixer->first = 1;
    set_volume(*mixer, event.volume, event.start_ramp_length);
    mixer->pan = event.pan;
    set_effect_mix(*mixer, event.effect_mix);
    // Volume and pan must be set by now, as jump_to_target computes from them. With a ramp the
    // voice fades in from 1, the lowest volume that can grow; without one it begins at full level.
    if (mixer->ramp_length != 0) mixer->left_volume = mixer->right_volume = 1;
    else jump_to_target(*mixer);
    if (mixer->filter->source) mixer->filter->source->change(mixer->filter->source, SoundChange::pitch, event.value);
}

static void apply(Ptr<EnvmixerFilter> mixer, const UpdateEvent& event) {
    switch (event.change) {
    case SoundChange::release_voice: {
        // For this event the value is the address of the voice itself.
        const Ptr<PhysVoice> voice(event.value);
        voice->offset = 0;
        audio_voice_release(synth_driver, voice);
        break;
    }
    case SoundChange::start_sound: start_with_settings(mixer, event); break;
    case SoundChange::start_wave: start(mixer, event.unity_pitch, event.value); break;
    case SoundChange::stop: audio_envmixer_param(mixer->filter, SoundChange::reset, 0); break;
    case SoundChange::volume:
        // Settling comes first in these three cases, while the mixer still holds the settings that
        // the old ramp was made for.
        settle(*mixer);
        set_volume(*mixer, event.value, event.ramp_length);
        break;
    case SoundChange::pan:
        settle(*mixer);
        mixer->pan = s16(event.value);
        break;
    case SoundChange::effect_mix:
        settle(*mixer);
        set_effect_mix(*mixer, event.value);
        break;
    default: audio_envmixer_param(mixer->filter, event.change, event.value);
    }
}

/// Whether the voice is silent until the event.
static bool begins_or_ends(SoundChange change) {
    return change == SoundChange::release_voice || change == SoundChange::start_sound ||
           change == SoundChange::start_wave;
}

Ptr<AudioCommand> audio_envmixer_pull(Ptr<AudioFilter> filter, Ptr<s16>, s32 samples, s32 time, Ptr<AudioCommand> end) {
    const auto mixer = filter.as<EnvmixerFilter>();
    const Local<s16> input, output;
    s32 reached = time;
    // With 184 samples from time 1000 and events at 1050 and 1100, the pieces are 50, 50 and 84
    // samples. An event exactly at the end still happens in this pull; later ones wait.
    while (const Ptr<UpdateEvent> event = mixer->first_event) {
        const s32 before = std::max(0, event->time - reached); // what comes late happens at once
        if (before > samples) break;
        reached += before;

        // For a start or release the piece is skipped, yet the output offset below still moves on,
        // so what follows lands at the right time.
        if (!begins_or_ends(event->change)) end = audio_envmixer_subframe(mixer, input, output, before, time, end);
        apply(mixer, *event);
        samples -= before;
        *output += 2 * before;

        // The link is read before the event is freed. An emptied queue must also forget its last
        // event, or the next one would be hung onto a freed one.
        mixer->first_event = event->next;
        if (!mixer->first_event) mixer->last_event = null;
        audio_update_free(event);
    }
    end = audio_envmixer_subframe(mixer, input, output, samples, time, end);
    // A finished ramp rests exactly at its length, so the position does not grow for as long as
    // the voice plays.
    if (mixer->ramp_length < mixer->ramp_position) mixer->ramp_position = mixer->ramp_length;
    return end;
}

/// Makes the way from a volume to the ramp's target; returns its rate as one number.
static u32 make_ramp(const EnvmixerFilter& mixer, const VolumeRamp& ramp, s16 volume) {
    const Local<u16> fraction;
    // The rate is kept in the ramp too, since settle later needs it to find how far the volume has
    // come.
    ramp.rate = audio_ramp_rate(volume, ramp.target, mixer.ramp_length, fraction);
    ramp.fraction = *fraction;
    return u32(ramp.rate) << 16 | ramp.fraction;
}

Ptr<AudioCommand> audio_envmixer_subframe(Ptr<EnvmixerFilter> mixer, Ptr<s16> input, Ptr<s16> output, s32 samples,
                                          s32 time, Ptr<AudioCommand> end) {
    if (samples == 0 || mixer->running != 1) return end;
    const Ptr<AudioFilter> source = mixer->filter->source;
    // The source leaves in the input where its samples begin, so the buffers can be named just
    // after its pull.
    end = source->pull(source, input, samples, time, end);
    end = append(end, {audio::use_buffers(*input, main_left + *output, 2 * samples),
                       audio::use_voice_outputs(main_right + *output, aux_left + *output, aux_right + *output)});

    const bool new_volumes = mixer->first != 0;
    // The targets have to be aimed before the ramps are made. The volumes sent here stay in the
    // mixer as the ramp's start; later pieces go on from the saved state instead.
    if (new_volumes) {
        mixer->first = 0;
        aim(*mixer);
        const u32 left_rate = make_ramp(*mixer, *mixer->left, mixer->left_volume);
        const u32 right_rate = make_ramp(*mixer, *mixer->right, mixer->right_volume);
        end = append(end,
                     {audio::left_volume(mixer->left_volume), audio::right_volume(mixer->right_volume),
                      audio::left_ramp(mixer->left->target, left_rate),
                      audio::right_ramp(mixer->right->target, right_rate), audio::effect_mix(mixer->dry, mixer->wet)});
    }
    *input += 2 * samples;
    mixer->ramp_position += samples;
    return append(end, {audio::mix_voice(new_volumes, mixer->state)});
}

extern const std::span<const RoutineEntry> envelope_mixer_routines{
    routines<audio_envmixer_create, audio_envmixer_param, audio_envmixer_pull, audio_envmixer_subframe, audio_ramp_rate,
             audio_ramp_volume, audio_frexp, audio_ldexp>};

} // namespace game
