#version 450

layout(push_constant) uniform Projection {
    vec2 scale;
    vec2 offset;
} gProjection;

layout(location = 0) in vec2 position;
layout(location = 1) in vec2 uv;
layout(location = 2) in vec4 color;

layout(location = 0) out vec2 fontUv;
layout(location = 1) out vec4 tint;

void main() {
    fontUv = uv;
    tint = color;
    gl_Position = vec4(position * gProjection.scale + gProjection.offset, 0.0, 1.0);
}
