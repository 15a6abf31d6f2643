/// What a display list draws, as a tree: framebuffer pairs hold projections, projections hold draw calls.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <utility>
#include <vector>

#include "renderer/common/fixed_rect.hpp"
#include "renderer/common/other_mode.hpp"
#include "renderer/common/tile_descriptor.hpp"
#include "renderer/shaders/gpu_records.hpp"
#include "renderer/shaders/render_params.hpp"
#include "renderer/targets/framebuffer_operation.hpp"

namespace Ulvo {

/// Parts of the state that a draw call takes a copy of; State::setChangeBit takes them.
enum class Change : uint32_t {
    Scissor = 5,
    Combine = 7,
    Texture = 8, // images, tiles, loads, and which tiles are drawn with
    OtherMode = 9,
    GeometryMode = 11,
    PrimColor = 12, // and the primitive LOD
    EnvColor = 13,
    FogColor = 14,
    FillColor = 15,
    BlendColor = 16,
    Lights = 18,
    FramebufferPair = 21,
    PrimDepth = 22,
    Convert = 23,
    Key = 24,
    ObjRenderMode = 25,
    VertexTestZ = 26,
    ExtendedFlags = 27,
};

/// Horizontal origins run from 0 (the colour image's left edge) to 1024 (its right edge).
inline constexpr uint16_t NoOrigin = 0x800;

enum class VertexTestZMode : uint8_t { None, Begin, End };

struct DrawCall {
    uint32_t callIndex = 0; // in its workload
    uint32_t writer = 0;    // of the display list's command that it began with, as ConsoleBindings::writerOf says

    // Of the vertices' world transforms. 0xFFFF and 0 without a vertex; both 0 for what is drawn in place already.
    uint16_t minWorldIndex = 0xFFFF, maxWorldIndex = 0;
    uint32_t triangleCount = 0;

    FixedRect rect;                     // of rectangles, before clipping
    int16_t rectDsdx = 0, rectDtdy = 0; // 1/1024 texel a pixel
    uint16_t rectLeftOrigin = NoOrigin, rectRightOrigin = NoOrigin;
    FixedRect scissor;
    uint8_t scissorMode = 0;
    uint16_t scissorLeftOrigin = NoOrigin, scissorRightOrigin = NoOrigin;

    uint64_t combine = 0;   // the command's first word in the low half
    uint64_t otherMode = 0; // L in the low half
    RDPParams rdpParams;
    uint32_t fillColor = 0;

    uint32_t rdpTileIndex = 0, rdpTileCount = 0; // in the workload's rdpTiles, drawCallTiles and gpuTiles
    uint32_t loadOpStart = 0, loadOpCount = 0;   // loads since the draw call before this one

    uint8_t textureOn = 0, textureTile = 0, textureLevels = 0;
    uint32_t geometryMode = 0;
    uint32_t objRenderMode = 0;
    uint32_t cullBothMask = 0, smoothShadingFlag = 0; // bits of the geometry mode in the current microcode
    bool noN = false;                                 // no clipping at the near plane
    VertexTestZMode vertexTestZMode = VertexTestZMode::None;
    uint32_t vertexTestZIndex = 0;
    uint32_t extendedFlags = 0;
    uint32_t changeBits = 0; // Change, when it was recorded

    // Filled when the frame is submitted.
    RenderParams renderParams;
    uint32_t rawVertexStart = 0;      // for rectangles and triangles that are in place already
    uint32_t faceIndexStart = 0;      // for all others
    uint32_t highlightColor = 0;      // RGBA, 0 for none
    bool interpolationEnabled = true; // it moves in frames between the game's own

    uint32_t otherModeL() const { return uint32_t(otherMode); }
    uint32_t otherModeH() const { return uint32_t(otherMode >> 32); }
    uint32_t combineL() const { return uint32_t(combine); }
    uint32_t combineH() const { return uint32_t(combine >> 32); }
};

/// A texture tile of a draw call; the RDPTile of the same index is the shaders' view of it.
struct DrawCallTile {
    TileDescriptor tile;
    uint64_t textureReference = 0;  // for the texture cache, or the id of a tile copy when fromFramebuffer is set
    uint64_t textureHash = 0;       // that texture packs and presets know the texture by; none of a tile copy
    uint16_t width = 0, height = 0; // texels that can be reached
    uint32_t rowTexels = 0;         // from row to row
    uint32_t tlutMode = 0;          // the other mode's bits: 0, 0x8000 RGBA16 or 0xC000 IA16

    // Texture coordinates that the draw samples at, in texels; the least are above the greatest until there are any.
    int32_t minS = INT32_MAX, minT = INT32_MAX;
    int32_t maxS = INT32_MIN, maxT = INT32_MIN;

    bool valid = false;
    bool exceedsTMEM = false; // it can reach texels that can't lie in TMEM
    bool fromFramebuffer = false;
    bool fromCurrentFrame = false; // the load read rows that were drawn in this frame
    bool reinterpret = false;      // the copy's pixels are of another format than the tile's
    uint8_t framebufferSiz = 0, framebufferFmt = 0;
    uint16_t framebufferWidth = 0, framebufferHeight = 0; // of the tile copy

    /// For a tile whose copy doesn't hold all that the draw samples.
    void useTMEMInstead() {
        fromFramebuffer = reinterpret = false;
        textureReference = 0;
    }
};

/// A list of records that hold lists themselves: emptied, it keeps them and their storage for the next frame.
template <class T> class ReusedList {
public:
    /// The new element is in its reset state.
    T& add() {
        if (used == items.size()) items.emplace_back();
        items[used].reset();
        return items[used++];
    }
    void clear() { used = 0; }

    size_t size() const { return used; }
    bool empty() const { return used == 0; }
    T& operator[](size_t i) { return items[i]; }
    const T& operator[](size_t i) const { return items[i]; }
    T& back() { return items[used - 1]; }
    const T& back() const { return items[used - 1]; }
    auto begin() { return items.begin(); }
    auto begin() const { return items.begin(); }
    auto end() { return items.begin() + ptrdiff_t(used); }
    auto end() const { return items.begin() + ptrdiff_t(used); }

private:
    std::vector<T> items;
    size_t used = 0;
};

enum class ProjectionType : uint32_t {
    None,
    Perspective,
    Orthographic,
    Rectangle,
    Triangle, // already in place, as rectangles are
};

/// Draw calls under one view.
struct Projection {
    ProjectionType type = ProjectionType::None;
    uint32_t transformIndex = 0; // in the workload's view and projection transforms; 0 for what is in place already
    std::vector<DrawCall> drawCalls;
    FixedRect scissorUnion;

    void reset();
    void addDrawCall(const DrawCall& drawCall);

    /// Its draw calls have face indices; the others' vertices are in place already.
    bool usesFaceIndices() const { return type == ProjectionType::Perspective || type == ProjectionType::Orthographic; }
};

/// Everything drawn into one colour image with one depth image, until either changes.
struct FramebufferPair {
    enum class EndReason : uint32_t {
        None,
        ColorSampled, // by what comes next
        DepthSampled,
        ColorImageChanged,
        DepthImageChanged,
        AllProcessed,
    };

    uint32_t colorAddress = 0;
    uint8_t colorFmt = 0, colorSiz = 0;
    uint16_t colorWidth = 0;
    uint32_t depthAddress = 0;

    // Set when the image isn't what it was when it was last drawn into, so its target starts anew.
    uint8_t colorStatus = 0, depthStatus = 0;
    bool fillsNextDepth = false; // the game clears the next pair's depth image by filling it as a colour image

    uint32_t taskValue = 0; // the display list's address
    uint64_t displayListCount = 0;

    ReusedList<Projection> projections;
    uint32_t drawCallCount = 0;
    bool usesDepthCompare = false, usesDepthUpdate = false;
    bool hasDrawnImage = false; // needs what earlier pairs drew to be in console memory first
    bool fillOnly = true;       // nothing but rectangles in fill mode
    bool isOnScreen = true;     // and gets wider with the window; found out before it is drawn for the player

    std::vector<uint32_t> framebufferIds;                    // addresses of images to forget before it is drawn
    std::vector<FramebufferOperation> framebufferOperations; // to carry out before it is drawn
    std::vector<FramebufferOperation> followingOperations;   // and after

    std::array<uint32_t, 4> ditherCounts{}; // draw calls by RGB dither mode
    FixedRect scissorUnion, drawnColorRect, drawnDepthRect;
    EndReason endReason = EndReason::None;

    void reset(); // leaves the images
    bool isEmpty() const;
    uint32_t addProjection(uint32_t transformIndex, ProjectionType type); // returns its index
    bool isLastProjection(uint32_t transformIndex, ProjectionType type) const;
    void addDrawCall(const DrawCall& drawCall); // to the last projection

    bool drawsDepth() const { return fillsNextDepth || usesDepthUpdate; }
    const FixedRect& drawnDepth() const { return fillsNextDepth ? drawnColorRect : drawnDepthRect; }

    /// Pixels of a row that belong to the image as far as the area tells that was drawn of it: a single row is often
    /// all of a buffer that isn't a picture, and then the image's width says nothing.
    uint32_t usedWidth(const FixedRect& drawn) const;

    /// False when its only draw is a rectangle that puts the blend colour on the image by the image's own alpha: such a
    /// pair alone doesn't make a new picture.
    bool passesBlendRectCheck() const;
};

} // namespace Ulvo
