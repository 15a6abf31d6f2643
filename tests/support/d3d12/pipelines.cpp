/*
 * Turns root signatures, samplers and pipeline states of Direct3D 12 into the renderer's layouts,
 * samplers and pipelines. The shaders are SPIR-V, so a PipelineState walks through their words to
 * learn which bindings and push constants they use, and joins that with the root signature to form
 * its layout. A compute pipeline is made right away. A graphics pipeline is made and kept for each
 * new Draw, because topology and vertex strides are known only when drawing. The root signature's
 * static samplers must exist before a pipeline state is built on it.
 */
#include "tests/support/d3d12/pipelines.hpp"

#include <spirv/unified1/spirv.hpp11>

#include <algorithm>
#include <optional>
#include <span>

namespace layer {

// Everything is copied, so the description may go afterwards. Constants and tables are kept apart,
// each with the number of its root parameter, by which a command list sets them. Sizes of
// constants are turned to bytes: 8 values are 32.
RootSignature::RootSignature(const D3D12_ROOT_SIGNATURE_DESC& desc)
    : staticSamplers(desc.pStaticSamplers, desc.pStaticSamplers + desc.NumStaticSamplers) {
    for (uint32_t i = 0; i < desc.NumParameters; ++i) {
        const D3D12_ROOT_PARAMETER& parameter = desc.pParameters[i];
        if (parameter.ParameterType == D3D12_ROOT_PARAMETER_TYPE_32BIT_CONSTANTS)
            constants.push_back({i, 4 * parameter.Constants.Num32BitValues, parameter.ShaderVisibility});
        else
            for (const auto& range :
                 std::span(parameter.DescriptorTable.pDescriptorRanges, parameter.DescriptorTable.NumDescriptorRanges))
                ranges.push_back({range, i});
    }
}

// Separate from the constructor, which has no device. The samplers stand in the same order as
// their descriptions, and findStaticSampler relies on that.
void RootSignature::makeSamplers(RenderDevice& gpu) {
    for (const D3D12_STATIC_SAMPLER_DESC& desc : staticSamplers) {
        // Empty braces make the border transparent black. The next two lines change it to 1, 1, 1,
        // 1 for white or 0, 0, 0, 1 for black, from which makeSampler picks the named colour
        // again.
        D3D12_SAMPLER_DESC sampler{desc.Filter,     desc.AddressU,      desc.AddressV,       desc.AddressW,
                                   desc.MipLODBias, desc.MaxAnisotropy, desc.ComparisonFunc, {},
                                   desc.MinLOD,     desc.MaxLOD};
        if (desc.BorderColor == D3D12_STATIC_BORDER_COLOR_OPAQUE_WHITE) std::ranges::fill(sampler.BorderColor, 1.0f);
        if (desc.BorderColor == D3D12_STATIC_BORDER_COLOR_OPAQUE_BLACK) sampler.BorderColor[3] = 1;
        samplers.push_back(makeSampler(gpu, sampler));
    }
}

// Finds the descriptor that a shader's binding means, in the tables that are set now. With a range
// of 4 from register 3 at offset 10, place 5 gives 5 - 3 = 2, which is below 4, and so the table's
// descriptor 12. Place 2 would wrap round to a huge number and fail the same test, so no lower
// bound is needed. Samplers have registers of their own, hence the first condition. Null means
// that no range fits or its table isn't set.
Descriptor* RootSignature::find(bool isSampler, uint32_t space, uint32_t place,
                                const std::map<uint32_t, Descriptor*>& tables) const {
    for (const Range& range : ranges)
        if ((range.RangeType == D3D12_DESCRIPTOR_RANGE_TYPE_SAMPLER) == isSampler && range.RegisterSpace == space &&
            place - range.BaseShaderRegister < range.NumDescriptors)
            if (const auto table = tables.find(range.parameter); table != tables.end())
                return table->second + range.OffsetInDescriptorsFromTableStart + place - range.BaseShaderRegister;
    return nullptr;
}

// Null tells that the sampler isn't static and has to come from a descriptor table.
const RenderSampler* RootSignature::findStaticSampler(uint32_t space, uint32_t place) const {
    for (size_t i = 0; i < staticSamplers.size(); ++i)
        if (staticSamplers[i].RegisterSpace == space && staticSamplers[i].ShaderRegister == place)
            return samplers[i].get();
    return nullptr;
}

std::unique_ptr<RenderSampler> makeSampler(RenderDevice& gpu, const D3D12_SAMPLER_DESC& desc) {
    // Direct3D packs the filters for shrinking, enlarging and mip levels into one number, which
    // the macros take apart. Anisotropic filters come out as linear in all three.
    const auto filter = [](D3D12_FILTER_TYPE type) {
        return type == D3D12_FILTER_TYPE_LINEAR ? RenderFilter::LINEAR : RenderFilter::NEAREST;
    };
    const float* const border = desc.BorderColor;
    // Address modes and comparison functions are cast by number, so the renderer's enumerations
    // have to keep Direct3D's values. Only three border colours exist: any red means white,
    // otherwise any alpha means black, and the rest is transparent.
    return gpu.createSampler({.minFilter = filter(D3D12_DECODE_MIN_FILTER(desc.Filter)),
                              .magFilter = filter(D3D12_DECODE_MAG_FILTER(desc.Filter)),
                              .mipmapMode = D3D12_DECODE_MIP_FILTER(desc.Filter) == D3D12_FILTER_TYPE_LINEAR
                                                ? RenderMipmapMode::LINEAR
                                                : RenderMipmapMode::NEAREST,
                              .addressU = RenderTextureAddressMode(desc.AddressU),
                              .addressV = RenderTextureAddressMode(desc.AddressV),
                              .addressW = RenderTextureAddressMode(desc.AddressW),
                              .mipLODBias = desc.MipLODBias,
                              .maxAnisotropy = desc.MaxAnisotropy,
                              .anisotropyEnabled = D3D12_DECODE_IS_ANISOTROPIC_FILTER(desc.Filter),
                              .comparisonFunc = RenderComparisonFunction(desc.ComparisonFunc),
                              .comparisonEnabled = D3D12_DECODE_IS_COMPARISON_FILTER(desc.Filter),
                              .borderColor = border[0] > 0   ? RenderBorderColor::OPAQUE_WHITE
                                             : border[3] > 0 ? RenderBorderColor::OPAQUE_BLACK
                                                             : RenderBorderColor::TRANSPARENT_BLACK,
                              .minLOD = desc.MinLOD,
                              .maxLOD = desc.MaxLOD});
}

namespace {

// What a shader says of itself.
struct Reflection {
    explicit Reflection(const D3D12_SHADER_BYTECODE& code);

    std::string entryPoint;
    std::map<uint32_t, std::map<uint32_t, RenderDescriptorRange>> sets; // by set and binding
    std::optional<uint32_t> constantsOffset;                            // where its push constants begin
};

// Goes once through the module and gathers decorations, types and constants, which SPIR-V puts
// before the variables that use them. So when a variable comes by, all that is known of it is in
// the maps. The code must be a valid module: lengths and numbers in it are followed without a
// check.
Reflection::Reflection(const D3D12_SHADER_BYTECODE& code) {
    const std::span words(static_cast<const uint32_t*>(code.pShaderBytecode), code.BytecodeLength / 4);
    // Points into the shader's code itself, at the instruction that made the result.
    std::map<uint32_t, const uint32_t*> made; // types and constants by their result
    std::map<uint32_t, std::map<spv::Decoration, uint32_t>> decorations;
    std::map<uint32_t, uint32_t> firstOffsets; // of records
    constexpr uint32_t headerSize = 5;
    // An instruction's first word has its length in words in the upper half and its kind in the
    // lower: 0x0004003B is 4 words of kind 59, a variable.
    for (size_t i = headerSize; i < words.size(); i += words[i] >> 16) {
        const uint32_t* const instruction = &words[i];
        const spv::Op op = spv::Op(words[i] & 0xFFFF);
        // The name is text that ends with a zero, packed into the words from the fourth on. If
        // there are several entry points, the last one stays.
        if (op == spv::Op::OpEntryPoint) entryPoint = reinterpret_cast<const char*>(&instruction[3]);
        // Some decorations have no value and are just 3 words long. They are noted with 0, so that
        // contains finds them.
        if (op == spv::Op::OpDecorate)
            decorations[instruction[1]][spv::Decoration(instruction[2])] = words[i] >> 16 > 3 ? instruction[3] : 0;
        // Keeps the smallest offset of a record's members. If they lie at 16 and 32, the record
        // begins at 16, which is how a stage shows where its part of the push constants starts.
        if (op == spv::Op::OpMemberDecorate && spv::Decoration(instruction[3]) == spv::Decoration::Offset) {
            const auto first = firstOffsets.emplace(instruction[1], instruction[4]).first;
            first->second = std::min(first->second, instruction[4]);
        }
        // The kinds of types that matter here are numbered in one row. A type has its result in
        // word 1, but a constant names its type there first and has its result in word 2.
        if (op >= spv::Op::OpTypeVoid && op <= spv::Op::OpTypeFunction) made[instruction[1]] = instruction;
        if (op == spv::Op::OpConstant || op == spv::Op::OpSpecConstant) made[instruction[2]] = instruction;
        if (op != spv::Op::OpVariable) continue;

        const auto storage = spv::StorageClass(instruction[3]);
        // A variable names a pointer type, and that names in its word 3 what it points to.
        const uint32_t* type = made[made[instruction[1]][3]]; // behind the pointer
        if (storage == spv::StorageClass::PushConstant) constantsOffset = firstOffsets[type[1]];
        const auto& own = decorations[instruction[2]];
        // Inputs, outputs, locals and push constants belong to no set and need no descriptor.
        if (!own.contains(spv::Decoration::DescriptorSet)) continue;

        RenderDescriptorRange range{.binding = own.at(spv::Decoration::Binding)};
        // Looks at the type anew with each call, because an array is replaced by its element
        // below.
        const auto kind = [&] { return spv::Op(type[0] & 0xFFFF); };
        // An array names its element in word 2 and in word 3 a constant, whose own word 3 is the
        // length. An array of 8 textures so becomes a range of type texture with count 8.
        if (kind() == spv::Op::OpTypeArray) {
            range.count = made[type[3]][3];
            type = made[type[2]];
        }
        using enum RenderDescriptorRangeType;
        // Word 7 of an image is 2 if it is used without a sampler, as storage, which is what a
        // shader can write to. For buffers there are two spellings of storage: a storage class of
        // its own, or the older BufferBlock decoration on the record. What is left over is a
        // constant buffer.
        if (kind() == spv::Op::OpTypeImage) {
            const bool isBuffer = spv::Dim(type[3]) == spv::Dim::Buffer, isWritten = type[7] == 2;
            if (isBuffer) range.type = isWritten ? READ_WRITE_FORMATTED_BUFFER : FORMATTED_BUFFER;
            else range.type = isWritten ? READ_WRITE_TEXTURE : TEXTURE;
        } else if (kind() == spv::Op::OpTypeSampler) range.type = SAMPLER;
        else if (storage == spv::StorageClass::StorageBuffer ||
                 decorations[type[1]].contains(spv::Decoration::BufferBlock))
            range.type = STRUCTURED_BUFFER;
        else range.type = CONSTANT_BUFFER;
        sets[own.at(spv::Decoration::DescriptorSet)][range.binding] = range;
    }
}

} // namespace

// Makes what both kinds of pipelines need: shaders, sets and layout. It merges what all stages say
// of themselves, then drops the root constants that nobody reads.
PipelineState::PipelineState(RenderDevice& gpu, ID3D12RootSignature* root, std::initializer_list<Stage> stages,
                             bool isCompute)
    : gpu(gpu), root(static_cast<RootSignature*>(root)), isCompute(isCompute) {
    // One for each of the root signature's constants, in the same order. A size of 0 means that no
    // stage has used it yet.
    std::vector<RenderPushConstantRange> constants(this->root->constants.size());
    std::map<uint32_t, std::map<uint32_t, RenderDescriptorRange>> found;
    for (const auto& [code, stage, visibility] : stages) {
        // Optional stages, such as geometry, come without code.
        if (!code.pShaderBytecode) continue;
        const Reflection reflection(code);
        shaders[stage] = gpu.createShader(code.pShaderBytecode, code.BytecodeLength, reflection.entryPoint.c_str(),
                                          RenderShaderFormat::SPIRV);
        // insert leaves what is there already, so if two stages use one binding, the range of the
        // earlier stage in the list counts.
        for (const auto& [set, ranges] : reflection.sets) found[set].insert(ranges.begin(), ranges.end());
        for (size_t i = 0; reflection.constantsOffset && i < constants.size(); ++i) {
            const RootSignature::Constants& parameter = this->root->constants[i];
            if (parameter.visibility != D3D12_SHADER_VISIBILITY_ALL && parameter.visibility != visibility) continue;
            RenderPushConstantRange& range = constants[i];
            // The range has to begin at the lowest offset of its stages: with 16 from one and 0
            // from the next it becomes min(16, 0) = 0. The first stage just sets it, since the
            // initial offset means nothing.
            range.offset =
                range.size ? std::min(range.offset, *reflection.constantsOffset) : *reflection.constantsOffset;
            range.size = parameter.size;
            range.stageFlags |= stage;
        }
    }
    // Must come before the erasing, which moves the indices. Afterwards entry i here still names
    // the root parameter of range i in the layout.
    for (size_t i = 0; i < constants.size(); ++i)
        if (constants[i].size) constantParameters.push_back(this->root->constants[i].parameter);
    std::erase_if(constants, [](const RenderPushConstantRange& range) { return range.size == 0; });

    // Sets are found by their index, so gaps have to be filled: if shaders use sets 0 and 2, there
    // are three, and set 1 is empty. The full size is given at once.
    sets.resize(found.empty() ? 0 : found.rbegin()->first + 1);
    std::vector<RenderDescriptorSetDesc> setDescs;
    for (uint32_t set = 0; set < sets.size(); ++set) {
        for (auto [binding, range] : found[set]) {
            // Samplers that the root signature fixes are built into the layout. The range is a
            // copy, so what the shaders reported stays unchanged.
            if (range.type == RenderDescriptorRangeType::SAMPLER && this->root->findStaticSampler(set, binding)) {
                // Each array lives in a vector of its own behind a pointer, so its data stays in
                // place as the outer list grows. The ranges in sets keep pointing there, which is
                // why it is a member.
                auto& samplers = *immutableSamplers.emplace_back(std::make_unique<std::vector<const RenderSampler*>>());
                // An array of samplers takes consecutive registers, from binding to binding +
                // count - 1.
                for (uint32_t i = 0; i < range.count; ++i)
                    samplers.push_back(this->root->findStaticSampler(set, binding + i));
                range.immutableSampler = samplers.data();
            }
            sets[set].push_back(range);
        }
        // Only now that the set is complete, because the result points into its vector, which may
        // move while it grows.
        setDescs.push_back(describeSet(set));
    }
    layout = gpu.createPipelineLayout({.pushConstantRanges = constants.data(),
                                       .pushConstantRangesCount = uint32_t(constants.size()),
                                       .descriptorSetDescs = setDescs.data(),
                                       .descriptorSetDescsCount = uint32_t(setDescs.size())});
}

// Nothing in a draw matters to compute, so its one pipeline is made here and kept under an empty
// Draw, where get looks for it.
PipelineState::PipelineState(RenderDevice& gpu, const D3D12_COMPUTE_PIPELINE_STATE_DESC& desc)
    : PipelineState(gpu, desc.pRootSignature, {{desc.CS, RenderShaderStageFlags::COMPUTE, D3D12_SHADER_VISIBILITY_ALL}},
                    true) {
    pipelines[{}] = gpu.createComputePipeline(
        {.pipelineLayout = layout.get(), .computeShader = shaders[RenderShaderStageFlags::COMPUTE].get()});
}

PipelineState::PipelineState(RenderDevice& gpu, const D3D12_GRAPHICS_PIPELINE_STATE_DESC& desc)
    : PipelineState(gpu, desc.pRootSignature,
                    {{desc.VS, RenderShaderStageFlags::VERTEX, D3D12_SHADER_VISIBILITY_VERTEX},
                     {desc.GS, RenderShaderStageFlags::GEOMETRY, D3D12_SHADER_VISIBILITY_GEOMETRY},
                     {desc.PS, RenderShaderStageFlags::PIXEL, D3D12_SHADER_VISIBILITY_PIXEL}},
                    false) {
    this->desc = desc;
    // Copying the description copies only the pointer to the caller's input elements, which may be
    // gone by the first draw. make reads this copy instead.
    elements.assign(desc.InputLayout.pInputElementDescs,
                    desc.InputLayout.pInputElementDescs + desc.InputLayout.NumElements);
}

// Points into the sets of this object, so the result is good only as long as the pipeline state
// lives.
RenderDescriptorSetDesc PipelineState::describeSet(uint32_t set) const {
    return {.descriptorRanges = sets[set].data(), .descriptorRangesCount = uint32_t(sets[set].size())};
}

// Lists may be recorded on several threads, so the lock covers both search and making; the second
// to ask for the same draw gets the first one's pipeline. The result belongs to this object.
const RenderPipeline* PipelineState::get(const Draw& draw) {
    const std::lock_guard lock(mutex);
    std::unique_ptr<RenderPipeline>& pipeline = pipelines[isCompute ? Draw() : draw];
    if (!pipeline) pipeline = make(draw);
    return pipeline.get();
}

// Direct3D leaves out some numbers before BLEND_FACTOR. Values below it are the same in the
// renderer's enumeration, and those from it on move down by the gap, so that BLEND_FACTOR itself
// lands on its namesake.
static RenderBlend blendOf(D3D12_BLEND blend) {
    constexpr int gap = D3D12_BLEND_BLEND_FACTOR - int(RenderBlend::BLEND_FACTOR);
    return RenderBlend(blend < D3D12_BLEND_BLEND_FACTOR ? int(blend) : blend - gap);
}

// A Direct3D pipeline fixes only points, lines or triangles, and the draw says whether they are a
// list or a strip. Both must agree. After a complaint the draw's topology is used all the same.
static RenderPrimitiveTopology topologyOf(D3D12_PRIMITIVE_TOPOLOGY topology, D3D12_PRIMITIVE_TOPOLOGY_TYPE type) {
    const auto of = [&](D3D12_PRIMITIVE_TOPOLOGY_TYPE right, RenderPrimitiveTopology result) {
        if (type != right) complain("A draw's topology is of another type than its pipeline's.");
        return result;
    };
    switch (topology) {
    case D3D_PRIMITIVE_TOPOLOGY_POINTLIST:
        return of(D3D12_PRIMITIVE_TOPOLOGY_TYPE_POINT, RenderPrimitiveTopology::POINT_LIST);
    case D3D_PRIMITIVE_TOPOLOGY_LINELIST:
        return of(D3D12_PRIMITIVE_TOPOLOGY_TYPE_LINE, RenderPrimitiveTopology::LINE_LIST);
    case D3D_PRIMITIVE_TOPOLOGY_TRIANGLELIST:
        return of(D3D12_PRIMITIVE_TOPOLOGY_TYPE_TRIANGLE, RenderPrimitiveTopology::TRIANGLE_LIST);
    case D3D_PRIMITIVE_TOPOLOGY_TRIANGLESTRIP:
        return of(D3D12_PRIMITIVE_TOPOLOGY_TYPE_TRIANGLE, RenderPrimitiveTopology::TRIANGLE_STRIP);
    default: refuse("such topology");
    }
}

std::unique_ptr<RenderPipeline> PipelineState::make(const Draw& draw) const {
    // Null stands for a stage that the pipeline doesn't have.
    const auto shader = [this](RenderShaderStageFlags stage) {
        const auto found = shaders.find(stage);
        return found == shaders.end() ? nullptr : found->second.get();
    };
    std::vector<RenderInputElement> inputs;
    // Several elements may read from one slot, which must be listed just once; the map sees to
    // that and sorts them.
    std::map<uint32_t, RenderInputSlot> slots;
    for (const D3D12_INPUT_ELEMENT_DESC& element : elements) {
        const bool isPerInstance = element.InputSlotClass == D3D12_INPUT_CLASSIFICATION_PER_INSTANCE_DATA;
        // The rate has to be 0 for data per vertex and 1 per instance, which is just what the bool
        // turns into.
        if (element.InstanceDataStepRate != uint32_t(isPerInstance)) refuse("such step rate");
        // Direct3D matches inputs by their names, Vulkan by numbers; all our shaders count them in this order.
        inputs.push_back({.location = uint32_t(inputs.size()),
                          .format = formatOf(element.Format),
                          .slotIndex = element.InputSlot,
                          .alignedByteOffset = element.AlignedByteOffset});
        // In Direct3D the stride comes with the vertex buffer and not with the pipeline, so it is
        // taken from the draw.
        slots[element.InputSlot] = {element.InputSlot, draw.strides[element.InputSlot],
                                    isPerInstance ? RenderInputSlotClassification::PER_INSTANCE_DATA
                                                  : RenderInputSlotClassification::PER_VERTEX_DATA};
    }
    std::vector<RenderInputSlot> slotList;
    for (const auto& [index, slot] : slots) slotList.push_back(slot);

    const D3D12_RENDER_TARGET_BLEND_DESC* const blends = desc.BlendState.RenderTarget;
    // Cull mode and comparison are cast by number, and the logic operation is shifted by one, so
    // these follow the order of the renderer's enumerations. The logic operation of the first
    // target stands for all. Slots and inputs are only pointed to, so both lists have to be
    // complete by now and live until the pipeline is created.
    RenderGraphicsPipelineDesc result{.pipelineLayout = layout.get(),
                                      .vertexShader = shader(RenderShaderStageFlags::VERTEX),
                                      .geometryShader = shader(RenderShaderStageFlags::GEOMETRY),
                                      .pixelShader = shader(RenderShaderStageFlags::PIXEL),
                                      .depthFunction = RenderComparisonFunction(desc.DepthStencilState.DepthFunc),
                                      .multisampling = {.sampleCount = desc.SampleDesc.Count},
                                      .primitiveTopology = topologyOf(draw.topology, desc.PrimitiveTopologyType),
                                      .cullMode = RenderCullMode(desc.RasterizerState.CullMode),
                                      .renderTargetCount = desc.NumRenderTargets,
                                      .logicOp = RenderLogicOperation(blends[0].LogicOp + 1),
                                      .depthTargetFormat = formatOf(desc.DSVFormat),
                                      .inputSlots = slotList.data(),
                                      .inputSlotsCount = uint32_t(slotList.size()),
                                      .inputElements = inputs.data(),
                                      .inputElementsCount = uint32_t(inputs.size()),
                                      .depthClipEnabled = bool(desc.RasterizerState.DepthClipEnable),
                                      .depthEnabled = bool(desc.DepthStencilState.DepthEnable),
                                      .depthWriteEnabled =
                                          desc.DepthStencilState.DepthWriteMask == D3D12_DEPTH_WRITE_MASK_ALL,
                                      .logicOpEnabled = bool(blends[0].LogicOpEnable),
                                      .alphaToCoverageEnabled = bool(desc.BlendState.AlphaToCoverageEnable)};
    for (uint32_t i = 0; i < desc.NumRenderTargets; ++i) {
        // Unless blending is independent, Direct3D heeds only the first target's settings and
        // applies them to all. Formats are still taken target by target.
        const D3D12_RENDER_TARGET_BLEND_DESC& blend = blends[desc.BlendState.IndependentBlendEnable ? i : 0];
        result.renderTargetFormat[i] = formatOf(desc.RTVFormats[i]);
        result.renderTargetBlend[i] = {.blendEnabled = bool(blend.BlendEnable),
                                       .srcBlend = blendOf(blend.SrcBlend),
                                       .dstBlend = blendOf(blend.DestBlend),
                                       .blendOp = RenderBlendOperation(blend.BlendOp),
                                       .srcBlendAlpha = blendOf(blend.SrcBlendAlpha),
                                       .dstBlendAlpha = blendOf(blend.DestBlendAlpha),
                                       .blendOpAlpha = RenderBlendOperation(blend.BlendOpAlpha),
                                       .renderTargetWriteMask = blend.RenderTargetWriteMask};
    }
    return gpu.createGraphicsPipeline(result);
}

} // namespace layer
