/// The game's save memory and its file.
///
/// The game writes into host memory; a thread brings it to disk shortly after the game has stopped writing.
#pragma once

#include "guest/types.hpp"

#include <filesystem>
#include <string>

namespace trelix {

/// Loads the running game's save file and starts the thread that writes it. The save type must be set before.
void init_saving();
/// Ends that thread; everything is on disk then.
void join_saving_thread();

/// Returns once everything that the game has saved so far is on disk, controller paks included, or has failed to get
/// there. For every planned end of the process; from any thread, at any time.
void flush_saves();

// Offsets past the save memory's end read as zeros and ignore writes.
void save_write_from_rdram(u32 ram, u32 offset, u32 size);
void save_read_to_rdram(u32 ram, u32 offset, u32 size);

/// Finishes the current save file and goes on with another one, and with other controller paks beside it: NAME.bin and
/// NAME_pak_1.bin. False, with nothing changed, when that would lie outside the folder of saves.
bool change_save_file(const std::filesystem::path& sub_folder, const std::string& name);
std::filesystem::path get_save_file_path();

} // namespace trelix
