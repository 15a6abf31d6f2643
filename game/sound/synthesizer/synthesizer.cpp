/*
 * Sets up the synthesizer's record, buses, voices and events from one heap, and keeps its clients,
 * its free events and the conversion of time to samples. synth_init sets the global pointers
 * first, because synth_new and its helpers work through them. Nothing goes back to the heap:
 * voices and events are used again by way of lists. synth_close clears the two pointers that
 * synth_init checks, so that a synthesizer can be created again.
 */
#include "game/sound/synthesizer/synthesizer.hpp"
#include "game/sound/synthesizer/effect_unit.hpp"
#include "game/sound/synthesizer/frame.hpp"
#include "game/sound/synthesizer/physical_voice.hpp"
#include "game/system/os_shorthand.hpp"

namespace game {

// --- creation --------------------------------------------------------------------------------------------------------

void synth_config_use_game_fx(Ptr<SynthConfig> config) {
    config->effect = EffectKind::custom;
    config->custom_effect = game_effect;
}

void synth_init(Ptr<Synthesizer> globals, Ptr<SynthConfig> config) {
    if (audio_globals) return;
    audio_globals = globals;
    if (synthesizer) return;
    synth_config_use_game_fx(config);
    synthesizer = globals;
    synthesizer_copy = globals;
    synth_new(config);
}

void synth_close() {
    if (!audio_globals) return;
    // The clients are reached through `synthesizer`, so they must go before it becomes null.
    synth_clear_clients();
    audio_globals = null;
    synthesizer = null;
}

void synth_clear_clients() { synthesizer->clients = null; }

void synth_new(Ptr<SynthConfig> config) {
    const Ptr<AudioHeap> heap = config->heap;
    const s32 voice_count = config->voice_count;
    const Synthesizer& synth = *synthesizer.value();
    synth.clients = null;
    synth.client_time = 0;
    synth.time = 0;
    synth.voice_count = voice_count;
    // With 0, audio_frame leaves `voices_end` null and no voice is turned away for want of room.
    synth.list_capacity = 0;
    synth.longest_sub_frame = sub_frame_samples;
    synth.output_rate = config->output_rate;
    synth.effect_bus_count = 1;
    synth.output = 0;
    synth.set_up_fetch = config->set_up_fetch;

    const auto bus = allocate<EffectBus>(heap);
    synth.effect_bus = bus;
    bus->voices_end = null;
    bus->source_count = 0;
    bus->capacity = voice_count;
    bus->sources = allocate<Ptr<PhysicalVoice>>(heap, voice_count);
    bus->effect = null;
    synth.main_bus = allocate<MainBus>(heap);
    if (config->effect != EffectKind::none) {
        bus->effect = synth_alloc_fx(0, config, heap);
        synth.main_bus->pull = callback<fx_pull>;
    } else {
        // Without an effect the main bus pulls the voices directly, and what they put into the aux
        // buffers is mixed in as it is.
        synth.main_bus->pull = callback<aux_bus_pull>;
    }

    for (const ListNode* list : {&*synth.free_voices, &*synth.allocated_voices, &*synth.released_voices})
        list->next = list->previous = null;
    const auto voices = allocate<PhysicalVoice>(heap, voice_count);
    for (Ptr<PhysicalVoice> voice = voices; voice < voices + voice_count; ++voice) {
        list_link_after(voice->node, synth.free_voices);
        voice->owner = null;
        pvoice_init(voice, config->set_up_fetch, heap);
        // Every voice is a source of the bus from the start, whether it is free or in use. One
        // that isn't playing adds no commands, but its events are still looked at.
        bus->sources[bus->source_count++] = voice;
    }

    const auto events = allocate<UpdateEvent>(heap, config->event_count);
    // The free list must be empty before the loop, as each event is linked to what the list held
    // before.
    synth.free_events = null;
    for (s32 i = 0; i < config->event_count; ++i) synth_event_free(events + i);
    synth.heap = heap;
}

// --- clients and events ----------------------------------------------------------------------------------------------

void synth_add_client(Ptr<SynthClient> client) {
    // Interrupts stay masked until the client is fully linked. It becomes the first in the list,
    // and so the one that is served, and it is due at once.
    const MaskedInterrupts masked;
    client->next_time = synthesizer->time;
    client->next = synthesizer->clients;
    synthesizer->clients = client;
}

Ptr<UpdateEvent> synth_event_alloc() {
    const Ptr<UpdateEvent> event = synthesizer->free_events;
    if (!event) return null;
    synthesizer->free_events = event->next;
    // The link is cleared because a voice's queue takes a null `next` as its end.
    event->next = null;
    return event;
}

void synth_event_free(Ptr<UpdateEvent> event) {
    event->next = synthesizer->free_events;
    synthesizer->free_events = event;
}

static s32 to_samples(s32 microseconds, const SampleClock& clock) {
    // The product is made in floats because it soon outgrows 32 bits: 100,000 microseconds at a
    // rate of 32,000 make 3.2 billion. For 20,000 microseconds the result is 640 samples before
    // rounding.
    const float product = float(microseconds) * float(synthesizer->output_rate);
    return to_s32(float(product / clock.microseconds + clock.rounding));
}
s32 time_to_samples(s32 microseconds) { return to_samples(microseconds, *synth_clock); }
// Masking the low four bits rounds down, so 650 samples become 640.
s32 time_to_samples16(s32 microseconds) { return to_samples(microseconds, *synth_clock_16) & ~15; }

extern const std::span<const RoutineEntry> synthesizer_routines{
    routines<synth_init, synth_config_use_game_fx, synth_new, synth_close, synth_clear_clients, synth_add_client,
             synth_event_alloc, synth_event_free, time_to_samples, time_to_samples16>};

} // namespace game
