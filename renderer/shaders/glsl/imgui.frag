#version 450

layout(set = 0, binding = 0) uniform texture2D gFont;
layout(set = 0, binding = 1) uniform sampler gSampler;

layout(location = 0) in vec2 fontUv;
layout(location = 1) in vec4 tint;
layout(location = 0) out vec4 color;

void main() { color = tint * texture(sampler2D(gFont, gSampler), fontUv); }
