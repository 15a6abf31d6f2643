/*
 * Holds the state that RDP commands set, in the form the renderer uses. Most setters unpack their
 * values, store them and set a change bit in State; the colour and depth image raise flags of
 * their own instead, and only when the address is new and may be drawn to. Combiner, colours and
 * scissor live on stacks: setters write the top entry, and a pop brings back the one below.
 * Rectangles are in quarters of a pixel, and their alignment depends on the width of the current
 * colour image, so that image has to be set first.
 */
#include "renderer/hle/rdp.hpp"

#include "platform/report_once.hpp"
#include "renderer/common/colour_conversion.hpp"
#include "renderer/hle/gbi_manager.hpp"
#include "renderer/hle/state.hpp"

#include <algorithm>
#include <cstdio>
#include <utility>

namespace Ulvo {

// Lengths in 64-bit words, by the low six bits of the command. A triangle has 4 words for its
// edges, 8 for shade, 8 for texture and 2 for depth: 0x08 takes 4, 0x0D takes 14 and 0x0F takes
// 22.
const std::array<uint8_t, 64> commandWordCounts = [] {
    std::array<uint8_t, 64> counts;
    counts.fill(1);
    counts[0x24] = counts[0x25] = 2;                        // texture rectangles
    for (int triangle = 0x08; triangle <= 0x0F; ++triangle) // with shade, texture, depth
        counts[triangle] = uint8_t(4 + (triangle & 4 ? 8 : 0) + (triangle & 2 ? 8 : 0) + (triangle & 1 ? 2 : 0));
    return counts;
}();

namespace {

int32_t clampCoordinate(int32_t value, int32_t least, int32_t most) {
    // std::clamp is undefined for such bounds. Here, with a least of 100 and a most of 20, a value
    // of 50 gives 20 and a value of 10 gives 100.
    return value > most ? most : std::max(value, least); // the bounds may be the wrong way round
}

} // namespace

void RDP::setRDPGBI(GBIManager& manager) { rdpGBI = manager.getRDPGBI(); }

// Tiles and the texture, colour and depth images keep their values, and no change bits are set
// here.
void RDP::reset() {
    otherMode = 0;
    combineStack.reset();
    envColorStack.reset();
    primColorStack.reset();
    primDepth = {};
    blendColorStack.reset();
    fogColorStack.reset();
    fillColorStack.reset();
    scissorStack.reset({.rect = {0, 0, 2048 * 4, 2048 * 4}});
    convertK = {};
    keyCenter = keyScale = {};
    cutCommand = {};
    // Has to follow the reset of the scissor stack, because it writes to the entry on top.
    resetExtendedState();
}

void RDP::resetExtendedState() {
    rectAlign = scissorAlign = {};
    scissorStack.top().leftOrigin = scissorStack.top().rightOrigin = NoOrigin;
    extendedFlags = 0;
    loadWork = 0;
}

uint32_t RDP::maskAddress(uint32_t address) const {
    // With extended addressing 0x81000000 becomes 0x01000000. Without it, or when the top bit is
    // clear, only 24 bits count, and the same address becomes 0.
    return state.extendedAddressing && address >> 31 ? address & 0x7FFFFFFF : address & 0xFFFFFF;
}

/// Commands in damaged models name any place. Without them, all else is still drawn where it belongs.
bool RDP::isDrawable(uint32_t address) const {
    if (!state.core.drawableBytes || state.drawableBytes(address) > 0) return true;
    char place[40];
    std::snprintf(place, sizeof place, ": 0x%08X", address);
    platform::report_once("A display list was kept from drawing over the game's data", place);
    return false;
}

uint32_t RDP::setColorImage(uint8_t fmt, uint8_t siz, uint16_t width, uint32_t address) {
    const ImageDescriptor image{maskAddress(address), fmt, siz, width};
    // A refused image leaves the old one in place, yet the caller still gets the address that was
    // asked for. An unchanged image isn't tested again.
    if (image != colorImage && isDrawable(image.address)) {
        colorImage = image;
        colorImageChanged = true;
    }
    return image.address;
}

void RDP::setDepthImage(uint32_t address) {
    address = maskAddress(address);
    if (address != depthImageAddress && isDrawable(address)) {
        depthImageAddress = address;
        depthImageChanged = true;
    }
}

void RDP::setTextureImage(uint8_t fmt, uint8_t siz, uint16_t width, uint32_t address) {
    textureImage = {maskAddress(address), fmt, siz, width};
    state.setChangeBit(Change::Texture);
}

void RDP::setCombine(uint64_t combine) {
    combineStack.top() = combine;
    state.setChangeBit(Change::Combine);
}

void RDP::setTile(uint8_t tile, const TileDescriptor& descriptor) {
    // The descriptor replaces the whole tile, but the command that sets a tile carries no size.
    // The old corners are therefore put back, and setTileSize sets the change bit for both.
    const TileDescriptor old = std::exchange(tiles[tile], descriptor);
    setTileSize(tile, old.uls, old.ult, old.lrs, old.lrt);
}

// Sets no change bit, unlike setTileSize: whoever calls this directly has to see to it.
void RDP::setTileRect(uint8_t tile, uint16_t uls, uint16_t ult, uint16_t lrs, uint16_t lrt) {
    TileDescriptor& t = tiles[tile];
    t.uls = uls;
    t.ult = ult;
    t.lrs = lrs;
    t.lrt = lrt;
}

void RDP::setTileSize(uint8_t tile, uint16_t uls, uint16_t ult, uint16_t lrs, uint16_t lrt) {
    setTileRect(tile, uls, ult, lrs, lrt);
    state.setChangeBit(Change::Texture);
}

void RDP::setTileHashOverride(uint8_t tile, uint64_t hash) {
    tileHashOverride[tile] = hash;
    state.setChangeBit(Change::Texture);
}

void RDP::setEnvColor(uint32_t color) {
    envColorStack.top() = unpackColorRGBA8(color);
    state.setChangeBit(Change::EnvColor);
}

void RDP::setPrimColor(uint8_t lodFraction, uint8_t minLevel, uint32_t color) {
    // The fraction has 8 bits and the level 5, so 128 becomes 0.5 and a level of 8 becomes 0.25.
    // Neither reaches 1.
    primColorStack.top() = {unpackColorRGBA8(color), {float(lodFraction) / 256, float(minLevel) / 32}};
    state.setChangeBit(Change::PrimColor);
}

void RDP::setBlendColor(uint32_t color) {
    blendColorStack.top() = unpackColorRGBA8(color);
    state.setChangeBit(Change::BlendColor);
}

void RDP::setFogColor(uint32_t color) {
    fogColorStack.top() = unpackColorRGBA8(color);
    state.setChangeBit(Change::FogColor);
}

void RDP::setFillColor(uint32_t color) {
    // Stays packed, unlike the other colours, because its meaning depends on the pixel size of the
    // colour image.
    fillColorStack.top() = color;
    state.setChangeBit(Change::FillColor);
}

void RDP::setOtherMode(uint32_t high, uint32_t low) {
    // The cast has to come before the shift, since shifting a 32-bit value by 32 is undefined.
    otherMode = uint64_t(high) << 32 | low;
    state.setChangeBit(Change::OtherMode);
}

void RDP::setPrimDepth(uint16_t z, uint16_t dz) {
    // The top bit of z is dropped, so 0x7FFF is the farthest depth, about 1, while dz uses all 16
    // bits.
    primDepth = {float(z & 0x7FFF) * (1.0f / 0x7FFF), float(dz) * (1.0f / 0xFFFF)};
    state.setChangeBit(Change::PrimDepth);
}

int32_t RDP::alignToOrigin(int32_t x, uint16_t origin) const {
    // An origin counts 1024 for the full width. For 320 pixels, 512 adds 320 * 512 / 256 = 640
    // quarters, which is pixel 160, the middle. From NoOrigin on, x is left alone.
    return origin < NoOrigin ? x + int32_t(uint32_t(colorImage.width) * origin >> 8) : x;
}

FixedRect RDP::alignRect(const FixedRect& rect, const RectAlign& align) const {
    return {alignToOrigin(rect.left + align.leftOffset, align.leftOrigin), rect.top + align.topOffset,
            alignToOrigin(rect.right + align.rightOffset, align.rightOrigin), rect.bottom + align.bottomOffset};
}

void RDP::setScissor(uint8_t mode, const FixedRect& rect) { setScissorAligned(mode, rect, scissorAlign); }

void RDP::setScissorAligned(uint8_t mode, const FixedRect& rect, const RectAlign& align) {
    const FixedRect aligned = alignRect(rect, align);
    const auto clampX = [&](int32_t x) { return clampCoordinate(x, align.minX, align.maxX); };
    const auto clampY = [&](int32_t y) { return clampCoordinate(y, align.minY, align.maxY); };
    // The rectangle is stored already aligned and clamped, and the origins are kept beside it.
    scissorStack.top() = {
        .rect = {clampX(aligned.left), clampY(aligned.top), clampX(aligned.right), clampY(aligned.bottom)},
        .mode = mode,
        .leftOrigin = align.leftOrigin,
        .rightOrigin = align.rightOrigin};
    state.setChangeBit(Change::Scissor);
}

void RDP::setConvert(const std::array<int32_t, 6>& k) {
    convertK = k;
    state.setChangeBit(Change::Convert);
}

void RDP::setKeyR(uint8_t center, uint8_t scale) {
    keyCenter.x = float(center) / 255;
    keyScale.x = float(scale) / 255;
    state.setChangeBit(Change::Key);
}

void RDP::setKeyGB(uint8_t centerG, uint8_t scaleG, uint8_t centerB, uint8_t scaleB) {
    // Red comes with a command of its own, so its part is carried over here.
    keyCenter = {keyCenter.x, float(centerG) / 255, float(centerB) / 255};
    keyScale = {keyScale.x, float(scaleG) / 255, float(scaleB) / 255};
    state.setChangeBit(Change::Key);
}

void RDP::setExtendedFlagA(bool value) { setExtendedFlags(value, 1, 0); }
void RDP::setExtendedFlagB(uint8_t value) { setExtendedFlags(value, 3, 1); }
void RDP::setExtendedFlagC(bool value) { setExtendedFlags(value, 1, 3); }

void RDP::setExtendedFlags(uint32_t value, uint32_t mask, int shift) {
    // Flag A is bit 0, B bits 1 and 2, C bit 3. Setting B to 2 when the flags are 9 clears the
    // mask 6, adds 4 and gives 13; A and C survive.
    extendedFlags = (extendedFlags & ~(mask << shift)) | (value & mask) << shift;
    state.setChangeBit(Change::ExtendedFlags);
}

template <class T> void RDP::pop(StateStack<T>& stack, Change change) {
    // A pop that reports false marks no change.
    if (stack.pop()) state.setChangeBit(change);
}

void RDP::popCombine() { pop(combineStack, Change::Combine); }
void RDP::popEnvColor() { pop(envColorStack, Change::EnvColor); }
void RDP::popPrimColor() { pop(primColorStack, Change::PrimColor); }
void RDP::popBlendColor() { pop(blendColorStack, Change::BlendColor); }
void RDP::popFogColor() { pop(fogColorStack, Change::FogColor); }
void RDP::popFillColor() { pop(fillColorStack, Change::FillColor); }
void RDP::popScissor() { pop(scissorStack, Change::Scissor); }

} // namespace Ulvo
