/*
 * Prepares and records two compute passes over a frame's vertices. The first turns the loaded
 * positions, colors and texture coordinates into screen positions, shaded colors and final
 * coordinates; the second changes some of those screen positions in place. setup binds the buffers
 * and stores the constants, and dispatch only uses what setup stored, so the two have to be called
 * in pairs and in that order.
 */
#include "renderer/frame/vertex_passes.hpp"

#include "renderer/shaders/shader_library.hpp"

namespace Ulvo {

namespace {

/// Writes a set's descriptors one after the other.
class SetWriter {
public:
    explicit SetWriter(ShaderDescriptorSet& set) : set(*set.descriptorSet) {}

    // One buffer can have several views that read the same bytes in different formats: the colors
    // are bound a second time, through view 1, as normals.
    void formatted(uint32_t index, const UploadBufferPair& buffers, size_t view = 0) {
        set.setBuffer(index, buffers.defaultBuffer.get(), 0, nullptr, buffers.views[view].get());
    }
    void structured(uint32_t index, const RenderBuffer* buffer, uint32_t stride) {
        const RenderBufferStructuredView view{stride, 0};
        set.setBuffer(index, buffer, 0, &view);
    }
    template <class T> void structured(uint32_t index, const UploadedList<T>& list) {
        structured(index, list.buffers.defaultBuffer.get(), sizeof(T));
    }

private:
    RenderDescriptorSet& set;
};

template <class Constants>
void dispatchVertices(RenderWorker* worker, const ShaderRecord& shader, ShaderDescriptorSet& set,
                      const Constants& constants, uint32_t count, std::initializer_list<const OutputBuffer*> outputs,
                      RenderBarrierStages reader) {
    if (count == 0) return;
    RenderCommandList& commands = *worker->commandList;
    const auto barriers = [&](RenderBarrierStages stages, RenderBufferAccess access) {
        std::vector<RenderBufferBarrier> all;
        for (const OutputBuffer* output : outputs) all.push_back({output->buffer.get(), access});
        commands.barriers(stages, all.data(), uint32_t(all.size()), nullptr, 0);
    };
    // Makes the outputs writable and keeps this pass behind earlier users of them. The second pass
    // needs that, as it changes the screen positions that the first one has just written.
    barriers(RenderBarrierStages::COMPUTE, RenderBufferAccess::WRITE);
    commands.setPipeline(shader.pipeline.get());
    commands.setComputePipelineLayout(shader.pipelineLayout.get());
    commands.setComputePushConstants(0, &constants);
    commands.setComputeDescriptorSet(set.descriptorSet.get(), 0);
    // Rounded up to whole groups of 64, so that the last vertices aren't left out: 130 vertices
    // take 3 groups.
    commands.dispatch((count + 63) / 64, 1, 1);
    barriers(reader, RenderBufferAccess::READ);
}

} // namespace

void RSPProcessPass::setup(WorkloadDrawData& d, FrameWeights weights, const BlendedParts& blended) {
    // The buffer's written bytes tell where the new vertices begin. With 1600 bytes written, at 16
    // for a float4, and 150 positions, the pass starts at vertex 100 and does 50.
    const uint32_t first = uint32_t(d.screenPosBuffer.written / sizeof(float4));
    constants = {first, uint32_t(d.positions.count) - first, weights.previous, weights.current};
    // Counted as written before the GPU has done it, so this has to come after first is worked
    // out. Without a dispatch in between, the next setup would skip these vertices.
    d.screenPosBuffer.written = d.shadedColorBuffer.written = d.positions.count * sizeof(float4);
    d.texCoordBuffer.written = d.positions.count * sizeof(float2);

    SetWriter set(processSet);
    set.formatted(processSet.srcPos, d.positions.buffers);
    set.formatted(processSet.srcVel, d.velocities.buffers);
    set.formatted(processSet.srcTc, d.texCoords.buffers);
    set.formatted(processSet.srcCol, d.colors.buffers);
    set.formatted(processSet.srcNorm, d.colors.buffers, 1);
    set.formatted(processSet.srcViewProjIndices, d.viewProjIndices.buffers);
    set.formatted(processSet.srcWorldIndices, d.worldIndices.buffers);
    set.formatted(processSet.srcFogIndices, d.fogIndices.buffers);
    set.formatted(processSet.srcLightIndices, d.lightIndices.buffers);
    set.formatted(processSet.srcLightCounts, d.lightCounts.buffers);
    set.formatted(processSet.srcLookAtIndices, d.lookAtIndices.buffers);
    set.structured(processSet.rspViewportVector, d.rspViewports);
    set.structured(processSet.rspFogVector, d.rspFogs);
    set.structured(processSet.rspLightVector, d.rspLights);
    set.structured(processSet.rspLookAtVector, d.rspLookAts);
    set.structured(processSet.viewProjTransforms, blended.views ? d.blendedViewProjTransforms : d.viewProjTransforms);
    set.structured(processSet.worldTransforms, blended.worlds ? d.blendedWorldTransforms : d.worldTransforms);
    set.structured(processSet.dstPos, d.screenPosBuffer.buffer.get(), sizeof(float4));
    set.structured(processSet.dstTc, d.texCoordBuffer.buffer.get(), sizeof(float2));
    set.structured(processSet.dstCol, d.shadedColorBuffer.buffer.get(), sizeof(float4));

    // Counts all modifiers of the frame, not just those added since the last setup.
    modifyConstants.modifyCount = uint32_t(d.positionModifiers.count);
    SetWriter modify(modifySet);
    modify.formatted(modifySet.srcModifyPos, d.positionModifiers.buffers);
    modify.structured(modifySet.screenPos, d.screenPosBuffer.buffer.get(), sizeof(float4));
}

void RSPProcessPass::dispatch(RenderWorker* worker, const ShaderLibrary& shaders, const WorkloadDrawData& d) {
    constexpr auto graphics = RenderBarrierStages::GRAPHICS;
    // Has to come before the modifications, or it would overwrite them with the plain transformed
    // positions. When there are no new vertices, this one is left out and the second still runs.
    dispatchVertices(worker, shaders.rspProcess, processSet, constants, constants.vertexCount,
                     {&d.screenPosBuffer, &d.texCoordBuffer, &d.shadedColorBuffer}, graphics);
    dispatchVertices(worker, shaders.rspModify, modifySet, modifyConstants, modifyConstants.modifyCount,
                     {&d.screenPosBuffer}, graphics);
}

} // namespace Ulvo
