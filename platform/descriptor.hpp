/// Open files and pipes of the host.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

namespace platform {

/// Owns an open file descriptor; -1 stands for none, as the host reports a failed open.
class Descriptor {
public:
    explicit Descriptor(int number) : number(number) {}
    Descriptor(const Descriptor&) = delete;
    Descriptor& operator=(const Descriptor&) = delete;
    ~Descriptor() { close(); }

    explicit operator bool() const { return number >= 0; }
    int get() const { return number; }

    /// False when closing brought up an error of an earlier write. errno only changes then.
    bool close();

private:
    int number;
};

/// Everything up to the end of the file or pipe. `expected` saves copying when it is right.
std::optional<std::vector<std::uint8_t>> read_to_end(const Descriptor& source, std::size_t expected);

} // namespace platform
