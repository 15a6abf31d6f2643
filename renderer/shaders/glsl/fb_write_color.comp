#version 450
#extension GL_GOOGLE_include_directive : require
#extension GL_EXT_samplerless_texture_functions : require

layout(local_size_x = 8, local_size_y = 8) in;

#include "fb_common.glsl"
#include "dither.glsl"

layout(set = 0, binding = 1) uniform writeonly uimageBuffer gOutput;
layout(set = 1, binding = 0) uniform texture2D gInput;

void main() {
    uvec2 p = gl_GlobalInvocationID.xy;
    if (any(greaterThanEqual(p, gConstants.resolution))) return;
    uvec2 pixel = p + gConstants.offset;
    vec4 color = texelFetch(gInput, ivec2(pixel), 0);
    uvec4 bytes = uvec4(clamp(color, 0.0, 1.0) * 255.0 + 0.5);
    uint v = bytes.r;
    if (gConstants.siz == 2u) v = colorToRGBA16(color, gConstants.ditherPattern, pixel, gConstants.ditherRandomSeed);
    if (gConstants.siz == 3u) v = bytes.r << 24 | bytes.g << 16 | bytes.b << 8 | bytes.a;
    imageStore(gOutput, elementIndex(p), uvec4(swapBytes(v, gConstants.siz)));
}
