/*
 * Declares the command queue, the fence and semaphore it works with, and the record of a Vulkan
 * queue that several command queues can share.
 */
#pragma once

#include "renderer/gpu/render_interface.hpp"

#include <volk.h>

#include <atomic>
#include <mutex>
#include <span>
#include <vector>

namespace Ulvo {

class VulkanDevice;

// A queue of the device. Command queues share one when there are more of them; whoever uses it holds its mutex.
struct VulkanQueue {
    VkQueue handle = VK_NULL_HANDLE;
    std::mutex mutex;
    // Atomic because command queues change and read it without holding the mutex.
    std::atomic<uint32_t> commandQueueCount = 0;
};

class VulkanCommandFence final : public RenderCommandFence {
public:
    explicit VulkanCommandFence(VulkanDevice* device);
    ~VulkanCommandFence() override;

    VkFence handle = VK_NULL_HANDLE;
    VulkanDevice* device;
    // Set by executeCommandLists and cleared by waitForCommandFence after a successful wait.
    bool isSubmitted = false; // a queue will signal it, or has done so
};

class VulkanCommandSemaphore final : public RenderCommandSemaphore {
public:
    explicit VulkanCommandSemaphore(VulkanDevice* device);
    ~VulkanCommandSemaphore() override;

    VkSemaphore handle = VK_NULL_HANDLE;
    VulkanDevice* device;
};

/// What Vulkan calls these objects of the interface.
template <class Object, class Interface> auto getHandles(Interface* const* objects, uint32_t count) {
    // Handles keep the order of the objects, and a count of 0 gives an empty vector. The cast is
    // unchecked, so each object must really be an Object and not null.
    std::vector<decltype(Object::handle)> handles;
    for (Interface* const object : std::span(objects, count))
        handles.push_back(static_cast<const Object*>(object)->handle);
    return handles;
}

class VulkanCommandQueue final : public RenderCommandQueue {
public:
    VulkanCommandQueue(VulkanDevice* device, RenderCommandListType type);
    ~VulkanCommandQueue() override;

    std::unique_ptr<RenderCommandList> createCommandList(RenderCommandListType type) override;
    std::unique_ptr<RenderSwapChain> createSwapChain(RenderWindow window, uint32_t textureCount,
                                                     RenderFormat format) override;
    // The fence may be null when nobody needs to wait for the work on the CPU.
    void executeCommandLists(const RenderCommandList** commandLists, uint32_t commandListCount,
                             RenderCommandSemaphore** waitSemaphores, uint32_t waitSemaphoreCount,
                             RenderCommandSemaphore** signalSemaphores, uint32_t signalSemaphoreCount,
                             RenderCommandFence* signalFence) override;
    // Also resets the fence, which makes it ready for another submission.
    void waitForCommandFence(RenderCommandFence* fence) override;

    VulkanDevice* device;
    // Selects the entry in the device's queues, and is what the swap chain tests for the ability
    // to present.
    uint32_t familyIndex;
    // Points into the device's own list and is not owned, so that list must stay in place while
    // command queues exist.
    VulkanQueue* queue;
};

} // namespace Ulvo
