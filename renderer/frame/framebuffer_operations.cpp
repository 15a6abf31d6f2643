/*
 * Moves pixels between console memory, render targets and tile copies, which are textures holding
 * a part of an image for shaders to read. The prepare step makes or enlarges textures and targets
 * and has to see the same operations before execute does, since execute relies on the sizes it
 * left in the TileCopy entries. Execution walks the operations once: uploads are drawn at once,
 * while tile copies and reinterpretations are only collected. They are then recorded as two
 * batches, copies first, because a reinterpretation reads what a copy has written.
 */
#include "renderer/frame/framebuffer_operations.hpp"

#include <algorithm>
#include <cmath>

namespace Ulvo {

namespace {

// Upper bound of what scaledSide returns. It is a multiple of 32, so roundUp32 never takes a side
// beyond it.
constexpr long maxSide = 16384;

// Rounds to the nearest pixel, halves upwards: 5 pixels at a scale of 1.5 are 7.5 and give 8.
// Offsets pass 0 as the least value, sizes pass 1, so that no texture is ever asked for with an
// empty side.
uint32_t scaledSide(float pixels, long least) { return uint32_t(std::clamp(std::lround(pixels), least, maxSide)); }

// Gives 32 for 32 and 64 for 33. The spare pixels let a copy grow a little without a new texture.
uint32_t roundUp32(uint32_t side) { return (side + 31) & ~31u; }

/// Of the image as it was when it was loaded: its record may tell of a later one at the same address.
RenderTargetKey keyOf(const TileCopyRegion& region, ImageUsage usage) {
    return {region.address, region.imageWidth, region.siz, usage};
}

void barriers(RenderWorker* worker, RenderBarrierStages stages, const std::vector<RenderTextureBarrier>& textures) {
    worker->commandList->barriers(stages, nullptr, 0, textures.data(), uint32_t(textures.size()));
}

} // namespace

// Goes through the list in order, which matters: a reinterpretation takes its size from its
// source, so the copy that makes the source has to come earlier or have its texture already.
void FramebufferOperations::prepare(std::span<const FramebufferOperation> operations, float2 resolutionScale,
                                    std::unordered_set<const RenderTarget*>& resizedTargets) {
    for (const FramebufferOperation& operation : operations)
        std::visit([&](const auto& each) { prepareOperation(each, resolutionScale, resizedTargets); }, operation);
}

// Keeps a texture as long as the copy fits in it, and otherwise makes one from the present size
// alone. With 320 by 32 at hand, a copy of 40 by 40 gets 64 by 64, so one side may shrink while
// the other grows. Textures can be both drawn into and written by compute shaders, as an entry may
// serve either kind of operation.
void FramebufferOperations::fitTexture(TileCopy& copy, bool withFramebuffer) {
    if (copy.texture && (copy.textureWidth < copy.copyWidth || copy.textureHeight < copy.copyHeight)) {
        // The framebuffer refers to the texture, so it goes first.
        copy.framebuffer.reset();
        copy.texture.reset();
    }
    RenderDevice& device = *worker->device;
    if (!copy.texture) {
        copy.textureWidth = roundUp32(copy.copyWidth);
        copy.textureHeight = roundUp32(copy.copyHeight);
        copy.texture = device.createTexture({.width = copy.textureWidth,
                                             .height = copy.textureHeight,
                                             .format = colorStorageFormat(targets->usesHighPrecisionColor()),
                                             .flags = RenderTextureFlags::RENDER_TARGET | RenderTextureFlags::STORAGE |
                                                      RenderTextureFlags::UNORDERED_ACCESS});
        copy.texture->setName("Tile Copy #" + std::to_string(copy.id));
    }
    // Tile copies are drawn and need a framebuffer; reinterpretations are written by a compute
    // shader and don't. A texture that was made without one gets it here when a tile copy first
    // asks.
    if (withFramebuffer && !copy.framebuffer) {
        RenderTexture* const texture = copy.texture.get();
        copy.framebuffer = device.createFramebuffer({.colorAttachments = &texture, .colorAttachmentsCount = 1});
    }
}

// Works out where the region lies in the scaled target, then sizes the copy's texture and the
// image's targets. The copy's fields are all set anew, since the entry is looked up by id and may
// still hold values of a former use.
void FramebufferOperations::prepareOperation(const TileCopyOperation& operation, float2 scale,
                                             std::unordered_set<const RenderTarget*>& resizedTargets) {
    const TileCopyRegion& region = operation.region;
    TileCopy& copy = images->tileCopyMap[operation.tileCopyId];
    RamFramebuffer* image = images->lookupIntKeyEntry(region.address);
    if (!image) { // it was forgotten together with the render targets
        image = &images->getOrCreateFramebuffer(region.address, region.siz, region.imageWidth, region.imageHeight);
        image->format = region.format;
    }
    // A target that already has pixels decides the scale, whatever was asked for: the region has
    // to be found where those pixels were drawn.
    if (const RenderTarget* drawn = targets->get(keyOf(region, ImageUsage::Color)); !drawn->isEmpty())
        scale = drawn->resolutionScale;

    copy.id = operation.tileCopyId;
    copy.address = region.address;
    // Position and size are rounded separately. At a scale of 2, a region at 10 that is 20 wide
    // lies at 20 and is 40 wide; at 1.5, one at 3 that is 3 wide lies at 5 and is 5 wide.
    copy.left = scaledSide(float(region.left) * scale.x, 0);
    copy.top = scaledSide(float(region.top) * scale.y, 0);
    copy.copyWidth = scaledSide(float(region.width()) * scale.x, 1);
    copy.copyHeight = scaledSide(float(region.height()) * scale.y, 1);
    // Dithering starts from the copy's place in the target, so a reinterpretation takes this over
    // as its dither offset.
    copy.origin = {copy.left, copy.top};
    copy.ditherMode = region.ditherMode;
    copy.resolutionScale = scale.x;
    copy.sampling = {};
    fitTexture(copy, true);

    const ScaledTargetSize size = computeScaledTargetSize(region.imageWidth, region.imageHeight, scale);
    const auto fitTarget = [&](ImageUsage usage) {
        RenderTarget* const target = targets->get(keyOf(region, usage));
        // The scale and the set change only when resize reports a change. A target that was large
        // enough keeps the scale its pixels were drawn with.
        if (!target->resize(worker, size.width, size.height)) return;
        target->resolutionScale = scale;
        resizedTargets.insert(target);
    };
    fitTarget(ImageUsage::Color);
    // Only an image that has been used as depth needs the second target; execution reads it if
    // depth was the last to change the image.
    if (image->isDepth) fitTarget(ImageUsage::Depth);
}

// Derives the target's size from its source, so it needs the source's texture. Without one nothing
// is made, and execution skips the operation if the target has no texture either.
void FramebufferOperations::prepareOperation(const ReinterpretOperation& operation, float2,
                                             std::unordered_set<const RenderTarget*>&) {
    TileCopy& source = images->tileCopyMap[operation.sourceId];
    if (!source.texture) return;

    // The same bytes are fewer large pixels, or more small ones.
    const int narrower = int(operation.targetSiz) - int(operation.sourceSiz);
    // The source is still read after this lookup, so adding an entry must not move the others.
    TileCopy& target = images->tileCopyMap[operation.targetId];
    target.id = operation.targetId;
    target.resolutionScale = source.resolutionScale;
    // Each step in size doubles the bits of a pixel. One step up gives a scale of 2, and 64 source
    // pixels become 32; one step down gives 0.5, and they become 128. The height stays, because
    // rows keep their bytes.
    target.scale = std::exp2(float(narrower));
    target.copyWidth = scaledSide(float(source.copyWidth) / target.scale, 1);
    target.copyHeight = scaledSide(float(source.copyHeight), 1);
    target.sampling = operation.sampling;
    target.origin = source.origin;
    target.ditherMode = source.ditherMode;
    fitTexture(target, false);
}

// The arguments are stored in members for the overloads that the visit calls. Everything that the
// loop records, such as uploads, fills and resolves, precedes the copies in the command list, and
// these precede the reinterpretations.
void FramebufferOperations::execute(std::span<const FramebufferOperation> operations, FramebufferTexturePool& pool,
                                    const RamSnapshotStore& store, uint32_t key, uint64_t currentFrame) {
    changedPixels = &pool;
    snapshots = &store;
    snapshotKey = key;
    frame = currentFrame;
    copies.clear();
    reinterpretations.clear();
    for (const FramebufferOperation& operation : operations)
        std::visit([this](const auto& each) { executeOperation(each); }, operation);
    if (!copies.empty()) recordCopies();
    if (!reinterpretations.empty()) recordReinterpretations();
}

// Draws changed pixels onto the target that holds the image's latest state, colour or depth.
// Nothing happens when the image or the pool texture is gone, when neither kind of target has
// changed the image, or when the target is empty.
void FramebufferOperations::executeOperation(const RamUploadOperation& operation) {
    RamFramebuffer* const image = images->lookupIntKeyEntry(operation.address);
    FramebufferTexture* const pixels = changedPixels->find(operation.poolTextureId);
    if (!image || !pixels || image->modifiedBy == ImageUsage::None) return;
    RenderTarget* const target = targets->get({operation.address, operation.width, operation.siz, image->modifiedBy});
    if (!target->isEmpty()) target->drawTextureFitted(worker, *pixels, operation.width, operation.height, 0, *shaders);
}

// Gives a new target its first content. It is cleared before the rows are drawn, so its pixels are
// defined even when the snapshots have no rows for it and copyRowsFromRam returns null.
void FramebufferOperations::fillFromRam(RamFramebuffer& image, RenderTarget& target, ImageUsage usage) {
    if (usage == ImageUsage::Depth) target.clearDepth(worker);
    else target.clearColor(worker);
    const uint8_t format = usage == ImageUsage::Depth ? FormatDepth : FormatRGBA;
    FramebufferTexture* const rows = image.copyRowsFromRam(worker, *snapshots, *changedPixels, usage, format,
                                                           snapshotKey, 0, image.height, *shaders);
    if (rows) target.drawTextureFitted(worker, *rows, image.width, image.height, 0, *shaders);
}

// Brings the colour target up to date and queues the copy. The entry's address comes from prepare.
// When the image or its target is missing, the copy's texture keeps what it held.
void FramebufferOperations::executeOperation(const TileCopyOperation& operation) {
    TileCopy& copy = images->tileCopyMap[operation.tileCopyId];
    RamFramebuffer* const image = images->lookupIntKeyEntry(copy.address);
    if (!image) return;
    RenderTarget* const target = targets->get(keyOf(operation.region, ImageUsage::Color));
    if (target->isEmpty()) return;
    if (target->isNew) fillFromRam(*image, *target, ImageUsage::Color);
    // On the console, colour and depth are the same bytes. If the image was last changed as depth,
    // the changed rectangle has to be carried over to the colour target, or the copy would show
    // older pixels. A new depth target must be filled before that, as it is read here.
    if (image->modifiedBy == ImageUsage::Depth) {
        RenderTarget* const depth = targets->get(keyOf(operation.region, ImageUsage::Depth));
        if (!depth->isEmpty()) {
            if (depth->isNew) fillFromRam(*image, *depth, ImageUsage::Depth);
            const FixedRect& rect = image->modifiedRect;
            target->copyFromTarget(worker, *depth, rect.leftPixel(false), rect.topPixel(false), rect.width(false, true),
                                   rect.height(false, true), *shaders);
        }
        image->resetModifiedRect();
    }
    // The copy samples the read texture, so drawn samples have to be resolved into it first.
    target->resolve(worker, *shaders);
    if (!target->readDescriptorSet) {
        target->readDescriptorSet = std::make_unique<TextureCopyDescriptorSet>(worker->device);
        target->readDescriptorSet->descriptorSet->setTexture(target->readDescriptorSet->gInput,
                                                             target->getReadTexture(), RenderTextureLayout::SHADER_READ,
                                                             target->getReadTextureView());
    }
    // Both pointers are used again in recordCopies, so no target or entry may be removed until
    // then.
    copies.push_back({target, &copy});
}

// Collects the layout changes of all copies into one set of barriers before the draws and one
// after them, instead of interrupting each draw.
void FramebufferOperations::recordCopies() {
    std::vector<RenderTextureBarrier> before, after;
    for (const auto& [source, copy] : copies) {
        before.push_back({copy->texture.get(), RenderTextureLayout::COLOR_WRITE});
        before.push_back({source->getReadTexture(), RenderTextureLayout::SHADER_READ});
        after.push_back({copy->texture.get(), RenderTextureLayout::SHADER_READ});
    }
    barriers(worker, RenderBarrierStages::GRAPHICS, before);

    RenderCommandList& commands = *worker->commandList;
    commands.setPipeline(shaders->textureCopy.pipeline.get());
    commands.setGraphicsPipelineLayout(shaders->textureCopy.pipelineLayout.get());
    // No vertex buffer is bound: the shader makes the three vertices of each draw from their
    // index.
    commands.setVertexBuffers(0, nullptr, 0, nullptr);
    for (const auto& [source, copy] : copies) {
        // Cuts the copy off at the source's edge. With a source 640 wide, a copy of 80 from 600
        // keeps 40 pixels. One from 700 gives 640 - 640 = 0 and is skipped; without the inner
        // minimum the unsigned subtraction would wrap to a huge width.
        const uint32_t width = std::min(copy->copyWidth, source->width - std::min(copy->left, source->width));
        const uint32_t height = std::min(copy->copyHeight, source->height - std::min(copy->top, source->height));
        if (width == 0 || height == 0) continue;
        const RenderViewport viewport = {0, 0, float(width), float(height)};
        const RenderRect scissor = {0, 0, int32_t(width), int32_t(height)};
        const TextureCopyCB constants = {{float(copy->left), float(copy->top)}, {float(width), float(height)}};
        commands.setFramebuffer(copy->framebuffer.get());
        commands.setViewports(&viewport, 1);
        commands.setScissors(&scissor, 1);
        commands.setGraphicsDescriptorSet(source->readDescriptorSet->descriptorSet.get(), 0);
        commands.setGraphicsPushConstants(0, &constants);
        commands.drawInstanced(3, 1, 0, 0);
    }
    // Skipped copies are included, so that their textures too end up readable. The compute stage
    // is named because reinterpretations read the copies next.
    barriers(worker, RenderBarrierStages::GRAPHICS | RenderBarrierStages::COMPUTE, after);
}

// Picks the palette, fills a descriptor set and queues the constants; the dispatch follows in
// recordReinterpretations. A hash of 0 means that no palette is used.
void FramebufferOperations::executeOperation(const ReinterpretOperation& operation) {
    TileCopy& source = images->tileCopyMap[operation.sourceId];
    TileCopy& target = images->tileCopyMap[operation.targetId];
    if (!source.texture || !target.texture) return;

    const RenderTexture* palette = nullptr;
    if (operation.tlutHash) {
        uint32_t index;
        if (textureCache->useTextureIndex(operation.tlutHash, frame, index))
            palette = textureCache->getTexture(index)->tmem.get();
    }
    // The shader's palette slot has to hold some texture, so a tiny one is bound when there is
    // none. It is made once and needs its barrier only then, since nothing writes to it.
    if (!palette) {
        if (!images->dummyTexture) {
            images->dummyTexture = worker->device->createTexture({.dimension = RenderTextureDimension::TEXTURE_1D,
                                                                  .width = 4,
                                                                  .height = 1,
                                                                  .format = RenderFormat::R8_UINT});
            worker->commandList->barriers(RenderBarrierStages::COMPUTE,
                                          {images->dummyTexture.get(), RenderTextureLayout::SHADER_READ});
        }
        palette = images->dummyTexture.get();
    }

    // Each operation takes a set of its own: the sets are read when the command list runs, so
    // reusing one here would change what an earlier dispatch sees.
    if (images->descriptorSetsUsed == images->descriptorSets.size())
        images->descriptorSets.push_back(std::make_unique<FbReinterpretDescriptorSet>(worker->device));
    FbReinterpretDescriptorSet& set = *images->descriptorSets[images->descriptorSetsUsed++];
    set.descriptorSet->setTexture(set.gInputColor, source.texture.get(), RenderTextureLayout::SHADER_READ);
    set.descriptorSet->setTexture(set.gInputTLUT, palette, RenderTextureLayout::SHADER_READ);
    set.descriptorSet->setTexture(set.gOutput, target.texture.get(), RenderTextureLayout::GENERAL);
    // The resolution is that of the target, as the shader runs once for each target pixel and uses
    // the scale to find the source. The seed changes with the id and the write timestamp, so the
    // noise differs between copies and over time.
    reinterpretations.push_back({&target,
                                 {.resolution = {target.copyWidth, target.copyHeight},
                                  .sampleScale = target.scale,
                                  .srcSiz = operation.sourceSiz,
                                  .srcFmt = operation.sourceFormat,
                                  .dstSiz = operation.targetSiz,
                                  .dstFmt = operation.targetFormat,
                                  .tlutFormat = operation.tlutHash ? uint32_t(operation.tlutFormat) : 0,
                                  .ditherPattern = target.ditherMode,
                                  .ditherRandomSeed = uint32_t(target.id + images->writeTimestamp),
                                  .ditherOffset = target.origin,
                                  .usesHDR = shaders->usesHDR,
                                  .resolutionScale = target.resolutionScale},
                                 set.descriptorSet.get()});
}

// All targets become writable together and readable together. No source may therefore be a target
// of the same batch, as it would be read in the wrong layout.
void FramebufferOperations::recordReinterpretations() {
    std::vector<RenderTextureBarrier> textures;
    for (const ReinterpretRecord& record : reinterpretations)
        textures.push_back({record.target->texture.get(), RenderTextureLayout::GENERAL});
    barriers(worker, RenderBarrierStages::COMPUTE, textures);

    RenderCommandList& commands = *worker->commandList;
    commands.setPipeline(shaders->fbReinterpret.pipeline.get());
    commands.setComputePipelineLayout(shaders->fbReinterpret.pipelineLayout.get());
    for (const ReinterpretRecord& record : reinterpretations) {
        commands.setComputeDescriptorSet(record.set, 0);
        commands.setComputePushConstants(0, &record.constants);
        // The division rounds up, for groups of 8 by 8 pixels: 64 pixels need 8 groups and 65 need
        // 9, or the last column would stay unwritten.
        commands.dispatch((record.constants.resolution.x + 7) / 8, (record.constants.resolution.y + 7) / 8, 1);
    }
    for (RenderTextureBarrier& barrier : textures) barrier.layout = RenderTextureLayout::SHADER_READ;
    barriers(worker, RenderBarrierStages::GRAPHICS | RenderBarrierStages::COMPUTE, textures);
}

} // namespace Ulvo
