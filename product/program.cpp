#include "product/program.hpp"

#include "guest/errors.hpp"
#include "libtrelix/runtime.hpp"
#include "platform/folders.hpp"
#include "platform/process.hpp"
#include "product/audio.hpp"
#include "product/input.hpp"

#include <SDL_messagebox.h>

#include <array>
#include <atomic>
#include <csignal>
#include <cstdlib>
#include <string>
#include <unistd.h>

namespace kestrun {

static std::atomic<bool> restart_requested = false;

std::filesystem::path get_base_path() {
    try {
        return platform::program_folder();
    } catch (const std::filesystem::filesystem_error&) {
        return std::filesystem::current_path();
    }
}

static std::atomic<int> box_thread = 0; // that shows an error box; 0: none does

/// While a box is shown, the main thread may not hear what SDL makes of the signals that ask the program to end: it
/// shows the box itself, or SDL 3 does and keeps the screen for itself. So they end the program themselves.
class SignalsEndTheProgram {
public:
    SignalsEndTheProgram() {
        struct sigaction ending {};
        ending.sa_handler = end;
        ending.sa_flags = int(SA_RESETHAND);
        for (std::size_t i = 0; i < signals.size(); ++i) sigaction(signals[i], &ending, &before[i]);
    }
    ~SignalsEndTheProgram() {
        for (std::size_t i = 0; i < signals.size(); ++i) sigaction(signals[i], &before[i], nullptr);
    }

private:
    static void end(int signal) {
        platform::end_children(box_thread);
        raise(signal); // as soon as this returns, and then it ends the program
    }

    static constexpr std::array signals{SIGINT, SIGTERM};
    std::array<struct sigaction, signals.size()> before{};
};

void show_error_box(const char* text) {
    std::string message = text;
    const bool mods_failed = message.starts_with("Error loading mods");
    if (mods_failed) message += "\nThese mods will be turned off, and the game will restart.";
    // The box is shown by a process of its own. SDL 2 forks for it, SDL 3 doesn't.
    platform::take_forks_along();
    box_thread = gettid();
    const SignalsEndTheProgram while_it_is_shown;
    SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_ERROR, "Kestrun Trelixed", message.c_str(), main_window);
    box_thread = 0;
    if (mods_failed) restart_requested = true;
}

bool take_restart_request() { return restart_requested.exchange(false); }

void restart_program(bool restart) {
    trelix::flush_pending();
    if (!restart) {
        platform::end_children(box_thread);
        std::quick_exit(0);
    }

    // Neither sound nor rumble goes on into the next run, or behind the message.
    pause_audio();
    close_controllers();
    unsetenv("KESTRUN_MENUPRESS"); // scripted presses are for one run
    platform::replace_process(platform::command_line());
    vesperin::show_error_message("Couldn't restart the game. Please start it again yourself.");
    std::quick_exit(1);
}

} // namespace kestrun
