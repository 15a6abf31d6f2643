#include "platform/library.hpp"

#include "platform/files.hpp"

#include <cerrno>
#include <cstring>
#include <dlfcn.h>
#include <link.h>
#include <sys/mman.h>
#include <unistd.h>

namespace platform {

static void* open_library(const std::filesystem::path& path, std::string& reason) {
    void* const handle = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!handle) reason = dlerror();
    return handle;
}

std::unique_ptr<Library> Library::load(const std::filesystem::path& file, std::string& reason) {
    void* const handle = open_library(std::filesystem::absolute(file), reason); // or it is looked for elsewhere
    return handle ? std::unique_ptr<Library>(new Library(handle, nullptr)) : nullptr;
}

std::unique_ptr<Library> Library::load(const std::string& name, std::span<const std::uint8_t> bytes,
                                       std::string& reason) {
    auto file = std::make_unique<Descriptor>(memfd_create(name.c_str(), MFD_CLOEXEC));
    const std::filesystem::path path = "/proc/self/fd/" + std::to_string(file->get());
    if (!*file || !write_and_flush(path, bytes)) {
        reason = std::strerror(errno);
        return nullptr;
    }
    void* const handle = open_library(path, reason);
    return handle ? std::unique_ptr<Library>(new Library(handle, std::move(file))) : nullptr;
}

Library::~Library() { dlclose(handle); }

/// What the library says of a symbol; handwritten machine code may leave the type out.
struct Library::Symbol {
    void* place = nullptr;
    unsigned type = STT_NOTYPE;
    std::size_t size = 0;
};

Library::Symbol Library::find(const std::string& name) const {
    void* const found = dlsym(handle, name.c_str());
    Dl_info info;
    void* origin = nullptr;
    void* entry = nullptr;
    if (!found || !dladdr1(found, &info, &origin, RTLD_DL_LINKMAP) || origin != handle) return {};
    if (!dladdr1(found, &info, &entry, RTLD_DL_SYMENT) || !entry) return {found};
    const auto* const symbol = static_cast<const ElfW(Sym)*>(entry);
    return {found, std::uint32_t(ELF64_ST_TYPE(symbol->st_info)), symbol->st_size};
}

void* Library::find_function(const std::string& name) const {
    const Symbol symbol = find(name);
    return symbol.type == STT_OBJECT ? nullptr : symbol.place;
}

void* Library::find_variable(const std::string& name, std::size_t size) const {
    const Symbol symbol = find(name);
    const bool fits = symbol.type == STT_OBJECT ? symbol.size >= size : symbol.type == STT_NOTYPE;
    return fits ? symbol.place : nullptr;
}

} // namespace platform
