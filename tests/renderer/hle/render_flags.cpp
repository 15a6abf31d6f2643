/*
 * Checks how computeRenderFlags turns a draw call's modes, its tiles and the renderer's settings
 * into flags. The tests go through tables of hand-built draw calls with the flags expected of
 * them, and flagsOf supplies the arguments that a table leaves out. The other mode is one 64-bit
 * value with the command's high word in the upper half, which is why the cycle types are shifted
 * by 32 bits more.
 */
#include "renderer/hle/render_flags.hpp"

#include <ostream>

using namespace Ulvo;

namespace {

constexpr uint64_t oneCycle = 0, twoCycles = uint64_t(0x100000) << 32, copyMode = uint64_t(0x200000) << 32,
                   fillMode = uint64_t(0x300000) << 32, textureLOD = uint64_t(0x10000) << 32;
constexpr uint64_t forceBlend = 0x4000;

/// The blender's fields for both cycles.
constexpr uint64_t blender(uint64_t p1, uint64_t a1, uint64_t m1, uint64_t b1, uint64_t p2, uint64_t a2, uint64_t m2,
                           uint64_t b2) {
    // Inputs must be 0 to 3, as a field is two bits wide and the first cycle's lies directly above
    // the second's. The usual mix, with m1 and m2 at 1, is 1 << 22 | 1 << 20 = 0x500000.
    return p1 << 30 | p2 << 28 | a1 << 26 | a2 << 24 | m1 << 22 | m2 << 20 | b1 << 18 | b2 << 16;
}

// The settings come before the tiles here, unlike in computeRenderFlags. Rectangle is the default
// type, so its own flags are in the result unless the caller masks them out.
DrawRenderFlags flagsOf(const DrawCall& drawCall, ProjectionType type = ProjectionType::Rectangle,
                        const RenderFlagSettings& settings = {}, std::span<const RDPTile> tiles = {},
                        std::span<const DrawCallTile> drawCallTiles = {}) {
    return computeRenderFlags(drawCall, type, tiles, drawCallTiles, settings);
}

} // namespace

TEST(RenderFlags, Blender) {
    struct Case {
        const char* name;
        uint64_t otherMode;
        uint32_t flags;
        bool isUnusual;
    };
    // Inputs p and m pick colours, where 0 is the pixel and 1 the image behind it. Inputs a and b
    // pick their weights: b = 0 is one minus a, and b = 1 is the image's alpha. The first row
    // doesn't count as unusual because it lacks forceBlend, and copy mode ignores the same fields
    // even with it. Fog in the first cycle doesn't read the image, so one ordinary mix is left and
    // neither case flag is set.
    for (const Case& c : {
             Case{"one cycle that passes its pixel on", blender(1, 0, 1, 1, 1, 0, 1, 1), 0, false},
             Case{"one cycle, image weighted by its own alpha", forceBlend | blender(1, 0, 0, 1, 0, 0, 0, 0), 0, true},
             Case{"one cycle, the usual mix", forceBlend | blender(0, 0, 1, 0, 0, 0, 1, 0), 0, false},
             Case{"two cycles that both mix the pixel in", twoCycles | forceBlend | blender(0, 0, 1, 0, 0, 0, 1, 0),
                  RenderFlag::BlendCaseA, false},
             Case{"the second one by another alpha", twoCycles | forceBlend | blender(0, 0, 1, 0, 0, 1, 1, 0),
                  RenderFlag::BlendCaseB, false},
             Case{"the second one weighted by the image's alpha",
                  twoCycles | forceBlend | blender(0, 0, 1, 0, 0, 0, 1, 1), 0, true},
             Case{"fog, then the usual mix", twoCycles | forceBlend | blender(3, 2, 0, 0, 0, 0, 1, 0), 0, false},
             Case{"copy mode", copyMode | forceBlend | blender(1, 0, 1, 1, 1, 0, 1, 1), 0, false},
         }) {
        const DrawRenderFlags result = flagsOf({.otherMode = c.otherMode});
        EXPECT_EQ(result.flags & (RenderFlag::BlendCaseA | RenderFlag::BlendCaseB), c.flags) << c.name;
        EXPECT_EQ(result.hasUnusualBlender, c.isUnusual) << c.name;
    }
}

TEST(RenderFlags, Texels) {
    // Inputs of the combiner's two cycles, by their place in the command's words.
    constexpr uint64_t firstColorA = 1ull << 20, firstColorC = 1ull << 15, secondColorA = 1ull << 5, secondColorC = 1,
                       firstColorD = 1ull << 47, secondAlphaD = 1ull << 32, nothing = 0;
    struct Case {
        const char* name;
        uint64_t combine, otherMode;
        bool texel0, texel1;
        uint32_t tiles; // that are set up
    };
    // Each constant is the lowest bit of its field, so a product puts a value there: secondColorC
    // * 9 selects input 9, the alpha of texel 1. A single cycle takes the second cycle's inputs.
    // In the second of two cycles the texels have changed places, so value 2 there means texel 0.
    for (const Case& c : {
             Case{"no texel", nothing, oneCycle, false, false, 0},
             Case{"one cycle, texel 0", secondColorA * 1, oneCycle, true, false, 1},
             Case{"one cycle, texel 1 is the same tile", secondColorA * 2, oneCycle, false, true, 1},
             Case{"one cycle, first inputs don't count", firstColorA * 1, oneCycle, false, false, 0},
             Case{"one cycle, alpha of texel 1 as a colour", secondColorC * 9, oneCycle, false, true, 1},
             Case{"two cycles, texel 0", firstColorD * 1, twoCycles, true, false, 1},
             Case{"two cycles, texel 1", firstColorC * 9, twoCycles, false, true, 2},
             Case{"the second cycle has them exchanged", secondAlphaD * 2, twoCycles, true, false, 1},
             Case{"so texel 0 there is texel 1", secondAlphaD * 1, twoCycles, false, true, 2},
             Case{"copy", nothing, copyMode, true, false, 1},
             Case{"fill", secondColorA, fillMode, false, false, 0},
         }) {
        const uint32_t flags = flagsOf({.combine = c.combine, .otherMode = c.otherMode}).flags;
        EXPECT_EQ(bool(flags & RenderFlag::UsesTexel0), c.texel0) << c.name;
        EXPECT_EQ(bool(flags & RenderFlag::UsesTexel1), c.texel1) << c.name;
        // Texel 1 is asked for first because the count is the highest tile needed plus one: two
        // cycles that read texel 1 alone still need both tiles set up. In one cycle texel 1 comes
        // from the first tile, so the count is 1.
        const uint32_t tiles = combinerUsesTexel(c.combine, c.otherMode, 1, false)   ? 2
                               : combinerUsesTexel(c.combine, c.otherMode, 0, false) ? 1
                                                                                     : 0;
        EXPECT_EQ(tiles, c.tiles) << c.name;
    }
}

TEST(RenderFlags, SettingsAndGeometry) {
    using enum ProjectionType;
    using enum Upscale2DMode;
    constexpr uint64_t bilinear = uint64_t(0x2000) << 32;
    // Both cull bits are set and the smooth shading bit is not. Perspective triangles therefore
    // come out culled and flat, while Triangle, whose vertices are already in place, ignores the
    // geometry mode.
    const DrawCall shaded{.geometryMode = 0x600, .cullBothMask = 0x600, .smoothShadingFlag = 0x200000};
    struct Case {
        const char* name;
        DrawCall drawCall;
        ProjectionType type;
        RenderFlagSettings settings;
        uint32_t flags;
    };
    using namespace RenderFlag;
    // Rectangle alone is the projection type, since using enum declares it in this scope; the flag
    // has to be written with RenderFlag:: in front. A step of 0x400 is one texel per pixel,
    // whatever its sign. In extendedFlags, bit 0 asks for upscaling, the field from bit 1 on
    // chooses the filter, and bit 3 scales the level of detail.
    for (const Case& c : {
             Case{"what is in place isn't clipped, culled or flat",
                  shaded,
                  Triangle,
                  {},
                  NoNearClipping | SmoothShading | Upscale},
             Case{"projected triangles are as the game says", shaded, Perspective, {}, Culling | Upscale},
             Case{"an unscaled rectangle stays as it is",
                  {.rectDsdx = 0x400, .rectDtdy = -0x400},
                  Rectangle,
                  {},
                  RenderFlag::Rectangle | NoNearClipping | SmoothShading},
             Case{"unless it's asked for",
                  {.rectDsdx = 0x400, .rectDtdy = -0x400, .extendedFlags = 1},
                  Rectangle,
                  {},
                  RenderFlag::Rectangle | NoNearClipping | SmoothShading | Upscale},
             Case{"a scaled one",
                  {.rectDsdx = 0x400, .rectDtdy = 0x200},
                  Rectangle,
                  {},
                  RenderFlag::Rectangle | NoNearClipping | SmoothShading | Upscale},
             Case{"not when only original sizes are wanted",
                  {.rectDsdx = 0x400, .rectDtdy = 0x200},
                  Rectangle,
                  {.upscale2D = Original},
                  RenderFlag::Rectangle | NoNearClipping | SmoothShading},
             Case{"linear filter by the settings",
                  {},
                  Perspective,
                  {.threePointFiltering = false},
                  LinearFiltering | Upscale},
             Case{"by the draw", {.extendedFlags = 2 << 1}, Perspective, {}, LinearFiltering | Upscale},
             Case{"by the draw, where it filters at all",
                  {.otherMode = bilinear, .extendedFlags = 1 << 1},
                  Perspective,
                  {},
                  LinearFiltering | Upscale},
             Case{"which this one doesn't", {.extendedFlags = 1 << 1}, Perspective, {}, Upscale},
             Case{"level of detail",
                  {.otherMode = textureLOD, .extendedFlags = 8},
                  Perspective,
                  {},
                  ScaledLOD | Upscale},
             Case{"means nothing without it", {.extendedFlags = 8}, Perspective, {.scaleLOD = true}, Upscale},
             Case{"the target's format",
                  {},
                  Perspective,
                  {.highPrecisionColor = true, .sampleCountShift = 3},
                  HighPrecisionColor | 3u << SampleCountShift | Upscale},
         })
        EXPECT_EQ(flagsOf(c.drawCall, c.type, c.settings).flags, c.flags) << c.name;
}

TEST(RenderFlags, Tiles) {
    using namespace RenderFlag;
    const RDPTile wrap{.fmt = 0, .siz = 2, .cms = 0, .cmt = 1, .nativeSampler = 2},
        clamp{.fmt = 0, .siz = 2, .cms = 2, .cmt = 3, .nativeSampler = 9};
    constexpr uint32_t wrapFirst = 1 << FirstClampMirrorT | 2 << FirstNativeSampler,
                       wrapSecond = 1 << SecondClampMirrorT | 2 << SecondNativeSampler,
                       clampSecond = 2 << SecondClampMirrorS | 3 << SecondClampMirrorT | 9 << SecondNativeSampler;
    // Other flags, such as Upscale, are masked out. The two 0xFF fields take in the clamp, mirror
    // and sampler bits of the first and the second tile.
    constexpr uint32_t tileBits = DifferentLODTiles | ExceedsTMEM | 0xFF << 9 | 0xFF << 19;
    const auto flags = [&](uint64_t otherMode, std::vector<RDPTile> tiles,
                           std::vector<DrawCallTile> drawCallTiles = {}) {
        return flagsOf({.otherMode = otherMode}, ProjectionType::Perspective, {}, tiles, drawCallTiles).flags &
               tileBits;
    };
    EXPECT_EQ(flags(0, {}), 0u);
    // A lone tile fills the second tile's bits as well.
    EXPECT_EQ(flags(0, {wrap}), wrapFirst | wrapSecond);
    EXPECT_EQ(flags(0, {wrap, clamp}), wrapFirst | clampSecond);
    EXPECT_EQ(flags(textureLOD, {wrap, wrap, wrap}), wrapFirst | wrapSecond);
    // With level of detail, a tile that differs from the others leaves DifferentLODTiles alone,
    // without bits for single tiles. Three equal tiles are treated as if there were no level of
    // detail.
    EXPECT_EQ(flags(textureLOD, {wrap, wrap, clamp}), DifferentLODTiles);
    // One tile that exceeds texture memory is enough, even if it isn't the first.
    EXPECT_EQ(flags(0, {wrap, wrap}, {{}, {.exceedsTMEM = true}}), wrapFirst | wrapSecond | ExceedsTMEM);

    // Both come from the current frame, but fromFramebuffer makes the difference: with it set, the
    // draw doesn't count as sampling the drawn image.
    const DrawCallTile fromMemory{.fromCurrentFrame = true},
        fromCopy{.fromFramebuffer = true, .fromCurrentFrame = true};
    EXPECT_TRUE(flagsOf({}, ProjectionType::Perspective, {}, {}, {&fromMemory, 1}).samplesDrawnImage);
    EXPECT_FALSE(flagsOf({}, ProjectionType::Perspective, {}, {}, {&fromCopy, 1}).samplesDrawnImage);
}
