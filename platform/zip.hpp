/// Zip archives. Nothing that stands in them is believed: they come from strangers.
#pragma once

#include "platform/descriptor.hpp"

#include <cstdint>
#include <filesystem>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace platform {

/// An archive stays open, and its files are read one at a time: texture packs are larger than memory.
class ZipArchive {
public:
    struct Entry {
        std::uint16_t method;
        std::uint32_t checksum;
        std::uint64_t packed_size, size;
        std::uint64_t header; // where it starts in the archive
    };

    /// Nothing when it can't be read; errno is EBADMSG when it is damaged, or packed in a way that isn't known here.
    static std::optional<ZipArchive> open(const std::filesystem::path& path);

    /// Without folders, and without names that lead out of the archive. Their parts are divided by "/".
    const std::map<std::string, Entry, std::less<>>& files() const { return entries; }

    /// A whole file. When there is nothing, errno says why: ENOENT, EFBIG for more bytes than the limit, EBADMSG.
    std::optional<std::vector<std::uint8_t>> read(std::string_view name, std::uint64_t limit) const;

    /// Whether it is packed in a way that is known here.
    static bool canUnpack(const Entry& entry);

    /// For those who rather take a damaged file than none: puts what can be unpacked of it into this room, which has
    /// the file's size, and returns how many bytes that is. Several threads may do so at once.
    std::optional<std::size_t> unpack(const Entry& entry, std::span<std::uint8_t> room) const;

private:
    bool fits(const Entry& entry) const;

    std::unique_ptr<Descriptor> archive;
    std::uint64_t archive_size = 0;
    std::map<std::string, Entry, std::less<>> entries;
};

/// Whether a name with "/" between its parts stays below the folder that it is looked for in.
bool stays_inside(std::string_view name);

} // namespace platform
