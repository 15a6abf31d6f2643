#version 450
#extension GL_EXT_samplerless_texture_functions : require

// Levels of an image side by side in another one, for drivers that would decode a packed block for every texel.

layout(local_size_x = 8, local_size_y = 8) in;

layout(push_constant) uniform TextureUnpackCB {
    uvec2 first, end; // texels of the level
    uint level;
    uint place; // of its first column
} gConstants;

layout(set = 0, binding = 1) uniform texture2D image;
layout(set = 0, binding = 2) uniform writeonly image2D unpacked;

void main() {
    uvec2 p = gConstants.first + gl_GlobalInvocationID.xy;
    if (any(greaterThanEqual(p, gConstants.end))) return;
    imageStore(unpacked, ivec2(p.x + gConstants.place, p.y), texelFetch(image, ivec2(p), int(gConstants.level)));
}
