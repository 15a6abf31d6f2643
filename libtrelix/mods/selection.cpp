/*
 * Turns the manifests of a game's mods into a load order. The constructor sorts them once by the
 * player's order; chosen then narrows the turned-on mods to a set, and plan checks the mods of a
 * set and lines them up. Both rest on with_dependencies, which follows the dependencies through
 * the list. The list holds bare pointers, so the manifests must outlive the selection and its
 * plans.
 */
#include "libtrelix/mods/selection.hpp"

#include "libtrelix/mods/denied.hpp"
#include "libtrelix/runtime.hpp"

#include <algorithm>

namespace trelix::mods {

static const std::string the_program = "*";

ModSelection::ModSelection(std::vector<const ModManifest*> mods, const std::vector<std::string>& order)
    : list(std::move(mods)) {
    std::ranges::sort(list, {}, [&](const ModManifest* mod) {
        // An id that the order lacks gets the order's length as its place, behind all the named
        // ones, and the id then decides. With the order b, a the mods a, d, c, b become b, a, c,
        // d.
        return std::pair(std::ranges::find(order, mod->id) - order.begin(), mod->id);
    });
}

const ModManifest* ModSelection::find(const std::string& id) const {
    const auto found = std::ranges::find(list, id, &ModManifest::id);
    return found == list.end() ? nullptr : *found;
}

std::set<std::string> ModSelection::with_dependencies(const std::set<std::string>& mods) const {
    std::set<std::string> all;
    std::vector<std::string> open(mods.begin(), mods.end());
    while (!open.empty()) {
        const ModManifest* const mod = find(open.back());
        open.pop_back();
        // Ids without a mod, "*" among them, are dropped, so find succeeds for whatever is
        // returned. Skipping those already seen also ends circles.
        if (!mod || !all.insert(mod->id).second) continue;
        for (const auto& [id, version] : mod->dependencies) open.push_back(id);
    }
    return all;
}

std::set<std::string> ModSelection::chosen(const std::set<std::string>& turned_on, const std::string& game_mode) const {
    std::set<std::string> roots;
    for (const std::string& id : with_dependencies(turned_on)) {
        const bool is_mode = find(id)->is_game_mode;
        // A game mode counts if it is the chosen one and a turned-on mod needs it, even when it
        // isn't turned on itself. Other mods that are merely needed come back with the roots
        // below.
        if (is_mode ? id == game_mode : turned_on.contains(id)) roots.insert(id);
    }
    return with_dependencies(roots);
}

bool ModSelection::needs(const ModManifest& mod, const std::string& other) const {
    // The search starts at the dependencies, not at the mod, so a mod is found to need itself only
    // if a circle leads back to it.
    for (const auto& [id, version] : mod.dependencies)
        if (with_dependencies({id}).contains(other)) return true;
    return false;
}

void ModSelection::check(const ModManifest& mod, std::vector<ModLoadError>& errors) const {
    const auto add = [&](ModLoadErrorCode error, const std::string& detail) {
        errors.push_back({mod.id, error, detail});
    };
    if (is_mod_denied(mod.id, mod.version))
        add(ModLoadErrorCode::denied, mod_deny_reason_text(get_mod_deny_reason(mod.id)));
    for (const auto& [id, lowest] : mod.dependencies) {
        if (id == the_program) {
            if (!is_at_least(get_project_version(), lowest)) add(ModLoadErrorCode::old_program, to_text(lowest));
            continue;
        }
        const ModManifest* const needed = find(id);
        if (!needed) add(ModLoadErrorCode::missing_mod, id);
        else if (!is_at_least(needed->version, lowest)) add(ModLoadErrorCode::old_mod, id + ' ' + to_text(lowest));
        else if (needed == &mod || needs(*needed, mod.id)) add(ModLoadErrorCode::circle, id);
    }
}

ModPlan ModSelection::plan(const std::set<std::string>& mods) const {
    ModPlan plan;
    const std::set<std::string> all = with_dependencies(mods);
    for (const ModManifest* mod : list)
        if (all.contains(mod->id)) check(*mod, plan.errors);

    // Each goes to its place in the player's order; only what somebody needs is brought forward.
    std::set<std::string> placed;
    const auto place = [&](const auto& self, const ModManifest* mod) -> void {
        // Marking the mod before going into what it needs keeps a circle from recursing forever.
        // With the list a, b, c, where a needs c, the result is c, a, b.
        if (!all.contains(mod->id) || !placed.insert(mod->id).second) return;
        for (const ModManifest* needed : list)
            if (mod->dependencies.contains(needed->id)) self(self, needed);
        plan.load.push_back(mod);
    };
    for (const ModManifest* mod : list) place(place, mod);
    return plan;
}

} // namespace trelix::mods
