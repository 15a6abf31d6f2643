/*
 * Drives ApplicationWindow's SDL event filter without a real screen. Events are pushed straight to
 * SDL: the window's filter offers them to the listener first and passes the rest to the filter
 * that was set before, and what both let through waits in the queue for the owner. The filter
 * comes with processEvents while the listener wants it, and lets go of the listener when the
 * window ends.
 */
#include "renderer/app/application_window.hpp"

#include <SDL.h>

#include <gtest/gtest.h>

#include <vector>

using namespace Ulvo;

namespace {

/// Takes the events of its own type.
struct Taker final : ApplicationWindow::Listener {
    bool wants = true;
    uint32_t type = SDL_USEREVENT;
    int seen = 0;

    bool usesWindowMessageFilter() const override { return wants; }
    bool sdlEventFilter(const SDL_Event& event) override {
        ++seen;
        return event.type == type;
    }
};

// SDL drops an event when its filter returns 0, so SDL_QUIT doesn't get into the queue. The count
// tells how many events came this far.
int SDLCALL refuseQuit(void* count, SDL_Event* event) {
    ++*static_cast<int*>(count);
    return event->type != SDL_QUIT;
}

class EventFilter : public testing::Test {
protected:
    void SetUp() override {
        setenv("SDL_VIDEODRIVER", "dummy", 1);
        ASSERT_EQ(SDL_Init(SDL_INIT_VIDEO), 0) << SDL_GetError();
        sdlWindow = SDL_CreateWindow("events", 0, 0, 64, 64, SDL_WINDOW_HIDDEN);
        ASSERT_TRUE(sdlWindow);
        SDL_FlushEvents(SDL_FIRSTEVENT, SDL_LASTEVENT);
    }
    void TearDown() override { SDL_Quit(); }

    static void push(uint32_t type) {
        SDL_Event event{};
        event.type = type;
        SDL_PushEvent(&event);
    }
    /// The types of those that wait for the window's owner.
    static std::vector<uint32_t> waiting() {
        std::vector<uint32_t> types;
        for (SDL_Event event; SDL_PeepEvents(&event, 1, SDL_GETEVENT, SDL_FIRSTEVENT, SDL_LASTEVENT) > 0;)
            types.push_back(event.type);
        return types;
    }
    using Types = std::vector<uint32_t>;

    SDL_Window* sdlWindow = nullptr;
    Taker listener;
};

} // namespace

TEST_F(EventFilter, LeavesTheOwnerWhatTheListenerDoesNotTake) {
    int offeredBefore = 0;
    SDL_SetEventFilter(refuseQuit, &offeredBefore);
    {
        ApplicationWindow window(sdlWindow, listener);
        listener.wants = false;
        window.processEvents();
        push(SDL_USEREVENT);
        EXPECT_EQ(listener.seen, 0);

        listener.wants = true;
        // Wanting it is not enough: the filter is set in processEvents, so this event still passes
        // the listener by.
        push(SDL_KEYUP);
        // Repeated calls must not put the filter on top of itself, or it would pass events on to
        // itself.
        for (int i = 0; i < 3; ++i) window.processEvents();
        for (const uint32_t type : {SDL_USEREVENT, SDL_KEYDOWN, SDL_QUIT}) push(type);
        EXPECT_EQ(listener.seen, 3);
        // Two from before the filter, then SDL_KEYDOWN and SDL_QUIT. The listener took
        // SDL_USEREVENT before refuseQuit could see it.
        EXPECT_EQ(offeredBefore, 4);
        push(SDL_KEYUP);
    }
    for (const uint32_t type : {SDL_USEREVENT, SDL_QUIT}) push(type);
    EXPECT_EQ(listener.seen, 4);
    EXPECT_EQ(waiting(), (Types{SDL_USEREVENT, SDL_KEYUP, SDL_KEYDOWN, SDL_KEYUP, SDL_USEREVENT}));
    SDL_EventFilter filter;
    void* data;
    EXPECT_TRUE(SDL_GetEventFilter(&filter, &data) && filter == refuseQuit && data == &offeredBefore);
}

/// Whoever set a filter later and goes on asking ours must not reach a window that has gone.
TEST_F(EventFilter, StaysBehindALaterOne) {
    // Static, because SDL keeps this filter and its data after the body has returned.
    static struct Chain {
        SDL_EventFilter previous;
        void* data;
    } chain;
    {
        ApplicationWindow window(sdlWindow, listener);
        window.processEvents();
        SDL_GetEventFilter(&chain.previous, &chain.data);
        SDL_SetEventFilter(
            [](void* next, SDL_Event* event) {
                return static_cast<Chain*>(next)->previous(static_cast<Chain*>(next)->data, event);
            },
            &chain);
        push(SDL_USEREVENT);
        EXPECT_EQ(listener.seen, 1);
    }
    // The chain still calls the window's function here, which has to let the event through without
    // asking the listener.
    push(SDL_USEREVENT);
    EXPECT_EQ(listener.seen, 1);
    EXPECT_EQ(waiting(), Types{SDL_USEREVENT});
}
