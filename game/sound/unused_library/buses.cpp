/*
 * Builds the audio command list by pulling from the output back through the buses to their
 * sources. Each pull appends its commands at `end` and returns the new end, which the next one
 * must continue from. Buses clear their buffers before their sources run. Sources and the output
 * address are set through the param routines, and have to be there before the pull that uses them.
 */
#include "game/sound/unused_library/buses.hpp"
#include "game/sound/unused_library/sub_frame.hpp"

namespace game {

static void create_bus(Ptr<BusFilter> bus, Ptr<Ptr<AudioFilter>> sources, s32 capacity) {
    bus->source_count = 0;
    bus->capacity = capacity;
    // Only the pointer is kept, so the caller's array must last as long as the bus is in use.
    bus->sources = sources;
}

void audio_aux_bus_create(Ptr<BusFilter> bus, Ptr<Ptr<AudioFilter>> sources, s32 capacity) {
    audio_filter_header_init(bus->filter, callback<audio_aux_bus_pull>, callback<audio_aux_bus_param>,
                             FilterKind::aux_bus);
    create_bus(bus, sources, capacity);
}
void audio_main_bus_create(Ptr<BusFilter> bus, Ptr<Ptr<AudioFilter>> sources, s32 capacity) {
    audio_filter_header_init(bus->filter, callback<audio_main_bus_pull>, callback<audio_main_bus_param>,
                             FilterKind::main_bus);
    create_bus(bus, sources, capacity);
}

static s32 change_bus(Ptr<BusFilter> bus, SoundChange change, u32 value) {
    // The value is the address of a filter. With two sources present, the new one goes to index 2
    // and the count becomes 3.
    if (change == SoundChange::add_source) bus->sources[bus->source_count++] = Ptr<AudioFilter>(value);
    return 0;
}
s32 audio_aux_bus_param(Ptr<AudioFilter> filter, SoundChange change, u32 value) {
    return change_bus(filter.as<BusFilter>(), change, value);
}
s32 audio_main_bus_param(Ptr<AudioFilter> filter, SoundChange change, u32 value) {
    return change_bus(filter.as<BusFilter>(), change, value);
}

Ptr<AudioCommand> audio_aux_bus_pull(Ptr<AudioFilter> filter, Ptr<s16> place, s32 samples, s32 time,
                                     Ptr<AudioCommand> end) {
    const auto bus = filter.as<BusFilter>();
    // Samples take two bytes, so 160 of them clear 320 in each buffer. Even without sources the
    // buffers are then silent and don't repeat old sound.
    end = append(end, {audio::clear(aux_left, 2 * samples), audio::clear(aux_right, 2 * samples)});
    for (s32 i = 0; i < bus->source_count; ++i) {
        const Ptr<AudioFilter> source = bus->sources[i];
        end = source->pull(source, place, samples, time, end);
    }
    return end;
}

Ptr<AudioCommand> audio_main_bus_pull(Ptr<AudioFilter> filter, Ptr<s16> place, s32 samples, s32 time,
                                      Ptr<AudioCommand> end) {
    const auto bus = filter.as<BusFilter>();
    // The clearing comes before the pulls, as it would otherwise wipe out what sources put into
    // the main buffers themselves.
    end = append(end, {audio::clear(main_left, 2 * samples), audio::clear(main_right, 2 * samples)});
    for (s32 i = 0; i < bus->source_count; ++i) {
        const Ptr<AudioFilter> source = bus->sources[i];
        end = source->pull(source, place, samples, time, end);
        // Mixing happens after each source and not once at the end, because the next source may
        // clear the aux buffers and use them again. The length is set anew since the source's
        // commands can leave another one behind. The factor 0x7FFF is just below one.
        end = append(end, {audio::use_length(2 * samples), audio::mix(0x7FFF, aux_left, main_left),
                           audio::mix(0x7FFF, aux_right, main_right)});
    }
    return end;
}

void audio_output_create(Ptr<OutputFilter> output) {
    audio_filter_header_init(output->filter, callback<audio_output_pull>, callback<audio_output_param>,
                             FilterKind::output);
    output->buffer = 0;
    output->first = 1;
}

s32 audio_output_param(Ptr<AudioFilter> filter, SoundChange change, u32 value) {
    if (change == SoundChange::source) filter->source = Ptr<AudioFilter>(value);
    // The address is copied into the save command during the pull, so a new buffer has to be set
    // before the pull meant for it.
    if (change == SoundChange::output) filter.as<OutputFilter>()->buffer = value;
    return 0;
}

Ptr<AudioCommand> audio_output_pull(Ptr<AudioFilter> filter, Ptr<s16> place, s32 samples, s32 time,
                                    Ptr<AudioCommand> end) {
    const Ptr<AudioFilter> source = filter->source;
    end = source->pull(source, place, samples, time, end);
    // Two mono buffers become one stereo stream, hence the doubled length before saving: 160
    // samples are 320 bytes per side and 640 together.
    return append(end, {audio::use_length(2 * samples), audio::interleave(main_left, main_right),
                        audio::use_length(4 * samples), audio::save(filter.as<OutputFilter>()->buffer)});
}

extern const std::span<const RoutineEntry> sound_bus_routines{
    routines<audio_aux_bus_create, audio_aux_bus_param, audio_aux_bus_pull, audio_main_bus_create, audio_main_bus_param,
             audio_main_bus_pull, audio_output_create, audio_output_param, audio_output_pull>};

} // namespace game
