#version 450
#extension GL_EXT_samplerless_texture_functions : require

// Vertices that the game moved on the screen after their transformation.
layout(local_size_x = 64) in;

layout(push_constant) uniform RSPModifyCB { uint modifyCount; } gConstants;

layout(set = 0, binding = 1) uniform utextureBuffer srcModifyPos; // pairs: vertex * 4 + kind, value
layout(set = 0, binding = 2, std430) buffer Positions { vec4 screenPos[]; };

// All invocations run at once, but of two changes of the same thing the later one holds. Games repeat one soon if at all.
const uint repeatDistance = 256u;

void main() {
    uint i = gl_GlobalInvocationID.x;
    if (i >= gConstants.modifyCount) return;
    uint code = texelFetch(srcModifyPos, int(i * 2u)).r;
    for (uint j = i + 1u; j < min(i + repeatDistance, gConstants.modifyCount); j++)
        if (texelFetch(srcModifyPos, int(j * 2u)).r == code) return;

    uint value = texelFetch(srcModifyPos, int(i * 2u + 1u)).r;
    uint vertex = code >> 2;
    vec2 quarterPixels = vec2(int(value) >> 16, int(value << 16) >> 16) * 0.25;
    switch (code & 3u) {
    case 0u:
        screenPos[vertex].x = quarterPixels.x;
        screenPos[vertex].y = quarterPixels.y;
        break;
    case 1u:
        screenPos[vertex].z = float(value) / 65536.0;
        break;
    case 2u:
        screenPos[vertex].x += quarterPixels.x;
        screenPos[vertex].y += quarterPixels.y;
        break;
    }
}
