/// The signal processor's data memory, 4 KiB, in which every address wraps around. Bytes lie in the order of guest
/// memory.
#pragma once

#include "guest/types.hpp"

#include <array>
#include <bit>
#include <cstring>

namespace rsp {

inline constexpr u32 data_memory_size = 0x1000;

/// What the processor works on at once, and the host too: the compiler makes vector operations of `each_lane`.
struct alignas(16) Samples {
    static constexpr u32 count = 8, size = 16; // in memory
    std::array<s16, count> values;

    s16& operator[](u32 lane) { return values[lane]; }
    s16 operator[](u32 lane) const { return values[lane]; }
};

/// Calls `work` for each lane. Unrolled before the compiler looks for vectors, the loop would stay scalar.
template <u32 Lanes = Samples::count> inline void each_lane(auto work) {
#pragma GCC unroll 1
    for (u32 lane = 0; lane < Lanes; ++lane) work(lane);
}

class DataMemory {
public:
    explicit DataMemory(std::array<u8, data_memory_size>& b) : bytes(b.data()) {}

    u8& byte(u32 place) const { return bytes[(place % data_memory_size) ^ 3]; }

    u16 half(u32 place) const { return u16(byte(place) << 8 | byte(place + 1)); }
    void set_half(u32 place, u16 value) const {
        byte(place) = u8(value >> 8);
        byte(place + 1) = u8(value);
    }
    u32 word(u32 place) const { return u32(half(place)) << 16 | half(place + 2); }

    Samples load(u32 place) const {
        Samples samples;
        place %= data_memory_size;
        if (whole_words(place, Samples::size)) {
            std::memcpy(&samples, bytes + place, sizeof samples);
            return swapped(samples);
        }
        for (u32 i = 0; i < Samples::count; ++i) samples[i] = s16(half(place + 2 * i));
        return samples;
    }
    void store(u32 place, const Samples& samples) const {
        place %= data_memory_size;
        if (whole_words(place, Samples::size)) {
            const Samples words = swapped(samples);
            std::memcpy(bytes + place, &words, sizeof words);
            return;
        }
        for (u32 i = 0; i < Samples::count; ++i) set_half(place + 2 * i, u16(samples[i]));
    }

    /// Between here and guest memory, whose address is one of a word.
    void read(u32 place, const u8* guest_memory, u32 address, u32 size) const {
        place %= data_memory_size;
        const u32 words = whole_words(place, size) ? size & ~3u : 0;
        std::memcpy(bytes + place, guest_memory + address, words);
        for (u32 i = words; i < size; ++i) byte(place + i) = guest_memory[(address + i) ^ 3];
    }
    void write(u32 place, u8* guest_memory, u32 address, u32 size) const {
        place %= data_memory_size;
        const u32 words = whole_words(place, size) ? size & ~3u : 0;
        std::memcpy(guest_memory + address, bytes + place, words);
        for (u32 i = words; i < size; ++i) guest_memory[(address + i) ^ 3] = byte(place + i);
    }

private:
    static bool whole_words(u32 place, u32 size) { return place % 4 == 0 && place + size <= data_memory_size; }

    /// The two samples of a word, which host and console order differently.
    static Samples swapped(const Samples& samples) {
        auto words = std::bit_cast<std::array<u32, 4>>(samples);
        each_lane<4>([&](u32 i) { words[i] = words[i] << 16 | words[i] >> 16; });
        return std::bit_cast<Samples>(words);
    }

    u8* bytes;
};

} // namespace rsp
