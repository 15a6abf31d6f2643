/*
 * Maps a file into memory and unmaps it on destruction. The pointer and size are set only after
 * every call has succeeded, so after a failed open the destructor finds null and does nothing.
 */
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
    // These lines are the same on every platform, so that people find each other's answers.
    const auto fail = [](const std::string& call) {
        std::fprintf(stderr, "%s failed with error %d.\n", call.c_str(), errno);
        return false;
    };
    const platform::Descriptor file(::open(path.c_str(), O_RDONLY | O_CLOEXEC));
    if (!file) return fail("CreateFileW for " + path.string());
    struct stat attributes;
    if (fstat(file.get(), &attributes) != 0) return fail("GetFileSizeEx");
    // The mapping stays valid after the descriptor is closed. A length of 0 is refused here, which
    // is how an empty file fails.
    void* mapping = mmap(nullptr, size_t(attributes.st_size), PROT_READ, MAP_PRIVATE, file.get(), 0);
    if (mapping == MAP_FAILED) return fail("CreateFileMappingW");
    view = static_cast<const uint8_t*>(mapping);
    size = attributes.st_size;
    return true;
}

} // namespace Ulvo
