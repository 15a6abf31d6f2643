/*
 * Turns environment variables and then the command line into one Options value; arguments can
 * switch flags on but not off again.
 */
#include "product/options.hpp"

#include <cstdlib>
#include <string_view>

namespace kestrun {

Options read_options(int argc, char** argv) {
    Options options;
    options.console = std::getenv("KESTRUN_DEBUG") != nullptr;
    const char* launcher_mode = std::getenv("TRELIXLAUNCHER_MODE");
    options.launcher = options.fullscreen = launcher_mode && std::string_view(launcher_mode) == "bigpicture";

    for (int i = 1; i < argc; ++i) {
        const std::string_view option = argv[i];
        const bool has_value = i + 1 < argc;
        if (option == "--rom") {
            // As the last argument, without a file, --rom is passed over silently.
            if (has_value) options.cartridge = argv[++i];
        } else if (option == "--game" || option == "--game-mode") {
            // The value is skipped so that it doesn't count as unknown. In "--game --console" the
            // second word starts with a dash and is still read as an option.
            if (has_value && *argv[i + 1] != '-') ++i; // the runtime reads these
        } else if (option == "--fullscreen") options.fullscreen = true;
        else if (option == "--developer") options.developer = true;
        else if (option == "--console") options.console = true;
        else if (option == "--prepare") options.launcher = options.prepare = true;
        else if (option == "--help" || option == "-h") options.help = true;
        else options.unknown.emplace_back(option);
    }
    return options;
}

} // namespace kestrun
