/// Which texture each tile of a frame shows. Texture memory is filled here as the frame's loads left it before every
/// draw.
#include <algorithm>
#include <array>
#include <bit>

#include "renderer/hle/frame_submission.hpp"

namespace Ulvo {

void FrameSubmission::resolvePairTextures(FramebufferPair& pair, uint32_t& loadCursor, uint32_t& tileCursor) {
    WorkloadDrawData& data = state.drawData();
    for (const Projection& projection : pair.projections) {
        for (const DrawCall& drawCall : projection.drawCalls) {
            for (; loadCursor < drawCall.loadOpStart + drawCall.loadOpCount; ++loadCursor)
                state.rdp.replayLoad(data.loadOperations[loadCursor]);
            for (; tileCursor < drawCall.rdpTileIndex + drawCall.rdpTileCount; ++tileCursor) {
                DrawCallTile& tile = data.drawCallTiles[tileCursor];
                if (!tile.valid) continue;
                if (!tile.fromFramebuffer) findTexture(tile);
                else if (tile.reinterpret) reinterpretCopy(pair, drawCall, tile);
            }
        }
    }
}

void FrameSubmission::findTexture(DrawCallTile& tile) {
    uint64_t& hash = tile.textureReference;
    TextureCache* const cache = core.textureCache;
    const TMEM tmem = state.rdp.tmem;
    const uint64_t frame = state.frameCounter;
    if (hash) { // a whole background's, of which texture memory holds nothing
        tile.textureHash = hash;
        if (cache) textureNames.queueKnownHash(hash, *cache, frame, tile.width, tile.height);
        return;
    }
    if (!cache) { // without a GPU, textures only get their names
        hash = tile.exceedsTMEM ? hashTmemRegion(tmem, 0, tmemSize)
                                : hashTmemTexture(tmem, tile.tile, tile.width, tile.height, tile.tlutMode);
    } else if (tile.exceedsTMEM) {
        hash = textureNames.queueTmemRegion(tmem, *cache, frame, 0, tmemSize, tile.width, tile.height);
    } else {
        const TextureName name =
            textureNames.queueTexture(tmem, tile.tile, *cache, frame, tile.width, tile.height, tile.tlutMode);
        hash = name.reference;
        tile.textureHash = name.hash;
    }
    if (!tile.textureHash) tile.textureHash = hash;
    textureDumper.writeDump(tile.textureHash, tile.tile, tile.width, tile.height, tile.tlutMode,
                            {tmem, state.rdp.loadOperationsByTMEM, {state.rdram, 8 << 20}});
}

/// The tile's palette, as a texture with TMEM's layout.
uint64_t FrameSubmission::findPalette(const TileDescriptor& tile) {
    // Shaders look for it where the one of 8-bit texels lies.
    constexpr uint16_t place = tmemSize / 2, wordsEach = 16 * 8;
    std::array<uint8_t, tmemSize> memory = state.rdp.tmem;
    const bool isSmall = tile.siz == Size4Bit;
    if (isSmall) std::copy_n(&state.rdp.tmem[place + tile.palette % 16 * wordsEach], wordsEach, &memory[place]);
    const uint16_t size = isSmall ? wordsEach : tmemSize - place;
    return core.textureCache
               ? textureNames.queueTmemRegion(memory, *core.textureCache, state.frameCounter, place, size, 0, 0)
               : hashTmemRegion(memory, place, size);
}

void FrameSubmission::reinterpretCopy(FramebufferPair& pair, const DrawCall& drawCall, DrawCallTile& tile) {
    ReinterpretOperation operation{.sourceId = tile.textureReference,
                                   .sourceSiz = tile.framebufferSiz,
                                   .sourceFormat = tile.framebufferFmt,
                                   .targetSiz = tile.tile.siz,
                                   .targetFormat = tile.tile.fmt};

    // Games pick one channel of larger pixels by sampling every second or fourth of the small texels they are made of.
    // On a larger screen, what lies between those must not be seen.
    const uint32_t step = drawCall.rectDsdx > 0 ? drawCall.rectDsdx / 1024 : 0;
    if (core.enhancementConfig->reinterpretFixULS && tile.tile.siz < tile.framebufferSiz &&
        drawCall.rectDsdx % 1024 == 0 && std::has_single_bit(step))
        operation.sampling = {.first = uint32_t(tile.minS) % step, .step = step};

    if (tile.tlutMode) {
        operation.tlutFormat = tile.tlutMode == OtherModeH::TLUT ? PaletteFormat::IA16 : PaletteFormat::RGBA16;
        operation.tlutHash = findPalette(tile.tile);
    }
    operation.targetId = state.resourceMaps.allocateTileCopy(tile.framebufferWidth, tile.framebufferHeight);
    tile.textureReference = operation.targetId;
    pair.framebufferOperations.push_back(operation);
}

} // namespace Ulvo
