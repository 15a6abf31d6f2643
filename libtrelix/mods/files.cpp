/*
 * Gives access to a mod's files by name, in a folder or in a zip archive; which of the two it is
 * shows in whether the archive is set. Failures come back as empty results, and for a read errno
 * holds the reason.
 */
#include "libtrelix/mods/files.hpp"

#include "platform/files.hpp"

#include <cerrno>

namespace trelix::mods {

namespace fs = std::filesystem;

std::optional<ModFileHandle> ModFileHandle::open(const fs::path& path) {
    ModFileHandle files;
    files.place = path;
    std::error_code ignored;
    if (fs::is_directory(path, ignored)) return files;
    files.archive = platform::ZipArchive::open(path);
    if (!files.archive) return std::nullopt;
    return files;
}

bool ModFileHandle::has_file(std::string_view name) const {
    std::error_code ignored;
    if (archive) return archive->files().contains(name);
    // A name that would lead out of the folder counts as absent. Since read_file asks here first,
    // such a name can't be read either.
    return platform::stays_inside(name) && fs::is_regular_file(place / name, ignored);
}

std::optional<std::vector<u8>> ModFileHandle::read_file(std::string_view name, u64 limit) const {
    if (archive) return archive->read(name, limit);
    std::error_code error;
    if (!has_file(name)) errno = ENOENT; // a pipe in its place would be waited for
    else if (const u64 size = fs::file_size(place / name, error); error) errno = error.value();
    else if (size > limit) errno = EFBIG;
    else return platform::read_file(place / name);
    return std::nullopt;
}

std::string ModFileHandle::find_below(std::string_view name) const {
    if (archive) {
        // Any depth counts here: "a/b/mod.json" gives "a/b" when mod.json is wanted. A file at the
        // top has no parent folder and is passed over.
        for (const auto& [path, file] : archive->files())
            if (const fs::path inside = path; inside.has_parent_path() && inside.filename() == name)
                return inside.parent_path();
        return {};
    }
    std::error_code error;
    // Looks into the direct subfolders, in whatever order the file system lists them.
    for (fs::directory_iterator entry(place, error), end; !error && entry != end; entry.increment(error))
        if (std::error_code ignored; fs::is_regular_file(entry->path() / name, ignored))
            return entry->path().filename();
    return {};
}

} // namespace trelix::mods
