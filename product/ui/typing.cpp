/*
 * Holds the one text being typed and edits it from SDL's events. start_typing() sets it up; from
 * then on handle_typing() takes keys, buttons and the mouse until the text is kept or dropped, and
 * finish() ends both ways. An empty `typing` means that nobody types.
 */
#include "product/ui/typing.hpp"

#include <optional>
#include <string_view>
#include <utility>

namespace kestrun {

namespace {

struct Typing {
    std::string text;
    size_t longest; // in bytes
    std::function<void(const std::string&)> keep;
};
std::optional<Typing> typing;

void finish(bool keep) {
    // Needs a text being typed. It is taken out before `keep` is called, so that function finds
    // typing over and could start anew.
    const Typing done = *std::exchange(typing, std::nullopt);
    if (keep) done.keep(done.text);
}

// In UTF-8, "é" is the bytes C3 A9: the loop removes A9, the last line C3.
void remove_last_character() {
    std::string& text = typing->text;
    while (!text.empty() && (text.back() & 0xC0) == 0x80) text.pop_back(); // the rest of one that takes several bytes
    if (!text.empty()) text.pop_back();
}

} // namespace

void start_typing(const std::string& text, size_t longest, std::function<void(const std::string&)> keep) {
    typing = {text, longest, std::move(keep)};
}

void stop_typing() {
    if (typing) finish(false);
}

const std::string* get_typed_text() { return typing ? &typing->text : nullptr; }

bool handle_typing(const SDL_Event& event) {
    if (!typing) return false;
    switch (event.type) {
    case SDL_TEXTINPUT:
        // What doesn't fit is refused whole, so no character is cut in two: with 9 of 10 bytes
        // used, a two-byte letter is left out.
        if (typing->text.size() + std::string_view(event.text.text).size() <= typing->longest)
            typing->text += event.text.text;
        return true;
    case SDL_KEYDOWN:
        switch (event.key.keysym.scancode) {
        case SDL_SCANCODE_RETURN:
        case SDL_SCANCODE_KP_ENTER:
            if (!event.key.repeat) finish(true); // it may still be held from when the typing began
            break;
        case SDL_SCANCODE_ESCAPE: finish(false); break;
        case SDL_SCANCODE_BACKSPACE: remove_last_character(); break;
        // Left to the window, which changes to full screen and back with it.
        case SDL_SCANCODE_F11: return false;
        default: break;
        }
        return true;
    case SDL_CONTROLLERBUTTONDOWN:
        if (event.cbutton.button == SDL_CONTROLLER_BUTTON_A) finish(true);
        else if (event.cbutton.button == SDL_CONTROLLER_BUTTON_B) finish(false);
        return true;
    case SDL_MOUSEBUTTONDOWN: finish(event.button.button == SDL_BUTTON_LEFT); return true;
    case SDL_MOUSEMOTION:
    case SDL_MOUSEWHEEL:
    case SDL_CONTROLLERAXISMOTION: return true;
    default: return false;
    }
}

} // namespace kestrun
