#version 460

layout(local_size_x = 1) in;

layout(set = 0, binding = 0, rgba8) uniform writeonly image2D texture;

void main() { imageStore(texture, ivec2(gl_GlobalInvocationID.xy), vec4(0.2, 0.4, 0.6, 0.8)); }
