#version 450
#extension GL_EXT_samplerless_texture_functions : require

// Every texel is the mean of ResolutionScale texels of the input in each direction.
layout(local_size_x = 8, local_size_y = 8) in;

layout(push_constant) uniform BoxFilterCB { ivec2 Resolution, ResolutionScale, Misalignment; } gConstants;

layout(set = 0, binding = 1) uniform texture2D gInput;
layout(set = 0, binding = 2) uniform writeonly image2D gOutput;

void main() {
    ivec2 p = ivec2(gl_GlobalInvocationID.xy);
    if (any(greaterThanEqual(p, imageSize(gOutput)))) return;
    ivec2 first = p * gConstants.ResolutionScale + gConstants.Misalignment;
    vec4 sum = vec4(0);
    for (int y = 0; y < gConstants.ResolutionScale.y; y++)
        for (int x = 0; x < gConstants.ResolutionScale.x; x++)
            sum += texelFetch(gInput, clamp(first + ivec2(x, y), ivec2(0), gConstants.Resolution - 1), 0);
    imageStore(gOutput, p, sum / float(gConstants.ResolutionScale.x * gConstants.ResolutionScale.y));
}
