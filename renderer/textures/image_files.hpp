/// Image files that replace the game's textures: DDS, whose texels a GPU takes as they are, and PNG. They come from
/// strangers, so everything in them is checked before anything is made of it.
#pragma once

#include "renderer/gpu/render_worker.hpp"
#include "renderer/textures/texture.hpp"

#include <memory>
#include <optional>
#include <span>

namespace Ulvo {

/// A flat image with all of its levels in the file, one behind the other.
struct DdsDescription {
    RenderFormat format = RenderFormat::UNKNOWN;
    uint32_t width = 0, height = 0; // texels
    uint32_t mipmaps = 1;
    uint32_t dataOffset = 0;
};

/// Nothing when the file is damaged, or of a kind that can't replace a texture.
std::optional<DdsDescription> decodeDdsHeader(std::span<const uint8_t> file);

/// A colour format by its number in files. The game's colours aren't linear, so formats that would have them converted
/// stand for their plain neighbours.
RenderFormat dxgiToRenderFormat(uint32_t number);

/// Rows of texels, or of blocks of them.
struct LevelSize {
    uint32_t width, height; // texels
    uint32_t rowBytes, rows;

    LevelSize(RenderFormat format, uint32_t imageWidth, uint32_t imageHeight, uint32_t level);
    uint64_t size() const { return uint64_t(rowBytes) * rows; }
};
bool isPossibleImage(RenderFormat format, uint32_t width, uint32_t height, uint32_t levels);

struct ImageLevel {
    const uint8_t* texels;
    uint32_t pitch; // bytes from row to row
};
/// Null when the device can't have such a texture. Images that the game's shaders read are to be `inGame`: some drivers
/// want them in another shape.
std::unique_ptr<Texture> uploadImage(RenderWorker& worker, RenderFormat format, uint32_t width, uint32_t height,
                                     std::span<const ImageLevel> levels, bool inGame);

struct ImageSize {
    uint32_t width, height; // texels
};
/// What either kind says about itself, however large the image would be.
std::optional<ImageSize> readImageSize(std::span<const uint8_t> file);

/// Reads either kind, and uploads it with the worker. A PNG gets the levels it hasn't. Null when the file can't be
/// used.
std::unique_ptr<Texture> loadReplacementTexture(RenderWorker& worker, std::span<const uint8_t> file, bool inGame);

/// Of pixels of four bytes: red, green, blue and alpha.
std::vector<uint8_t> encodePng(std::span<const uint8_t> pixels, uint32_t width, uint32_t height);

} // namespace Ulvo
