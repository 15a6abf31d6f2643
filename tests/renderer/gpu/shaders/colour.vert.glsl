#version 460

layout(push_constant) uniform Constants { layout(offset = 16) vec4 shift; };

layout(location = 0) in vec4 position;
layout(location = 1) in vec4 colour;

layout(location = 0) out vec4 vertexColour;

void main() {
    gl_Position = position + shift;
    gl_PointSize = 1.0;
    vertexColour = colour;
}
