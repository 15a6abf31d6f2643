#version 450
#extension GL_GOOGLE_include_directive : require

// Noise over a draw that the console would have dithered: up to 3.5 steps of a channel up, or down with SUBTRACT. The GPU
// adds or subtracts what comes out. With SUBTRACT_ONLY the whole noise goes down.
#include "random.glsl"

layout(set = 0, binding = 1, std140) uniform FrParams {
    uint frameCount;
    uint viewUbershaders;
    float ditherNoiseStrength;
};

layout(location = 0) out vec4 pixelColor;

void main() {
    float noise = floor(random(uvec2(gl_FragCoord.xy), frameCount) * 8.0);
#ifdef SUBTRACT_ONLY
    float amount = noise;
#elif defined(SUBTRACT)
    float amount = max(3.5 - noise, 0.0);
#else
    float amount = max(noise - 3.5, 0.0);
#endif
    pixelColor = vec4(vec3(amount * ditherNoiseStrength / 255.0), 0.0);
}
