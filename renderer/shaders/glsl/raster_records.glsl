// What a draw is given. Records hold scalars wherever a vector would be padded.
struct RDPParams {
    vec4 primColor;
    vec2 primLOD;   // fraction, least level
    vec2 primDepth; // z, its slope
    vec4 envColor, fogColor, blendColor;
    float keyCenter[3], keyScale[3];
    int convertK[6];
};

struct RDPTile {
    uint fmt, siz, stride, address, palette;
    uint masks, maskt;         // repeated size, 0 for none
    float shifts, shiftt;      // factors on the coordinates
    float uls, ult, lrs, lrt;  // quarter texels
    uint cms, cmt;
    uint nativeSampler;
};

struct GPUTile {
    float ulScaleX, ulScaleY, tcScaleX, tcScaleY;
    uint shiftX, shiftY, maskX, maskY;
    uint textureIndex;
    float width, height, mipmaps;
    uint flags;
};

struct RenderIndices { uint instanceIndex, faceIndicesStart, rdpTileIndex, rdpTileCount, highlightColor; };

struct RenderParams { uint ccL, ccH, omL, omH, flags; };

layout(set = 0, binding = 1, std140) uniform FrParams {
    uint frameCount;
    uint viewUbershaders;
    float ditherNoiseStrength;
};
layout(set = 0, binding = 2, std430) readonly buffer InstanceRDPParams { RDPParams instanceRDPParams[]; };
layout(set = 0, binding = 3, std430) readonly buffer Tiles { RDPTile RDPTiles[]; };
layout(set = 0, binding = 4, std430) readonly buffer TextureTiles { GPUTile GPUTiles[]; };
layout(set = 0, binding = 5, std430) readonly buffer InstanceRenderIndices { RenderIndices instanceRenderIndices[]; };

layout(set = 3, binding = 0, std140) uniform FbParams {
    vec2 resolution; // in console pixels
    vec2 resolutionScale;
    float horizontalMisalignment;
};

layout(push_constant) uniform RasterParams {
    uint renderIndex;
    float halfPixelOffsetX, halfPixelOffsetY;
} gConstants;

// The state of the draw: from a buffer when UBER is defined, else built in by the specialiser, which wants constants to be
// copied before they are worked with.
#ifdef UBER
layout(set = 0, binding = 6, std430) readonly buffer Params { RenderParams DynamicRenderParams[]; };
RenderParams renderParams(uint instance) { return DynamicRenderParams[instance]; }
#else
layout(constant_id = 0) const uint rpOtherModeL = 0u;
layout(constant_id = 1) const uint rpOtherModeH = 0u;
#ifndef VERTEX_STATE_ONLY
layout(constant_id = 2) const uint rpColorCombinerL = 0u;
layout(constant_id = 3) const uint rpColorCombinerH = 0u;
#else
const uint rpColorCombinerL = 0u, rpColorCombinerH = 0u;
#endif
layout(constant_id = 4) const uint rpFlagsValue = 0u;
RenderParams renderParams(uint instance) {
    return RenderParams(rpColorCombinerL, rpColorCombinerH, rpOtherModeL, rpOtherModeH, rpFlagsValue);
}
#endif

// Bits of RenderParams.flags.
const uint flagRectangle = 1u << 0;
const uint flagNoNearClipping = 1u << 1;
const uint flagCulling = 1u << 2;
const uint flagSmoothShading = 1u << 3;
const uint flagLinearFiltering = 1u << 4;
const uint flagDifferentLODTiles = 1u << 7;
const uint flagExceedsTMEM = 1u << 8;
const uint flagUsesTexel0 = 1u << 17;
const uint flagUsesTexel1 = 1u << 18;
const uint flagUpscale = 1u << 27;
const uint flagScaledLOD = 1u << 28;
bool multisampled(RenderParams rp) { return rp.flags >> 30 != 0u; }

// Fields of the console's other mode.
const uint cycleOne = 0u, cycleTwo = 1u, cycleCopy = 2u;
uint cycleType(RenderParams rp) { return rp.omH >> 20 & 3u; }
bool primitiveDepth(RenderParams rp) { return (rp.omL & 4u) != 0u && cycleType(rp) < cycleCopy; }
bool comparesDecalDepth(RenderParams rp) { return (rp.omL & 0xC10u) == 0xC10u && cycleType(rp) < cycleCopy; }
