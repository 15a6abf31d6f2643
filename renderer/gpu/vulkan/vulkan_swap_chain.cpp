/*
 * Shows rendered images in an SDL window. The constructor creates the surface and settles format,
 * image count and present mode, but there is no swap chain until resize succeeds. A frame then
 * goes from acquireTexture through rendering to present, while needsResize tells when resize must
 * build the swap chain and its textures anew. An SDL event watch keeps windowSize current for
 * these decisions. Waiting for the queue and presenting both take the mutex that command queues
 * share.
 */
#include "renderer/gpu/vulkan/vulkan_swap_chain.hpp"

#include "renderer/gpu/vulkan/vulkan_conversions.hpp"
#include "renderer/gpu/vulkan/vulkan_device.hpp"
#include "renderer/gpu/vulkan/vulkan_interface.hpp"
#include "renderer/gpu/vulkan/vulkan_list.hpp"
#include "renderer/gpu/vulkan/vulkan_result.hpp"
#include "renderer/gpu/vulkan/vulkan_texture.hpp"

#include <SDL.h>
#include <SDL_vulkan.h>

#include <cmath>
#include <string_view>
#include <utility>

namespace Ulvo {

// The size is in pixels, which can differ from SDL's window units on high-density displays. A
// minimised window counts as 0 by 0, which makes resize decline.
static VkExtent2D getDrawableSize(SDL_Window* window) {
    if (SDL_GetWindowFlags(window) & SDL_WINDOW_MINIMIZED) return {}; // X11 keeps the size of a minimised window
    int width = 0, height = 0;
    SDL_Vulkan_GetDrawableSize(window, &width, &height);
    return {uint32_t(width), uint32_t(height)};
}

// SDL calls this as events arrive, possibly on another thread, and passes back the pointer given
// to SDL_AddEventWatch. Events of other windows come here too, hence the comparison of IDs. SDL
// ignores what an event watch returns.
int VulkanSwapChain::noteWindowSize(void* swapChain, SDL_Event* event) {
    auto* const self = static_cast<VulkanSwapChain*>(swapChain);
    if (event->type == SDL_WINDOWEVENT && event->window.windowID == SDL_GetWindowID(self->window))
        self->windowSize = getDrawableSize(self->window);
    return 0;
}

VulkanSwapChain::VulkanSwapChain(VulkanCommandQueue* commandQueue, RenderWindow window, uint32_t textureCount,
                                 RenderFormat format)
    : commandQueue(commandQueue),
      device(commandQueue->device),
      window(window),
      textureCount(textureCount),
      format(format),
      windowSize(getDrawableSize(window)) {
    // SDL keeps this pointer, so the object must stay at its address until the destructor removes
    // the watch.
    SDL_AddEventWatch(noteWindowSize, this);
    if (!SDL_Vulkan_CreateSurface(window, device->interface->handle, &surface)) {
        std::fprintf(stderr, "SDL_Vulkan_CreateSurface failed: %s\n", SDL_GetError());
        surface = VK_NULL_HANDLE;
    } else if (!chooseFormats()) {
        // Without usable formats the surface is given up, so that resize has just the surface to
        // check.
        vkDestroySurfaceKHR(device->interface->handle, surface, nullptr);
        surface = VK_NULL_HANDLE;
    }
    // A count of 0 shows that nothing can be presented. The parameter hides the member of the same
    // name, hence this->.
    if (!surface) this->textureCount = 0;
}

VulkanSwapChain::~VulkanSwapChain() {
    // Comes first so that no event reaches an object that is being destroyed.
    SDL_DelEventWatch(noteWindowSize, this);
    // The order matters from here on: the queue must be done with the images, the textures wrap
    // images of the swap chain, and the swap chain must go before its surface.
    waitForQueue();
    textures.clear();
    vkDestroySwapchainKHR(device->handle, handle, nullptr);
    if (surface) vkDestroySurfaceKHR(device->interface->handle, surface, nullptr);
}

// Settles what stays the same between resizes.
bool VulkanSwapChain::chooseFormats() {
    VkBool32 presents = VK_FALSE;
    // Whether presenting works depends on the queue family and the surface together, so it can't
    // be known before the surface exists.
    if (!succeeded(
            vkGetPhysicalDeviceSurfaceSupportKHR(device->physicalDevice, commandQueue->familyIndex, surface, &presents),
            "vkGetPhysicalDeviceSurfaceSupportKHR"))
        return false;
    if (!presents) {
        std::fputs("Command queue does not support present.\n", stderr);
        return false;
    }

    VkSurfaceCapabilitiesKHR surfaceCan;
    if (!succeeded(vkGetPhysicalDeviceSurfaceCapabilitiesKHR(device->physicalDevice, surface, &surfaceCan),
                   "vkGetPhysicalDeviceSurfaceCapabilitiesKHR"))
        return false;
    // Keeps the preset mode if the surface supports it and otherwise falls back to inheriting. The
    // second test then checks whichever mode was picked.
    if (!(surfaceCan.supportedCompositeAlpha & compositeAlpha)) compositeAlpha = VK_COMPOSITE_ALPHA_INHERIT_BIT_KHR;
    if (!(surfaceCan.supportedCompositeAlpha & compositeAlpha)) {
        std::fputs("No known supported alpha compositing mode\n", stderr);
        return false;
    }
    const uint32_t fewest = surfaceCan.minImageCount;
    // Brings the wanted count within the surface's limits: with a minimum of 2 and a maximum of 8,
    // 1 becomes 2 and 10 becomes 8.
    textureCount = std::clamp(textureCount, fewest, std::max(fewest, surfaceCan.maxImageCount));

    const auto modes = getList<VkPresentModeKHR>([&](uint32_t* count, VkPresentModeKHR* members) {
        vkGetPhysicalDeviceSurfacePresentModesKHR(device->physicalDevice, surface, count, members);
    });
    const auto supports = [&](VkPresentModeKHR mode) { return std::ranges::find(modes, mode) != modes.end(); };
    // Without this mode setVsyncEnabled changes nothing.
    immediateModeSupported = supports(VK_PRESENT_MODE_IMMEDIATE_KHR);
    // Wayland doesn't say when a window is out of sight. Showing each picture then waits until it is back, with the
    // queue that all others need. Showing the newest one never waits, nor does it tear.
    if (SDL_GetCurrentVideoDriver() == std::string_view("wayland") && supports(VK_PRESENT_MODE_MAILBOX_KHR))
        vsyncMode = wantedPresentMode = VK_PRESENT_MODE_MAILBOX_KHR;

    const auto formats = getList<VkSurfaceFormatKHR>([&](uint32_t* count, VkSurfaceFormatKHR* members) {
        vkGetPhysicalDeviceSurfaceFormatsKHR(device->physicalDevice, surface, count, members);
    });
    // Just the pixel format is compared. The colour space comes along with the first match.
    const auto found = std::ranges::find(formats, formatToVulkan(format), &VkSurfaceFormatKHR::format);
    if (found == formats.end()) {
        std::fputs("No compatible surface formats were found.\n", stderr);
        return false;
    }
    surfaceFormat = *found;
    return true;
}

// Gives 0 by 0 for a window without area, otherwise the size a swap chain should have now. A
// current width of UINT32_MAX is Vulkan's way to say that the surface has no size of its own.
VkExtent2D VulkanSwapChain::getWindowExtent(const VkSurfaceCapabilitiesKHR& surfaceCan) const {
    // One copy serves the whole method, so an event arriving meanwhile can't mix two sizes.
    const VkExtent2D size = windowSize;
    if (size.width == 0 || size.height == 0) return {};
    if (surfaceCan.currentExtent.width != UINT32_MAX) return surfaceCan.currentExtent;
    // The window takes the size of what it shows.
    const auto& [minWidth, minHeight] = surfaceCan.minImageExtent;
    const auto& [maxWidth, maxHeight] = surfaceCan.maxImageExtent;
    // For example, a width of 5000 with a maximum of 4096 becomes 4096.
    return {std::clamp(size.width, minWidth, maxWidth), std::clamp(size.height, minHeight, maxHeight)};
}

// Also true when there is no swap chain yet, when its surface can't be queried, or when
// setVsyncEnabled asked for another mode, since a present mode is fixed at creation.
bool VulkanSwapChain::needsResize() const {
    VkSurfaceCapabilitiesKHR surfaceCan;
    if (!handle || presentMode != wantedPresentMode ||
        vkGetPhysicalDeviceSurfaceCapabilitiesKHR(device->physicalDevice, surface, &surfaceCan) != VK_SUCCESS)
        return true;
    // Not every driver says by itself that its swap chain no longer fits.
    const auto [width, height] = getWindowExtent(surfaceCan);
    // A swap chain made for 1280 by 720 no longer fits once the window measures 1920 by 1080.
    return width != extent.width || height != extent.height;
}

// The mutex is not recursive, so the caller must not hold it already. Command queues that share
// the queue can't submit until it is idle.
void VulkanSwapChain::waitForQueue() {
    const std::lock_guard lock(commandQueue->queue->mutex);
    vkQueueWaitIdle(commandQueue->queue->handle);
}

// Replaces the swap chain and all its textures, so pointers from getTexture become invalid. False
// means that there is nothing new to draw to.
bool VulkanSwapChain::resize() {
    VkSurfaceCapabilitiesKHR surfaceCan;
    if (!surface || !succeeded(vkGetPhysicalDeviceSurfaceCapabilitiesKHR(device->physicalDevice, surface, &surfaceCan),
                               "vkGetPhysicalDeviceSurfaceCapabilitiesKHR"))
        return false;
    extent = getWindowExtent(surfaceCan);
    // Returns before anything is torn down, so an existing swap chain and its textures survive.
    // The empty extent is already stored, and needsResize reports a difference again when the
    // window regains its size.
    if (extent.width == 0 || extent.height == 0) return false;

    // The GPU may still be using the images, so this has to precede the release of the textures.
    waitForQueue();
    textures.clear();
    // Null on the first call, which Vulkan accepts both as the old swap chain and for destruction.
    // Passing the old one lets the driver reuse its resources.
    const VkSwapchainKHR old = std::exchange(handle, VK_NULL_HANDLE);
    const VkSwapchainCreateInfoKHR info{.sType = VK_STRUCTURE_TYPE_SWAPCHAIN_CREATE_INFO_KHR,
                                        .surface = surface,
                                        .minImageCount = textureCount,
                                        .imageFormat = surfaceFormat.format,
                                        .imageColorSpace = surfaceFormat.colorSpace,
                                        .imageExtent = extent,
                                        .imageArrayLayers = 1,
                                        .imageUsage =
                                            VK_IMAGE_USAGE_COLOR_ATTACHMENT_BIT | VK_IMAGE_USAGE_TRANSFER_DST_BIT,
                                        .imageSharingMode = VK_SHARING_MODE_EXCLUSIVE,
                                        .preTransform = VK_SURFACE_TRANSFORM_IDENTITY_BIT_KHR,
                                        .compositeAlpha = compositeAlpha,
                                        .presentMode = wantedPresentMode,
                                        .clipped = VK_TRUE,
                                        .oldSwapchain = old};
    const VkResult result = vkCreateSwapchainKHR(device->handle, &info, nullptr, &handle);
    vkDestroySwapchainKHR(device->handle, old, nullptr); // is of no more use, whatever the result
    if (!succeeded(result, "vkCreateSwapchainKHR")) {
        // Makes sure that needsResize asks for another attempt and that the destructor has no
        // stale handle to destroy.
        handle = VK_NULL_HANDLE;
        return false;
    }
    presentMode = wantedPresentMode;
    // Present IDs belong to one swap chain. Keeping the old number would make wait look for a
    // present that the new one has not seen.
    presentId = 0;

    VkResult imagesResult = VK_SUCCESS;
    const auto images = getList<VkImage>([&](uint32_t* count, VkImage* members) {
        imagesResult = vkGetSwapchainImagesKHR(device->handle, handle, count, members);
    });
    const bool known = succeeded(imagesResult, "vkGetSwapchainImagesKHR");
    if (known && images.size() < textureCount) std::fputs("Image count differs from the texture count.\n", stderr);
    // Too few images count as failure, and the new swap chain is dropped again. More are fine,
    // since Vulkan takes the requested count as a minimum.
    if (!known || images.size() < textureCount) {
        vkDestroySwapchainKHR(device->handle, std::exchange(handle, VK_NULL_HANDLE), nullptr);
        return false;
    }
    // If 3 were asked for and the driver made 4, all 4 get a texture and the next resize asks for
    // 4.
    textureCount = uint32_t(images.size());
    const RenderTextureDesc desc{
        .width = extent.width, .height = extent.height, .format = format, .flags = RenderTextureFlags::RENDER_TARGET};
    for (const VkImage image : images)
        textures.push_back(std::make_unique<VulkanTexture>(device, image, surfaceFormat.format, desc));
    return true;
}

// Just records the wish: needsResize then sees that the modes differ, and the next resize applies
// it.
void VulkanSwapChain::setVsyncEnabled(bool vsyncEnabled) {
    if (immediateModeSupported) wantedPresentMode = vsyncEnabled ? vsyncMode : VK_PRESENT_MODE_IMMEDIATE_KHR;
}

// The index must come from acquireTexture and is not checked. The swap chain keeps ownership of
// the texture.
RenderTexture* VulkanSwapChain::getTexture(uint32_t textureIndex) { return textures[textureIndex].get(); }

// Needs a swap chain from a successful resize. On success the semaphore is signalled once the
// image may be drawn to, so rendering must wait for it. On failure, which includes running out of
// time, there is no image to present.
bool VulkanSwapChain::acquireTexture(RenderCommandSemaphore* signalSemaphore, uint32_t* textureIndex) {
    constexpr uint64_t patience = 500'000'000; // nanoseconds; a hidden window may give no image at all
    const VkSemaphore semaphore = static_cast<VulkanCommandSemaphore*>(signalSemaphore)->handle;
    const VkResult result =
        vkAcquireNextImageKHR(device->handle, handle, patience, semaphore, VK_NULL_HANDLE, textureIndex);
    // A suboptimal swap chain has still delivered an image, so it must be used and presented.
    return result == VK_SUCCESS || result == VK_SUBOPTIMAL_KHR;
}

bool VulkanSwapChain::present(uint32_t textureIndex, RenderCommandSemaphore** waitSemaphores,
                              uint32_t waitSemaphoreCount) {
    const auto waits = getHandles<VulkanCommandSemaphore>(waitSemaphores, waitSemaphoreCount);
    // Holds the address of presentId, not its value, so the increment below still reaches Vulkan.
    // The first present therefore has ID 1.
    const VkPresentIdKHR id{.sType = VK_STRUCTURE_TYPE_PRESENT_ID_KHR, .swapchainCount = 1, .pPresentIds = &presentId};
    if (device->capabilities.presentWait) ++presentId;
    const VkPresentInfoKHR info{.sType = VK_STRUCTURE_TYPE_PRESENT_INFO_KHR,
                                .pNext = device->capabilities.presentWait ? &id : nullptr,
                                .waitSemaphoreCount = waitSemaphoreCount,
                                .pWaitSemaphores = waits.data(),
                                .swapchainCount = 1,
                                .pSwapchains = &handle,
                                .pImageIndices = &textureIndex};
    // Presenting uses the same Vulkan queue as submission and needs the same protection.
    const std::lock_guard lock(commandQueue->queue->mutex);
    const VkResult result = vkQueuePresentKHR(commandQueue->queue->handle, &info);
    return result == VK_SUCCESS || result == VK_SUBOPTIMAL_KHR;
}

// Holds the caller back until the present before the latest one has been shown. After the third
// present it waits for ID 2, so one may still be pending. With fewer than two presents there is
// nothing to wait for, and the time limit keeps a hidden window from blocking for long.
void VulkanSwapChain::wait() {
    constexpr uint64_t patience = 100'000'000; // nanoseconds
    if (device->capabilities.presentWait && presentId > 1)
        vkWaitForPresentKHR(device->handle, handle, presentId - 1, patience);
}

// Returns whole hertz, or 0 when the rate can't be found out.
uint32_t VulkanSwapChain::getRefreshRate() const {
    if (!device->capabilities.displayTiming || !handle) return 0;
    VkRefreshCycleDurationGOOGLE cycle{};
    if (!succeeded(vkGetRefreshCycleDurationGOOGLE(device->handle, handle, &cycle), "vkGetRefreshCycleDurationGOOGLE"))
        return 0;
    // The duration is in nanoseconds: 16666667 gives about 59.99 and is rounded to 60. A duration
    // of 0 is caught before the division.
    return cycle.refreshDuration ? uint32_t(std::lround(1e9 / double(cycle.refreshDuration))) : 0;
}

} // namespace Ulvo
