#version 450
#extension GL_GOOGLE_include_directive : require

// Shows one of the images that ray tracing works with.
#define RT_PARAMS_SET 0
#define RT_PARAMS_BINDING 25
#include "raytracing_params.glsl"

layout(set = 0, binding = 46, rgba32f) uniform readonly image2D gShadingPosition;
layout(set = 0, binding = 47, rgba32f) uniform readonly image2D gShadingNormal;
layout(set = 0, binding = 48, rgba32f) uniform readonly image2D gShadingSpecular;
layout(set = 0, binding = 49, rgba32f) uniform readonly image2D gDiffuse;
layout(set = 0, binding = 50, r32i) uniform readonly iimage2D gInstanceId;
layout(set = 0, binding = 51, rgba32f) uniform readonly image2D gDirectLightAccum;
layout(set = 0, binding = 52, rgba32f) uniform readonly image2D gIndirectLightAccum;
layout(set = 0, binding = 53, rgba32f) uniform readonly image2D gReflection;
layout(set = 0, binding = 54, rgba32f) uniform readonly image2D gRefraction;
layout(set = 0, binding = 55, rgba32f) uniform readonly image2D gTransparent;
layout(set = 0, binding = 56, rg32f) uniform readonly image2D gFlow;
layout(set = 0, binding = 57, r32f) uniform readonly image2D gReactiveMask;
layout(set = 0, binding = 58, r32f) uniform readonly image2D gLockMask;
layout(set = 0, binding = 60, r32f) uniform readonly image2D gDepth;
layout(set = 0, binding = 65, rgba32f) uniform readonly image2D gFilteredDirectLight;
layout(set = 0, binding = 66, rgba32f) uniform readonly image2D gFilteredIndirectLight;

layout(location = 0) out vec4 color;

void main() {
    ivec2 p = ivec2(gl_FragCoord.xy);
    vec3 c = vec3(0);
    switch (visualizationMode) {
    case 1: c = fract(imageLoad(gShadingPosition, p).rgb / 100.0); break;
    case 2: c = imageLoad(gShadingNormal, p).rgb * 0.5 + 0.5; break;
    case 3: c = imageLoad(gShadingSpecular, p).rgb; break;
    case 4: c = imageLoad(gDiffuse, p).rgb; break;
    case 5: c = fract(vec3(imageLoad(gInstanceId, p).r) * vec3(0.37, 0.61, 0.83)); break;
    case 6: c = imageLoad(gDirectLightAccum, p).rgb; break;
    case 7: c = imageLoad(gFilteredDirectLight, p).rgb; break;
    case 8: c = imageLoad(gIndirectLightAccum, p).rgb; break;
    case 9: c = imageLoad(gFilteredIndirectLight, p).rgb; break;
    case 10: c = imageLoad(gReflection, p).rgb; break;
    case 11: c = imageLoad(gRefraction, p).rgb; break;
    case 12: c = imageLoad(gTransparent, p).rgb; break;
    case 13: c = vec3(abs(imageLoad(gFlow, p).rg) / 16.0, 0.0); break;
    case 14: c = vec3(imageLoad(gReactiveMask, p).r); break;
    case 15: c = vec3(imageLoad(gLockMask, p).r); break;
    case 16: c = vec3(imageLoad(gDepth, p).r); break;
    }
    color = vec4(c, 1.0);
}
