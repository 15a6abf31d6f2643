/*
 * Collects ranges, push constants and set descriptions in vectors, and hands out structures that
 * point into them. Descriptor indices and set numbers follow from the order of the calls alone.
 * Since a set's description is copied with its pointers, its DescriptorSetBuilder has to stay
 * unchanged while layouts are still made from it.
 */
#include "renderer/shaders/layout_builders.hpp"

namespace Ulvo {

uint32_t DescriptorSetBuilder::addRange(RenderDescriptorRangeType type, uint32_t binding, uint32_t count) {
    ranges.push_back({.type = type, .count = count, .binding = binding});
    // Indices count descriptors, not ranges or bindings: after a range of 3 that got index 0, the
    // next one gets 3.
    const uint32_t first = descriptorCount;
    descriptorCount += count;
    return first;
}

uint32_t DescriptorSetBuilder::addImmutableSamplers(uint32_t binding, std::span<const RenderSampler* const> samplers) {
    const uint32_t first = addRange(RenderDescriptorRangeType::SAMPLER, binding, uint32_t(samplers.size()));
    // The range points into the inner vector's memory, which stays in place when the outer vector
    // grows and moves its elements.
    ranges.back().immutableSampler = immutableSamplers.emplace_back(samplers.begin(), samplers.end()).data();
    return first;
}

uint32_t DescriptorSetBuilder::addBoundlessRange(RenderDescriptorRangeType type, uint32_t binding, uint32_t count) {
    // The flag applies to whichever range is last, so none may be added after this one.
    lastRangeIsBoundless = true;
    return addRange(type, binding, count);
}

RenderDescriptorSetDesc DescriptorSetBuilder::description() const {
    return {.descriptorRanges = ranges.data(),
            .descriptorRangesCount = uint32_t(ranges.size()),
            .lastRangeIsBoundless = lastRangeIsBoundless,
            .stageFlags = stages};
}

void PipelineLayoutBuilder::addPushConstant(uint32_t binding, uint32_t set, uint32_t size,
                                            RenderShaderStageFlags stages) {
    pushConstants.push_back({.binding = binding, .set = set, .size = size, .stageFlags = stages});
}

uint32_t PipelineLayoutBuilder::addDescriptorSet(const RenderDescriptorSetDesc& desc) {
    sets.push_back(desc);
    return uint32_t(sets.size() - 1);
}

std::unique_ptr<RenderPipelineLayout> PipelineLayoutBuilder::create(RenderDevice& device) const {
    return device.createPipelineLayout({.pushConstantRanges = pushConstants.data(),
                                        .pushConstantRangesCount = uint32_t(pushConstants.size()),
                                        .descriptorSetDescs = sets.data(),
                                        .descriptorSetDescsCount = uint32_t(sets.size()),
                                        .allowInputLayout = allowInputLayout});
}

} // namespace Ulvo
