/*
 * Turns a layout description into a root signature. The constructor first adds the push constants,
 * then walks the descriptor sets, sorting each one's ranges into static samplers, a table of views
 * and a table of samplers, and noting the root index of each table. These arrays must stay put
 * until the signature is serialized, because the parameters and the description only point to
 * them. If the signature is refused, rootSignature stays null although the index vectors are
 * filled.
 */
#include "renderer/gpu/d3d12/d3d12_pipeline_layout.hpp"

#include "renderer/gpu/d3d12/d3d12_device.hpp"
#include "renderer/gpu/d3d12/d3d12_result.hpp"
#include "renderer/gpu/d3d12/d3d12_shader.hpp"

#include <deque>
#include <span>

namespace Ulvo {

// The four kinds of writable resource differ only in their views, so all are UAVs here. Whatever
// isn't listed is read through an SRV.
static D3D12_DESCRIPTOR_RANGE_TYPE rangeTypeToD3D12(RenderDescriptorRangeType type) {
    switch (type) {
    case RenderDescriptorRangeType::CONSTANT_BUFFER: return D3D12_DESCRIPTOR_RANGE_TYPE_CBV;
    case RenderDescriptorRangeType::SAMPLER: return D3D12_DESCRIPTOR_RANGE_TYPE_SAMPLER;
    case RenderDescriptorRangeType::READ_WRITE_FORMATTED_BUFFER:
    case RenderDescriptorRangeType::READ_WRITE_TEXTURE:
    case RenderDescriptorRangeType::READ_WRITE_STRUCTURED_BUFFER:
    case RenderDescriptorRangeType::READ_WRITE_BYTE_ADDRESS_BUFFER: return D3D12_DESCRIPTOR_RANGE_TYPE_UAV;
    default: return D3D12_DESCRIPTOR_RANGE_TYPE_SRV;
    }
}

// Ranges for different stages may share a register, so each is seen only where it is meant.
static D3D12_SHADER_VISIBILITY visibilityToD3D12(RenderShaderStageFlags stages) {
    // Direct3D 12 names either one stage or all of them, so a mix such as VERTEX and PIXEL matches
    // no case and becomes ALL.
    switch (stages) {
    case RenderShaderStageFlags::VERTEX: return D3D12_SHADER_VISIBILITY_VERTEX;
    case RenderShaderStageFlags::GEOMETRY: return D3D12_SHADER_VISIBILITY_GEOMETRY;
    case RenderShaderStageFlags::PIXEL: return D3D12_SHADER_VISIBILITY_PIXEL;
    default: return D3D12_SHADER_VISIBILITY_ALL;
    }
}

namespace {

// A table under construction. Each range starts where the one before it ends.
struct Table {
    std::vector<D3D12_DESCRIPTOR_RANGE> ranges;
    uint32_t size = 0;

    // The size so far is the next range's offset: counts of 2 and 3 give offsets 0 and 2, and a
    // size of 5. A boundless range is unlimited in the signature but adds just its count, so it
    // has to be the last in its table.
    void add(const RenderDescriptorRange& range, uint32_t set, bool isBoundless) {
        ranges.push_back({.RangeType = rangeTypeToD3D12(range.type),
                          .NumDescriptors = isBoundless ? UINT_MAX : range.count,
                          .BaseShaderRegister = range.binding,
                          .RegisterSpace = set,
                          .OffsetInDescriptorsFromTableStart = size});
        size += range.count;
    }
};

} // namespace

D3D12PipelineLayout::D3D12PipelineLayout(D3D12Device* device, const RenderPipelineLayoutDesc& desc)
    : pushConstantRanges(desc.pushConstantRanges, desc.pushConstantRanges + desc.pushConstantRangesCount) {
    std::vector<D3D12_ROOT_PARAMETER> parameters;
    // Range i becomes root parameter i. Sizes are in bytes and round up to whole 32-bit values: 10
    // bytes give (10 + 3) / 4 = 3.
    for (const RenderPushConstantRange& range : pushConstantRanges)
        parameters.push_back({.ParameterType = D3D12_ROOT_PARAMETER_TYPE_32BIT_CONSTANTS,
                              .Constants = {.ShaderRegister = range.binding,
                                            .RegisterSpace = range.set,
                                            .Num32BitValues = (range.size + 3) / 4},
                              .ShaderVisibility = visibilityToD3D12(range.stageFlags)});

    std::vector<D3D12_STATIC_SAMPLER_DESC> staticSamplers;
    std::deque<Table> tables; // whose ranges stay where the parameters point to
    const auto addTable = [&](std::vector<uint32_t>& rootIndices, Table&& table) {
        // Noted even when there is no table, so that both vectors stay indexed by set. The number
        // then belongs to whichever parameter comes next, and mustn't be used for that set.
        rootIndices.push_back(uint32_t(parameters.size()));
        if (table.ranges.empty()) return;
        const Table& kept = tables.emplace_back(std::move(table));
        parameters.push_back({.ParameterType = D3D12_ROOT_PARAMETER_TYPE_DESCRIPTOR_TABLE,
                              .DescriptorTable = {uint32_t(kept.ranges.size()), kept.ranges.data()},
                              .ShaderVisibility = D3D12_SHADER_VISIBILITY_ALL});
    };
    uint32_t setIndex = 0;
    for (const RenderDescriptorSetDesc& set : std::span(desc.descriptorSetDescs, desc.descriptorSetDescsCount)) {
        // Samplers live in a descriptor heap of their own, and a table can't mix them with views.
        Table views, samplers;
        const std::span ranges(set.descriptorRanges, set.descriptorRangesCount);
        for (const RenderDescriptorRange& range : ranges) {
            // An immutable sampler is built into the signature and takes a register but no place
            // in a table: a range at binding 3 with a count of 2 fills registers 3 and 4 of the
            // set's space.
            for (uint32_t i = 0; range.immutableSampler && i < range.count; ++i)
                staticSamplers.push_back(static_cast<const D3D12Sampler*>(range.immutableSampler[i])
                                             ->describeStatic(range.binding + i, setIndex));
            if (range.immutableSampler) continue;
            // Compared by address, which works because the loop variable is a reference into the
            // same span.
            const bool isBoundless = set.lastRangeIsBoundless && &range == &ranges.back();
            (range.type == RenderDescriptorRangeType::SAMPLER ? samplers : views).add(range, setIndex, isBoundless);
        }
        addTable(setViewRootIndices, std::move(views));
        addTable(setSamplerRootIndices, std::move(samplers));
        ++setIndex;
    }
    rootCount = uint32_t(parameters.size());

    D3D12_ROOT_SIGNATURE_FLAGS flags = D3D12_ROOT_SIGNATURE_FLAG_NONE;
    if (desc.isLocal) flags |= D3D12_ROOT_SIGNATURE_FLAG_LOCAL_ROOT_SIGNATURE;
    if (desc.allowInputLayout) flags |= D3D12_ROOT_SIGNATURE_FLAG_ALLOW_INPUT_ASSEMBLER_INPUT_LAYOUT;
    const D3D12_ROOT_SIGNATURE_DESC rootDesc{.NumParameters = rootCount,
                                             .pParameters = parameters.empty() ? nullptr : parameters.data(),
                                             .NumStaticSamplers = uint32_t(staticSamplers.size()),
                                             .pStaticSamplers =
                                                 staticSamplers.empty() ? nullptr : staticSamplers.data(),
                                             .Flags = flags};
    ComPtr<ID3DBlob> blob, error;
    if (FAILED(D3D12SerializeRootSignature(&rootDesc, D3D_ROOT_SIGNATURE_VERSION_1_0, &blob, &error))) {
        if (error) std::fprintf(stderr, "%s\n", static_cast<const char*>(error->GetBufferPointer()));
        return;
    }
    succeeded(device->d3d->CreateRootSignature(0, blob->GetBufferPointer(), blob->GetBufferSize(),
                                               IID_ID3D12RootSignature, &rootSignature),
              "CreateRootSignature");
}

} // namespace Ulvo
