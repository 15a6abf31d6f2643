/*
 * Replaces files so that a crash at any point leaves a whole version behind. Writing goes to
 * ".temp", and only finalising moves it into place, after the old version has become ".bak".
 * Reading tries the file, then ".bak". Paths that exist but couldn't be read are reported, so that
 * set_aside can rename them first.
 */
#include "libtrelix/safe_files.hpp"

#include "platform/files.hpp"

#include <cerrno>
#include <cstdio>

namespace trelix {

using std::filesystem::path;

static path companion(path file, const std::string& extension) { return file += extension; }

InputFile open_input_file_with_backup(const path& file) {
    InputFile input;
    for (const path& candidate : {file, companion(file, ".bak")}) {
        input.bytes = platform::read_file(candidate);
        if (input.bytes) break;
        // A missing file is normal on a first start; any other error means that something is
        // there.
        if (errno != ENOENT) input.unreadable.push_back(candidate);
    }
    return input;
}

std::ofstream open_output_file_with_backup(const path& file) {
    return std::ofstream(companion(file, ".temp"), std::ios::binary | std::ios::trunc);
}

bool finalize_output_file_with_backup(const path& file, std::ofstream& output) {
    const path fresh = companion(file, ".temp"), fresh_backup = companion(file, ".bak.temp");
    output.close();
    // Closing flushes the stream, so this check also catches writes that failed earlier.
    if (!output || !platform::flush_file(fresh)) return false;

    // The backup has its own temporary file, since copying straight onto ".bak" could leave that
    // one torn.
    if (platform::copy_and_flush(file, fresh_backup)) {
        if (!platform::replace_file(fresh_backup, companion(file, ".bak"))) return false;
    } else if (errno != ENOENT) { // a first version has nothing to back up
        return false;
    }
    return platform::replace_file(fresh, file);
}

bool set_aside(const path& path_or_link) {
    const path file = platform::behind_links(path_or_link);
    for (u32 n = 1;; ++n) {
        const path kept = companion(file, ".damaged-" + std::to_string(n));
        std::error_code error;
        // symlink_status doesn't follow links, so a dangling one counts as taken too.
        if (std::filesystem::exists(std::filesystem::symlink_status(kept, error))) continue;
        if (!platform::replace_file(file, kept)) return errno == ENOENT; // the player was faster
        std::fprintf(stderr, "%s can't be used and is kept as %s\n", file.c_str(), kept.c_str());
        return true;
    }
}

bool make_folder(const path& folder) {
    std::error_code error;
    if (folder.empty() || std::filesystem::is_directory(folder, error)) return true;
    const path place = platform::behind_links(folder), parent = place.parent_path();
    // create_directory also returns false, without an error, when the folder has appeared
    // meanwhile.
    return make_folder(parent) && (std::filesystem::create_directory(place, error) || !error) &&
           platform::flush_folder(parent);
}

} // namespace trelix
