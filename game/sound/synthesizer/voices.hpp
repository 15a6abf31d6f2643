/// What a client can do with voices. Nothing happens at once: each change waits at the voice for its time on the sample
/// clock. Without a physical voice, or when too many changes wait already, a call does nothing.
#pragma once

#include "game/sound/synthesizer/synthesizer.hpp"

namespace game {

union PhysicalVoice;

/// A client's voice. It sounds while it owns a physical one, which a voice of at least the same priority may take away.
union VirtualVoice {
    u8 bytes[28];
    Field<0x00, Ptr<VirtualVoice>> next;
    Field<0x04, Ptr<VirtualVoice>> previous;
    Field<0x08, Ptr<PhysicalVoice>> physical;
    Field<0x0C, Ptr<WaveTable>> wave;
    Field<0x10, u32> client_data;
    Field<0x14, s16> state; // 0: stopped
    Field<0x16, s16> priority;
    Field<0x18, s16> effect_bus;
    Field<0x1A, s16> unity_pitch;
};
static_assert(fits(&VirtualVoice::next, &VirtualVoice::previous, &VirtualVoice::physical, &VirtualVoice::wave,
                   &VirtualVoice::client_data, &VirtualVoice::state, &VirtualVoice::priority, &VirtualVoice::effect_bus,
                   &VirtualVoice::unity_pitch));

union VoiceConfig {
    u8 bytes[8];
    Field<0x00, s16> priority;
    Field<0x02, s16> effect_bus;
    Field<0x04, u8> unity_pitch; // not 0: the voice is never resampled
};
static_assert(fits(&VoiceConfig::priority, &VoiceConfig::effect_bus, &VoiceConfig::unity_pitch));

/// Whether the voice got a physical one.
bool synth_alloc_voice(Ptr<VirtualVoice> voice, Ptr<VoiceConfig> config);
GUEST_ROUTINE(0x800EB270, synth_alloc_voice);

void synth_start_voice(Ptr<VirtualVoice> voice, Ptr<WaveTable> wave);
GUEST_ROUTINE(0x800EB6D0, synth_start_voice);
void synth_stop_voice(Ptr<VirtualVoice> voice);
GUEST_ROUTINE(0x800EB760, synth_stop_voice);

void synth_set_volume(Ptr<VirtualVoice> voice, s16 volume, s32 ramp_microseconds); // volume: 0 to 0x7FFF
GUEST_ROUTINE(0x800EB620, synth_set_volume);
void synth_set_pan(Ptr<VirtualVoice> voice, u8 pan); // 0: left, 127: right
GUEST_ROUTINE(0x800EB500, synth_set_pan);
void synth_set_pitch(Ptr<VirtualVoice> voice, float ratio); // 1: as recorded; nearly 2 is the most
GUEST_ROUTINE(0x800EB590, synth_set_pitch);
void synth_set_fx_mix(Ptr<VirtualVoice> voice, u8 amount); // 0: dry, 127 and more: only through the effect
GUEST_ROUTINE(0x800EB460, synth_set_fx_mix);

} // namespace game
