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

void* Library::find(const std::string& symbol) const {
    void* const found = dlsym(handle, symbol.c_str());
    Dl_info info;
    void* origin = nullptr;
    if (!found || !dladdr1(found, &info, &origin, RTLD_DL_LINKMAP)) return nullptr;
    return origin == handle ? found : nullptr;
}

} // namespace platform
