#version 450
#extension GL_GOOGLE_include_directive : require
#extension GL_EXT_samplerless_texture_functions : require

layout(local_size_x = 8, local_size_y = 8) in;

layout(push_constant) uniform TextureDecodeCB {
    uvec2 Resolution;
    uint fmt, siz;
    uint address, stride;
    uint tlut;
    uint palette;
} gConstants;

layout(set = 0, binding = 1) uniform utexture1D TMEM;
layout(set = 0, binding = 2) uniform writeonly image2D RGBA32;

#include "tmem.glsl"

uint tmemByte(uint memory, uint index) { return texelFetch(TMEM, int(index), 0).r; }

void main() {
    uvec2 p = gl_GlobalInvocationID.xy;
    if (any(greaterThanEqual(p, gConstants.Resolution))) return;
    TexelLayout t = TexelLayout(gConstants.fmt, gConstants.siz, gConstants.address, gConstants.stride, gConstants.tlut,
                                gConstants.palette);
    imageStore(RGBA32, ivec2(p), decodeTexel(0u, t, p));
}
