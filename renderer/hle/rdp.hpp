/// The console's rasteriser as the display list leaves it: images, texture memory with its tiles, modes, colours and
/// the scissor. Its loads are recorded and replayed when the frame is submitted; its rectangles become draw calls.
#pragma once

#include "renderer/common/load_operation.hpp"
#include "renderer/frame/draw_call.hpp"
#include "renderer/hle/gbi.hpp"
#include "renderer/hle/state_stack.hpp"

#include <array>
#include <cstdint>

namespace Ulvo {

class GBIManager;
class State;

/// Moves the edges of rectangles and scissors along with a screen that is wider than the console's.
struct RectAlign {
    uint16_t leftOrigin = NoOrigin, rightOrigin = NoOrigin; // 0 to 1024: from the colour image's left to its right edge
    int32_t leftOffset = 0, topOffset = 0, rightOffset = 0, bottomOffset = 0;       // quarter pixels
    int32_t minX = INT32_MIN, minY = INT32_MIN, maxX = INT32_MAX, maxY = INT32_MAX; // of scissors only
};

struct Scissor {
    FixedRect rect;
    uint8_t mode = 0;
    uint16_t leftOrigin = NoOrigin, rightOrigin = NoOrigin;
};

struct PrimColor {
    float4 color{};
    float2 lod{}; // fraction, minimum level
};

/// A texture rectangle's way through the texture: s and t in 1/32 texel, the steps in 1/1024 texel a pixel.
struct RectTexture {
    int16_t s = 0, t = 0;
    int16_t dsdx = 0, dtdy = 0;
    bool flip = false; // s runs down and t to the right
};

class RDP {
public:
    explicit RDP(State& s) : state(s) {}

    void setRDPGBI(GBIManager& manager);
    void reset();
    void resetExtendedState();

    // Commands. Rectangles are in quarter pixels, tiles in quarter texels, colours RGBA with 8 bits each.
    uint32_t setColorImage(uint8_t fmt, uint8_t siz, uint16_t width, uint32_t address); // returns where it really is
    void setDepthImage(uint32_t address);
    void setTextureImage(uint8_t fmt, uint8_t siz, uint16_t width, uint32_t address);
    void setCombine(uint64_t combine);
    void setTile(uint8_t tile, const TileDescriptor& descriptor); // its rectangle stays as it was
    void setTileSize(uint8_t tile, uint16_t uls, uint16_t ult, uint16_t lrs, uint16_t lrt);
    void loadTile(uint8_t tile, uint16_t uls, uint16_t ult, uint16_t lrs, uint16_t lrt);
    void loadBlock(uint8_t tile, uint16_t uls, uint16_t ult, uint16_t lrs, uint16_t dxt);
    void loadTLUT(uint8_t tile, uint16_t uls, uint16_t ult, uint16_t lrs, uint16_t lrt);
    void setEnvColor(uint32_t color);
    void setPrimColor(uint8_t lodFraction, uint8_t minLevel, uint32_t color);
    void setBlendColor(uint32_t color);
    void setFogColor(uint32_t color);
    void setFillColor(uint32_t color);
    void setOtherMode(uint32_t high, uint32_t low);
    void setPrimDepth(uint16_t z, uint16_t dz);
    void setScissor(uint8_t mode, const FixedRect& rect);
    void setConvert(const std::array<int32_t, 6>& k);
    void setKeyR(uint8_t center, uint8_t scale);
    void setKeyGB(uint8_t centerG, uint8_t scaleG, uint8_t centerB, uint8_t scaleB);
    void fillRect(const FixedRect& rect);
    void texRect(const FixedRect& rect, uint8_t tile, const RectTexture& texture);

    // Extended commands.
    void setScissorAligned(uint8_t mode, const FixedRect& rect, const RectAlign& align);
    void fillRectAligned(FixedRect rect, const RectAlign& align);
    void texRectAligned(FixedRect rect, uint8_t tile, RectTexture texture, const RectAlign& align);
    void setRectAlign(const RectAlign& align) { rectAlign = align; }
    void setScissorAlign(const RectAlign& align) { scissorAlign = align; }
    void setExtendedFlagA(bool value);
    void setExtendedFlagB(uint8_t value);
    void setExtendedFlagC(bool value);
    void pushCombine() { combineStack.push(); }
    void pushEnvColor() { envColorStack.push(); }
    void pushPrimColor() { primColorStack.push(); }
    void pushBlendColor() { blendColorStack.push(); }
    void pushFogColor() { fogColorStack.push(); }
    void pushFillColor() { fillColorStack.push(); }
    void pushScissor() { scissorStack.push(); }
    void popCombine();
    void popEnvColor();
    void popPrimColor();
    void popBlendColor();
    void popFogColor();
    void popFillColor();
    void popScissor();

    // For other drawing code.
    /// Has a tile sample the texture with this hash instead of what lies in TMEM; 0 ends that.
    void setTileHashOverride(uint8_t tile, uint64_t hash);
    /// Whether the GPU has all of an image's rows from this address on, which it can then copy at once.
    bool canCopyFromFramebuffer(uint32_t start, uint32_t rowBytes, uint32_t rowTexels, uint32_t rows);
    /// Draws triangles that are in place already: for each vertex a position (x, y in pixels), a texture coordinate and
    /// a colour.
    void drawTriangles(uint32_t count, const float4* positions, const float2* texcoords, const float4* colors,
                       uint8_t tile, uint8_t levels);
    /// Starts a new framebuffer pair when the colour or depth image is another one than the last draw's.
    void checkFramebufferPair();
    /// Notes that the draw call's tiles are sampled between these coordinates (texels).
    void extendTileSampleBounds(float2 least, float2 greatest);
    /// Where an x coordinate (quarter pixels) lies once it is anchored to the colour image.
    int32_t alignToOrigin(int32_t x, uint16_t origin) const;

    /// Fills TMEM as a load did when it was recorded. Called in the order of recording when the frame is submitted.
    void replayLoad(const LoadOperation& operation);

    std::array<uint8_t, 4096> tmem{}; // in the console's byte order; only replays write it
    ImageDescriptor textureImage;
    std::array<TileDescriptor, 8> tiles{};
    std::array<uint64_t, 8> tileHashOverride{};
    ImageDescriptor colorImage;
    bool colorImageChanged = true; // since the current framebuffer pair began, if there is one
    uint32_t depthImageAddress = 0;
    bool depthImageChanged = true;
    RectAlign rectAlign, scissorAlign;
    uint32_t extendedFlags = 0;
    std::array<LoadOperation, 512> loadOperationsByTMEM{}; // the last one that started at each word
    uint64_t loadWork = 0;                                 // of this frame's loads, in words

    uint64_t otherMode = 0; // the high half is other mode H
    StateStack<uint64_t> combineStack;
    StateStack<float4> envColorStack;
    StateStack<PrimColor> primColorStack;
    float2 primDepth{}; // z, delta z
    StateStack<float4> blendColorStack;
    StateStack<float4> fogColorStack;
    StateStack<uint32_t> fillColorStack;
    StateStack<Scissor> scissorStack;
    std::array<int32_t, 6> convertK{};
    float3 keyCenter{}, keyScale{};

    // Raw commands, which the game sends without a display list.
    const GBI* rdpGBI = nullptr;
    /// A command of which the last buffer held only the beginning.
    struct CutCommand {
        size_t held = 0, missing = 0; // 64-bit words
        std::array<DisplayListCommand, 32> words;
    } cutCommand;

private:
    struct LoadArea;

    uint32_t maskAddress(uint32_t address) const;
    bool isDrawable(uint32_t address) const;
    FixedRect alignRect(const FixedRect& rect, const RectAlign& align) const;
    void setExtendedFlags(uint32_t value, uint32_t mask, int shift);
    template <class T> void pop(StateStack<T>& stack, Change change);
    void drawRect(FixedRect rect, const RectTexture& texture, const RectAlign& align);
    void mergeDrawnRect(const FixedRect& rect);
    void useTextureTiles(uint8_t tile, uint8_t levels);
    void setTileRect(uint8_t tile, uint16_t uls, uint16_t ult, uint16_t lrs, uint16_t lrt);
    void recordLoad(LoadOperationType type, uint8_t tile);
    void warnOfSizes(LoadOperationType type, uint8_t tile);
    void flushIfFramebufferRead(uint32_t start, uint32_t end);
    bool noteFramebufferLoad(const LoadArea& area, const TileDescriptor& tile);
    void startProjection(ProjectionType type);

    State& state;
};

/// How many 64-bit words a raw command takes, by its 6-bit number.
extern const std::array<uint8_t, 64> commandWordCounts;

} // namespace Ulvo
