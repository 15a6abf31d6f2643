/// Where the console's pixels are on a render target that may be wider than the console's picture.
#pragma once

#include "renderer/common/fixed_rect.hpp"
#include "renderer/gpu/render_types.hpp"

namespace Ulvo {

/// A wide target shows the game's view wider, but what is drawn flat keeps its shape: it stands around the middle, or
/// where the game's origins move it.
struct ScreenMapping {
    uint32_t width = 0, height = 0; // of the console's image
    float2 resolutionScale{1, 1};
    float stretch = 1;          // of the image's pixels on the target
    float originExtension = 0;  // how far origins follow the target's edges: 0 not at all, 1 wholly
    int32_t misalignX = 0;      // see ScaledTargetSize
    bool completeEdges = false; // rectangles that end a pixel before the image's edge reach it

    /// The pixel of the console's image that stays in its place when the target gets wider.
    float anchor(uint16_t origin) const;

    RenderViewport viewport(FixedRect rect, uint16_t leftOrigin, uint16_t rightOrigin) const;

    /// The pixels that a rectangle touches on a target of that size; all 0 for none.
    RenderRect scissor(const FixedRect& rect, uint16_t leftOrigin, uint16_t rightOrigin, uint32_t targetWidth,
                       uint32_t targetHeight) const;

private:
    struct Edges {
        float left, right;
    };
    Edges mapEdges(const FixedRect& rect, uint16_t leftOrigin, uint16_t rightOrigin) const;
};

} // namespace Ulvo
