/// What the player does in a menu, whichever device he does it with.
#pragma once

#include "guest/types.hpp"

#include <SDL_events.h>

#include <deque>
#include <map>
#include <optional>

namespace kestrun {

enum class MenuDevice { controller, keyboard, mouse };

/// One thing at a time, or nothing.
struct MenuPress {
    struct Point {
        float x, y;
        friend bool operator==(const Point&, const Point&) = default;
    };

    s32 down = 0, right = 0; // steps; up and left are negative
    bool choose = false, back = false;
    bool close = false;                         // the whole menu at once
    std::optional<Point> moved_to;              // the mouse, in the window's units
    MenuDevice device = MenuDevice::controller; // that was used last of all

    friend bool operator==(const MenuPress&, const MenuPress&) = default;
};

/// A stick pushed less far, of 32767, is let go. Worn ones never come to rest.
inline constexpr s32 stick_let_go = 12288;

class MenuInput {
public:
    /// True when the event was meant for the menu.
    bool handle(const SDL_Event& event, u64 now);

    /// For what isn't meant for the menu: a stick that was pushed elsewhere may be let go here.
    void watch(const SDL_Event& event);

    /// The first of those that wait, so that each finds the page that the one before has left. A direction that is held
    /// down comes again and again.
    MenuPress take(u64 now);

private:
    struct Stick {
        s32 x = 0, y = 0;
        Uint32 time = 0;  // of its last event
        MenuPress pushed; // the direction in which it was

        MenuPress direction() const; // in which it is now
    };

    void add(MenuPress press);
    void hold(const MenuPress& direction, u64 now);
    bool handle_switch(MenuDevice used, const MenuPress& meaning, bool pressed, u64 now);
    void move_stick(const SDL_ControllerAxisEvent& axis, u64 now);
    void follow_stick(Stick& stick, u64 now);

    MenuDevice device = MenuDevice::controller;
    std::deque<MenuPress> waiting;
    MenuPress held;      // a direction
    u64 next_repeat = 0; // nanoseconds
    std::map<SDL_JoystickID, Stick> sticks;
};

} // namespace kestrun
