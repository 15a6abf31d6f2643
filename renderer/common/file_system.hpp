/// Read-only access to the files of a texture pack, whether it is a folder or an archive. Paths are UTF-8 and relative
/// to the pack's root.
#pragma once

#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <memory>
#include <string>

namespace Ulvo {

/// Stands at a file, or behind the last one.
class FileSystemIteratorImplementation {
public:
    virtual ~FileSystemIteratorImplementation() = default;

    virtual const std::string& value() = 0; // valid until the next increment
    virtual void increment() = 0;
    virtual bool equals(const FileSystemIteratorImplementation& other) const = 0; // of the same file system
};

class FileSystem {
public:
    using Iterator = std::shared_ptr<FileSystemIteratorImplementation>;

    virtual ~FileSystem() = default;

    virtual Iterator begin() const = 0;
    virtual Iterator end() const = 0;

    /// Reads as many bytes as the file has and the buffer takes.
    virtual bool load(const std::string& path, uint8_t* buffer, size_t size) const = 0;
    virtual uint64_t getSize(const std::string& path) const = 0; // 0 when there is no such file
    virtual bool exists(const std::string& path) const = 0;

    /// The path as the file system spells it; empty when there is no such file.
    virtual std::string makeCanonical(const std::string& path) const = 0;
};

/// A folder with everything below it. What lies outside can't be reached, since packs come from strangers; a link that
/// the user put into the folder leads wherever he wants.
class FileSystemDirectory : public FileSystem {
public:
    explicit FileSystemDirectory(std::filesystem::path basePath);

    Iterator begin() const override; // throws std::filesystem::filesystem_error when the folder can't be read
    Iterator end() const override { return endIterator; }
    bool load(const std::string& path, uint8_t* buffer, size_t size) const override;
    uint64_t getSize(const std::string& path) const override;
    bool exists(const std::string& path) const override;
    std::string makeCanonical(const std::string& path) const override;

private:
    std::filesystem::path basePath;
    Iterator endIterator;
};

} // namespace Ulvo
