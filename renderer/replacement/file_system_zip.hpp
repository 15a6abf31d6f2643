#pragma once

#include "platform/zip.hpp"
#include "renderer/common/file_system.hpp"

namespace Ulvo {

/// A texture pack in one file. What is damaged in it is taken as far as it goes.
class FileSystemZip : public FileSystem {
public:
    /// Takes the files below the folder with the pack's list: whoever packs a folder may have packed the folder itself.
    /// Null when the archive can't be read.
    static std::unique_ptr<FileSystem> create(const std::filesystem::path& path);

    Iterator begin() const override;
    Iterator end() const override;
    bool load(const std::string& path, uint8_t* buffer, size_t size) const override;
    uint64_t getSize(const std::string& path) const override;
    bool exists(const std::string& path) const override { return entries.contains(path); }
    std::string makeCanonical(const std::string& path) const override { return path; }

private:
    explicit FileSystemZip(platform::ZipArchive archive) : archive(std::move(archive)) {}

    const platform::ZipArchive archive;
    std::map<std::string, platform::ZipArchive::Entry> entries;
};

} // namespace Ulvo
