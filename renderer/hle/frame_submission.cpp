/// The end of a frame: what was recorded is completed for the GPU, drawn into console memory if the game may look at
/// it, and handed to the workload thread.
#include <algorithm>
#include <cmath>
#include <string>

#include "renderer/frame/frame_renderer.hpp"
#include "renderer/frame/present_queue.hpp"
#include "renderer/frame/workload_queue.hpp"
#include "renderer/hle/render_flags.hpp"
#include "renderer/hle/state.hpp"
#include "renderer/shaders/raster_shader_cache.hpp"
#include "renderer/textures/texture_cache.hpp"

namespace Ulvo {

void State::submitFrame() {
    flushDrawCall();
    endFramebufferPair(FramebufferPair::EndReason::AllProcessed);
    WorkloadDrawData& data = *recording;
    if (!pendingFramebufferOperations.empty() || !pendingFramebufferIds.empty()) {
        if (data.framebufferPairs.empty())
            data.startFramebufferPair(rdp.colorImage.address, rdp.colorImage.fmt, rdp.colorImage.siz,
                                      rdp.colorImage.width, rdp.depthImageAddress);
        // Loads behind the last draw may read what it drew; the next frame has their textures.
        FramebufferPair& last = data.framebufferPairs.back();
        attachFramebufferOperations(last, last.followingOperations);
    }
    data.ditherNoiseStrength = ditherNoiseStrength;
    checkTextureTiles();
    completeDrawCalls();
    if (core.workloadQueue) {
        uploadAndDraw();
        handOver();
    }
    clearExtendedCommandByte();
    resetTaskOverrides();
}

/// Texels along one axis that a draw can reach, when it samples from `least` to `greatest`.
static int32_t sampledSize(int32_t least, int32_t greatest, uint8_t shift, uint16_t upper, uint16_t lower, uint8_t mask,
                           uint8_t clampMirror) {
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
    return low < 0 ? 1 << mask : std::min(1 << mask, high);
}

/// Settles which tiles fit what they show, now that it is known where the draws sample them.
void State::checkTextureTiles() {
    const bool warns = core.userConfig->developerMode;
    const auto warn = [this](size_t index, const char* text) {
        recording->warnings.push_back(
            {Warning::Kind::TextureTile, "Texture tile #" + std::to_string(index) + ": " + text, uint32_t(index)});
    };
    for (size_t i = 0; i < recording->drawCallTiles.size(); ++i) {
        DrawCallTile& tile = recording->drawCallTiles[i];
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
            if (width <= tile.framebufferWidth && height <= tile.framebufferHeight) tile.exceedsTMEM = false;
            else tile.useTMEMInstead();
        }
        if (!tile.exceedsTMEM) continue;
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
void State::completeDrawCalls() {
    WorkloadDrawData& data = *recording;
    const RenderFlagSettings settings = {.threePointFiltering = core.userConfig->threePointFiltering,
                                         .upscale2D = core.userConfig->upscale2D,
                                         .scaleLOD = core.enhancementConfig->scaleLOD,
                                         .highPrecisionColor = core.shaderLibrary && core.shaderLibrary->usesHDR,
                                         .sampleCountShift = sampleCountShift};
    uint32_t faceIndex = 0, rawVertex = 0;
    std::vector<FramebufferPair*> loadingPairs; // whose loads read images that were drawn in this frame
    for (size_t p = 0; p < data.framebufferPairs.size(); ++p) {
        FramebufferPair& pair = data.framebufferPairs[p];
        for (size_t q = 0; q < pair.projections.size(); ++q) {
            Projection& projection = pair.projections[q];
            for (size_t c = 0; c < projection.drawCalls.size(); ++c) {
                DrawCall& call = projection.drawCalls[c];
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
                if (result.samplesDrawnImage)
                    for (FramebufferPair* loading : loadingPairs) loading->hasDrawnImage = true;
                if (result.hasUnusualBlender && core.userConfig->developerMode)
                    data.warnings.push_back({Warning::Kind::DrawCall,
                                             "Unable to provide a fast rendering path for blender with non-standard "
                                             "behavior. The render mode might not be intentional.",
                                             uint32_t(p), uint32_t(q), uint32_t(c)});
                if (core.rasterShaderCache && cycleType(call.otherModeH()) != CycleType::Fill)
                    core.rasterShaderCache->submit(call.renderParams);
                data.rdpParams.push_back(call.rdpParams);
                data.renderParams.push_back(call.renderParams);
            }
        }
    }
    data.gpuTiles.resize(data.drawCallTiles.size());
}

void State::uploadAndDraw() {
    WorkloadDrawData& data = *recording;
    RenderWorker* const worker = core.framebufferGraphicsWorker;
    data.snapshotCounts();
    data.submitUploads(worker, *core.uploaders[0]);
    data.ensureOutputBuffers(worker);
    core.uploaders[1]->submit(worker, {data.viewProjTransforms.uploadJob(RenderBufferFlags::STORAGE),
                                       data.worldTransforms.uploadJob(RenderBufferFlags::STORAGE)});
    data.markUploaded();
    core.rasterShaderCache->getUbershader()->waitForPipelineCreation();

    const std::span<BufferUploader* const> uploaders = std::span(core.uploaders).first(2);
    const bool toRam =
        renderToRamOverride == NoRenderToRamOverride ? core.emulatorConfig->renderToRAM : renderToRamOverride != 0;
    core.textureCache->incrementLock();
    if (toRam) {
        drawIntoConsoleMemory(uploaders);
    } else {
        uint32_t loadCursor = 0, tileCursor = 0;
        for (FramebufferPair& pair : data.framebufferPairs) resolvePairTextures(pair, loadCursor, tileCursor);
        replayLoadsFrom(loadCursor);
        worker->commandList->begin();
        for (BufferUploader* uploader : uploaders) uploader->recordCopyBarriers(worker);
        for (BufferUploader* uploader : uploaders) uploader->recordCopies(worker);
        for (BufferUploader* uploader : uploaders) uploader->recordReadBarriers(worker);
        worker->commandList->end();
        for (BufferUploader* uploader : uploaders) uploader->waitForIdle();
        worker->execute();
        worker->wait();
        core.textureCache->waitForUploads();
    }
    resourceMaps.storeMemoryHashes(rdram); // what is there from now on is the processor's
    if (core.textureCache->evictTextures(frameCounter, evictedTextureHashes))
        textureDumper.eraseHashes(evictedTextureHashes);
    core.textureCache->decrementLock();
}

/// Pairs are drawn together until one reads what others of the frame drew.
void State::drawIntoConsoleMemory(std::span<BufferUploader* const> uploaders) {
    WorkloadDrawData& data = *recording;
    frameRenderer->beginFrame(data,
                              {.postBlendNoise = core.emulatorConfig->postBlendNoise,
                               .postBlendNoiseNegative = core.emulatorConfig->postBlendNoiseNegative,
                               .keepsImages = core.sharedResources && core.sharedResources->showsConsoleView},
                              uploaders);
    const uint32_t pairCount = uint32_t(data.framebufferPairs.size());
    uint32_t firstPair = 0, loadCursor = 0, tileCursor = 0;
    const auto drawUpTo = [&](uint32_t endPair) {
        core.textureCache->waitForUploads();
        frameRenderer->drawPairs(firstPair, endPair, tileCursor, rdram);
        firstPair = endPair;
    };
    for (uint32_t i = 0; i < pairCount; ++i) {
        FramebufferPair& pair = data.framebufferPairs[i];
        if (i > firstPair && (pair.hasDrawnImage || !core.emulatorConfig->copyWithGPU)) drawUpTo(i);
        resolvePairTextures(pair, loadCursor, tileCursor);
    }
    drawUpTo(pairCount);
    replayLoadsFrom(loadCursor);
    frameRenderer->endFrame();
    checkFramebuffersPending = true;
}

/// Textures that no draw of this frame needed may be the next frame's.
void State::replayLoadsFrom(uint32_t loadCursor) {
    for (; loadCursor < recording->loadOperations.size(); ++loadCursor)
        rdp.replayLoad(recording->loadOperations[loadCursor]);
}

void State::handOver() {
    displayListTimer.end();
    for (ProfilingTimer* timer : {&displayListTimer, &updateScreenTimer}) {
        timer->pushHistory();
        timer->reset();
    }

    WorkloadRecord& record = core.workloadQueue->ring.current();
    record.sourceRate = refreshRateOverride == NoRefreshRate ? viHistory.frameRate() : refreshRateOverride;
    record.workloadId = ++workloadId;
    record.presentId = presentId;
    record.paused = false;
    core.workloadQueue->ring.advance();

    if (presentsEarly()) {
        // The first image from the end that was on the screen lately is the one that will be next.
        const auto& pairs = record.drawData.framebufferPairs;
        std::vector<uint32_t> seen;
        for (size_t i = pairs.size(); i-- > 0;) {
            const FramebufferPair& pair = pairs[i];
            if (std::ranges::count(seen, pair.colorAddress)) continue;
            seen.push_back(pair.colorAddress);
            if (!pair.passesBlendRectCheck()) continue;
            const auto shows = [&](const VideoHistory::Entry& entry) {
                return entry.vi.framebufferAddress() == pair.colorAddress &&
                       entry.vi.viewRectangle().x == pair.colorWidth && entry.vi.pixelType() == pair.colorSiz;
            };
            const auto found = std::ranges::find_if(viHistory.entries, shows);
            if (found == viHistory.entries.end()) continue;
            updateScreen(VideoInterface(found->vi), true);
            break;
        }
    }

    ++frameCounter;
    startRecording(core.workloadQueue->ring.current().drawData);
    resourceMaps.beginFrame();
    resourceMaps.resetFrameStatistics();
    displayListTimer.start();
}

bool State::presentsEarly() const {
    return core.presentQueue && !core.presentQueue->showConsoleMemory &&
           core.enhancementConfig->presentationMode == PresentationMode::PresentEarly;
}

} // namespace Ulvo
