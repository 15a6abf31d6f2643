/// The game's synthesizer. Clients change its voices on the sample clock; for each frame of sound it writes one list of
/// commands for the audio microcode. It grew out of the sound library's and shares many of its records.
#pragma once

#include "game/sound/library/driver.hpp"

namespace game {

union EffectBus;

/// Adds the commands for one sub-frame; `time` is that of its first sample.
using BusPull = Ptr<AudioCommand>(s32 time, Ptr<AudioCommand> end);

union MainBus {
    u8 bytes[20];
    Field<0x04, Callback<BusPull>> pull; // what fills the aux buffers
};

inline constexpr s32 sub_frame_samples = 184; // voices change only between sub-frames

/// How the synthesizer uses the audio microcode's memory. Its buffers hold a sub-frame of one channel each.
namespace synth_buffers {
inline constexpr s32 size = 2 * sub_frame_samples;
inline constexpr s32 first_work = 0; // a voice at its pitch, after its data; what comes out in the end, with the next
inline constexpr s32 second_work = size;           // a voice as decoded, with all behind it
inline constexpr s32 modulated_tap = 2 * size + 8; // the resampler puts four samples before its input
inline constexpr s32 main_left = 0x4E0, main_right = main_left + size;
inline constexpr s32 aux_left = main_right + size, aux_right = aux_left + size; // to the effect, and from it
} // namespace synth_buffers

union Synthesizer {
    u8 bytes[80];
    Field<0x00, Ptr<SynthClient>> clients; // only the first is served
    Inner<0x04, ListNode> free_voices;
    Inner<0x0C, ListNode> allocated_voices;
    Inner<0x14, ListNode> released_voices; // free from the end of the frame on
    Field<0x1C, s32> client_time;          // when the client that runs now had wanted to, in whole 16 samples
    Field<0x20, s32> time;                 // samples made so far
    Field<0x24, Callback<FetchSetup>> set_up_fetch;
    Field<0x28, Ptr<AudioHeap>> heap;
    Field<0x2C, Ptr<UpdateEvent>> free_events;
    Field<0x30, Ptr<MainBus>> main_bus;
    Field<0x34, Ptr<EffectBus>> effect_bus;
    Field<0x38, s32> voice_count;
    Field<0x3C, s32> list_capacity; // in commands; 0: as many as it takes
    Field<0x40, s32> output_rate;
    Field<0x44, s32> longest_sub_frame;
    Field<0x48, u32> output; // of the sub-frame that is being written
    Field<0x4C, s32> effect_bus_count;
};
static_assert(fits(&Synthesizer::clients, &Synthesizer::free_voices, &Synthesizer::allocated_voices,
                   &Synthesizer::released_voices, &Synthesizer::client_time, &Synthesizer::time,
                   &Synthesizer::set_up_fetch, &Synthesizer::heap, &Synthesizer::free_events, &Synthesizer::main_bus,
                   &Synthesizer::effect_bus, &Synthesizer::voice_count, &Synthesizer::list_capacity,
                   &Synthesizer::output_rate, &Synthesizer::longest_sub_frame, &Synthesizer::output,
                   &Synthesizer::effect_bus_count));

inline constexpr Global<0x80113140, Ptr<Synthesizer>> audio_globals; // null until the first synth_init
inline constexpr Global<0x80113144, Ptr<Synthesizer>> synthesizer;
inline constexpr Global<0x801C7030, Ptr<Synthesizer>> synthesizer_copy; // mods may look there

// --- creation --------------------------------------------------------------------------------------------------------

/// Creates the synthesizer in the given record, unless there is one already. The effect is always the game's own.
void synth_init(Ptr<Synthesizer> globals, Ptr<SynthConfig> config);
GUEST_ROUTINE(0x800E7B90, synth_init);
void synth_config_use_game_fx(Ptr<SynthConfig> config);
GUEST_ROUTINE(0x800E82E0, synth_config_use_game_fx);
void synth_new(Ptr<SynthConfig> config);
GUEST_ROUTINE(0x800E7BF8, synth_new);

/// The same with the effect that the configuration asks for. The game never takes this way.
void synth_init_plain(Ptr<Synthesizer> globals, Ptr<SynthConfig> config);
GUEST_ROUTINE(0x800EB1A0, synth_init_plain);
void synth_new_plain(Ptr<SynthConfig> config);
GUEST_ROUTINE(0x800EB7E0, synth_new_plain);

void synth_close();
GUEST_ROUTINE(0x800EB1E4, synth_close);
void synth_clear_clients();
GUEST_ROUTINE(0x800EB450, synth_clear_clients);

// --- clients and events ----------------------------------------------------------------------------------------------

/// The client's `serve` is called from the next frame on.
void synth_add_client(Ptr<SynthClient> client);
GUEST_ROUTINE(0x800EB220, synth_add_client);

Ptr<UpdateEvent> synth_event_alloc(); // null when all wait for their time
GUEST_ROUTINE(0x800EBBB8, synth_event_alloc);
void synth_event_free(Ptr<UpdateEvent> event);
GUEST_ROUTINE(0x800EBBE4, synth_event_free);

inline constexpr Global<0x8011CD40, SampleClock> synth_clock;
inline constexpr Global<0x8011CD50, SampleClock> synth_clock_16;

s32 time_to_samples(s32 microseconds);
GUEST_ROUTINE(0x800EBC94, time_to_samples);
s32 time_to_samples16(s32 microseconds); // in whole 16 samples
GUEST_ROUTINE(0x800EBCE4, time_to_samples16);

} // namespace game
