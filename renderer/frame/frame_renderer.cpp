/*
 * Draws the framebuffer pairs of a frame into render targets and brings the results back to
 * console memory when that is given. beginFrame() binds the draw data and view that later calls
 * share and sizes the targets; drawPairs() can then be called for one range of pairs after
 * another. It records the passes, fills each target with what its image holds, draws, reads back,
 * and waits for the worker before memory is written. settleTargets() is asked again at each stage,
 * since targets and images can change in between. takeDrawnImages() puts kept pictures in place
 * instead of drawing.
 */
#include "renderer/frame/frame_renderer.hpp"

#include "renderer/common/console_memory.hpp"

#include <algorithm>
#include <cmath>

namespace Ulvo {

FrameRenderer::FrameRenderer(const FrameRendererBindings& b)
    : bindings(b),
      renderer(b.worker, b.shaders),
      operations(b.worker, b.shaders, b.textureCache, b.images, b.targets),
      framebufferCache(b.worker->device),
      processPass(b.worker->device) {}

// Framebuffers are destroyed before the shared depth target and the sampled frame that they may
// have been made with. Both come back when needed, the first in sizeTargets(), the second in
// replaceImage().
void FrameRenderer::forgetTargets() {
    framebufferCache.destroyCachedFramebuffers();
    sharedDepthTarget.reset();
    sampledFrame.reset();
    renderer.releaseDummies();
}

// Works out a pair's images, targets, size and scale from scratch and stores them in pairTargets,
// which must be long enough already. It doesn't resize a target; sizeTargets() does that with the
// numbers found here.
FrameRenderer::PairTargets& FrameRenderer::settleTargets(uint32_t index) {
    const FramebufferPair& pair = drawData->framebufferPairs[index];
    const FixedRect& drawn = pair.drawnColorRect;
    PairTargets& found = pairTargets[index] = {.isDrawn = !drawn.isEmpty()};
    // A pair that draws nothing keeps null images and targets, which the other methods test for.
    if (!found.isDrawn) return found;

    const uint32_t rows = uint32_t(drawn.bottomPixel(true)), width = pair.colorWidth;
    ResourceMaps& images = *bindings.images;
    RenderTargetManager& targets = *bindings.targets;
    // An image has more than is drawn now if it is still the one that was drawn before.
    const auto wholeRows = [&](uint32_t address, uint8_t siz, bool changed) {
        constexpr uint32_t most = 1024; // that a scissor reaches
        const auto* const before = changed ? nullptr : drawData->imageSnapshots.find(index, address);
        const uint32_t rowBytes = std::max(imageBytes(pair.colorWidth, 1, siz), 1u);
        // With 640 bytes a row, a snapshot of 153600 bytes makes 240 rows, even if just 200 are
        // drawn now.
        return before ? std::max(rows, std::min(before->length / rowBytes, most)) : rows;
    };
    // A pair that fills the next one's depths draws into them through its color address. It gets a
    // depth image at that address and no color image.
    if (!pair.fillsNextDepth) {
        found.colorImage =
            &images.getOrCreateFramebuffer(pair.colorAddress, pair.colorSiz, pair.colorWidth,
                                           wholeRows(pair.colorAddress, pair.colorSiz, pair.colorStatus));
        found.key.colorKey = {pair.colorAddress, width, pair.colorSiz, ImageUsage::Color};
        found.colorTarget = targets.get(found.key.colorKey);
    }
    if (pair.fillsNextDepth || pair.usesDepthCompare || pair.usesDepthUpdate) {
        const uint32_t address = pair.fillsNextDepth ? pair.colorAddress : pair.depthAddress;
        const bool changed = pair.fillsNextDepth ? pair.colorStatus : pair.depthStatus;
        found.depthImage =
            &images.getOrCreateFramebuffer(address, Size16Bit, pair.colorWidth, wholeRows(address, Size16Bit, changed));
        found.depthImage->isDepth = true;
        found.key.depthKey = {address, width, Size16Bit, ImageUsage::Depth};
        found.depthTarget = targets.get(found.key.depthKey);
    } else {
        // The pair still gets a depth target but no depth image, so nothing is loaded into it or
        // read back.
        found.depthTarget = sharedDepthTarget.get();
    }

    const RamFramebuffer& image = found.colorImage ? *found.colorImage : *found.depthImage;
    float2& scale = found.scale = view.resolutionScale;
    uint32_t downsample = view.downsampleMultiplier;
    // Interlaced pictures have twice the lines already, whichever of them are drawn now.
    if (std::max(image.height, image.copiedRows) >= 360 && scale.y >= 2) {
        // A scale of 4 with downsampling by 4 becomes 2 and 2; neither goes below 1.
        scale = {std::max(scale.x / 2, 1.0f), std::max(scale.y / 2, 1.0f)};
        downsample = std::max(downsample / 2, 1u);
    }
    scale = makeEvenWidthScale(scale, width);
    const ScaledTargetSize size = computeScaledTargetSize(width, image.height, scale);
    found.width = size.width;
    found.height = size.height;
    // Both targets take the larger size, so they end up alike. The shared depth target is left
    // out, or one large pair would make the color targets of the others grow.
    for (const RenderTarget* target : {found.colorTarget, found.depthImage ? found.depthTarget : nullptr}) {
        if (!target) continue;
        found.width = std::max(found.width, target->width);
        found.height = std::max(found.height, target->height);
    }
    RenderTarget& main = found.colorTarget ? *found.colorTarget : *found.depthTarget;
    for (RenderTarget* target : {&main, found.depthImage ? found.depthTarget : &main}) target->resolutionScale = scale;
    main.downsampleMultiplier = downsample;
    main.misalignX = size.misalignX;
    // The rest of a scaled pixel: a scale of 4 and a misalignment of 1 leave 3, while 0 stays 0.
    main.invMisalignX = size.misalignX ? int32_t(std::lround(scale.y)) - size.misalignX : 0;
    return found;
}

/// Targets only grow. One that does loses its picture, which then comes from console memory again.
void FrameRenderer::sizeTargets() {
    if (!sharedDepthTarget)
        sharedDepthTarget = std::make_unique<RenderTarget>(0, ImageUsage::Depth, bindings.targets->getMultisampling(),
                                                           bindings.targets->usesHighPrecisionColor());

    // A pair's targets must be alike, and pairs share targets, so one can make another grow.
    const auto grow = [this](RenderTarget* target, RamFramebuffer* image, const PairTargets& size) {
        if (!target || !target->resize(bindings.worker, size.width, size.height)) return false;
        resizedTargets.insert(target);
        // At 0, bringUpToDate() loads the image from its first row again.
        if (image) image->copiedRows = 0;
        return true;
    };
    pairTargets.resize(drawData->framebufferPairs.size());
    // Goes round until no target grows. Say pair 0 draws 240 rows and pair 1 draws 480 with the
    // same depth target: pair 1 makes the depths grow, and in the next round the color target of
    // pair 0 follows.
    for (bool grown = true; grown;) {
        grown = false;
        for (uint32_t i = 0; i < pairTargets.size(); ++i) {
            const PairTargets& pair = settleTargets(i);
            if (!pair.isDrawn) continue;
            grown |= grow(pair.colorTarget, pair.colorImage, pair);
            grown |= grow(pair.depthTarget, pair.depthImage, pair);
        }
    }
    // Cached framebuffers still hold the textures from before the resize. The set is emptied
    // afterwards because drawPairs() takes a filled one as a call to size again.
    for (const RenderTarget* target : resizedTargets) framebufferCache.removeTarget(target);
    resizedTargets.clear();
}

void FrameRenderer::beginFrame(WorkloadDrawData& data, const FrameView& frameView,
                               std::span<BufferUploader* const> dataUploaders) {
    drawData = &data;
    view = frameView;
    uploaders.assign(dataUploaders.begin(), dataUploaders.end());
    tileCursor = 0;
    verticesProcessed = false;
    rowTextures.resetUsage();

    for (OutputBuffer* output : {&data.screenPosBuffer, &data.texCoordBuffer, &data.shadedColorBuffer})
        output->written = 0;
    processPass.setup(data, view.weights, view.blended);

    sizeTargets();
    for (const PairTargets& pair : pairTargets)
        for (RamFramebuffer* image : {pair.colorImage, pair.depthImage})
            if (image) image->transfers.resetFrame();
}

void FrameRenderer::endFrame() { renderer.endFrame(); }

// Draws the pairs from firstPair up to but not including endPair, with tiles up to endTile. Later
// calls in a frame skip the data uploads and the vertex processing that the first one did. With
// null console memory, images are loaded from snapshots and nothing is written back.
void FrameRenderer::drawPairs(uint32_t firstPair, uint32_t endPair, uint32_t endTile, uint8_t* consoleMemory) {
    bindings.images->descriptorSetsUsed = 0;
    // The range limits isReadWithNext(): depths are never left to a pair of another call, whose
    // readback would come after this call has written to memory.
    firstTogether = firstPair;
    endTogether = endPair;
    for (uint32_t i = firstPair; i < endPair; ++i) {
        FramebufferPair& pair = drawData->framebufferPairs[i];
        operations.prepare(pair.framebufferOperations, view.resolutionScale, resizedTargets);
        operations.prepare(pair.followingOperations, view.resolutionScale, resizedTargets);
    }
    // Preparing the operations may have resized targets, which must be alike with their partners
    // again before passes are recorded with them.
    if (!resizedTargets.empty()) sizeTargets();

    RenderWorker& worker = *bindings.worker;
    worker.commandList->begin();
    // Must come before recordPasses(), which looks up the target of the replaced image and has to
    // find the frame there.
    if (view.frameTarget) replaceImage();
    renderer.beginFrame(drawData->ditherNoiseStrength, view.viewUbershaders, bindings.targets->getMultisampling());
    uploadTiles(endTile);
    recordPasses(firstPair, endPair);
    renderer.uploadFrameData(*drawData, view.blended);

    // True on the first call of a frame alone, as one run processes the vertices for the calls
    // that follow too.
    const bool processes = !std::exchange(verticesProcessed, true);
    renderer.recordUploadsAndCompute(uploaders, processes ? &processPass : nullptr, *drawData);
    // Counts drawn pairs in step with recordPasses(), which records a pass for just those.
    uint32_t pass = 0;
    for (uint32_t i = firstPair; i < endPair; ++i) {
        const FramebufferPair& pair = drawData->framebufferPairs[i];
        forgetPixels(pair.framebufferIds);
        operations.execute(pair.framebufferOperations, drawData->changedPixels, drawData->imageSnapshots, i,
                           drawData->id);
        if (pairTargets[i].isDrawn) drawPair(i, pass++, consoleMemory);
        operations.execute(pair.followingOperations, drawData->changedPixels, drawData->imageSnapshots, i,
                           drawData->id);
    }
    if (view.frameTarget) restoreImages();
    if (view.keepsImages && endPair == drawData->framebufferPairs.size()) keepImages();
    worker.commandList->end();
    // The order matters: uploads must be complete before the commands that use them are executed,
    // and memory is written below once the worker is done.
    renderer.waitForUploads();
    if (bindings.drawsAfter) bindings.drawsAfter->waitForEnd();
    worker.execute();
    worker.wait();
    uploaders.clear();

    if (!consoleMemory) return;
    for (uint32_t i = firstPair; i < endPair; ++i) {
        const PairTargets& targets = pairTargets[i];
        const FramebufferPair& pair = drawData->framebufferPairs[i];
        if (targets.colorImage) targets.colorImage->writeRowsToRam(consoleMemory + pair.colorAddress);
        if (targets.depthImage && pair.drawsDepth())
            targets.depthImage->writeRowsToRam(consoleMemory + targets.depthImage->addressStart);
    }
}

/// The game's processor painted these images anew. An earlier list of the frame may have drawn them before.
void FrameRenderer::forgetPixels(std::span<const uint32_t> addresses) {
    for (const uint32_t address : addresses) {
        RamFramebuffer* const image = bindings.images->lookupIntKeyEntry(address);
        if (!image) continue;
        // With no rows copied, bringUpToDate() loads the image from its first row again. Addresses
        // without an image are skipped.
        image->copiedRows = 0;
        image->resetModifiedRect();
    }
}

/// What is drawn into the image from now on goes into the frame, which begins as the image is.
void FrameRenderer::replaceImage() {
    RenderWorker* const worker = bindings.worker;
    RenderTarget& image = *bindings.targets->get(view.replacedImage);
    RenderTarget* frame = view.frameTarget;
    // Copying a texture needs equal sample counts, so a multisampled image is continued in
    // sampledFrame, which restoreImages() resolves into the frame's target.
    if (image.multisampling.sampleCount > 1) {
        if (!sampledFrame)
            sampledFrame = std::make_unique<RenderTarget>(0, ImageUsage::Color, image.multisampling, image.usesHDR);
        frame = sampledFrame.get();
    }
    if (frame->width != image.width || frame->height != image.height) { // it must fit the image's depths
        frame->setupColor(worker, image.width, image.height);
        framebufferCache.removeTarget(frame);
    }
    const RenderTextureBarrier copied[] = {{image.texture.get(), RenderTextureLayout::COPY_SOURCE},
                                           {frame->texture.get(), RenderTextureLayout::COPY_DEST}};
    worker->commandList->barriers(RenderBarrierStages::COPY, nullptr, 0, copied, 2);
    worker->commandList->copyTexture(frame->texture.get(), image.texture.get());
    // From here on the image's key leads to the frame, so the pairs draw into it without a change
    // to their own addresses.
    bindings.targets->add(view.replacedImage, frame);

    // Drawing will change these notes on rows and modified areas, so restoreImages() needs them as
    // they are now. The pointers must hold until then.
    imagesBefore.clear();
    for (auto& [address, each] : bindings.images->framebufferMap)
        imagesBefore.push_back({&each, {each.copiedRows, each.modifiedRect, each.modifiedBy}});
}

void FrameRenderer::restoreImages() {
    bindings.targets->remove(view.replacedImage);
    if (sampledFrame) {
        view.frameTarget->resize(bindings.worker, sampledFrame->width, sampledFrame->height);
        view.frameTarget->resolveFromTarget(bindings.worker, *sampledFrame, *bindings.shaders);
    }
    for (const auto& [image, before] : imagesBefore) {
        image->copiedRows = before.copiedRows;
        image->modifiedRect = before.modifiedRect;
        image->modifiedBy = before.modifiedBy;
    }
}

void FrameRenderer::recordPasses(uint32_t firstPair, uint32_t endPair) {
    // A stop at call 5 leaves 6 calls to draw; a negative index means no limit.
    uint32_t drawCallsLeft = view.debugStop.drawCallIndex < 0 ? UINT32_MAX : uint32_t(view.debugStop.drawCallIndex) + 1;
    // Starts at 0 even when firstPair is later, because the calls of earlier pairs count toward
    // the stop too.
    for (uint32_t i = 0; i < endPair; ++i) {
        const FramebufferPair& pair = drawData->framebufferPairs[i];
        if (PairTargets& targets = pairTargets[i]; i >= firstPair && settleTargets(i).isDrawn) {
            RenderTarget* const color = targets.colorTarget;
            // The frame goes by the image's key, so the number keeps framebuffers made for it
            // apart from the image's own.
            if (view.frameTarget && targets.key.colorKey == view.replacedImage)
                targets.key.discriminator = view.frameTargetNumber;
            renderer.recordPass({.drawData = drawData,
                                 .pairIndex = i,
                                 .targets = &framebufferCache.get(targets.key, color, targets.depthTarget),
                                 .rasterShaders = bindings.rasterShaders,
                                 .imageHeight = (color ? targets.colorImage : targets.depthImage)->height,
                                 .targetWidth = targets.width,
                                 .targetHeight = targets.height,
                                 .resolutionScale = targets.scale,
                                 .aspectRatioScale = view.aspectRatioScale,
                                 .originExtension = view.originExtension,
                                 .misalignX = color ? color->misalignX : targets.depthTarget->misalignX,
                                 .fixRectLR = view.fixRectLR,
                                 .postBlendNoise = view.postBlendNoise,
                                 .postBlendNoiseNegative = view.postBlendNoiseNegative,
                                 .drawCallCount = std::min(pair.drawCallCount, drawCallsLeft),
                                 .ubershadersOnly = view.ubershadersOnly});
        }
        // Can't go below 0: with 3 left and 10 in the pair, 3 are drawn and 0 remain. A pair with
        // 0 still gets its pass, which keeps the count in drawPairs() right.
        drawCallsLeft -= std::min(pair.drawCallCount, drawCallsLeft);
    }
}

// Handles just the tiles from tileCursor to endTile, so endTile has to grow from call to call for
// there to be work. It must run before recordUploadsAndCompute(), which is given the list that the
// uploader joins here.
void FrameRenderer::uploadTiles(uint32_t endTile) {
    if (endTile <= tileCursor) return;
    renderer.textures.resolveTiles(*drawData, tileCursor, endTile, *bindings.textureCache, *bindings.images,
                                   drawData->id);
    tileUploader.submit(bindings.worker, {{.data = drawData->gpuTiles.data(),
                                           .begin = tileCursor,
                                           .end = endTile,
                                           .stride = sizeof(GPUTile),
                                           .bufferFlags = RenderBufferFlags::STORAGE,
                                           .destination = &drawData->gpuTiles.buffers}});
    uploaders.push_back(&tileUploader);
    tileCursor = endTile;
}

/// Gives a target what its image holds: what was drawn into it as the other kind of image, and rows of console memory.
void FrameRenderer::bringUpToDate(RamFramebuffer& image, RenderTarget& target, ImageUsage usage, uint8_t format,
                                  bool changed, uint32_t pair, uint8_t* consoleMemory) {
    RenderWorker* const worker = bindings.worker;
    const ShaderLibrary& shaders = *bindings.shaders;
    bool copied = false;
    if (changed) {
        image.resetModifiedRect();
    } else if (image.isModifiedByOther(usage)) {
        // The image was last drawn as the other kind, into another target. Just the area modified
        // there is copied over, and the note of it is then removed so that it isn't copied twice.
        RenderTarget* const other = bindings.targets->get({image, image.modifiedBy});
        if (!other->isEmpty()) {
            const FixedRect& rect = image.modifiedRect;
            target.copyFromTarget(worker, *other, rect.leftPixel(false), rect.topPixel(false), rect.width(false, true),
                                  rect.height(false, true), shaders);
            copied = true;
        }
        image.resetModifiedRect();
    }
    // Nothing in the target is worth keeping now. Once cleared, it shows no leftovers where no
    // rows are found to load.
    if (changed || (!copied && image.copiedRows == 0)) {
        if (usage == ImageUsage::Depth) target.clearDepth(worker);
        else target.clearColor(worker);
        image.copiedRows = 0;
    }
    if (image.copiedRows >= image.height) return;

    // An image that has become higher loads just its new rows: going from 200 to 240 it takes 40,
    // starting 200 rows after its address.
    const uint32_t rowCount = image.height - image.copiedRows, rowBytes = image.imageRowBytes(image.width);
    const uint32_t address = image.addressStart + image.copiedRows * rowBytes;
    // Rows read from memory are stored with the draw data, so the same frame can be drawn again
    // without console memory.
    if (consoleMemory && isInConsoleMemory(address, rowCount * rowBytes))
        drawData->rowSnapshots.append(pair, address, consoleMemory + address, rowCount * rowBytes);
    // A target that was thrown away in between gets back what the image was when the frame began.
    FramebufferTexture* rows = nullptr;
    for (const RamSnapshotStore* snapshots : {&drawData->rowSnapshots, &drawData->imageSnapshots})
        if (!rows)
            rows = image.copyRowsFromRam(worker, *snapshots, rowTextures, usage, format, pair, image.copiedRows,
                                         rowCount, shaders);
    if (rows) target.drawTextureFitted(worker, *rows, image.width, rowCount, image.copiedRows, shaders);
    // Set even if no rows were found, so the next pair with this image doesn't search again.
    image.copiedRows = image.height;
}

/// Depths that are cleared just before something is drawn on them reach console memory once, as they are in the end.
bool FrameRenderer::isReadWithNext(uint32_t index) const {
    if (index + 1 >= endTogether) return false;
    const FramebufferPair &clear = drawData->framebufferPairs[index], &next = drawData->framebufferPairs[index + 1];
    const FixedRect& cleared = clear.drawnColorRect;
    return clear.fillsNextDepth && next.usesDepthUpdate && !next.drawnColorRect.isEmpty() &&
           next.colorWidth == clear.colorWidth && next.usedWidth(cleared) == clear.usedWidth(cleared);
}

void FrameRenderer::drawPair(uint32_t index, uint32_t pass, uint8_t* consoleMemory) {
    const FramebufferPair& pair = drawData->framebufferPairs[index];
    const PairTargets& targets = settleTargets(index);
    if (targets.colorImage)
        bringUpToDate(*targets.colorImage, *targets.colorTarget, ImageUsage::Color, pair.colorFmt, pair.colorStatus,
                      index, consoleMemory);
    if (targets.depthImage)
        bringUpToDate(*targets.depthImage, *targets.depthTarget, ImageUsage::Depth, FormatDepth,
                      pair.fillsNextDepth ? pair.colorStatus : pair.depthStatus, index, consoleMemory);

    renderer.drawPass(pass);

    noteDrawn(pair, targets);
    if (!consoleMemory) return;
    // Rows are clamped to 0 before the cast, which would turn a negative one into a huge number.
    // Each readback has a new dither seed.
    const auto readBack = [&](RamFramebuffer& image, RenderTarget& target, uint8_t format, const FixedRect& drawn) {
        image.readRowsFromTarget(
            bindings.worker, target, pair.usedWidth(drawn), uint32_t(std::max(drawn.topPixel(false), 0)),
            uint32_t(std::max(drawn.bottomPixel(true), 0)), format, ditherSeed++, *bindings.shaders);
    };
    if (targets.colorImage) readBack(*targets.colorImage, *targets.colorTarget, pair.colorFmt, pair.drawnColorRect);
    if (!targets.depthImage || !pair.drawsDepth()) return;
    FixedRect depths = pair.drawnDepth();
    // The clearing pair reads back an empty rectangle, and the pair after it merges the cleared
    // one into its own. The test on firstTogether also keeps index - 1 from going below 0.
    if (isReadWithNext(index)) depths = {};
    else if (index > firstTogether && isReadWithNext(index - 1))
        depths.merge(drawData->framebufferPairs[index - 1].drawnDepth());
    readBack(*targets.depthImage, *targets.depthTarget, FormatDepth, depths);
}

void FrameRenderer::noteDrawn(const FramebufferPair& pair, const PairTargets& targets) {
    const uint64_t timestamp = bindings.images->nextWriteTimestamp();
    const auto note = [&](RamFramebuffer& image, ImageUsage usage, uint8_t format, const FixedRect& drawn) {
        // Kept in target pixels: at a scale of 2, an area of 320 by 240 is noted as 640 by 480.
        // bringUpToDate() copies by this rectangle.
        image.modifiedRect.merge(drawn.scaled(targets.scale.x, targets.scale.y));
        image.modifiedBy = usage;
        image.format = format;
        image.writeTimestamp = timestamp;
    };
    if (targets.colorImage) note(*targets.colorImage, ImageUsage::Color, pair.colorFmt, pair.drawnColorRect);
    if (targets.depthImage && pair.drawsDepth())
        note(*targets.depthImage, ImageUsage::Depth, FormatDepth, pair.drawnDepth());
}

/// Frames that copy images about, or what the processor painted, are drawn again.
void FrameRenderer::keepImages() {
    const auto copiesImages = [](const FramebufferPair& pair) {
        return !pair.framebufferOperations.empty() || !pair.followingOperations.empty();
    };
    drawData->drawnImages.clear(); // as they were after an earlier list
    // The list stays empty then, which makes takeDrawnImages() return false.
    if (std::ranges::any_of(drawData->framebufferPairs, copiesImages)) return;
    for (const PairTargets& targets : pairTargets) {
        if (targets.colorImage) drawData->drawnImages.add(bindings.worker, targets.key.colorKey, *targets.colorTarget);
        if (targets.depthImage) drawData->drawnImages.add(bindings.worker, targets.key.depthKey, *targets.depthTarget);
    }
}

// Returns false with nothing changed when no images were kept or the view doesn't qualify, and the
// caller has to draw. Otherwise the images end up noted as if their pairs had been drawn.
bool FrameRenderer::takeDrawnImages(WorkloadDrawData& data, const FrameView& frameView) {
    if (data.drawnImages.isEmpty() || !frameView.isConsoles()) return false;
    drawData = &data;
    view = frameView;
    sizeTargets();
    for (uint32_t i = 0; i < pairTargets.size(); ++i) {
        const PairTargets& targets = settleTargets(i);
        if (!targets.isDrawn) continue;
        const FramebufferPair& pair = data.framebufferPairs[i];
        // Unlike the method of this name, it fills no target. The rows count as loaded because
        // writeTo() below brings the pictures.
        const auto bringUpToDate = [](RamFramebuffer* image, ImageUsage usage, bool changed) {
            if (!image) return;
            if (changed || image->isModifiedByOther(usage)) image->resetModifiedRect();
            image->copiedRows = image->height;
        };
        bringUpToDate(targets.colorImage, ImageUsage::Color, pair.colorStatus);
        bringUpToDate(targets.depthImage, ImageUsage::Depth, pair.fillsNextDepth ? pair.colorStatus : pair.depthStatus);
        noteDrawn(pair, targets);
    }
    const RenderWorkerExecution execution(bindings.worker);
    data.drawnImages.writeTo(bindings.worker, *bindings.targets);
    return true;
}

} // namespace Ulvo
