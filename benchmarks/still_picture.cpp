/// What it costs to show a still picture sixty times a second, beside a minimal program that copies an image to the
/// screen with Vulkan alone. Both show it in a window of the same size, in turns. The driver's own threads don't count:
/// some draw on the processor.
#include "renderer/gpu/vulkan/vulkan_command_list.hpp"
#include "renderer/gpu/vulkan/vulkan_device.hpp"
#include "renderer/gpu/vulkan/vulkan_interface.hpp"
#include "renderer/gpu/vulkan/vulkan_queue.hpp"
#include "renderer/gpu/vulkan/vulkan_swap_chain.hpp"
#include "renderer/gpu/vulkan/vulkan_texture.hpp"
#include "tests/support/offscreen_screen.hpp"

#include <SDL.h>

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <thread>
#include <unistd.h>

using namespace Ulvo;

// `main` keeps the least of the rounds, the one that other work on the machine disturbed least.
static constexpr int rounds = 3, pictures = 180; // in each round
static constexpr uint32_t width = 1280, height = 720;

/// Nanoseconds of the main thread and the renderer's so far. The others are the driver's.
static double timeOfThreads() {
    double sum = 0;
    for (const auto& task : std::filesystem::directory_iterator("/proc/self/task")) {
        std::string name;
        double time = 0;
        std::getline(std::ifstream(task.path() / "comm"), name);
        // The first number in schedstat is the time spent on the processor, in nanoseconds. For a
        // thread that has ended meanwhile nothing can be read, and the time stays 0.
        std::ifstream(task.path() / "schedstat") >> time;
        // Each directory is named after its thread's number, and the main thread's is the same as
        // the process's.
        if (name.starts_with("Ulvo") || task.path().filename() == std::to_string(getpid())) sum += time;
    }
    return sum;
}

/// Microseconds that each picture costs.
template <class Show> static double measure(Show show) {
    // The first ten pictures aren't counted, so that what is set up only once stays out of the
    // result.
    for (int i = 0; i < 10; ++i) show();
    const double before = timeOfThreads();
    for (int i = 0; i < pictures; ++i) {
        // Makes for about sixty pictures a second. Sleeping takes no processor time, so it adds
        // next to nothing to the sum.
        std::this_thread::sleep_for(std::chrono::milliseconds(16));
        show();
    }
    // From nanoseconds for all pictures to microseconds for one: 18,000,000 ns in all would be 100
    // us each.
    return (timeOfThreads() - before) / pictures / 1000;
}

// Everything that can be done once is done before measuring: each image of the swap chain gets a
// command list that copies the picture to it. What remains for a picture is to acquire, submit,
// present and wait.
static double measureMinimalProgram(SDL_Window* window) {
    const auto interface = CreateVulkanInterface();
    const auto gpu = interface->createDevice();
    auto& device = static_cast<VulkanDevice&>(*gpu);
    const auto queue = device.createCommandQueue(RenderCommandListType::DIRECT);
    const auto swapChain = queue->createSwapChain(window, 2, RenderFormat::B8G8R8A8_UNORM);
    if (!swapChain->resize()) return 0;
    const auto picture =
        device.createTexture({.width = width, .height = height, .format = RenderFormat::B8G8R8A8_UNORM});
    std::vector<std::unique_ptr<RenderCommandList>> lists;
    for (uint32_t i = 0; i < swapChain->getTextureCount(); ++i) {
        // The lists are in the order of the swap chain's images, so the index that acquiring
        // yields also picks the list.
        RenderCommandList& list = *lists.emplace_back(queue->createCommandList(RenderCommandListType::DIRECT));
        list.begin();
        list.barriers(RenderBarrierStages::COPY, {picture.get(), RenderTextureLayout::COPY_SOURCE});
        // The image has to be in one layout to be copied to and in another to be presented, so
        // every list changes it there and back.
        list.barriers(RenderBarrierStages::COPY, {swapChain->getTexture(i), RenderTextureLayout::COPY_DEST});
        list.copyTexture(swapChain->getTexture(i), picture.get());
        list.barriers(RenderBarrierStages::NONE, {swapChain->getTexture(i), RenderTextureLayout::PRESENT});
        list.end();
    }

    // The loop below works on the bare handles, so that it calls Vulkan directly and the
    // interface's own cost stays out of it.
    const VkQueue vulkanQueue = static_cast<VulkanCommandQueue&>(*queue).queue->handle;
    const VkSwapchainKHR chain = static_cast<VulkanSwapChain&>(*swapChain).handle;
    // One of each is enough, because each picture waits for the fence before the next one begins.
    const VulkanCommandSemaphore acquired(&device), drawn(&device);
    const VulkanCommandFence done(&device);
    const double result = measure([&] {
        uint32_t index = 0;
        vkAcquireNextImageKHR(device.handle, chain, UINT64_MAX, acquired.handle, VK_NULL_HANDLE, &index);
        // Only the copy has to wait until the acquired image is free.
        const VkPipelineStageFlags stage = VK_PIPELINE_STAGE_TRANSFER_BIT;
        const VkSubmitInfo submit{.sType = VK_STRUCTURE_TYPE_SUBMIT_INFO,
                                  .waitSemaphoreCount = 1,
                                  .pWaitSemaphores = &acquired.handle,
                                  .pWaitDstStageMask = &stage,
                                  .commandBufferCount = 1,
                                  .pCommandBuffers = &static_cast<VulkanCommandList&>(*lists[index]).handle,
                                  .signalSemaphoreCount = 1,
                                  .pSignalSemaphores = &drawn.handle};
        vkQueueSubmit(vulkanQueue, 1, &submit, done.handle);
        // Presenting waits on the GPU for the semaphore that the copy signals, so no unfinished
        // picture is shown.
        const VkPresentInfoKHR present{.sType = VK_STRUCTURE_TYPE_PRESENT_INFO_KHR,
                                       .waitSemaphoreCount = 1,
                                       .pWaitSemaphores = &drawn.handle,
                                       .swapchainCount = 1,
                                       .pSwapchains = &chain,
                                       .pImageIndices = &index};
        vkQueuePresentKHR(vulkanQueue, &present);
        // Once the fence is signalled, the list and the `acquired` semaphore are free for the next
        // picture. The fence has to be reset before it can be submitted again.
        vkWaitForFences(device.handle, 1, &done.handle, VK_TRUE, UINT64_MAX);
        vkResetFences(device.handle, 1, &done.handle);
    });
    // The fence tells only that the copy is done, while presenting may still use `drawn`. The
    // queue has to be idle before the semaphores and the swap chain are destroyed on return.
    vkQueueWaitIdle(vulkanQueue);
    return result;
}

static double measureRenderer(SDL_Window* window) {
    constexpr uint32_t image = 0x100000;
    // Declared before the screen, which gets a pointer to it, so that it is destroyed after the
    // screen.
    std::vector<uint8_t> memory(8 << 20, 0x55);
    OffscreenScreen screen(memory.data(), ApplicationOptions{}, window);
    screen.start();
    screen.update(image);
    return measure([&] {
        ++screen.vi.burst; // or nothing would have to be shown
        screen.application.updateScreen();
        screen.application.waitForQueues(); // what comes too late isn't shown at all
    });
}

int main() {
    // Set before either program creates its device; `true` replaces a value that the environment
    // already has.
    setenv("KESTRUN_GPU_VALIDATION", "0", true);
    if (SDL_Init(SDL_INIT_VIDEO) != 0) return 1;
    SDL_Window* const window = SDL_CreateWindow("still picture", 0, 0, width, height, SDL_WINDOW_VULKAN);
    double renderer = 1e9, minimal = 1e9;
    for (int i = 0; i < rounds; ++i) {
        // Each call creates its own swap chain for the window and destroys it before returning, as
        // a window can serve only one at a time.
        minimal = std::min(minimal, measureMinimalProgram(window));
        renderer = std::min(renderer, measureRenderer(window));
    }
    std::printf(
        "a still picture shown by the renderer: %.0f us, by a minimal program: %.0f us; %.2f times, 2 allowed\n",
        renderer, minimal, renderer / minimal);
    SDL_Quit();
    // The exit status is 1 when the renderer takes more than twice the time: beside 100 us, 200
    // still pass.
    return renderer > 2 * minimal;
}
