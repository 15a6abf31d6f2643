/// Opens Vulkan on the program's window and fills it with one colour, which is all there is to see until the renderer
/// draws the game.
#pragma once

#include "renderer/app/application.hpp"

#include <volk.h>

#include <vector>

namespace Ulvo {

class ClearScreen {
public:
    explicit ClearScreen(SDL_Window* w) : window(w) {}
    ClearScreen(const ClearScreen&) = delete;
    ~ClearScreen();

    SetupResult setup();

    /// Does nothing while the window has no area.
    void present();

    int32_t height() const { return int32_t(extent.height); }

private:
    bool createInstance();
    bool createDevice();
    bool fitSwapChain();
    void destroySwapChain();
    void recordClear(VkImage image);

    SDL_Window* window;
    VkInstance instance = VK_NULL_HANDLE;
    VkSurfaceKHR surface = VK_NULL_HANDLE;
    VkPhysicalDevice physicalDevice = VK_NULL_HANDLE;
    uint32_t queueFamily = 0;
    VkDevice device = VK_NULL_HANDLE;
    VkQueue queue = VK_NULL_HANDLE;
    VkCommandPool commandPool = VK_NULL_HANDLE;
    VkCommandBuffer commands = VK_NULL_HANDLE;
    VkSemaphore imageAcquired = VK_NULL_HANDLE, imageCleared = VK_NULL_HANDLE;

    VkSwapchainKHR swapChain = VK_NULL_HANDLE;
    VkExtent2D extent{};
    std::vector<VkImage> images;
};

} // namespace Ulvo
