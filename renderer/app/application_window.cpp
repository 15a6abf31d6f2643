/*
 * Wraps the SDL window that is drawn into, which is either the owner's or one opened here. An
 * event watch follows the window from construction to destruction and reads the display's refresh
 * rate again when it may have changed. The event filter comes later, with the first
 * processEvents() at which the listener asks for one, and is chained in front of the filter it
 * finds. The destructor first cuts the listener off, then takes out the filter if it is still the
 * current one, then the watch and an own window.
 */
#include "renderer/app/application_window.hpp"

#include <SDL_events.h>

#include <cstdio>
#include <mutex>
#include <vector>

namespace Ulvo {

/// What SDL calls with each event. It passes on what the listener leaves to the filter that was there before.
struct ApplicationWindow::EventFilter {
    std::mutex mutex;
    Listener* listener; // null when the window has gone
    SDL_EventFilter previous = nullptr;
    void* previousData = nullptr;

    static int SDLCALL run(void* data, SDL_Event* event) {
        auto& self = *static_cast<EventFilter*>(data);
        {
            const std::lock_guard lock(self.mutex);
            // The lock is held through the listener's call, so the destructor can't clear the
            // pointer while an event is being handled. SDL drops an event for which 0 is returned.
            if (self.listener && self.listener->sdlEventFilter(*event)) return 0;
        }
        return self.previous ? self.previous(self.previousData, event) : 1;
    }
};

/// SDL forgets all waiting events when the filter changes; a key's release might be among them.
static void setEventFilter(SDL_EventFilter filter, void* data) {
    const auto exchange = [](std::vector<SDL_Event>& events, SDL_eventaction action) {
        return SDL_PeepEvents(events.data(), int(events.size()), action, SDL_FIRSTEVENT, SDL_LASTEVENT);
    };
    // Room for events that arrive between counting and fetching.
    constexpr int newOnes = 64;
    std::vector<SDL_Event> waiting(SDL_PeepEvents(nullptr, 0, SDL_PEEKEVENT, SDL_FIRSTEVENT, SDL_LASTEVENT) + newOnes);
    waiting.resize(exchange(waiting, SDL_GETEVENT));
    SDL_SetEventFilter(filter, data);
    // Adding them this way bypasses the new filter, so it doesn't see events that the old one has
    // already let through.
    exchange(waiting, SDL_ADDEVENT);
}

static SDL_Window* openWindow() {
    constexpr int width = 1280, height = 720;
    SDL_Window* const window = SDL_CreateWindow("Ulvo", SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, width, height,
                                                SDL_WINDOW_RESIZABLE | SDL_WINDOW_VULKAN | SDL_WINDOW_ALLOW_HIGHDPI);
    if (!window) std::fprintf(stderr, "SDL_CreateWindow failed: %s\n", SDL_GetError());
    return window;
}

ApplicationWindow::ApplicationWindow(SDL_Window* ownersWindow, Listener& listener)
    : sdlWindow(ownersWindow ? ownersWindow : openWindow()), ownsWindow(!ownersWindow), listener(listener) {
    detectRefreshRate();
    SDL_AddEventWatch(noteEvent, this);
}

ApplicationWindow::~ApplicationWindow() {
    if (filter) {
        {
            const std::lock_guard lock(filter->mutex);
            filter->listener = nullptr;
        }
        SDL_EventFilter current = nullptr;
        void* data = nullptr;
        SDL_GetEventFilter(&current, &data);
        // Somebody who came later may still call ours; then it stays for good.
        if (data == filter) {
            setEventFilter(filter->previous, filter->previousData);
            delete filter;
        }
    }
    SDL_DelEventWatch(noteEvent, this);
    if (ownsWindow && sdlWindow) SDL_DestroyWindow(sdlWindow);
}

void ApplicationWindow::processEvents() {
    if (filter || !listener.usesWindowMessageFilter()) return;
    filter = new EventFilter{.listener = &listener};
    // Must be read before ours is set, or run() would call itself without end.
    SDL_GetEventFilter(&filter->previous, &filter->previousData);
    setEventFilter(EventFilter::run, filter);
}

int ApplicationWindow::noteEvent(void* data, SDL_Event* event) {
    auto& self = *static_cast<ApplicationWindow*>(data);
    if (event->type != SDL_WINDOWEVENT || event->window.windowID != SDL_GetWindowID(self.sdlWindow)) return 0;
    switch (event->window.event) {
    case SDL_WINDOWEVENT_MOVED:
    case SDL_WINDOWEVENT_SIZE_CHANGED: // perhaps since the display has another mode
    case SDL_WINDOWEVENT_DISPLAY_CHANGED: self.detectRefreshRate();
    }
    return 0;
}

void ApplicationWindow::detectRefreshRate() {
    SDL_DisplayMode mode;
    if (SDL_GetCurrentDisplayMode(SDL_GetWindowDisplayIndex(sdlWindow), &mode) != 0) {
        std::fprintf(stderr, "SDL_GetCurrentDisplayMode failed: %s\n", SDL_GetError());
        return;
    }
    // Rates ending in 9 are rounded up: 59 becomes 60 and 119 becomes 120, while 144 stays.
    rate = uint32_t(mode.refresh_rate + (mode.refresh_rate % 10 == 9)); // 59.94 Hz comes as 59
}

void ApplicationWindow::setFullScreen(bool fullScreen) {
    const uint32_t flags = SDL_GetWindowFlags(sdlWindow);
    // Returning here also keeps wasMaximized as it was before full screen when the same mode is
    // asked for twice.
    if (bool(flags & SDL_WINDOW_FULLSCREEN) == fullScreen) return;
    if (fullScreen) wasMaximized = flags & SDL_WINDOW_MAXIMIZED;
    SDL_SetWindowFullscreen(sdlWindow, fullScreen ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0);
    if (!fullScreen && wasMaximized) SDL_MaximizeWindow(sdlWindow);
}

} // namespace Ulvo
