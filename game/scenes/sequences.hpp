/// A scene as a whole: who has the camera and the figures, and what is put back when it ends. Scripts begin and end
/// scenes by `event_sequence_control` (game/upward_calls.hpp).
#pragma once

#include "guest/routine.hpp"

namespace game {
using namespace guest;

/// Forgets views and cameras, without ending them.
bool sequence_state_clear();
GUEST_ROUTINE(0x8009E184, sequence_state_clear);
/// The same, and who has the camera.
bool sequence_state_reset();
GUEST_ROUTINE(0x8009E100, sequence_state_reset);

/// What ends with a stage: its scripts' flags, counters and timers, and the checkpoint.
void progress_flags_reset();
GUEST_ROUTINE(0x8009CAD8, progress_flags_reset);

/// Something that only one scene needs: a fire, a machine's start, a light. False: there is no such action.
bool special_action_run(s32 action);
GUEST_ROUTINE(0x800A1404, special_action_run);

} // namespace game
