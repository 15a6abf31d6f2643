#version 460

layout(push_constant) uniform Constants { vec4 factor; };

layout(location = 0) in vec4 vertexColour;

layout(location = 0, index = 0) out vec4 colour;
layout(location = 0, index = 1) out vec4 blendFactor;

void main() {
    colour = vertexColour;
    blendFactor = factor;
}
