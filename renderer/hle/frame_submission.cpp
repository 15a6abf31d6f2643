/*
 * Each full sync of the state ends a list and runs submitList, which settles the list's tiles,
 * numbers its draw calls, derives their flags and resolves their textures. Where a texture may
 * show what the frame drew, earlier pairs are first drawn into console memory. The steps start at
 * the counters in data.completed, so a frame can grow by several lists without one being completed
 * twice. handOver draws and uploads what is left, fills in the record, passes it to the workload
 * thread and moves recording to the next ring entry. setup has to run before lists are resolved,
 * as it makes the renderer.
 */
#include "renderer/hle/frame_submission.hpp"

#include <algorithm>
#include <bit>
#include <cmath>
#include <string>
#include <utility>

#include "renderer/frame/frame_renderer.hpp"
#include "renderer/frame/workload_queue.hpp"
#include "renderer/hle/render_flags.hpp"
#include "renderer/shaders/raster_shader_cache.hpp"
#include "renderer/textures/texture_cache.hpp"

namespace Ulvo {

FrameSubmission::FrameSubmission(State& s) : state(s), core(s.core) {
    // The callback keeps this object's address, so the destructor takes it back before the object
    // goes.
    state.onFullSync = [this] { submitList(); };
}

FrameSubmission::~FrameSubmission() { state.onFullSync = nullptr; }

void FrameSubmission::setup() {
    frameRenderer = std::make_unique<FrameRenderer>(FrameRendererBindings{
        .worker = core.framebufferGraphicsWorker,
        .shaders = core.shaderLibrary,
        .rasterShaders = core.rasterShaderCache,
        .textureCache = core.textureCache,
        .images = &state.resourceMaps,
        .targets = &state.renderTargetManager,
        .drawsAfter = core.sharedResources ? core.sharedResources->drawsAfter(*core.device) : nullptr});
    state.renderTargetManager.setHighPrecisionColor(core.shaderLibrary->usesHDR);
    updateMultisampling();
}

void FrameSubmission::updateMultisampling() {
    const RenderMultisampling multisampling =
        makeMultisampling(core.userConfig->msaaSampleCount(), core.device->getCapabilities().sampleLocations);
    // The renderer has to let go of its targets before the manager destroys them.
    frameRenderer->forgetTargets();
    state.renderTargetManager.destroyAll();
    state.renderTargetManager.setMultisampling(multisampling);
    // Sample counts are powers of two, so the number of trailing zeros is the logarithm: 4 samples
    // give 2.
    sampleCountShift = uint32_t(std::countr_zero(multisampling.sampleCount));
    if (workloadId != 0) updateHeldFrame();
}

/// A paused game's last frame is drawn once more, and its states say how many samples there are.
void FrameSubmission::updateHeldFrame() {
    // The sample count takes the bits from SampleCountShift upwards, so this mask keeps the flags
    // below it.
    constexpr uint32_t others = (1u << RenderFlag::SampleCountShift) - 1;
    const auto update = [this](RenderParams& params) {
        params.flags = (params.flags & others) | sampleCountShift << RenderFlag::SampleCountShift;
    };
    // This changes a record that was handed over already, so the workload thread must not be using
    // it.
    WorkloadDrawData& data = core.workloadQueue->ring.previous().drawData;
    for (FramebufferPair& pair : data.framebufferPairs)
        for (Projection& projection : pair.projections)
            for (DrawCall& call : projection.drawCalls) update(call.renderParams);
    std::ranges::for_each(data.renderParams, update);

    // Starting again at 0 marks the whole list as not uploaded, since old entries have changed.
    // Only the first uploader gets work, so carryOut is given just that one.
    data.renderParams.uploaded = 0;
    core.uploaders[0]->submit(core.framebufferGraphicsWorker,
                              {data.renderParams.uploadJob(RenderBufferFlags::STORAGE)});
    carryOut(std::span(core.uploaders).first(1));
    data.renderParams.uploaded = data.renderParams.count;
}

void FrameSubmission::submitList() {
    // The order matters: endList closes the last call and pair, the tiles are settled before
    // completeDrawCalls derives flags from them, and markCompleted comes after resolveTextures,
    // which still starts at the old counters.
    state.endList();
    checkTextureTiles();
    completeDrawCalls();
    WorkloadDrawData& data = state.drawData();
    if (state.ditherNoiseStrength != 1) data.ditherNoiseStrength = state.ditherNoiseStrength;
    if (core.workloadQueue) resolveTextures();
    data.markCompleted();
    state.resetDrawCall(); // its tiles and loads are complete
    textureDumper.writeList();
    // The pairs of all the frame's lists are counted, so a list without draws doesn't close a
    // frame that an earlier one opened.
    frameOpen = !data.framebufferPairs.empty();
    if (state.refreshRateOverride != State::NoRefreshRate) frameRefreshRate = state.refreshRateOverride;
    state.clearExtendedCommandByte();
    state.resetTaskOverrides();
}

/// Texels along one axis that a draw can reach, when it samples from `least` to `greatest`.
static int32_t sampledSize(int32_t least, int32_t greatest, uint8_t shift, uint16_t upper, uint16_t lower, uint8_t mask,
                           uint8_t clampMirror) {
    // When the least lies above the greatest there is no sampled range, and only clamp and mask
    // bound the result.
    int32_t low = INT32_MIN, high = INT32_MAX;
    if (least <= greatest) {
        const float factor = TileDescriptor::shiftFactor(shift);
        low = truncateToInt(float(least) * factor) - upper / 4;
        high = truncateToInt(std::ceil(float(greatest) * factor)) - upper / 4;
    }
    if (mask == 0 || clampMirror & TileDescriptor::Clamp) {
        low = std::max(low, 0);
        high = std::min(high, (int32_t(lower) - upper + 4) >> 2);
    }
    if (mask == 0) return high;
    // A negative position repeats from the far end, so the whole mask size is needed: with a mask
    // of 5 and plain wrapping, texel -1 is texel 31. A range from 0 to 20 gives min(32, 20) = 20.
    return low < 0 ? 1 << mask : std::min(1 << mask, high);
}

/// Settles which tiles fit what they show, now that it is known where the draws sample them.
void FrameSubmission::checkTextureTiles() {
    const bool warns = core.userConfig->developerMode;
    WorkloadDrawData& data = state.drawData();
    const auto warn = [&](size_t index, const char* text) {
        data.warnings.push_back(
            {Warning::Kind::TextureTile, "Texture tile #" + std::to_string(index) + ": " + text, uint32_t(index)});
    };
    for (size_t i = data.completed.tiles; i < data.drawCallTiles.size(); ++i) {
        DrawCallTile& tile = data.drawCallTiles[i];
        const TileDescriptor& t = tile.tile;
        if (!tile.valid) continue;
        if (warns && (t.masks == 0 || t.cms & TileDescriptor::Clamp) && t.lrs < t.uls)
            warn(i, "The tile uses horizontal clamp, but the left coordinate is a higher value than the right "
                    "coordinate. Only one column of pixels can be used.");
        if (warns && (t.maskt == 0 || t.cmt & TileDescriptor::Clamp) && t.lrt < t.ult)
            warn(i, "The tile uses vertical clamp, but the top coordinate is a higher value than the bottom "
                    "coordinate. Only one row of pixels can be used.");
        if (!tile.fromFramebuffer && !tile.exceedsTMEM) continue;

        const int32_t width = sampledSize(tile.minS, tile.maxS, t.shifts, t.uls, t.lrs, t.masks, t.cms);
        const int32_t height = sampledSize(tile.minT, tile.maxT, t.shiftt, t.ult, t.lrt, t.maskt, t.cmt);
        if (tile.fromFramebuffer) {
            // A copy that covers the sampled range is used in place of TMEM, so the limit of TMEM
            // no longer counts. Otherwise the copy is given up and the tile is checked like the
            // others.
            if (width <= tile.framebufferWidth && height <= tile.framebufferHeight) tile.exceedsTMEM = false;
            else tile.useTMEMInstead();
        }
        if (!tile.exceedsTMEM) continue;
        // tileExtent gives large extents for a big mask or distant corners. The sampled size
        // replaces them, and the tile is tested again, since the part in use may fit.
        if (tile.width > tmemSize || tile.height > tmemSize) { // without bounds of its own
            tile.width = uint16_t(std::clamp(width, 1, 0xFFFF));
            tile.height = uint16_t(std::clamp(height, 1, 0xFFFF));
            tile.exceedsTMEM = t.exceedsTMEM(tile.width, tile.height);
        }
        if (warns && tile.exceedsTMEM)
            warn(i, "The tile can sample more bytes than what TMEM can hold due to using a big mask or big clamp "
                    "coordinates. Unable to provide a fast path for texture sampling.");
    }
}

/// Gives every draw call its place in the vertex lists and the state that its shaders are made for.
void FrameSubmission::completeDrawCalls() {
    WorkloadDrawData& data = state.drawData();
    const RenderFlagSettings settings = {.threePointFiltering = core.userConfig->threePointFiltering,
                                         .upscale2D = core.userConfig->upscale2D,
                                         .scaleLOD = core.enhancementConfig->scaleLOD,
                                         .highPrecisionColor = core.shaderLibrary && core.shaderLibrary->usesHDR,
                                         .sampleCountShift = sampleCountShift};
    // References into the completed counters, so the numbering goes on from the frame's earlier
    // lists.
    uint32_t &faceIndex = data.completed.faceIndices, &rawVertex = data.completed.rawVertices;
    std::vector<FramebufferPair*> loadingPairs; // whose loads read images that were drawn in this frame
    for (size_t p = data.completed.pairs; p < data.framebufferPairs.size(); ++p) {
        FramebufferPair& pair = data.framebufferPairs[p];
        for (size_t q = 0; q < pair.projections.size(); ++q) {
            Projection& projection = pair.projections[q];
            for (size_t c = 0; c < projection.drawCalls.size(); ++c) {
                DrawCall& call = projection.drawCalls[c];
                // The two kinds of projection have a counter each. With the counter at 12, a call
                // of 2 triangles starts at 12 and leaves it at 18.
                if (projection.usesFaceIndices())
                    call.faceIndexStart = std::exchange(faceIndex, faceIndex + 3 * call.triangleCount);
                else call.rawVertexStart = std::exchange(rawVertex, rawVertex + 3 * call.triangleCount);

                const DrawRenderFlags result = computeRenderFlags(
                    call, projection.type, std::span(data.rdpTiles).subspan(call.rdpTileIndex, call.rdpTileCount),
                    std::span(data.drawCallTiles).subspan(call.rdpTileIndex, call.rdpTileCount), settings);
                call.renderParams = {call.combineL(), call.combineH(), call.otherModeL(), call.otherModeH(),
                                     result.flags};
                const std::span loads = std::span(data.loadOperations).subspan(call.loadOpStart, call.loadOpCount);
                for (const LoadOperation& load : loads) {
                    if (!load.readsDrawnImage) continue;
                    if (load.type == LoadOperationType::TLUT) pair.hasDrawnImage = true; // no GPU copies palettes
                    else loadingPairs.push_back(&pair);
                }
                // All pairs with such loads so far are marked, as a texture can be loaded in an
                // earlier pair than the one that samples it. resolveTextures then draws what lies
                // before them first.
                if (result.samplesDrawnImage)
                    for (FramebufferPair* loading : loadingPairs) loading->hasDrawnImage = true;
                if (result.hasUnusualBlender && core.userConfig->developerMode)
                    data.warnings.push_back({Warning::Kind::DrawCall,
                                             "Unable to provide a fast rendering path for blender with non-standard "
                                             "behavior. The render mode might not be intentional.",
                                             uint32_t(p), uint32_t(q), uint32_t(c)});
                if (core.rasterShaderCache && cycleType(call.otherModeH()) != CycleType::Fill)
                    core.rasterShaderCache->submit(call.renderParams);
                // Both lists get one entry per call, in the order of these loops, so a call has
                // the same position in both.
                data.rdpParams.push_back(call.rdpParams);
                data.renderParams.push_back(call.renderParams);
            }
        }
    }
    data.gpuTiles.resize(data.drawCallTiles.size());
}

/// Finds the textures of the list that ends. Where one shows what the frame drew, that has to be drawn first.
void FrameSubmission::resolveTextures() {
    WorkloadDrawData& data = state.drawData();
    const uint32_t pairCount = uint32_t(data.framebufferPairs.size());
    const bool toRam = state.renderToRamOverride == State::NoRenderToRamOverride ? core.emulatorConfig->renderToRAM
                                                                                 : state.renderToRamOverride != 0;
    // This list may still read what earlier lists drew, so those are drawn first. Marking its own
    // pairs as drawn then makes each drawUpTo below return at once.
    if (!toRam) {
        drawLists();
        data.completed.drawnPairs = pairCount; // only the workload thread draws this list
    }

    const bool copiesOnGPU = core.emulatorConfig->copyWithGPU;
    uint32_t loadCursor = data.completed.loads, tileCursor = data.completed.tiles;
    for (uint32_t i = data.completed.pairs; i < pairCount; ++i) {
        FramebufferPair& pair = data.framebufferPairs[i];
        // The tiles up to tileCursor belong to the pairs before this one and are resolved already,
        // so those pairs can be drawn. This has to come before the pair's own loads are replayed,
        // which may read the result.
        if (pair.hasDrawnImage || !copiesOnGPU) drawUpTo(i, tileCursor);
        resolvePairTextures(pair, loadCursor, tileCursor);
    }
    // Textures that no draw of this list needed may be the next one's.
    for (; loadCursor < data.loadOperations.size(); ++loadCursor) {
        const LoadOperation& load = data.loadOperations[loadCursor];
        if (load.readsDrawnImage || !copiesOnGPU) drawUpTo(pairCount, tileCursor);
        state.rdp.replayLoad(load);
    }
}

/// Gives the GPU what lists have recorded since the last time, once the worker carries out the uploaders' commands.
void FrameSubmission::upload() {
    WorkloadDrawData& data = state.drawData();
    RenderWorker* const worker = core.framebufferGraphicsWorker;
    data.snapshotCounts();
    data.submitUploads(worker, *core.uploaders[0]);
    data.ensureOutputBuffers(worker);
    core.uploaders[1]->submit(worker, {data.viewProjTransforms.uploadJob(RenderBufferFlags::STORAGE),
                                       data.worldTransforms.uploadJob(RenderBufferFlags::STORAGE)});
    // Marked when the jobs are submitted, not when the copies have run. The caller has to see to
    // those for the first two uploaders, by beginFrame or carryOut.
    data.markUploaded();
    data.completed.uploadedPairs = uint32_t(data.framebufferPairs.size());
    core.textureCache->waitForUploads();
    core.rasterShaderCache->getUbershader()->waitForPipelineCreation();
}

/// For lists that only the workload thread draws.
void FrameSubmission::uploadOnly() {
    upload();
    carryOut(std::span(core.uploaders).first(2));
    state.resourceMaps.storeMemoryHashes(state.rdram);
}

/// Copies what these uploaders were given, and nothing else.
void FrameSubmission::carryOut(std::span<BufferUploader* const> uploaders) {
    RenderWorker* const worker = core.framebufferGraphicsWorker;
    worker->commandList->begin();
    // Each step is recorded for all uploaders before the next one, so the barriers stand around
    // all of the copies.
    for (BufferUploader* uploader : uploaders) uploader->recordCopyBarriers(worker);
    for (BufferUploader* uploader : uploaders) uploader->recordCopies(worker);
    for (BufferUploader* uploader : uploaders) uploader->recordReadBarriers(worker);
    worker->commandList->end();
    for (BufferUploader* uploader : uploaders) uploader->waitForIdle();
    worker->execute();
    worker->wait();
}

/// Draws into console memory what isn't there yet of the pairs before this one, whose texture tiles end there.
void FrameSubmission::drawUpTo(uint32_t endPair, uint32_t endTile) {
    WorkloadDrawData& data = state.drawData();
    // Callers can ask for the same end again: pairs before the mark aren't drawn a second time.
    if (data.completed.drawnPairs >= endPair) return;
    upload();
    core.textureCache->incrementLock();
    frameRenderer->beginFrame(data,
                              {.postBlendNoise = core.emulatorConfig->postBlendNoise,
                               .postBlendNoiseNegative = core.emulatorConfig->postBlendNoiseNegative,
                               .keepsImages = core.sharedResources && core.sharedResources->showsConsoleView},
                              std::span(core.uploaders).first(2));
    // The range starts at the old mark and stops before endPair: with 2 pairs done and an end of
    // 5, pairs 2, 3 and 4 are drawn.
    frameRenderer->drawPairs(std::exchange(data.completed.drawnPairs, endPair), endPair, endTile, state.rdram);
    frameRenderer->endFrame();
    state.checkFramebuffersPending = true;
    state.resourceMaps.storeMemoryHashes(state.rdram); // what is there from now on is the processor's
    core.textureCache->decrementLock();
}

void FrameSubmission::drawLists() {
    // Called from resolveTextures, these counters still leave out the list being submitted. After
    // submitList they include it.
    const WorkloadDrawData::Completed& completed = state.drawData().completed;
    drawUpTo(completed.pairs, completed.tiles);
}

void FrameSubmission::handOver(uint32_t gameRate, uint64_t presentId) {
    drawLists();
    const WorkloadDrawData::Completed& completed = state.drawData().completed;
    // Pairs that were marked as drawn without being drawn here haven't passed through upload yet.
    if (completed.uploadedPairs < completed.pairs) uploadOnly();
    if (core.textureCache->evictTextures(state.frameCounter, evictedTextureHashes))
        textureNames.eraseHashes(evictedTextureHashes);
    frameOpen = false;
    state.displayListTimer.pushHistory();
    state.displayListTimer.reset();

    WorkloadQueue& queue = *core.workloadQueue;
    WorkloadRecord& record = queue.ring.current();
    // Taken and reset together, so a list's override lasts for one frame.
    const uint16_t rate = std::exchange(frameRefreshRate, State::NoRefreshRate);
    record.sourceRate = rate == State::NoRefreshRate ? gameRate : rate;
    // Counted up first, so the first frame is 1 and 0 keeps meaning that there is none.
    record.workloadId = ++workloadId;
    record.presentId = presentId;
    record.paused = false;
    if (beforeHandOver) beforeHandOver(record);
    // The record must be complete by now, because the workload thread takes it over. After this,
    // current() is the entry that the next frame is recorded into.
    queue.handOver();

    ++state.frameCounter;
    state.startRecording(queue.ring.current().drawData);
    state.resourceMaps.beginFrame();
    state.resourceMaps.resetFrameStatistics();
}

void FrameSubmission::repeatFrame(uint64_t presentId) {
    if (workloadId == 0) return;
    WorkloadRecord& record = core.workloadQueue->ring.previous();
    // The record gets a new id and present but keeps its draws and source rate, and the paused
    // mark tells it from a new frame.
    record.workloadId = ++workloadId;
    record.presentId = presentId;
    record.paused = true;
    if (beforeHandOver) beforeHandOver(record);
    core.workloadQueue->ring.repeatPrevious();
}

} // namespace Ulvo
