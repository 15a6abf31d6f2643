#version 450

// Catmull-Rom would ring around hard edges; this is the B-spline, texel by texel, since the sampler does not filter.
layout(local_size_x = 8, local_size_y = 8) in;

layout(push_constant) uniform BicubicCB { uvec2 InputResolution, OutputResolution; } gConstants;

layout(set = 0, binding = 1) uniform texture2D gInput;
layout(set = 0, binding = 2) uniform writeonly image2D gOutput;
layout(set = 0, binding = 3) uniform sampler gSampler;

void main() {
    uvec2 p = gl_GlobalInvocationID.xy;
    if (any(greaterThanEqual(p, gConstants.OutputResolution))) return;
    vec2 size = vec2(gConstants.InputResolution);
    vec2 position = (vec2(p) + 0.5) / vec2(gConstants.OutputResolution) * size - 0.5;
    vec2 texel = floor(position), f = position - texel, g = 1.0 - f;

    vec2 weights[4] = {g * g * g / 6.0, 2.0 / 3.0 - 0.5 * f * f * (2.0 - f), 2.0 / 3.0 - 0.5 * g * g * (2.0 - g),
                       f * f * f / 6.0};
    vec4 sum = vec4(0);
    for (int y = 0; y < 4; y++)
        for (int x = 0; x < 4; x++)
            sum += textureLod(sampler2D(gInput, gSampler), (texel + vec2(x, y) - 0.5) / size, 0.0) * weights[x].x *
                   weights[y].y;
    imageStore(gOutput, ivec2(p), sum);
}
