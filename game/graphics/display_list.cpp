#include "game/graphics/display_list.hpp"

#include "game/hooks.hpp"

#include <limits>

namespace game {

/// How many commands there is room for, besides the closing ones.
static u32 room_at(Ptr<DisplayCommand> end) {
    for (u32 i = 0; i < frame_lists.count; ++i) {
        const auto& commands = frame_lists[i].commands;
        const s32 used = end - commands, usable = s32(commands.count - closing_commands);
        if (used >= 0 && used < s32(commands.count)) return used < usable ? u32(usable - used) : 0;
    }
    return std::numeric_limits<u32>::max(); // another list: its maker knows
}

void append(Ptr<Ptr<DisplayCommand>> end, std::initializer_list<DisplayCommand> commands) {
    const u32 room = room_at(*end);
    if (commands.size() <= room) return append_closing(end, commands);
    for (u32 i = 0; i < room; ++i) append_closing(end, {gfx::nothing()}); // else shorter ones would still get in
}

void append_closing(Ptr<Ptr<DisplayCommand>> end, std::initializer_list<DisplayCommand> commands) {
    Ptr<DisplayCommand> place = *end;
    for (const DisplayCommand command : commands) *place++ = command;
    hooks.commands_appended(*end, u32(commands.size()));
    *end = place;
}

} // namespace game
