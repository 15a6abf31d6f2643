/// A mod's files, wherever they lie.
#pragma once

#include "guest/types.hpp"
#include "platform/zip.hpp"

#include <filesystem>
#include <optional>
#include <string_view>
#include <vector>

namespace trelix::mods {

/// A folder or a zip archive. Names are relative, with "/" between their parts, and lead nowhere else.
class ModFileHandle {
public:
    static constexpr u64 largest_file = u64(256) << 20;

    /// Nothing when it can't be read; errno is EBADMSG for a damaged archive.
    static std::optional<ModFileHandle> open(const std::filesystem::path& path);

    /// When there is nothing, errno says why: ENOENT, or EFBIG for more bytes than the limit, EBADMSG for damage…
    std::optional<std::vector<u8>> read_file(std::string_view name, u64 limit = largest_file) const;
    bool has_file(std::string_view name) const;

    /// The first folder inside that has a file of this name; empty when none has.
    std::string find_below(std::string_view name) const;

    const std::filesystem::path& path() const { return place; }
    bool is_folder() const { return !archive; }

private:
    std::filesystem::path place;
    std::optional<platform::ZipArchive> archive;
};

} // namespace trelix::mods
