/*
 * Encodes pixels as a PNG in memory: stb_image_write passes its output to a callback, which
 * appends it to a vector.
 */
#include "renderer/textures/image_files.hpp"

#define STB_IMAGE_WRITE_IMPLEMENTATION
#define STB_IMAGE_WRITE_STATIC
#define STBI_WRITE_NO_STDIO
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-function"
#include <stb/stb_image_write.h>
#pragma GCC diagnostic pop

namespace Ulvo {

// The pixels must be width * height * 4 bytes, without padding between rows. When the encoder
// fails, it never calls back and the result is empty.
std::vector<uint8_t> encodePng(std::span<const uint8_t> pixels, uint32_t width, uint32_t height) {
    std::vector<uint8_t> file;
    const auto append = [](void* to, void* bytes, int size) {
        const auto* const first = static_cast<const uint8_t*>(bytes);
        static_cast<std::vector<uint8_t>*>(to)->insert(static_cast<std::vector<uint8_t>*>(to)->end(), first,
                                                       first + size);
    };
    stbi_write_png_to_func(append, &file, int(width), int(height), 4, pixels.data(), int(width * 4));
    return file;
}

} // namespace Ulvo
