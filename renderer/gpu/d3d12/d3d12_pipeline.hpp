/*
 * Holds compiled Direct3D 12 pipelines behind one base, whose type tag tells the three kinds
 * apart. The constructors do the work, and isValid() reports whether the object they were to make
 * is there. Compute and graphics pipelines each wrap a pipeline state, while ray tracing uses a
 * state object and finds its programs by name.
 */
#pragma once

#include "renderer/gpu/d3d12/d3d12_headers.hpp"
#include "renderer/gpu/render_interface.hpp"

#include <unordered_map>
#include <vector>

namespace Ulvo {

class D3D12CommandList;
class D3D12Device;
class D3D12PipelineLayout;

class D3D12Pipeline : public RenderPipeline {
public:
    enum class Type { Compute, Graphics, Raytracing };

    // Only ray tracing has named programs, so the other kinds answer with a default one.
    RenderPipelineProgram getProgram(const std::string&) const override { return {}; }

    const Type type;

protected:
    explicit D3D12Pipeline(Type type) : type(type) {}
};

class D3D12ComputePipeline final : public D3D12Pipeline {
public:
    D3D12ComputePipeline(D3D12Device* device, const RenderComputePipelineDesc& desc);
    bool isValid() const override { return d3d; }

    ComPtr<ID3D12PipelineState> d3d;
};

class D3D12GraphicsPipeline final : public D3D12Pipeline {
public:
    D3D12GraphicsPipeline(D3D12Device* device, const RenderGraphicsPipelineDesc& desc);
    bool isValid() const override { return d3d; }

    ComPtr<ID3D12PipelineState> d3d;
    // Kept beside the state because Direct3D 12 takes the exact topology on the command list; a
    // pipeline state fixes just its kind.
    D3D12_PRIMITIVE_TOPOLOGY topology;
};

class D3D12RaytracingPipeline final : public D3D12Pipeline {
public:
    /// Adds to the previous pipeline, if there is one and it can be added to.
    D3D12RaytracingPipeline(D3D12Device* device, const RenderRaytracingPipelineDesc& desc,
                            const RenderPipeline* previousPipeline);
    bool isValid() const override { return stateObjectProperties; }
    RenderPipelineProgram getProgram(const std::string& name) const override;

    ComPtr<ID3D12StateObject> stateObject;
    ComPtr<ID3D12StateObjectProperties> stateObjectProperties;
    // These point into the state object's memory and last only as long as it does.
    std::vector<const void*> programShaderIdentifiers; // the state object's, by program
    std::unordered_map<std::string, uint32_t> nameProgramMap;
    const D3D12PipelineLayout* pipelineLayout;
};

} // namespace Ulvo
