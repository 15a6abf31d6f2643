/// Follows display lists through all that they call, and tells what no signal processor could make sense of: a list
/// that isn't there, or that doesn't end.
#pragma once

#include "game/graphics/display_list.hpp"
#include "vesperin/rsp.hpp"

#include <array>
#include <cstdio>
#include <string>
#include <vector>

class DisplayListCheck {
public:
    /// What is wrong with a frame's lists; empty when they are sound.
    std::string check(const std::vector<vesperin::OSTask>& frame) {
        segments = {};
        commands = 0;
        std::string wrong;
        for (const vesperin::OSTask& task : frame)
            if (wrong.empty()) wrong = follow(task.data, 0);
        return wrong;
    }

private:
    static constexpr u32 deepest = 18, most_commands = 100'000;
    std::array<u32, 16> segments{};
    u32 commands = 0;

    static bool is_known(u32 number) {
        constexpr u32 load_microcode = 0xDD; // the game never does
        return (number >= 0x01 && number <= 0x08) || (number >= 0xD7 && number != load_microcode);
    }

    std::string follow(u32 list, u32 depth) {
        const u32 start = list;
        const auto wrong = [&](const char* what) {
            char text[100];
            std::snprintf(text, sizeof text, "%s at %06X in the list %06X", what, list, start);
            return std::string(text);
        };
        if (depth > deepest) return wrong("too deep a call");
        for (;; list += sizeof(game::DisplayCommand)) {
            list &= 0xFFFFFF;
            if (list >= guest::console_memory_size || list % 8 != 0) return wrong("no memory");
            if (++commands > most_commands) return wrong("no end");
            const game::DisplayCommand command = *guest::Ptr<game::DisplayCommand>(list | guest::memory_start);
            const u32 w0 = command.w0, w1 = command.w1;
            if (!is_known(w0 >> 24)) return wrong("no command");
            if (w0 >> 24 == 0xDF) return "";
            if (w0 >> 16 == 0xDB06) segments[w0 / 4 & 15] = w1;
            if (w0 >> 24 != 0xDE) continue;
            const u32 called = segments[w1 >> 24 & 15] + (w1 & 0xFFFFFF);
            const std::string below = follow(called, depth + 1);
            if (!below.empty()) return below + wrong(", called");
            if (w0 >> 16 & 1) return ""; // a jump
        }
    }
};
