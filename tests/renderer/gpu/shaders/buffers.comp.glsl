#version 460

layout(local_size_x = 4) in;

layout(constant_id = 3) const uint bias = 0;
layout(constant_id = 5) const uint scale = 1;

layout(push_constant) uniform Constants {
    uint first; // the part that belongs to another range of the layout
    uint count;
};

layout(set = 0, binding = 0) readonly buffer Structured { uvec2 structured[]; };
layout(set = 0, binding = 1) uniform utextureBuffer formatted;
layout(set = 1, binding = 0, r32ui) uniform writeonly uimageBuffer formattedResult;
layout(set = 1, binding = 1) buffer Result { uint result[]; };

void main() {
    const uint i = gl_GlobalInvocationID.x;
    if (i >= count) return;
    const uint element = texelFetch(formatted, int(first + i)).x;
    result[i] = structured[i].y * scale + element + bias;
    imageStore(formattedResult, int(i), uvec4(element));
}
