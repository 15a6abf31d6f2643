/// Finds the player's cartridge image, so that the runtime holds a verified copy of it before the game starts.
#pragma once

#include <filesystem>

namespace kestrun {

/// True when the runtime has a verified copy in the end. Tries the given file first, then those beside the program and
/// in the current folder, then asks the player, unless a launcher drives the program.
bool check_rom(const std::filesystem::path& cartridge, bool launcher);

} // namespace kestrun
