#version 450

// Scales the console's picture to the window. Define PIXEL_SCALING for sharp texels at any scale, or WHOLE_SCALE for
// pictures whose texels are whole pixels, without gamma: half the work where a processor does it.
layout(push_constant) uniform VideoInterfaceCB {
    vec2 videoResolution;
    vec2 textureResolution;
    float gamma;
} gConstants;

layout(set = 0, binding = 1) uniform texture2D gInput;
layout(set = 0, binding = 2) uniform sampler gSampler;

layout(location = 0) in vec2 uv;
layout(location = 0) out vec4 color;

void main() {
#ifdef WHOLE_SCALE
    color = vec4(texelFetch(sampler2D(gInput, gSampler), ivec2(uv * gConstants.videoResolution), 0).rgb, 1.0);
#else
    vec2 p = uv * gConstants.videoResolution;
#ifdef PIXEL_SCALING
    // Blends two texels only in the one pixel that their seam runs through.
    vec2 seam = floor(p + 0.5);
    p = seam + clamp((p - seam) / fwidth(p), -0.5, 0.5);
#endif
    p = clamp(p, vec2(0.5), max(gConstants.videoResolution - 0.5, 0.5)); // the texture may go on beyond the image
    vec3 c = textureLod(sampler2D(gInput, gSampler), p / gConstants.textureResolution, 0.0).rgb;
    color = vec4(pow(c, vec3(gConstants.gamma)), 1.0);
#endif
}
