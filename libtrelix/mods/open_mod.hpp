/// Mods as they lie in their folder. Opening reads what they say about themselves; none of their code runs.
#pragma once

#include "libtrelix/mods/errors.hpp"
#include "libtrelix/mods/files.hpp"
#include "libtrelix/mods/manifest.hpp"

#include <memory>
#include <set>

namespace trelix::mods {

struct OpenMod {
    ModFileHandle files;
    ModManifest manifest;
};
using OpenMods = std::vector<std::shared_ptr<const OpenMod>>;

/// Opens what the folder holds, in the order of the names. Errors are added to the list.
OpenMods open_folder(const std::filesystem::path& folder, const std::set<std::string>& games,
                     std::vector<ModOpenError>& errors);

} // namespace trelix::mods
