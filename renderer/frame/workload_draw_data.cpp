/*
 * Keeps the lists of vertices, draw calls and transforms that make up a frame, and sends them to
 * the GPU piece by piece. Two templates name the lists, so that clearing, counting and uploading
 * go over the same ones. For each display list, snapshotCounts fixes how far to send,
 * submitUploads sends from the last upload up to there, and markUploaded moves the start on to
 * that point. Output buffers work differently: they are only made large enough here, and the GPU
 * fills them.
 */
#include "renderer/frame/workload_draw_data.hpp"

#include <algorithm>
#include <initializer_list>

namespace Ulvo {

/// The lists that go to the GPU when the frame is submitted, with what the shaders read them as.
template <class F> void WorkloadDrawData::forEachSubmittedList(F use) {
    using enum RenderBufferFlags;
    using enum RenderFormat;
    using Formats = std::initializer_list<RenderFormat>;
    // Shaders read one 16-bit number at a time, three to a vertex: vertex 10 starts at element 30.
    use(positions, FORMATTED, Formats{R16_SINT});
    use(velocities, FORMATTED, Formats{R16_SINT});
    use(texCoords, FORMATTED | VERTEX, Formats{R32_FLOAT});
    // Two formats for the same bytes: unsigned for colours, signed for the normals of lit
    // vertices.
    use(colors, FORMATTED | STORAGE, Formats{R8_UINT, R8_SINT});
    use(viewProjIndices, FORMATTED | STORAGE, Formats{R16_UINT});
    use(worldIndices, FORMATTED | STORAGE, Formats{R16_UINT});
    use(fogIndices, FORMATTED | STORAGE, Formats{R16_UINT});
    use(lightIndices, FORMATTED | STORAGE, Formats{R16_UINT});
    use(lightCounts, FORMATTED | STORAGE, Formats{R8_UINT});
    use(lookAtIndices, FORMATTED | STORAGE, Formats{R16_UINT});
    use(faceIndices, INDEX | STORAGE, Formats{});
    use(positionModifiers, FORMATTED, Formats{R32_UINT});
    use(rdpParams, STORAGE, Formats{});
    use(renderParams, STORAGE, Formats{});
    use(rdpTiles, STORAGE, Formats{});
    use(rspViewports, STORAGE, Formats{});
    use(rspFogs, STORAGE, Formats{});
    use(rspLights, STORAGE, Formats{});
    use(rspLookAts, STORAGE, Formats{});
    use(rawPositions, VERTEX, Formats{});
    use(rawTexCoords, VERTEX, Formats{});
    use(rawColors, VERTEX, Formats{});
}

/// And those that others send, or that only need to know what is new.
template <class F> void WorkloadDrawData::forEachCountedList(F use) {
    // The unnamed auto... takes the flags and formats and drops them, so that use gets by with the
    // list alone.
    forEachSubmittedList([&](auto& list, auto...) { use(list); });
    use(viewProjTransforms);
    use(worldTransforms);
    use(gpuTiles);
    use(drawCallTiles);
    use(loadOperations);
}

void WorkloadDrawData::reset() {
    id = 0;
    endedPairCount = drawCallCount = 0;
    completed = {};
    loadOperationsSeen = 0;
    inVertexTestZ = false;
    testedFaceIndexCount = 0;
    ditherNoiseStrength = 1;
    warnings.clear();
    drawCallMarkers.clear();
    imageSnapshots.reset();
    rowSnapshots.reset();
    changedPixels.resetUsage();
    drawnImages.clear();
    transformsByAddress.clear();

    // Draws may ask for the current pair before there is one.
    framebufferPairs.clear();
    framebufferPairs.add();
    framebufferPairs.clear();

    // The marks have to go back with the contents, or the next frame's first elements would count
    // as sent already.
    forEachCountedList([](auto& list) {
        list.clear();
        list.uploaded = list.count = 0;
    });
    clipPositions.clear();
    screenPositions.clear();
    for (auto* transforms : {&viewTransforms, &projTransforms}) transforms->clear();
    for (auto* transforms : {&blendedViewProjTransforms, &blendedWorldTransforms}) transforms->clear();
    blendedTiles.clear();
    viewportOrigins.clear();
    transformGroups.clear();
    materials.clear();
    sceneLights.clear();
    for (auto* indices : {&viewProjGroupIndices, &worldGroupIndices, &worldSegmentedAddresses, &worldPhysicalAddresses,
                          &worldFirstVertices})
        indices->clear();
    // The buffers and their capacities stay for the next frame; only what they hold is forgotten.
    for (OutputBuffer* output : {&screenPosBuffer, &texCoordBuffer, &shadedColorBuffer, &testedFaceIndexBuffer})
        output->written = 0;

    // Lists that are read with the same index get their element 0 together, so that they stay
    // parallel. The zeros pushed into the group indices below refer to the default group that is
    // added here.
    rspViewports.emplace_back();
    viewportOrigins.push_back(0);
    viewTransforms.push_back(identityMatrix);
    projTransforms.push_back(identityMatrix);
    viewProjTransforms.push_back(identityMatrix);
    worldTransforms.push_back(identityMatrix);
    transformGroups.emplace_back();
    for (auto* indices : {&viewProjGroupIndices, &worldGroupIndices, &worldSegmentedAddresses, &worldPhysicalAddresses,
                          &worldFirstVertices})
        indices->push_back(0);
}

void WorkloadDrawData::begin(uint64_t frame) {
    reset();
    id = frame;
}

bool WorkloadDrawData::startFramebufferPair(uint32_t colorAddress, uint8_t fmt, uint8_t siz, uint16_t width,
                                            uint32_t depthAddress) {
    // Pairs below completed.pairs belong to earlier lists and are never used again, even when
    // empty. With 2 completed and 2 there, a third is added; if that is still empty at the next
    // call, it is taken again. An empty frame has 0 of both, so back() isn't reached without a
    // pair.
    const bool isNew = framebufferPairs.size() == completed.pairs || !framebufferPairs.back().isEmpty();
    if (isNew) framebufferPairs.add();
    FramebufferPair& pair = framebufferPairs.back();
    pair.reset();
    pair.colorAddress = colorAddress;
    pair.colorFmt = fmt;
    pair.colorSiz = siz;
    pair.colorWidth = width;
    pair.depthAddress = depthAddress;
    // The last pair is open again: if 3 had ended and the third is reused, only 2 have.
    endedPairCount = std::min(endedPairCount, uint32_t(framebufferPairs.size() - 1));
    return isNew;
}

int32_t WorkloadDrawData::currentFramebufferPairIndex() const {
    // The size becomes signed before 1 is taken off, so that an empty list gives -1, which is
    // raised to 0.
    return std::max(int32_t(framebufferPairs.size()) - 1, 0);
}

void WorkloadDrawData::markCompleted() {
    completed.pairs = endedPairCount = uint32_t(framebufferPairs.size());
    completed.tiles = uint32_t(drawCallTiles.size());
    completed.loads = uint32_t(loadOperations.size());
}

void WorkloadDrawData::snapshotCounts() {
    forEachCountedList([](auto& list) { list.count = list.size(); });
}

void WorkloadDrawData::markUploaded() {
    // Takes the count and not the size, as more may have been appended since the snapshot. With
    // 100 uploaded, 160 counted and 200 there, 100 to 159 were sent, and the next upload starts at
    // 160.
    forEachCountedList([](auto& list) { list.uploaded = list.count; });
}

void WorkloadDrawData::submitUploads(RenderWorker* worker, BufferUploader& uploader) {
    std::vector<BufferUploadJob> jobs;
    // A job has a pointer to the list's elements, so nothing may be appended between here and the
    // submit. The formats are copied into a vector, because the array behind an initializer_list
    // ends with the call of use.
    forEachSubmittedList(
        [&](auto& list, RenderBufferFlags flags, auto formats) { jobs.push_back(list.uploadJob(flags, formats)); });
    uploader.submit(worker, jobs);
}

void WorkloadDrawData::ensureOutputBuffers(RenderWorker* worker) {
    const auto ensure = [&](OutputBuffer& output, uint64_t elements, uint64_t stride, RenderBufferFlags flags) {
        // Shaders need something bound even when a frame has nothing for them.
        const uint64_t needed = std::max<uint64_t>(elements * stride, 1);
        if (output.capacity >= needed) return;
        // Half as much again, rounded up to 256 bytes, so that a growing frame doesn't need a new
        // buffer each time: 16000 bytes needed make 24064.
        const uint64_t capacity = (needed * 3 / 2 + 255) & ~uint64_t(255);
        output.buffer = worker->device->createBuffer(
            {.size = capacity, .flags = flags | RenderBufferFlags::STORAGE | RenderBufferFlags::UNORDERED_ACCESS});
        output.capacity = capacity;
        // The old buffer went with its contents when the new one was assigned, so nothing counts
        // as written any more.
        output.written = 0;
    };
    using enum RenderBufferFlags;
    ensure(screenPosBuffer, vertexCount(), sizeof(float4), VERTEX);
    ensure(texCoordBuffer, vertexCount(), sizeof(float2), VERTEX);
    ensure(shadedColorBuffer, vertexCount(), sizeof(float4), VERTEX);
    // With even one tested index there is room for every face index of the frame, not just for
    // testedFaceIndexCount.
    ensure(testedFaceIndexBuffer, testedFaceIndexCount ? faceIndices.size() : 0, sizeof(uint32_t), INDEX);
}

} // namespace Ulvo
