/*
 * Shows the files of a zip archive as a file system whose paths start at the folder that holds the
 * replacement list. create opens the archive, finds that folder and copies the usable entries into
 * a map under their shortened names. Afterwards the map doesn't change: iteration, lookup and
 * sizes come from it alone, and only load goes back to the archive.
 */
#include "renderer/replacement/file_system_zip.hpp"

#include "renderer/common/mapped_file.hpp"
#include "renderer/replacement/replacement_database.hpp"

namespace Ulvo {

namespace {

using Entries = std::map<std::string, platform::ZipArchive::Entry>;

class FileSystemZipIterator : public FileSystemIteratorImplementation {
public:
    explicit FileSystemZipIterator(Entries::const_iterator entry) : entry(entry) {}

    const std::string& value() override { return entry->first; }
    void increment() override { ++entry; }
    // Both must come from the same file system: the cast isn't checked, and iterators of different
    // maps can't be compared.
    bool equals(const FileSystemIteratorImplementation& other) const override {
        return entry == static_cast<const FileSystemZipIterator&>(other).entry;
    }

private:
    Entries::const_iterator entry;
};

} // namespace

/// With a "/" at its end; empty when the list lies at the top, or nowhere.
static std::string findRoot(const platform::ZipArchive& archive) {
    const std::string list = replacementDatabaseName;
    if (archive.files().contains(list)) return {};
    // The slash makes sure that the whole file name matches and not just its end. For a list in
    // "Pack/", cutting off the list's name leaves "Pack/".
    for (const auto& [name, entry] : archive.files())
        if (name.ends_with('/' + list)) return name.substr(0, name.size() - list.size());
    return {};
}

std::unique_ptr<FileSystem> FileSystemZip::create(const std::filesystem::path& path) {
    auto archive = platform::ZipArchive::open(path);
    if (!archive) {
        MappedFile().open(path); // which says why, unless the file is damaged
        return nullptr;
    }
    // The constructor is private, so make_unique can't call it. From here on the archive must be
    // reached through files, as the local one has been moved from.
    std::unique_ptr<FileSystemZip> files(new FileSystemZip(std::move(*archive)));
    const std::string root = findRoot(files->archive);
    // With the root "Pack/", "Pack/a/b.dds" becomes "a/b.dds" and whatever lies outside is left
    // out. An empty root keeps all names as they are. Entries that can't be unpacked don't exist
    // for callers.
    for (const auto& [name, entry] : files->archive.files())
        if (name.starts_with(root) && platform::ZipArchive::canUnpack(entry))
            files->entries.emplace(name.substr(root.size()), entry);
    return files;
}

FileSystem::Iterator FileSystemZip::begin() const { return std::make_shared<FileSystemZipIterator>(entries.begin()); }
FileSystem::Iterator FileSystemZip::end() const { return std::make_shared<FileSystemZipIterator>(entries.end()); }

bool FileSystemZip::load(const std::string& path, uint8_t* buffer, size_t size) const {
    // The path must be spelled as the iterator gives it; case and slashes count.
    const auto found = entries.find(path);
    return found != entries.end() && archive.unpack(found->second, {buffer, size}).has_value();
}

uint64_t FileSystemZip::getSize(const std::string& path) const {
    const auto found = entries.find(path);
    // 0 may also be an empty file; exists tells the two apart.
    return found == entries.end() ? 0 : found->second.size;
}

} // namespace Ulvo
