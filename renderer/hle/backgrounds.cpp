#include "renderer/hle/backgrounds.hpp"

#include "renderer/common/console_memory.hpp"
#include "renderer/common/other_mode.hpp"
#include "renderer/hle/state.hpp"
#include "renderer/textures/texture_cache.hpp"
#include "renderer/textures/texture_hash.hpp"

#include <algorithm>

namespace Ulvo {
namespace {

constexpr uint8_t drawTile = 0, loadTile = 7;
constexpr int32_t one = 1024; // a texel, where rows and scales are concerned

int64_t floorDivide(int64_t a, int64_t b) { return a / b - (a % b < 0); }
int64_t wrap(int64_t value, int64_t size) { return value - floorDivide(value, size) * size; }

/// What the game says. Lengths are in quarters of a texel or pixel, places in the image in 1/32 texel.
struct Background {
    static constexpr uint32_t size = 36;

    int32_t imageX, imageWidth, frameX, frameWidth;
    int32_t imageY, imageHeight, frameY, frameHeight;
    uint32_t image;
    uint8_t fmt, siz, palette;
    uint16_t loadMode, wholePalette;
    bool isMirrored;
    int32_t scaleX = one, scaleY = one; // texels a pixel
    int32_t rowsAtOnce = INT32_MAX;
    int32_t originY = 0; // where the image began before the game scrolled it

    Background(const State& state, uint32_t address, bool inCopyMode) {
        const auto half = [&](uint32_t offset) { return readConsoleHalf(state.rdram, address + offset); };
        const auto signedHalf = [&](uint32_t offset) { return int16_t(half(offset)); };
        imageX = half(0), imageWidth = half(2), frameX = signedHalf(4), frameWidth = half(6);
        imageY = half(8), imageHeight = half(10), frameY = signedHalf(12), frameHeight = half(14);
        image = state.rsp.fromSegmented(readConsoleWord(state.rdram, address + 16));
        fmt = uint8_t(half(22) >> 8) & 7, siz = uint8_t(half(22)) & 3, palette = uint8_t(half(24)) & 15;
        loadMode = half(20), wholePalette = half(24);
        isMirrored = !inCopyMode && half(26) & 1;
        if (inCopyMode) {
            rowsAtOnce = half(30) / 4 / (fmt == FormatCI ? 2 : 1);
        } else {
            scaleX = std::clamp<int32_t>(half(28), 1, INT16_MAX), scaleY = std::clamp<int32_t>(half(30), 1, INT16_MAX);
            originY = int32_t(readConsoleWord(state.rdram, address + 32));
        }
    }
};

/// An image as its rows follow each other in memory. To the right of one lies the next; behind the last, the first. It
/// is loaded in parts that take one word of texture memory each, or one in both halves of it.
struct ImageRing {
    uint32_t address, rowBytes, rows;
    bool isSplit; // see TileDescriptor

    uint32_t bytes() const { return rowBytes * rows; }
    uint32_t wordBytes() const { return isSplit ? 16 : 8; }
};

void loadWords(RDP& rdp, const ImageRing& image, uint32_t line, uint32_t offset, uint32_t row, uint32_t column,
               uint32_t words, uint32_t rows) {
    // The console exchanges the halves of every second row that it loads, and expects it of every second of the tile.
    uint32_t address = image.address + offset;
    if (row % 2 != 0) --row, ++rows, address -= image.rowBytes;

    constexpr uint32_t wordTexels = 4; // smaller texels are loaded as if they had 16 bits
    const uint8_t size = image.isSplit ? Size32Bit : Size16Bit;
    rdp.setTextureImage(FormatRGBA, size, uint16_t(image.rowBytes * 2 >> size), address);
    rdp.setTile(loadTile, {.siz = size, .line = uint16_t(line), .tmem = uint16_t(row * line + column)});
    rdp.loadTile(loadTile, 0, 0, uint16_t((words * wordTexels - 1) * 4), uint16_t((rows - 1) * 4));
}

/// Loads a part of each row, as wide as a line of texture memory. From the last row up, since one with an odd number
/// spoils what lies before it.
void loadRows(RDP& rdp, const ImageRing& image, uint32_t line, uint32_t start, uint32_t count) {
    while (count > 0) {
        const uint32_t row = count - 1;
        const uint32_t offset = uint32_t((start + uint64_t(row) * image.rowBytes) % image.bytes());
        const uint32_t untilEnd = (image.bytes() - offset) / image.wordBytes();
        if (untilEnd < line) {
            loadWords(rdp, image, line, offset, row, 0, untilEnd, 1);
            loadWords(rdp, image, line, 0, row, untilEnd, line - untilEnd, 1);
            count = row;
        } else {
            const uint32_t rows = std::min(count, offset / image.rowBytes + 1);
            count -= rows;
            loadWords(rdp, image, line, offset - (rows - 1) * image.rowBytes, count, 0, line, rows);
        }
    }
}

/// What texture packs know a background by that begins at this address, or 0 when they can't replace it. The hash
/// covers what a single load of all of it would have read. `s` and `t` are where the first texel lies in that.
uint64_t hashOf(const State& state, const Background& b, const ImageRing& image, uint32_t address, int32_t s, int32_t t,
                bool inCopyMode) {
    if (!state.core.enhancementConfig->framebufferFastPath || b.isMirrored) return 0;
    const uint32_t siz = inCopyMode ? b.siz : uint8_t(image.isSplit ? Size32Bit : Size16Bit);
    const uint32_t rowBytes = (inCopyMode ? uint32_t(b.imageWidth / 4) : image.rowBytes / 2) << siz >> 1;
    const uint32_t last = inCopyMode ? 4 : 0, first = uint32_t(s), top = uint32_t(t); // as if they were quarters
    const uint32_t texels = (first + uint32_t(b.imageWidth) - last) / 4 - first / 4;
    const uint32_t rows = (top + uint32_t(b.imageHeight) - last) / 4 - top / 4;
    const uint32_t start = address + (first / 4 << siz >> 1) + top / 4 * rowBytes;
    const uint64_t length = uint64_t(texels >> (4 - siz)) * 8 + uint64_t(rowBytes) * rows + 8;
    if (length > UINT32_MAX || !state.rdramAddress(start, uint32_t(length))) return 0;
    return hashBackground({state.rdramAddress(start, uint32_t(length)), length},
                          {b.siz, b.fmt, b.loadMode, b.wholePalette});
}

} // namespace

bool RDP::canCopyFromFramebuffer(uint32_t start, uint32_t rowBytes, uint32_t rowTexels, uint32_t rows) {
    const uint32_t end = start + rowBytes * rows;
    flushIfFramebufferRead(start, end);
    const RamFramebuffer* image = state.resourceMaps.findNewestOverlapping(start, end);
    if (!image || !state.core.emulatorConfig->copyWithGPU || rowBytes != image->imageRowBytes(image->width))
        return false;
    const auto region = ResourceMaps::makeTileCopyRegion(*image, start, end, rowTexels, rows);
    return region && region->width() >= rowTexels && region->height() >= rows;
}

void drawBackground(State& state, uint32_t address, bool inCopyMode) {
    constexpr size_t mostLoads = 0x8000; // of a frame; no game comes near
    address = state.rsp.fromSegmentedAligned8(address);
    if (!state.rdramAddress(address, Background::size) || state.drawData().loadOperations.size() > mostLoads) return;
    const Background b(state, address, inCopyMode);
    RDP& rdp = state.rdp;

    const bool isSplit = b.siz == Size32Bit && b.fmt == FormatRGBA;
    const int32_t wordTexels = isSplit ? 4 : 16 >> b.siz;
    ImageRing image{.address = b.image, .rows = uint32_t(b.imageHeight / 4), .isSplit = isSplit};
    image.rowBytes = uint32_t(b.imageWidth / 4 / wordTexels) * image.wordBytes();
    if (image.bytes() == 0) return;

    // The frame ends where the image does. A scaled one leaves out its last pixel, as the console does.
    const auto extent = [&](int32_t length, int32_t scale) {
        return inCopyMode ? length : int32_t((int64_t(length) * one / scale - 1) & ~3);
    };
    const int32_t width = std::min(b.frameWidth, extent(b.imageWidth, b.scaleX));
    const int32_t height = std::min(b.frameHeight, extent(b.imageHeight, b.scaleY)) & ~3;
    const int32_t left = b.frameX + (b.isMirrored ? b.frameWidth - width : 0), top = b.frameY & ~3;
    const FixedRect visible =
        FixedRect{left, top, left + width, top + height}.intersection(rdp.scissorStack.top().rect);
    if (visible.isEmpty()) return;
    const int32_t firstLine = (visible.top - top) / 4, lastLine = (visible.bottom - top + 3) / 4;

    const bool isFiltered = !inCopyMode && state.rsp.objRenderMode & 8 &&
                            (textureFilter(uint32_t(rdp.otherMode >> 32)) == TextureFilter::Bilinear ||
                             !state.core.enhancementConfig->fixBilerpMismatch);
    const int32_t extraTexels = isFiltered ? 1 : 0; // to the right and below

    // Columns: whole words are loaded, from the one with the first texel on.
    const int32_t wordWidth = wordTexels * 32;
    const int32_t turns = b.imageX / (b.imageWidth * 8), x = b.imageX % (b.imageWidth * 8), firstTexel = x % wordWidth;
    const int32_t sampledWidth = int32_t(int64_t(width) * b.scaleX >> 7);
    const int32_t line = (firstTexel + sampledWidth + 32 * extraTexels + wordWidth - 1) / wordWidth;

    // Rows: the console scrolls by whole lines of the screen, so that those of a scaled image stay the same.
    const int64_t scrolledLines = floorDivide((int64_t(b.imageY) - b.originY) * 32, b.scaleY);
    const int64_t firstRow = (int64_t(b.originY >> 5) + turns) * one + scrolledLines * b.scaleY;
    const auto placeOf = [&](int32_t y) { return firstRow + int64_t(y) * b.scaleY; };
    const auto rowOf = [&](int32_t y) { return floorDivide(placeOf(y), one); };
    const auto startOf = [&](int64_t row) {
        return uint32_t(wrap(row, image.rows)) * image.rowBytes + uint32_t(x / wordWidth) * image.wordBytes();
    };

    const int32_t lines = isSplit || b.fmt == FormatCI ? 256 : 512; // the rest has blue and alpha, or the palette
    int64_t rowsAtOnce = std::min(lines / line, b.rowsAtOnce);
    if (rowsAtOnce <= extraTexels) return;
    if (state.core.enhancementConfig->framebufferFastPath && !b.isMirrored) {
        const int64_t row = rowOf(firstLine), rows = rowOf(lastLine - 1) + 1 + extraTexels - row;
        if (wrap(row, image.rows) + rows <= image.rows &&
            rdp.canCopyFromFramebuffer(image.address + startOf(row), image.rowBytes, uint32_t(line) * 4,
                                       uint32_t(rows)))
            rowsAtOnce = rows;
    }

    const int32_t lastPixel = inCopyMode ? 4 : 0; // belongs to rectangles in copy mode
    const int16_t stepX = int16_t(inCopyMode ? 4 * one : b.scaleX), stepY = int16_t(b.scaleY);
    const int32_t t = int32_t(wrap(placeOf(0), one) / 32);
    const uint64_t hash = hashOf(state, b, image, image.address + startOf(rowOf(0)), firstTexel, t, inCopyMode);
    state.beginDrawCallMarker(hash);
    if (hash && state.core.textureCache && state.core.textureCache->replacements.hashInLoadedMaps(hash)) {
        rdp.setTile(drawTile, {.fmt = b.fmt, .siz = b.siz, .line = uint16_t(line)});
        rdp.setTileSize(drawTile, 0, 0, uint16_t(b.imageWidth - 4), uint16_t(b.imageHeight - 4));
        rdp.setTileHashOverride(drawTile, hash);
        rdp.texRect({left, top, left + width - lastPixel, top + height - lastPixel}, drawTile,
                    {.s = int16_t(firstTexel), .t = int16_t(t), .dsdx = stepX, .dtdy = stepY});
        rdp.setTileHashOverride(drawTile, 0);
        return state.endDrawCallMarker();
    }

    const TileDescriptor tile{.fmt = b.fmt,
                              .siz = b.siz,
                              .line = uint16_t(line),
                              .palette = b.palette,
                              .cms = uint8_t(b.isMirrored ? TileDescriptor::Mirror : 0),
                              .masks = uint8_t(b.isMirrored ? 15 : 0)};
    for (int32_t y = firstLine, next; y < lastLine; y = next) {
        const int64_t row = rowOf(y), tooFar = (row + rowsAtOnce - extraTexels) * one;
        next = int32_t(std::min<int64_t>(lastLine, y + (tooFar - placeOf(y) + b.scaleY - 1) / b.scaleY));
        const uint32_t rows = uint32_t(rowOf(next - 1) + 1 + extraTexels - row);
        loadRows(rdp, image, uint32_t(line), startOf(row), rows);

        rdp.setTile(drawTile, tile);
        rdp.setTileSize(drawTile, 0, 0, uint16_t((line * wordTexels - 1) * 4), uint16_t((rows - 1) * 4));
        rdp.texRect({left, top + y * 4, left + width - lastPixel, top + next * 4 - lastPixel}, drawTile,
                    {.s = int16_t(b.isMirrored ? -(firstTexel + sampledWidth) : firstTexel),
                     .t = int16_t(wrap(placeOf(y), one) / 32),
                     .dsdx = stepX,
                     .dtdy = stepY});
    }
    state.endDrawCallMarker();
}

} // namespace Ulvo
