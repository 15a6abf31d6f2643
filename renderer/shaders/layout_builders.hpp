/// Descriptions of descriptor sets and pipeline layouts, put together piece by piece.
#pragma once

#include "renderer/gpu/render_interface.hpp"

#include <span>

namespace Ulvo {

class DescriptorSetBuilder {
public:
    DescriptorSetBuilder() = default;
    DescriptorSetBuilder(const DescriptorSetBuilder&) = delete;
    DescriptorSetBuilder& operator=(const DescriptorSetBuilder&) = delete;

    /// All of these return the index of the new range's first descriptor in the set.
    uint32_t addRange(RenderDescriptorRangeType type, uint32_t binding, uint32_t count = 1);
    uint32_t addImmutableSamplers(uint32_t binding, std::span<const RenderSampler* const> samplers);
    /// A last range of which a set may hold fewer descriptors than `count`.
    uint32_t addBoundlessRange(RenderDescriptorRangeType type, uint32_t binding, uint32_t count);

    /// Valid until the builder changes or ends.
    RenderDescriptorSetDesc description() const;

protected:
    /// Drivers that draw on the processor go through a set's descriptors once for each stage.
    RenderShaderStageFlags stages = RenderShaderStageFlags::NONE; // all

private:
    std::vector<std::vector<const RenderSampler*>> immutableSamplers;
    std::vector<RenderDescriptorRange> ranges;
    uint32_t descriptorCount = 0;
    bool lastRangeIsBoundless = false;
};

class PipelineLayoutBuilder {
public:
    bool allowInputLayout = false; // pipelines may read vertex buffers

    void addPushConstant(uint32_t binding, uint32_t set, uint32_t size, RenderShaderStageFlags stages);
    /// Sets are numbered as they are added. What the description points to must live until the last layout is made.
    uint32_t addDescriptorSet(const RenderDescriptorSetDesc& desc);

    std::unique_ptr<RenderPipelineLayout> create(RenderDevice& device) const;

private:
    std::vector<RenderPushConstantRange> pushConstants;
    std::vector<RenderDescriptorSetDesc> sets;
};

} // namespace Ulvo
