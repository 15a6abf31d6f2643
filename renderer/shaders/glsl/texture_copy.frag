#version 450
#extension GL_EXT_samplerless_texture_functions : require

layout(push_constant) uniform TextureCopyCB {
    vec2 uvScroll, uvScale;
} gConstants;

layout(set = 0, binding = 1) uniform texture2D gInput;

layout(location = 0) in vec2 uv;
layout(location = 0) out vec4 color;

void main() { color = texelFetch(gInput, ivec2(uv * gConstants.uvScale + gConstants.uvScroll), 0); }
