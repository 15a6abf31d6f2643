/// The real program in a folder of the test's own, where it keeps its files.
#pragma once

#include "platform/process.hpp"
#include "tests/product/files.hpp"
#include "tests/support/checkout.hpp"

#include <cstdlib>

/// Copies the program to "program/kestrun" and leaves it an environment that says nothing yet: no screen, no sound, no
/// launcher, no debugging.
inline void prepare_own_program() {
    std::filesystem::create_directory("program");
    std::filesystem::copy_file(program_path(), "program/kestrun");
    for (const char* variable : {"DISPLAY", "WAYLAND_DISPLAY", "TRELIXLAUNCHER", "TRELIXLAUNCHER_MODE",
                                 "XDG_CURRENT_DESKTOP", "KESTRUN_DEBUG", "KESTRUN_AUTOPRESS"})
        unsetenv(variable);
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    setenv("SDL_AUDIODRIVER", "dummy", 1);
}

/// Runs a shell's command line to its end. The current folder is "." in what it printed.
inline platform::Finished run_command(const std::string& command) {
    platform::Finished finished = platform::run("/bin/sh", {"-c", command}).value();
    const std::string here = std::filesystem::current_path();
    for (std::size_t at; (at = finished.output.find(here)) != std::string::npos;)
        finished.output.replace(at, here.size(), ".");
    return finished;
}
