/// What the product does for the OS layer, and the OS layer's start.
#pragma once

#include "guest/errors.hpp"
#include "guest/memory.hpp"
#include "vesperin/renderer_context.hpp"

#include <memory>
#include <string>

namespace vesperin {

union OSThread;

// Any callback may be missing, unless said otherwise.

struct RspCallbacks {
    void (*init_rsp_constants)() = nullptr;
    bool (*run_rsp_microcode)(const OSTask& task) = nullptr; // false ends the process
};

struct RendererCallbacks {
    std::unique_ptr<renderer::RendererContext> (*create_render_context)(renderer::WindowHandle window,
                                                                        bool developer_mode) = nullptr; // mandatory
    std::string (*get_graphics_api_name)(renderer::GraphicsApi api) = nullptr;
};

struct AudioCallbacks {
    void (*queue_samples)(guest::Ptr<s16> samples, u32 count) = nullptr; // count is that of both channels together
    u32 (*get_frames_remaining)() = nullptr;
    void (*set_frequency)(u32 rate) = nullptr;
};

enum class Device : u32 { none, controller };
enum class Pak : u32 { none, rumble };
struct ConnectedDevice {
    Device device = Device::none;
    Pak pak = Pak::none;
};

struct InputCallbacks {
    void (*poll_input)() = nullptr;
    bool (*get_input)(u32 controller, u16& buttons, float& x, float& y) = nullptr; // x and y from -1 to 1, up positive
    void (*set_rumble)(u32 controller, bool on) = nullptr;
    ConnectedDevice (*get_connected_device_info)(u32 controller) = nullptr;
};

struct EventsCallbacks {
    void (*vi_callback)() = nullptr;       // on the VI thread, each tick
    void (*gfx_init_callback)() = nullptr; // on the graphics thread, once the renderer is up
};

struct ThreadsCallbacks {
    std::string (*get_game_thread_name)(guest::Ptr<OSThread> thread) = nullptr;
};

struct Callbacks {
    RspCallbacks rsp;
    RendererCallbacks renderer;
    AudioCallbacks audio;
    InputCallbacks input;
    EventsCallbacks events;
    MessageBox message_box = nullptr;
    ThreadsCallbacks threads;
};

/// Called once, before any thread of the OS layer exists.
void set_callbacks(const Callbacks& callbacks);
const Callbacks& callbacks();

/// Starts the OS layer. The calling thread is the one that will boot the game.
void preinit(renderer::WindowHandle window);

} // namespace vesperin
