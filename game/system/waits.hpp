/// How the game waits without a message: on the console its loops keep the processor busy, here they let others run.
#pragma once

namespace game {

/// Returns when no graphics task is in flight.
void wait_while_guest_flag();

/// The idle thread's loop.
[[noreturn]] void game_idle_wait();

} // namespace game
