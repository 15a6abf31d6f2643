#include "renderer/common/mapped_file.hpp"

#include "platform/descriptor.hpp"

#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>

namespace Ulvo {

MappedFile::~MappedFile() {
    if (view) munmap(const_cast<uint8_t*>(view), size_t(size));
}

bool MappedFile::open(const std::filesystem::path& path) {
    const auto fail = [](const char* call) {
        std::fprintf(stderr, "%s failed with error %d.\n", call, errno);
        return false;
    };
    const platform::Descriptor file(::open(path.c_str(), O_RDONLY | O_CLOEXEC));
    if (!file) return fail(("Opening " + path.string()).c_str());
    struct stat attributes;
    if (fstat(file.get(), &attributes) != 0) return fail(("Asking for the size of " + path.string()).c_str());
    void* mapping = mmap(nullptr, size_t(attributes.st_size), PROT_READ, MAP_PRIVATE, file.get(), 0);
    if (mapping == MAP_FAILED) return fail(("Mapping " + path.string()).c_str());
    view = static_cast<const uint8_t*>(mapping);
    size = attributes.st_size;
    return true;
}

} // namespace Ulvo
