/*
 * Submits command lists to the GPU and lets the CPU wait for them. On construction a command queue
 * picks one of the device's Vulkan queues and counts itself as a user of it. As several command
 * queues may share that Vulkan queue, submission happens under its mutex. executeCommandLists
 * notes in the fence whether a signal is to be expected, and waitForCommandFence relies on that
 * note so as not to wait for one that will not come.
 */
#include "renderer/gpu/vulkan/vulkan_queue.hpp"

#include "renderer/gpu/vulkan/vulkan_command_list.hpp"
#include "renderer/gpu/vulkan/vulkan_device.hpp"
#include "renderer/gpu/vulkan/vulkan_result.hpp"
#include "renderer/gpu/vulkan/vulkan_swap_chain.hpp"

#include <algorithm>

namespace Ulvo {

// Created unsignalled, which agrees with isSubmitted starting as false.
VulkanCommandFence::VulkanCommandFence(VulkanDevice* device) : device(device) {
    const VkFenceCreateInfo info{.sType = VK_STRUCTURE_TYPE_FENCE_CREATE_INFO};
    succeeded(vkCreateFence(device->handle, &info, nullptr, &handle), "vkCreateFence");
}

VulkanCommandFence::~VulkanCommandFence() { vkDestroyFence(device->handle, handle, nullptr); }

VulkanCommandSemaphore::VulkanCommandSemaphore(VulkanDevice* device) : device(device) {
    const VkSemaphoreCreateInfo info{.sType = VK_STRUCTURE_TYPE_SEMAPHORE_CREATE_INFO};
    succeeded(vkCreateSemaphore(device->handle, &info, nullptr, &handle), "vkCreateSemaphore");
}

VulkanCommandSemaphore::~VulkanCommandSemaphore() { vkDestroySemaphore(device->handle, handle, nullptr); }

// Takes the queue of the family with the fewest users, the first one on a tie: counts of 2, 1 and
// 1 select the second. The family must have at least one queue, since the result is dereferenced.
VulkanCommandQueue::VulkanCommandQueue(VulkanDevice* device, RenderCommandListType type)
    : device(device),
      familyIndex(device->getFamilyIndex(type)),
      queue(&*std::ranges::min_element(device->queues[familyIndex], {},
                                       [](const VulkanQueue& queue) { return queue.commandQueueCount.load(); })) {
    ++queue->commandQueueCount;
}

VulkanCommandQueue::~VulkanCommandQueue() { --queue->commandQueueCount; }

std::unique_ptr<RenderCommandList> VulkanCommandQueue::createCommandList(RenderCommandListType type) {
    return std::make_unique<VulkanCommandList>(this, type);
}

std::unique_ptr<RenderSwapChain> VulkanCommandQueue::createSwapChain(RenderWindow window, uint32_t textureCount,
                                                                     RenderFormat format) {
    return std::make_unique<VulkanSwapChain>(this, window, textureCount, format);
}

/// Whatever the GPU does, a queue hears of a lost device first.
static bool succeeded(VulkanDevice& device, VkResult result, const char* call) {
    if (result == VK_ERROR_DEVICE_LOST) device.lost = true;
    return succeeded(result, call);
}

void VulkanCommandQueue::executeCommandLists(const RenderCommandList** commandLists, uint32_t commandListCount,
                                             RenderCommandSemaphore** waitSemaphores, uint32_t waitSemaphoreCount,
                                             RenderCommandSemaphore** signalSemaphores, uint32_t signalSemaphoreCount,
                                             RenderCommandFence* signalFence) {
    // These vectors must live until the last submission below, because info points into them.
    const auto commands = getHandles<VulkanCommandList>(commandLists, commandListCount);
    const auto waits = getHandles<VulkanCommandSemaphore>(waitSemaphores, waitSemaphoreCount);
    const auto signals = getHandles<VulkanCommandSemaphore>(signalSemaphores, signalSemaphoreCount);
    // Vulkan wants one stage mask for each semaphore waited on. The interface names no stages, so
    // all commands wait.
    const std::vector<VkPipelineStageFlags> waitingStages(waits.size(), VK_PIPELINE_STAGE_ALL_COMMANDS_BIT);
    VkSubmitInfo info{.sType = VK_STRUCTURE_TYPE_SUBMIT_INFO,
                      .waitSemaphoreCount = waitSemaphoreCount,
                      .pWaitSemaphores = waits.data(),
                      .pWaitDstStageMask = waitingStages.data(),
                      .commandBufferCount = commandListCount,
                      .pCommandBuffers = commands.data(),
                      .signalSemaphoreCount = signalSemaphoreCount,
                      .pSignalSemaphores = signals.data()};
    auto* const fence = static_cast<VulkanCommandFence*>(signalFence);
    // Captures info by reference, so a second call sees the changed command buffer count.
    const auto submit = [&] {
        return succeeded(*device, vkQueueSubmit(queue->handle, 1, &info, fence ? fence->handle : VK_NULL_HANDLE),
                         "vkQueueSubmit");
    };
    // Vulkan forbids using a queue from two threads at once. The lock covers both attempts, so no
    // other submission gets between them.
    const std::lock_guard lock(queue->mutex);
    bool submitted = submit();
    if (!submitted) { // the work is lost, but what waits for its end must go on
        // An empty submission still waits on and signals its semaphores, and signals the fence.
        info.commandBufferCount = 0;
        submitted = submit();
    }
    // If both attempts failed nothing will signal the fence, and false makes waitForCommandFence
    // return at once.
    if (fence) fence->isSubmitted = submitted;
}

// Each successful submission can be waited for once: a second wait finds isSubmitted false and
// returns. There is no practical time limit. If the wait fails, the fence is neither reset nor
// marked as free.
void VulkanCommandQueue::waitForCommandFence(RenderCommandFence* fence) {
    auto& vulkanFence = *static_cast<VulkanCommandFence*>(fence);
    if (!vulkanFence.isSubmitted ||
        !succeeded(*device, vkWaitForFences(device->handle, 1, &vulkanFence.handle, VK_TRUE, UINT64_MAX),
                   "vkWaitForFences"))
        return;
    // Vulkan accepts just unsignalled fences for submission, so this must happen before the fence
    // is used again.
    vkResetFences(device->handle, 1, &vulkanFence.handle);
    vulkanFence.isSubmitted = false;
}

} // namespace Ulvo
