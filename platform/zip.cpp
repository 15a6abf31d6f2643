/*
 * Reads zip archives with one open descriptor and a map of entries. open() searches the archive's
 * last bytes for the record that ends it, follows that to the directory and turns each directory
 * entry into an Entry, leaving out names that stays_inside() refuses. read() and unpack() go from
 * an Entry to the header in front of the file's data, which tells where the data starts, and
 * unpack it from there. Sizes that the archive claims are held against its real size before memory
 * is taken for them. Contents that contradict themselves end in damaged(), which leaves EBADMSG in
 * errno.
 */
#include "platform/zip.hpp"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#include <zlib.h>
#include <zstd.h>

namespace platform {

using Bytes = std::vector<std::uint8_t>;

namespace {

constexpr std::uint32_t directory_end = 0x06054B50, directory_entry = 0x02014B50, file_header = 0x04034B50;
constexpr std::size_t directory_end_size = 22, directory_entry_size = 46, file_header_size = 30;
// Archives beyond 4 GiB or 65,535 files have their larger numbers elsewhere.
constexpr std::uint32_t large_locator = 0x07064B50, large_directory_end = 0x06064B50, stands_elsewhere = 0xFFFFFFFF;
constexpr std::size_t large_locator_size = 20, large_directory_end_size = 56;
constexpr std::uint16_t large_numbers = 1; // of extra data
constexpr std::uint16_t encrypted = 1;     // flag
enum Method : std::uint16_t { stored = 0, deflated = 8, zstandard = 93 };
// Bytes that a packed byte can stand for.
constexpr std::uint64_t most_inflation = 1032, most_zstandard_growth = 32768;

std::nullopt_t damaged() {
    errno = EBADMSG;
    return std::nullopt;
}

/// The caller knows that the place lies inside.
template <class T> T number_at(std::span<const std::uint8_t> bytes, std::size_t place) {
    T number;
    // Numbers in an archive start at any byte, so they are copied out rather than read through a
    // cast pointer, which alignment rules forbid.
    std::memcpy(&number, &bytes[place], sizeof number);
    return number;
}

bool read_into(const Descriptor& file, std::uint64_t from, std::span<std::uint8_t> bytes) {
    for (std::size_t filled = 0; filled < bytes.size();) {
        // One pread may bring fewer bytes than asked for, so this goes on from where the last one
        // ended. It doesn't move the descriptor's position, so threads can share the descriptor.
        const ssize_t count = pread(file.get(), &bytes[filled], bytes.size() - filled, off_t(from + filled));
        if (count == 0) errno = EBADMSG; // it was cut off, perhaps since it was opened
        if (count > 0) filled += std::size_t(count);
        else if (count == 0 || errno != EINTR) return false;
    }
    return true;
}

std::optional<Bytes> read_part(const Descriptor& file, std::uint64_t from, std::uint64_t size) {
    // The memory is taken before anything is read, so callers have to bound the size first.
    Bytes bytes(size);
    return read_into(file, from, bytes) ? std::optional(std::move(bytes)) : std::nullopt;
}

/// The record that ends an archive. A comment may follow it, and bytes that were copied with the archive.
std::optional<std::size_t> find_directory_end(std::span<const std::uint8_t> tail) {
    // Goes backwards from the last place where a whole record fits, so the last match wins. The
    // tail needs at least 22 bytes, or the subtraction wraps; open() sees to that. With exactly
    // 22, only place 0 is tried.
    for (std::size_t place = tail.size() - directory_end_size + 1; place-- > 0;)
        if (number_at<std::uint32_t>(tail, place) == directory_end &&
            number_at<std::uint16_t>(tail, place + 20) <= tail.size() - place - directory_end_size)
            return place;
    return std::nullopt;
}

/// As many bytes as there is room for.
std::optional<std::size_t> inflate(std::span<const std::uint8_t> packed, std::span<std::uint8_t> room) {
    z_stream stream{};
    // The negative window size asks for raw deflate data, as zip keeps it without zlib's own
    // header and checksum.
    if (inflateInit2(&stream, -MAX_WBITS) != Z_OK) return std::nullopt;
    stream.next_in = const_cast<Bytef*>(packed.data());
    std::uint8_t nothing; // an empty file needs a place, too
    stream.next_out = room.empty() ? &nothing : room.data();
    std::size_t read = 0, written = 0;
    int result = Z_OK;
    // Each round offers at most 1 GiB on either side, so room for 2.5 GiB is handed out as 1, 1
    // and 0.5. When zlib can't get any further, it returns Z_BUF_ERROR instead of Z_OK, so data
    // that is cut short or too long for the room ends the loop.
    while (result == Z_OK) { // it counts in 32 bits
        const uInt in = stream.avail_in = uInt(std::min<std::size_t>(packed.size() - read, 1 << 30));
        const uInt out = stream.avail_out = uInt(std::min<std::size_t>(room.size() - written, 1 << 30));
        result = ::inflate(&stream, Z_NO_FLUSH);
        read += in - stream.avail_in, written += out - stream.avail_out;
    }
    inflateEnd(&stream);
    return result == Z_STREAM_END ? std::optional(written) : std::nullopt;
}

struct Directory {
    std::uint64_t count, size, start;
};

/// `place` is that of the directory's end in the archive's last bytes, which begin at `tail_start`.
std::optional<Directory> find_directory(const Descriptor& file, std::span<const std::uint8_t> tail, std::size_t place,
                                        std::uint64_t tail_start) {
    const Directory small{.count = number_at<std::uint16_t>(tail, place + 10),
                          .size = number_at<std::uint32_t>(tail, place + 12),
                          .start = number_at<std::uint32_t>(tail, place + 16)};
    // The locator, if there is one, stands directly before the end record. The first test keeps
    // the subtraction from wrapping.
    if (place < large_locator_size || number_at<std::uint32_t>(tail, place - large_locator_size) != large_locator)
        return small;
    const std::uint64_t at = number_at<std::uint64_t>(tail, place - large_locator_size + 8);
    // The large record has to start no later than its locator, which also keeps an absurd place
    // from reaching pread.
    if (at > tail_start + place - large_locator_size) return damaged();
    const auto record = read_part(file, at, large_directory_end_size);
    if (!record) return std::nullopt;
    if (number_at<std::uint32_t>(*record, 0) != large_directory_end) return damaged();
    return Directory{.count = number_at<std::uint64_t>(*record, 32),
                     .size = number_at<std::uint64_t>(*record, 40),
                     .start = number_at<std::uint64_t>(*record, 48)};
}

/// Finds what an entry has no room for in the data behind its name.
bool read_large_numbers(std::span<const std::uint8_t> extra, ZipArchive::Entry& entry) {
    // The order matters: the data holds just those numbers whose 32-bit field is 0xFFFFFFFF, one
    // after the other in this order. If size and header are marked but packed_size isn't, the
    // first 8 bytes are the size and the next 8 the header's place.
    std::uint64_t* const numbers[] = {&entry.size, &entry.packed_size, &entry.header};
    while (extra.size() >= 4) {
        const std::size_t size = number_at<std::uint16_t>(extra, 2);
        // Extra data is a row of blocks, each with a 2-byte kind, a 2-byte size and its contents.
        // A size beyond the end has to be refused here, as subspan doesn't check it.
        if (size > extra.size() - 4) return false;
        std::span<const std::uint8_t> data = extra.subspan(4, size);
        if (number_at<std::uint16_t>(extra, 0) == large_numbers)
            for (std::uint64_t* const number : numbers) {
                if (*number != stands_elsewhere) continue;
                if (data.size() < sizeof *number) return false;
                *number = number_at<std::uint64_t>(data, 0);
                data = data.subspan(sizeof *number);
            }
        extra = extra.subspan(4 + size);
    }
    return true;
}

} // namespace

bool stays_inside(std::string_view name) {
    // The length is given because the zero byte would otherwise end the literal.
    if (name.find_first_of(std::string_view("\\\0", 2)) != name.npos) return false;
    while (true) {
        const std::size_t end = name.find('/');
        const std::string_view part = name.substr(0, end);
        // Empty parts rule out "/a", "a//b" and also "a/", which is how folders are listed.
        // "a/../b" is refused at its second part, though it would end up inside.
        if (part.empty() || part == "." || part == "..") return false;
        if (end == name.npos) return true;
        name.remove_prefix(end + 1);
    }
}

std::optional<ZipArchive> ZipArchive::open(const std::filesystem::path& path) {
    ZipArchive zip;
    // O_NONBLOCK keeps the call from waiting when the path is a named pipe; the check for a
    // regular file then turns it down.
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

    const std::uint64_t tail_start = zip.archive_size - tail_size;
    const auto place = find_directory(*zip.archive, *tail, *end, tail_start);
    if (!place) return std::nullopt;
    const auto [count, size, start] = *place;
    // The directory has to end before the end record does begin. Testing start first keeps the
    // second subtraction from wrapping, and the bound on size also limits the memory that
    // read_part takes.
    if (start > tail_start + *end || size > tail_start + *end - start) return damaged();
    const auto directory = read_part(*zip.archive, start, size);
    if (!directory) return std::nullopt;

    std::span<const std::uint8_t> rest = *directory;
    // A count that is too high does no harm to the loop: each round uses up at least 46 bytes, and
    // it ends as damaged once too few are left.
    for (std::size_t i = 0; i < count; ++i) {
        if (rest.size() < directory_entry_size || number_at<std::uint32_t>(rest, 0) != directory_entry)
            return damaged();
        const std::size_t name_size = number_at<std::uint16_t>(rest, 28);
        const std::size_t extra_size = number_at<std::uint16_t>(rest, 30);
        const std::size_t entry_size =
            directory_entry_size + name_size + extra_size + number_at<std::uint16_t>(rest, 32);
        if (entry_size > rest.size()) return damaged();
        std::string name(reinterpret_cast<const char*>(rest.data()) + directory_entry_size, name_size);
        // Some Windows tools write backslashes. They are replaced before stays_inside() looks, so
        // "..\a" is judged as "../a".
        std::ranges::replace(name, '\\', '/');
        const bool is_encrypted = number_at<std::uint16_t>(rest, 8) & encrypted;
        // Encrypted files get method 65535, which canUnpack() doesn't know. They stay in the list,
        // but fits() refuses them.
        Entry entry{.method = is_encrypted ? std::uint16_t(-1) : number_at<std::uint16_t>(rest, 10),
                    .checksum = number_at<std::uint32_t>(rest, 16),
                    .packed_size = number_at<std::uint32_t>(rest, 20),
                    .size = number_at<std::uint32_t>(rest, 24),
                    .header = number_at<std::uint32_t>(rest, 42)};
        if (!read_large_numbers(rest.subspan(directory_entry_size + name_size, extra_size), entry)) return damaged();
        // A name that is refused doesn't spoil the rest of the archive. When a name occurs twice,
        // the later entry replaces the earlier one.
        if (stays_inside(name)) zip.entries[name] = entry;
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
    if (!fits(entry)) return damaged(); // before there is memory for it
    Bytes bytes(entry.size);
    const auto size = unpack(entry, bytes);
    if (!size) return std::nullopt;
    // unpack() may return fewer bytes than the entry claims and doesn't look at the checksum, so
    // both are checked here.
    if (*size != bytes.size() || crc32_z(0, bytes.data(), bytes.size()) != entry.checksum) return damaged();
    return bytes;
}

bool ZipArchive::canUnpack(const Entry& entry) {
    return entry.method == stored || entry.method == deflated || entry.method == zstandard;
}

/// Whether it can have the sizes and the place that it claims.
bool ZipArchive::fits(const Entry& entry) const {
    // Dividing the size avoids the overflow that multiplying packed_size could bring. A deflated
    // entry of 1,024 bytes that claims 4 GiB is refused, as 4294967296 / 1032 is 4161790.
    const std::uint64_t growth = entry.method == deflated ? most_inflation : most_zstandard_growth;
    const bool possible =
        entry.method == stored ? entry.size == entry.packed_size : entry.size / growth <= entry.packed_size;
    return canUnpack(entry) && possible && entry.packed_size <= archive_size &&
           entry.header <= archive_size - entry.packed_size;
}

std::optional<std::size_t> ZipArchive::unpack(const Entry& entry, std::span<std::uint8_t> room) const {
    if (!fits(entry) || room.size() < entry.size) return damaged();
    const auto header = read_part(*archive, entry.header, file_header_size);
    if (!header) return std::nullopt;
    // The lengths of name and extra data come from this header, as they may differ from those in
    // the directory. With the header at 1000, a name of 8 bytes and 28 extra bytes, the data
    // starts at 1066.
    const std::uint64_t start =
        entry.header + file_header_size + number_at<std::uint16_t>(*header, 26) + number_at<std::uint16_t>(*header, 28);
    if (number_at<std::uint32_t>(*header, 0) != file_header || start + entry.packed_size > archive_size)
        return damaged();
    if (entry.method == stored) {
        if (!read_into(*archive, start, room.first(entry.size))) return std::nullopt;
        return entry.size;
    }
    const auto packed = read_part(*archive, start, entry.packed_size);
    if (!packed) return std::nullopt;
    // The room may be larger than the file; cutting it keeps the unpackers from writing past the
    // claimed size.
    room = room.first(entry.size);
    if (entry.method == deflated) {
        const auto size = inflate(*packed, room);
        return size ? size : damaged();
    }
    // The result is either a size or an error code in the same type, so ZSTD_isError has to be
    // asked before it is used.
    const std::size_t size = ZSTD_decompress(room.data(), room.size(), packed->data(), packed->size());
    if (ZSTD_isError(size) || size != entry.size) return damaged();
    return size;
}

} // namespace platform
