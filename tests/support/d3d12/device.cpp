/*
 * Carries out Direct3D 12's device, queue and fence calls on a RenderDevice. Most creating methods
 * wrap a new object and hand it out through give, while views and samplers are values of
 * Descriptor, written straight to where a CPU handle points. Work on a queue is synchronous: lists
 * have finished when ExecuteCommandLists returns, so signalling a fence afterwards only raises a
 * number under a mutex. A root signature is one and the same object from
 * D3D12SerializeRootSignature, through its blob, to CreateRootSignature.
 */
#include "tests/support/d3d12/device.hpp"

#include "tests/support/d3d12/command_list.hpp"

#include <algorithm>
#include <span>

namespace layer {

// The value changes under the mutex, so a waiter can't test the old one and then miss the
// notification before it sleeps. Everybody is woken because they may wait for different values:
// reaching 5 frees those that want 3 or 5, and one that wants 6 goes back to sleep.
void Fence::reach(UINT64 newValue) {
    const std::lock_guard lock(mutex);
    value = newValue;
    reached.notify_all();
}

UINT64 Fence::GetCompletedValue() {
    const std::lock_guard lock(mutex);
    return value;
}

// Blocks the calling thread itself, and returns at once if the value has been reached already.
// While it sleeps the lock is given up, so that reach can get in from another thread; without such
// a call it doesn't return.
HRESULT Fence::SetEventOnCompletion(UINT64 wanted, HANDLE event) {
    if (event) refuse("events");
    std::unique_lock lock(mutex);
    reached.wait(lock, [&] { return value >= wanted; });
    return S_OK;
}

static RenderCommandListType typeOf(D3D12_COMMAND_LIST_TYPE type) {
    switch (type) {
    case D3D12_COMMAND_LIST_TYPE_DIRECT: return RenderCommandListType::DIRECT;
    case D3D12_COMMAND_LIST_TYPE_COMPUTE: return RenderCommandListType::COMPUTE;
    case D3D12_COMMAND_LIST_TYPE_COPY: return RenderCommandListType::COPY;
    default: refuse("such queue");
    }
}

// One fence serves all submissions, as each is waited for before the next can use it. Calls to one
// queue therefore have to come one after another.
CommandQueue::CommandQueue(RenderDevice& gpu, D3D12_COMMAND_LIST_TYPE type)
    : gpu(gpu), queue(gpu.createCommandQueue(typeOf(type))), fence(gpu.createCommandFence()) {}

// Takes only lists of this layer, because of the casts. The order matters: beginRun is called for
// the lists before they are submitted, in the order they were given, and endRun only once the GPU
// is done with all of them.
void CommandQueue::ExecuteCommandLists(UINT count, ID3D12CommandList* const* lists) {
    std::vector<const RenderCommandList*> commands;
    for (ID3D12CommandList* const list : std::span(lists, count)) {
        commands.push_back(static_cast<CommandList*>(list)->commands.get());
        static_cast<CommandList*>(list)->beginRun();
    }
    queue->executeCommandLists(commands.data(), count, nullptr, 0, nullptr, 0, fence.get());
    // Signal relies on this wait: it raises its fence from the CPU, which would come too early if
    // lists were still running.
    queue->waitForCommandFence(fence.get());
    for (ID3D12CommandList* const list : std::span(lists, count)) static_cast<CommandList*>(list)->endRun();
}

// The fence here is the application's, and hides the queue's own member of the same name. No GPU
// work is needed, since whatever was executed on this queue before has ended.
HRESULT CommandQueue::Signal(ID3D12Fence* fence, UINT64 value) {
    static_cast<Fence*>(fence)->reach(value);
    return S_OK;
}

// Null for the event selects the blocking way, so it is the calling thread that stops and not just
// the queue. The signal must have been given before, or come from another thread.
HRESULT CommandQueue::Wait(ID3D12Fence* fence, UINT64 value) { return fence->SetEventOnCompletion(value, nullptr); }

// The size of the data isn't looked at, so the structure behind the pointer has to be the one that
// belongs to the feature.
HRESULT Device::CheckFeatureSupport(D3D12_FEATURE feature, void* data, UINT) {
    switch (feature) {
    case D3D12_FEATURE_SHADER_MODEL: return S_OK; // the one that was asked for
    case D3D12_FEATURE_D3D12_OPTIONS:             // tables are as long here as shaders declare them
        static_cast<D3D12_FEATURE_DATA_D3D12_OPTIONS*>(data)->ResourceBindingTier = D3D12_RESOURCE_BINDING_TIER_1;
        return S_OK;
    case D3D12_FEATURE_MULTISAMPLE_QUALITY_LEVELS: {
        auto& levels = *static_cast<D3D12_FEATURE_DATA_MULTISAMPLE_QUALITY_LEVELS*>(data);
        // The number of samples serves as the flag itself: 4 samples ask for the bit of value 4.
        // The answer becomes 1 or 0 levels, and with 0 Direct3D says that the format can't be had
        // with so many samples.
        levels.NumQualityLevels = hasAny(gpu->device->getSampleCountsSupported(formatOf(levels.Format)),
                                         RenderSampleCounts(levels.SampleCount));
        return S_OK;
    }
    default: return E_INVALIDARG; // neither rays nor sample positions
    }
}

HRESULT Device::CreateCommandQueue(const D3D12_COMMAND_QUEUE_DESC* desc, REFIID, void** out) {
    return give(new CommandQueue(*gpu->device, desc->Type), out);
}

HRESULT Device::CreateCommandAllocator(D3D12_COMMAND_LIST_TYPE, REFIID, void** out) {
    return give(new CommandAllocator, out);
}

HRESULT Device::CreateCommandList(UINT, D3D12_COMMAND_LIST_TYPE type, ID3D12CommandAllocator*, ID3D12PipelineState*,
                                  REFIID, void** out) {
    return give(new CommandList(*gpu->device, type), out);
}

HRESULT Device::CreateFence(UINT64, D3D12_FENCE_FLAGS, REFIID, void** out) { return give(new Fence, out); }

namespace {

struct Blob final : Counted<RefusingD3D10Blob> {
    explicit Blob(const D3D12_ROOT_SIGNATURE_DESC& desc) { root.Attach(new RootSignature(desc)); }
    void* GetBufferPointer() override { return root.Get(); } // the real thing holds bytes
    SIZE_T GetBufferSize() override { return sizeof(RootSignature); }

    ComPtr<RootSignature> root;
};

} // namespace

// The pointer has to be the one that the blob's GetBufferPointer gave, since it is cast back to
// the object; a copy of the bytes kept elsewhere won't do. The samplers are made only here because
// serializing knows no device.
HRESULT Device::CreateRootSignature(UINT, const void* blob, SIZE_T, REFIID, void** out) {
    auto* const root = static_cast<RootSignature*>(const_cast<void*>(blob));
    root->makeSamplers(*gpu->device);
    // The blob keeps its own reference and drops it when it is released, so the caller needs
    // another one.
    root->AddRef();
    return give(root, out);
}

// Only shaders and layout are made at this point. The renderer's pipeline waits for the first
// draw, in PipelineState::get, as it also depends on topology and strides.
HRESULT Device::CreateGraphicsPipelineState(const D3D12_GRAPHICS_PIPELINE_STATE_DESC* desc, REFIID, void** out) {
    return give(new PipelineState(*gpu->device, *desc), out);
}

HRESULT Device::CreateComputePipelineState(const D3D12_COMPUTE_PIPELINE_STATE_DESC* desc, REFIID, void** out) {
    return give(new PipelineState(*gpu->device, *desc), out);
}

HRESULT Device::CreateCommittedResource(const D3D12_HEAP_PROPERTIES* heap, D3D12_HEAP_FLAGS,
                                        const D3D12_RESOURCE_DESC* desc, D3D12_RESOURCE_STATES states,
                                        const D3D12_CLEAR_VALUE*, REFIID, void** out) {
    ComPtr<Resource> resource;
    // The holder takes over the first reference, so a resource without memory is released on the
    // way out. On success Detach passes that reference on to the caller.
    resource.Attach(new Resource(*gpu->device, *desc, heap->Type, states));
    return resource->hasMemory() ? give(resource.Detach(), out) : E_OUTOFMEMORY;
}

HRESULT Device::CreateDescriptorHeap(const D3D12_DESCRIPTOR_HEAP_DESC* desc, REFIID, void** out) {
    return give(new DescriptorHeap(*desc), out);
}

// Begins a view with the contents that it looks at. The resource can't be null, as its contents
// are read at once. All the needed flags must be set on it; with the default of none the test
// passes for any resource. After a complaint the view is still made.
static Descriptor describe(ID3D12Resource* resource, D3D12_RESOURCE_FLAGS needed = D3D12_RESOURCE_FLAG_NONE) {
    Descriptor descriptor;
    const std::shared_ptr<Contents>& contents = static_cast<Resource*>(resource)->contents;
    if ((contents->desc.Flags & needed) != needed) complain("A view of a resource that wasn't made for it.");
    descriptor.contents = contents;
    return descriptor;
}

void Device::CreateRenderTargetView(ID3D12Resource* resource, const D3D12_RENDER_TARGET_VIEW_DESC*,
                                    D3D12_CPU_DESCRIPTOR_HANDLE handle) {
    at(handle) = describe(resource, D3D12_RESOURCE_FLAG_ALLOW_RENDER_TARGET);
}

void Device::CreateDepthStencilView(ID3D12Resource* resource, const D3D12_DEPTH_STENCIL_VIEW_DESC* desc,
                                    D3D12_CPU_DESCRIPTOR_HANDLE handle) {
    // Unlike the render target's, this description is read, so it can't be null. Of it only the
    // flag for read-only depth is kept.
    Descriptor descriptor = describe(resource, D3D12_RESOURCE_FLAG_ALLOW_DEPTH_STENCIL);
    descriptor.isReadOnly = desc->Flags & D3D12_DSV_FLAG_READ_ONLY_DEPTH;
    at(handle) = descriptor;
}

// The address is first turned back into a buffer and an offset in it. The size is then cut to what
// is left: 256 bytes asked for at offset 256 of a buffer of 300 give min(256, 300 - 256) = 44.
void Device::CreateConstantBufferView(const D3D12_CONSTANT_BUFFER_VIEW_DESC* desc, D3D12_CPU_DESCRIPTOR_HANDLE handle) {
    const Place place = findAddress(desc->BufferLocation);
    Descriptor descriptor;
    descriptor.contents = place.contents;
    // Whole 256 bytes are asked for, also of buffers that end before.
    descriptor.size = std::min<uint64_t>(desc->SizeInBytes, place.contents->desc.Width - place.offset);
    // With elements of 1 byte the index of the first element is the offset in bytes.
    descriptor.structuredView = {1, uint32_t(place.offset)};
    at(handle) = descriptor;
}

// Both kinds of view tell the same of a buffer.
template <class BufferView> static void addBuffer(Descriptor& descriptor, DXGI_FORMAT format, const BufferView& view) {
    // The pointer from lock is gone after this statement, so the reference holds only because the
    // caller's resource keeps the contents alive during the call.
    Contents& contents = *descriptor.contents.lock();
    // Structured views come with an unknown format and raw ones as typeless; neither has texels to
    // convert, so they get no formatted view.
    const bool isFormatted = format != DXGI_FORMAT_UNKNOWN && format != DXGI_FORMAT_R32_TYPELESS;
    const uint32_t elementSize =
        view.StructureByteStride ? view.StructureByteStride : formatPixelSize(formatOf(format));
    descriptor.size = uint64_t(view.NumElements) * elementSize;
    // FirstElement has 64 bits, which keeps the product from wrapping. With elements of 16 bytes,
    // 10 of them from the second on (first = 2) end at (2 + 10) * 16 = 192, which must not exceed
    // the buffer's width.
    if ((view.FirstElement + view.NumElements) * elementSize > contents.desc.Width)
        complain("A view beyond the end of its buffer.");
    descriptor.structuredView = {elementSize, uint32_t(view.FirstElement)};
    // This view is asked for by format alone, so where the elements start is told only by
    // structuredView.
    if (isFormatted) descriptor.formattedView = contents.getView(formatOf(format));
}

static RenderTextureView* viewOf(const Descriptor& descriptor, DXGI_FORMAT format, RenderTextureViewDimension dimension,
                                 uint32_t mipSlice, uint32_t mipLevels, uint32_t mapping) {
    Contents& contents = *descriptor.contents.lock();
    RenderFormat viewFormat = formatOf(format);
    // Direct3D reads depth through a colour format, but a Vulkan view of a depth image needs a
    // depth format: R32_FLOAT becomes D32_FLOAT, and whatever else is asked for D16_UNORM.
    if (contents.desc.Flags & D3D12_RESOURCE_FLAG_ALLOW_DEPTH_STENCIL)
        viewFormat = viewFormat == RenderFormat::R32_FLOAT ? RenderFormat::D32_FLOAT : RenderFormat::D16_UNORM;
    // Says where a channel of the result comes from. The default mapping gives each channel
    // itself, so IDENTITY; if channel 1 reads component 0, the result is R + 0. This needs R, G, B
    // and A to follow one another in RenderSwizzle.
    const auto swizzle = [&](int channel) {
        const auto source = D3D12_DECODE_SHADER_4_COMPONENT_MAPPING(channel, mapping);
        if (source == D3D12_SHADER_COMPONENT_MAPPING_FORCE_VALUE_0) return RenderSwizzle::ZERO;
        if (source == D3D12_SHADER_COMPONENT_MAPPING_FORCE_VALUE_1) return RenderSwizzle::ONE;
        return source == channel ? RenderSwizzle::IDENTITY : RenderSwizzle(source + int(RenderSwizzle::R));
    };
    return contents.getView({.format = viewFormat,
                             .dimension = dimension,
                             .mipLevels = mipLevels,
                             .mipSlice = mipSlice,
                             .componentMapping = {swizzle(0), swizzle(1), swizzle(2), swizzle(3)}});
}

void Device::CreateShaderResourceView(ID3D12Resource* resource, const D3D12_SHADER_RESOURCE_VIEW_DESC* desc,
                                      D3D12_CPU_DESCRIPTOR_HANDLE handle) {
    Descriptor descriptor = describe(resource);
    // Reads the contents through the descriptor, so describe has to come first.
    const auto addTexture = [&](RenderTextureViewDimension dimension, uint32_t mipSlice, uint32_t mipLevels) {
        descriptor.textureView =
            viewOf(descriptor, desc->Format, dimension, mipSlice, mipLevels, desc->Shader4ComponentMapping);
    };
    using enum RenderTextureViewDimension;
    switch (desc->ViewDimension) {
    case D3D12_SRV_DIMENSION_BUFFER: addBuffer(descriptor, desc->Format, desc->Buffer); break;
    case D3D12_SRV_DIMENSION_TEXTURE1D:
        addTexture(TEXTURE_1D, desc->Texture1D.MostDetailedMip, desc->Texture1D.MipLevels);
        break;
    case D3D12_SRV_DIMENSION_TEXTURE2D:
        addTexture(TEXTURE_2D, desc->Texture2D.MostDetailedMip, desc->Texture2D.MipLevels);
        break;
    case D3D12_SRV_DIMENSION_TEXTURE2DMS: addTexture(TEXTURE_2D, 0, 1); break;
    case D3D12_SRV_DIMENSION_TEXTURE3D:
        addTexture(TEXTURE_3D, desc->Texture3D.MostDetailedMip, desc->Texture3D.MipLevels);
        break;
    default: refuse("such view");
    }
    // The slot is replaced as a whole and only at the end, so nothing of an earlier view stays in
    // it.
    at(handle) = descriptor;
}

void Device::CreateUnorderedAccessView(ID3D12Resource* resource, ID3D12Resource*,
                                       const D3D12_UNORDERED_ACCESS_VIEW_DESC* desc,
                                       D3D12_CPU_DESCRIPTOR_HANDLE handle) {
    Descriptor descriptor = describe(resource, D3D12_RESOURCE_FLAG_ALLOW_UNORDERED_ACCESS);
    // An unordered access view covers a single mip level and has no mapping of its own, hence the
    // 1 and the default mapping.
    const auto addTexture = [&](RenderTextureViewDimension dimension, uint32_t mipSlice) {
        descriptor.textureView =
            viewOf(descriptor, desc->Format, dimension, mipSlice, 1, D3D12_DEFAULT_SHADER_4_COMPONENT_MAPPING);
    };
    using enum RenderTextureViewDimension;
    switch (desc->ViewDimension) {
    case D3D12_UAV_DIMENSION_BUFFER: addBuffer(descriptor, desc->Format, desc->Buffer); break;
    case D3D12_UAV_DIMENSION_TEXTURE1D: addTexture(TEXTURE_1D, desc->Texture1D.MipSlice); break;
    case D3D12_UAV_DIMENSION_TEXTURE2D: addTexture(TEXTURE_2D, desc->Texture2D.MipSlice); break;
    case D3D12_UAV_DIMENSION_TEXTURE3D: addTexture(TEXTURE_3D, desc->Texture3D.MipSlice); break;
    default: refuse("such view");
    }
    at(handle) = descriptor;
}

void Device::CreateSampler(const D3D12_SAMPLER_DESC* desc, D3D12_CPU_DESCRIPTOR_HANDLE handle) {
    Descriptor descriptor;
    descriptor.sampler = makeSampler(*gpu->device, *desc);
    at(handle) = descriptor;
}

// One structure serves all kinds of heaps, so the type makes no difference. Descriptors lie side
// by side, and both ranges must have room for count of them.
void Device::CopyDescriptorsSimple(UINT count, D3D12_CPU_DESCRIPTOR_HANDLE to, D3D12_CPU_DESCRIPTOR_HANDLE from,
                                   D3D12_DESCRIPTOR_HEAP_TYPE) {
    std::copy_n(&at(from), count, &at(to));
}

} // namespace layer

// The signature copies parameters and samplers, so the description's arrays may go afterwards. The
// blob begins with one reference, which is the caller's; the pointer for errors is left as it was.
HRESULT D3D12SerializeRootSignature(const D3D12_ROOT_SIGNATURE_DESC* desc, D3D_ROOT_SIGNATURE_VERSION, ID3DBlob** blob,
                                    ID3DBlob**) {
    *blob = new layer::Blob(*desc);
    return S_OK;
}
