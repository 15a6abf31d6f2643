#version 450
#extension GL_GOOGLE_include_directive : require
#extension GL_EXT_samplerless_texture_functions : require

// Console pixels to a texture. With DIFF only those that changed since the last time count, and are counted.
layout(local_size_x = 8, local_size_y = 8) in;

#include "fb_common.glsl"

layout(set = 0, binding = 1) uniform utextureBuffer gNewInput;
#ifdef DIFF
layout(set = 0, binding = 2) uniform utextureBuffer gCurInput;
layout(set = 0, binding = 3, std430) buffer OutputCount { uint gOutputCount; };
#endif

// A caller that wants only one of them binds it to both places.
layout(set = 1, binding = 0) uniform writeonly image2D gOutputChangeColor;
layout(set = 1, binding = 1) uniform writeonly image2D gOutputChangeDepth;
layout(set = 1, binding = 2) uniform writeonly uimage2D gOutputChangeBoolean;

vec4 decodeColor(uint v) {
    vec4 c = vec4(v) * byteToUnit;
    if (gConstants.siz == 2u) c = colorFromRGBA16(v);
    if (gConstants.siz == 3u) c = vec4(v >> 24, v >> 16 & 0xFFu, v >> 8 & 0xFFu, v & 0xFFu) * byteToUnit;
    return c;
}

void main() {
    uvec2 p = gl_GlobalInvocationID.xy;
    if (any(greaterThanEqual(p, gConstants.resolution))) return;
    int index = elementIndex(p);
    uint element = texelFetch(gNewInput, index).r;
    bool changed = true;
#ifdef DIFF
    // The image can have grown since.
    changed = index >= textureSize(gCurInput) || element != texelFetch(gCurInput, index).r;
    if (changed) atomicAdd(gOutputCount, 1u);
#endif
    uint v = swapBytes(element, gConstants.siz);
    if (gConstants.fmt == formatDepth) imageStore(gOutputChangeDepth, ivec2(p), vec4(depthFrom16(v)));
    else imageStore(gOutputChangeColor, ivec2(p), decodeColor(v));
    imageStore(gOutputChangeBoolean, ivec2(p), uvec4(changed));
}
