/*
 * Appends commands to a display list without overrunning the frame's buffers. append asks room_at
 * how much is left and, when that is too little, leads the list over to the other buffer or shuts
 * it for good; append_closing does the writing and moves the end. Only append checks for room.
 */
#include "game/graphics/display_list.hpp"

#include "game/graphics/frame.hpp"
#include "game/hooks.hpp"

#include <limits>

namespace game {

// The difference is unsigned, so an end below the buffer wraps to a huge number and fails the same
// comparison.
static bool is_in(const FrameLists& lists, Ptr<DisplayCommand> end) {
    return u32(end - lists.commands) < lists.commands.count;
}

/// How many commands there is room for, besides the closing ones.
static u32 room_at(Ptr<DisplayCommand> end) {
    for (u32 i = 0; i < frame_lists.count; ++i) {
        const FrameLists& lists = frame_lists[i];
        if (!is_in(lists, end)) continue;
        const u32 used = u32(end - lists.commands), usable = lists.commands.count - closing_commands;
        return used < usable ? usable - used : 0;
    }
    return std::numeric_limits<u32>::max(); // another list: its maker knows
}

void append(Ptr<Ptr<DisplayCommand>> end, std::initializer_list<DisplayCommand> commands) {
    u32 room = room_at(*end);
    // Only this frame's own buffer leads on; from the other one there is nowhere left to go.
    if (commands.size() > room && is_in(frame_lists[frame_parity], *end)) {
        const Ptr<DisplayCommand> rest = frame_lists[frame_parity ^ 1].commands;
        // The jump takes one of the places kept for closing, so it fits even when room is 0.
        append_closing(end, {gfx::go_on(rest)});
        *end = rest;
        room = room_at(rest);
    }
    if (commands.size() <= room) return append_closing(end, commands);
    // Filling up makes room_at give 0 from now on.
    for (u32 i = 0; i < room; ++i) append_closing(end, {gfx::nothing()}); // else shorter ones would still get in
}

void append_closing(Ptr<Ptr<DisplayCommand>> end, std::initializer_list<DisplayCommand> commands) {
    Ptr<DisplayCommand> place = *end;
    for (const DisplayCommand command : commands) *place++ = command;
    // The end hasn't moved yet, so the hook gets the address of the first new command.
    hooks.commands_appended(*end, u32(commands.size()));
    *end = place;
}

} // namespace game
