/// A controller that exists only for SDL, whose buttons and sticks a test moves.
#pragma once

#include "product/input.hpp"

#include <SDL.h>

#include <functional>
#include <utility>

namespace kestrun {

class VirtualController {
public:
    using Motors = std::function<void(u16 low, u16 high)>;

    // SDL's joysticks must be initialised before. SDL gets a pointer to the member that holds the
    // callback, so the object has to stay where it is. The deleted copy constructor rules out
    // moving as well.
    explicit VirtualController(Motors run_motors = [](u16, u16) {}) : motors(std::move(run_motors)) {
        SDL_VirtualJoystickDesc description{};
        description.version = SDL_VIRTUAL_JOYSTICK_DESC_VERSION;
        description.type = SDL_JOYSTICK_TYPE_GAMECONTROLLER;
        description.naxes = SDL_CONTROLLER_AXIS_MAX;
        description.nbuttons = SDL_CONTROLLER_BUTTON_MAX;
        description.userdata = &motors;
        // SDL wants a plain function pointer, so the lambda captures nothing and reaches the
        // callback through the user data.
        description.Rumble = [](void* motors, u16 low, u16 high) {
            (*static_cast<Motors*>(motors))(low, high);
            SDL_version version;
            SDL_GetVersion(&version);
            return int(version.patch >= 50); // on top of SDL 3, which gets the answer as it is, 0 means a failure
        };
        // The index is only a place in SDL's current list and can shift when devices come and go.
        // The instance id stays, so unplug searches by it.
        const int index = SDL_JoystickAttachVirtualEx(&description);
        id = SDL_JoystickGetDeviceInstanceID(index);
        joystick = SDL_JoystickOpen(index);
        // Axes begin at 0, which for a trigger means half pulled. This puts them at rest.
        release();
    }
    VirtualController(const VirtualController&) = delete;
    ~VirtualController() { unplug(); }

    // May be called by a test and again by the destructor. The pointer is null after the first
    // time, which makes the second do nothing.
    void unplug() {
        if (!joystick) return;
        SDL_JoystickClose(std::exchange(joystick, nullptr));
        for (int index = 0; index < SDL_NumJoysticks(); ++index)
            if (SDL_JoystickGetDeviceInstanceID(index) == id) SDL_JoystickDetachVirtual(index);
    }
    // Takes the whole state, not a change: a button whose bit is missing is let go. Bit n stands
    // for SDL's button n, so the value 2 holds down button 1 alone.
    void press(u32 buttons) {
        for (int button = 0; button < SDL_CONTROLLER_BUTTON_MAX; ++button)
            SDL_JoystickSetVirtualButton(joystick, button, buttons >> button & 1);
        // Triggers are axes for SDL, from -32768 at rest to 32767 fully pulled.
        push(SDL_CONTROLLER_AXIS_TRIGGERLEFT, buttons & controller::left_trigger ? 32767 : -32768);
        push(SDL_CONTROLLER_AXIS_TRIGGERRIGHT, buttons & controller::right_trigger ? 32767 : -32768);
    }
    // SDL passes the value on with its next update of the joysticks, not at once.
    void push(SDL_GameControllerAxis axis, s16 value) { SDL_JoystickSetVirtualAxis(joystick, axis, value); }
    void push_sticks(float left_x, float left_y, float right_x = 0, float right_y = 0) {
        // Up is positive for the caller and negative for SDL, so a left_y of 1 becomes -32767. The
        // order is that of SDL's first four axes.
        const float values[] = {left_x, -left_y, right_x, -right_y};
        // Values must lie between -1 and 1, since more wouldn't fit into 16 bits.
        for (int axis = 0; axis < 4; ++axis) push(SDL_GameControllerAxis(axis), s16(32767 * values[axis]));
    }
    void release() {
        press(0);
        push_sticks(0, 0);
    }

private:
    Motors motors;
    SDL_JoystickID id;
    SDL_Joystick* joystick;
};

} // namespace kestrun
