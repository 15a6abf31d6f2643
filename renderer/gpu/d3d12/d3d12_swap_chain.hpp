/*
 * Declares a window's swap chain and the state its two threads share. The event watch writes
 * windowSize, and the presenting thread compares it with width and height, which describe the
 * current buffers. Nothing can be drawn while isEmpty() holds, as it does before the first
 * resize(), after a failed creation, and once resize() has found the window minimised.
 */
#pragma once

#include "renderer/gpu/d3d12/d3d12_headers.hpp"
#include "renderer/gpu/render_interface.hpp"

#include <atomic>
#include <vector>

union SDL_Event;

namespace Ulvo {

class D3D12CommandQueue;
class D3D12Texture;

/// What a window shows. One thread presents while another one handles the window's events.
class D3D12SwapChain final : public RenderSwapChain {
public:
    /// The textures come with the first resize.
    D3D12SwapChain(D3D12CommandQueue* commandQueue, RenderWindow window, uint32_t textureCount, RenderFormat format);
    ~D3D12SwapChain() override;

    bool present(uint32_t textureIndex, RenderCommandSemaphore** waitSemaphores, uint32_t waitSemaphoreCount) override;
    void wait() override;
    bool resize() override;
    bool needsResize() const override;
    // True becomes an interval of 1, false 0, with which Present() doesn't wait for the display.
    void setVsyncEnabled(bool vsyncEnabled) override { vsyncInterval = vsyncEnabled; }
    bool isVsyncEnabled() const override { return vsyncInterval; }
    uint32_t getWidth() const override { return width; }
    uint32_t getHeight() const override { return height; }
    RenderTexture* getTexture(uint32_t textureIndex) override;
    uint32_t getTextureCount() const override { return textureCount; }
    bool acquireTexture(RenderCommandSemaphore* signalSemaphore, uint32_t* textureIndex) override;
    RenderWindow getWindow() const override { return renderWindow; }
    bool isEmpty() const override { return !d3d || textures.empty() || width == 0 || height == 0; }
    // Always 0, as no rate is looked up.
    uint32_t getRefreshRate() const override { return 0; }

    ComPtr<IDXGISwapChain3> d3d;

private:
    // Width and height travel as one value in the atomic, so no reader gets a new width with an
    // old height.
    struct Size {
        uint32_t width, height;
    };
    static Size measure(SDL_Window* window); // 0 x 0 while it is minimised
    static int noteWindowSize(void* swapChain, SDL_Event* event);
    bool create();
    bool takeBuffers();

    D3D12CommandQueue* commandQueue;
    RenderWindow renderWindow;
    uint32_t textureCount;
    RenderFormat format;
    // Null when creation failed; wait() then returns at once.
    HANDLE waitableObject = nullptr;
    UINT vsyncInterval = 1;
    uint32_t width = 0;
    uint32_t height = 0;
    std::atomic<Size> windowSize; // as the events tell it
    std::vector<std::unique_ptr<D3D12Texture>> textures;
};

} // namespace Ulvo
