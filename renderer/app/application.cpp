#include "renderer/app/application.hpp"

#include "renderer/app/clear_screen.hpp"

#include <SDL_video.h>

namespace Ulvo {

Application::Application(const ConsoleBindings& c, const ApplicationOptions& o) : core(c), options(o) {}

Application::~Application() { end(); }

SetupResult Application::setup(uint32_t) {
    graphicsAPI = userConfig.graphicsAPI == GraphicsAPI::Automatic ? GraphicsAPI::Vulkan : userConfig.graphicsAPI;
    if (graphicsAPI != GraphicsAPI::Vulkan) return SetupResult::UnsupportedGraphicsAPI;
    screen = std::make_unique<ClearScreen>(core.window);
    return screen->setup();
}

void Application::end() { screen.reset(); }

void Application::updateScreen() { screen->present(); }

void Application::setFullScreen(bool fullScreen) {
    SDL_SetWindowFullscreen(core.window, fullScreen ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0);
}

uint32_t Application::refreshRate() const {
    SDL_DisplayMode mode;
    if (SDL_GetCurrentDisplayMode(SDL_GetWindowDisplayIndex(core.window), &mode) != 0) return 0;
    return uint32_t(mode.refresh_rate);
}

int32_t Application::presentHeight() const { return screen ? screen->height() : 0; }

} // namespace Ulvo
