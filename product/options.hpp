/// What the program was asked for on its command line and by a launcher's environment.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

namespace kestrun {

struct Options {
    std::filesystem::path cartridge; // empty: none was named
    bool launcher = false;           // a launcher drives the program: never wait for an answer to a dialog
    bool fullscreen = false;
    bool developer = false;
    bool console = false; // leave the output where it is
    bool prepare = false; // check and store the cartridge, then end
    bool help = false;    // tell the options, then end
    std::vector<std::string> unknown;
};

inline constexpr char options_help[] = R"(Options:
  --rom FILE        the cartridge dump to play, when none is stored yet
  --fullscreen      fill the screen this time, whatever the settings say
  --game kestrun --game-mode MODE
                    start a game mode that a mod brings
  --developer       F1 opens the renderer's settings and timers
  --console         print to the terminal instead of logs/kestrun.log
  --prepare         check and store the cartridge, then end
)";

Options read_options(int argc, char** argv);

} // namespace kestrun
