#version 450
#extension GL_GOOGLE_include_directive : require
#extension GL_EXT_samplerless_texture_functions : require

layout(local_size_x = 8, local_size_y = 8) in;

#include "luminance.glsl"

layout(push_constant) uniform LuminanceHistogramCB {
    uint inputWidth, inputHeight;
    float minLuminance, oneOverLuminanceRange; // logarithms to the base 2
} gConstants;

layout(set = 0, binding = 1) uniform texture2D HDRTexture;
layout(set = 0, binding = 2, std430) buffer Histogram { uint LuminanceHistogram[]; };

shared uint bins[binCount];

void main() {
    bins[gl_LocalInvocationIndex] = 0u;
    barrier();
    uvec2 p = gl_GlobalInvocationID.xy;
    if (p.x < gConstants.inputWidth && p.y < gConstants.inputHeight) {
        float luminance = dot(texelFetch(HDRTexture, ivec2(p), 0).rgb, vec3(0.2126, 0.7152, 0.0722));
        uint bin = 0u;
        if (luminance >= 1.0 / 256.0) {
            float place = (log2(luminance) - gConstants.minLuminance) * gConstants.oneOverLuminanceRange;
            bin = uint(clamp(place, 0.0, 1.0) * float(binCount - 2u) + 1.0);
        }
        atomicAdd(bins[bin], 1u);
    }
    barrier();
    atomicAdd(LuminanceHistogram[gl_LocalInvocationIndex], bins[gl_LocalInvocationIndex]);
}
