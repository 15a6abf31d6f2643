#include "platform/files.hpp"

#include "platform/descriptor.hpp"

#include <atomic>
#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <string>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {

static Descriptor open_folder(const std::filesystem::path& path) {
    return Descriptor(open(path.empty() ? "." : path.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
}

static bool flush_open_folder(const Descriptor& folder) {
    return fsync(folder.get()) == 0 || errno == EINVAL; // some file systems keep names safe without it and refuse
}

static bool write_all(const Descriptor& file, std::span<const std::uint8_t> bytes) {
    while (!bytes.empty()) {
        const ssize_t count = write(file.get(), bytes.data(), bytes.size());
        if (count >= 0) bytes = bytes.subspan(static_cast<std::size_t>(count));
        else if (errno != EINTR) return false;
    }
    return true;
}

std::optional<std::vector<std::uint8_t>> read_file(const std::filesystem::path& path) {
    const Descriptor file(open(path.c_str(), O_RDONLY | O_CLOEXEC));
    struct stat status;
    if (!file || fstat(file.get(), &status) != 0) return std::nullopt;
    return read_to_end(file, S_ISREG(status.st_mode) ? static_cast<std::size_t>(status.st_size) : 0);
}

bool write_file(const std::filesystem::path& path, std::span<const std::uint8_t> bytes) {
    static std::atomic<unsigned> count = 0;
    // Not made from the file's own name, which may already be as long as names can be.
    const auto fresh = path.parent_path() / (".new-" + std::to_string(getpid()) + '-' + std::to_string(count++));
    if (write_and_flush(fresh, bytes) && replace_file(fresh, path)) return true;

    const int reason = errno;
    unlink(fresh.c_str());
    errno = reason;
    return false;
}

bool write_and_flush(const std::filesystem::path& path, std::span<const std::uint8_t> bytes) {
    Descriptor file(open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0666));
    return file && write_all(file, bytes) && fsync(file.get()) == 0 && file.close();
}

bool copy_and_flush(const std::filesystem::path& from, const std::filesystem::path& to) {
    const auto bytes = read_file(from);
    return bytes && write_and_flush(to, *bytes);
}

bool replace_file(const std::filesystem::path& from, const std::filesystem::path& to) {
    const Descriptor folder = open_folder(to.parent_path()); // first, so that a failure leaves everything as it was
    return folder && std::rename(from.c_str(), to.c_str()) == 0 && flush_open_folder(folder);
}

bool flush_file(const std::filesystem::path& path) {
    const Descriptor file(open(path.c_str(), O_RDONLY | O_CLOEXEC));
    return file && fsync(file.get()) == 0;
}

bool flush_folder(const std::filesystem::path& path) {
    const Descriptor folder = open_folder(path);
    return folder && flush_open_folder(folder);
}

} // namespace platform
