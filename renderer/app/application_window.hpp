/// The window that the renderer draws into.
#pragma once

#include <SDL_video.h>

#include <atomic>
#include <cstdint>

union SDL_Event;

namespace Ulvo {

class ApplicationWindow {
public:
    /// Without a window of its owner's it opens one of its own.
    explicit ApplicationWindow(SDL_Window* ownersWindow);
    ~ApplicationWindow();
    ApplicationWindow(const ApplicationWindow&) = delete;

    SDL_Window* window() const { return sdlWindow; }

    /// Of the display that shows it, in Hz; 0 when unknown. For any thread.
    uint32_t refreshRate() const { return rate; }

    void setFullScreen(bool fullScreen); // on the thread that handles the window's events

private:
    static int SDLCALL noteEvent(void* self, SDL_Event* event);
    void detectRefreshRate();

    SDL_Window* const sdlWindow;
    const bool ownsWindow;
    std::atomic<uint32_t> rate = 0;
};

} // namespace Ulvo
