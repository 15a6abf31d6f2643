/// Opens Vulkan on the program's window and fills it with one colour, which is all there is to see until the renderer
/// draws the game.
#pragma once

#include "renderer/app/application.hpp"

#include <volk.h>

#include <atomic>
#include <thread>
#include <vector>

namespace Ulvo {

class ClearScreen {
public:
    explicit ClearScreen(SDL_Window* w) : window(w) {}
    ClearScreen(const ClearScreen&) = delete;
    ~ClearScreen();

    SetupResult setup();

    /// Has a picture shown. Returns at once: the game's tasks wait for the caller, and showing one can take a while.
    void present();

    int32_t height() const { return shownHeight; }

private:
    void presentWhenWanted();
    void presentNow();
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
    std::atomic<int32_t> shownHeight = 0;
    std::vector<VkImage> images;

    std::atomic<bool> wanted = false, ending = false;
    std::thread presenter;
};

} // namespace Ulvo
