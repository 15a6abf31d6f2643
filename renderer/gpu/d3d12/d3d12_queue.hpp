/*
 * Pairs Direct3D 12 fences with counters to serve as the interface's fences and semaphores, and
 * wraps the command queue that submits work between them. Both hold the same data: fences are for
 * the CPU to wait on through waitForCommandFence(), semaphores for queues through
 * executeCommandLists(). Since the counter says what to wait for, the signalling work must be
 * submitted before the wait is asked for.
 */
#pragma once

#include "renderer/gpu/d3d12/d3d12_headers.hpp"
#include "renderer/gpu/render_interface.hpp"

namespace Ulvo {

class D3D12Device;

class D3D12CommandFence final : public RenderCommandFence {
public:
    explicit D3D12CommandFence(D3D12Device* device);

    ComPtr<ID3D12Fence> d3d;
    uint64_t fenceValue = 0; // that the last submission sets; a fence that none was given has it from the start
};

class D3D12CommandSemaphore final : public RenderCommandSemaphore {
public:
    explicit D3D12CommandSemaphore(D3D12Device* device);

    ComPtr<ID3D12Fence> d3d;
    uint64_t semaphoreValue = 0; // that the last signal sets
};

class D3D12CommandQueue final : public RenderCommandQueue {
public:
    D3D12CommandQueue(D3D12Device* device, RenderCommandListType type);

    std::unique_ptr<RenderCommandList> createCommandList(RenderCommandListType type) override;
    std::unique_ptr<RenderSwapChain> createSwapChain(RenderWindow window, uint32_t textureCount,
                                                     RenderFormat format) override;
    void executeCommandLists(const RenderCommandList** commandLists, uint32_t commandListCount,
                             RenderCommandSemaphore** waitSemaphores, uint32_t waitSemaphoreCount,
                             RenderCommandSemaphore** signalSemaphores, uint32_t signalSemaphoreCount,
                             RenderCommandFence* signalFence) override;
    void waitForCommandFence(RenderCommandFence* fence) override;

    ComPtr<ID3D12CommandQueue> d3d; // null for an unknown type
    // Borrowed, and reached through the queue by its swap chains, so it must outlive both.
    D3D12Device* device;
};

} // namespace Ulvo
