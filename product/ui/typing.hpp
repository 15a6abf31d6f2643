/// A text that the player types, one at a time. All on the main thread.
#pragma once

#include <SDL_events.h>

#include <functional>
#include <string>

namespace kestrun {

/// Handhelds show a keyboard for it. `keep` is called with the new text, unless the player drops it.
void start_typing(const std::string& text, size_t longest, std::function<void(const std::string&)> keep);
void stop_typing(); // and drop it

/// While somebody types, all keys and buttons are his; true when the event was one.
bool handle_typing(const SDL_Event& event);

/// The text so far; null when nobody types.
const std::string* get_typed_text();

} // namespace kestrun
