/*
 * Chooses a graphics adapter, opens a Direct3D 12 device on it and makes the renderer's other
 * objects from that device. The constructor offers each adapter in turn to consider, which
 * replaces the current choice when a better one passes its checks, then creates the descriptor
 * heaps that the sets share. If no adapter passes, d3d and the heaps stay null, so d3d has to be
 * checked before anything is created.
 */
#include "renderer/gpu/d3d12/d3d12_device.hpp"

#include "renderer/gpu/d3d12/d3d12_acceleration_structure.hpp"
#include "renderer/gpu/d3d12/d3d12_conversions.hpp"
#include "renderer/gpu/d3d12/d3d12_descriptor_set.hpp"
#include "renderer/gpu/d3d12/d3d12_framebuffer.hpp"
#include "renderer/gpu/d3d12/d3d12_interface.hpp"
#include "renderer/gpu/d3d12/d3d12_pipeline.hpp"
#include "renderer/gpu/d3d12/d3d12_pipeline_layout.hpp"
#include "renderer/gpu/d3d12/d3d12_pool.hpp"
#include "renderer/gpu/d3d12/d3d12_queue.hpp"
#include "renderer/gpu/d3d12/d3d12_shader.hpp"
#include "renderer/gpu/d3d12/d3d12_texture.hpp"

#include <cstdio>

namespace Ulvo {

D3D12Device::D3D12Device(D3D12Interface* interface) : interface(interface) {
    ComPtr<IDXGIAdapter1> candidate;
    // Enumeration ends with the first index that fails, which is the one past the last adapter.
    for (UINT i = 0; SUCCEEDED(interface->dxgiFactory->EnumAdapters1(i, &candidate)); ++i) consider(candidate);
    if (!d3d) {
        std::fputs("Unable to create a D3D12 device with the required features.\n", stderr);
        return;
    }

    // A command list can have one shader-visible heap of each of these two types bound at a time,
    // so all sets take their places from the same pair.
    viewHeap = std::make_unique<D3D12DescriptorHeap>(d3d.Get(), 65536, D3D12_DESCRIPTOR_HEAP_TYPE_CBV_SRV_UAV);
    samplerHeap = std::make_unique<D3D12DescriptorHeap>(d3d.Get(), 1024, D3D12_DESCRIPTOR_HEAP_TYPE_SAMPLER);
    colorTargetHeap = std::make_unique<D3D12DescriptorHeap>(d3d.Get(), 16384, D3D12_DESCRIPTOR_HEAP_TYPE_RTV);
    depthTargetHeap = std::make_unique<D3D12DescriptorHeap>(d3d.Get(), 16384, D3D12_DESCRIPTOR_HEAP_TYPE_DSV);
    if (capabilities.raytracing) {
        // These come after the device and its capabilities are settled, as their constructors are
        // handed this object.
        rtDummyGlobalLayout = std::make_unique<D3D12PipelineLayout>(this, RenderPipelineLayoutDesc{});
        rtDummyLocalLayout = std::make_unique<D3D12PipelineLayout>(this, RenderPipelineLayoutDesc{.isLocal = true});
    }
}

// Defined here, where the types of the owned objects are complete, as deleting them requires.
D3D12Device::~D3D12Device() = default;

void D3D12Device::consider(const ComPtr<IDXGIAdapter1>& candidate) {
    DXGI_ADAPTER_DESC1 adapterDesc;
    // Remote and software adapters are passed over, and of the others the one with the most
    // dedicated memory wins. Equal memory keeps the earlier one: of 8, 8 and 12 GB the first is
    // taken, the second skipped, and the third replaces the first if it passes.
    if (FAILED(candidate->GetDesc1(&adapterDesc)) ||
        adapterDesc.Flags & (DXGI_ADAPTER_FLAG_REMOTE | DXGI_ADAPTER_FLAG_SOFTWARE) ||
        (d3d && description.dedicatedVideoMemory >= adapterDesc.DedicatedVideoMemory))
        return;
    // Held apart from d3d until the checks are done, so that an adapter that fails leaves the
    // earlier choice and its description untouched.
    ComPtr<ID3D12Device8> made;
    if (FAILED(D3D12CreateDevice(candidate.Get(), D3D_FEATURE_LEVEL_11_0, IID_ID3D12Device8, &made))) return;

    const auto ask = [&](D3D12_FEATURE feature, auto& answer) {
        return made->CheckFeatureSupport(feature, &answer, sizeof answer);
    };
    // The query reads this value as the highest model asked about and overwrites it with the
    // answer.
    D3D12_FEATURE_DATA_SHADER_MODEL model{D3D_SHADER_MODEL_6_0};
    const HRESULT modelResult = ask(D3D12_FEATURE_SHADER_MODEL, model);
    if (FAILED(modelResult) && modelResult != E_INVALIDARG) return; // which an older system says of newer models
    D3D12_FEATURE_DATA_D3D12_OPTIONS options{};
    D3D12_FEATURE_DATA_D3D12_OPTIONS2 options2{};
    D3D12_FEATURE_DATA_D3D12_OPTIONS5 options5{};
    // A question the system can't answer counts as no support, so the capabilities drawn from it
    // below turn out false.
    if (FAILED(ask(D3D12_FEATURE_D3D12_OPTIONS, options))) options = {};
    if (FAILED(ask(D3D12_FEATURE_D3D12_OPTIONS2, options2))) options2 = {};
    if (FAILED(ask(D3D12_FEATURE_D3D12_OPTIONS5, options5))) options5 = {};

    d3d = made;
    const std::string name = textFromD3D12(adapterDesc.Description);
    // Replaces the whole description, so a failed driver query below can't leave the version of
    // the adapter chosen before.
    description = {.name = name.empty() ? "Unknown" : name,
                   .vendor = adapterDesc.VendorId,
                   .dedicatedVideoMemory = adapterDesc.DedicatedVideoMemory};
    LARGE_INTEGER driverVersion;
    if (SUCCEEDED(candidate->CheckInterfaceSupport(IID_IDXGIDevice, &driverVersion)))
        description.driverVersion = uint64_t(driverVersion.QuadPart);
    // State updates need a tier above 1.0, since adding to an existing state object came with 1.1.
    // HDR is preferred above 512 << 20 = 536870912 bytes, so an adapter with exactly 512 MiB
    // doesn't get it.
    capabilities = {.raytracing = options5.RaytracingTier >= D3D12_RAYTRACING_TIER_1_0,
                    .raytracingStateUpdate = options5.RaytracingTier > D3D12_RAYTRACING_TIER_1_0,
                    .sampleLocations = options2.ProgrammableSamplePositionsTier >
                                       D3D12_PROGRAMMABLE_SAMPLE_POSITIONS_TIER_NOT_SUPPORTED,
                    .descriptorIndexing = options.ResourceBindingTier >= D3D12_RESOURCE_BINDING_TIER_3,
                    .scalarBlockLayout = true,
                    .presentWait = true,
                    .maxTextureSize = D3D12_REQ_TEXTURE2D_U_OR_V_DIMENSION,
                    .preferHDR = description.dedicatedVideoMemory > 512 << 20};
}

// Asks for 1, 2, 4 and so on up to 64 samples. Each count is also its own bit in the flags, so a
// format that supports 1, 2, 4 and 8 gives 1 + 2 + 4 + 8 = 15.
RenderSampleCounts D3D12Device::getSampleCountsSupported(RenderFormat format) const {
    auto counts = RenderSampleCounts::NONE;
    for (uint32_t count = 1; count <= uint32_t(RenderSampleCounts::COUNT_64); count *= 2) {
        D3D12_FEATURE_DATA_MULTISAMPLE_QUALITY_LEVELS levels{.Format = formatToD3D12(format), .SampleCount = count};
        // The call may succeed for a count that isn't supported; zero quality levels say so.
        if (SUCCEEDED(d3d->CheckFeatureSupport(D3D12_FEATURE_MULTISAMPLE_QUALITY_LEVELS, &levels, sizeof levels)) &&
            levels.NumQualityLevels > 0)
            counts |= RenderSampleCounts(count);
    }
    return counts;
}

// The set keeps a plain pointer to this device and gives its places back to the heaps when
// destroyed, so it must go before the device does. When a heap is full the result is still a set,
// but its run there is empty and the setters for it do nothing.
std::unique_ptr<RenderDescriptorSet> D3D12Device::createDescriptorSet(const RenderDescriptorSetDesc& desc) {
    return std::make_unique<D3D12DescriptorSet>(this, desc);
}

std::unique_ptr<RenderShader> D3D12Device::createShader(const void* data, uint64_t size, const char* entryPointName,
                                                        RenderShaderFormat format) {
    return std::make_unique<D3D12Shader>(data, size, entryPointName, format);
}

// Nothing is created in Direct3D 12 yet: the sampler carries a description, from which setSampler
// writes the descriptor.
std::unique_ptr<RenderSampler> D3D12Device::createSampler(const RenderSamplerDesc& desc) {
    return std::make_unique<D3D12Sampler>(desc);
}

std::unique_ptr<RenderPipeline> D3D12Device::createComputePipeline(const RenderComputePipelineDesc& desc) {
    return std::make_unique<D3D12ComputePipeline>(this, desc);
}

std::unique_ptr<RenderPipeline> D3D12Device::createGraphicsPipeline(const RenderGraphicsPipelineDesc& desc) {
    return std::make_unique<D3D12GraphicsPipeline>(this, desc);
}

std::unique_ptr<RenderPipeline> D3D12Device::createRaytracingPipeline(const RenderRaytracingPipelineDesc& desc,
                                                                      const RenderPipeline* previousPipeline) {
    return std::make_unique<D3D12RaytracingPipeline>(this, desc, previousPipeline);
}

std::unique_ptr<RenderCommandQueue> D3D12Device::createCommandQueue(RenderCommandListType type) {
    return std::make_unique<D3D12CommandQueue>(this, type);
}

// The result isn't null even when there is no resource behind it; users look at the buffer's own
// d3d for that, and likewise for textures.
std::unique_ptr<RenderBuffer> D3D12Device::createBuffer(const RenderBufferDesc& desc) {
    return std::make_unique<D3D12Buffer>(this, desc);
}

std::unique_ptr<RenderTexture> D3D12Device::createTexture(const RenderTextureDesc& desc) {
    return std::make_unique<D3D12Texture>(this, desc);
}

std::unique_ptr<RenderAccelerationStructure>
D3D12Device::createAccelerationStructure(const RenderAccelerationStructureDesc& desc) {
    return std::make_unique<D3D12AccelerationStructure>(desc);
}

std::unique_ptr<RenderPool> D3D12Device::createPool(const RenderPoolDesc& desc) {
    return std::make_unique<D3D12Pool>(this, desc);
}

std::unique_ptr<RenderPipelineLayout> D3D12Device::createPipelineLayout(const RenderPipelineLayoutDesc& desc) {
    return std::make_unique<D3D12PipelineLayout>(this, desc);
}

std::unique_ptr<RenderCommandFence> D3D12Device::createCommandFence() {
    return std::make_unique<D3D12CommandFence>(this);
}

std::unique_ptr<RenderCommandSemaphore> D3D12Device::createCommandSemaphore() {
    return std::make_unique<D3D12CommandSemaphore>(this);
}

// Gets no device, like shaders, samplers and acceleration structures, so all it starts from is the
// description.
std::unique_ptr<RenderFramebuffer> D3D12Device::createFramebuffer(const RenderFramebufferDesc& desc) {
    return std::make_unique<D3D12Framebuffer>(desc);
}

} // namespace Ulvo
