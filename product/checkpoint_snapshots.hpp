/// The game's state at a checkpoint, kept in a file for each checkpoint that was ever reached.
#pragma once

#include "product/stage_list.hpp"

namespace kestrun {

bool is_checkpoint_recorded(s32 stage, Checkpoint checkpoint); // any thread

/// Keeps what the game saved when it reached its last checkpoint; the file is written in the background. On the game's
/// threads, as the next one.
void record_checkpoint();

/// Puts a snapshot in the place of what the game saved. False, with nothing changed, when there is none that
/// is whole.
bool restore_checkpoint(s32 stage, Checkpoint checkpoint);

} // namespace kestrun
