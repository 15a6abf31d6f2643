/// Small versions of a texture pack's images, all in one file: they show until the images themselves have come.
#pragma once

#include "renderer/textures/image_files.hpp"

#include <string>

namespace Ulvo {

inline constexpr const char* lowMipCacheName = "ulvo-low-mip-cache.bin";

struct LowMipImage {
    std::string path; // of the image that it stands for
    RenderFormat format;
    uint32_t width, height;         // texels
    std::vector<ImageLevel> levels; // in the file
};

/// Nothing when any part of the file is damaged.
std::optional<std::vector<LowMipImage>> readLowMipCache(std::span<const uint8_t> file);

} // namespace Ulvo
