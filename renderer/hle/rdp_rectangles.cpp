/*
 * Turns rectangles and finished triangles into raw vertices of the current draw call. The fill and
 * texture commands adjust their edges and meet in drawRect, which gives each visible rectangle a
 * draw call of its own and spreads the texture over its corners. What shows inside the scissor is
 * merged into the pair's drawn areas, from which texture loads tell whether they read a fresh
 * image. The framebuffer pair has to be checked before projections or drawn areas are added, since
 * both go to the current one.
 */
#include "renderer/common/other_mode.hpp"
#include "renderer/hle/rdp.hpp"
#include "renderer/hle/state.hpp"

#include <algorithm>
#include <cmath>

namespace Ulvo {
namespace {

/// Where the texture is sampled `pixels` away from its start at `start` (1/32 texel) by steps of 1/1024, in texels.
float textureCoordinate(int32_t start, int32_t pixels, int32_t step) {
    // Sums in 1/1024 texel with 64 bits: a start of 64 and 10 pixels at a step of 1024 give (2048
    // + 10240) / 1024 = 12 texels.
    return float(int64_t(start) * 32 + int64_t(pixels) * step) / 1024;
}

} // namespace

void RDP::checkFramebufferPair() {
    if (!colorImageChanged && !depthImageChanged) return;
    // The waiting draw call still belongs to the old pair, so it is flushed before that one ends.
    // If both images changed, the colour image is given as the reason.
    state.flushDrawCall();
    state.endFramebufferPair(colorImageChanged ? FramebufferPair::EndReason::ColorImageChanged
                                               : FramebufferPair::EndReason::DepthImageChanged);
    state.drawData().startFramebufferPair(colorImage.address, colorImage.fmt, colorImage.siz, colorImage.width,
                                          depthImageAddress);
    colorImageChanged = depthImageChanged = false;
    state.setChangeBit(Change::FramebufferPair);
}

void RDP::fillRect(const FixedRect& rect) { fillRectAligned(rect, rectAlign); }

/// In copy and fill mode the whole pixel that the lower right corner lies in belongs to the rectangle.
static void includeLastPixel(FixedRect& rect) {
    // A right edge of 37 becomes (37 | 3) + 1 = 40, the far side of pixel 9.
    rect.right = (rect.right | 3) + 1;
    rect.bottom = (rect.bottom | 3) + 1;
}

void RDP::fillRectAligned(FixedRect rect, const RectAlign& align) {
    if (rect.isNull()) return;
    if (otherMode >> 32 & OtherModeH::CopyOrFill) includeLastPixel(rect);
    drawRect(rect, {}, align);
}

void RDP::texRect(const FixedRect& rect, uint8_t tile, const RectTexture& texture) {
    texRectAligned(rect, tile, texture, rectAlign);
}

void RDP::texRectAligned(FixedRect rect, uint8_t tile, RectTexture texture, const RectAlign& align) {
    useTextureTiles(tile, 1);
    // In copy mode a dsdx of 4096 becomes 1024, which is one texel a pixel.
    if (cycleType(uint32_t(otherMode >> 32)) == CycleType::Copy) {
        includeLastPixel(rect);
        texture.dsdx >>= 2; // a step covers four pixels
    }
    drawRect(rect, texture, align);
}

void RDP::useTextureTiles(uint8_t tile, uint8_t levels) {
    DrawCall& drawCall = state.drawCall;
    // Using the same tile and levels again raises no change bit.
    if (drawCall.textureOn && drawCall.textureTile == tile && drawCall.textureLevels == levels) return;
    drawCall.textureOn = true;
    drawCall.textureTile = tile;
    drawCall.textureLevels = levels;
    state.setChangeBit(Change::Texture);
}

void RDP::drawRect(FixedRect rect, const RectTexture& texture, const RectAlign& align) {
    if (otherMode >> 32 & OtherModeH::CopyOrFill) {
        rect.left &= ~3;
        rect.top &= ~3;
    }
    rect = alignRect(rect, align);
    // An empty rectangle leaves before it can start a pair or cut off the draw call.
    if (rect.isEmpty()) return;

    checkFramebufferPair();
    state.flushDrawCall();
    startProjection(ProjectionType::Rectangle);
    mergeDrawnRect(rect);

    const bool changed = state.hasChanges();
    DrawCall& drawCall = state.drawCall;
    drawCall.minWorldIndex = drawCall.maxWorldIndex = 0;
    drawCall.rect = rect;
    drawCall.rectDsdx = texture.dsdx;
    drawCall.rectDtdy = texture.dtdy;
    drawCall.rectLeftOrigin = align.leftOrigin;
    drawCall.rectRightOrigin = align.rightOrigin;
    if (changed) state.applyChanges();

    // The viewport of the draw is the rectangle, which its vertices fill.
    const float tOffset = rect.top & 3 ? float(texture.dtdy >> 5) / 32 : 0;
    // A flipped texture swaps the distances, so s follows y and t follows x. A top edge between
    // two lines moves t on by one step, cut to 1/32 texel: with dtdy 1024 that is one texel.
    const auto coordinate = [&](int32_t x, int32_t y) {
        if (texture.flip) std::swap(x, y);
        return float2{textureCoordinate(texture.s, x, texture.dsdx),
                      textureCoordinate(texture.t, y, texture.dtdy) + tOffset};
    };
    const int32_t width = rect.width(true, true), height = rect.height(true, true);
    const struct {
        float4 position;
        float2 texCoord;
    } topLeft{{-1, 1, 0, 1}, coordinate(0, 0)}, topRight{{1, 1, 0, 1}, coordinate(width, 0)},
        bottomLeft{{-1, -1, 0, 1}, coordinate(0, height)}, bottomRight{{1, -1, 0, 1}, coordinate(width, height)};
    WorkloadDrawData& drawData = state.drawData();
    for (const auto& vertex : {topLeft, topRight, bottomLeft, bottomRight, topRight, bottomLeft}) {
        drawData.rawPositions.push_back(vertex.position);
        drawData.rawTexCoords.push_back(vertex.texCoord);
        drawData.rawColors.push_back({});
    }
    drawCall.triangleCount += 2;

    // Only the visible part counts as sampled: with s at 0, a step of 1024 and 8 pixels cut off at
    // the left, the bounds begin at texel 8. Without a scissor the whole rectangle counts.
    const FixedRect& scissor = scissorStack.top().rect;
    const FixedRect visible = scissor.isNull() ? rect : scissor.intersection(rect);
    if (visible.isNull()) return;
    const float2 first =
        coordinate(visible.leftPixel(true) - rect.leftPixel(true), visible.topPixel(true) - rect.topPixel(true));
    const float2 last =
        coordinate(visible.rightPixel(true) - rect.leftPixel(true), visible.bottomPixel(true) - rect.topPixel(true));
    // With a negative step the first corner has the greater coordinate, so the two are sorted.
    extendTileSampleBounds({std::min(first.x, last.x), std::min(first.y, last.y)},
                           {std::max(first.x, last.x), std::max(first.y, last.y)});
}

void RDP::drawTriangles(uint32_t count, const float4* positions, const float2* texCoords, const float4* colors,
                        uint8_t tile, uint8_t levels) {
    // levels counts those after the first, so 0 still uses one tile.
    useTextureTiles(tile, levels + 1);
    checkFramebufferPair();
    startProjection(ProjectionType::Triangle);

    const bool changed = state.hasChanges();
    DrawCall& drawCall = state.drawCall;
    drawCall.minWorldIndex = drawCall.maxWorldIndex = 0;
    if (changed) state.applyChanges();

    WorkloadDrawData& drawData = state.drawData();
    const uint32_t vertexCount = count * 3;
    drawData.rawPositions.insert(drawData.rawPositions.end(), positions, positions + vertexCount);
    drawData.rawTexCoords.insert(drawData.rawTexCoords.end(), texCoords, texCoords + vertexCount);
    drawData.rawColors.insert(drawData.rawColors.end(), colors, colors + vertexCount);
    drawCall.triangleCount += count;

    // Left and top are cut to quarter pixels while right and bottom go up to whole ones: an x of
    // 10.3 gives 41 and 44.
    FixedRect bounds;
    for (uint32_t i = 0; i < vertexCount; ++i) {
        const float x = positions[i].x, y = positions[i].y;
        bounds.merge({truncateToInt(x * 4), truncateToInt(y * 4), truncateToInt(std::ceil(x) * 4),
                      truncateToInt(std::ceil(y) * 4)});
    }
    mergeDrawnRect(bounds);
}

/// What is in place already stands under the workload's first transform, which changes nothing.
void RDP::startProjection(ProjectionType type) {
    if (state.currentPair().isLastProjection(0, type)) return;
    state.flushDrawCall();
    state.currentPair().addProjection(0, type);
}

void RDP::mergeDrawnRect(const FixedRect& rect) {
    // Without a scissor nothing is merged. The scissor itself counts even if the rectangle lies
    // outside it, and the depth area grows only when the mode updates depth.
    const FixedRect& scissor = scissorStack.top().rect;
    if (scissor.isNull()) return;
    FramebufferPair& pair = state.currentPair();
    pair.scissorUnion.merge(scissor);
    const FixedRect visible = scissor.intersection(rect);
    if (visible.isNull()) return;
    pair.drawnColorRect.merge(visible);
    if (otherMode & OtherModeL::DepthUpdate) pair.drawnDepthRect.merge(visible);
}

void RDP::extendTileSampleBounds(float2 least, float2 greatest) {
    const DrawCall& drawCall = state.drawCall;
    // Bounds only ever widen: coordinates from 3.2 to 7.5 bring them to at least 3 and 8. The
    // tiles of the draw call are all given the same coordinates, and without tiles nothing
    // happens.
    for (uint32_t i = 0; i < drawCall.rdpTileCount; ++i) {
        DrawCallTile& tile = state.drawData().drawCallTiles[drawCall.rdpTileIndex + i];
        tile.minS = std::min(tile.minS, truncateToInt(least.x));
        tile.minT = std::min(tile.minT, truncateToInt(least.y));
        tile.maxS = std::max(tile.maxS, truncateToInt(std::ceil(greatest.x)));
        tile.maxT = std::max(tile.maxT, truncateToInt(std::ceil(greatest.y)));
    }
}

} // namespace Ulvo
