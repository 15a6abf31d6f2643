/// A swap chain without a window, for tests and for pictures of what would be shown.
#pragma once

#include "renderer/gpu/render_worker.hpp"

#include <mutex>

namespace Ulvo {

struct RenderPicture {
    uint32_t width = 0;
    uint32_t height = 0;
    std::vector<uint8_t> pixels; // row after row without gaps, in the texture's format
};

/// Copies the texture's first level to the processor. The texture is left in the layout that copies read.
RenderPicture readTexture(RenderWorker* worker, RenderTexture* texture, RenderFormat format, uint32_t width,
                          uint32_t height);

class OffscreenSwapChain final : public RenderSwapChain {
public:
    /// Has two textures at least, so that the one presented last can be read while the next one is drawn.
    OffscreenSwapChain(RenderDevice* device, uint32_t width, uint32_t height, uint32_t textureCount,
                       RenderFormat format);

    /// What the next resize takes, like the size of a window; without an area it stands for a minimised one.
    void setSize(uint32_t width, uint32_t height);

    /// What was presented last, from any thread; empty before that and after a resize.
    RenderPicture readPresented();

    bool present(uint32_t textureIndex, RenderCommandSemaphore** waitSemaphores, uint32_t waitSemaphoreCount) override;
    void wait() override {}
    bool resize() override;
    bool needsResize() const override;
    void setVsyncEnabled(bool enabled) override { vsyncEnabled = enabled; }
    bool isVsyncEnabled() const override { return vsyncEnabled; }
    uint32_t getWidth() const override { return width; }
    uint32_t getHeight() const override { return height; }
    RenderTexture* getTexture(uint32_t textureIndex) override { return textures[textureIndex].get(); }
    uint32_t getTextureCount() const override { return uint32_t(textures.size()); }
    bool acquireTexture(RenderCommandSemaphore* signalSemaphore, uint32_t* textureIndex) override;
    RenderWindow getWindow() const override { return nullptr; }
    bool isEmpty() const override { return width == 0 || height == 0; }
    uint32_t getRefreshRate() const override { return 0; }

private:
    RenderWorker worker;
    RenderFormat format;
    std::vector<std::unique_ptr<RenderTexture>> textures;
    uint32_t width = 0;
    uint32_t height = 0;
    uint32_t nextTexture = 0;
    bool vsyncEnabled = true;

    mutable std::mutex mutex; // guards what follows, and the worker
    uint32_t wantedWidth;
    uint32_t wantedHeight;
    RenderTexture* presentedTexture = nullptr;
};

} // namespace Ulvo
