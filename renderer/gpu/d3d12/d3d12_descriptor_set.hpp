#pragma once

#include "renderer/gpu/d3d12/d3d12_descriptor_heap.hpp"
#include "renderer/gpu/render_interface.hpp"

#include <vector>

namespace Ulvo {

class D3D12Device;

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

private:
    /// The interface counts descriptors through all ranges. Each kind of heap counts its own, and samplers that belong
    /// to the layout are in none.
    struct Descriptor {
        RenderDescriptorRangeType type;
        uint32_t slot;
    };
    struct Contents {
        explicit Contents(const RenderDescriptorSetDesc& desc);

        std::vector<Descriptor> descriptors; // of a boundless range the first one
        uint32_t viewCount = 0;
        uint32_t samplerCount = 0;
    };
    Descriptor find(uint32_t descriptorIndex) const;

    const Contents contents;

public:
    D3D12DescriptorRun views;
    D3D12DescriptorRun samplers;
};

} // namespace Ulvo
