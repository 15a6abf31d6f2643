/// "settings.json" in the application folder: one object that the display and the controls settings share.
///
/// Only the main thread reads and writes it. Nothing is kept in memory, so each write keeps what others put there.
#pragma once

#include <filesystem>
#include <nlohmann/json_fwd.hpp>

namespace kestrun {

std::filesystem::path settings_json_path();

/// The file's object; an empty one when there is no usable file.
nlohmann::json read_settings_json();

/// Puts the section's members into the file and leaves the others as they are.
void write_settings_section(const nlohmann::json& section);

} // namespace kestrun
