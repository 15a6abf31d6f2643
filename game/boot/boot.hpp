/// The game's first routines: from the boot code over the idle thread to the main thread, which goes on to switch
/// between the title, stages and resets. What happens in a frame is done by the frame routine that it installs for
/// each.
#pragma once

#include "guest/routine.hpp"

namespace game {
using namespace guest;

/// What the main thread is to do next.
enum GameMode : s32 { mode_entered = -1, enter_title, enter_stage, reset_game, game_is_reset };
inline constexpr Global<0x80187FB8, s32> game_mode_request;

/// Called by the runtime once the game's code and data are in memory.
void game_boot_entry();
GUEST_ROUTINE(0x80025C00, game_boot_entry);
void game_boot_start_idle();
GUEST_ROUTINE(0x800E3C90, game_boot_start_idle);

// The threads.
void game_idle_thread(u32 argument);
GUEST_ROUTINE(0x800E3CF4, game_idle_thread);
void game_main_thread(u32 argument);
GUEST_ROUTINE(0x80025C50, game_main_thread);

// These never return.
void game_main_loop();
GUEST_ROUTINE(0x80025D94, game_main_loop);
void game_halt();
GUEST_ROUTINE(0x80025D8C, game_halt);

// What stands behind the endless loops. Nobody gets there.
void after_main_loop();
GUEST_ROUTINE(0x80025EF8, after_main_loop);
void after_idle_loop();
GUEST_ROUTINE(0x800E3D80, after_idle_loop);
void idle_thread_end();
GUEST_ROUTINE(0x800E3DB0, idle_thread_end);

} // namespace game
