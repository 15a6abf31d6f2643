/// The renderer as the OS layer sees it. Made, used and destroyed on the graphics thread.
#pragma once

#include "vesperin/graphics_config.hpp"

#include <memory>

namespace vesperin {
union OSTask;
}

namespace vesperin::renderer {

/// The program's window, as the product made it.
struct WindowHandle {
    void* window = nullptr; // an SDL_Window
    u32 thread_id = 0xFFFFFFFF;
};

enum class SetupResult : u32 { success, missing_libraries, unsupported_api, api_failed, no_device };

class RendererContext {
public:
    virtual ~RendererContext() = default;

    /// Whether the renderer came up. When it didn't, only the setup result and the API are asked for.
    virtual bool is_valid() = 0;
    virtual SetupResult get_setup_result() const { return setup_result; }
    virtual GraphicsApi get_graphics_api() const { return graphics_api; }

    /// Applies what changed. True when the change was taken: `new_config` is then the next call's `old_config`.
    virtual bool update_config(const GraphicsConfig& old_config, const GraphicsConfig& new_config) = 0;
    virtual void set_present_mode() = 0;

    /// Takes a graphics task. Returns once the display list has been read, with its textures: the game goes on to
    /// overwrite them then.
    virtual void send_display_list(const OSTask& task) = 0;
    /// The game has sent all of a frame, in one list or several, and will show it next. Returns once it is drawn.
    virtual void end_frame() = 0;
    /// Comes in place of display lists, once per tick, while no game runs.
    virtual void send_dummy_workload(u32 framebuffer) = 0;
    /// Presents a frame, as get_vi_regs() describes it. Once per tick.
    virtual void update_screen() = 0;
    virtual void shutdown() = 0;

    virtual u32 get_display_refresh_rate() const = 0;
    virtual float get_resolution_scale() const = 0;

protected:
    SetupResult setup_result = SetupResult::success;
    GraphicsApi graphics_api = GraphicsApi::automatic;
};

/// Makes the product's renderer. Ends the process when the product registered none.
std::unique_ptr<RendererContext> create_render_context(WindowHandle window, bool developer_mode);

} // namespace vesperin::renderer
