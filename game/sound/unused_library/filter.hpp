/// The sound library's filters: the stages between sound data and speakers. A filter that is pulled pulls its source,
/// and adds the commands for its own work behind the source's.
#pragma once

#include "game/sound/synthesizer/synthesizer.hpp"
#include "game/sound/unused_library/commands.hpp"

namespace game {

union AudioFilter;

/// Adds the commands for some samples. `place` says where the output is wanted, or tells where it is; `time` counts
/// samples since the beginning.
using FilterPull = Ptr<AudioCommand>(Ptr<AudioFilter> filter, Ptr<s16> place, s32 samples, s32 time,
                                     Ptr<AudioCommand> end);
using FilterChange = s32(Ptr<AudioFilter> filter, SoundChange change, u32 value); // always 0

enum class FilterKind : u32 { loader, resampler, output = 3, envelope_mixer, effect, aux_bus, main_bus };

union AudioFilter {
    u8 bytes[20];
    Field<0x00, Ptr<AudioFilter>> source;
    Field<0x04, Callback<FilterPull>> pull;
    Field<0x08, Callback<FilterChange>> change;
    Field<0x0C, s16> input;
    Field<0x0E, s16> output;
    Field<0x10, FilterKind> kind;
};
static_assert(fits(&AudioFilter::source, &AudioFilter::pull, &AudioFilter::change, &AudioFilter::input,
                   &AudioFilter::output, &AudioFilter::kind));

void audio_filter_header_init(Ptr<AudioFilter> filter, Callback<FilterPull> pull, Callback<FilterChange> change,
                              FilterKind kind);
GUEST_ROUTINE(0x800F1B90, audio_filter_header_init);

} // namespace game
