/*
 * Clears swap chain images to one fixed colour and presents them from a thread of its own. setup()
 * makes the instance, surface, device and command objects in that order, then starts the thread;
 * present() merely raises a flag that this thread waits for. A round fits the swap chain to the
 * window, acquires an image, records and submits the clear, presents the image and waits until the
 * queue is idle, so one command buffer serves all rounds. A swap chain that no longer suits is
 * destroyed and made anew in a later round. The destructor joins the thread before it frees what
 * the thread uses.
 */
#define VOLK_IMPLEMENTATION
#include "renderer/app/clear_screen.hpp"

#include <SDL_vulkan.h>

#include <algorithm>
#include <cstring>
#include <optional>
#include <utility>

namespace Ulvo {

// Vulkan converts these to the image's format. In the 8-bit UNORM format that fitSwapChain()
// prefers they become about 15, 20 and 36 of 255.
static constexpr VkClearColorValue colour{{0.06f, 0.08f, 0.14f, 1.0f}};

// Asks for a list as Vulkan gives them: first its length, then its members.
template <class T, class Query> static std::vector<T> list(Query query) {
    // Without an array the query sets count; with one it writes at most count members and sets
    // count to how many it wrote. The list may have shrunk in between, so the resize cuts off what
    // was never filled: room for 3 and 2 written leaves 2.
    uint32_t count = 0;
    query(&count, nullptr);
    std::vector<T> members(count);
    query(&count, members.data());
    members.resize(count);
    return members;
}

// Also clears up after a setup() that failed halfway: handles not made yet are null, which
// Vulkan's destroy functions ignore, and there is a thread to join only once setup() has
// succeeded.
ClearScreen::~ClearScreen() {
    // Has to be set before present() wakes the thread, which looks at it right after waking and
    // would otherwise draw once more and go back to waiting.
    ending = true;
    present();
    if (presenter.joinable()) presenter.join();
    if (device) {
        // Children go before their parents: the swap chain before the device and the surface, the
        // surface before the instance. The command buffer goes with its pool.
        destroySwapChain();
        vkDestroySemaphore(device, imageCleared, nullptr);
        vkDestroySemaphore(device, imageAcquired, nullptr);
        vkDestroyCommandPool(device, commandPool, nullptr);
        vkDestroyDevice(device, nullptr);
    }
    if (surface) vkDestroySurfaceKHR(instance, surface, nullptr);
    if (instance) vkDestroyInstance(instance, nullptr);
}

// The thread starts last, when the handles it reads are complete. From then on it alone touches
// the swap chain, until the destructor has joined it. height() stays 0 until the thread has made
// the first swap chain.
SetupResult ClearScreen::setup() {
    if (!createInstance()) return SetupResult::GraphicsAPIFailed;
    if (!createDevice()) return SetupResult::NoCompatibleDevice;
    presenter = std::thread(&ClearScreen::presentWhenWanted, this);
    return SetupResult::Success;
}

bool ClearScreen::createInstance() {
    // volk takes its entry point from the Vulkan library that SDL has loaded instead of opening
    // one itself. This has to precede the first Vulkan call, as those go through pointers that
    // volk fills in.
    const auto loader = reinterpret_cast<PFN_vkGetInstanceProcAddr>(SDL_Vulkan_GetVkGetInstanceProcAddr());
    if (!loader) return false;
    volkInitializeCustom(loader);

    unsigned count = 0;
    if (!SDL_Vulkan_GetInstanceExtensions(window, &count, nullptr)) return false;
    std::vector<const char*> extensions(count);
    if (!SDL_Vulkan_GetInstanceExtensions(window, &count, extensions.data())) return false;

    const VkApplicationInfo application{.sType = VK_STRUCTURE_TYPE_APPLICATION_INFO, .apiVersion = VK_API_VERSION_1_0};
    const VkInstanceCreateInfo info{.sType = VK_STRUCTURE_TYPE_INSTANCE_CREATE_INFO,
                                    .pApplicationInfo = &application,
                                    .enabledExtensionCount = count,
                                    .ppEnabledExtensionNames = extensions.data()};
    if (vkCreateInstance(&info, nullptr, &instance) != VK_SUCCESS) return false;
    // Loads the functions of the instance only. Those of the device wait for volkLoadDevice(),
    // which gets them from the device itself and so spares the calls the loader's dispatch.
    volkLoadInstanceOnly(instance);
    // Made before a device is picked, because whether a queue family can present depends on the
    // surface.
    return SDL_Vulkan_CreateSurface(window, instance, &surface);
}

// The queue family that can fill the window, or none when the device can't show anything in it.
static std::optional<uint32_t> findQueueFamily(VkPhysicalDevice device, VkSurfaceKHR surface) {
    const auto extensions = list<VkExtensionProperties>([&](uint32_t* count, VkExtensionProperties* members) {
        vkEnumerateDeviceExtensionProperties(device, nullptr, count, members);
    });
    if (std::ranges::none_of(extensions, [](const VkExtensionProperties& extension) {
            return std::strcmp(extension.extensionName, VK_KHR_SWAPCHAIN_EXTENSION_NAME) == 0;
        }))
        return std::nullopt;

    const auto families = list<VkQueueFamilyProperties>([&](uint32_t* count, VkQueueFamilyProperties* members) {
        vkGetPhysicalDeviceQueueFamilyProperties(device, count, members);
    });
    // One family has to do both, graphics and presenting, so that a single queue is enough and the
    // images can stay in exclusive sharing mode. A device with graphics in family 0 alone and
    // presenting in family 1 alone is turned down.
    for (uint32_t family = 0; family < families.size(); ++family) {
        VkBool32 presents = VK_FALSE;
        vkGetPhysicalDeviceSurfaceSupportKHR(device, family, surface, &presents);
        if (presents && families[family].queueFlags & VK_QUEUE_GRAPHICS_BIT) return family;
    }
    return std::nullopt;
}

bool ClearScreen::createDevice() {
    const auto devices = list<VkPhysicalDevice>(
        [&](uint32_t* count, VkPhysicalDevice* members) { vkEnumeratePhysicalDevices(instance, count, members); });
    // The first device that fits wins, in the order in which Vulkan lists them. When none does,
    // physicalDevice stays null and setup() reports NoCompatibleDevice.
    for (const VkPhysicalDevice candidate : devices) {
        const auto family = findQueueFamily(candidate, surface);
        if (!family) continue;
        physicalDevice = candidate;
        queueFamily = *family;
        break;
    }
    if (!physicalDevice) return false;

    const float priority = 1.0f;
    const VkDeviceQueueCreateInfo queueInfo{.sType = VK_STRUCTURE_TYPE_DEVICE_QUEUE_CREATE_INFO,
                                            .queueFamilyIndex = queueFamily,
                                            .queueCount = 1,
                                            .pQueuePriorities = &priority};
    const char* const extension = VK_KHR_SWAPCHAIN_EXTENSION_NAME;
    const VkDeviceCreateInfo info{.sType = VK_STRUCTURE_TYPE_DEVICE_CREATE_INFO,
                                  .queueCreateInfoCount = 1,
                                  .pQueueCreateInfos = &queueInfo,
                                  .enabledExtensionCount = 1,
                                  .ppEnabledExtensionNames = &extension};
    if (vkCreateDevice(physicalDevice, &info, nullptr, &device) != VK_SUCCESS) return false;
    volkLoadDevice(device);
    vkGetDeviceQueue(device, queueFamily, 0, &queue);

    // The flag lets a single command buffer be reset. recordClear() relies on it, since
    // vkBeginCommandBuffer resets the buffer of the round before.
    const VkCommandPoolCreateInfo poolInfo{.sType = VK_STRUCTURE_TYPE_COMMAND_POOL_CREATE_INFO,
                                           .flags = VK_COMMAND_POOL_CREATE_RESET_COMMAND_BUFFER_BIT,
                                           .queueFamilyIndex = queueFamily};
    if (vkCreateCommandPool(device, &poolInfo, nullptr, &commandPool) != VK_SUCCESS) return false;
    const VkCommandBufferAllocateInfo commandsInfo{.sType = VK_STRUCTURE_TYPE_COMMAND_BUFFER_ALLOCATE_INFO,
                                                   .commandPool = commandPool,
                                                   .level = VK_COMMAND_BUFFER_LEVEL_PRIMARY,
                                                   .commandBufferCount = 1};
    const VkSemaphoreCreateInfo semaphoreInfo{.sType = VK_STRUCTURE_TYPE_SEMAPHORE_CREATE_INFO};
    return vkAllocateCommandBuffers(device, &commandsInfo, &commands) == VK_SUCCESS &&
           vkCreateSemaphore(device, &semaphoreInfo, nullptr, &imageAcquired) == VK_SUCCESS &&
           vkCreateSemaphore(device, &semaphoreInfo, nullptr, &imageCleared) == VK_SUCCESS;
}

// True when there is a swap chain of the window's present size, be it the old one or a new one.
// After false nothing is drawn, and the next present() tries again. The surface is null here when
// presentNow() has dropped a lost one.
bool ClearScreen::fitSwapChain() {
    if (!surface && !SDL_Vulkan_CreateSurface(window, instance, &surface)) return false;

    VkSurfaceCapabilitiesKHR surfaceCan;
    if (vkGetPhysicalDeviceSurfaceCapabilitiesKHR(physicalDevice, surface, &surfaceCan) != VK_SUCCESS) return false;
    VkExtent2D size = surfaceCan.currentExtent;
    if (size.width == UINT32_MAX) { // the window takes the size of what it shows
        int width, height;
        SDL_Vulkan_GetDrawableSize(window, &width, &height);
        size = {uint32_t(width), uint32_t(height)};
    }
    // Not every driver says that its swap chain no longer fits.
    if (swapChain && size.width == extent.width && size.height == extent.height) return true;
    // The old one has to go first, as a surface can't carry two unless the old one is handed over
    // in oldSwapchain. A window without area loses its swap chain too, so height() gives 0 then.
    destroySwapChain();
    if (size.width == 0 || size.height == 0) return false;

    const auto formats = list<VkSurfaceFormatKHR>([&](uint32_t* count, VkSurfaceFormatKHR* members) {
        vkGetPhysicalDeviceSurfaceFormatsKHR(physicalDevice, surface, count, members);
    });
    const auto modes = list<VkPresentModeKHR>([&](uint32_t* count, VkPresentModeKHR* members) {
        vkGetPhysicalDeviceSurfacePresentModesKHR(physicalDevice, surface, count, members);
    });
    if (formats.empty()) return false;
    // One that shows the colour as it is given.
    const auto plain = std::ranges::find(formats, VK_FORMAT_B8G8R8A8_UNORM, &VkSurfaceFormatKHR::format);
    // An sRGB format would encode the values and show a brighter colour. Where the plain one is
    // lacking, the first on offer has to do.
    const VkSurfaceFormatKHR format = plain == formats.end() ? formats.front() : *plain;
    // Rather drop a picture than wait for the display.
    const bool drops = std::ranges::find(modes, VK_PRESENT_MODE_MAILBOX_KHR) != modes.end();
    // A maxImageCount of 0 means no limit. With 2 to 8 images allowed the request below is for 3;
    // with exactly 2 it stays at 2, because asking for more than the most is invalid.
    const uint32_t most = surfaceCan.maxImageCount ? surfaceCan.maxImageCount : UINT32_MAX;

    // The images are filled by a transfer command and not in a render pass, so TRANSFER_DST is the
    // use they need. FIFO can be the fallback without a search, as Vulkan demands it of every
    // surface.
    const VkSwapchainCreateInfoKHR info{.sType = VK_STRUCTURE_TYPE_SWAPCHAIN_CREATE_INFO_KHR,
                                        .surface = surface,
                                        .minImageCount = std::min(surfaceCan.minImageCount + 1, most),
                                        .imageFormat = format.format,
                                        .imageColorSpace = format.colorSpace,
                                        .imageExtent = size,
                                        .imageArrayLayers = 1,
                                        .imageUsage = VK_IMAGE_USAGE_TRANSFER_DST_BIT,
                                        .imageSharingMode = VK_SHARING_MODE_EXCLUSIVE,
                                        .preTransform = surfaceCan.currentTransform,
                                        .compositeAlpha = VK_COMPOSITE_ALPHA_OPAQUE_BIT_KHR,
                                        .presentMode = drops ? VK_PRESENT_MODE_MAILBOX_KHR : VK_PRESENT_MODE_FIFO_KHR,
                                        .clipped = VK_TRUE};
    if (vkCreateSwapchainKHR(device, &info, nullptr, &swapChain) != VK_SUCCESS) return false;
    extent = size;
    shownHeight = int32_t(size.height);
    images = list<VkImage>(
        [&](uint32_t* count, VkImage* members) { vkGetSwapchainImagesKHR(device, swapChain, count, members); });
    return true;
}

// The queue must be idle. The old handles stay in images and mustn't be used until fitSwapChain()
// has returned true again.
void ClearScreen::destroySwapChain() {
    vkDestroySwapchainKHR(device, swapChain, nullptr);
    swapChain = VK_NULL_HANDLE;
    extent = {};
    shownHeight = 0;
}

void ClearScreen::recordClear(VkImage image) {
    constexpr VkImageSubresourceRange whole{VK_IMAGE_ASPECT_COLOR_BIT, 0, 1, 0, 1};
    // UNDEFINED lets the driver drop the old contents, which the clear overwrites anyway, and
    // suits a fresh image as well as one that was shown before.
    VkImageMemoryBarrier barrier{.sType = VK_STRUCTURE_TYPE_IMAGE_MEMORY_BARRIER,
                                 .dstAccessMask = VK_ACCESS_TRANSFER_WRITE_BIT,
                                 .oldLayout = VK_IMAGE_LAYOUT_UNDEFINED,
                                 .newLayout = VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL,
                                 .srcQueueFamilyIndex = VK_QUEUE_FAMILY_IGNORED,
                                 .dstQueueFamilyIndex = VK_QUEUE_FAMILY_IGNORED,
                                 .image = image,
                                 .subresourceRange = whole};
    const VkCommandBufferBeginInfo begin{.sType = VK_STRUCTURE_TYPE_COMMAND_BUFFER_BEGIN_INFO,
                                         .flags = VK_COMMAND_BUFFER_USAGE_ONE_TIME_SUBMIT_BIT};
    vkBeginCommandBuffer(commands, &begin);
    // The source stage has to be the one at which the submission waits for imageAcquired.
    // Otherwise the layout could change before the image is free.
    vkCmdPipelineBarrier(commands, VK_PIPELINE_STAGE_TRANSFER_BIT, VK_PIPELINE_STAGE_TRANSFER_BIT, 0, 0, nullptr, 0,
                         nullptr, 1, &barrier);
    vkCmdClearColorImage(commands, image, VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL, &colour, 1, &whole);
    // Each exchange turns the former target into the source: the access goes from TRANSFER_WRITE
    // to 0, the layout from TRANSFER_DST_OPTIMAL to PRESENT_SRC_KHR, which presenting requires.
    barrier.srcAccessMask = std::exchange(barrier.dstAccessMask, 0);
    barrier.oldLayout = std::exchange(barrier.newLayout, VK_IMAGE_LAYOUT_PRESENT_SRC_KHR);
    vkCmdPipelineBarrier(commands, VK_PIPELINE_STAGE_TRANSFER_BIT, VK_PIPELINE_STAGE_BOTTOM_OF_PIPE_BIT, 0, 0, nullptr,
                         0, nullptr, 1, &barrier);
    vkEndCommandBuffer(commands);
}

// The flag is no counter: three calls during one presentNow() bring one more picture.
void ClearScreen::present() {
    wanted = true;
    wanted.notify_one();
}

void ClearScreen::presentWhenWanted() {
    while (true) {
        wanted.wait(false);
        // Lowered before the picture is made, so that a present() meanwhile raises it again and
        // gets its own round. Lowered afterwards, that call would be lost.
        wanted = false;
        if (ending) return;
        presentNow();
    }
}

void ClearScreen::presentNow() {
    if (!fitSwapChain()) return; // the window has no area

    uint32_t index;
    constexpr uint64_t patience = 100'000'000; // nanoseconds; a hidden window may give no image at all
    VkResult result = vkAcquireNextImageKHR(device, swapChain, patience, imageAcquired, VK_NULL_HANDLE, &index);
    // No image came, so imageAcquired isn't going to be signalled and can be used again. The swap
    // chain stays, and this picture is left out.
    if (result == VK_TIMEOUT || result == VK_NOT_READY) return;
    // Suboptimal still hands over an image and signals the semaphore, so the image has to be used.
    // Whether the swap chain is replaced then depends on what vkQueuePresentKHR returns.
    if (result == VK_SUCCESS || result == VK_SUBOPTIMAL_KHR) {
        recordClear(images[index]);
        const VkPipelineStageFlags stage = VK_PIPELINE_STAGE_TRANSFER_BIT;
        const VkSubmitInfo submit{.sType = VK_STRUCTURE_TYPE_SUBMIT_INFO,
                                  .waitSemaphoreCount = 1,
                                  .pWaitSemaphores = &imageAcquired,
                                  .pWaitDstStageMask = &stage,
                                  .commandBufferCount = 1,
                                  .pCommandBuffers = &commands,
                                  .signalSemaphoreCount = 1,
                                  .pSignalSemaphores = &imageCleared};
        vkQueueSubmit(queue, 1, &submit, VK_NULL_HANDLE);
        const VkPresentInfoKHR present{.sType = VK_STRUCTURE_TYPE_PRESENT_INFO_KHR,
                                       .waitSemaphoreCount = 1,
                                       .pWaitSemaphores = &imageCleared,
                                       .swapchainCount = 1,
                                       .pSwapchains = &swapChain,
                                       .pImageIndices = &index};
        result = vkQueuePresentKHR(queue, &present);
        // After this the command buffer can be recorded again and the swap chain destroyed without
        // a further wait. It holds up this thread and not the caller of present().
        vkQueueWaitIdle(queue);
    }
    if (result == VK_SUCCESS) return;

    destroySwapChain(); // the next call makes one that fits the window
    // The surface goes after the swap chain that was made from it. The null has fitSwapChain() ask
    // SDL for a new one.
    if (result == VK_ERROR_SURFACE_LOST_KHR) {
        vkDestroySurfaceKHR(instance, surface, nullptr);
        surface = VK_NULL_HANDLE;
    }
}

} // namespace Ulvo
