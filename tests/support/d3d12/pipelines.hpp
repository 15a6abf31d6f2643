/// Root signatures and pipelines. Which resources a pipeline has, and of what kind, stands in its shaders; where they
/// are found, in the root signature.
#pragma once

#include "tests/support/d3d12/resources.hpp"

#include <array>
#include <map>

namespace layer {

struct RootSignature final : Counted<RefusingD3D12RootSignature> {
    explicit RootSignature(const D3D12_ROOT_SIGNATURE_DESC& desc);
    void makeSamplers(RenderDevice& gpu);

    /// The descriptor of a register, among the tables that are set; null when there is none.
    Descriptor* find(bool isSampler, uint32_t space, uint32_t place,
                     const std::map<uint32_t, Descriptor*>& tables) const;
    const RenderSampler* findStaticSampler(uint32_t space, uint32_t place) const;

    struct Range : D3D12_DESCRIPTOR_RANGE {
        uint32_t parameter;
    };
    struct Constants {
        uint32_t parameter;
        uint32_t size; // bytes
        D3D12_SHADER_VISIBILITY visibility;
    };
    std::vector<Range> ranges;
    std::vector<Constants> constants;

private:
    std::vector<D3D12_STATIC_SAMPLER_DESC> staticSamplers;
    std::vector<std::unique_ptr<RenderSampler>> samplers; // the same
};

std::unique_ptr<RenderSampler> makeSampler(RenderDevice& gpu, const D3D12_SAMPLER_DESC& desc);

struct PipelineState final : Counted<RefusingD3D12PipelineState> {
    /// What else Vulkan wants to know of a draw before it makes a pipeline.
    struct Draw {
        std::array<uint32_t, D3D12_IA_VERTEX_INPUT_RESOURCE_SLOT_COUNT> strides{};
        D3D12_PRIMITIVE_TOPOLOGY topology = D3D_PRIMITIVE_TOPOLOGY_UNDEFINED;

        auto operator<=>(const Draw&) const = default;
    };

    PipelineState(RenderDevice& gpu, const D3D12_COMPUTE_PIPELINE_STATE_DESC& desc);
    PipelineState(RenderDevice& gpu, const D3D12_GRAPHICS_PIPELINE_STATE_DESC& desc);

    /// The descriptors of each set, in the order of their bindings.
    RenderDescriptorSetDesc describeSet(uint32_t set) const;
    const RenderPipeline* get(const Draw& draw); // for compute it's always the same

    RenderDevice& gpu;
    const ComPtr<RootSignature> root;
    const bool isCompute;
    std::vector<std::vector<RenderDescriptorRange>> sets;
    std::vector<uint32_t> constantParameters; // of the root signature, for each range of push constants
    std::unique_ptr<RenderPipelineLayout> layout;

private:
    struct Stage {
        D3D12_SHADER_BYTECODE code;
        RenderShaderStageFlags stage;
        D3D12_SHADER_VISIBILITY visibility;
    };
    PipelineState(RenderDevice& gpu, ID3D12RootSignature* root, std::initializer_list<Stage> stages, bool isCompute);
    std::unique_ptr<RenderPipeline> make(const Draw& draw) const;

    std::map<RenderShaderStageFlags, std::unique_ptr<RenderShader>> shaders;
    std::vector<std::unique_ptr<std::vector<const RenderSampler*>>> immutableSamplers; // that the sets point to
    D3D12_GRAPHICS_PIPELINE_STATE_DESC desc{};
    std::vector<D3D12_INPUT_ELEMENT_DESC> elements;
    std::mutex mutex;
    std::map<Draw, std::unique_ptr<RenderPipeline>> pipelines;
};

} // namespace layer
