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
        if (option == "--rom" && i + 1 < argc) options.cartridge = argv[++i];
        if (option == "--fullscreen") options.fullscreen = true;
        if (option == "--developer") options.developer = true;
        if (option == "--console") options.console = true;
        if (option == "--prepare") options.launcher = options.prepare = true;
    }
    return options;
}

} // namespace kestrun
