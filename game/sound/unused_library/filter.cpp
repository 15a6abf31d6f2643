/*
 * Gives a filter the header that the filters share: its callbacks and kind, with a null source
 * until a change links one.
 */
#include "game/sound/unused_library/filter.hpp"

namespace game {

void audio_filter_header_init(Ptr<AudioFilter> filter, Callback<FilterPull> pull, Callback<FilterChange> change,
                              FilterKind kind) {
    filter->source = null;
    filter->pull = pull;
    filter->change = change;
    filter->input = 0;
    filter->output = 0;
    filter->kind = kind;
}

extern const std::span<const RoutineEntry> audio_filter_routines{routines<audio_filter_header_init>};

} // namespace game
