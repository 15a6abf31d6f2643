/// Pictures for texture packs, made by the tests.
#pragma once

#include <cstdint>
#include <vector>

#define STB_IMAGE_WRITE_IMPLEMENTATION
#define STB_IMAGE_WRITE_STATIC
#define STBI_WRITE_NO_STDIO
#include <stb/stb_image_write.h>

/// Pixels of four bytes: red, green, blue, opacity.
inline std::vector<uint8_t> pngFile(uint32_t width, uint32_t height, const std::vector<uint8_t>& pixels) {
    std::vector<uint8_t> file;
    const auto append = [](void* to, void* data, int size) {
        auto& bytes = *static_cast<std::vector<uint8_t>*>(to);
        bytes.insert(bytes.end(), static_cast<uint8_t*>(data), static_cast<uint8_t*>(data) + size);
    };
    stbi_write_png_to_func(append, &file, int(width), int(height), 4, pixels.data(), int(width * 4));
    return file;
}
