/// The sound library's synthesizer: voices of a loader, a resampler and an envelope mixer, an effect, and the output.
/// The game has a modified copy of it and never opens this one.
#pragma once

#include "game/sound/synthesizer/list.hpp"
#include "game/sound/unused_library/buses.hpp"
#include "game/sound/unused_library/effect.hpp"
#include "game/sound/unused_library/envelope_mixer.hpp"
#include "game/sound/unused_library/loader.hpp"
#include "game/sound/unused_library/resampler.hpp"

namespace game {

union PhysVoice {
    u8 bytes[220];
    Inner<0x00, ListNode> node;
    Field<0x08, u32> owner;
    Field<0x0C, Ptr<AudioFilter>> last_filter;
    Inner<0x10, LoaderFilter> loader;
    Inner<0x58, ResamplerFilter> resampler;
    Inner<0x8C, EnvmixerFilter> mixer;
    Field<0xD8, s32> offset;
};
static_assert(fits(&PhysVoice::node, &PhysVoice::owner, &PhysVoice::last_filter, &PhysVoice::loader,
                   &PhysVoice::resampler, &PhysVoice::mixer, &PhysVoice::offset));

union AuxBus {
    u8 bytes[76];
    Inner<0x00, BusFilter> bus;
    Inner<0x20, FxFilter> effect;
};
static_assert(fits(&AuxBus::bus, &AuxBus::effect));

union SynthDriver {
    u8 bytes[0x4C];
    Field<0x00, Ptr<SynthClient>> clients;
    Inner<0x04, ListNode> free_voices;
    Inner<0x0C, ListNode> unused_voices;
    Inner<0x14, ListNode> released_voices; // free from the end of the frame on
    Field<0x1C, s32> client_time;          // of the client that is served, in samples
    Field<0x20, s32> time;                 // samples made so far
    Field<0x24, Callback<FetchSetup>> set_up_fetch;
    Field<0x28, Ptr<AudioHeap>> heap;
    Field<0x2C, Ptr<UpdateEvent>> free_events;
    Field<0x30, Ptr<BusFilter>> main_bus;
    Field<0x34, Ptr<AuxBus>> aux_buses;
    Field<0x38, Ptr<OutputFilter>> output;
    Field<0x3C, s32> voice_count;
    Field<0x40, s32> aux_bus_count;
    Field<0x44, s32> output_rate;
    Field<0x48, s32> longest_sub_frame;
};
static_assert(fits(&SynthDriver::clients, &SynthDriver::free_voices, &SynthDriver::unused_voices,
                   &SynthDriver::released_voices, &SynthDriver::client_time, &SynthDriver::time,
                   &SynthDriver::set_up_fetch, &SynthDriver::heap, &SynthDriver::free_events, &SynthDriver::main_bus,
                   &SynthDriver::aux_buses, &SynthDriver::output, &SynthDriver::voice_count,
                   &SynthDriver::aux_bus_count, &SynthDriver::output_rate, &SynthDriver::longest_sub_frame));

inline constexpr Global<0x801136A0, Ptr<SynthDriver>> synth_driver; // null while closed

inline constexpr Global<0x8011CFE0, SampleClock> sample_clock;
inline constexpr Global<0x8011CFF0, SampleClock> sample_clock_16;

void audio_system_init(Ptr<SynthDriver> driver, Ptr<SynthConfig> config);
GUEST_ROUTINE(0x800F2C40, audio_system_init);
void audio_system_close(Ptr<SynthDriver> driver);
GUEST_ROUTINE(0x800F2C6C, audio_system_close);

void audio_synth_create(Ptr<SynthDriver> driver, Ptr<SynthConfig> config);
GUEST_ROUTINE(0x800F2DC0, audio_synth_create);
Ptr<FxFilter> audio_synth_add_fx(Ptr<SynthDriver> driver, s16 bus, Ptr<SynthConfig> config, Ptr<AudioHeap> heap);
GUEST_ROUTINE(0x800F3410, audio_synth_add_fx);
void audio_synth_clear(Ptr<SynthDriver> driver); // of its clients
GUEST_ROUTINE(0x800F3400, audio_synth_clear);

/// Serves the clients and writes the list that makes the samples. Tells the number of commands: none without clients.
Ptr<AudioCommand> audio_frame_build(Ptr<AudioCommand> list, Ptr<s32> command_count, u32 output, s32 samples);
GUEST_ROUTINE(0x800F308C, audio_frame_build);

/// Finds the client whose turn comes first, and returns when.
s32 audio_next_client(Ptr<SynthDriver> driver, Ptr<Ptr<SynthClient>> client);
GUEST_ROUTINE(0x800F33A8, audio_next_client);

s32 audio_time_to_samples(Ptr<SynthDriver> driver, s32 microseconds);
GUEST_ROUTINE(0x800F3314, audio_time_to_samples);
s32 audio_time_to_samples_16(Ptr<SynthDriver> driver, s32 microseconds); // in whole 16 samples
GUEST_ROUTINE(0x800F335C, audio_time_to_samples_16);

void audio_voice_release(Ptr<SynthDriver> driver, Ptr<PhysVoice> voice);
GUEST_ROUTINE(0x800F32D4, audio_voice_release);
void audio_collect_voices(Ptr<SynthDriver> driver); // the released ones
GUEST_ROUTINE(0x800F3280, audio_collect_voices);

Ptr<UpdateEvent> audio_update_alloc(); // null when all wait for their time
GUEST_ROUTINE(0x800F323C, audio_update_alloc);
void audio_update_free(Ptr<UpdateEvent> event);
GUEST_ROUTINE(0x800F3268, audio_update_free);

} // namespace game
