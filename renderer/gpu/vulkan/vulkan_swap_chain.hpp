/*
 * Declares how one window is shown through Vulkan: a surface, the swap chain handle made for it
 * and the textures that wrap its images. A frame takes a texture by index from acquireTexture()
 * and gives the same index to present(). The size is held twice: extent is what the getters and
 * isEmpty() answer from, windowSize is what the events report.
 */
#pragma once

#include "renderer/gpu/render_interface.hpp"

#include <volk.h>

#include <atomic>
#include <vector>

union SDL_Event;

namespace Ulvo {

class VulkanCommandQueue;
class VulkanDevice;
class VulkanTexture;

/// What a window shows. One thread presents while another one handles the window's events.
class VulkanSwapChain final : public RenderSwapChain {
public:
    /// The textures come with the first resize.
    VulkanSwapChain(VulkanCommandQueue* commandQueue, RenderWindow window, uint32_t textureCount, RenderFormat format);
    ~VulkanSwapChain() override;

    bool present(uint32_t textureIndex, RenderCommandSemaphore** waitSemaphores, uint32_t waitSemaphoreCount) override;
    void wait() override;
    bool resize() override;
    bool needsResize() const override;
    void setVsyncEnabled(bool vsyncEnabled) override;
    // Answers from presentMode, not from wantedPresentMode, so a mode that is only wanted doesn't
    // show here yet. Any mode but immediate counts as vsync.
    bool isVsyncEnabled() const override { return presentMode != VK_PRESENT_MODE_IMMEDIATE_KHR; }
    uint32_t getWidth() const override { return extent.width; }
    uint32_t getHeight() const override { return extent.height; }
    RenderTexture* getTexture(uint32_t textureIndex) override;
    uint32_t getTextureCount() const override { return textureCount; }
    bool acquireTexture(RenderCommandSemaphore* signalSemaphore, uint32_t* textureIndex) override;
    RenderWindow getWindow() const override { return window; }
    bool isEmpty() const override { return !handle || extent.width == 0 || extent.height == 0; }
    uint32_t getRefreshRate() const override;

    VkSwapchainKHR handle = VK_NULL_HANDLE;

private:
    bool chooseFormats();
    VkExtent2D getWindowExtent(const VkSurfaceCapabilitiesKHR& surfaceCan) const;
    void waitForQueue();
    // Static, since SDL calls back through a plain function pointer; the object comes along as the
    // void pointer.
    static int noteWindowSize(void* swapChain, SDL_Event* event);

    VulkanCommandQueue* commandQueue;
    VulkanDevice* device;
    RenderWindow window;
    uint32_t textureCount;
    RenderFormat format;
    VkSurfaceKHR surface = VK_NULL_HANDLE;
    VkSurfaceFormatKHR surfaceFormat{};
    VkCompositeAlphaFlagBitsKHR compositeAlpha = VK_COMPOSITE_ALPHA_OPAQUE_BIT_KHR;
    // FIFO is the one mode that Vulkan guarantees for a surface, so it holds as a default before
    // any support is known.
    VkPresentModeKHR vsyncMode = VK_PRESENT_MODE_FIFO_KHR;
    VkPresentModeKHR presentMode = VK_PRESENT_MODE_FIFO_KHR;
    VkPresentModeKHR wantedPresentMode = VK_PRESENT_MODE_FIFO_KHR;
    bool immediateModeSupported = false;
    uint64_t presentId = 0; // of the last present of this handle
    VkExtent2D extent{};
    // Width and height share one atomic, so that a reader can't get the width of one size with the
    // height of another.
    std::atomic<VkExtent2D> windowSize{}; // as the events tell it; 0 x 0 while the window is minimised
    std::vector<std::unique_ptr<VulkanTexture>> textures;
};

} // namespace Ulvo
