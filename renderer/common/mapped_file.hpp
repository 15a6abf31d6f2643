/// A whole file in memory, for reading. Any number of threads may read it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <filesystem>

namespace Ulvo {

class MappedFile {
public:
    MappedFile() = default;
    MappedFile(const MappedFile&) = delete;
    ~MappedFile();

    /// At most once. What fails is told on standard error; an empty file fails.
    bool open(const std::filesystem::path& path);

    const uint8_t* getBufferPointer() const { return view; }
    int64_t getBufferSize() const { return size; }

private:
    const uint8_t* view = nullptr;
    int64_t size = 0;
};

} // namespace Ulvo
