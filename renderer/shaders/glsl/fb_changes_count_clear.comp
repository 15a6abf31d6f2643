#version 450

layout(set = 0, binding = 0, std430) writeonly buffer OutputCount { uint gOutputCount; };

void main() { gOutputCount = 0u; }
