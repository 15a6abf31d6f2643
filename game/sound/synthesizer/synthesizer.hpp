/// The game's synthesizer. Clients change its voices on the sample clock; for each frame of sound it writes one list of
/// commands for the audio microcode.
#pragma once

#include "game/sound/synthesizer/commands.hpp"
#include "game/sound/synthesizer/delay_line.hpp"
#include "game/sound/synthesizer/heap.hpp"
#include "game/sound/synthesizer/list.hpp"
#include "game/sound/synthesizer/wave_table.hpp"

namespace game {

union EffectBus;

// --- what clients and voices tell each other -------------------------------------------------------------------------

enum class EffectKind : u8 { none, room, hall, chorus, flanger, echo, custom };

union SynthConfig {
    u8 bytes[36];
    Field<0x04, s32> voice_count;
    Field<0x08, s32> event_count;
    Field<0x10, Callback<FetchSetup>> set_up_fetch;
    Field<0x14, Ptr<AudioHeap>> heap;
    Field<0x18, s32> output_rate;
    Field<0x1C, EffectKind> effect;
    Field<0x20, Ptr<EffectParameters>> custom_effect;
};
static_assert(fits(&SynthConfig::voice_count, &SynthConfig::event_count, &SynthConfig::set_up_fetch, &SynthConfig::heap,
                   &SynthConfig::output_rate, &SynthConfig::effect, &SynthConfig::custom_effect));

/// Whoever plays something: called on the sample clock, it returns the microseconds until it wants to be called again.
union SynthClient {
    u8 bytes[20];
    Field<0x00, Ptr<SynthClient>> next;
    Field<0x08, Callback<s32(Ptr<SynthClient>)>> serve;
    Field<0x10, s32> next_time; // in samples
};
static_assert(fits(&SynthClient::next, &SynthClient::serve, &SynthClient::next_time));

/// What a voice can be told, with a value. Only the unused library's voices know `source`, `add_source` and `output`.
enum class SoundChange : s16 {
    release_voice = 0,
    source = 1,
    add_source = 2,
    add_event = 3, // a change that waits for its time
    reset = 4,
    wave_table = 5,
    output = 6, // where in guest memory the next sub-frame goes
    pitch = 7,  // a float
    unity_pitch = 8,
    start = 9,
    volume = 11,
    pan = 12,
    start_sound = 13, // with everything that a sound needs
    start_wave = 14,
    stop = 15,
    effect_mix = 16,
};

/// A change of a voice at a sample time. What the values mean depends on the change.
union UpdateEvent {
    u8 bytes[28];
    Field<0x00, Ptr<UpdateEvent>> next;
    Field<0x04, s32> time;
    Field<0x08, SoundChange> change;
    Field<0x0A, s16> unity_pitch; // when a sound starts
    Field<0x0C, u32> value;
    Field<0x10, s32> ramp_length; // of a volume

    // Of a sound that starts; its value is the pitch.
    Field<0x10, s16> volume;
    Field<0x12, u8> pan;
    Field<0x13, u8> effect_mix;
    Field<0x14, s32> start_ramp_length;
    Field<0x18, Ptr<WaveTable>> wave;
};
static_assert(fits(&UpdateEvent::next, &UpdateEvent::time, &UpdateEvent::change, &UpdateEvent::unity_pitch,
                   &UpdateEvent::value, &UpdateEvent::volume, &UpdateEvent::pan, &UpdateEvent::effect_mix,
                   &UpdateEvent::start_ramp_length, &UpdateEvent::wave));

// --- the synthesizer -------------------------------------------------------------------------------------------------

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

union SampleClock {
    u8 bytes[16];
    Field<0, double> microseconds; // in a second
    Field<8, double> rounding;
};
inline constexpr Global<0x8011CD40, SampleClock> synth_clock;
inline constexpr Global<0x8011CD50, SampleClock> synth_clock_16;

s32 time_to_samples(s32 microseconds);
GUEST_ROUTINE(0x800EBC94, time_to_samples);
s32 time_to_samples16(s32 microseconds); // in whole 16 samples
GUEST_ROUTINE(0x800EBCE4, time_to_samples16);

} // namespace game
