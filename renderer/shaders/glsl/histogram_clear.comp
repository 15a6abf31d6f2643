#version 450

layout(local_size_x = 8, local_size_y = 8) in;

layout(set = 0, binding = 0, std430) writeonly buffer Histogram { uint LuminanceHistogram[]; };

void main() { LuminanceHistogram[gl_LocalInvocationIndex] = 0u; }
