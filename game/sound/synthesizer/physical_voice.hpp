/// A voice of the synthesizer: it decodes a sound, brings it to its pitch, and adds it to the main and aux buffers by
/// its volumes. What clients change waits here for its time.
#pragma once

#include "game/sound/synthesizer/voices.hpp"
#include "game/sound/synthesizer/wave_reader.hpp"

namespace game {

/// One side's way to its volume.
union VolumeRamp {
    u8 bytes[6];
    Field<0, u16> fraction; // of the rate, in 65536ths
    Field<2, s16> rate;     // what is added every eight samples
    Field<4, s16> target;
};
static_assert(fits(&VolumeRamp::fraction, &VolumeRamp::rate, &VolumeRamp::target));

union PhysicalVoice {
    u8 bytes[140];
    Inner<0x00, ListNode> node;
    Field<0x08, Ptr<VirtualVoice>> owner;

    Inner<0x0C, WaveReader> reader;

    // Its pitch.
    Field<0x40, Ptr<u8>> resampler_state;
    Field<0x44, float> ratio; // input samples per output sample
    Field<0x48, u32> unity;   // not 0: samples pass as they are
    Field<0x4C, float> fraction;
    Field<0x50, u32> resampler_first;

    // Its volumes.
    Field<0x54, Ptr<u8>> mixer_state;
    Field<0x58, s16> pan; // 0 to 127
    Field<0x5A, s16> volume;
    Field<0x5C, s16> left_volume;
    Field<0x5E, s16> right_volume;
    Field<0x60, s16> dry;
    Field<0x62, s16> wet;
    Inner<0x64, VolumeRamp> left;
    Inner<0x6A, VolumeRamp> right;
    Field<0x70, s32> ramp_position; // in samples
    Field<0x74, s32> ramp_length;
    Field<0x78, u32> new_volumes; // 1: the ramps are to be made anew

    Field<0x7C, Ptr<UpdateEvent>> first_event;
    Field<0x80, Ptr<UpdateEvent>> last_event;
    Field<0x84, u32> playing;
    Field<0x88, s32> delay; // until a stolen voice is its new owner's; 0: it isn't stolen
};
static_assert(fits(&PhysicalVoice::node, &PhysicalVoice::owner, &PhysicalVoice::reader, &PhysicalVoice::resampler_state,
                   &PhysicalVoice::ratio, &PhysicalVoice::unity, &PhysicalVoice::fraction,
                   &PhysicalVoice::resampler_first, &PhysicalVoice::mixer_state, &PhysicalVoice::pan,
                   &PhysicalVoice::volume, &PhysicalVoice::left_volume, &PhysicalVoice::right_volume,
                   &PhysicalVoice::dry, &PhysicalVoice::wet, &PhysicalVoice::left, &PhysicalVoice::right,
                   &PhysicalVoice::ramp_position, &PhysicalVoice::ramp_length, &PhysicalVoice::new_volumes,
                   &PhysicalVoice::first_event, &PhysicalVoice::last_event, &PhysicalVoice::playing,
                   &PhysicalVoice::delay));

void pvoice_init(Ptr<PhysicalVoice> voice, Callback<FetchSetup> set_up_fetch, Ptr<AudioHeap> heap);
GUEST_ROUTINE(0x800E93AC, pvoice_init);
void pvoice_release(Ptr<PhysicalVoice> voice); // free from the end of the frame on
GUEST_ROUTINE(0x800EBC5C, pvoice_release);

/// Does at once what an event asks for. Always 0.
s32 pvoice_param(Ptr<PhysicalVoice> voice, SoundChange change, u32 value);
GUEST_ROUTINE(0x800E9A58, pvoice_param);

// --- a sub-frame of a voice ------------------------------------------------------------------------------------------

Ptr<AudioCommand> pvoice_pull(Ptr<PhysicalVoice> voice, s32 time, Ptr<AudioCommand> end);
GUEST_ROUTINE(0x800E94E0, pvoice_pull);
/// Moves `place` on behind the samples. The two words are not used.
Ptr<AudioCommand> envmixer_pull(Ptr<PhysicalVoice> voice, Ptr<s16> place, u32, u32, Ptr<AudioCommand> end, s32 samples);
GUEST_ROUTINE(0x800E9AFC, envmixer_pull);
Ptr<AudioCommand> resample_pull(Ptr<PhysicalVoice> voice, Ptr<s16> place, Ptr<AudioCommand> end);
GUEST_ROUTINE(0x800EA5D0, resample_pull);

// --- volumes ---------------------------------------------------------------------------------------------------------

/// The left side's share by pan; the right side's is found from the other end. Dry and wet go by it too.
inline constexpr GlobalArray<0x80113030, s16, 128> equal_power_gains;

inline constexpr Global<0x8011CCC8, double> lowest_ramp_volume;
inline constexpr Global<0x8011CCF0, double> highest_pitch;

/// What to add every eight samples to get from a volume to another: returns its whole part.
s16 volume_ramp_rate(double volume, double target, s32 samples, Ptr<u16> fraction);
GUEST_ROUTINE(0x800E9D1C, volume_ramp_rate);
s16 ramp_value_at(s16 start, s32 samples, s16 rate, u16 fraction);
GUEST_ROUTINE(0x800E9E5C, ramp_value_at);

} // namespace game
