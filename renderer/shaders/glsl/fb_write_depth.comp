#version 450
#extension GL_GOOGLE_include_directive : require
#extension GL_EXT_samplerless_texture_functions : require

layout(local_size_x = 8, local_size_y = 8) in;

#include "fb_common.glsl"

layout(set = 0, binding = 1) uniform writeonly uimageBuffer gOutput;
#ifdef MULTISAMPLED
layout(set = 1, binding = 0) uniform texture2DMS gInput;
#else
layout(set = 1, binding = 0) uniform texture2D gInput;
#endif

void main() {
    uvec2 p = gl_GlobalInvocationID.xy;
    if (any(greaterThanEqual(p, gConstants.resolution))) return;
    float depth = texelFetch(gInput, ivec2(p + gConstants.offset), 0).r;
    imageStore(gOutput, elementIndex(p), uvec4(swapBytes(depthTo16(depth), gConstants.siz)));
}
