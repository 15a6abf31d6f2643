/// Dynamic libraries that are loaded while the program runs.
#pragma once

#include "platform/descriptor.hpp"

#include <cstdint>
#include <filesystem>
#include <memory>
#include <span>
#include <string>

namespace platform {

class Library {
public:
    /// Null when it can't be loaded; then `reason` says why.
    static std::unique_ptr<Library> load(const std::filesystem::path& file, std::string& reason);
    /// The same from memory; nothing lands on a disk. Debuggers know the library by the name.
    static std::unique_ptr<Library> load(const std::string& name, std::span<const std::uint8_t> bytes,
                                         std::string& reason);
    ~Library();
    Library(const Library&) = delete;
    Library& operator=(const Library&) = delete;

    /// A function or variable of the library itself; null when only one of those behind it has such a name.
    void* find(const std::string& symbol) const;

private:
    Library(void* handle, std::unique_ptr<Descriptor> file) : handle(handle), file(std::move(file)) {}

    void* const handle;
    // The system knows a library from memory by this descriptor's number. Were it closed, the next one might get the
    // same number and be taken for this library.
    const std::unique_ptr<Descriptor> file;
};

} // namespace platform
