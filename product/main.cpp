/*
 * Brings the program up in a fixed order and turns each way of ending into an exit code. Options
 * are read first, then the program claims its folder, and the claim decides whether output may go
 * to the log, whether the run ends at once, or whether the player is only warned. The game starts
 * only after the cartridge check; exceptions on the way end in main's handler.
 */
#include "guest/errors.hpp"
#include "libtrelix/games.hpp"
#include "libtrelix/runtime.hpp"
#include "product/audio.hpp"
#include "product/cartridge_check.hpp"
#include "product/command_writers.hpp"
#include "product/display.hpp"
#include "product/game_entry.hpp"
#include "product/game_hooks.hpp"
#include "product/input.hpp"
#include "product/mod_exports.hpp"
#include "product/options.hpp"
#include "product/output.hpp"
#include "product/program.hpp"
#include "product/render_context.hpp"
#include "product/settings.hpp"
#include "product/ui/menus.hpp"
#include "product/window.hpp"

#include <SDL.h>

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <exception>
#include <string>

using namespace kestrun;

// Differs from EXIT_FAILURE, so whoever started the program can tell this case from other errors.
static constexpr int no_cartridge = 2; // exit code

static void route_output(const Options& options, trelix::FolderClaim folder) {
    // An empty handler instead of SIG_IGN: exec resets handlers to the default but keeps ignored
    // signals ignored. A write to a closed pipe then just fails.
    std::signal(SIGPIPE, [](int) {}); // whoever reads the output may end first; programs that we start don't inherit it
    const bool log_is_ours = folder != trelix::FolderClaim::in_use; // and not that of the game that is running
    // With --prepare the progress lines have to stay on the stream that the caller reads.
    // TRELIXLAUNCHER sends output to the log even where a pipe or terminal is open.
    if (log_is_ours && !options.console && !options.prepare && (std::getenv("TRELIXLAUNCHER") || !has_console_output()))
        redirect_output_to_log();
    // Unbuffered, so that progress lines reach a pipe at once and nothing is lost when the process
    // ends without flushing, as after quick_exit.
    std::setvbuf(stdout, nullptr, _IONBF, 0);
}

static trelix::Configuration make_configuration(int argc, char** argv) {
    trelix::Configuration configuration;
    configuration.argc = argc;
    configuration.argv = argv;
    configuration.project_version = {0, 3, 0, ""};
    configuration.get_rsp_microcode = get_rsp_microcode;
    configuration.renderer.create_render_context = create_render_context;
    // These braces fill the runtime's structures by position, so the order of the functions
    // matters.
    configuration.audio = {queue_samples, get_frames_remaining, set_frequency};
    configuration.input = {poll_input, get_input, set_rumble, get_connected_device_info};
    configuration.gfx = {create_gfx, create_window, update_gfx};
    configuration.message_box = show_error_box;
    configuration.requeue_messages = {true, true, true, false, false, false, true};
    return configuration;
}

/// A launcher's player sees no boxes.
static void tell_about_folder(const Options& options, const std::string& what, const std::string& advice) {
    const std::string text = what + "\n" + trelix::get_app_folder().string() + "\n\n" + advice;
    if (options.launcher) std::fprintf(stderr, "%s\n", text.c_str());
    else vesperin::show_error_message(text);
}

static int run(int argc, char** argv) {
    const Options options = read_options(argc, argv);
    // Answered before the folder is claimed or a stream redirected, so it also works while a game
    // is running.
    if (options.help) {
        std::fputs(options_help, stdout);
        return EXIT_SUCCESS;
    }
    open_missing_streams(); // first, or other files would take their places
    trelix::set_app_folder(get_base_path());
    const trelix::FolderClaim folder = trelix::claim_app_folder();
    // Has to follow the claim: redirecting renames the current log, which may belong to a running
    // game.
    route_output(options, folder);
    for (const std::string& option : options.unknown) // launchers may add options of their own
        std::fprintf(stderr, "[kestrun] ignoring \"%s\"; --help tells the options\n", option.c_str());
    vesperin::set_message_box(show_error_box);
    if (folder == trelix::FolderClaim::in_use) {
        tell_about_folder(options, "Kestrun is already running from this folder:",
                          "Please close it first. Two at once would lose each other's saves.");
        return EXIT_FAILURE;
    }

    if (!register_game_entry()) {
        vesperin::show_error_message("Failed to register the game with the runtime.");
        return EXIT_FAILURE;
    }
    trelix::check_stored_roms();

    if (options.prepare) std::printf("progress 0.1 Checking your ROM\n");
    if (!check_rom(options.cartridge, options.launcher)) return no_cartridge;
    // Ends before settings, window or the warning below; a read-only folder is not reported here.
    if (options.prepare) {
        std::printf("progress 1 Your ROM is ready\n");
        return EXIT_SUCCESS;
    }
    if (folder == trelix::FolderClaim::read_only)
        tell_about_folder(options, "Kestrun can't write into its folder, so neither saves nor settings will be kept:",
                          "Please see to it that you may write there and that there is room, or move Kestrun to a "
                          "folder of your own.");

    load_settings();
    start_display(options.developer, options.fullscreen);
    install_game_hooks();
    if (options.developer) remember_command_writers();
    install_menus();
    register_mod_exports();
    // What the runtime calls back into has been registered above or is handed over in the
    // configuration.
    const bool ran = trelix::start(make_configuration(argc, argv));
    SDL_Quit();
    return ran ? EXIT_SUCCESS : EXIT_FAILURE;
}

int main(int argc, char** argv) {
    try {
        return run(argc, argv);
    } catch (const std::exception& error) { // such as a folder that can't be written
        vesperin::show_error_message(error.what());
        vesperin::exit_with_error();
    }
}
