#pragma once

#include "renderer/gpu/d3d12/d3d12_descriptor_heap.hpp"
#include "renderer/gpu/render_interface.hpp"

#include <vector>

namespace Ulvo {

class D3D12Device;

/// Where a set's descriptors stand. The interface counts them through all ranges; each kind of heap counts its own, and
/// samplers that belong to the layout are in none.
class D3D12DescriptorPlaces {
public:
    explicit D3D12DescriptorPlaces(const RenderDescriptorSetDesc& desc);

    struct Place {
        RenderDescriptorRangeType type; // UNKNOWN when there is none
        uint32_t slot;
    };
    Place find(uint32_t descriptorIndex) const;

    uint32_t viewCount = 0;
    uint32_t samplerCount = 0;

private:
    std::vector<Place> places; // of a boundless range the first one
};

/// Written before it's bound, not while a list that binds it runs.
class D3D12DescriptorSet final : public RenderDescriptorSet {
public:
    D3D12DescriptorSet(D3D12Device* device, const RenderDescriptorSetDesc& desc);

    void setBuffer(uint32_t descriptorIndex, const RenderBuffer* buffer, uint64_t bufferSize,
                   const RenderBufferStructuredView* structuredView,
                   const RenderBufferFormattedView* formattedView) override;
    void setTexture(uint32_t descriptorIndex, const RenderTexture* texture, RenderTextureLayout layout,
                    const RenderTextureView* textureView) override;
    void setSampler(uint32_t descriptorIndex, const RenderSampler* sampler) override;
    void setAccelerationStructure(uint32_t descriptorIndex,
                                  const RenderAccelerationStructure* accelerationStructure) override;

    D3D12Device* device;
    const D3D12DescriptorPlaces places;
    D3D12DescriptorRun views;
    D3D12DescriptorRun samplers;
};

} // namespace Ulvo
