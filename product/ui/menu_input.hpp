/// What the player does in a menu, whichever device he does it with.
#pragma once

#include "guest/types.hpp"

#include <SDL_events.h>

#include <optional>

namespace kestrun {

enum class MenuDevice { controller, keyboard, mouse };

/// Since the last picture.
struct MenuPress {
    struct Point {
        float x, y;
    };

    s32 down = 0, right = 0; // steps; up and left are negative
    bool choose = false, back = false;
    bool close = false;                         // the whole menu at once
    std::optional<Point> moved_to;              // the mouse, in the window's units
    MenuDevice device = MenuDevice::controller; // that was used last of all
};

class MenuInput {
public:
    /// True when the event was meant for the menu.
    bool handle(const SDL_Event& event, u64 now);

    /// What came since the last call. A direction that is held down comes again and again.
    MenuPress take(u64 now);

private:
    struct Direction {
        s32 down = 0, right = 0;
        friend bool operator==(const Direction&, const Direction&) = default;
    };

    bool handle_key(const SDL_KeyboardEvent& key, u64 now);
    bool handle_button(const SDL_ControllerButtonEvent& button, u64 now);
    void move_stick(const SDL_ControllerAxisEvent& axis, u64 now);
    void step(Direction direction);
    void hold(Direction direction, u64 now);
    void let_go(Direction direction);

    MenuPress press;
    Direction held;
    u64 next_repeat = 0; // nanoseconds
    Direction stick;     // where it is pushed to
};

} // namespace kestrun
