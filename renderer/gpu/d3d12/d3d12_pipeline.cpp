/*
 * Translates the renderer's pipeline descriptions into D3D12 pipeline states and ray-tracing state
 * objects. The small functions at the top convert enums and fetch shader code and root signatures
 * for the constructors below them. The descriptions given to D3D12 are full of pointers, so
 * whatever they point to must stay in place until the creation call returns; for ray tracing,
 * StateObjectParts sees to much of that. Constructors don't throw when creation fails, they just
 * end without the object. A ray-tracing pipeline finally numbers its programs, and those numbers
 * serve getProgram() and the shader binding table.
 */
#include "renderer/gpu/d3d12/d3d12_pipeline.hpp"

#include "renderer/gpu/d3d12/d3d12_conversions.hpp"
#include "renderer/gpu/d3d12/d3d12_device.hpp"
#include "renderer/gpu/d3d12/d3d12_pipeline_layout.hpp"
#include "renderer/gpu/d3d12/d3d12_result.hpp"
#include "renderer/gpu/d3d12/d3d12_shader.hpp"

#include <algorithm>
#include <deque>
#include <set>
#include <span>

namespace Ulvo {

// The exact topology, which D3D12 wants on the command list, not in the pipeline state; the
// graphics pipeline keeps it as a member for that.
static D3D12_PRIMITIVE_TOPOLOGY topologyToD3D12(RenderPrimitiveTopology topology) {
    switch (topology) {
    case RenderPrimitiveTopology::POINT_LIST: return D3D_PRIMITIVE_TOPOLOGY_POINTLIST;
    case RenderPrimitiveTopology::LINE_LIST: return D3D_PRIMITIVE_TOPOLOGY_LINELIST;
    case RenderPrimitiveTopology::TRIANGLE_LIST: return D3D_PRIMITIVE_TOPOLOGY_TRIANGLELIST;
    case RenderPrimitiveTopology::TRIANGLE_STRIP: return D3D_PRIMITIVE_TOPOLOGY_TRIANGLESTRIP;
    default: return D3D_PRIMITIVE_TOPOLOGY_UNDEFINED;
    }
}

// The pipeline state takes only the kind of primitive, so triangle lists and strips give the same
// value here.
static D3D12_PRIMITIVE_TOPOLOGY_TYPE topologyTypeToD3D12(RenderPrimitiveTopology topology) {
    switch (topology) {
    case RenderPrimitiveTopology::POINT_LIST: return D3D12_PRIMITIVE_TOPOLOGY_TYPE_POINT;
    case RenderPrimitiveTopology::LINE_LIST: return D3D12_PRIMITIVE_TOPOLOGY_TYPE_LINE;
    case RenderPrimitiveTopology::TRIANGLE_LIST:
    case RenderPrimitiveTopology::TRIANGLE_STRIP: return D3D12_PRIMITIVE_TOPOLOGY_TYPE_TRIANGLE;
    default: return D3D12_PRIMITIVE_TOPOLOGY_TYPE_UNDEFINED;
    }
}

// The numbers agree with D3D12's up to SRC_ALPHA_SAT, which is 11. D3D12 then jumps to 14 for
// BLEND_FACTOR, and gap makes up the difference: were BLEND_FACTOR 12 on our side, gap would be 2.
// The asserts test only the ends of the two runs, so the values between them must keep D3D12's
// order.
static D3D12_BLEND blendToD3D12(RenderBlend blend) {
    static_assert(int(RenderBlend::ZERO) == D3D12_BLEND_ZERO &&
                  int(RenderBlend::SRC_ALPHA_SAT) == D3D12_BLEND_SRC_ALPHA_SAT);
    constexpr int gap = D3D12_BLEND_BLEND_FACTOR - int(RenderBlend::BLEND_FACTOR);
    static_assert(int(RenderBlend::INV_SRC1_ALPHA) + gap == D3D12_BLEND_INV_SRC1_ALPHA);
    if (blend == RenderBlend::UNKNOWN) return D3D12_BLEND_ZERO;
    return D3D12_BLEND(int(blend) + (blend < RenderBlend::BLEND_FACTOR ? 0 : gap));
}

// The alpha channel's factors have names of their own.
static D3D12_BLEND alphaBlendToD3D12(RenderBlend blend) {
    // D3D12 refuses color factors in the alpha equation. For alpha, a color factor means the same
    // as its alpha counterpart, so SRC_COLOR becomes SRC_ALPHA.
    switch (blend) {
    case RenderBlend::SRC_COLOR: return D3D12_BLEND_SRC_ALPHA;
    case RenderBlend::INV_SRC_COLOR: return D3D12_BLEND_INV_SRC_ALPHA;
    case RenderBlend::DEST_COLOR: return D3D12_BLEND_DEST_ALPHA;
    case RenderBlend::INV_DEST_COLOR: return D3D12_BLEND_INV_DEST_ALPHA;
    case RenderBlend::SRC1_COLOR: return D3D12_BLEND_SRC1_ALPHA;
    case RenderBlend::INV_SRC1_COLOR: return D3D12_BLEND_INV_SRC1_ALPHA;
    default: return blendToD3D12(blend);
    }
}

static D3D12_BLEND_OP blendOperationToD3D12(RenderBlendOperation operation) {
    static_assert(int(RenderBlendOperation::ADD) == D3D12_BLEND_OP_ADD &&
                  int(RenderBlendOperation::MAX) == D3D12_BLEND_OP_MAX);
    return operation == RenderBlendOperation::UNKNOWN ? D3D12_BLEND_OP_ADD : D3D12_BLEND_OP(operation);
}

// D3D12 counts from 0 for CLEAR, while here UNKNOWN is set apart and CLEAR is 1, hence the
// subtraction: OR_INVERTED goes from 16 to 15. UNKNOWN must be caught first, and becomes CLEAR,
// which has no effect while logic operations are off.
static D3D12_LOGIC_OP logicOperationToD3D12(RenderLogicOperation operation) {
    static_assert(int(RenderLogicOperation::CLEAR) - 1 == D3D12_LOGIC_OP_CLEAR &&
                  int(RenderLogicOperation::OR_INVERTED) - 1 == D3D12_LOGIC_OP_OR_INVERTED);
    return operation == RenderLogicOperation::UNKNOWN ? D3D12_LOGIC_OP_CLEAR : D3D12_LOGIC_OP(uint32_t(operation) - 1);
}

// Points into the shader's own bytes without copying them, so the shader must live until the
// pipeline is created. A null shader gives an empty range, which D3D12 reads as a stage that isn't
// used.
static D3D12_SHADER_BYTECODE codeOf(const RenderShader* shader) {
    if (!shader) return {};
    const std::vector<uint8_t>& code = static_cast<const D3D12Shader*>(shader)->d3d;
    return {code.data(), code.size()};
}

// The layout must not be null. The pointer comes without a reference of its own.
static ID3D12RootSignature* rootSignatureOf(const RenderPipelineLayout* layout) {
    return static_cast<const D3D12PipelineLayout*>(layout)->rootSignature.Get();
}

// The result of the creation isn't passed on; a failure shows in d3d, which then holds no
// pipeline.
D3D12ComputePipeline::D3D12ComputePipeline(D3D12Device* device, const RenderComputePipelineDesc& desc)
    : D3D12Pipeline(Type::Compute) {
    const D3D12_COMPUTE_PIPELINE_STATE_DESC info{.pRootSignature = rootSignatureOf(desc.pipelineLayout),
                                                 .CS = codeOf(desc.computeShader)};
    succeeded(device->d3d->CreateComputePipelineState(&info, IID_ID3D12PipelineState, &d3d),
              "CreateComputePipelineState");
}

D3D12GraphicsPipeline::D3D12GraphicsPipeline(D3D12Device* device, const RenderGraphicsPipelineDesc& desc)
    : D3D12Pipeline(Type::Graphics), topology(topologyToD3D12(desc.primitiveTopology)) {
    static_assert(int(RenderCullMode::NONE) == D3D12_CULL_MODE_NONE &&
                  int(RenderCullMode::BACK) == D3D12_CULL_MODE_BACK);
    // The mode is cast straight to D3D12's enum below, so a value outside NONE to BACK ends the
    // constructor before a pipeline is made.
    if (desc.cullMode == RenderCullMode::UNKNOWN || desc.cullMode > RenderCullMode::BACK) return;

    std::vector<D3D12_INPUT_ELEMENT_DESC> elements;
    const std::span slots(desc.inputSlots, desc.inputSlotsCount);
    for (const RenderInputElement& element : std::span(desc.inputElements, desc.inputElementsCount)) {
        // Slots are found by their index field, not by their place in the array. An element whose
        // slot isn't described counts as per-vertex data.
        const auto slot = std::ranges::find(slots, element.slotIndex, &RenderInputSlot::index);
        const bool isPerInstance =
            slot != slots.end() && slot->classification == RenderInputSlotClassification::PER_INSTANCE_DATA;
        // The step rate comes from the bool: 1 moves on with each instance, and 0 is what D3D12
        // demands for per-vertex data. The semantic name is borrowed from desc.
        elements.push_back({.SemanticName = element.semanticName,
                            .SemanticIndex = element.semanticIndex,
                            .Format = formatToD3D12(element.format),
                            .InputSlot = element.slotIndex,
                            .AlignedByteOffset = element.alignedByteOffset,
                            .InputSlotClass = isPerInstance ? D3D12_INPUT_CLASSIFICATION_PER_INSTANCE_DATA
                                                            : D3D12_INPUT_CLASSIFICATION_PER_VERTEX_DATA,
                            .InstanceDataStepRate = isPerInstance});
    }

    // Fields not named here are zero, which leaves the stencil test off and makes clockwise
    // triangles front-facing. SampleMask must be set, since zero would mask out every sample. With
    // IndependentBlendEnable off, D3D12 reads only the first target's blend state.
    D3D12_GRAPHICS_PIPELINE_STATE_DESC info{
        .pRootSignature = rootSignatureOf(desc.pipelineLayout),
        .VS = codeOf(desc.vertexShader),
        .PS = codeOf(desc.pixelShader),
        .GS = codeOf(desc.geometryShader),
        // Logic operations are the same for all targets.
        .BlendState = {.AlphaToCoverageEnable = desc.alphaToCoverageEnabled,
                       .IndependentBlendEnable = desc.renderTargetCount > 1 && !desc.logicOpEnabled},
        .SampleMask = UINT_MAX,
        .RasterizerState = {.FillMode = D3D12_FILL_MODE_SOLID,
                            .CullMode = D3D12_CULL_MODE(desc.cullMode),
                            .DepthClipEnable = desc.depthClipEnabled},
        .DepthStencilState = {.DepthEnable = desc.depthEnabled,
                              .DepthWriteMask =
                                  desc.depthWriteEnabled ? D3D12_DEPTH_WRITE_MASK_ALL : D3D12_DEPTH_WRITE_MASK_ZERO,
                              .DepthFunc = comparisonToD3D12(desc.depthFunction)},
        .InputLayout = {elements.data(), uint32_t(elements.size())},
        .PrimitiveTopologyType = topologyTypeToD3D12(desc.primitiveTopology),
        .NumRenderTargets = desc.renderTargetCount,
        .DSVFormat = formatToD3D12(desc.depthTargetFormat),
        .SampleDesc = {.Count = desc.multisampling.sampleCount}};
    // D3D12 has room for 8 targets in both arrays, so renderTargetCount must not go above 8.
    for (uint32_t i = 0; i < desc.renderTargetCount; ++i) {
        const RenderBlendDesc& blend = desc.renderTargetBlend[i];
        info.RTVFormats[i] = formatToD3D12(desc.renderTargetFormat[i]);
        info.BlendState.RenderTarget[i] = {.BlendEnable = blend.blendEnabled,
                                           .LogicOpEnable = desc.logicOpEnabled,
                                           .SrcBlend = blendToD3D12(blend.srcBlend),
                                           .DestBlend = blendToD3D12(blend.dstBlend),
                                           .BlendOp = blendOperationToD3D12(blend.blendOp),
                                           .SrcBlendAlpha = alphaBlendToD3D12(blend.srcBlendAlpha),
                                           .DestBlendAlpha = alphaBlendToD3D12(blend.dstBlendAlpha),
                                           .BlendOpAlpha = blendOperationToD3D12(blend.blendOpAlpha),
                                           .LogicOp = logicOperationToD3D12(desc.logicOp),
                                           .RenderTargetWriteMask = blend.renderTargetWriteMask};
    }
    succeeded(device->d3d->CreateGraphicsPipelineState(&info, IID_ID3D12PipelineState, &d3d),
              "CreateGraphicsPipelineState");
}

namespace {

// The parts of a ray-tracing pipeline, which point to one another and so stay where they are.
class StateObjectParts {
public:
    // Copies desc to the heap, where its address stays the same, and returns the part's own
    // address for associate(). That address holds because parts never grows; there must be a free
    // place left, as count isn't checked.
    template <class Desc> const D3D12_STATE_SUBOBJECT* add(D3D12_STATE_SUBOBJECT_TYPE type, const Desc& desc) {
        const auto kept = std::make_shared<Desc>(desc);
        descriptions.push_back(kept);
        return &(parts[count++] = {type, kept.get()});
    }

    /// Says for which exports a part counts.
    void associate(const D3D12_STATE_SUBOBJECT* part, std::vector<const wchar_t*>& exports) {
        // Only the address of the names is stored, so the vector must not change or go away before
        // the state object is made.
        add(D3D12_STATE_SUBOBJECT_TYPE_SUBOBJECT_TO_EXPORTS_ASSOCIATION,
            D3D12_SUBOBJECT_TO_EXPORTS_ASSOCIATION{part, uint32_t(exports.size()), exports.data()});
    }

    // Gives a wide copy that lives as long as this object. Null stays null, which D3D12 takes as
    // no shader or no renaming.
    const wchar_t* keep(const char* name) { return name ? names.emplace_back(textToD3D12(name)).c_str() : nullptr; }

    // Creates all the places at once instead of reserving them, as add() assigns by index.
    explicit StateObjectParts(size_t capacity) : parts(capacity) {}

    // Covers only the places filled so far. The result points into this object and is good only
    // while it lives.
    D3D12_STATE_OBJECT_DESC get() const { return {D3D12_STATE_OBJECT_TYPE_RAYTRACING_PIPELINE, count, parts.data()}; }

private:
    std::vector<D3D12_STATE_SUBOBJECT> parts;
    uint32_t count = 0;
    // A shared_ptr<void> remembers how to delete the type it was made with, so descriptions of
    // different types can share one list.
    std::vector<std::shared_ptr<void>> descriptions;
    // A deque doesn't move its elements when it grows at the end. In a vector, short strings would
    // move along with their characters and leave earlier pointers dangling.
    std::deque<std::wstring> names;
};

} // namespace

// Gathers libraries, hit groups and settings as parts, makes the state object from them, then
// looks up an identifier for each program. Both desc.pipelineLayout and the device's two empty
// layouts must exist.
D3D12RaytracingPipeline::D3D12RaytracingPipeline(D3D12Device* device, const RenderRaytracingPipelineDesc& desc,
                                                 const RenderPipeline* previousPipeline)
    : D3D12Pipeline(Type::Raytracing), pipelineLayout(static_cast<const D3D12PipelineLayout*>(desc.pipelineLayout)) {
    const std::span libraries(desc.libraries, desc.librariesCount);
    const std::span hitGroups(desc.hitGroups, desc.hitGroupsCount);
    // The parts added after the hit groups: two settings with an association each make 4, and four
    // single parts make 8. With 2 libraries and 3 hit groups there is room for 13. Raise it when
    // adding another part.
    constexpr size_t otherParts = 8;
    StateObjectParts parts(libraries.size() + hitGroups.size() + otherParts);

    std::set<std::string> programs; // what can be called by name: hit groups, and shaders outside of them
    std::vector<const wchar_t*> symbolNames;
    // Each library's description points to its vector's data, and a deque keeps earlier vectors in
    // place as more are added.
    std::deque<std::vector<D3D12_EXPORT_DESC>> exports;
    for (const RenderRaytracingPipelineLibrary& library : libraries) {
        std::vector<D3D12_EXPORT_DESC>& libraryExports = exports.emplace_back();
        for (const RenderRaytracingPipelineLibrarySymbol& symbol : std::span(library.symbols, library.symbolsCount)) {
            // A symbol goes by its export name if it has one. One imported as main and exported as
            // shadowMiss gets Name shadowMiss and ExportToRename main; without an export name
            // there is nothing to rename.
            const char* const name = symbol.exportName ? symbol.exportName : symbol.importName;
            programs.insert(name);
            symbolNames.push_back(parts.keep(name));
            libraryExports.push_back({.Name = symbolNames.back(),
                                      .ExportToRename = symbol.exportName ? parts.keep(symbol.importName) : nullptr});
        }
        // Comes after the inner loop because data() may change while the vector still grows.
        parts.add(
            D3D12_STATE_SUBOBJECT_TYPE_DXIL_LIBRARY,
            D3D12_DXIL_LIBRARY_DESC{codeOf(library.shader), uint32_t(libraryExports.size()), libraryExports.data()});
    }
    for (const RenderRaytracingPipelineHitGroup& group : hitGroups) {
        // Shaders in a hit group are reached through the group and get no record of their own.
        // Erasing a name that is already gone does nothing, so groups may share a shader.
        for (const char* const used : {group.closestHitName, group.anyHitName, group.intersectionName})
            if (used) programs.erase(used);
        // An intersection shader means the group is for procedural shapes; without one D3D12 uses
        // its built-in triangle test.
        parts.add(D3D12_STATE_SUBOBJECT_TYPE_HIT_GROUP,
                  D3D12_HIT_GROUP_DESC{.HitGroupExport = parts.keep(group.hitGroupName),
                                       .Type = group.intersectionName ? D3D12_HIT_GROUP_TYPE_PROCEDURAL_PRIMITIVE
                                                                      : D3D12_HIT_GROUP_TYPE_TRIANGLES,
                                       .AnyHitShaderImport = parts.keep(group.anyHitName),
                                       .ClosestHitShaderImport = parts.keep(group.closestHitName),
                                       .IntersectionShaderImport = parts.keep(group.intersectionName)});
    }
    // A loop of its own, after all the erasing, so that no group's name can be removed by a later
    // group.
    for (const RenderRaytracingPipelineHitGroup& group : hitGroups) programs.insert(group.hitGroupName);
    std::vector<const wchar_t*> programNames;
    for (const std::string& name : programs) programNames.push_back(parts.keep(name.c_str()));

    // The payload and attribute limits go to the programs, that is, to hit groups by the group's
    // name.
    parts.associate(parts.add(D3D12_STATE_SUBOBJECT_TYPE_RAYTRACING_SHADER_CONFIG,
                              D3D12_RAYTRACING_SHADER_CONFIG{desc.maxPayloadSize, desc.maxAttributeSize}),
                    programNames);
    // Goes to every symbol, including shaders inside hit groups, which programs no longer lists.
    // This signature describes the arguments that setShaderBindingTableInfo() writes behind each
    // identifier.
    parts.associate(parts.add(D3D12_STATE_SUBOBJECT_TYPE_LOCAL_ROOT_SIGNATURE,
                              D3D12_LOCAL_ROOT_SIGNATURE{pipelineLayout->rootSignature.Get()}),
                    symbolNames);
    // Has no association, so it applies to the whole state object by default.
    parts.add(D3D12_STATE_SUBOBJECT_TYPE_GLOBAL_ROOT_SIGNATURE,
              D3D12_GLOBAL_ROOT_SIGNATURE{device->rtDummyGlobalLayout->rootSignature.Get()});
    parts.add(D3D12_STATE_SUBOBJECT_TYPE_LOCAL_ROOT_SIGNATURE, // for everything else
              D3D12_LOCAL_ROOT_SIGNATURE{device->rtDummyLocalLayout->rootSignature.Get()});
    // D3D12 extends only state objects made with this flag, so a pipeline meant as a
    // previousPipeline must itself have had stateUpdateEnabled set.
    parts.add(D3D12_STATE_SUBOBJECT_TYPE_STATE_OBJECT_CONFIG,
              D3D12_STATE_OBJECT_CONFIG{desc.stateUpdateEnabled ? D3D12_STATE_OBJECT_FLAG_ALLOW_STATE_OBJECT_ADDITIONS
                                                                : D3D12_STATE_OBJECT_FLAG_NONE});
    parts.add(D3D12_STATE_SUBOBJECT_TYPE_RAYTRACING_PIPELINE_CONFIG,
              D3D12_RAYTRACING_PIPELINE_CONFIG{desc.maxRecursionDepth});

    // Still points into parts, exports and the name lists, so all of these have to last through
    // the creation below.
    const D3D12_STATE_OBJECT_DESC info = parts.get();
    const auto* const previous = static_cast<const D3D12RaytracingPipeline*>(previousPipeline);
    // Extends the previous pipeline only if there is one and updates are on; otherwise a new
    // object is made and previousPipeline is ignored.
    const bool isMade = previous && desc.stateUpdateEnabled
                            ? succeeded(device->d3d->AddToStateObject(&info, previous->stateObject.Get(),
                                                                      IID_ID3D12StateObject, &stateObject),
                                        "AddToStateObject")
                            : succeeded(device->d3d->CreateStateObject(&info, IID_ID3D12StateObject, &stateObject),
                                        "CreateStateObject");
    // The check of isMade comes first, as stateObject can't be queried after a failure. Returning
    // here leaves the pipeline without programs.
    if (!isMade || !succeeded(stateObject->QueryInterface(IID_ID3D12StateObjectProperties, &stateObjectProperties),
                              "QueryInterface"))
        return;
    // The number is the place in programShaderIdentifiers, in the set's sorted order: hitGroup,
    // miss and raygen become 0, 1 and 2. Only names from this desc are numbered, also when
    // extending a pipeline, so numbers can differ from the previous one's. The identifiers are
    // pointers into memory of the state object and last only as long as it does.
    for (const std::string& name : programs) {
        nameProgramMap[name] = uint32_t(programShaderIdentifiers.size());
        programShaderIdentifiers.push_back(stateObjectProperties->GetShaderIdentifier(textToD3D12(name).c_str()));
    }
}

// Takes the exported name or a hit group's name. Shaders used by a hit group aren't found; an
// unknown name is reported on stderr and gives a default program.
RenderPipelineProgram D3D12RaytracingPipeline::getProgram(const std::string& name) const {
    if (const auto found = nameProgramMap.find(name); found != nameProgramMap.end()) return {found->second};
    std::fprintf(stderr, "The ray-tracing pipeline has no program called %s.\n", name.c_str());
    return {};
}

} // namespace Ulvo
