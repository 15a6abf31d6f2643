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

    // Of the library itself; null when only one of those behind it has such a name, or when it is something else.
    void* find_function(const std::string& name) const;
    void* find_variable(const std::string& name, std::size_t size) const; // with room for so many bytes

private:
    Library(void* handle, std::unique_ptr<Descriptor> file) : handle(handle), file(std::move(file)) {}

    struct Symbol;
    Symbol find(const std::string& name) const;

    void* const handle;
    // The system knows a library from memory by this descriptor's number. Were it closed, the next one might get the
    // same number and be taken for this library.
    const std::unique_ptr<Descriptor> file;
};

} // namespace platform
