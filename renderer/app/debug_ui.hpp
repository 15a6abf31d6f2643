/// Dear ImGui over the game, for developers.
#pragma once

#include "renderer/app/imgui_renderer.hpp"
#include "renderer/common/math.hpp"

#include <SDL_events.h>

#include <filesystem>
#include <string>

struct ImGuiContext;

namespace Ulvo {

/// One thread makes it, builds its frames and ends it; another one may draw the last frame meanwhile.
class DebugUI {
public:
    /// The events that nobody else is to get.
    struct InputClaim {
        bool mouse = false, keyboard = false;

        bool covers(const SDL_Event& event) const;
    };

    /// Without a window it has the given size and gets no input.
    DebugUI(const RenderInterface& renderInterface, RenderDevice& device, SDL_Window* window, uint2 offscreenSize = {});
    ~DebugUI();
    DebugUI(const DebugUI&) = delete;

    /// Where the places of its windows are kept; nowhere without a path. To be called before the first frame.
    void setIniPath(const std::filesystem::path& path);

    void processSdlEvent(const SDL_Event& event); // for the next frame

    /// From here to endFrame Dear ImGui belongs to the caller.
    void beginFrame();
    InputClaim endFrame();

    /// Draws the last frame into the framebuffer that the command list has set. The GPU must be done with the last
    /// call.
    void draw(RenderCommandList& commands, const RenderFramebuffer& framebuffer);

private:
    SDL_Window* const window;
    std::string iniPath;
    ImGuiContext* context = nullptr;
    std::unique_ptr<ImguiRenderer> renderer;
    const ImDrawData* lastFrame = nullptr;
    // Dear ImGui looks at the keys once a frame. They wait for that, or it would never see a key that is just tapped.
    std::vector<SDL_Event> keyReleases;
};

} // namespace Ulvo
