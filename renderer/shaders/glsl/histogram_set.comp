#version 450

layout(push_constant) uniform HistogramSetCB { float luminanceValue; } gConstants;

layout(set = 0, binding = 1) uniform writeonly image2D LuminanceOutput;

void main() { imageStore(LuminanceOutput, ivec2(0), vec4(gConstants.luminanceValue)); }
