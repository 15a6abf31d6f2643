/// The program as a process: its folder, its error box and its planned ways out.
#pragma once

#include <SDL_video.h>
#include <atomic>
#include <filesystem>

namespace kestrun {

/// The program's window, null until there is one. Only the main thread changes it.
inline std::atomic<SDL_Window*> main_window = nullptr;

/// The folder that the program lies in and keeps its files in; the current folder when the system can't tell.
std::filesystem::path get_base_path();

/// The box behind vesperin::show_error_message, which prints the text as well. After an error of the mods the program
/// is started afresh once the box is closed.
void show_error_box(const char* text);

/// Whether an error has asked for a fresh start since the last call. The main thread carries it out.
bool take_restart_request();

/// Writes what is pending, then ends the process at once or starts the program afresh in its place.
[[noreturn]] void restart_program(bool restart);

} // namespace kestrun
