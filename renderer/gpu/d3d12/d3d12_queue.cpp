/*
 * Submits work to a Direct3D 12 queue and keeps it in order with fences. Each command fence or
 * semaphore pairs a Direct3D fence that starts at 0 with a counter of the last value a queue was
 * told to signal. A submission waits for its semaphores on the GPU, runs its lists, then raises
 * the counters; the CPU blocks only in waitForCommandFence(). The counters are plain integers, so
 * threads that share one need a lock of their own.
 */
#include "renderer/gpu/d3d12/d3d12_queue.hpp"

#include "renderer/gpu/d3d12/d3d12_command_list.hpp"
#include "renderer/gpu/d3d12/d3d12_conversions.hpp"
#include "renderer/gpu/d3d12/d3d12_device.hpp"
#include "renderer/gpu/d3d12/d3d12_result.hpp"
#include "renderer/gpu/d3d12/d3d12_swap_chain.hpp"

#include <span>

namespace Ulvo {

static ComPtr<ID3D12Fence> createFence(D3D12Device* device) {
    ComPtr<ID3D12Fence> fence;
    succeeded(device->d3d->CreateFence(0, D3D12_FENCE_FLAG_NONE, IID_ID3D12Fence, &fence), "CreateFence");
    return fence;
}

D3D12CommandFence::D3D12CommandFence(D3D12Device* device) : d3d(createFence(device)) {}

D3D12CommandSemaphore::D3D12CommandSemaphore(D3D12Device* device) : d3d(createFence(device)) {}

D3D12CommandQueue::D3D12CommandQueue(D3D12Device* device, RenderCommandListType type) : device(device) {
    // Such a queue keeps a null d3d and can't take submissions.
    if (type == RenderCommandListType::UNKNOWN) return;
    const D3D12_COMMAND_QUEUE_DESC desc{.Type = commandListTypeToD3D12(type)};
    succeeded(device->d3d->CreateCommandQueue(&desc, IID_ID3D12CommandQueue, &d3d), "CreateCommandQueue");
}

std::unique_ptr<RenderCommandList> D3D12CommandQueue::createCommandList(RenderCommandListType type) {
    return std::make_unique<D3D12CommandList>(this, type);
}

std::unique_ptr<RenderSwapChain> D3D12CommandQueue::createSwapChain(RenderWindow window, uint32_t textureCount,
                                                                    RenderFormat format) {
    return std::make_unique<D3D12SwapChain>(this, window, textureCount, format);
}

void D3D12CommandQueue::executeCommandLists(const RenderCommandList** commandLists, uint32_t commandListCount,
                                            RenderCommandSemaphore** waitSemaphores, uint32_t waitSemaphoreCount,
                                            RenderCommandSemaphore** signalSemaphores, uint32_t signalSemaphoreCount,
                                            RenderCommandFence* signalFence) {
    // This holds back the queue, not the calling thread. It must come before ExecuteCommandLists,
    // or the lists could start ahead of what they depend on.
    for (RenderCommandSemaphore* const each : std::span(waitSemaphores, waitSemaphoreCount)) {
        const auto& semaphore = static_cast<const D3D12CommandSemaphore&>(*each);
        succeeded(d3d->Wait(semaphore.d3d.Get(), semaphore.semaphoreValue), "Wait");
    }

    // Kept for each thread, so later submissions reuse the memory.
    thread_local std::vector<ID3D12CommandList*> lists;
    lists.clear();
    for (const RenderCommandList* const each : std::span(commandLists, commandListCount))
        lists.push_back(static_cast<const D3D12CommandList*>(each)->d3d.Get());
    // A call without lists still handles its semaphores and fence, which the swap chain's
    // acquireTexture() relies on.
    if (!lists.empty()) d3d->ExecuteCommandLists(commandListCount, lists.data());

    // What can't be signalled isn't waited for either.
    const auto signal = [this](const ComPtr<ID3D12Fence>& fence, uint64_t& value) {
        // From 3, the queue is told to signal 4 and the counter becomes 4; a refused call leaves
        // it at 3.
        if (succeeded(d3d->Signal(fence.Get(), value + 1), "Signal")) ++value;
    };
    for (RenderCommandSemaphore* const each : std::span(signalSemaphores, signalSemaphoreCount)) {
        auto& semaphore = static_cast<D3D12CommandSemaphore&>(*each);
        signal(semaphore.d3d, semaphore.semaphoreValue);
    }
    if (auto* const fence = static_cast<D3D12CommandFence*>(signalFence)) signal(fence->d3d, fence->fenceValue);
}

// Blocks without a time limit. The fence must not be null.
void D3D12CommandQueue::waitForCommandFence(RenderCommandFence* fence) {
    const auto& d3d12Fence = static_cast<const D3D12CommandFence&>(*fence);
    succeeded(d3d12Fence.d3d->SetEventOnCompletion(d3d12Fence.fenceValue, nullptr), // returns when it is reached
              "SetEventOnCompletion");
}

} // namespace Ulvo
