/// The runtime's life: from the product's callbacks to a running game, and to an orderly end.
#pragma once

#include "libtrelix/version.hpp"
#include "vesperin/callbacks.hpp"
#include "vesperin/rsp.hpp"

#include <array>
#include <filesystem>
#include <string>

namespace trelix {

/// The product's window and its events; all on the main thread. Each may be missing.
struct GfxCallbacks {
    u64 (*create_gfx)() = nullptr; // the result is handed to the other two
    vesperin::renderer::WindowHandle (*create_window)(u64 gfx_data) = nullptr;
    void (*update_gfx)(u64 gfx_data) = nullptr; // about every millisecond
};

struct Configuration {
    int argc = 0;
    const char* const* argv = nullptr;
    Version project_version;
    vesperin::renderer::WindowHandle window; // when there is one already
    vesperin::RspMicrocode* (*get_rsp_microcode)(const vesperin::OSTask& task) = nullptr;
    vesperin::RendererCallbacks renderer;
    vesperin::AudioCallbacks audio;
    vesperin::InputCallbacks input;
    GfxCallbacks gfx;
    vesperin::EventsCallbacks events;
    vesperin::MessageBox message_box = nullptr;
    vesperin::ThreadsCallbacks threads;
    std::array<bool, 7> requeue_messages{}; // by vesperin::MessageSource
};

/// Runs the program on the main thread until somebody calls quit(), then ends everything it started. False when there
/// was no memory for the game.
bool start(const Configuration& configuration);

/// Boots a registered game; an empty mode is the plain game. From any thread, once `start` runs.
void start_game(const std::string& game_id, const std::string& game_mode);
void quit();
bool is_game_started();

/// Throws std::bad_optional_access when no game was started.
std::string get_current_game_id();
std::string get_current_game_mod_game_id();

Version get_project_version();

/// Where the program keeps its files. Set once, before anything else of the runtime is used.
void set_app_folder(const std::filesystem::path& folder);
std::filesystem::path get_app_folder();
enum class FolderClaim { ours, in_use, read_only }; // the last one also on a full disk
/// Keeps other programs out of the folder until this one ends, since each would write its own idea of the player's
/// files. Clears away what a killed one left there.
FolderClaim claim_app_folder();

/// Writes saves and settings that wait to be written. For every planned end of the process.
void flush_pending();

} // namespace trelix
