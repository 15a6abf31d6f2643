/// Jumps to any stage or checkpoint, and snapshots of the checkpoints that the player reaches.
///
/// KESTRUN_JUMP=3@10,5.2@40 starts the stage at place 3 of the list after ten seconds, and goes to the second
/// checkpoint of the one at place 5 after forty. KESTRUN_RECORD_AT=60 takes a snapshot after a minute. KESTRUN_LEVELLOG
/// prints now and then where the player is. All times are the game's own.
#pragma once

#include "product/checkpoint_snapshots.hpp"
#include "product/stage_list.hpp"

namespace kestrun {

/// Asks for a jump in the game's next frame; of several the last counts. Both are places in the stage list; a
/// checkpoint that the stage doesn't have means its start. Any thread.
void request_stage_select(s32 stage, s32 checkpoint);

/// How long the game has run, counted in its steps: a busy machine changes nothing about what is seen when. Any thread.
double game_seconds();

// Called by the game, through game/hooks.hpp.

void levels_on_mode_update(bool gameplay);
void levels_apply_pending_checkpoint();
void levels_on_spawn();
void levels_mark_checkpoint_reached();

} // namespace kestrun
