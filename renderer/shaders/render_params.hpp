/// The state of a draw that its shaders are made for.
#pragma once

#include <cstdint>

namespace Ulvo {

/// Bits of RenderParams::flags. "First" and "second" are the tiles that texel 0 and texel 1 come from.
namespace RenderFlag {
enum : uint32_t {
    Rectangle = 1u << 0,
    NoNearClipping = 1u << 1, // depth is clamped instead
    Culling = 1u << 2,
    SmoothShading = 1u << 3,   // clear: the vertices carry a flat colour besides the smooth one
    LinearFiltering = 1u << 4, // in place of the console's three-point filter
    BlendCaseA = 1u << 5,      // two-cycle blenders that one pass of the GPU's blender can stand in for
    BlendCaseB = 1u << 6,
    DifferentLODTiles = 1u << 7, // the tiles of a level-of-detail draw aren't all alike, so the shader reads them
    ExceedsTMEM = 1u << 8,       // some tile reaches past its texture
    UsesTexel0 = 1u << 17,
    UsesTexel1 = 1u << 18,
    Upscale = 1u << 27, // clear: texture coordinates stay those of the console's pixels
    ScaledLOD = 1u << 28,
    HighPrecisionColor = 1u << 29,
};

// Fields of several bits, by their lowest.
inline constexpr int FirstClampMirrorS = 9, FirstClampMirrorT = 11; // 2 bits each, as in TileDescriptor
inline constexpr int SecondClampMirrorS = 13, SecondClampMirrorT = 15;
inline constexpr int FirstNativeSampler = 19, SecondNativeSampler = 23; // 4 bits each, as in RDPTile
inline constexpr int SampleCountShift = 30;                             // log2 of the samples in a pixel
} // namespace RenderFlag

struct RenderParams {
    uint32_t ccL = 0, ccH = 0; // colour combiner
    uint32_t omL = 0, omH = 0; // other mode
    uint32_t flags = 0;        // RenderFlag

    /// Equal states have equal hashes; different ones are taken to have different hashes.
    uint64_t hash() const;

    bool operator==(const RenderParams&) const = default;
};
static_assert(sizeof(RenderParams) == 20);

/// The shaders know the ubershader's buffer of states by this name.
using DynamicRenderParams = RenderParams;

} // namespace Ulvo
