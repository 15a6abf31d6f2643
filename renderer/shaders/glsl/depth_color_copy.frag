#version 450
#extension GL_GOOGLE_include_directive : require
#extension GL_EXT_samplerless_texture_functions : require

// The console has one memory for colour and depth, so what was drawn as one can be used as the other: both are 16 bits
// there. TO_DEPTH tells the direction. Of a source with several SAMPLES the nearest counts.
#include "console_pixels.glsl"
#include "dither.glsl"

#ifdef SAMPLES
layout(set = 0, binding = 1) uniform texture2DMS gInput;
#else
#define SAMPLES 1
layout(set = 0, binding = 1) uniform texture2D gInput;
#endif

layout(location = 0) out vec4 color;

void main() {
    float depth = 1.0;
    for (int i = 0; i < SAMPLES; i++) {
        vec4 texel = texelFetch(gInput, ivec2(gl_FragCoord.xy), i);
#ifdef TO_DEPTH
        texel.r = depthFrom16(colorToRGBA16(texel, ditherNone, uvec2(0), 0u));
#endif
        depth = min(depth, texel.r);
    }
#ifdef TO_DEPTH
    gl_FragDepth = depth;
#endif
    color = colorFromRGBA16(depthTo16(depth));
}
