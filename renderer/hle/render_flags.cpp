/*
 * Boils a draw call, its tiles and the user's settings down to one word of flag bits and two
 * booleans that stay outside the word. computeRenderFlags drives it: single conditions are ORed in
 * first, then the fields that blenderFlags and tileFlags build by themselves. Nothing is kept
 * between calls, so the result depends on the arguments alone. Flags are only ever added, so a
 * helper returns 0 where it has nothing to say.
 */
#include "renderer/hle/render_flags.hpp"

#include "renderer/common/combiner.hpp"

#include <algorithm>

namespace Ulvo {
namespace {

bool readsMemory(const BlenderInputs& inputs) {
    return inputs.p == BlenderInputs::Memory || inputs.m == BlenderInputs::Memory;
}

// Bits 1 and 2 of extendedFlags pick the rule: a value of 2 gives case 1, which heeds the draw's
// own filter, and 4 gives case 2. With threePointFiltering off, all cases come out true.
bool filtersLinearly(const DrawCall& drawCall, bool threePointFiltering) {
    switch (drawCall.extendedFlags >> 1 & 3) {
    case 1: return textureFilter(drawCall.otherModeH()) == TextureFilter::Bilinear || !threePointFiltering;
    case 2: return true;
    default: return !threePointFiltering;
    }
}

// Only rectangles can be left at their size. A step of -0x400 counts as unscaled like 0x400, so
// mirroring alone doesn't make a rectangle scaled.
bool isUpscaled(const DrawCall& drawCall, ProjectionType type, Upscale2DMode mode) {
    if (type != ProjectionType::Rectangle || mode == Upscale2DMode::All || drawCall.extendedFlags & 1) return true;
    const auto isScaled = [](int16_t step) { return std::abs(step) != 0x400; };
    return mode == Upscale2DMode::ScaledOnly && (isScaled(drawCall.rectDsdx) || isScaled(drawCall.rectDtdy));
}

// DifferentLODTiles is a mask, while the clamp, mirror and sampler names are shift counts for
// fields of 2 and 4 bits.
uint32_t tileFlags(const DrawCall& drawCall, std::span<const RDPTile> tiles) {
    if (tiles.empty()) return 0;
    const bool isLOD = drawCall.otherModeH() & OtherModeH::TextureLOD;
    const RDPTile& first = tiles.front();
    // One set of clamp and sampler fields can't describe levels that differ, so this flag goes out
    // alone, without any of them.
    if (isLOD && std::any_of(tiles.begin(), tiles.end(), [&](const RDPTile& tile) {
            return tile.cms != first.cms || tile.cmt != first.cmt || tile.fmt != first.fmt || tile.siz != first.siz;
        }))
        return RenderFlag::DifferentLODTiles;
    // With a single tile, or with levels that all agree, the second fields repeat the first, so
    // they are filled in either way.
    const RDPTile& second = tiles.size() >= 2 && !isLOD ? tiles[1] : first;
    return (first.cms & 3) << RenderFlag::FirstClampMirrorS | (first.cmt & 3) << RenderFlag::FirstClampMirrorT |
           (second.cms & 3) << RenderFlag::SecondClampMirrorS | (second.cmt & 3) << RenderFlag::SecondClampMirrorT |
           (first.nativeSampler & 15) << RenderFlag::FirstNativeSampler |
           (second.nativeSampler & 15) << RenderFlag::SecondNativeSampler;
}

} // namespace

// isUnusual is written only in some paths, so the caller has to initialise it.
uint32_t blenderFlags(const DrawCall& drawCall, bool& isUnusual) {
    using enum BlenderInputs::Color;
    using enum BlenderInputs::Factor;
    using enum BlenderInputs::MemoryFactor;
    const int cycles = blenderCycles(drawCall.otherModeL(), drawCall.otherModeH());
    const BlenderInputs first = blenderInputs(drawCall.otherModeL(), 0);
    const BlenderInputs second = blenderInputs(drawCall.otherModeL(), 1);
    // True when the image is read with two weights that needn't add up to one, which a single
    // factor can't express.
    const auto weighsFreely = [](const BlenderInputs& in) {
        return readsMemory(in) && in.b != OneMinusA && in.b != ZeroB && in.a != ZeroA;
    };
    if (cycles == 1) isUnusual = weighsFreely(first);
    if (cycles != 2) return 0;

    // A colour mixed with itself by a and 1 - a is that colour again, so such a first cycle
    // doesn't count as mixing.
    const bool firstMixes =
        readsMemory(first) && first.b != ZeroB && first.a != ZeroA && !(first.m == first.p && first.b == OneMinusA);
    if (!weighsFreely(second) && !firstMixes) return 0;

    // The second cycle's Pixel is the first one's result. With both alphas at 0.5, the first gives
    // P/2 + M/2 and the second P/4 + 3M/4: still weights that add up to one, with the product of
    // the alphas as the factor.
    const bool bothMixIn = first.m == Memory && second.m == Memory && first.b == OneMinusA && second.b == OneMinusA;
    if (bothMixIn && first.p == Pixel && second.p == Pixel && first.a == PixelAlpha && second.a == PixelAlpha)
        return RenderFlag::BlendCaseA;
    // Case A meets this condition too, so it must be tested before.
    if (bothMixIn && first.p != Memory && second.p == Pixel) return RenderFlag::BlendCaseB;
    isUnusual = true;
    return 0;
}

// One-cycle mode looks at the second set of combiner inputs. Unless asNamed is set, naming either
// texel there counts as texel 0, and texel 1 is never used.
bool combinerUsesTexel(uint64_t combine, uint64_t otherMode, int texel, bool asNamed) {
    const CombinerInputs first = combinerInputs(combine, 0), second = combinerInputs(combine, 1);
    switch (cycleType(uint32_t(otherMode >> 32))) {
    case CycleType::One:
        if (asNamed) return second.uses(texel);
        return texel == 0 && (second.uses(0) || second.uses(1));
    case CycleType::Two: return first.uses(texel) || second.uses(1 - texel); // the second cycle has them exchanged
    case CycleType::Copy: return texel == 0;
    case CycleType::Fill: return false;
    }
    return false;
}

DrawRenderFlags computeRenderFlags(const DrawCall& drawCall, ProjectionType type, std::span<const RDPTile> rdpTiles,
                                   std::span<const DrawCallTile> drawCallTiles, const RenderFlagSettings& settings) {
    DrawRenderFlags result;
    uint32_t& flags = result.flags;
    // It never clears a bit, so in the tile loop below one tile is enough to set the flag for the
    // draw.
    const auto set = [&](uint32_t flag, bool value) { flags |= value ? flag : 0; };

    // Rectangles and other draws without a projection take no culling or near clipping, and count
    // as smoothly shaded whatever the geometry mode says.
    const bool isProjected = type == ProjectionType::Perspective || type == ProjectionType::Orthographic;
    const uint32_t mode = drawCall.geometryMode;
    set(RenderFlag::Rectangle, type == ProjectionType::Rectangle);
    set(RenderFlag::NoNearClipping, !isProjected || drawCall.noN);
    set(RenderFlag::Culling, isProjected && mode & drawCall.cullBothMask);
    set(RenderFlag::SmoothShading, !isProjected || mode & drawCall.smoothShadingFlag);
    set(RenderFlag::LinearFiltering, filtersLinearly(drawCall, settings.threePointFiltering));
    set(RenderFlag::UsesTexel0, combinerUsesTexel(drawCall.combine, drawCall.otherMode, 0, true));
    set(RenderFlag::UsesTexel1, combinerUsesTexel(drawCall.combine, drawCall.otherMode, 1, true));
    set(RenderFlag::Upscale, isUpscaled(drawCall, type, settings.upscale2D));
    set(RenderFlag::ScaledLOD,
        drawCall.otherModeH() & OtherModeH::TextureLOD && (settings.scaleLOD || drawCall.extendedFlags & 8));
    set(RenderFlag::HighPrecisionColor, settings.highPrecisionColor);
    // The logarithm is stored, not the count: 2 stands for 4 samples.
    flags |= settings.sampleCountShift << RenderFlag::SampleCountShift;
    flags |= blenderFlags(drawCall, result.hasUnusualBlender);

    flags |= tileFlags(drawCall, rdpTiles);
    for (const DrawCallTile& tile : drawCallTiles) {
        set(RenderFlag::ExceedsTMEM, tile.exceedsTMEM);
        result.samplesDrawnImage |= tile.fromCurrentFrame && !tile.fromFramebuffer;
    }
    return result;
}

} // namespace Ulvo
