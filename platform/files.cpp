#include "platform/files.hpp"

#include "platform/descriptor.hpp"

#include <atomic>
#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <string>
#include <string_view>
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

// A new version lies beside the file until it is whole. Its name isn't made from the file's own, which may already be
// as long as names can be.
constexpr std::string_view fresh_prefix = ".new-";

static std::filesystem::path fresh_file(const std::filesystem::path& folder) {
    static std::atomic<unsigned> count = 0;
    return folder / (std::string(fresh_prefix) + std::to_string(getpid()) + '-' + std::to_string(count++));
}

static void remove_fresh(const std::filesystem::path& file) {
    const int reason = errno;
    unlink(file.c_str());
    errno = reason;
}

std::filesystem::path behind_links(const std::filesystem::path& path) {
    namespace fs = std::filesystem;
    constexpr int most = 40; // as the system has it: more are a circle
    std::error_code error;
    fs::path place = path;
    for (int links = 0; links <= most && fs::is_symlink(place, error); ++links)
        place = place.parent_path() / fs::read_symlink(place, error);
    const fs::file_type type = fs::status(place, error).type();
    return type == fs::file_type::regular || type == fs::file_type::not_found ? place : path;
}

bool write_file(const std::filesystem::path& path, std::span<const std::uint8_t> bytes) {
    const auto place = behind_links(path), fresh = fresh_file(place.parent_path());
    if (write_and_flush(fresh, bytes) && replace_file(fresh, place)) return true;
    remove_fresh(fresh);
    return false;
}

bool has_room(const std::filesystem::path& folder, std::size_t size) {
    const auto trial = fresh_file(folder);
    const bool is_written = write_and_flush(trial, std::vector<std::uint8_t>(size));
    remove_fresh(trial);
    return is_written;
}

void remove_leftovers(const std::filesystem::path& folder) {
    std::error_code error; // then they stay
    std::vector<std::filesystem::path> leftovers;
    for (std::filesystem::directory_iterator entry(folder, error), end; !error && entry != end;
         entry.increment(error)) {
        const std::string name = entry->path().filename();
        const bool is_ours = name.starts_with(fresh_prefix) &&
                             name.find_first_not_of("0123456789-", fresh_prefix.size()) == std::string::npos;
        if (is_ours) leftovers.push_back(entry->path());
    }
    for (const std::filesystem::path& leftover : leftovers) unlink(leftover.c_str());
}

bool lock_file(const std::filesystem::path& path) {
    const int file = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0666);
    if (file < 0) return false;
    struct flock whole {};
    whole.l_type = F_WRLCK;
    whole.l_whence = SEEK_SET;
    if (fcntl(file, F_SETLK, &whole) == 0) return true;  // stays open, for closing it would give the lock away
    const int reason = errno == EACCES ? EAGAIN : errno; // some systems say it this way
    close(file);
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
