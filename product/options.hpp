/// What the program was asked for on its command line and by a launcher's environment.
#pragma once

#include <filesystem>

namespace kestrun {

struct Options {
    std::filesystem::path cartridge; // empty: none was named
    bool launcher = false;           // a launcher drives the program: never wait for an answer to a dialog
    bool fullscreen = false;
    bool developer = false;
    bool console = false; // leave the output where it is
    bool prepare = false; // check and store the cartridge, then end
};

/// Ignores what it doesn't know: the runtime has options of its own.
Options read_options(int argc, char** argv);

} // namespace kestrun
