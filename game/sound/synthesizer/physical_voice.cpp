/*
 * Turns a voice's waiting events and its settings into commands, one sub-frame per pull.
 * pvoice_pull takes the events from the front of the queue, has envmixer_pull write the sound that
 * comes before each, and then applies it. envmixer_pull gets its samples through resample_pull,
 * which asks the decoder for as many as the pitch needs. A change of volume only sets values and
 * raises `new_volumes`; the next envmixer_pull that makes sound works out the ramps and sends
 * them.
 */
#include "game/sound/synthesizer/physical_voice.hpp"
#include "game/sound/synthesizer/decoder.hpp"
#include "game/sound/synthesizer/effect_unit.hpp"

#include <algorithm>

namespace game {

void pvoice_init(Ptr<PhysicalVoice> voice, Callback<FetchSetup> set_up_fetch, Ptr<AudioHeap> heap) {
    const WaveReader& reader = *voice->reader;
    reader.decoder_state = allocate<u8>(heap, 32);
    reader.loop_state = allocate<u8>(heap, 32);
    reader.wave = null;
    reader.fetch = set_up_fetch(Ptr<u32>(Ptr<WaveReader>(voice->reader).address + reader.fetch_state.offset));
    reader.position = 0;
    reader.used = 0;
    reader.first = 1;
    reader.next = 0;

    voice->resampler_state = allocate<u8>(heap, 32);
    voice->ratio = 1;
    voice->unity = 0;
    voice->fraction = 0;
    voice->resampler_first = 1;

    voice->mixer_state = allocate<u8>(heap, 80);
    voice->pan = 0;
    voice->volume = 1;
    voice->left_volume = 1;
    voice->right_volume = 1;
    voice->dry = 0;
    voice->wet = 0;
    for (const VolumeRamp* ramp : {&*voice->left, &*voice->right}) {
        ramp->fraction = 0;
        ramp->rate = 1;
        ramp->target = 1;
    }
    voice->ramp_position = 0;
    voice->ramp_length = 0;
    // The states come uncleared from the heap. This flag and the two `first` flags make the first
    // commands start afresh instead of carrying on from them.
    voice->new_volumes = 1;

    voice->first_event = null;
    voice->last_event = null;
    voice->playing = 0;
    voice->delay = 0;
}

void pvoice_release(Ptr<PhysicalVoice> voice) {
    // The node can only be in one list, so it leaves its present one before it joins the released
    // voices.
    list_unlink(voice->node);
    list_link_after(voice->node, synthesizer->released_voices);
}

// --- pitch -----------------------------------------------------------------------------------------------------------

Ptr<AudioCommand> resample_pull(Ptr<PhysicalVoice> voice, Ptr<s16> place, Ptr<AudioCommand> end) {
    // At unity no resample command is written, so a plain move brings the decoded samples to the
    // first work buffer.
    if (voice->unity) {
        end = decoder_pull(voice, place, sub_frame_samples, end);
        return append(end, {audio::move(*place, synth_buffers::first_work, synth_buffers::size)});
    }
    // The capped ratio comes to about 65534.7 in 32768ths, which still fits 16 bits; a ratio of 2
    // would not.
    if (voice->ratio > highest_pitch) voice->ratio = 1.99996f;
    const s32 pitch = to_s32(voice->ratio * 32768.0f); // the microcode's steps, lest the two drift apart
    voice->ratio = float(pitch) / 32768.0f;
    // A sub-frame seldom needs a whole number of input samples, so the rest is carried over. At a
    // ratio of 1.09375 it needs 201.25: 201 are decoded and 0.25 is added to the next sub-frame's
    // need.
    const float needed = float(sub_frame_samples) * voice->ratio + voice->fraction;
    const s32 whole = to_s32(needed);
    voice->fraction = needed - float(whole);

    end = decoder_pull(voice, place, whole, end);
    end = append(end, {audio::resample(voice->resampler_first, pitch, *place, false, voice->resampler_state)});
    voice->resampler_first = 0;
    return end;
}

// --- volumes ---------------------------------------------------------------------------------------------------------

s16 volume_ramp_rate(double volume, double target, s32 samples, Ptr<u16> fraction) {
    // No time to ramp in: the steepest rate up or down is given, which also avoids a division by
    // 0.
    if (samples == 0) {
        *fraction = target >= volume ? 0xFFFF : 0;
        return target >= volume ? 0x7FFF : -0x8000;
    }
    volume = std::max<double>(volume, lowest_ramp_volume);
    target = std::max<double>(target, lowest_ramp_volume);
    constexpr double eight_in_65536ths = 8 * 65536; // as the microcode counts
    // The rate has 16 bits of fraction and counts per eight samples. A rise of 2000 over 184
    // samples gives about 86.96 a step, and 23 steps make up the 2000.
    const s32 rate = to_s32((target - volume) / samples * eight_in_65536ths);
    *fraction = u16(rate);
    return s16(rate >> 16);
}

s16 ramp_value_at(s16 start, s32 samples, s16 rate, u16 fraction) {
    // Only whole steps of eight samples count, and the product needs 64 bits. Rate 86 with
    // fraction 62686 over 184 samples is 23 steps, which add 1999 once the fraction is dropped.
    return s16(start + (s64(samples / 8) * (rate * 0x10000 + fraction) >> 16));
}

// Gain and volume are fractions of 0x8000, so the shift brings their product back to the same
// scale.
static s16 volume_at(const PhysicalVoice& voice, s32 pan) { return s16(equal_power_gains[pan] * voice.volume >> 15); }

static void aim(const PhysicalVoice& voice) {
    voice.left->target = volume_at(voice, voice.pan);
    voice.right->target = volume_at(voice, 127 - voice.pan);
}

static s16 ramped(s16 volume, const PhysicalVoice& voice, const VolumeRamp& ramp) {
    // Once the ramp is over the target itself is taken, because the reckoned value can end just
    // short of it.
    return voice.ramp_position < voice.ramp_length
               ? ramp_value_at(volume, voice.ramp_position, ramp.rate, ramp.fraction)
               : ramp.target;
}

/// Gives up the ramps where they are, so that new ones can begin there.
static void settle(const PhysicalVoice& voice) {
    // A side never starts a new ramp below 1.
    voice.left_volume = std::max<s16>(ramped(voice.left_volume, voice, *voice.left), 1);
    voice.right_volume = std::max<s16>(ramped(voice.right_volume, voice, *voice.right), 1);
    voice.new_volumes = 1;
}

static s32 whole_sub_frames(s32 samples) {
    // Rounds to the nearest multiple of 184, with halves going up: 91 gives 0, 92 gives 184 and
    // 300 gives 368.
    return (samples + sub_frame_samples / 2) / sub_frame_samples * sub_frame_samples;
}

static void set_volume(const PhysicalVoice& voice, s32 volume, s32 ramp_length) {
    voice.ramp_position = 0;
    voice.ramp_length = whole_sub_frames(ramp_length);
    // The volume is squared as a fraction of 0x8000, so 0x4000, a half, becomes 0x2000, a quarter.
    voice.volume = s16(volume * volume >> 15);
}
static void set_effect_mix(const PhysicalVoice& voice, u32 amount) {
    // Dry and wet read the table from opposite ends: amount 0 takes entry 0 for dry and entry 127
    // for wet. The remainder keeps the index within the 128 entries.
    voice.dry = equal_power_gains[amount % 128];
    voice.wet = equal_power_gains[127 - amount % 128];
}

static u32 make_ramp(const VolumeRamp& ramp, s16 volume, s32 length) {
    const Local<u16> fraction;
    // The rate stays in the ramp as well as in the command, so that `ramped` can later tell how
    // far the microcode has come.
    ramp.rate = volume_ramp_rate(volume, ramp.target, length, fraction);
    ramp.fraction = *fraction;
    return u32(ramp.rate) << 16 | ramp.fraction;
}

/// Whether the list has room for the voice's commands. Short loops need the most: a few for each time around.
static bool fits_list(const PhysicalVoice& voice, Ptr<AudioCommand> end) {
    constexpr s32 without_loop = 12, for_a_pass = 4, most_samples = 2 * sub_frame_samples;
    const Ptr<AudioCommand> voices_end = synthesizer->effect_bus->voices_end;
    const s32 loop_length = voice.reader->loop_end - voice.reader->loop_start;
    // A loop of 100 samples is passed up to 368 / 100 + 1 = 4 times, so the voice needs 12 + 16 =
    // 28 commands. Without a limit on the list, `voices_end` is null and every voice fits.
    const s32 needed = without_loop + (loop_length > 0 ? for_a_pass * (most_samples / loop_length + 1) : 0);
    return !voices_end || end + needed <= voices_end;
}

Ptr<AudioCommand> envmixer_pull(Ptr<PhysicalVoice> voice, Ptr<s16> place, u32, u32, Ptr<AudioCommand> end,
                                s32 samples) {
    // `samples` only says whether to make sound at all: above 0, a whole sub-frame is made. A
    // voice that doesn't fit the list is left out, and its position and ramp stand still
    // meanwhile.
    if (samples <= 0 || voice->playing != 1 || !voice->reader->wave || !fits_list(*voice, end)) return end;
    const Local<s16> input;
    *input = synth_buffers::second_work;
    end = resample_pull(voice, input, end);

    // Targets, rates and start volumes are sent only after a change. Otherwise the mixer goes on
    // from its saved state.
    const bool new_volumes = voice->new_volumes != 0;
    if (new_volumes) {
        voice->new_volumes = 0;
        aim(*voice);
        const u32 left_rate = make_ramp(*voice->left, voice->left_volume, voice->ramp_length);
        const u32 right_rate = make_ramp(*voice->right, voice->right_volume, voice->ramp_length);
        end = append(end, {audio::left_aim(voice->left->target, left_rate),
                           audio::left_start(voice->left_volume, voice->dry, voice->wet),
                           audio::right_aim(voice->right->target, right_rate)});
    }
    *place += synth_buffers::size;
    voice->ramp_position += sub_frame_samples;
    return append(end, {audio::mix_voice(new_volumes, new_volumes ? voice->right_volume : s16(0), voice->mixer_state)});
}

// --- events ----------------------------------------------------------------------------------------------------------

s32 pvoice_param(Ptr<PhysicalVoice> voice, SoundChange change, u32 value) {
    switch (change) {
    case SoundChange::add_event: {
        // The value is the event's address. Events are not sorted here, and pvoice_pull looks only
        // at the first, so they must be added in order of time; a later one in front holds up
        // those behind it.
        const Ptr<UpdateEvent> event(value);
        if (voice->last_event) voice->last_event->next = event;
        else voice->first_event = event;
        voice->last_event = event;
        return 0;
    }
    // Events that still wait stay in the queue; only the voice's own state and the decoder's are
    // reset.
    case SoundChange::reset:
        voice->new_volumes = 1;
        voice->playing = 0;
        voice->volume = 1;
        voice->ramp_length = 0;
        voice->fraction = 0;
        voice->resampler_first = 1;
        voice->unity = 0;
        return decoder_param(voice, change, value);
    case SoundChange::start: voice->playing = 1; return 0;
    default: return decoder_param(voice, change, value);
    }
}

static void start_with_settings(Ptr<PhysicalVoice> voice, const UpdateEvent& event) {
    decoder_param(voice, SoundChange::wave_table, event.wave.value().address);
    voice->unity = u16(event.unity_pitch);
    voice->ratio = std::bit_cast<float>(event.value.value());
    voice->pan = event.pan & 127;
    set_effect_mix(*voice, event.effect_mix);
    set_volume(*voice, event.volume, event.start_ramp_length);
    // This needs the pan and volume set above, and the lines below need the targets it finds.
    aim(*voice);
    const bool has_ramp = voice->ramp_length != 0;
    // With a ramp the sound rises from 1; without one it begins at its target.
    voice->left_volume = has_ramp ? s16(1) : voice->left->target;
    voice->right_volume = has_ramp ? s16(1) : voice->right->target;
    voice->new_volumes = 1;
    voice->playing = 1;
}

static void apply(Ptr<PhysicalVoice> voice, const UpdateEvent& event) {
    switch (event.change) {
    case SoundChange::release_voice:
        voice->delay = 0;
        pvoice_release(voice);
        break;
    case SoundChange::pitch: voice->ratio = std::bit_cast<float>(event.value.value()); break;
    case SoundChange::unity_pitch: voice->unity = 1; break;
    case SoundChange::start_sound: start_with_settings(voice, event); break;
    case SoundChange::start_wave:
        voice->unity = u16(event.unity_pitch);
        decoder_param(voice, SoundChange::wave_table, event.value);
        voice->playing = 1;
        break;
    case SoundChange::stop: pvoice_param(voice, SoundChange::reset, 0); break;
    case SoundChange::volume:
        // `settle` reads the old ramp's position and length, which set_volume then overwrites.
        settle(*voice);
        set_volume(*voice, s32(event.value), event.ramp_length);
        break;
    case SoundChange::pan:
        settle(*voice);
        voice->pan = event.value & 127;
        break;
    case SoundChange::effect_mix:
        settle(*voice);
        set_effect_mix(*voice, event.value);
        break;
    default: pvoice_param(voice, event.change, event.value);
    }
}

/// Whether the voice is silent until the event.
static bool begins_or_ends(SoundChange change) {
    return change == SoundChange::release_voice || change == SoundChange::start_sound ||
           change == SoundChange::start_wave;
}

Ptr<AudioCommand> pvoice_pull(Ptr<PhysicalVoice> voice, s32 time, Ptr<AudioCommand> end) {
    const Local<s16> place;
    s32 remaining = sub_frame_samples;
    while (const Ptr<UpdateEvent> event = voice->first_event) {
        // An event 50 samples ahead rounds to 0 and is applied before this sub-frame's sound. One
        // 100 ahead rounds to 184 and is applied after it, and one 300 ahead rounds to 368 and
        // waits.
        s32 before = std::max(0, whole_sub_frames(event->time - time)); // what comes late happens at once
        if (before > remaining) break;
        if (event->change == SoundChange::stop) { // what is heard fades out within a whole sub-frame
            // With no samples left there is no room for the fade, so the stop waits for the next
            // sub-frame, unless the reader is still at position 0.
            if (remaining == 0 && voice->reader->position != 0) break;
            // The fade takes all that remains, even if the stop is due only at the sub-frame's
            // end. The ramp to 0 is written by the envmixer_pull below, before `apply` resets the
            // voice.
            before = remaining;
            settle(*voice);
            set_volume(*voice, 0, sub_frame_samples);
        }
        if (!begins_or_ends(event->change)) end = envmixer_pull(voice, place, 0, 0, end, before);
        apply(voice, *event);
        remaining -= before;
        time += before;

        // The next event has to be read before this one is freed, since the free list uses the
        // same link. Clearing `last_event` keeps a later event from being hung onto a freed one.
        voice->first_event = event->next;
        if (!voice->first_event) voice->last_event = null;
        synth_event_free(event);
    }
    end = envmixer_pull(voice, place, 0, 0, end, remaining);
    // Holding the position at the ramp's length keeps it from growing for as long as the voice
    // plays.
    if (voice->ramp_length < voice->ramp_position) voice->ramp_position = voice->ramp_length;
    return end;
}

extern const std::span<const RoutineEntry> physical_voice_routines{
    routines<pvoice_init, pvoice_release, pvoice_param, pvoice_pull, envmixer_pull, resample_pull, volume_ramp_rate,
             ramp_value_at>};

} // namespace game
