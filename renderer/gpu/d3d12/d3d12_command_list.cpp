/*
 * Records drawing, clearing, dispatching and ray tracing into a Direct3D 12 command list. Layouts,
 * constants, descriptors and vertex data go to Direct3D at once, while setPipeline only remembers
 * its pipeline until a draw, dispatch or trace needs it. What was set last is cached to avoid
 * setting it again, so the cache has to be dropped wherever Direct3D forgets the same state, above
 * all in end. Between begin and end, a layout has to be set before its push constants and
 * descriptor sets.
 */
#include "renderer/gpu/d3d12/d3d12_command_list.hpp"

#include "renderer/gpu/d3d12/d3d12_buffer.hpp"
#include "renderer/gpu/d3d12/d3d12_conversions.hpp"
#include "renderer/gpu/d3d12/d3d12_descriptor_set.hpp"
#include "renderer/gpu/d3d12/d3d12_device.hpp"
#include "renderer/gpu/d3d12/d3d12_framebuffer.hpp"
#include "renderer/gpu/d3d12/d3d12_pipeline.hpp"
#include "renderer/gpu/d3d12/d3d12_pipeline_layout.hpp"
#include "renderer/gpu/d3d12/d3d12_queue.hpp"
#include "renderer/gpu/d3d12/d3d12_result.hpp"
#include "renderer/gpu/d3d12/d3d12_texture.hpp"

#include <algorithm>
#include <span>

namespace Ulvo {

// The interface's records are Direct3D's own.
static const D3D12_RECT* rectsToD3D12(const RenderRect* rects) {
    // With equal sizes an array can be passed on without a copy. The cast also relies on both
    // having their fields in the same order.
    static_assert(sizeof(RenderRect) == sizeof(D3D12_RECT));
    return reinterpret_cast<const D3D12_RECT*>(rects);
}

D3D12CommandList::D3D12CommandList(D3D12CommandQueue* queue, RenderCommandListType type) : device(queue->device) {
    // Such a list has neither allocator nor Direct3D list, so begin must not be called on it.
    if (type == RenderCommandListType::UNKNOWN) return;
    const D3D12_COMMAND_LIST_TYPE listType = commandListTypeToD3D12(type);
    // Direct3D makes a list that is already open, but begin resets it, and only a closed list can
    // be reset. That is why it is closed right away.
    if (succeeded(device->d3d->CreateCommandAllocator(listType, IID_ID3D12CommandAllocator, &commandAllocator),
                  "CreateCommandAllocator") &&
        succeeded(device->d3d->CreateCommandList(0, listType, commandAllocator.Get(), nullptr,
                                                 IID_ID3D12GraphicsCommandList4, &d3d),
                  "CreateCommandList"))
        d3d->Close();
}

void D3D12CommandList::begin() {
    // This reuses the memory of the commands recorded before, so the GPU must have finished them.
    succeeded(commandAllocator->Reset(), "Reset");
    succeeded(d3d->Reset(commandAllocator.Get(), nullptr), "Reset");
}

void D3D12CommandList::end() {
    // This may record a command itself, so it has to come before Close.
    resetSamplePositions();
    succeeded(d3d->Close(), "Close");
    // The next Reset starts with Direct3D's default state, so nothing remembered may survive. If
    // usedPipeline did, a recording that starts with the same pipeline would skip SetPipelineState
    // and draw without one.
    activeFramebuffer = nullptr;
    activeComputePipelineLayout = activeGraphicsPipelineLayout = nullptr;
    activeComputePipeline = nullptr;
    activeGraphicsPipeline = nullptr;
    activeRaytracingPipeline = nullptr;
    usedPipeline = nullptr;
    activeTopology = D3D_PRIMITIVE_TOPOLOGY_UNDEFINED;
    hasIndices = activeSamplePositions = descriptorHeapsSet = false;
}

void D3D12CommandList::setFramebuffer(const RenderFramebuffer* framebuffer) {
    const auto* const wanted = static_cast<const D3D12Framebuffer*>(framebuffer);
    // An incomplete framebuffer counts as none, so draws and clears are skipped until another is
    // set.
    activeFramebuffer = wanted && wanted->isComplete ? wanted : nullptr;
    // The new framebuffer may have another depth texture, so the next draw or clear has to look at
    // its sample positions.
    activeSamplePositions = false;
    if (!activeFramebuffer) {
        d3d->OMSetRenderTargets(0, nullptr, FALSE, nullptr);
        return;
    }
    const auto& colors = activeFramebuffer->colorHandles;
    // FALSE says that the color handles are separate ones and not the start of one contiguous
    // range.
    d3d->OMSetRenderTargets(uint32_t(colors.size()), colors.empty() ? nullptr : colors.data(), FALSE,
                            activeFramebuffer->depthTarget ? &activeFramebuffer->depthHandle : nullptr);
}

void D3D12CommandList::setPipeline(const RenderPipeline* pipeline) {
    const auto& d3d12Pipeline = static_cast<const D3D12Pipeline&>(*pipeline);
    // A pipeline that isn't valid clears the slot of its kind. Later draws, dispatches or traces
    // are then skipped rather than run with the pipeline set before.
    const bool isValid = d3d12Pipeline.isValid();
    switch (d3d12Pipeline.type) {
    case D3D12Pipeline::Type::Compute:
        activeComputePipeline = isValid ? static_cast<const D3D12ComputePipeline*>(pipeline) : nullptr;
        break;
    case D3D12Pipeline::Type::Graphics:
        activeGraphicsPipeline = isValid ? static_cast<const D3D12GraphicsPipeline*>(pipeline) : nullptr;
        break;
    case D3D12Pipeline::Type::Raytracing:
        activeRaytracingPipeline = isValid ? static_cast<const D3D12RaytracingPipeline*>(pipeline) : nullptr;
    }
}

void D3D12CommandList::setComputePipelineLayout(const RenderPipelineLayout* pipelineLayout) {
    activeComputePipelineLayout = static_cast<const D3D12PipelineLayout*>(pipelineLayout);
    // A different root signature makes the root arguments set so far invalid, so push constants
    // and descriptor sets have to be set again after it.
    d3d->SetComputeRootSignature(activeComputePipelineLayout->rootSignature.Get());
}

void D3D12CommandList::setComputePushConstants(uint32_t rangeIndex, const void* data) {
    const RenderPushConstantRange& range = activeComputePipelineLayout->pushConstantRanges[rangeIndex];
    // Direct3D counts in values of 32 bits, so the size is rounded up: 12 bytes give 3 values, 14
    // give (14 + 3) / 4 = 4. The data must be readable up to that multiple of four. The range's
    // index also serves as root parameter index, so the root signature has to start with the push
    // constant ranges in the same order.
    d3d->SetComputeRoot32BitConstants(rangeIndex, (range.size + 3) / 4, data, 0);
}

void D3D12CommandList::setGraphicsPipelineLayout(const RenderPipelineLayout* pipelineLayout) {
    activeGraphicsPipelineLayout = static_cast<const D3D12PipelineLayout*>(pipelineLayout);
    d3d->SetGraphicsRootSignature(activeGraphicsPipelineLayout->rootSignature.Get());
}

void D3D12CommandList::setGraphicsPushConstants(uint32_t rangeIndex, const void* data) {
    const RenderPushConstantRange& range = activeGraphicsPipelineLayout->pushConstantRanges[rangeIndex];
    // The same rounding and numbering apply as for compute.
    d3d->SetGraphicsRoot32BitConstants(rangeIndex, (range.size + 3) / 4, data, 0);
}

void D3D12CommandList::bindDescriptorSet(D3D12DescriptorSet& set) {
    // Flushing happens at each bind, also when the heaps are already set.
    set.views.flush();
    set.samplers.flush();
    if (descriptorHeapsSet) return;
    // Both heaps belong to the device, so setting them once per recording is enough. They have to
    // be set before a descriptor table that points into them, which is why the callers bind first.
    ID3D12DescriptorHeap* const heaps[] = {device->viewHeap->shaderVisibleHeap.Get(),
                                           device->samplerHeap->shaderVisibleHeap.Get()};
    d3d->SetDescriptorHeaps(uint32_t(std::size(heaps)), heaps);
    descriptorHeapsSet = true;
}

void D3D12CommandList::setComputeDescriptorSet(RenderDescriptorSet* descriptorSet, uint32_t setIndex) {
    auto& set = static_cast<D3D12DescriptorSet&>(*descriptorSet);
    const D3D12PipelineLayout& layout = *activeComputePipelineLayout;
    bindDescriptorSet(set);
    // Direct3D keeps samplers in a heap of their own, so a set can take up two tables, each with
    // its own root index. A part without descriptors is left out and its root index isn't looked
    // at.
    if (!set.views.isEmpty())
        d3d->SetComputeRootDescriptorTable(layout.setViewRootIndices[setIndex], set.views.gpuHandle());
    if (!set.samplers.isEmpty())
        d3d->SetComputeRootDescriptorTable(layout.setSamplerRootIndices[setIndex], set.samplers.gpuHandle());
}

void D3D12CommandList::setGraphicsDescriptorSet(RenderDescriptorSet* descriptorSet, uint32_t setIndex) {
    auto& set = static_cast<D3D12DescriptorSet&>(*descriptorSet);
    const D3D12PipelineLayout& layout = *activeGraphicsPipelineLayout;
    bindDescriptorSet(set);
    if (!set.views.isEmpty())
        d3d->SetGraphicsRootDescriptorTable(layout.setViewRootIndices[setIndex], set.views.gpuHandle());
    if (!set.samplers.isEmpty())
        d3d->SetGraphicsRootDescriptorTable(layout.setSamplerRootIndices[setIndex], set.samplers.gpuHandle());
}

void D3D12CommandList::setIndexBuffer(const RenderIndexBufferView* view) {
    // No view and a view without a buffer both give 0. That unbinds the index buffer and makes
    // drawIndexedInstanced do nothing.
    const D3D12_GPU_VIRTUAL_ADDRESS address = view ? getAddress(view->buffer) : 0;
    hasIndices = address;
    if (!hasIndices) {
        d3d->IASetIndexBuffer(nullptr);
        return;
    }
    const D3D12_INDEX_BUFFER_VIEW indices{address, view->size, formatToD3D12(view->format)};
    d3d->IASetIndexBuffer(&indices);
}

void D3D12CommandList::setVertexBuffers(uint32_t startSlot, const RenderVertexBufferView* views, uint32_t viewCount,
                                        const RenderInputSlot* inputSlots) {
    if (!views) {
        d3d->IASetVertexBuffers(startSlot, viewCount, nullptr);
        return;
    }
    // Kept per thread so that its memory is reused from call to call.
    thread_local std::vector<D3D12_VERTEX_BUFFER_VIEW> buffers;
    buffers.clear();
    const std::span slots(inputSlots, viewCount);
    for (const RenderVertexBufferView& view : std::span(views, viewCount)) {
        // The number of views done so far gives the current slot: with startSlot 2, the second
        // view looks for the slot with index 3, wherever it stands in inputSlots. If there is none
        // the stride is 0, and every vertex reads the same data.
        const auto slot = std::ranges::find(slots, startSlot + buffers.size(), &RenderInputSlot::index);
        // Without a size the view goes on to the buffer's end, as it does with Vulkan.
        const auto* const buffer = static_cast<const D3D12Buffer*>(view.buffer.ref);
        // In a buffer of 1024 bytes, a view at offset 256 without a size gets 768.
        const uint64_t rest = buffer ? buffer->desc.size - view.buffer.offset : 0;
        buffers.push_back(
            {getAddress(view.buffer), view.size ? view.size : uint32_t(rest), slot != slots.end() ? slot->stride : 0});
    }
    d3d->IASetVertexBuffers(startSlot, viewCount, buffers.data());
}

void D3D12CommandList::setViewports(const RenderViewport* viewports, uint32_t count) {
    static_assert(sizeof(RenderViewport) == sizeof(D3D12_VIEWPORT));
    d3d->RSSetViewports(count, reinterpret_cast<const D3D12_VIEWPORT*>(viewports));
}

void D3D12CommandList::setScissors(const RenderRect* scissorRects, uint32_t count) {
    d3d->RSSetScissorRects(count, rectsToD3D12(scissorRects));
}

void D3D12CommandList::usePipeline(ID3D12PipelineState* pipeline) {
    // Graphics and compute pipelines share this cache, because either one replaces the other in
    // Direct3D.
    if (usedPipeline != pipeline) d3d->SetPipelineState(pipeline);
    usedPipeline = pipeline;
}

bool D3D12CommandList::prepareDraw() {
    if (!activeGraphicsPipeline || !activeFramebuffer) return false;
    usePipeline(activeGraphicsPipeline->d3d.Get());
    // After end the topology is undefined, so the first draw of a recording sets it.
    if (activeTopology != activeGraphicsPipeline->topology) {
        activeTopology = activeGraphicsPipeline->topology;
        d3d->IASetPrimitiveTopology(activeTopology);
    }
    applyFramebufferSamplePositions();
    return true;
}

void D3D12CommandList::drawInstanced(uint32_t vertexCountPerInstance, uint32_t instanceCount,
                                     uint32_t startVertexLocation, uint32_t startInstanceLocation) {
    if (prepareDraw())
        d3d->DrawInstanced(vertexCountPerInstance, instanceCount, startVertexLocation, startInstanceLocation);
}

void D3D12CommandList::drawIndexedInstanced(uint32_t indexCountPerInstance, uint32_t instanceCount,
                                            uint32_t startIndexLocation, int32_t baseVertexLocation,
                                            uint32_t startInstanceLocation) {
    // The indices are checked first, so a draw that is skipped changes no state.
    if (hasIndices && prepareDraw())
        d3d->DrawIndexedInstanced(indexCountPerInstance, instanceCount, startIndexLocation, baseVertexLocation,
                                  startInstanceLocation);
}

void D3D12CommandList::clearColor(uint32_t attachmentIndex, RenderColor color, const RenderRect* clearRects,
                                  uint32_t clearRectsCount) {
    if (!activeFramebuffer) return;
    applyFramebufferSamplePositions();
    // Four floats are read from color.r on, so the channels have to lie in a row. Without
    // rectangles the whole target is cleared. The index has to be below the framebuffer's number
    // of color targets.
    d3d->ClearRenderTargetView(activeFramebuffer->colorHandles[attachmentIndex], &color.r, clearRectsCount,
                               clearRectsCount ? rectsToD3D12(clearRects) : nullptr);
}

void D3D12CommandList::clearDepth(bool clearDepth, float depthValue, const RenderRect* clearRects,
                                  uint32_t clearRectsCount) {
    if (!clearDepth || !activeFramebuffer) return; // there is no stencil to clear instead
    // Direct3D wants a depth texture cleared with the sample positions that it is drawn with.
    applyFramebufferSamplePositions();
    d3d->ClearDepthStencilView(activeFramebuffer->depthHandle, D3D12_CLEAR_FLAG_DEPTH, depthValue, 0, clearRectsCount,
                               clearRectsCount ? rectsToD3D12(clearRects) : nullptr);
}

void D3D12CommandList::dispatch(uint32_t groupCountX, uint32_t groupCountY, uint32_t groupCountZ) {
    if (!activeComputePipeline) return;
    usePipeline(activeComputePipeline->d3d.Get());
    d3d->Dispatch(groupCountX, groupCountY, groupCountZ);
}

void D3D12CommandList::traceRays(uint32_t width, uint32_t height, uint32_t depth,
                                 RenderBufferReference shaderBindingTable,
                                 const RenderShaderBindingGroupsInfo& groupsInfo) {
    if (!activeRaytracingPipeline) return;
    d3d->SetPipelineState1(activeRaytracingPipeline->stateObject.Get());
    // SetPipelineState1 replaced whatever pipeline was set. Forgetting it here makes the next draw
    // or dispatch set its own again, even if it is the same as before the trace.
    usedPipeline = nullptr;
    const D3D12_GPU_VIRTUAL_ADDRESS table = getAddress(shaderBindingTable);
    const auto region = [table](const RenderShaderBindingGroupInfo& group) {
        // Offsets count from the table's start and indices in strides: offset 64, start index 2
        // and stride 32 give table + 128. The product is widened to 64 bits before it can
        // overflow.
        const D3D12_GPU_VIRTUAL_ADDRESS address = table + group.offset + uint64_t(group.startIndex) * group.stride;
        // A group without a size gets a null address, which stands for an empty table.
        return D3D12_GPU_VIRTUAL_ADDRESS_RANGE_AND_STRIDE{group.size ? address : 0, group.size, group.stride};
    };
    // The ray generation record has a size but no stride in Direct3D, so the group's stride is
    // passed as the size of that one record.
    const D3D12_DISPATCH_RAYS_DESC desc{
        // A trace starts with a single program.
        .RayGenerationShaderRecord = {region(groupsInfo.rayGen).StartAddress, groupsInfo.rayGen.stride},
        .MissShaderTable = region(groupsInfo.miss),
        .HitGroupTable = region(groupsInfo.hitGroup),
        .CallableShaderTable = region(groupsInfo.callable),
        .Width = width,
        .Height = height,
        .Depth = depth};
    d3d->DispatchRays(&desc);
}

void D3D12CommandList::applySamplePositions(const D3D12Texture& texture) {
    const RenderMultisampling& multisampling = texture.desc.multisampling;
    // Positions of another texture may still be set, so a texture without its own goes back to the
    // standard ones.
    if (!multisampling.sampleLocationsEnabled) {
        resetSamplePositions();
        return;
    }
    static_assert(sizeof(RenderMultisamplingLocation) == sizeof(D3D12_SAMPLE_POSITION));
    // There is room for as many positions as the interface can hold, and all are converted. Only
    // the first sampleCount are used, which must not exceed that number.
    D3D12_SAMPLE_POSITION positions[std::size(RenderMultisampling().sampleLocations)];
    std::ranges::transform(multisampling.sampleLocations, positions, [](const RenderMultisamplingLocation& location) {
        return D3D12_SAMPLE_POSITION{location.x, location.y};
    });
    // The 1 means that the pattern covers a single pixel and is repeated for every other.
    d3d->SetSamplePositions(multisampling.sampleCount, 1, positions);
    customSamplePositions = true;
}

void D3D12CommandList::applyFramebufferSamplePositions() {
    if (activeSamplePositions) return;
    if (activeFramebuffer->depthTarget) applySamplePositions(*activeFramebuffer->depthTarget);
    // This has to come last, since applySamplePositions can end in resetSamplePositions, which
    // clears the flag.
    activeSamplePositions = true;
}

void D3D12CommandList::resetSamplePositions() {
    if (!customSamplePositions) return;
    // Zeros and null bring back the standard positions.
    d3d->SetSamplePositions(0, 0, nullptr);
    // The framebuffer's positions are gone as well, so the next draw or clear has to set them
    // again.
    customSamplePositions = activeSamplePositions = false;
}

} // namespace Ulvo
