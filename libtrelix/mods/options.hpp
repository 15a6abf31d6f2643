/// What the player has set for each mod, in "mod_config/ID.json". A change counts at once. From any thread.
#pragma once

#include "libtrelix/mods/manifest.hpp"

namespace trelix::mods {

/// The option's value, by its id without regard to case; what the file lacks or has wrong is the default. Nothing when
/// the mod has no such option.
ConfigValue get_option(const ModManifest& mod, std::string_view id);

/// Keeps the value, and has the file written in the background. A value that can't be one of the option's is refused.
bool set_option(const ModManifest& mod, std::string_view id, const ConfigValue& value);

/// Whether each option matters, as far as others are concerned.
std::vector<bool> get_option_relevance(const ModManifest& mod);

/// Reads the mod's file, so that nobody has to wait for it later.
void load_options(const ModManifest& mod);

} // namespace trelix::mods
