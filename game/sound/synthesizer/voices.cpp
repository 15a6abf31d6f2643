/*
 * Turns what clients ask of their voices into timed events and decides which physical voice each
 * client gets. The setters all go through `change`, which does nothing without a physical voice;
 * otherwise an event is allocated, stamped with a time on the sample clock and handed to the
 * physical voice. Allocation ties the two voices together by `owner` and `physical`, so it has to
 * come before the first start or setting.
 */
#include "game/sound/synthesizer/voices.hpp"
#include "game/sound/synthesizer/physical_voice.hpp"

#include <algorithm>

namespace game {

// --- changes ---------------------------------------------------------------------------------------------------------

static void add_event(Ptr<PhysicalVoice> voice, s32 time, SoundChange change, u32 value, s32 ramp_length = 0,
                      s16 unity_pitch = 0) {
    const Ptr<UpdateEvent> event = synth_event_alloc();
    if (!event) return;
    event->time = time;
    event->change = change;
    event->unity_pitch = unity_pitch;
    event->value = value;
    event->ramp_length = ramp_length;
    pvoice_param(voice, SoundChange::add_event, event.address);
}

static void change(Ptr<VirtualVoice> voice, SoundChange change, u32 value, s32 ramp_length = 0, s16 unity_pitch = 0) {
    const Ptr<PhysicalVoice> physical = voice->physical;
    // After a theft `delay` puts the new owner's changes behind the fade of the old sound. A start
    // made at the moment of the theft gets the same time as the stop that `steal` added before it.
    if (physical)
        add_event(physical, synthesizer->client_time + physical->delay, change, value, ramp_length, unity_pitch);
}

void synth_start_voice(Ptr<VirtualVoice> voice, Ptr<WaveTable> wave) {
    change(voice, SoundChange::start_wave, wave.address, 0, voice->unity_pitch);
}
void synth_stop_voice(Ptr<VirtualVoice> voice) { change(voice, SoundChange::stop, 0); }

void synth_set_volume(Ptr<VirtualVoice> voice, s16 volume, s32 ramp_microseconds) {
    change(voice, SoundChange::volume, u32(volume), time_to_samples16(ramp_microseconds));
}
void synth_set_pan(Ptr<VirtualVoice> voice, u8 pan) { change(voice, SoundChange::pan, pan); }
void synth_set_pitch(Ptr<VirtualVoice> voice, float ratio) {
    // The event carries the float's bits, as a conversion to an integer would turn 1.5 into 1.
    change(voice, SoundChange::pitch, std::bit_cast<u32>(ratio));
}
void synth_set_fx_mix(Ptr<VirtualVoice> voice, u8 amount) {
    change(voice, SoundChange::effect_mix, std::min<u8>(amount, 127));
}

// --- physical voices -------------------------------------------------------------------------------------------------

static Ptr<PhysicalVoice> take_from(const ListNode& list) {
    const Ptr<ListNode> voice = list.next;
    if (!voice) return null;
    list_unlink(voice);
    // New voices go right behind the list's head, so those linked earlier lie further back.
    // `least_important` relies on this order.
    list_link_after(voice, synthesizer->allocated_voices);
    return voice.as<PhysicalVoice>();
}

/// The voice of the least important owner that is at most as important; the one taken first among equals.
static Ptr<PhysicalVoice> least_important(s16 priority) {
    Ptr<PhysicalVoice> found;
    for (Ptr<ListNode> node = synthesizer->allocated_voices->next; node; node = node->next) {
        const auto voice = node.as<PhysicalVoice>();
        // A voice with a delay was already stolen and is passed over.
        if (voice->delay != 0 || voice->owner->priority > priority) continue;
        // The bar sinks with each find, and an equal priority still replaces it. Asked with 5,
        // priorities 7, 5, 3, 3 lead past the 7 to the 5, then to the first 3 and finally to the
        // last.
        priority = voice->owner->priority;
        found = voice;
    }
    return found;
}

/// Fades out what the voice plays. Whatever the new owner does happens after that.
static void steal(Ptr<PhysicalVoice> voice) {
    constexpr s32 fade_length = 2 * sub_frame_samples, delay = 3 * sub_frame_samples;
    const s32 now = synthesizer->client_time;
    // From here on the old owner's calls end in `change` without effect, so they can't disturb the
    // new sound.
    voice->owner->physical = null;
    voice->delay = delay;
    // These two bypass `change`, which would add the delay and so start the fade too late.
    add_event(voice, now, SoundChange::volume, 0, fade_length);
    add_event(voice, now + delay, SoundChange::stop, 0);
}

bool synth_alloc_voice(Ptr<VirtualVoice> voice, Ptr<VoiceConfig> config) {
    voice->priority = config->priority;
    voice->unity_pitch = config->unity_pitch;
    voice->wave = null;
    voice->effect_bus = config->effect_bus;
    voice->state = 0;
    // If no voice is found this stays null, and later calls for the voice are ignored.
    voice->physical = null;

    Ptr<PhysicalVoice> physical = take_from(*synthesizer->released_voices);
    if (!physical) physical = take_from(*synthesizer->free_voices);
    if (physical) {
        // A delay left from an earlier theft would hold back each change and keep the voice from
        // being stolen.
        physical->delay = 0;
    } else {
        physical = least_important(voice->priority);
        if (!physical) return false;
        steal(physical);
    }
    // This must follow `steal`, which still needs the old owner.
    physical->owner = voice;
    voice->physical = physical;
    return true;
}

extern const std::span<const RoutineEntry> voice_routines{
    routines<synth_alloc_voice, synth_start_voice, synth_stop_voice, synth_set_volume, synth_set_pan, synth_set_pitch,
             synth_set_fx_mix>};

} // namespace game
