/// Which mods load, and in which order; told from their manifests alone.
#pragma once

#include "libtrelix/mods/errors.hpp"
#include "libtrelix/mods/manifest.hpp"

#include <set>

namespace trelix::mods {

struct ModPlan {
    std::vector<const ModManifest*> load; // in this order, when there are no errors
    std::vector<ModLoadError> errors;
};

/// A game's mods in the player's order.
class ModSelection {
public:
    /// The order may lack mods, which follow by their ids, and name some that aren't there.
    ModSelection(std::vector<const ModManifest*> mods, const std::vector<std::string>& order);

    /// The mods, and all that they need.
    std::set<std::string> with_dependencies(const std::set<std::string>& mods) const;

    /// Those that are turned on, and all that they need. Of the game modes only the chosen one counts as turned on.
    std::set<std::string> chosen(const std::set<std::string>& turned_on, const std::string& game_mode) const;

    /// How these and all that they need load, or why they can't.
    ModPlan plan(const std::set<std::string>& mods) const;

    const ModManifest* find(const std::string& id) const; // null when it isn't there

private:
    bool needs(const ModManifest& mod, const std::string& other) const; // itself or by way of others
    void check(const ModManifest& mod, std::vector<ModLoadError>& errors) const;

    std::vector<const ModManifest*> list;
};

} // namespace trelix::mods
