/*
 * Runs a Dear ImGui context over SDL's window and keeps the draw data of its last frame for an
 * ImguiRenderer. SDL events feed the context, beginFrame() and endFrame() enclose the widgets, and
 * draw() records the result. beginFrame() holds imguiMutex until endFrame() on the same thread
 * releases it, so draw() can't read the data while it is being rebuilt.
 */
#include "renderer/app/debug_ui.hpp"

#include <SDL_events.h>
#include <imgui.h>

#if __has_include(<backends/imgui_impl_sdl2.h>)
#include <backends/imgui_impl_sdl2.h>
#else // before 1.89
#include <backends/imgui_impl_sdl.h>
#endif

namespace Ulvo {

bool DebugUI::InputClaim::covers(const SDL_Event& event) const {
    switch (event.type) {
    case SDL_MOUSEMOTION:
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
    case SDL_MOUSEWHEEL: return mouse;
    case SDL_KEYDOWN:
    case SDL_KEYUP: return keyboard;
    default: return false;
    }
}

DebugUI::DebugUI(const RenderInterface& renderInterface, RenderDevice& device, SDL_Window* window, uint2 offscreenSize)
    : window(window) {
    const std::lock_guard lock(imguiMutex);
    IMGUI_CHECKVERSION();
    context = ImGui::CreateContext();
    ImGui::SetCurrentContext(context);
    ImGui::StyleColorsDark();
    ImGuiIO& io = ImGui::GetIO();
    io.IniFilename = nullptr;
    // Promises that the renderer heeds VtxOffset, which lets a window with 16-bit indices use more
    // than 65,536 vertices.
    io.BackendFlags |= ImGuiBackendFlags_RendererHasVtxOffset;
    if (window) ImGui_ImplSDL2_InitForVulkan(window);
    else io.DisplaySize = {float(offscreenSize.x), float(offscreenSize.y)};
    renderer = std::make_unique<ImguiRenderer>(renderInterface, device, *io.Fonts);
}

DebugUI::~DebugUI() {
    const std::lock_guard lock(imguiMutex);
    ImGui::SetCurrentContext(context);
    if (window) ImGui_ImplSDL2_Shutdown();
    ImGui::DestroyContext(context);
}

void DebugUI::setIniPath(const std::filesystem::path& path) {
    const std::lock_guard lock(imguiMutex);
    ImGui::SetCurrentContext(context);
    iniPath = path;
    // Dear ImGui keeps just the pointer, so the text has to live on in iniPath. Null turns loading
    // and saving off.
    ImGui::GetIO().IniFilename = iniPath.empty() ? nullptr : iniPath.c_str();
}

void DebugUI::processSdlEvent(const SDL_Event& event) {
    if (!window) return;
    if (event.type == SDL_KEYUP) return keyReleases.push_back(event);
    const std::lock_guard lock(imguiMutex);
    ImGui::SetCurrentContext(context);
    ImGui_ImplSDL2_ProcessEvent(&event);
}

void DebugUI::beginFrame() {
    imguiMutex.lock();
    ImGui::SetCurrentContext(context);
    if (window) ImGui_ImplSDL2_NewFrame();
    ImGui::NewFrame();
    // Handed over after NewFrame(), the releases count for the next frame, and this one still sees
    // the key held down.
    for (const SDL_Event& event : keyReleases) ImGui_ImplSDL2_ProcessEvent(&event);
    keyReleases.clear();
}

DebugUI::InputClaim DebugUI::endFrame() {
    ImGui::Render();
    lastFrame = ImGui::GetDrawData();
    const ImGuiIO& io = ImGui::GetIO();
    const InputClaim claim{io.WantCaptureMouse, io.WantCaptureKeyboard};
    imguiMutex.unlock();
    return claim;
}

void DebugUI::draw(RenderCommandList& commands, const RenderFramebuffer& framebuffer) {
    const std::lock_guard lock(imguiMutex);
    if (lastFrame) renderer->record(commands, framebuffer, *lastFrame);
}

} // namespace Ulvo
