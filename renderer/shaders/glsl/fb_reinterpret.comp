#version 450
#extension GL_GOOGLE_include_directive : require
#extension GL_EXT_samplerless_texture_functions : require

// Reads an image drawn in one pixel format as texels of another. The bytes stay those that the console would have in its
// memory, so pixels of another size take a part of a source pixel, or several of them. On an enlarged image each of the
// console's pixels has as much room as before, and shows what lies at the same place of its source.
layout(local_size_x = 8, local_size_y = 8) in;

#include "console_pixels.glsl"
#include "dither.glsl"

layout(push_constant) uniform FbReinterpretCB {
    uvec2 resolution;
    float sampleScale;
    uint srcSiz, srcFmt, dstSiz, dstFmt;
    uint tlutFormat;
    uint ditherPattern, ditherRandomSeed;
    uvec2 ditherOffset;
    uint usesHDR;
    float resolutionScale;
} gConstants;

layout(set = 0, binding = 1) uniform texture2D gInputColor;
layout(set = 0, binding = 2) uniform utexture1D gInputTLUT; // texture memory with the palette in its upper half
layout(set = 0, binding = 3) uniform writeonly image2D gOutput;

const uint formatDepth = 5u;

uint encode(uvec2 p) {
    vec4 color = texelFetch(gInputColor, ivec2(p), 0);
    uvec4 bytes = uvec4(clamp(color, 0.0, 1.0) * 255.0 + 0.5);
    uint v = bytes.r;
    if (gConstants.srcSiz == 2u)
        v = colorToRGBA16(color, gConstants.ditherPattern, p + gConstants.ditherOffset, gConstants.ditherRandomSeed);
    if (gConstants.srcSiz == 3u) v = bytes.r << 24 | bytes.g << 16 | bytes.b << 8 | bytes.a;
    return v;
}

vec4 paletteColor(uint index) {
    int entry = 0x800 + int(index) * 8;
    uint v = texelFetch(gInputTLUT, entry, 0).r << 8 | texelFetch(gInputTLUT, entry + 1, 0).r;
    return gConstants.tlutFormat == 1u ? colorFromRGBA16(v) : vec4(vec3(v >> 8), v & 0xFFu) * byteToUnit;
}

vec4 decode(uint v) {
    uint fmt = gConstants.dstFmt;
    vec4 c;
    switch (gConstants.dstSiz) {
    case 0u:
        c = fmt == 3u ? vec4(vec3((v & 0xEu) << 4 | (v & 0xEu) << 1 | (v & 0xEu) >> 2) * byteToUnit, v & 1u)
                      : vec4(v * 17u) * byteToUnit;
        break;
    case 1u:
        c = fmt == 3u ? vec4(vec3((v >> 4) * 17u), (v & 0xFu) * 17u) * byteToUnit : vec4(v) * byteToUnit;
        break;
    case 2u:
        if (fmt == 0u || fmt == formatDepth) c = colorFromRGBA16(v);
        else c = vec4(v >> 8, fmt == 3u ? v >> 8 : v & 0xFFu, v >> 8, v & 0xFFu) * byteToUnit;
        break;
    default:
        c = vec4(v >> 24, v >> 16 & 0xFFu, v >> 8 & 0xFFu, v & 0xFFu) * byteToUnit;
        break;
    }
    return c;
}

void main() {
    uvec2 p = gl_GlobalInvocationID.xy;
    if (any(greaterThanEqual(p, gConstants.resolution))) return;

    float x = float(p.x) + 0.5, scale = gConstants.resolutionScale;
    uint pixel = uint(x / scale), source = uint(float(pixel) * gConstants.sampleScale);
    float place = x - float(pixel) * scale;
    uint bits = 4u << gConstants.dstSiz, sourceBits = 4u << gConstants.srcSiz;
    uint v = 0u;
    for (uint i = 0u; i < max(bits / sourceBits, 1u); i++)
        v = v << sourceBits | encode(uvec2(float(source + i) * scale + place, p.y));
    if (bits < sourceBits) {
        uint parts = sourceBits / bits;
        v = v >> ((parts - 1u - pixel % parts) * bits) & ((1u << bits) - 1u);
    }
    uint index = v >> (max(bits, 8u) - 8u); // a texel's first byte, when it has several
    imageStore(gOutput, ivec2(p), gConstants.tlutFormat != 0u ? paletteColor(index) : decode(v));
}
