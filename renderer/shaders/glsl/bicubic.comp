#version 450

// Catmull-Rom would ring around hard edges; this is the B-spline, which four filtered samples are enough for.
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

    vec2 w0 = g * g * g / 6.0, w3 = f * f * f / 6.0;
    vec2 w1 = 2.0 / 3.0 - 0.5 * f * f * (2.0 - f), w2 = 1.0 - w0 - w1 - w3;
    vec2 lowWeight = w0 + w1, highWeight = w2 + w3;
    vec2 low = (texel - 0.5 + w1 / lowWeight) / size, high = (texel + 1.5 + w3 / highWeight) / size;

    vec4 top = textureLod(sampler2D(gInput, gSampler), low, 0.0) * lowWeight.x +
               textureLod(sampler2D(gInput, gSampler), vec2(high.x, low.y), 0.0) * highWeight.x;
    vec4 bottom = textureLod(sampler2D(gInput, gSampler), vec2(low.x, high.y), 0.0) * lowWeight.x +
                  textureLod(sampler2D(gInput, gSampler), high, 0.0) * highWeight.x;
    imageStore(gOutput, ivec2(p), top * lowWeight.y + bottom * highWeight.y);
}
