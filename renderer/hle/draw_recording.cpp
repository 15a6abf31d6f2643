/// How changes of the state and primitives become draw calls, and draw calls framebuffer pairs.
#include <algorithm>
#include <cassert>

#include "renderer/hle/render_flags.hpp"
#include "renderer/hle/state.hpp"

namespace Ulvo {

// Closes the open draw call before new state reaches it, so its triangles keep the state they were
// recorded with. The change bits stay set until applyChanges has copied what they stand for.
bool State::hasChanges() {
    if (changeBits != 0) flushDrawCall();
    if (drawCall.triangleCount == 0 && core.writerOf) { // the next primitive begins one
        const Cursor inFrameList = returnStack.empty() ? command : returnStack.front();
        drawCall.writer = core.writerOf(uint32_t(reinterpret_cast<const uint8_t*>(inFrameList) - rdram));
    }
    return changeBits != 0;
}

// Copies only the groups whose bits are set into the open call. The other fields keep the values
// of the call before, since flushDrawCall doesn't reset them. Each Change value is a bit number in
// changeBits.
void State::applyChanges() {
    const auto changed = [this](Change change) { return changeBits >> uint32_t(change) & 1; };
    RDPParams& params = drawCall.rdpParams;
    if (changed(Change::Scissor)) {
        const Scissor& scissor = rdp.scissorStack.top();
        drawCall.scissor = scissor.rect;
        drawCall.scissorMode = scissor.mode;
        drawCall.scissorLeftOrigin = scissor.leftOrigin;
        drawCall.scissorRightOrigin = scissor.rightOrigin;
    }
    if (changed(Change::Combine)) drawCall.combine = rdp.combineStack.top();
    if (changed(Change::OtherMode)) drawCall.otherMode = rdp.otherMode;
    if (changed(Change::GeometryMode)) drawCall.geometryMode = rsp.geometryMode();
    if (changed(Change::PrimColor)) {
        params.primColor = rdp.primColorStack.top().color;
        params.primLOD = rdp.primColorStack.top().lod;
    }
    if (changed(Change::EnvColor)) params.envColor = rdp.envColorStack.top();
    if (changed(Change::FogColor)) params.fogColor = rdp.fogColorStack.top();
    if (changed(Change::FillColor)) drawCall.fillColor = rdp.fillColorStack.top();
    if (changed(Change::BlendColor)) params.blendColor = rdp.blendColorStack.top();
    if (changed(Change::PrimDepth)) params.primDepth = rdp.primDepth;
    if (changed(Change::Convert)) std::copy(rdp.convertK.begin(), rdp.convertK.end(), params.convertK);
    if (changed(Change::Key)) {
        params.keyCenter = rdp.keyCenter;
        params.keyScale = rdp.keyScale;
    }
    if (changed(Change::ObjRenderMode)) drawCall.objRenderMode = rsp.objRenderMode;
    if (changed(Change::VertexTestZ)) {
        drawCall.vertexTestZMode = rsp.vertexTestZMode;
        drawCall.vertexTestZIndex = rsp.vertexTestZIndex;
    }
    if (changed(Change::ExtendedFlags)) drawCall.extendedFlags = rdp.extendedFlags;
    // Has to follow the copies above: setUpTiles reads the combiner and the other mode from
    // drawCall, not from rdp.
    if (changed(Change::Combine) || changed(Change::OtherMode) || changed(Change::Texture)) setUpTiles();
    changeBits = 0;
}

void State::setUpTiles() {
    const uint64_t loads = recording->loadOperations.size();
    // Adds to the count, as state can change several times before a triangle comes. With 10 loads
    // seen and 3 new ones the call gets start 10 and count 3; 2 more before any triangle make it
    // count 5 and start 15 - 5 = 10.
    drawCall.loadOpCount += uint32_t(loads - recording->loadOperationsSeen);
    drawCall.loadOpStart = uint32_t(loads) - drawCall.loadOpCount;
    recording->loadOperationsSeen = loads;

    const auto usesTexel = [this](int texel) {
        return combinerUsesTexel(drawCall.combine, drawCall.otherMode, texel, false);
    };
    const bool hasDetail = (drawCall.otherModeH() & OtherModeH::DetailMask) == OtherModeH::DetailTexture;
    // Three levels and a detail texture make four tiles; eight is the limit. Without levels, a
    // combiner that reads only the second texel still needs two tiles, since the tiles of a call
    // are consecutive.
    if (drawCall.otherModeH() & OtherModeH::TextureLOD) // the detail texture comes before the levels
        drawCall.rdpTileCount = std::min(drawCall.textureLevels + uint32_t(hasDetail), 8u);
    else drawCall.rdpTileCount = usesTexel(1) ? 2 : usesTexel(0) ? 1 : 0;
    if (drawCall.rdpTileCount == 0) return;

    // One index serves both rdpTiles and drawCallTiles, so each tile must add an entry to both,
    // even when setUpTile leaves it unfilled.
    drawCall.rdpTileIndex = uint32_t(recording->rdpTiles.size());
    for (uint32_t i = 0; i < drawCall.rdpTileCount; ++i) {
        const uint32_t tile = (drawCall.textureTile + i) & 7;
        setUpTile(rdp.tiles[tile], rdp.tileHashOverride[tile], recording->drawCallTiles.emplace_back(),
                  recording->rdpTiles.emplace_back());
    }
}

/// Texels that can be reached along an axis.
static uint16_t tileExtent(uint8_t mask, uint8_t clampMirror, uint16_t ul, uint16_t lr) {
    // Corners are in quarter texels and the lower one is included: 0 to 124 gives 128 / 4 = 32
    // texels. Corners in the wrong order give 1. Without clamping only the mask is a bound, and a
    // mask of 5 gives 32 as well.
    const int clamped = mask == 0 || clampMirror & TileDescriptor::Clamp ? std::max((lr - ul + 4) / 4, 1) : 0xFFFF;
    return uint16_t(std::min(clamped, mask ? 1 << mask : 0xFFFF));
}

/// A sampler clamps only at the texture's edges.
static bool fitsSampler(uint8_t mask, uint8_t clampMirror, uint16_t ul, uint16_t lr) {
    // A mask of 5 with corners 0 and 124 clamps after 31 + 1 = 32 texels, just where the texture
    // ends. With 252 it would repeat once and clamp after 64, which a sampler can't do.
    return !mask || !(clampMirror & TileDescriptor::Clamp) || lr / 4 + 1 - ul / 4 == 1 << mask;
}

// Numbers the nine pairs of addressing modes from 1: wrap across and clamp down is 1 + 0 + 2 = 3.
// Mirror together with clamp counts as clamp, because fitsSampler admits it only where clamping
// sets in before a mirrored copy.
static uint32_t nativeSamplerFor(uint32_t cms, uint32_t cmt) {
    const auto addressing = [](uint32_t clampMirror) { return std::min(clampMirror, 2u); }; // wrap, mirror, clamp
    return 1 + 3 * addressing(cms) + addressing(cmt);
}

void State::setUpTile(const TileDescriptor& tile, uint64_t hashOverride, DrawCallTile& drawCallTile, RDPTile& rdpTile) {
    if (tile.line == 0) return;
    drawCallTile.valid = true;
    drawCallTile.tile = tile;
    drawCallTile.tlutMode = drawCall.otherModeH() & OtherModeH::TLUT;
    drawCallTile.rowTexels = tile.isSplit() ? tile.line << 2 : tile.line << (4 - tile.siz);
    drawCallTile.width = tileExtent(tile.masks, tile.cms, tile.uls, tile.lrs);
    drawCallTile.height = tileExtent(tile.maskt, tile.cmt, tile.ult, tile.lrt);
    // Only a first answer, from the tile's own bounds. checkTextureTiles revises it once the
    // draws' coordinates are known.
    drawCallTile.exceedsTMEM = tile.exceedsTMEM(drawCallTile.width, drawCallTile.height);

    rdpTile.fmt = tile.fmt;
    rdpTile.siz = tile.siz;
    rdpTile.stride = tile.line * 8;
    rdpTile.address = tile.tmem * 8;
    rdpTile.palette = tile.palette;
    rdpTile.masks = tile.masks ? 1 << tile.masks : 0;
    rdpTile.maskt = tile.maskt ? 1 << tile.maskt : 0;
    rdpTile.shifts = TileDescriptor::shiftFactor(tile.shifts);
    rdpTile.shiftt = TileDescriptor::shiftFactor(tile.shiftt);
    rdpTile.uls = tile.uls;
    rdpTile.ult = tile.ult;
    rdpTile.lrs = tile.lrs;
    rdpTile.lrt = tile.lrt;
    // Without a mask there is no size to repeat at, so the axis has to clamp.
    rdpTile.cms = tile.cms | (tile.masks ? 0 : TileDescriptor::Clamp);
    rdpTile.cmt = tile.cmt | (tile.maskt ? 0 : TileDescriptor::Clamp);
    if (!drawCall.textureOn) { // all of the draw has the tile's first texel
        rdpTile.lrs = rdpTile.uls;
        rdpTile.lrt = rdpTile.ult;
        rdpTile.cms |= TileDescriptor::Clamp;
        rdpTile.cmt |= TileDescriptor::Clamp;
    }

    const TMEMLookupResult copy = resourceMaps.findTMEMTileCopy(tile.tmem, drawCallTile.rowTexels, tile.siz, tile.fmt);
    drawCallTile.fromCurrentFrame = copy.fromCurrentFrame;
    if (copy.tileCopyId && core.emulatorConfig->copyWithGPU) {
        drawCallTile.fromFramebuffer = true;
        drawCallTile.textureReference = copy.tileCopyId;
        drawCallTile.framebufferWidth = uint16_t(copy.width);
        drawCallTile.framebufferHeight = uint16_t(copy.height);
        drawCallTile.framebufferSiz = copy.siz;
        drawCallTile.framebufferFmt = copy.format;
        // With a palette the copied texels are indices, so the copy can't be sampled as colours
        // directly.
        drawCallTile.reinterpret = copy.reinterpret || drawCallTile.tlutMode;
    } else {
        drawCallTile.textureReference = hashOverride;
    }

    if (drawCall.textureOn && !drawCallTile.reinterpret && fitsSampler(tile.masks, tile.cms, tile.uls, tile.lrs) &&
        fitsSampler(tile.maskt, tile.cmt, tile.ult, tile.lrt))
        rdpTile.nativeSampler = nativeSamplerFor(rdpTile.cms, rdpTile.cmt);
}

void State::flushDrawCall() {
    // An empty call stays open and keeps its loads, so they go to the next call that has
    // triangles.
    if (drawCall.triangleCount == 0) return;
    FramebufferPair& pair = currentPair();
    assert(!pair.projections.empty()); // every primitive sees to it

    drawCall.cullBothMask = rsp.cullBothMask;
    drawCall.smoothShadingFlag = rsp.smoothShadingFlag;
    drawCall.noN = rsp.noN;
    // These bits were set after the last applyChanges, so they tell what changed behind this call,
    // not what it was drawn with.
    drawCall.changeBits = changeBits;
    drawCall.callIndex = recording->drawCallCount++;
    pair.addDrawCall(drawCall);

    // Only the first call under a marker records its place; later ones just raise the count. This
    // has to follow addDrawCall, as the index is that of the projection's last call.
    if (drawCallMarker.textureHash && drawCallMarker.count++ == 0) {
        drawCallMarker.pairIndex = uint32_t(recording->framebufferPairs.size() - 1);
        drawCallMarker.projectionIndex = uint32_t(pair.projections.size() - 1);
        drawCallMarker.callIndex = uint32_t(pair.projections.back().drawCalls.size() - 1);
    }

    // None leaves the test as it is, so calls between Begin and the next other mode are counted
    // too. The call with Begin is included, the one that ends it isn't.
    if (drawCall.vertexTestZMode != VertexTestZMode::None)
        recording->inVertexTestZ = drawCall.vertexTestZMode == VertexTestZMode::Begin;
    if (recording->inVertexTestZ) recording->testedFaceIndexCount += 3 * drawCall.triangleCount;

    // Neutral values for a minimum and a maximum: the first index of the next call replaces both.
    drawCall.minWorldIndex = 0xFFFF;
    drawCall.maxWorldIndex = 0;
    drawCall.triangleCount = 0;
    drawCall.loadOpStart = drawCall.loadOpCount = 0;
    drawCall.rectDsdx = drawCall.rectDtdy = 0;
}

void State::attachFramebufferOperations(FramebufferPair& pair, std::vector<FramebufferOperation>& operations) {
    operations.insert(operations.end(), pendingFramebufferOperations.begin(), pendingFramebufferOperations.end());
    pair.framebufferIds.insert(pair.framebufferIds.end(), pendingFramebufferIds.begin(), pendingFramebufferIds.end());
    pendingFramebufferOperations.clear();
    pendingFramebufferIds.clear();
}

void State::endList() {
    flushDrawCall();
    endFramebufferPair(FramebufferPair::EndReason::AllProcessed);
    // endFramebufferPair takes what is pending if a pair was open. Something is left only when
    // none was, and then the list may need an empty pair to carry it.
    if (pendingFramebufferOperations.empty() && pendingFramebufferIds.empty()) return;
    WorkloadDrawData& data = *recording;
    if (data.framebufferPairs.size() == data.completed.pairs)
        data.startFramebufferPair(rdp.colorImage.address, rdp.colorImage.fmt, rdp.colorImage.siz, rdp.colorImage.width,
                                  rdp.depthImageAddress);
    // Loads behind the last draw may read what it drew; the next list has their textures.
    FramebufferPair& last = data.framebufferPairs.back();
    attachFramebufferOperations(last, last.followingOperations);
}

void State::endFramebufferPair(FramebufferPair::EndReason reason) {
    // At most one pair is open at a time, so equal counts mean that there is nothing to end.
    if (recording->endedPairCount == recording->framebufferPairs.size()) return;
    FramebufferPair& pair = currentPair();
    pair.endReason = reason;
    attachFramebufferOperations(pair, pair.framebufferOperations);

    const bool usesDepth = pair.usesDepthCompare || pair.usesDepthUpdate;
    // Images can lie anywhere in the console's address space.
    const auto drawableRows = [&](uint32_t address, uint8_t siz) {
        // A width of 0 gives no row bytes; the check avoids the division and leaves no drawable
        // rows.
        const uint32_t rowBytes = imageBytes(pair.colorWidth, 1, siz);
        return rowBytes ? drawableBytes(address) / rowBytes : 0;
    };
    uint32_t maxRows = drawableRows(pair.colorAddress, pair.colorSiz);
    if (usesDepth) maxRows = std::min(maxRows, drawableRows(pair.depthAddress, Size16Bit));
    // Rectangles are in quarter pixels: 240 rows give a bottom of 960. The cap at 0x10000 rows
    // keeps the product within an int32_t.
    const FixedRect drawable = {0, 0, INT32_MAX, int32_t(std::min(maxRows, 0x10000u)) * 4};
    pair.drawnColorRect = pair.drawnColorRect.intersection(drawable);
    pair.drawnDepthRect = pair.drawnDepthRect.intersection(drawable);
    if (pair.drawnColorRect.isEmpty()) pair.drawnColorRect.makeNull();
    else trackDrawnImages(pair);

    pair.taskValue = taskValue;
    pair.displayListCount = displayListCount;
    rdp.colorImageChanged = rdp.depthImageChanged = true;
    ++recording->endedPairCount;
}

/// Notes in the images that the pair draws into what becomes of them.
void State::trackDrawnImages(FramebufferPair& pair) {
    const uint32_t rows = uint32_t(pair.drawnColorRect.bottomPixel(true));
    // The flags are read before they are cleared, so a status covers only what happened to the
    // image since they were last cleared.
    const auto track = [&](uint32_t address, uint8_t siz, uint8_t& status) -> RamFramebuffer& {
        RamFramebuffer& image = resourceMaps.getOrCreateFramebuffer(address, siz, pair.colorWidth, rows);
        status = image.widthChanged || image.sizChanged || image.overwritten;
        image.clearChangeFlags();
        return image;
    };

    RamFramebuffer& color = track(pair.colorAddress, pair.colorSiz, pair.colorStatus);
    color.addCounters(pair.ditherCounts);
    RamFramebuffer* depth = nullptr;
    if (pair.usesDepthCompare || pair.usesDepthUpdate) {
        depth = &track(pair.depthAddress, Size16Bit, pair.depthStatus);
        const auto& pairs = recording->framebufferPairs;
        if (pairs.size() > 1) {
            FramebufferPair& previous = recording->framebufferPairs[pairs.size() - 2];
            // Depth can be cleared by filling the same memory as a 16-bit colour image. The pair
            // before this one is marked when it did only that.
            if (previous.fillOnly && previous.colorAddress == pair.depthAddress && previous.colorSiz == Size16Bit)
                previous.fillsNextDepth = true;
        }
    }
    // Makes resolveTextures draw the pairs before this one into console memory before it resolves
    // this pair.
    if (pair.colorStatus || pair.depthStatus) pair.hasDrawnImage = true;

    const uint64_t timestamp = resourceMaps.nextWriteTimestamp();
    const auto write = [&](RamFramebuffer& image, uint32_t width, uint8_t format) {
        const uint32_t size = image.imageRowBytes(width) * image.height;
        image.byteSize = std::max(image.byteSize, size);
        // The count is unsigned and must not go below 0: with 100 bytes changed and 640 written,
        // 100 are subtracted.
        image.cpuChangedBytes -= std::min(image.cpuChangedBytes, size);
        image.format = format;
        image.writeTimestamp = timestamp;
        resourceMaps.markOverlapped(image, image.addressStart, image.addressStart + size);
    };
    write(color, pair.usedWidth(pair.drawnColorRect), pair.colorFmt);
    if (depth && pair.usesDepthUpdate && !pair.drawnDepthRect.isEmpty())
        write(*depth, pair.usedWidth(pair.drawnDepthRect), FormatDepth);
}

} // namespace Ulvo
