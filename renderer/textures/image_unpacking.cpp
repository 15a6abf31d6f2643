#include "renderer/textures/image_unpacking.hpp"

#include "renderer/shaders/descriptor_sets.hpp"
#include "renderer/shaders/shader_constants.hpp"
#include "renderer/shaders/shader_library.hpp"

#include <bit>

namespace Ulvo {

bool needsUnpackedImages(const RenderDevice& device) {
    return device.getDescription().isProcessor || !device.getCapabilities().descriptorIndexing;
}

/// Where a level begins. The raster shaders know it as well.
static uint32_t placeInRow(uint32_t width, uint32_t level) { return 2 * width - (((2 * width - 1) >> level) + 1); }

std::unique_ptr<Texture> unpackImage(RenderWorker& worker, const ShaderLibrary& shaders, const Texture& image) {
    RenderDevice& device = *worker.device;
    const uint32_t rowWidth = std::bit_ceil(2 * image.width);
    const bool hasRoom = rowWidth <= device.getCapabilities().maxTextureSize;
    auto result = std::make_unique<Texture>();
    result->format = RenderFormat::R8G8B8A8_UNORM;
    result->width = image.width;
    result->height = image.height;
    result->mipmaps = hasRoom ? std::min(image.mipmaps, uint32_t(std::bit_width(image.width))) : 1;
    result->hasLevelsInRow = true;
    const uint32_t width = result->mipmaps > 1 ? rowWidth : std::bit_ceil(image.width);
    const uint32_t height = std::bit_ceil(image.height);
    result->memorySize = uint64_t(width) * height * 4;
    result->texture =
        device.createTexture({.width = width,
                              .height = height,
                              .format = result->format,
                              .flags = RenderTextureFlags::STORAGE | RenderTextureFlags::UNORDERED_ACCESS});
    if (!result->texture->isValid()) return nullptr;

    TextureUnpackDescriptorSet set(&device);
    set.descriptorSet->setTexture(set.image, image.texture.get(), RenderTextureLayout::SHADER_READ);
    set.descriptorSet->setTexture(set.unpacked, result->texture.get(), RenderTextureLayout::GENERAL);
    const auto changeLayout = [&](RenderTextureLayout layout) {
        const RenderWorkerExecution execution(&worker);
        worker.commandList->barriers(RenderBarrierStages::GRAPHICS | RenderBarrierStages::COMPUTE,
                                     {result->texture.get(), layout});
    };
    changeLayout(RenderTextureLayout::GENERAL);
    constexpr uint32_t texelsAtOnce = 1 << 16;
    for (uint32_t level = 0; level < result->mipmaps; ++level) {
        const uint2 end{std::max(image.width >> level, 1u), std::max(image.height >> level, 1u)};
        const uint32_t rows = std::max(texelsAtOnce / end.x, 1u);
        for (uint32_t row = 0; row < end.y; row += rows) {
            const TextureUnpackCB constants{.first = {0, row},
                                            .end = {end.x, std::min(row + rows, end.y)},
                                            .level = level,
                                            .place = placeInRow(image.width, level)};
            const RenderWorkerExecution execution(&worker);
            RenderCommandList& commands = *worker.commandList;
            commands.setPipeline(shaders.textureUnpack.pipeline.get());
            commands.setComputePipelineLayout(shaders.textureUnpack.pipelineLayout.get());
            commands.setComputePushConstants(0, &constants);
            commands.setComputeDescriptorSet(set.descriptorSet.get(), 0);
            commands.dispatch((end.x + 7) / 8, (constants.end.y - row + 7) / 8, 1);
        }
    }
    changeLayout(RenderTextureLayout::SHADER_READ);
    return result;
}

} // namespace Ulvo
