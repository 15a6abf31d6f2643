#version 450
#extension GL_GOOGLE_include_directive : require

layout(local_size_x = 8, local_size_y = 8) in;

#include "luminance.glsl"

layout(push_constant) uniform HistogramAverageCB {
    uint pixelCount;
    float minLuminance, luminanceRange; // logarithms to the base 2
    float timeDelta, tau;
} gConstants;

layout(set = 0, binding = 1, std430) readonly buffer Histogram { uint LuminanceHistogram[]; };
layout(set = 0, binding = 2, r32f) uniform image2D LuminanceOutput;

shared float sums[binCount];

void main() {
    uint bin = gl_LocalInvocationIndex;
    sums[bin] = float(LuminanceHistogram[bin] * bin);
    barrier();
    for (uint step = binCount / 2u; step > 0u; step /= 2u) {
        if (bin < step) sums[bin] += sums[bin + step];
        barrier();
    }
    if (bin != 0u) return;
    float bright = max(float(gConstants.pixelCount) - float(LuminanceHistogram[0]), 1.0);
    float place = (sums[0] / bright - 1.0) / float(binCount - 2u);
    float luminance = exp2(place * gConstants.luminanceRange + gConstants.minLuminance);
    float last = imageLoad(LuminanceOutput, ivec2(0)).r;
    float adapted = last + (luminance - last) * (1.0 - exp(-gConstants.timeDelta * gConstants.tau));
    imageStore(LuminanceOutput, ivec2(0), vec4(adapted));
}
