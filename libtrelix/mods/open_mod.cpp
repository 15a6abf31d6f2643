/*
 * Finds the mods in a folder and opens them, with an error for each candidate that can't be used.
 * open_folder() takes the candidates in the order of their paths, has open_mod() read and check
 * the manifest, and keeps a mod only if its game is known and its id is new. One bad candidate
 * doesn't keep the others from being opened.
 */
#include "libtrelix/mods/open_mod.hpp"

#include "libtrelix/mods/code.hpp"

#include <algorithm>
#include <cerrno>
#include <cstring>

namespace trelix::mods {

namespace fs = std::filesystem;

/// What isn't meant as a mod is passed over.
static std::vector<fs::path> find_candidates(const fs::path& folder, std::vector<ModOpenError>& errors) {
    std::vector<fs::path> paths;
    std::error_code error;
    // An error ends the loop, but the paths found until then are still used.
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        const fs::path& path = entry->path();
        std::error_code ignored;
        if (path.filename().string().starts_with('.')) continue;
        if (fs::is_directory(path, ignored) || names_equal(path.extension().string(), ".zip")) paths.push_back(path);
    }
    // A folder that doesn't exist counts as an empty one.
    if (error && error != std::errc::no_such_file_or_directory)
        errors.push_back({folder, ModOpenErrorCode::unreadable, error.message()});
    // A directory is listed in no certain order; sorting settles the order of the mods, and which
    // of two with the same id is kept.
    std::ranges::sort(paths);
    return paths;
}

/// Null with an error.
static std::shared_ptr<const OpenMod> open_mod(const fs::path& path, ModOpenError& error) {
    using enum ModOpenErrorCode;
    constexpr u64 largest_manifest = 1 << 20;
    constexpr const char* name = "mod.json";
    const auto fail = [&](ModOpenErrorCode code, const std::string& detail) {
        error = {path, code, detail};
        return nullptr;
    };

    auto files = ModFileHandle::open(path);
    // The reason is in errno, here and after read_file(), so it has to be looked at before another
    // call can change it.
    if (!files) return errno == EBADMSG ? fail(bad_archive, "") : fail(unreadable, std::strerror(errno));
    const auto text = files->read_file(name, largest_manifest);
    if (!text && errno == ENOENT) {
        // Helps where a mod was packed together with its folder, so that the manifest lies too
        // deep.
        const std::string folder = files->find_below(name);
        return fail(no_manifest, folder.empty() ? "" : "it lies in the folder " + folder);
    }
    if (!text && errno == EBADMSG) return fail(bad_archive, name);
    if (!text) return fail(bad_manifest, errno == EFBIG ? "it is too large" : std::strerror(errno));
    auto [manifest, mistake] = read_manifest(*text);
    if (!manifest) return fail(bad_manifest, mistake);
    // A mod brings either a native library or console code, not both. This has to be asked before
    // the files are moved away below.
    if (manifest->native && has_console_code(*files))
        return fail(bad_manifest, "native: there is code of another kind");
    return std::make_shared<OpenMod>(std::move(*files), std::move(*manifest));
}

OpenMods open_folder(const fs::path& folder, const std::set<std::string>& games, std::vector<ModOpenError>& errors) {
    OpenMods mods;
    for (const fs::path& path : find_candidates(folder, errors)) {
        ModOpenError error;
        const auto mod = open_mod(path, error);
        // Compares with accepted mods only, so one refused for its game doesn't block its id. If
        // a.zip and b.zip share an id, a.zip stays and the error for b.zip names it.
        const auto same = std::ranges::find_if(
            mods, [&](const auto& other) { return mod && other->manifest.id == mod->manifest.id; });
        if (!mod) errors.push_back(error);
        else if (!games.contains(mod->manifest.game))
            errors.push_back({path, ModOpenErrorCode::unknown_game, mod->manifest.game});
        else if (same != mods.end())
            errors.push_back({path, ModOpenErrorCode::same_id, (*same)->files.path().filename()});
        else mods.push_back(mod);
    }
    return mods;
}

} // namespace trelix::mods
