/*
 * Maps rectangles in quarters of a console pixel to pixels of a scaled and possibly wider target.
 * Horizontally both methods go through `mapEdges`, which shrinks towards an anchor; vertically
 * only the resolution scale counts. `viewport` rounds to the nearest pixel, while `scissor` rounds
 * left and right outwards and clamps to the target.
 */
#include "renderer/frame/screen_mapping.hpp"

#include "renderer/frame/draw_call.hpp"

namespace Ulvo {

// With a width of 320, an origin of 1024 and an extension of 0.5, this is halfway from 160 to 320,
// so 240.
float ScreenMapping::anchor(uint16_t origin) const {
    const float middle = float(width) / 2, corner = float(width) * float(origin) / 1024;
    return origin == NoOrigin ? middle : lerp(middle, corner, originExtension);
}

ScreenMapping::Edges ScreenMapping::mapEdges(const FixedRect& rect, uint16_t leftOrigin, uint16_t rightOrigin) const {
    // Backgrounds, fades and the like cover the whole target. Some end a little before the image does.
    constexpr int32_t tolerance = 16 * 4;
    const bool coversImage = std::abs(rect.left) <= tolerance && std::abs(rect.right - int32_t(width) * 4) <= tolerance;
    const float shape = coversImage ? 1 : 1 / stretch;

    const auto map = [&](int32_t edge, uint16_t origin) {
        const float fixed = anchor(origin);
        // With a width of 320, a stretch of 4/3 and a scale of 2, edge 0 without an origin lands
        // at (-160 * 0.75 + 160) * 2 = 80.
        const float mapped = ((float(edge) / 4 - fixed) * shape + fixed) * resolutionScale.x;
        if (origin == NoOrigin) return mapped;
        const float pixel = std::max(std::round(resolutionScale.y), 1.0f);
        constexpr float rounding = 1.0f / 64; // of what should be whole pixels
        // Snaps to whole console pixels: at a scale of 2, 81.99 becomes 82 and not 80.
        return std::floor(mapped / pixel + rounding) * pixel - float(misalignX);
    };
    return {map(rect.left, leftOrigin), map(rect.right, rightOrigin)};
}

RenderViewport ScreenMapping::viewport(FixedRect rect, uint16_t leftOrigin, uint16_t rightOrigin) const {
    const auto complete = [this](int32_t& edge, uint32_t end) {
        // Up to one pixel off counts: for a height of 240, a bottom of 956 becomes 960.
        if (completeEdges && std::abs(edge - int32_t(end) * 4) <= 4) edge = int32_t(end) * 4;
    };
    complete(rect.right, width);
    complete(rect.bottom, height);

    const Edges edges = mapEdges(rect, leftOrigin, rightOrigin);
    const float left = std::round(edges.left), right = std::round(edges.right);
    const float top = std::round(float(rect.top) / 4 * resolutionScale.y);
    const float bottom = std::round(float(rect.bottom) / 4 * resolutionScale.y);
    return {left, top, right - left, bottom - top, 0, 1};
}

RenderRect ScreenMapping::scissor(const FixedRect& rect, uint16_t leftOrigin, uint16_t rightOrigin,
                                  uint32_t targetWidth, uint32_t targetHeight) const {
    if (rect.isEmpty()) return {};
    const Edges edges = mapEdges(rect, leftOrigin, rightOrigin);
    const auto inside = [](float edge, uint32_t end) { return truncateToInt(std::clamp(edge, 0.0f, float(end))); };
    const RenderRect result = {inside(std::floor(edges.left), targetWidth),
                               inside(std::round(float(rect.top) / 4 * resolutionScale.y), targetHeight),
                               inside(std::ceil(edges.right), targetWidth),
                               inside(std::round(float(rect.bottom) / 4 * resolutionScale.y), targetHeight)};
    // Outside the target both edges clamp to the same value, which gives an empty rectangle.
    return result.left < result.right && result.top < result.bottom ? result : RenderRect{};
}

} // namespace Ulvo
