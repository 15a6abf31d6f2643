#include "platform/zip.hpp"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <span>
#include <sys/stat.h>
#include <unistd.h>
#include <zlib.h>

namespace platform {

using Bytes = std::vector<std::uint8_t>;

namespace {

constexpr std::uint32_t directory_end = 0x06054B50, directory_entry = 0x02014B50, file_header = 0x04034B50;
constexpr std::size_t directory_end_size = 22, directory_entry_size = 46, file_header_size = 30;
constexpr std::uint16_t encrypted = 1; // flag
enum Method : std::uint16_t { stored = 0, deflated = 8 };
constexpr std::uint64_t most_inflation = 1032; // bytes that a deflated byte can stand for

std::nullopt_t damaged() {
    errno = EBADMSG;
    return std::nullopt;
}

/// The caller knows that the place lies inside.
template <class T> T number_at(std::span<const std::uint8_t> bytes, std::size_t place) {
    T number;
    std::memcpy(&number, &bytes[place], sizeof number);
    return number;
}

std::optional<Bytes> read_part(const Descriptor& file, std::uint64_t from, std::uint64_t size) {
    Bytes bytes(size);
    for (std::size_t filled = 0; filled < bytes.size();) {
        const ssize_t count = pread(file.get(), &bytes[filled], bytes.size() - filled, off_t(from + filled));
        if (count == 0) return damaged(); // cut off since it was opened
        if (count > 0) filled += std::size_t(count);
        else if (errno != EINTR) return std::nullopt;
    }
    return bytes;
}

/// The record that ends an archive; only a comment may follow it.
std::optional<std::size_t> find_directory_end(std::span<const std::uint8_t> tail) {
    for (std::size_t place = tail.size() - directory_end_size + 1; place-- > 0;)
        if (number_at<std::uint32_t>(tail, place) == directory_end &&
            number_at<std::uint16_t>(tail, place + 20) == tail.size() - place - directory_end_size)
            return place;
    return std::nullopt;
}

bool inflate_whole(const Bytes& packed, Bytes& to) {
    z_stream stream{};
    if (inflateInit2(&stream, -MAX_WBITS) != Z_OK) return false;
    stream.next_in = const_cast<Bytef*>(packed.data());
    stream.avail_in = uInt(packed.size());
    std::uint8_t nothing; // an empty file needs a place, too
    stream.next_out = to.empty() ? &nothing : to.data();
    stream.avail_out = uInt(to.size());
    const int end = inflate(&stream, Z_FINISH);
    inflateEnd(&stream);
    return end == Z_STREAM_END && stream.total_out == to.size();
}

} // namespace

bool stays_inside(std::string_view name) {
    if (name.find_first_of(std::string_view("\\\0", 2)) != name.npos) return false;
    while (true) {
        const std::size_t end = name.find('/');
        const std::string_view part = name.substr(0, end);
        if (part.empty() || part == "." || part == "..") return false;
        if (end == name.npos) return true;
        name.remove_prefix(end + 1);
    }
}

std::optional<ZipArchive> ZipArchive::open(const std::filesystem::path& path) {
    ZipArchive zip;
    zip.archive = std::make_unique<Descriptor>(::open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
    struct stat status;
    if (!*zip.archive || fstat(zip.archive->get(), &status) != 0) return std::nullopt;
    if (!S_ISREG(status.st_mode) || std::size_t(status.st_size) < directory_end_size) return damaged();
    zip.archive_size = std::uint64_t(status.st_size);

    constexpr std::uint64_t longest_comment = 0xFFFF;
    const std::uint64_t tail_size = std::min(zip.archive_size, directory_end_size + longest_comment);
    const auto tail = read_part(*zip.archive, zip.archive_size - tail_size, tail_size);
    if (!tail) return std::nullopt;
    const auto end = find_directory_end(*tail);
    if (!end) return damaged();

    const std::size_t count = number_at<std::uint16_t>(*tail, *end + 10);
    const std::uint64_t size = number_at<std::uint32_t>(*tail, *end + 12);
    const std::uint64_t start = number_at<std::uint32_t>(*tail, *end + 16);
    if (start + size > zip.archive_size - tail_size + *end) return damaged();
    const auto directory = read_part(*zip.archive, start, size);
    if (!directory) return std::nullopt;

    std::span<const std::uint8_t> rest = *directory;
    for (std::size_t i = 0; i < count; ++i) {
        if (rest.size() < directory_entry_size || number_at<std::uint32_t>(rest, 0) != directory_entry)
            return damaged();
        const std::size_t name_size = number_at<std::uint16_t>(rest, 28);
        const std::size_t entry_size =
            directory_entry_size + name_size + number_at<std::uint16_t>(rest, 30) + number_at<std::uint16_t>(rest, 32);
        if (entry_size > rest.size()) return damaged();
        const std::string name(reinterpret_cast<const char*>(rest.data()) + directory_entry_size, name_size);
        const bool is_encrypted = number_at<std::uint16_t>(rest, 8) & encrypted;
        if (stays_inside(name))
            zip.entries[name] = {.method = is_encrypted ? std::uint16_t(-1) : number_at<std::uint16_t>(rest, 10),
                                 .checksum = number_at<std::uint32_t>(rest, 16),
                                 .packed_size = number_at<std::uint32_t>(rest, 20),
                                 .size = number_at<std::uint32_t>(rest, 24),
                                 .header = number_at<std::uint32_t>(rest, 42)};
        rest = rest.subspan(entry_size);
    }
    return zip;
}

std::optional<Bytes> ZipArchive::read(std::string_view name, std::uint64_t limit) const {
    const auto found = entries.find(name);
    if (found == entries.end()) {
        errno = ENOENT;
        return std::nullopt;
    }
    const Entry& entry = found->second;
    if (entry.size > limit) {
        errno = EFBIG;
        return std::nullopt;
    }
    // All that it claims is checked before there is memory for it.
    const bool possible = entry.method == stored     ? entry.size == entry.packed_size
                          : entry.method == deflated ? entry.size <= entry.packed_size * most_inflation
                                                     : false;
    if (!possible || entry.header + file_header_size > archive_size) return damaged();
    const auto header = read_part(*archive, entry.header, file_header_size);
    if (!header) return std::nullopt;
    const std::uint64_t start =
        entry.header + file_header_size + number_at<std::uint16_t>(*header, 26) + number_at<std::uint16_t>(*header, 28);
    if (number_at<std::uint32_t>(*header, 0) != file_header || start + entry.packed_size > archive_size)
        return damaged();

    auto bytes = read_part(*archive, start, entry.packed_size);
    if (bytes && entry.method == deflated) {
        Bytes whole(entry.size);
        if (!inflate_whole(*bytes, whole)) return damaged();
        bytes = std::move(whole);
    }
    if (bytes && crc32_z(0, bytes->data(), bytes->size()) != entry.checksum) return damaged();
    return bytes;
}

} // namespace platform
