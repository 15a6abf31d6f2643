/*
 * Turns a replacement image into one RGBA texture with its levels side by side. uploadUnpacked
 * settles the texture's size, then takes each level in strips of rows: unpackRows writes a strip
 * as plain texels into a mapped upload buffer, and a copy puts it where placeInRow says that the
 * level begins. All strips share the one buffer, so a copy must be finished before the next strip
 * is written over it.
 */
#include "renderer/textures/image_unpacking.hpp"

#include "renderer/textures/block_decoding.hpp"

#include <algorithm>
#include <bit>
#include <cstring>
#include <utility>

namespace Ulvo {

constexpr uint32_t texelSize = 4, rowAlignment = 256; // bytes

bool needsUnpackedImages(const RenderDevice& device) {
    return device.getDescription().isProcessor || !device.getCapabilities().descriptorIndexing;
}

/// Where a level begins. The raster shaders know it as well.
static uint32_t placeInRow(uint32_t width, uint32_t level) { return 2 * width - (((2 * width - 1) >> level) + 1); }

/// Some rows of a level, the first of them at the beginning of a block.
static void unpackRows(RenderFormat format, const LevelSize& level, const ImageLevel& from, uint32_t first,
                       uint32_t count, uint8_t* to, uint32_t pitch) {
    // There is no decoder for the formats without blocks. uploadUnpacked lets only two of those
    // through, both with four bytes to a texel, which the plain copy below relies on.
    const BlockDecoder decode = blockDecoder(format);
    if (!decode) {
        for (uint32_t row = 0; row < count; ++row, to += pitch) {
            std::memcpy(to, from.texels + size_t(first + row) * from.pitch, level.width * texelSize);
            // The result is always red first, so blue and red change places here.
            if (format != RenderFormat::B8G8R8A8_UNORM) continue;
            for (uint32_t x = 0; x < level.width; ++x) std::swap(to[x * texelSize], to[x * texelSize + 2]);
        }
        return;
    }
    BlockTexels texels;
    for (uint32_t y = 0; y < count; y += 4)
        for (uint32_t x = 0; x < level.width; x += 4) {
            // `first` is a multiple of four, so the division gives a whole row of blocks. The
            // source's pitch goes from one row of blocks to the next, not from one row of texels
            // to the next.
            decode(from.texels + size_t((first + y) / 4) * from.pitch + x / 4 * formatPixelSize(format), texels);
            // Blocks at the right and lower edges can reach beyond the level, and only the part
            // inside is copied: of a level 6 texels wide, the second block gives 2 columns.
            for (uint32_t row = 0; row < std::min(count - y, 4u); ++row)
                std::memcpy(to + (y + row) * pitch + x * texelSize, &texels[row * 4],
                            std::min(level.width - x, 4u) * texelSize);
        }
}

std::unique_ptr<Texture> uploadUnpacked(RenderWorker& worker, RenderFormat format, uint32_t width, uint32_t height,
                                        std::span<const ImageLevel> levels) {
    const bool isPlain = format == RenderFormat::R8G8B8A8_UNORM || format == RenderFormat::B8G8R8A8_UNORM;
    if (!isPlain && !blockDecoder(format)) return nullptr;
    RenderDevice& device = *worker.device;
    // All levels together are never wider than twice the first: at a width of 4 they begin at 0, 4
    // and 6.
    const uint32_t rowWidth = std::bit_ceil(2 * width), most = device.getCapabilities().maxTextureSize;
    auto result = std::make_unique<Texture>();
    result->format = RenderFormat::R8G8B8A8_UNORM;
    result->width = width;
    result->height = height;
    // bit_width counts the levels down to a width of one texel: 3 for a width of 4. Further
    // levels, which a tall image may have, are left out, as the row has no place for them. When
    // the row is too wide for the device, the first level alone is kept.
    result->mipmaps = rowWidth <= most ? std::min(uint32_t(levels.size()), uint32_t(std::bit_width(width))) : 1;
    result->hasLevelsInRow = true;
    const RenderTextureDesc desc{.width = result->mipmaps > 1 ? rowWidth : std::bit_ceil(width),
                                 .height = std::bit_ceil(height),
                                 .format = result->format};
    if (std::max(desc.width, desc.height) > most) return nullptr;
    result->memorySize = uint64_t(desc.width) * desc.height * texelSize;
    result->texture = device.createTexture(desc);
    if (!result->texture->isValid()) return nullptr;

    // Each row in the buffer begins at a multiple of 256 bytes: 100 texels are 400 bytes and take
    // 512.
    const uint32_t longestPitch = (width * texelSize + rowAlignment - 1) / rowAlignment * rowAlignment;
    // At least four of the longest rows fit. With fewer, `rowsAtOnce` could become zero and the
    // loop over the rows would never end.
    const uint32_t stepSize = std::max(1u << 18, 4 * longestPitch);
    const auto buffer = device.createBuffer({.size = stepSize, .heapType = RenderHeapType::UPLOAD});
    auto* const bytes = static_cast<uint8_t*>(buffer->map());
    if (!bytes) return nullptr;
    const auto changeLayout = [&](RenderBarrierStages stages, RenderTextureLayout layout) {
        const RenderWorkerExecution execution(&worker);
        worker.commandList->barriers(stages, {result->texture.get(), layout});
    };
    changeLayout(RenderBarrierStages::COPY, RenderTextureLayout::COPY_DEST);
    for (uint32_t i = 0; i < result->mipmaps; ++i) {
        const LevelSize level(format, width, height, i);
        const uint32_t pitch = (level.width * texelSize + rowAlignment - 1) / rowAlignment * rowAlignment;
        // Rounded down to a multiple of four, so that each strip begins with a whole row of
        // blocks. A pitch of 512 gives 512 rows at once.
        const uint32_t rowsAtOnce = stepSize / pitch / 4 * 4;
        for (uint32_t row = 0; row < level.height; row += rowsAtOnce) {
            const uint32_t rows = std::min(rowsAtOnce, level.height - row);
            worker.calculate([&] { unpackRows(format, level, levels[i], row, rows, bytes, pitch); });
            // The next pass writes the same buffer again, so the copy has to be done with it when
            // this scope ends.
            const RenderWorkerExecution execution(&worker);
            worker.commandList->copyTextureRegion(
                RenderTextureCopyLocation::subresource(result->texture.get()),
                RenderTextureCopyLocation::placedFootprint(buffer.get(), result->format, level.width, rows, 1,
                                                           pitch / texelSize),
                placeInRow(width, i), row);
        }
    }
    buffer->unmap();
    changeLayout(RenderBarrierStages::GRAPHICS, RenderTextureLayout::SHADER_READ);
    return result;
}

} // namespace Ulvo
