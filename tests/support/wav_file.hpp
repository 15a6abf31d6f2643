#pragma once

#include "guest/types.hpp"

#include <cstdio>
#include <span>

/// Writes stereo sound, left and right in turn, so that people can listen to it.
inline bool write_wav(const char* name, std::span<const s16> samples, u32 rate) {
    std::FILE* const file = std::fopen(name, "wb");
    if (!file) return false;
    const u32 size = u32(samples.size_bytes());
    const auto put = [&](auto... values) { (std::fwrite(&values, sizeof values, 1, file), ...); };
    std::fputs("RIFF", file);
    put(36 + size);
    std::fputs("WAVEfmt ", file);
    put(u32(16), u16(1), u16(2), rate, 4 * rate, u16(4), u16(16));
    std::fputs("data", file);
    put(size);
    std::fwrite(samples.data(), 1, size, file);
    return std::fclose(file) == 0;
}
