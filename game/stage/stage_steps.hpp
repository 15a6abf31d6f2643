/// What the main loop does for the title and for a stage: it prepares it, then has its step called on each retrace with
/// the number of graphics tasks that are still drawing.
#pragma once

#include "guest/routine.hpp"

namespace game {
using namespace guest;

void title_start(); // for the title
GUEST_ROUTINE(0x80073480, title_start);
void title_frame_step(u32 tasks_in_flight);
GUEST_ROUTINE(0x80073600, title_frame_step);

void stage_start();
GUEST_ROUTINE(0x8004B930, stage_start);
void stage_frame_step(u32 tasks_in_flight);
GUEST_ROUTINE(0x8004BA40, stage_frame_step);
inline constexpr Global<0x80105204, s32> logic_phase; // stages go on with every second retrace

/// What a stage does besides drawing.
inline constexpr Global<0x8016A422, u16> stage_run_flags;
enum StageRun : u16 { stage_runs = 1, stage_is_left = 2 }; // for the title

/// Leaves out a frame, once no task that was handed over before is drawing any more, or at once.
inline constexpr Global<0x8016A494, u8> frames_to_leave_out;
enum LeaveOut : u8 { leave_out_after_tasks = 1, leave_out_next = 2 };
inline constexpr Global<0x80105200, u8> leave_out_frame;

// What all screens need: fonts and models. And what all stages need, which some screens overwrite.
inline constexpr CartridgeOffset common_data_place{0xF87B0}, stage_common_data_place{0x109070};
inline constexpr u32 common_data_size = 0x108C0, stage_common_data_size = 0xB150;
void load_stage_common_data();

/// Puts the cameras of the views where the title has them.
void view_defaults_reset();
GUEST_ROUTINE(0x800736C0, view_defaults_reset);

} // namespace game
