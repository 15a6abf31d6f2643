/*
 * Builds a chain of filters and draws each frame's commands through it. Samples are pulled from
 * the output, which asks the main bus, and so on back by way of the effect or the aux bus to the
 * voices. audio_frame_build serves the clients that are due before it pulls, so their changes
 * count for this frame. It and the update events work on the global driver, which
 * audio_system_init has to set first.
 */
#include "game/sound/unused_library/synth_driver.hpp"
#include "game/sound/unused_library/sub_frame.hpp"

#include <algorithm>
#include <limits>

namespace game {

void audio_system_init(Ptr<SynthDriver> driver, Ptr<SynthConfig> config) {
    // While one driver is open, a second call changes nothing.
    if (synth_driver) return;
    synth_driver = driver;
    audio_synth_create(driver, config);
}

void audio_system_close(Ptr<SynthDriver> driver) {
    if (!synth_driver) return;
    // Only the clients and the global pointer go; the heap keeps what was allocated.
    audio_synth_clear(driver);
    synth_driver = null;
}

void audio_synth_clear(Ptr<SynthDriver> driver) { driver->clients = null; }

static void add_source(Ptr<AudioFilter> bus, Ptr<AudioFilter> source) {
    bus->change(bus, SoundChange::add_source, source.address);
}

static void create_voice(Ptr<SynthDriver> driver, Ptr<PhysVoice> voice, Ptr<AudioHeap> heap) {
    const Ptr<AudioFilter> loader = voice->loader->filter, resampler = voice->resampler->filter;
    const Ptr<AudioFilter> mixer = voice->mixer->filter;
    // The list heads have to be empty and valid by now, which audio_synth_create sees to before
    // its loop.
    list_link_after(voice->node, driver->free_voices);
    voice->owner = 0;
    audio_loader_create(voice->loader, driver->set_up_fetch, heap);
    audio_resampler_create(voice->resampler, heap);
    audio_resampler_param(resampler, SoundChange::source, loader.address);
    audio_envmixer_create(voice->mixer, heap);
    audio_envmixer_param(mixer, SoundChange::source, resampler.address);
    // All voices go into the first aux bus, which is why it has room for voice_count sources.
    add_source(driver->aux_buses->bus->filter, mixer);
    voice->last_filter = mixer;
}

void audio_synth_create(Ptr<SynthDriver> driver, Ptr<SynthConfig> config) {
    const Ptr<AudioHeap> heap = config->heap;
    const s32 voice_count = config->voice_count;
    driver->clients = null;
    driver->client_time = 0;
    driver->time = 0;
    driver->voice_count = voice_count;
    driver->longest_sub_frame = longest_sub_frame;
    driver->output_rate = config->output_rate;
    driver->set_up_fetch = config->set_up_fetch;

    driver->output = allocate<OutputFilter>(heap);
    audio_output_create(driver->output);
    driver->aux_buses = allocate<AuxBus>(heap);
    // With a single aux bus, 0 is the only index that audio_synth_add_fx can take.
    driver->aux_bus_count = 1;
    const Ptr<BusFilter> aux_bus = driver->aux_buses->bus;
    audio_aux_bus_create(aux_bus, allocate<Ptr<AudioFilter>>(heap, voice_count), voice_count);
    driver->main_bus = allocate<BusFilter>(heap);
    audio_main_bus_create(driver->main_bus, allocate<Ptr<AudioFilter>>(heap, voice_count), voice_count);
    // The main bus hears the aux bus either through the effect or directly, never both, or the
    // voices would sound twice.
    if (config->effect != EffectKind::none) audio_synth_add_fx(driver, 0, config, heap);
    else add_source(driver->main_bus->filter, aux_bus->filter);

    for (const ListNode* list : {&*driver->free_voices, &*driver->unused_voices, &*driver->released_voices})
        list->next = list->previous = null;
    const Ptr<PhysVoice> voices = allocate<PhysVoice>(heap, voice_count);
    for (s32 i = 0; i < voice_count; ++i) create_voice(driver, voices + i, heap);
    audio_output_param(driver->output->filter, SoundChange::source, driver->main_bus.value().address);

    const Ptr<UpdateEvent> events = allocate<UpdateEvent>(heap, config->event_count);
    driver->free_events = null;
    // Each event goes in front of the last, so the highest index is handed out first. With a count
    // of 0 the list stays empty.
    for (s32 i = 0; i < config->event_count; ++i) {
        events[i].next = driver->free_events;
        driver->free_events = events + i;
    }
    driver->heap = heap;
}

Ptr<FxFilter> audio_synth_add_fx(Ptr<SynthDriver> driver, s16 bus, Ptr<SynthConfig> config, Ptr<AudioHeap> heap) {
    const AuxBus& place = driver->aux_buses[bus];
    const Ptr<AudioFilter> source = place.bus->filter;
    const Ptr<FxFilter> effect = place.effect;
    audio_fx_create(effect, config, heap);
    audio_fx_source_param(effect.as<AudioFilter>(), SoundChange::source, source.address);
    add_source(driver->main_bus->filter, effect.as<AudioFilter>());
    return effect;
}

// --- frames ----------------------------------------------------------------------------------------------------------

static s32 to_samples(Ptr<SynthDriver> driver, s32 microseconds, const SampleClock& clock) {
    // Multiplied as floats, since the product can outgrow an s32: 100000 microseconds at a rate of
    // 32000 make 3.2 billion.
    const float product = float(microseconds) * float(driver->output_rate);
    return to_s32(float(product / clock.microseconds + clock.rounding));
}
s32 audio_time_to_samples(Ptr<SynthDriver> driver, s32 microseconds) {
    return to_samples(driver, microseconds, *sample_clock);
}
s32 audio_time_to_samples_16(Ptr<SynthDriver> driver, s32 microseconds) {
    // Rounds down: 375 samples become 368.
    return to_samples(driver, microseconds, *sample_clock_16) & ~15;
}

// Needs at least one client, as the result is read through the pointer that the loop sets. Of
// clients with the same wait, the one nearer the head of the list wins.
s32 audio_next_client(Ptr<SynthDriver> driver, Ptr<Ptr<SynthClient>> client) {
    s32 shortest = std::numeric_limits<s32>::max();
    for (Ptr<SynthClient> candidate = driver->clients; candidate; candidate = candidate->next) {
        const s32 wait = candidate->next_time - driver->time;
        if (wait >= shortest) continue;
        shortest = wait;
        *client = candidate;
    }
    return (*client)->next_time;
}

static void serve_clients(Ptr<SynthDriver> driver, s32 samples) {
    const Local<Ptr<SynthClient>> next;
    driver->client_time = audio_next_client(driver, next);
    // One client can have several turns in a frame. With the time at 1000 and 320 samples to make,
    // a client due at 1300 is served; if it then asks for 100 samples more, it is due at 1400 and
    // waits for a later frame.
    while (driver->client_time - driver->time < samples) {
        // What the client starts falls on whole 16 samples, here 1296 for 1300. Its own next_time
        // stays exact, so the rounding does not add up over many turns.
        driver->client_time &= ~15;
        const Ptr<SynthClient> client = *next;
        client->next_time += audio_time_to_samples(driver, client->serve(client));
        // Another client may be first now, so the search starts over.
        driver->client_time = audio_next_client(driver, next);
    }
    driver->client_time &= ~15;
}

Ptr<AudioCommand> audio_frame_build(Ptr<AudioCommand> list, Ptr<s32> command_count, u32 output, s32 samples) {
    const Ptr<SynthDriver> driver = synth_driver;
    *command_count = 0;
    // Without clients the driver's time stands still, too.
    if (!driver->clients) return list;
    serve_clients(driver, samples);

    const Ptr<AudioFilter> last = driver->output->filter;
    const Local<s16> place;
    Ptr<AudioCommand> end = list;
    // Cuts the frame into pieces that fit the microcode's buffers: 400 samples become 160, 160 and
    // 80.
    while (samples > 0) {
        const s32 piece = std::min<s32>(samples, driver->longest_sub_frame);
        end = append(end, {audio::begin_sub_frame()});
        // The output has to know where this piece goes before it is pulled.
        audio_output_param(last, SoundChange::output, output);
        end = last->pull(last, place, piece, driver->time, end);
        driver->time += piece;
        // A sample takes 4 bytes, 2 for each of two channels.
        output += 4 * piece;
        samples -= piece;
    }
    *command_count = end - list;
    // Comes after the last pull, so a voice released while the clients were served cannot be given
    // out again within this frame.
    audio_collect_voices(driver);
    return end;
}

// --- voices and events -----------------------------------------------------------------------------------------------

void audio_voice_release(Ptr<SynthDriver> driver, Ptr<PhysVoice> voice) {
    // A voice has one pair of links and can be in only one list, so it leaves its old one first.
    list_unlink(voice->node);
    list_link_after(voice->node, driver->released_voices);
}

void audio_collect_voices(Ptr<SynthDriver> driver) {
    // The head is read anew each time, as unlinking moves the next voice up.
    while (const Ptr<ListNode> voice = driver->released_voices->next) {
        list_unlink(voice);
        list_link_after(voice, driver->free_voices);
    }
}

Ptr<UpdateEvent> audio_update_alloc() {
    const Ptr<UpdateEvent> event = synth_driver->free_events;
    if (!event) return null;
    synth_driver->free_events = event->next;
    // Cuts the taken event off from the free list, so its new owner does not drag the rest along.
    event->next = null;
    return event;
}

// The event goes to the front and is the next to be handed out.
void audio_update_free(Ptr<UpdateEvent> event) {
    event->next = synth_driver->free_events;
    synth_driver->free_events = event;
}

extern const std::span<const RoutineEntry> synth_driver_routines{
    routines<audio_system_init, audio_system_close, audio_synth_create, audio_synth_add_fx, audio_synth_clear,
             audio_frame_build, audio_next_client, audio_time_to_samples, audio_time_to_samples_16, audio_voice_release,
             audio_collect_voices, audio_update_alloc, audio_update_free>};

} // namespace game
