/*
 * Hands out pairs of textures, one for values and one for a mark per pixel, with the descriptor
 * sets to write and read them. get() reuses a free pair of the right kind and size or makes a new
 * one, and inUse keeps it from being given out twice until release() or resetUsage() clears the
 * flag. Released pairs stay in the map, so their ids can still be found.
 */
#include "renderer/targets/framebuffer_texture_pool.hpp"

#include "renderer/gpu/render_worker.hpp"
#include "renderer/shaders/shader_library.hpp"

namespace Ulvo {

// Lets similar sizes share textures: 33 becomes 64, while 320 stays 320.
static uint32_t roundUpTo32(uint32_t size) { return (size + 31) & ~31u; }

FramebufferTexture& FramebufferTexturePool::get(RenderWorker* worker, bool isDepth, uint32_t width, uint32_t height,
                                                bool usesHDR) {
    width = roundUpTo32(width);
    height = roundUpTo32(height);
    for (auto& [id, texture] : textures) {
        // Sizes must be equal after rounding; a larger free texture isn't taken. A reused one
        // still has its last user's pixels and row count.
        if (texture.inUse || texture.isDepth != isDepth || texture.width != width || texture.height != height) continue;
        texture.inUse = true;
        return texture;
    }

    // Adding to a std::map doesn't move its other elements, so references given out earlier stay
    // good.
    FramebufferTexture& texture = textures[nextId];
    texture.id = nextId++;
    texture.isDepth = isDepth;
    texture.width = width;
    texture.height = height;
    texture.inUse = true;

    RenderDevice* const device = worker->device;
    RenderTextureDesc desc{.width = width,
                           .height = height,
                           .format = isDepth ? RenderFormat::R32_FLOAT : colorStorageFormat(usesHDR),
                           .flags = RenderTextureFlags::STORAGE | RenderTextureFlags::UNORDERED_ACCESS};
    texture.valueTexture = device->createTexture(desc);
    desc.format = RenderFormat::R8_UINT;
    texture.formatTexture = device->createTexture(desc);

    texture.readSet = std::make_unique<FbChangesDrawDescriptorSet>(device);
    const auto setRead = [&](uint32_t index, const std::unique_ptr<RenderTexture>& image) {
        texture.readSet->descriptorSet->setTexture(index, image.get(), RenderTextureLayout::SHADER_READ);
    };
    // One texture stands behind both colour and depth, since a pair holds just one of them, as
    // isDepth says.
    setRead(texture.readSet->gColor, texture.valueTexture);
    setRead(texture.readSet->gDepth, texture.valueTexture);
    setRead(texture.readSet->gBoolean, texture.formatTexture);

    texture.writeSet = std::make_unique<FbChangesOutputDescriptorSet>(device);
    const auto setWritten = [&](uint32_t index, const std::unique_ptr<RenderTexture>& image) {
        texture.writeSet->descriptorSet->setTexture(index, image.get(), RenderTextureLayout::GENERAL);
    };
    setWritten(texture.writeSet->gOutputChangeColor, texture.valueTexture);
    setWritten(texture.writeSet->gOutputChangeDepth, texture.valueTexture);
    setWritten(texture.writeSet->gOutputChangeBoolean, texture.formatTexture);
    return texture;
}

FramebufferTexture* FramebufferTexturePool::find(uint64_t id) {
    const auto found = textures.find(id);
    return found == textures.end() ? nullptr : &found->second;
}

void FramebufferTexturePool::release(uint64_t id) {
    if (FramebufferTexture* texture = find(id)) texture->inUse = false;
}

// Takes back all textures at once, so nobody may still rely on one from before.
void FramebufferTexturePool::resetUsage() {
    for (auto& [id, texture] : textures) texture.inUse = false;
}

} // namespace Ulvo
