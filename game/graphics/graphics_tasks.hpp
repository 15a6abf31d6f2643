/// The game's pace: on each retrace the frame thread calls the current frame routine, which hands over display lists as
/// graphics tasks; when the last one of a frame is done, the frame is shown.
#pragma once

#include "game/graphics/display_list.hpp"
#include "game/system/frame_scheduler.hpp"

namespace game {

union Microcode {
    u8 bytes[8];
    Field<0, u32> code;
    Field<4, u32> data;
};
enum GraphicsMicrocode : s32 { triangle_microcode, line_microcode };
inline constexpr GlobalArray<0x80113180, Microcode, 2> graphics_microcodes;

inline constexpr GlobalArray<0x80113190, u32, 2> frame_buffers;
inline constexpr GlobalArray<0x801131A0, DisplayCommand, 8> first_display_list; // sets the pipeline up

inline constexpr Global<0x801AADFC, u32> graphics_tasks_in_flight; // handed over and not yet read
inline constexpr Global<0x80113340, Callback<void(u32 tasks_in_flight)>> frame_routine;
inline constexpr Global<0x801C37F0, u32> target_frame_buffer; // that the next task draws into
inline constexpr Global<0x801446D0, u32> depth_buffer;

/// How many bytes from a physical address on display lists may draw over: what is left of a frame buffer, of the depth
/// buffer, or of the memory behind the game's own, where mods have their images.
u32 drawable_bytes(u32 address);

/// Starts the frame thread and runs a first task.
void graphics_system_init();
GUEST_ROUTINE(0x800ECD80, graphics_system_init);

/// Hands a display list over. The flags are TaskFlags, in the upper half the signal processor's own. No more than ten
/// tasks may be in flight.
void gfx_submit(Ptr<DisplayCommand> list, u32 bytes, s32 microcode, u32 flags);
GUEST_ROUTINE(0x800ECA64, gfx_submit);

/// Waits until no task is in flight, so that two routines never share a frame. Null for none.
void set_frame_routine(Callback<void(u32 tasks_in_flight)> routine);
GUEST_ROUTINE(0x800ECBE0, set_frame_routine);

/// Returns when all lists have been read, drawn or not. On the console this loop keeps the processor busy; others run.
void wait_for_graphics_tasks();

void wait_retraces(u32 count);
GUEST_ROUTINE(0x800EEA90, wait_retraces);

/// Retraces a second: 50 or 60.
u8 get_display_rate();
GUEST_ROUTINE(0x800EC78C, get_display_rate);

void screen_off();
GUEST_ROUTINE(0x800ECC40, screen_off);
void screen_on_next_frame();
GUEST_ROUTINE(0x800ECC70, screen_on_next_frame);

/// Says what happens when the last task of a frame is done.
void set_frame_shown_routine(Callback<void(Ptr<TaskRequest>)> routine);
GUEST_ROUTINE(0x800EDFF0, set_frame_shown_routine);
void swap_to_request_buffer(Ptr<TaskRequest> request);
GUEST_ROUTINE(0x800EE030, swap_to_request_buffer);

inline constexpr Global<0x801C6FF0, Ptr<u32>> frame_buffer_table;
inline constexpr Global<0x80113170, u32> frame_buffer_count;
/// Frames are drawn into these buffers in turn, beginning with one that isn't shown.
void frame_buffers_setup(Ptr<u32> buffers, u32 count);
GUEST_ROUTINE(0x800EE050, frame_buffers_setup);
void set_frame_buffer_mode(u8 count);
GUEST_ROUTINE(0x800EC780, set_frame_buffer_mode);

// Parts of the start, and the threads.
void frame_thread_start();
GUEST_ROUTINE(0x800EDEC0, frame_thread_start);
void gfx_ring_init();
GUEST_ROUTINE(0x800EC8B4, gfx_ring_init);
void frame_thread(u32 argument);
GUEST_ROUTINE(0x800EDF18, frame_thread);
void done_thread(u32 argument);
GUEST_ROUTINE(0x800EC7A0, done_thread);

} // namespace game
