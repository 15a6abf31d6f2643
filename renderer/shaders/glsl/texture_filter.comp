#version 450

// Softens a texture a little along its diagonal.
layout(local_size_x = 8, local_size_y = 8) in;

layout(push_constant) uniform TextureCB {
    uvec2 TextureSize;
    vec2 TexelSize;
} gConstants;

layout(set = 0, binding = 1) uniform texture2D gInput;
layout(set = 0, binding = 2) uniform writeonly image2D gOutput;
layout(set = 0, binding = 3) uniform sampler gSampler;

void main() {
    uvec2 p = gl_GlobalInvocationID.xy;
    if (any(greaterThanEqual(p, gConstants.TextureSize))) return;
    vec2 uv = (vec2(p) + 0.5) * gConstants.TexelSize;
    imageStore(gOutput, ivec2(p),
               textureLod(sampler2D(gInput, gSampler), uv, 0.0) * 0.5 +
                   textureLod(sampler2D(gInput, gSampler), uv - gConstants.TexelSize, 0.0) * 0.25 +
                   textureLod(sampler2D(gInput, gSampler), uv + gConstants.TexelSize, 0.0) * 0.25);
}
