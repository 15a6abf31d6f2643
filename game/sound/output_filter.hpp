/// The last thing that happens to sound before it is heard: it becomes mono if the player wants that, and it may be
/// filtered to tell of a place.
#pragma once

#include "guest/routine.hpp"

namespace game {
using namespace guest;

/// Gain, then a filter of second order over what went in and what came out, then another gain.
union FilterCoefficients {
    u8 bytes[28];
    Field<0x00, float> input_gain;
    Array<0x04, float, 3> inputs; // this one and the two before
    Array<0x10, float, 2> outputs;
    Field<0x18, float> output_gain;
};
static_assert(fits(&FilterCoefficients::input_gain, &FilterCoefficients::inputs, &FilterCoefficients::outputs,
                   &FilterCoefficients::output_gain));

union FilterState {
    u8 bytes[16];
    Array<0, float, 2> inputs; // the last first
    Array<8, float, 2> outputs;
};

inline constexpr u32 filter_preset_count = 7, filter_set_count = 18;
inline constexpr GlobalArray<0x80110E80, FilterCoefficients, filter_preset_count * filter_set_count> filter_records;
inline constexpr GlobalArray<0x80111C48, Ptr<FilterCoefficients>, filter_preset_count> filter_presets; // sets in a row
inline constexpr GlobalArray<0x80111C84, float, filter_preset_count> filter_preset_gains;

inline constexpr Global<0x80110E70, u16> filter_enabled;
inline constexpr Global<0x80110E72, u16> filter_set;
inline constexpr Global<0x80110E76, u16> filter_preset;
inline constexpr Global<0x80110E78, float> filter_gain;       // the preset's
inline constexpr Global<0x80111C64, FilterState> left_filter; // of both sides when the sound is mono
inline constexpr Global<0x80111C74, FilterState> right_filter;

inline constexpr Global<0x8011B7F0, double> loudest_sample;
inline constexpr Global<0x8011B7F8, double> lowest_sample;

/// Filters a frame of sound in place: `samples` pairs, left and right. The audio manager calls it for each frame.
void sound_output_filter(Ptr<s16> buffer, s32 samples);
GUEST_ROUTINE(0x800D289C, sound_output_filter);
s16 sound_filter_sample(s16 sample, Ptr<FilterState> state);
GUEST_ROUTINE(0x800D2C24, sound_filter_sample);
void sound_filter_reset();
GUEST_ROUTINE(0x800D2AC8, sound_filter_reset);

void sound_set_filter_enabled(u32 on);
GUEST_ROUTINE(0x800D2C08, sound_set_filter_enabled);
u16 sound_get_filter_enabled();
GUEST_ROUTINE(0x800D2C18, sound_get_filter_enabled);
void sound_set_filter_preset(u16 preset);
GUEST_ROUTINE(0x800D2B50, sound_set_filter_preset);
u16 sound_get_filter_preset();
GUEST_ROUTINE(0x800D2BFC, sound_get_filter_preset);
void sound_set_filter_set(u16 set);
GUEST_ROUTINE(0x800D2B10, sound_set_filter_set);
u16 sound_get_filter_set();
GUEST_ROUTINE(0x800D2B44, sound_get_filter_set);

} // namespace game
