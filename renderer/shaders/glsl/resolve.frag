#version 450
#extension GL_EXT_samplerless_texture_functions : require

// The mean of a texel's samples; SAMPLES is their number.
layout(push_constant) uniform TextureCopyCB {
    vec2 uvScroll, uvScale;
} gConstants;

layout(set = 0, binding = 1) uniform texture2DMS gInput;

layout(location = 0) in vec2 uv;
layout(location = 0) out vec4 color;

void main() {
    ivec2 p = ivec2(uv * gConstants.uvScale + gConstants.uvScroll);
    vec4 sum = vec4(0);
    for (int i = 0; i < SAMPLES; i++) sum += texelFetch(gInput, p, i);
    color = sum / float(SAMPLES);
}
