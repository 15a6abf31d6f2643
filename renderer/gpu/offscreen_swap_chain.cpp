/*
 * Shows frames to nobody: the textures are handed out in turn, and the one presented last can be
 * copied back to the processor. The constructor and setSize only note the wanted size; resize
 * takes it over and makes the textures, so it has to succeed before the first frame is acquired. A
 * frame then runs from acquireTexture, through the caller's drawing, to present. Both submit to
 * the chain's own worker and wait for it, and readPresented copies through that same worker, which
 * is why the mutex covers them all.
 */
#include "renderer/gpu/offscreen_swap_chain.hpp"

#include <algorithm>
#include <cstring>

namespace Ulvo {

// The buffer needs rows padded to the copy alignment, while the picture has none, so the rows are
// copied one by one at the end.
RenderPicture readTexture(RenderWorker* worker, RenderTexture* texture, RenderFormat format, uint32_t width,
                          uint32_t height) {
    // Rows of a buffer start at multiples of 256 bytes for every graphics API.
    const uint32_t pixelSize = formatPixelSize(format);
    // With 100 texels of 4 bytes, 400 bytes are no multiple of 256, so the width grows to 128
    // texels, or 512 bytes. A multiple of 256 texels fits whatever the pixel size, so the loop
    // ends.
    uint32_t rowWidth = width;
    while (rowWidth * pixelSize % 256) ++rowWidth;
    const std::unique_ptr<RenderBuffer> buffer = worker->device->createBuffer(
        {.size = uint64_t(rowWidth) * pixelSize * height, .heapType = RenderHeapType::READBACK});
    {
        // The braces end the execution's lifetime before the buffer is mapped.
        const RenderWorkerExecution execution(worker);
        RenderCommandList& commands = *worker->commandList;
        commands.barriers(RenderBarrierStages::COPY, RenderTextureBarrier{texture, RenderTextureLayout::COPY_SOURCE});
        commands.copyTextureRegion(
            RenderTextureCopyLocation::placedFootprint(buffer.get(), format, width, height, 1, rowWidth),
            RenderTextureCopyLocation::subresource(texture));
        commands.barriers(RenderBarrierStages::COPY, RenderBufferBarrier{buffer.get(), RenderBufferAccess::READ});
    }

    RenderPicture picture{width, height, std::vector<uint8_t>(size_t(width) * height * pixelSize)};
    const auto* const rows = static_cast<const uint8_t*>(buffer->map());
    // When mapping gives null, the picture keeps its size and its pixels stay zero.
    for (uint32_t y = 0; rows && y < height; ++y)
        std::memcpy(&picture.pixels[size_t(y) * width * pixelSize], rows + size_t(y) * rowWidth * pixelSize,
                    size_t(width) * pixelSize);
    buffer->unmap();
    return picture;
}

OffscreenSwapChain::OffscreenSwapChain(RenderDevice* device, uint32_t width, uint32_t height, uint32_t textureCount,
                                       RenderFormat format)
    : worker(device, "Offscreen", RenderCommandListType::DIRECT),
      format(format),
      textures(std::max(textureCount, 2u)),
      wantedWidth(width),
      wantedHeight(height) {}

void OffscreenSwapChain::setSize(uint32_t width, uint32_t height) {
    const std::lock_guard lock(mutex);
    wantedWidth = width;
    wantedHeight = height;
}

// True from construction until the first resize, since the current size starts at zero, unless the
// wanted size is zero too.
bool OffscreenSwapChain::needsResize() const {
    const std::lock_guard lock(mutex);
    return width != wantedWidth || height != wantedHeight;
}

bool OffscreenSwapChain::resize() {
    const std::lock_guard lock(mutex);
    width = wantedWidth;
    height = wantedHeight;
    // It points into the textures replaced below.
    presentedTexture = nullptr;
    if (isEmpty()) return false;

    for (std::unique_ptr<RenderTexture>& texture : textures)
        texture = worker.device->createTexture(
            {.width = width, .height = height, .format = format, .flags = RenderTextureFlags::RENDER_TARGET});
    return true;
}

bool OffscreenSwapChain::acquireTexture(RenderCommandSemaphore* signalSemaphore, uint32_t* textureIndex) {
    const std::lock_guard lock(mutex);
    *textureIndex = nextTexture;
    // There are two textures at least, so the divisor is never zero.
    nextTexture = (nextTexture + 1) % getTextureCount();
    // No command list is submitted; the submission only signals the semaphore that the caller's
    // drawing waits for.
    worker.commandQueue->executeCommandLists(nullptr, 0, nullptr, 0, &signalSemaphore, 1, worker.commandFence.get());
    worker.wait();
    return true;
}

bool OffscreenSwapChain::present(uint32_t textureIndex, RenderCommandSemaphore** waitSemaphores,
                                 uint32_t waitSemaphoreCount) {
    const std::lock_guard lock(mutex);
    worker.commandQueue->executeCommandLists(nullptr, 0, waitSemaphores, waitSemaphoreCount, nullptr, 0,
                                             worker.commandFence.get());
    // After this the drawing behind the semaphores is done, and the texture can be read.
    worker.wait();
    presentedTexture = textures[textureIndex].get();
    return true;
}

RenderPicture OffscreenSwapChain::readPresented() {
    // Held during the whole copy, so that no resize destroys the texture meanwhile.
    const std::lock_guard lock(mutex);
    return presentedTexture ? readTexture(&worker, presentedTexture, format, width, height) : RenderPicture{};
}

} // namespace Ulvo
