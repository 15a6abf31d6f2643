#version 460

// The last of three textures, so that descriptors are counted through arrays and bindings.
layout(set = 0, binding = 1) uniform sampler textureSampler;
layout(set = 0, binding = 4) uniform texture2D textures[3];

layout(location = 0) in vec4 vertexColour; // a position in the texture

layout(location = 0) out vec4 colour;

void main() { colour = texture(sampler2D(textures[2], textureSampler), vertexColour.xy); }
