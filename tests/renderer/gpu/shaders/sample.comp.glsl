#version 460

layout(local_size_x = 1) in;

layout(push_constant) uniform Constants {
    float position;
    float level;
    float reference;
};

layout(set = 0, binding = 0) uniform texture2D colours;
layout(set = 0, binding = 1) uniform sampler colourSampler;
layout(set = 0, binding = 2) uniform texture2D depths;
layout(set = 0, binding = 3) uniform samplerShadow depthSampler;
layout(set = 0, binding = 4) writeonly buffer Result {
    vec4 colour;
    float lit;
};

void main() {
    colour = textureLod(sampler2D(colours, colourSampler), vec2(position, 0.5), level);
    lit = textureLod(sampler2DShadow(depths, depthSampler), vec3(0.5, 0.5, reference), 0.0);
}
