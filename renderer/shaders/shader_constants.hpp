/// Constants that are pushed to the renderer's own shaders.
#pragma once

#include "renderer/common/math.hpp"

namespace Ulvo {

struct BicubicCB {
    uint2 InputResolution, OutputResolution;
};

struct BoxFilterCB {
    int2 Resolution, ResolutionScale, Misalignment;
};

/// Console pixels from and into buffers. `ditherPattern` counts the console's modes: magic square, Bayer, noise, none.
struct FbCommonCB {
    uint2 offset, resolution;
    uint32_t fmt, siz;
    uint32_t ditherPattern, ditherRandomSeed;
    uint32_t usesHDR;
};

struct FbReinterpretCB {
    uint2 resolution;
    float sampleScale; // texels of the source for one of the result
    uint32_t srcSiz, srcFmt, dstSiz, dstFmt;
    uint32_t tlutFormat; // 0 no palette, 1 RGBA16, 2 IA16
    uint32_t ditherPattern, ditherRandomSeed;
    uint2 ditherOffset;
    uint32_t usesHDR;
    float resolutionScale = 1; // texels for one of the console's in a row
};

struct TextureCB {
    uint2 TextureSize;
    float2 TexelSize;
};

struct HistogramAverageCB {
    uint32_t pixelCount;
    float minLuminance, luminanceRange, timeDelta, tau;
};

struct HistogramSetCB {
    float luminanceValue;
};

struct LuminanceHistogramCB {
    uint32_t inputWidth, inputHeight;
    float minLuminance, oneOverLuminanceRange;
};

struct RSPModifyCB {
    uint32_t modifyCount;
};

struct RSPProcessCB {
    uint32_t vertexStart, vertexCount;
    float prevFrameWeight, curFrameWeight;
};
using RSPWorldCB = RSPProcessCB;

struct RSPSmoothNormalCB {
    uint32_t indexStart, indexCount;
};

/// The texel at (0, 0) and the size in texels of the part that covers the viewport.
struct TextureCopyCB {
    float2 uvScroll, uvScale;
};

struct TextureDecodeCB {
    uint2 Resolution;
    uint32_t fmt, siz;
    uint32_t address, stride; // bytes
    uint32_t tlut;            // 0 none, 0x8000 RGBA16, 0xC000 IA16
    uint32_t palette;
};

struct VideoInterfaceCB {
    float2 videoResolution;   // of the image
    float2 textureResolution; // of the texture that it lies in
    float gamma;
};

struct RenderTargetCopyCB {
    uint32_t usesHDR;
};

struct FbChangesDrawCommonCB {
    uint2 Resolution;
};

struct RSPVertexTestZCB {
    float2 resolutionScale;
    uint32_t vertexIndex, srcIndexStart, dstIndexStart, indexCount;
};

static_assert(sizeof(FbCommonCB) == 36 && sizeof(FbReinterpretCB) == 56 && sizeof(TextureDecodeCB) == 32);
static_assert(sizeof(VideoInterfaceCB) == 20 && sizeof(RSPVertexTestZCB) == 24 && sizeof(BoxFilterCB) == 24);

} // namespace Ulvo
