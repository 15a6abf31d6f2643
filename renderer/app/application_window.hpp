/// The window that the renderer draws into.
#pragma once

#include <SDL_video.h>

#include <atomic>
#include <cstdint>

union SDL_Event;

namespace Ulvo {

class ApplicationWindow {
public:
    /// Sees events before the window's owner does.
    class Listener {
    public:
        virtual bool usesWindowMessageFilter() const = 0;
        /// True when nobody else is to have it. Called on the thread that handles events, which waits meanwhile.
        virtual bool sdlEventFilter(const SDL_Event& event) = 0;

    protected:
        ~Listener() = default;
    };

    /// Without a window of its owner's it opens one of its own.
    ApplicationWindow(SDL_Window* ownersWindow, Listener& listener);
    ~ApplicationWindow(); // the listener hears nothing after that
    ApplicationWindow(const ApplicationWindow&) = delete;

    SDL_Window* window() const { return sdlWindow; } // null when none could be opened

    /// To be called now and then: offers events to the listener from the moment it wants them.
    void processEvents();

    /// Of the display that shows it, in Hz; 0 when unknown. For any thread.
    uint32_t refreshRate() const { return rate; }

    void setFullScreen(bool fullScreen); // on the thread that handles the window's events

private:
    struct EventFilter;

    static int SDLCALL noteEvent(void* self, SDL_Event* event);
    void detectRefreshRate();

    SDL_Window* const sdlWindow;
    const bool ownsWindow;
    Listener& listener;
    EventFilter* filter = nullptr; // once installed
    std::atomic<uint32_t> rate = 0;
    bool wasMaximized = false; // before it filled the screen
};

} // namespace Ulvo
