/// Which texture each tile of a frame shows. Texture memory is filled here as the frame's loads left it before every
/// draw.
#include <algorithm>
#include <array>
#include <bit>

#include "renderer/hle/state.hpp"

namespace Ulvo {

void State::resolvePairTextures(FramebufferPair& pair, uint32_t& loadCursor, uint32_t& tileCursor) {
    for (const Projection& projection : pair.projections) {
        for (const DrawCall& drawCall : projection.drawCalls) {
            for (; loadCursor < drawCall.loadOpStart + drawCall.loadOpCount; ++loadCursor)
                rdp.replayLoad(recording->loadOperations[loadCursor]);
            for (; tileCursor < drawCall.rdpTileIndex + drawCall.rdpTileCount; ++tileCursor) {
                DrawCallTile& tile = recording->drawCallTiles[tileCursor];
                if (!tile.valid) continue;
                if (!tile.fromFramebuffer) findTexture(tile);
                else if (tile.reinterpret) reinterpretCopy(pair, drawCall, tile);
            }
        }
    }
}

void State::findTexture(DrawCallTile& tile) {
    uint64_t& hash = tile.textureReference;
    TextureCache* cache = core.textureCache;
    if (!cache) { // without a GPU, textures only get their names
        if (!hash)
            hash = tile.exceedsTMEM ? hashTmemRegion(rdp.tmem, 0, tmemSize)
                                    : hashTmemTexture(rdp.tmem, tile.tile, tile.width, tile.height, tile.tlutMode);
    } else if (hash) {
        textureDumper.queueKnownHash(hash, *cache, frameCounter, tile.width, tile.height);
    } else if (tile.exceedsTMEM) {
        hash = textureDumper.queueTmemRegion(rdp.tmem, *cache, frameCounter, 0, tmemSize, tile.width, tile.height);
    } else {
        hash = textureDumper.queueTexture(rdp.tmem, tile.tile, *cache, frameCounter, tile.width, tile.height,
                                          tile.tlutMode);
    }
}

/// The tile's palette, as a texture with TMEM's layout.
uint64_t State::findPalette(const TileDescriptor& tile) {
    // Shaders look for it where the one of 8-bit texels lies.
    constexpr uint16_t place = tmemSize / 2, wordsEach = 16 * 8;
    std::array<uint8_t, tmemSize> memory = rdp.tmem;
    const bool isSmall = tile.siz == Size4Bit;
    if (isSmall) std::copy_n(&rdp.tmem[place + tile.palette % 16 * wordsEach], wordsEach, &memory[place]);
    const uint16_t size = isSmall ? wordsEach : tmemSize - place;
    return core.textureCache
               ? textureDumper.queueTmemRegion(memory, *core.textureCache, frameCounter, place, size, 0, 0)
               : hashTmemRegion(memory, place, size);
}

void State::reinterpretCopy(FramebufferPair& pair, const DrawCall& drawCall, DrawCallTile& tile) {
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
    operation.targetId = resourceMaps.allocateTileCopy(tile.framebufferWidth, tile.framebufferHeight);
    tile.textureReference = operation.targetId;
    pair.framebufferOperations.push_back(operation);
}

} // namespace Ulvo
