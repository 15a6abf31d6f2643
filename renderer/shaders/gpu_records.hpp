/// Records that the shaders read just as they lie in memory. The shaders declare the same members in the same order,
/// with scalars wherever a vector would be padded.
#pragma once

#include <cstdint>

#include "renderer/common/math.hpp"

namespace Ulvo {

/// Colours and other constants of a draw, one record for every draw call of a frame.
struct RDPParams {
    float4 primColor{};
    float2 primLOD{};   // fraction, least level
    float2 primDepth{}; // z, its slope
    float4 envColor{};
    float4 fogColor{};
    float4 blendColor{};
    float3 keyCenter{};
    float3 keyScale{};
    int32_t convertK[6]{}; // K0 to K5 as the command gives them, 9 bits each

    bool operator==(const RDPParams&) const = default;
};
static_assert(sizeof(RDPParams) == 128);

/// A texture tile of a draw, as the console's registers describe it.
struct RDPTile {
    uint32_t fmt = 0;
    uint32_t siz = 0;
    uint32_t stride = 0;  // bytes
    uint32_t address = 0; // bytes, in TMEM
    uint32_t palette = 0;
    uint32_t masks = 0, maskt = 0;            // the repeated size in texels, 0 when it doesn't repeat
    float shifts = 0, shiftt = 0;             // factors on the texture coordinates
    float uls = 0, ult = 0, lrs = 0, lrt = 0; // quarter texels
    uint32_t cms = 0, cmt = 0;                // TileDescriptor::Mirror, Clamp
    // 0 when no sampler can address the tile, else 1 + 3 * S + T, either being 0 to wrap, 1 to mirror, 2 to clamp.
    uint32_t nativeSampler = 0;

    bool operator==(const RDPTile&) const = default;
};
static_assert(sizeof(RDPTile) == 64);

/// Where the texels of a tile are on the GPU. Belongs to the RDPTile of the same index.
struct GPUTile {
    enum Flag : uint32_t {
        Replacement = 1 << 1, // not the console's own texels
        RawTMEM = 1 << 3,     // the texture is TMEM itself, which the shader decodes
        HasMipmaps = 1 << 4,
        HalfTexelShift = 1 << 5,
        LevelsInRow = 1 << 6, // and not below each other
    };

    float ulScaleX = 1, ulScaleY = 1;  // on the tile's upper left corner
    float tcScaleX = 1, tcScaleY = 1;  // on the texture coordinates: texels of the texture for one of the console's
    uint32_t shiftX = 0, shiftY = 0;   // where texels are read in steps: the first one,
    uint32_t maskX = ~0u, maskY = ~0u; // and the bits of the others' distance from it
    uint32_t textureIndex = 0;         // slot in the array of textures
    float width = 0, height = 0, mipmaps = 0;
    uint32_t flags = 0;

    bool operator==(const GPUTile&) const = default;
};
static_assert(sizeof(GPUTile) == 52);

/// What a draw's render index leads to.
struct RenderIndices {
    uint32_t instanceIndex = 0;    // of RDPParams and DynamicRenderParams
    uint32_t faceIndicesStart = 0; // first face index of the draw
    uint32_t rdpTileIndex = 0;
    uint32_t rdpTileCount = 0;
    uint32_t highlightColor = 0; // RGBA, 0 for none

    bool operator==(const RenderIndices&) const = default;
};
static_assert(sizeof(RenderIndices) == 20);

struct RSPViewport {
    float3 scale{1, 1, 1};
    float3 translate{};

    bool operator==(const RSPViewport&) const = default;
};
static_assert(sizeof(RSPViewport) == 24);

struct RSPFog {
    float mul = 0;
    float offset = 0;

    bool operator==(const RSPFog&) const = default;
};
static_assert(sizeof(RSPFog) == 8);

struct RSPLight {
    float3 posDir{}; // a position when any attenuation is set, else a direction that isn't normalised
    float3 col{};
    float3 colc{};
    uint32_t kc = 0, kl = 0, kq = 0; // constant, linear and quadratic attenuation; kc is 0 for directional lights

    bool operator==(const RSPLight&) const = default;
};
static_assert(sizeof(RSPLight) == 48);

struct RSPLookAt {
    float3 x{};
    float3 y{};

    bool operator==(const RSPLookAt&) const = default;
};
static_assert(sizeof(RSPLookAt) == 24);

/// Constants of all raster shaders.
struct FrameParams {
    uint32_t frameCount = 0;
    uint32_t viewUbershaders = 0;
    float ditherNoiseStrength = 1;
};
static_assert(sizeof(FrameParams) == 12);

/// Constants of the draws into one framebuffer.
struct FramebufferParams {
    float2 resolution{};
    float2 resolutionScale{1, 1};
    float horizontalMisalignment = 0;
};
static_assert(sizeof(FramebufferParams) == 20);

/// Pushed with every draw.
struct RasterParams {
    uint32_t renderIndex = 0;
    float2 halfPixelOffset{};
};
static_assert(sizeof(RasterParams) == 12);

} // namespace Ulvo
