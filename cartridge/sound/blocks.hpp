/// Blocks of the console's values in its byte order, with room for what is only known later.
#pragma once

#include "cartridge/image.hpp"

#include <algorithm>

namespace cartridge {

class Block {
public:
    Bytes bytes;

    u32 size() const { return u32(bytes.size()); }

    template <class T> u32 put(T value) {
        const u32 at = size();
        bytes.resize(at + sizeof(T));
        set(at, value);
        return at;
    }
    u32 put(const Bytes& more) {
        const u32 at = size();
        bytes.resize(at + more.size());
        std::ranges::copy(more, bytes.begin() + at);
        return at;
    }
    template <class T> void set(u32 at, T value) {
        for (size_t i = 0; i < sizeof(T); ++i) bytes[at + i] = u8(u64(value) >> 8 * (sizeof(T) - 1 - i));
    }

    /// Sets a field of a record that begins there: set(wave, &WaveTable::length, 5).
    template <class Record, class Field> void set(u32 record, Field Record::*, u64 value) {
        for (u32 i = 0; i < Field::size; ++i)
            bytes[record + Field::offset + i] = u8(value >> 8 * (Field::size - 1 - i));
    }

    /// Fills up to a multiple, and returns where the next value comes.
    u32 align(u32 multiple) {
        bytes.resize((bytes.size() + multiple - 1) / multiple * multiple);
        return size();
    }
};

} // namespace cartridge
