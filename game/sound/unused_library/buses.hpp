/// What stands behind the voices. The aux bus pulls them all; the main bus pulls that, mostly through an effect, and
/// adds the aux buffers to the main ones; the output stage saves the result to guest memory.
#pragma once

#include "game/sound/unused_library/filter.hpp"

namespace game {

union BusFilter {
    u8 bytes[32];
    Inner<0x00, AudioFilter> filter;
    Field<0x14, s32> source_count;
    Field<0x18, s32> capacity; // kept by those who add sources
    Field<0x1C, Ptr<Ptr<AudioFilter>>> sources;
};
static_assert(fits(&BusFilter::filter, &BusFilter::source_count, &BusFilter::capacity, &BusFilter::sources));

union OutputFilter {
    u8 bytes[28];
    Inner<0x00, AudioFilter> filter;
    Field<0x14, u32> buffer; // for the next sub-frame
    Field<0x18, u32> first;
};
static_assert(fits(&OutputFilter::filter, &OutputFilter::buffer, &OutputFilter::first));

void audio_aux_bus_create(Ptr<BusFilter> bus, Ptr<Ptr<AudioFilter>> sources, s32 capacity);
GUEST_ROUTINE(0x800F01C0, audio_aux_bus_create);
FilterChange audio_aux_bus_param;
GUEST_ROUTINE(0x800F0EAC, audio_aux_bus_param);
FilterPull audio_aux_bus_pull;
GUEST_ROUTINE(0x800F0DD0, audio_aux_bus_pull);

void audio_main_bus_create(Ptr<BusFilter> bus, Ptr<Ptr<AudioFilter>> sources, s32 capacity);
GUEST_ROUTINE(0x800F021C, audio_main_bus_create);
FilterChange audio_main_bus_param;
GUEST_ROUTINE(0x800F1CF0, audio_main_bus_param);
FilterPull audio_main_bus_pull;
GUEST_ROUTINE(0x800F1BB0, audio_main_bus_pull);

void audio_output_create(Ptr<OutputFilter> output);
GUEST_ROUTINE(0x800F0278, audio_output_create);
FilterChange audio_output_param;
GUEST_ROUTINE(0x800F2C18, audio_output_param);
FilterPull audio_output_pull;
GUEST_ROUTINE(0x800F2B70, audio_output_pull);

} // namespace game
