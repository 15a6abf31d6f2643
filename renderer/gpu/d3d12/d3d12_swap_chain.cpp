/*
 * Shows rendered textures in an SDL window through a DXGI swap chain. An event watch keeps
 * windowSize current; needsResize() compares it with the size of the buffers, and resize()
 * replaces them. There are no textures until a resize() succeeds, so one must come before
 * getTexture(). Drawing then goes from acquireTexture(), which names the buffer in turn, to
 * present(), while wait() paces the frames.
 */
#include "renderer/gpu/d3d12/d3d12_swap_chain.hpp"

#include "renderer/gpu/d3d12/d3d12_conversions.hpp"
#include "renderer/gpu/d3d12/d3d12_device.hpp"
#include "renderer/gpu/d3d12/d3d12_interface.hpp"
#include "renderer/gpu/d3d12/d3d12_queue.hpp"
#include "renderer/gpu/d3d12/d3d12_result.hpp"
#include "renderer/gpu/d3d12/d3d12_texture.hpp"

#include <SDL.h>
#ifdef _WIN32
#include <SDL_syswm.h>
#endif

namespace Ulvo {

// Creation and ResizeBuffers() must be given the same flags, or the resize is refused.
static constexpr UINT swapChainFlags = DXGI_SWAP_CHAIN_FLAG_FRAME_LATENCY_WAITABLE_OBJECT;

static HWND getHandle(SDL_Window* window) {
#ifdef _WIN32
    SDL_SysWMinfo info;
    // SDL reads the version to know the structure's layout, so it must be filled in before the
    // call. A failed query gives a null handle, with which the swap chain can't be created.
    SDL_VERSION(&info.version);
    return SDL_GetWindowWMInfo(window, &info) ? info.info.win.window : HWND();
#else
    return HWND(SDL_GetWindowID(window)); // there are no others
#endif
}

D3D12SwapChain::Size D3D12SwapChain::measure(SDL_Window* window) {
    if (SDL_GetWindowFlags(window) & SDL_WINDOW_MINIMIZED) return {};
    int width = 0, height = 0;
    SDL_GetWindowSizeInPixels(window, &width, &height);
    return {uint32_t(width), uint32_t(height)};
}

// SDL calls this on whichever thread adds the event, so it writes nothing but the atomic size. The
// result of an event watch is ignored.
int D3D12SwapChain::noteWindowSize(void* swapChain, SDL_Event* event) {
    auto* const self = static_cast<D3D12SwapChain*>(swapChain);
    if (event->type == SDL_WINDOWEVENT && event->window.windowID == SDL_GetWindowID(self->renderWindow))
        self->windowSize = measure(self->renderWindow);
    return 0;
}

D3D12SwapChain::D3D12SwapChain(D3D12CommandQueue* commandQueue, RenderWindow window, uint32_t textureCount,
                               RenderFormat format)
    : commandQueue(commandQueue),
      renderWindow(window),
      textureCount(textureCount),
      format(format),
      windowSize(measure(window)) {
    SDL_AddEventWatch(noteWindowSize, this);
    // After a failure d3d is null, so needsResize() and isEmpty() both stay true.
    if (!create()) this->textureCount = 0;
}

// Without this, SDL would go on calling the watch with a dead pointer.
D3D12SwapChain::~D3D12SwapChain() { SDL_DelEventWatch(noteWindowSize, this); }

bool D3D12SwapChain::create() {
    const Size size = windowSize;
    const DXGI_SWAP_CHAIN_DESC1 desc{.Width = size.width,
                                     .Height = size.height,
                                     .Format = formatToD3D12(format),
                                     .SampleDesc = {.Count = 1},
                                     .BufferUsage = DXGI_USAGE_RENDER_TARGET_OUTPUT,
                                     .BufferCount = textureCount,
                                     .Scaling = DXGI_SCALING_STRETCH,
                                     .SwapEffect = DXGI_SWAP_EFFECT_FLIP_DISCARD,
                                     .AlphaMode = DXGI_ALPHA_MODE_UNSPECIFIED,
                                     .Flags = swapChainFlags};
    IDXGIFactory4& factory = *commandQueue->device->interface->dxgiFactory.Get();
    const HWND handle = getHandle(renderWindow);
    ComPtr<IDXGISwapChain1> made;
    // The chain is made for the queue, not the device, since Direct3D 12 presents through a queue.
    // DXGI is also kept from going fullscreen by itself on Alt+Enter.
    if (!succeeded(factory.CreateSwapChainForHwnd(commandQueue->d3d.Get(), handle, &desc, nullptr, nullptr, &made),
                   "CreateSwapChainForHwnd") ||
        !succeeded(factory.MakeWindowAssociation(handle, DXGI_MWA_NO_ALT_ENTER), "MakeWindowAssociation") ||
        !succeeded(made->QueryInterface(IID_IDXGISwapChain3, &d3d), "QueryInterface"))
        return false;
    // One frame may be queued at a time; the waitable object tells wait() when the next may start.
    d3d->SetMaximumFrameLatency(1);
    waitableObject = d3d->GetFrameLatencyWaitableObject();
    return true;
}

bool D3D12SwapChain::takeBuffers() {
    const RenderTextureDesc desc{
        .width = width, .height = height, .format = format, .flags = RenderTextureFlags::RENDER_TARGET};
    for (uint32_t i = 0; i < textureCount; ++i) {
        ComPtr<ID3D12Resource> buffer;
        // A partial set of buffers is dropped, so isEmpty() holds after a failure.
        if (!succeeded(d3d->GetBuffer(i, IID_ID3D12Resource, &buffer), "GetBuffer")) {
            textures.clear();
            return false;
        }
        textures.push_back(std::make_unique<D3D12Texture>(commandQueue->device, std::move(buffer), desc));
    }
    return true;
}

bool D3D12SwapChain::needsResize() const {
    const Size size = windowSize;
    return !d3d || size.width != width || size.height != height;
}

bool D3D12SwapChain::resize() {
    const Size size = windowSize;
    if (!d3d || size.width == 0 || size.height == 0) {
        width = height = 0; // nothing to draw for, until the window is back
        return false;
    }
    // ResizeBuffers() fails while anything still refers to the old buffers, so pointers from
    // getTexture() end here. The GPU must be done with them as well.
    textures.clear();
    // A count of 0 and an unknown format keep what the chain has. Width and height change only
    // after success, so a failed change of size still shows in needsResize().
    if (!succeeded(d3d->ResizeBuffers(0, size.width, size.height, DXGI_FORMAT_UNKNOWN, swapChainFlags),
                   "ResizeBuffers"))
        return false;
    width = size.width;
    height = size.height;
    return takeBuffers();
}

RenderTexture* D3D12SwapChain::getTexture(uint32_t textureIndex) { return textures[textureIndex].get(); }

bool D3D12SwapChain::acquireTexture(RenderCommandSemaphore* signalSemaphore, uint32_t* textureIndex) {
    *textureIndex = d3d->GetCurrentBackBufferIndex();
    // The queue keeps the buffers in order by itself; whoever waits for the semaphore must still be let on.
    commandQueue->executeCommandLists(nullptr, 0, nullptr, 0, &signalSemaphore, 1, nullptr);
    return true;
}

// The semaphores can be left out because presenting is queued behind the work already submitted to
// the same queue. A covered window still counts as success.
bool D3D12SwapChain::present(uint32_t, RenderCommandSemaphore**, uint32_t) {
    return SUCCEEDED(d3d->Present(vsyncInterval, 0));
}

void D3D12SwapChain::wait() {
    constexpr DWORD patience = 100; // milliseconds
    // The limit keeps the thread going if no frame is freed in time; a time-out isn't reported.
    if (waitableObject) WaitForSingleObjectEx(waitableObject, patience, FALSE);
}

} // namespace Ulvo
