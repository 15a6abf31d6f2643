/*
 * Choosing a stage notes it in the progress and then chooses its first map, which also sets the
 * matching data index.
 */
#include "game/stage/stages.hpp"

#include "game/stage/progress.hpp"

namespace game {

void set_current_map(u8 map) {
    current_map = map;
    stage_data_index = stage_data_indices[map];
}

void set_current_stage(u8 stage) {
    stage_progress->stage = stage;
    set_current_map(first_maps[stage]);
}

extern const std::span<const RoutineEntry> stage_routines{routines<set_current_stage>};

} // namespace game
