/*
 * Closes descriptors and reads them to their end, carrying on after signals.
 */
#include "platform/descriptor.hpp"

#include <cerrno>
#include <unistd.h>
#include <utility>

namespace platform {

bool Descriptor::close() {
    // The number is forgotten before closing, so the destructor or a second call can't close a
    // descriptor that has since been given the same number.
    const int open = std::exchange(number, -1);
    return open < 0 || ::close(open) == 0;
}

std::optional<std::vector<std::uint8_t>> read_to_end(const Descriptor& source, std::size_t expected) {
    std::vector<std::uint8_t> bytes(expected + 1); // the end only shows when there was room for more
    std::size_t filled = 0;
    while (true) {
        // Never zero, as the buffer starts with at least one byte.
        if (filled == bytes.size()) bytes.resize(2 * filled);
        const ssize_t count = read(source.get(), bytes.data() + filled, bytes.size() - filled);
        if (count == 0) break;
        if (count > 0) filled += static_cast<std::size_t>(count);
        else if (errno != EINTR) return std::nullopt;
    }
    bytes.resize(filled);
    return bytes;
}

} // namespace platform
