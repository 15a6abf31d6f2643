/// What stands around Direct3D 12: the adapter, and the buffers that a window shows.
#define INITGUID // the names of all interfaces are defined here
#include "tests/support/d3d12/device.hpp"

#include "renderer/gpu/d3d12/d3d12_conversions.hpp"
#include "renderer/gpu/d3d12/d3d12_interface.hpp"
#include "renderer/gpu/vulkan/vulkan_interface.hpp"
#include "tests/support/d3d12/layer.hpp"

#include <SDL.h>

#include <algorithm>

namespace layer {

namespace {

// Also the way by which D3D12CreateDevice gets at the Gpu, so an application has to pass on this
// very object.
struct Adapter final : Counted<RefusingDXGIAdapter1> {
    explicit Adapter(std::shared_ptr<Gpu> gpu) : gpu(std::move(gpu)) {}

    HRESULT GetDesc1(DXGI_ADAPTER_DESC1* desc) override {
        const RenderDeviceDescription& description = gpu->device->getDescription();
        const std::wstring name = textToD3D12(description.name);
        *desc = {};
        // At most one character less than the array holds is copied. The structure was cleared
        // before, so a zero is left at the end even of a name that had to be cut.
        std::copy_n(name.begin(), std::min(name.size(), std::size(desc->Description) - 1), desc->Description);
        desc->VendorId = description.vendor;
        // A processor has no memory of its own to be generous with.
        constexpr uint64_t little = 512 << 20;
        // Without preferHDR no more than 512 MiB are reported: 8 GiB become 512 MiB, while 256 MiB
        // stay as they are.
        desc->DedicatedVideoMemory = gpu->device->getCapabilities().preferHDR
                                         ? description.dedicatedVideoMemory
                                         : std::min(description.dedicatedVideoMemory, little);
        return S_OK;
    }
    HRESULT CheckInterfaceSupport(REFGUID, LARGE_INTEGER* version) override {
        version->QuadPart = LONGLONG(gpu->device->getDescription().driverVersion);
        return S_OK;
    }

    const std::shared_ptr<Gpu> gpu;
};

/// Buffers of its own, which are copied to the window by Vulkan's swap chain.
struct SwapChain final : Counted<RefusingDXGISwapChain3> {
    // Members are initialized in the order of their declaration, so this->queue exists before the
    // command list and the window's swap chain are made from it. A bare queue means the parameter,
    // the application's, of which only the device is used.
    SwapChain(CommandQueue& queue, SDL_Window* window, const DXGI_SWAP_CHAIN_DESC1& desc)
        : gpu(queue.gpu),
          queue(gpu.createCommandQueue(RenderCommandListType::DIRECT)),
          commands(this->queue->createCommandList(RenderCommandListType::DIRECT)),
          acquired(gpu.createCommandSemaphore()),
          fence(gpu.createCommandFence()),
          screen(this->queue->createSwapChain(window, desc.BufferCount, formatOf(desc.Format))),
          desc(desc) {
        makeBuffers();
    }

    void makeBuffers() {
        // The old buffers are let go before new ones are made, so that both sets needn't fit into
        // memory together.
        buffers.clear();
        for (uint32_t i = 0; i < desc.BufferCount; ++i) {
            // A texture can't be empty, but a window may have no size, so 0 x 0 becomes 1 x 1.
            const D3D12_RESOURCE_DESC buffer{.Dimension = D3D12_RESOURCE_DIMENSION_TEXTURE2D,
                                             .Width = std::max(desc.Width, 1u),
                                             .Height = std::max(desc.Height, 1u),
                                             .DepthOrArraySize = 1,
                                             .MipLevels = 1,
                                             .Format = desc.Format,
                                             .SampleDesc = desc.SampleDesc,
                                             .Flags = D3D12_RESOURCE_FLAG_ALLOW_RENDER_TARGET};
            buffers.emplace_back().Attach(
                new Resource(gpu, buffer, D3D12_HEAP_TYPE_DEFAULT, D3D12_RESOURCE_STATE_PRESENT));
        }
        current = 0;
    }

    HRESULT SetMaximumFrameLatency(UINT) override { return S_OK; }
    // There is nothing to wait for, as Present itself waits until its copy is done.
    HANDLE GetFrameLatencyWaitableObject() override { return nullptr; }
    UINT GetCurrentBackBufferIndex() override { return current; }
    // QueryInterface adds a reference for the caller, which ResizeBuffers will notice. The index
    // must be below the number of buffers.
    HRESULT GetBuffer(UINT index, REFIID, void** out) override { return buffers[index]->QueryInterface({}, out); }

    HRESULT ResizeBuffers(UINT, UINT width, UINT height, DXGI_FORMAT, UINT) override {
        // The vector holds one reference to each buffer; any more belong to somebody outside. As
        // in real DXGI they must be released before resizing, and nothing is changed if they
        // weren't.
        if (std::ranges::any_of(buffers, [](const auto& buffer) { return buffer->references > 1; })) {
            complain("A swap chain is resized while its buffers are in use.");
            return DXGI_ERROR_INVALID_CALL;
        }
        desc.Width = width;
        desc.Height = height;
        makeBuffers();
        return S_OK;
    }

    // Copies the current buffer to a texture of the window and shows that. The buffer is picked
    // before the index moves on, and the index moves before any early return: with 3 buffers it
    // goes 0, 1, 2, 0 even if the window can't be drawn to.
    HRESULT Present(UINT interval, UINT) override {
        Contents& shown = *buffers[current]->contents;
        if (shown.executedStates != D3D12_RESOURCE_STATE_PRESENT) complain("A buffer is presented in another state.");
        current = (current + 1) % desc.BufferCount;
        screen->setVsyncEnabled(interval);
        uint32_t index;
        // S_FALSE counts as success in COM, so a caller that tests for failure goes on, though
        // nothing was shown.
        if (screen->needsResize() && !screen->resize()) return S_FALSE;
        if (!screen->acquireTexture(acquired.get(), &index)) return S_OK; // the window has just changed

        RenderTexture* const target = screen->getTexture(index);
        const RenderTextureBarrier before[] = {{shown.texture.get(), RenderTextureLayout::COPY_SOURCE},
                                               {target, RenderTextureLayout::COPY_DEST}};
        // The application's buffer goes back to the general layout for its next use, and the
        // window's texture gets the layout that presenting demands.
        const RenderTextureBarrier after[] = {{shown.texture.get(), RenderTextureLayout::GENERAL},
                                              {target, RenderTextureLayout::PRESENT}};
        commands->begin();
        commands->barriers(RenderBarrierStages::COPY, nullptr, 0, before, 2);
        commands->copyTexture(target, shown.texture.get());
        commands->barriers(RenderBarrierStages::COPY, nullptr, 0, after, 2);
        commands->end();
        while (drawn.size() <= index) drawn.push_back(gpu.createCommandSemaphore());
        const RenderCommandList* list = commands.get();
        // The copy waits until the window has given up its texture, and presenting waits until the
        // copy is done. The fence tells nothing of when presenting is through with its semaphore,
        // so there is one by texture: when a texture is acquired again, its semaphore is free.
        RenderCommandSemaphore *wait = acquired.get(), *signal = drawn[index].get();
        queue->executeCommandLists(&list, 1, &wait, 1, &signal, 1, fence.get());
        // The command list and the semaphore for acquiring are used again by the next call, so
        // they must be idle when this one returns.
        queue->waitForCommandFence(fence.get());
        screen->present(index, &signal, 1);
        return S_OK;
    }

    RenderDevice& gpu;
    // Stands before what is made from it and is therefore destroyed after it; keep it so.
    const std::unique_ptr<RenderCommandQueue> queue;
    const std::unique_ptr<RenderCommandList> commands;
    const std::unique_ptr<RenderCommandSemaphore> acquired;
    std::vector<std::unique_ptr<RenderCommandSemaphore>> drawn; // one for each texture of the window
    const std::unique_ptr<RenderCommandFence> fence;
    const std::unique_ptr<RenderSwapChain> screen;
    DXGI_SWAP_CHAIN_DESC1 desc;
    std::vector<ComPtr<Resource>> buffers;
    uint32_t current = 0;
};

struct Factory final : Counted<RefusingDXGIFactory4> {
    explicit Factory(std::shared_ptr<Gpu> gpu) : gpu(std::move(gpu)) {}

    // There is one adapter, and DXGI_ERROR_NOT_FOUND is how a loop over adapters learns that it is
    // at the end. Each call makes a new object for the same Gpu.
    HRESULT EnumAdapters1(UINT index, IDXGIAdapter1** out) override {
        if (index > 0) return DXGI_ERROR_NOT_FOUND;
        *out = new Adapter(gpu);
        return S_OK;
    }
    HRESULT MakeWindowAssociation(HWND, UINT) override { return S_OK; }
    // The window's handle carries the number of an SDL window, not a native handle. The queue must
    // be one of this layer, as it is cast.
    HRESULT CreateSwapChainForHwnd(IUnknown* queue, HWND window, const DXGI_SWAP_CHAIN_DESC1* desc,
                                   const DXGI_SWAP_CHAIN_FULLSCREEN_DESC*, IDXGIOutput*,
                                   IDXGISwapChain1** out) override {
        *out = new SwapChain(*static_cast<CommandQueue*>(queue), SDL_GetWindowFromID(uint32_t(window)), *desc);
        return S_OK;
    }

    const std::shared_ptr<Gpu> gpu;
};

} // namespace

uint32_t countObjects() { return objectCount; }

std::unique_ptr<RenderInterface> createInterface() { return CreateD3D12Interface(RenderShaderFormat::SPIRV); }

} // namespace layer

// Without an interface the device stays null, so both failures end in the same error. The Gpu is
// handed over only after its device has been tested.
HRESULT CreateDXGIFactory2(UINT, REFIID, void** out) {
    auto gpu = std::make_shared<layer::Gpu>();
    gpu->interface = Ulvo::CreateVulkanInterface();
    if (gpu->interface) gpu->device = gpu->interface->createDevice();
    return gpu->device ? layer::give(new layer::Factory(std::move(gpu)), out) : DXGI_ERROR_UNSUPPORTED;
}

// The adapter can't be null here, since the Gpu comes from it. Devices made from one adapter share
// a single RenderDevice.
HRESULT D3D12CreateDevice(IUnknown* adapter, D3D_FEATURE_LEVEL, REFIID, void** out) {
    return layer::give(new layer::Device(static_cast<layer::Adapter*>(adapter)->gpu), out);
}

// No waitable object is ever handed out: fences refuse events and the swap chain returns null for
// its own.
DWORD WaitForSingleObjectEx(HANDLE, DWORD, BOOL) { layer::refuse("waitable object"); }
