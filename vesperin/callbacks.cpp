/*
 * Keeps the product's one set of callbacks and starts the OS layer, whose threads read that set
 * without a lock, so set_callbacks has to come before preinit.
 */
#include "vesperin/callbacks.hpp"

#include "vesperin/devices.hpp"
#include "vesperin/events.hpp"
#include "vesperin/threads.hpp"
#include "vesperin/time.hpp"

namespace vesperin {

static Callbacks registered;

void set_callbacks(const Callbacks& callbacks) {
    registered = callbacks;
    set_message_box(callbacks.message_box);
}

const Callbacks& callbacks() { return registered; }

void preinit(renderer::WindowHandle window) {
    set_is_game_thread(true);
    // Returns only once the renderer is up.
    init_events(window);
    start_timer_thread();
    set_audio_frequency(48000);
    start_thread_cleaner();
}

} // namespace vesperin
