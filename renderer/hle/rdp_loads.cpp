/*
 * Turns load commands into recorded operations and later carries those out on TMEM. The commands
 * first store their rectangle in the tile; recordLoad then works out the console memory that is
 * read, drops what is empty or out of range, ends the framebuffer pair if its images are read, and
 * appends the operation. Where the GPU may copy, it also notes which words of TMEM come from a
 * drawn image. replayLoad builds the LoadArea again from the operation, so both stages agree on
 * what a load covers.
 */
#include "platform/report_once.hpp"
#include "renderer/common/console_memory.hpp"
#include "renderer/hle/rdp.hpp"
#include "renderer/hle/state.hpp"

#include <algorithm>
#include <bit>
#include <cstdio>
#include <optional>
#include <span>

namespace Ulvo {

/// What a load copies: rows of 64-bit words. A palette's words are made of one colour each.
struct RDP::LoadArea {
    LoadOperationType type;
    uint32_t start, rowBytes;         // in console memory
    uint32_t sourceBytes = 8;         // that a word is made of
    int32_t rows, words;              // words in a row; what isn't positive copies nothing
    uint32_t wordBytes, tmemRowBytes; // in TMEM, or in one half of it

    LoadArea(LoadOperationType t, const TileDescriptor& tile, const ImageDescriptor& image)
        : type(t), rowBytes(image.rowBytes()), wordBytes(tile.isSplit() ? 4 : 8) {
        // The corners of a block are whole texels, not quarters. With siz 2 a texel is (1 << 2 >>
        // 1) = 2 bytes, and uls 0 with lrs 1023 makes (1023 >> 2) + 1 = 256 words.
        if (type == LoadOperationType::Block) {
            start = image.address + (tile.uls << image.siz >> 1) + tile.ult * rowBytes;
            rows = 1;
            words = ((tile.lrs - tile.uls) >> (4 - tile.siz)) + 1;
            tmemRowBytes = 0;
            return;
        }
        // Here the corners are quarter texels. A tile of siz 2 from 0 to 124 has its last texel 31
        // after the first and takes (31 >> 2) + 1 = 8 words. A palette spends a word on each
        // colour, so its width isn't divided and its rows lie four times as far apart.
        const bool isPalette = type == LoadOperationType::TLUT;
        const int32_t texels = (tile.lrs >> 2) - (tile.uls >> 2);
        start = image.address + (tile.uls >> 2 << image.siz >> 1) + (tile.ult >> 2) * rowBytes;
        rows = (tile.lrt >> 2) - (tile.ult >> 2) + 1;
        if (isPalette) sourceBytes = 2;
        words = (isPalette ? texels : texels >> (4 - tile.siz)) + 1;
        tmemRowBytes = tile.line * (isPalette ? 32 : 8);
    }

    // Has to be asked before length(), end() or tmemWords(): they use rows - 1 as an unsigned
    // number, which wraps around when there are no rows.
    bool isEmpty() const { return rows <= 0 || words <= 0; }
    uint64_t length() const { return uint64_t(rows - 1) * rowBytes + uint64_t(words) * sourceBytes; }
    uint32_t end() const { return start + uint32_t(length()); }
    uint32_t tmemWords() const { return (words * wordBytes + (rows - 1) * tmemRowBytes) / 8; }
};

namespace {

constexpr uint64_t tileCopyWork = 0x4000; // to have a part of an image in a texture of its own

/// TMEM, or each half of it, is a ring of this many words.
uint32_t tmemMask(const TileDescriptor& tile) { return tile.isSplit() ? 255 : 511; }

/// The first byte comes lowest.
uint64_t readBytes(const uint8_t* memory, uint32_t address) {
    // A word comes with its first byte highest, hence the swap: the bytes 11 22 33 44 arrive as
    // 0x11223344 and become 0x44332211. Other addresses reach the same result byte by byte.
    if (address % 4 == 0)
        return __builtin_bswap32(readConsoleWord(memory, address)) |
               uint64_t(__builtin_bswap32(readConsoleWord(memory, address + 4))) << 32;
    uint64_t bytes = 0;
    for (uint32_t i = 0; i < 8; ++i) bytes |= uint64_t(readConsoleByte(memory, address + i)) << (8 * i);
    return bytes;
}

uint64_t readPaletteColor(const uint8_t* memory, uint32_t address) {
    const uint64_t color = readConsoleByte(memory, address) | readConsoleByte(memory, address + 1) << 8;
    return color * 0x0001000100010001;
}

/// Addresses wrap around. In the split layout each half of TMEM takes half of the word.
void writeTMEM(std::array<uint8_t, 4096>& tmem, uint32_t address, uint64_t bytes, bool isSplit, bool exchangeHalves) {
    if (isSplit) {
        // Here the exchange is one of places: flipping bit 2 makes 0 and 4 trade. The word holds
        // two texels of four bytes; the first two bytes of both go to the lower half of TMEM, the
        // others to the same place 2048 bytes further up.
        const uint32_t place = (address & 2047) ^ (exchangeHalves ? 4 : 0);
        const uint32_t redGreen = uint32_t(bytes & 0xFFFF) | uint32_t(bytes >> 32 & 0xFFFF) << 16;
        const uint32_t blueAlpha = uint32_t(bytes >> 16 & 0xFFFF) | uint32_t(bytes >> 48) << 16;
        std::memcpy(&tmem[place], &redGreen, 4);
        std::memcpy(&tmem[place + 2048], &blueAlpha, 4);
    } else {
        // Rotating by 32 bits swaps the two 4-byte halves. The address has to be a multiple of 8,
        // or the copy could run over the end of TMEM.
        if (exchangeHalves) bytes = std::rotl(bytes, 32);
        std::memcpy(&tmem[address & 4095], &bytes, 8);
    }
}

} // namespace

void RDP::loadTile(uint8_t tile, uint16_t uls, uint16_t ult, uint16_t lrs, uint16_t lrt) {
    setTileRect(tile, uls, ult, lrs, lrt);
    if (lrs >= uls) recordLoad(LoadOperationType::Tile, tile);
}

// dxt travels in the place of the lower edge, where replayLoad finds it again. With lrs at 2048 or
// more nothing is loaded, though the tile's rectangle has been set.
void RDP::loadBlock(uint8_t tile, uint16_t uls, uint16_t ult, uint16_t lrs, uint16_t dxt) {
    setTileRect(tile, uls, ult, lrs, dxt);
    if (lrs >= uls && lrs < 2048) recordLoad(LoadOperationType::Block, tile);
}

void RDP::loadTLUT(uint8_t tile, uint16_t uls, uint16_t ult, uint16_t lrs, uint16_t lrt) {
    setTileRect(tile, uls, ult, lrs, lrt);
    recordLoad(LoadOperationType::TLUT, tile);
}

void RDP::recordLoad(LoadOperationType type, uint8_t index) {
    state.setChangeBit(Change::Texture); // the tile has another rectangle, even if nothing is loaded
    const TileDescriptor& tile = tiles[index];
    const LoadArea area(type, tile, textureImage);
    if (area.isEmpty()) return;
    if (!isInConsoleMemory(area.start, area.length()))
        return platform::report_once("A texture load that reads past the console's memory was left out.");

    if (state.core.userConfig->developerMode) warnOfSizes(type, index);
    flushIfFramebufferRead(area.start, area.end());

    // Old notes on these words have to go first, because noteFramebufferLoad puts new ones on the
    // same words.
    state.resourceMaps.forgetTMEMRange(tile.tmem, area.tmemWords(), tmemMask(tile));
    const bool readsDrawnImage = state.core.emulatorConfig->copyWithGPU && noteFramebufferLoad(area, tile);
    loadWork += uint64_t(area.rows) * area.words;
    state.drawData().loadOperations.push_back(
        {type, tile, textureImage, index, tile.uls, tile.ult, tile.lrs, tile.lrt, readsDrawnImage});
}

/// When the load reads an image that the GPU has drawn, remembers that those words of TMEM stand for a part of it. True
/// when that part was drawn in this frame.
bool RDP::noteFramebufferLoad(const LoadArea& area, const TileDescriptor& tile) {
    const uint32_t start = area.start, end = area.end();
    const RamFramebuffer* image = state.resourceMaps.findNewestOverlapping(start, end);
    if (!image) return false;

    std::optional<TileCopyRegion> region;
    const bool isRectangle = area.rows == 1 || area.rowBytes == image->imageRowBytes(image->width);
    if (area.type == LoadOperationType::Tile && isRectangle)
        region = ResourceMaps::makeTileCopyRegion(*image, start, end,
                                                  tile.line << ((tile.isSplit() ? 5 : 4) - tile.siz), area.rows);
    else if (area.type == LoadOperationType::Block) region = ResourceMaps::makeTileCopyRegion(*image, start, end, 0, 0);

    const AddressRange drawn{image->addressStart,
                             image->addressStart + image->imageRowBytes(image->width) * image->maxHeight};
    const bool isNew = drawn.overlaps(start, end);
    const std::span<TMEMRange> ranges = state.resourceMaps.noteTMEMFromFramebuffer(
        image->addressStart, tile.tmem, std::min(area.tmemWords(), 512u), tmemMask(tile), tile.isSplit(), isNew);
    if (!region) return isNew;

    // A copy weighs as much as 0x4000 = 16384 loaded words, 32 times the whole of TMEM.
    loadWork += tileCopyWork;
    const uint64_t id = state.resourceMaps.allocateTileCopy(region->right - region->left, region->bottom - region->top);
    for (TMEMRange& range : ranges) {
        range.region = *region;
        range.tileCopyId = id;
    }
    state.pendingFramebufferOperations.push_back(TileCopyOperation{id, *region});
    return isNew;
}

void RDP::warnOfSizes(LoadOperationType type, uint8_t index) {
    WorkloadDrawData& drawData = state.drawData();
    // The operation isn't in the list yet, so the list's size is the index it will get. recordLoad
    // therefore calls this before it appends.
    const uint32_t operation = uint32_t(drawData.loadOperations.size());
    const unsigned imageSize = textureImage.siz, tileSize = tiles[index].siz;
    const auto warn = [&](const char* format, auto... values) {
        char message[256];
        std::snprintf(message, sizeof message, format, operation, values...);
        drawData.warnings.push_back({Warning::Kind::LoadOperation, message, operation});
    };
    if (type == LoadOperationType::TLUT) {
        if (imageSize != Size16Bit)
            warn("Load Operation #%u: RDP::loadTLUT called with incorrect texture image siz %u. Loading TLUTs that "
                 "don't use 16-bit formats might not work correctly.",
                 imageSize);
        if (tileSize != Size4Bit)
            warn("Load Operation #%u: RDP::loadTLUT called with incorrect tile descriptor #%u with siz %u. Loading "
                 "TLUTs that don't use 4-bit formats as their tile size might not work correctly.",
                 unsigned(index), tileSize);
    } else if (imageSize != tileSize) {
        warn("Load Operation #%u: RDP::%s called with texture image siz %u and tile descriptor #%u with siz %u. Pixel "
             "size mismatch might not work correctly.",
             type == LoadOperationType::Tile ? "loadTile" : "loadBlock", imageSize, unsigned(index), tileSize);
    }
}

/// A load must find what was drawn before it, so it ends the framebuffer pair whose images it reads.
void RDP::flushIfFramebufferRead(uint32_t start, uint32_t end) {
    const FramebufferPair& pair = state.currentPair();
    // Compares whole rows and ignores the left and right edges. At 640 bytes a row, drawing on
    // rows 10 to 20 covers bytes 6400 to 12800 of the image, and a load that ends at 6400 doesn't
    // touch it.
    const auto isRead = [&](uint32_t address, uint32_t rowBytes, const FixedRect& drawn) {
        return !drawn.isEmpty() && int64_t(address) + int64_t(drawn.topPixel(false)) * rowBytes < end &&
               start < int64_t(address) + int64_t(drawn.bottomPixel(true)) * rowBytes;
    };
    if (isRead(pair.colorAddress, uint32_t(pair.colorWidth) << pair.colorSiz >> 1, pair.drawnColorRect)) {
        // The mark makes checkFramebufferPair begin a new pair at the next draw, though the image
        // is the same. The draw call is flushed while its own pair is still open.
        colorImageChanged = true;
        state.flushDrawCall();
        state.endFramebufferPair(FramebufferPair::EndReason::ColorSampled);
    } else if (isRead(pair.depthAddress, pair.colorWidth * 2, pair.drawnDepthRect)) {
        depthImageChanged = true;
        state.flushDrawCall();
        state.endFramebufferPair(FramebufferPair::EndReason::DepthSampled);
    }
}

void RDP::replayLoad(const LoadOperation& operation) {
    const TileDescriptor& tile = operation.tile;
    loadOperationsByTMEM[tile.tmem & 511] = operation;

    const LoadArea area(operation.type, tile, operation.textureImage);
    const bool isSplit = tile.isSplit(), isPalette = area.type == LoadOperationType::TLUT;
    if (area.type == LoadOperationType::Block) {
        // Its row is cut into lines by a counter: dxt is how much of a line one word takes.
        const uint32_t dxt = operation.lrt;
        // 2048 parts make a line: with dxt 256 the halves change over after every 8 words, and
        // place also skips the tile's line. A dxt above 2048 can finish two lines with one word,
        // hence the inner loop; 0 finishes none.
        uint32_t place = tile.tmem * 8, lineParts = 0;
        bool exchangeHalves = false;
        for (int32_t i = 0; i < area.words; ++i) {
            writeTMEM(tmem, place, readBytes(state.rdram, area.start + 8 * i), isSplit, exchangeHalves);
            for (lineParts += dxt; lineParts >= 2048; lineParts -= 2048) {
                place += tile.line * 8;
                exchangeHalves = !exchangeHalves;
            }
            place += area.wordBytes;
        }
        return;
    }
    // Odd rows have their halves exchanged, like every second line of a block.
    for (int32_t row = 0; row < area.rows; ++row) {
        const uint32_t source = area.start + row * area.rowBytes;
        const uint32_t place = tile.tmem * 8 + row * area.tmemRowBytes;
        for (int32_t i = 0; i < area.words; ++i)
            writeTMEM(tmem, place + i * area.wordBytes,
                      isPalette ? readPaletteColor(state.rdram, source + 2 * i)
                                : readBytes(state.rdram, source + 8 * i),
                      isSplit, row % 2 != 0);
    }
}

} // namespace Ulvo
