/// What the shaders have to know of a draw besides its combiner and its other mode.
#pragma once

#include <cstdint>
#include <span>

#include "renderer/common/user_configuration.hpp"
#include "renderer/frame/draw_call.hpp"

namespace Ulvo {

/// Whether the combiner reads texel 0 or 1. In one-cycle mode the console has only one texel, whichever of the two the
/// combiner names; `asNamed` goes by the name all the same.
bool combinerUsesTexel(uint64_t combine, uint64_t otherMode, int texel, bool asNamed);

/// How the GPU, which blends once and by one factor, stands in for the console's blender. Two cycles can still come out
/// right that way when both only mix the image in.
uint32_t blenderFlags(const DrawCall& drawCall, bool& isUnusual);

struct RenderFlagSettings {
    bool threePointFiltering = true;
    Upscale2DMode upscale2D = Upscale2DMode::ScaledOnly;
    bool scaleLOD = false;
    bool highPrecisionColor = false;
    uint32_t sampleCountShift = 0; // log2 of the samples in a pixel
};

struct DrawRenderFlags {
    uint32_t flags = 0;             // RenderFlag
    bool hasUnusualBlender = false; // which the GPU's blender can't stand in for
    bool samplesDrawnImage = false; // a texture was loaded from what earlier pairs of the frame drew
};

/// The tiles are those of the draw call.
DrawRenderFlags computeRenderFlags(const DrawCall& drawCall, ProjectionType type, std::span<const RDPTile> rdpTiles,
                                   std::span<const DrawCallTile> drawCallTiles, const RenderFlagSettings& settings);

} // namespace Ulvo
