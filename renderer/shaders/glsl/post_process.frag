#version 450
#extension GL_GOOGLE_include_directive : require

#define RT_PARAMS_SET 0
#define RT_PARAMS_BINDING 0
#include "raytracing_params.glsl"

layout(set = 0, binding = 1) uniform texture2D gInput;
layout(set = 0, binding = 2) uniform texture2D gFlow; // in pixels
layout(set = 0, binding = 3) uniform texture2D gLumaAvg;
layout(set = 0, binding = 4) uniform sampler gSampler;

layout(location = 0) in vec2 uv;
layout(location = 0) out vec4 color;

void main() {
    vec2 blur = texture(sampler2D(gFlow, gSampler), uv).xy / resolution.xy * motionBlurStrength;
    vec4 sum = texture(sampler2D(gInput, gSampler), uv);
    for (uint i = 1u; i < motionBlurSamples; i++)
        sum += texture(sampler2D(gInput, gSampler), uv + blur * (float(i) / float(motionBlurSamples) - 0.5));
    vec4 c = sum / float(max(motionBlurSamples, 1u));

    float exposure = tonemapExposure / max(texture(sampler2D(gLumaAvg, gSampler), vec2(0.5)).r, 1e-3);
    vec3 x = max(c.rgb * exposure - tonemapBlack, 0.0);
    vec3 mapped = x * (1.0 + x / (tonemapWhite * tonemapWhite)) / (1.0 + x);
    color = vec4(mapped, c.a);
}
