/*
 * Serves the files below one folder under names relative to it. The iterator walks the folder
 * recursively and yields such names, and the other methods take them back. Each of those first
 * passes its path through pathInside(), which judges the text alone, and reports a refusal like a
 * missing file.
 */
#include "renderer/common/file_system.hpp"

#include <fstream>
#include <optional>

namespace fs = std::filesystem;

namespace Ulvo {

namespace {

class FileSystemDirectoryIterator : public FileSystemIteratorImplementation {
public:
    // Equals the end, as a default recursive_directory_iterator does.
    FileSystemDirectoryIterator() = default;
    explicit FileSystemDirectoryIterator(const fs::path& base) : entries(base), basePath(base) { skipToFile(); }

    // Made on demand and kept, so the reference holds until increment(). Mustn't be called at the
    // end.
    const std::string& value() override {
        if (!name) name = entries->path().lexically_relative(basePath).string();
        return *name;
    }

    void increment() override {
        name.reset();
        ++entries;
        skipToFile();
    }

    bool equals(const FileSystemIteratorImplementation& other) const override {
        return entries == static_cast<const FileSystemDirectoryIterator&>(other).entries;
    }

private:
    // Leaves `entries` on a regular file or at the end. Folders are entered but not yielded; links
    // to folders aren't followed by default.
    void skipToFile() {
        std::error_code error; // of links that lead nowhere or in circles: they aren't files
        while (entries != fs::recursive_directory_iterator() && !entries->is_regular_file(error)) ++entries;
    }

    fs::recursive_directory_iterator entries;
    fs::path basePath;
    std::optional<std::string> name; // of the current file
};

/// Without detours; nothing when the path leads out of the folder.
std::optional<fs::path> pathInside(const std::string& path) {
    const fs::path straight = fs::path(path).lexically_normal();
    // Normalising moves any ".." that remains to the front, so the first element is enough:
    // "a/../b" becomes "b", but "a/../../b" becomes "../b" and is refused.
    if (straight.empty() || straight.is_absolute() || *straight.begin() == "..") return std::nullopt;
    return straight;
}

} // namespace

FileSystemDirectory::FileSystemDirectory(fs::path path)
    : basePath(std::move(path)), endIterator(std::make_shared<FileSystemDirectoryIterator>()) {}

FileSystem::Iterator FileSystemDirectory::begin() const {
    return std::make_shared<FileSystemDirectoryIterator>(basePath);
}

bool FileSystemDirectory::load(const std::string& path, uint8_t* buffer, size_t size) const {
    const std::optional<fs::path> inside = pathInside(path);
    if (!inside) return false;
    std::ifstream file(basePath / *inside, std::ios::binary);
    if (!file) return false;
    file.read(reinterpret_cast<char*>(buffer), std::streamsize(size));
    // Reaching the end early doesn't set badbit, so a file shorter than `size` also returns true
    // and leaves the rest of the buffer as it was.
    return !file.bad();
}

uint64_t FileSystemDirectory::getSize(const std::string& path) const {
    const std::optional<fs::path> inside = pathInside(path);
    if (!inside) return 0;
    std::error_code error;
    const uintmax_t size = fs::file_size(basePath / *inside, error);
    return error ? 0 : size;
}

bool FileSystemDirectory::exists(const std::string& path) const {
    if (path.empty()) return false;
    const std::optional<fs::path> inside = pathInside(path);
    std::error_code error;
    return inside && fs::exists(basePath / *inside, error);
}

std::string FileSystemDirectory::makeCanonical(const std::string& path) const {
    const std::optional<fs::path> inside = pathInside(path);
    if (!inside) return {};
    std::error_code error;
    const fs::path real = fs::canonical(basePath / *inside, error);
    if (error) return {};
    // The folder is resolved too, as it may itself be reached through a link. If /data leads to
    // /mnt/d, the file /mnt/d/a.png must be compared with /mnt/d to give "a.png".
    const fs::path relative = real.lexically_relative(fs::canonical(basePath, error));
    // What a link leads out to keeps its name here.
    return (pathInside(relative.string()) ? relative : *inside).string();
}

} // namespace Ulvo
