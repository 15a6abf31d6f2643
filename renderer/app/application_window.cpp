#include "renderer/app/application_window.hpp"

#include <SDL_events.h>

#include <cstdio>

namespace Ulvo {

static SDL_Window* openWindow() {
    constexpr int width = 1280, height = 720;
    return SDL_CreateWindow("Ulvo", SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, width, height,
                            SDL_WINDOW_RESIZABLE | SDL_WINDOW_VULKAN | SDL_WINDOW_ALLOW_HIGHDPI);
}

ApplicationWindow::ApplicationWindow(SDL_Window* ownersWindow)
    : sdlWindow(ownersWindow ? ownersWindow : openWindow()), ownsWindow(!ownersWindow) {
    detectRefreshRate();
    SDL_AddEventWatch(noteEvent, this);
}

ApplicationWindow::~ApplicationWindow() {
    SDL_DelEventWatch(noteEvent, this);
    if (ownsWindow) SDL_DestroyWindow(sdlWindow);
}

int ApplicationWindow::noteEvent(void* self, SDL_Event* event) {
    if (event->type == SDL_WINDOWEVENT &&
        (event->window.event == SDL_WINDOWEVENT_MOVED || event->window.event == SDL_WINDOWEVENT_DISPLAY_CHANGED))
        static_cast<ApplicationWindow*>(self)->detectRefreshRate();
    return 0;
}

void ApplicationWindow::detectRefreshRate() {
    SDL_DisplayMode mode;
    if (SDL_GetCurrentDisplayMode(SDL_GetWindowDisplayIndex(sdlWindow), &mode) != 0) {
        std::fprintf(stderr, "SDL_GetCurrentDisplayMode failed: %s\n", SDL_GetError());
        return;
    }
    rate = uint32_t(mode.refresh_rate + (mode.refresh_rate % 10 == 9)); // 59.94 Hz comes as 59
}

void ApplicationWindow::setFullScreen(bool fullScreen) {
    SDL_SetWindowFullscreen(sdlWindow, fullScreen ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0);
}

} // namespace Ulvo
