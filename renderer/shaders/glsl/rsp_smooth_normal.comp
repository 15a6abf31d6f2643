#version 450

// One normal for all corners that lie at the same place: the mean of their faces' normals, larger faces counting more.
layout(local_size_x = 64) in;

layout(push_constant) uniform RSPSmoothNormalCB { uint indexStart, indexCount; } gConstants;

layout(set = 0, binding = 1, std430) readonly buffer Positions { vec4 srcWorldPos[]; };
layout(set = 0, binding = 2, std430) readonly buffer Colors { uint srcCol[]; };
layout(set = 0, binding = 3, std430) readonly buffer FaceIndices { uint srcFaceIndices[]; };
layout(set = 0, binding = 4, std430) writeonly buffer Normals { vec4 dstWorldNorm[]; };

void main() {
    if (gl_GlobalInvocationID.x >= gConstants.indexCount) return;
    uint vertex = srcFaceIndices[gConstants.indexStart + gl_GlobalInvocationID.x];
    vec3 place = srcWorldPos[vertex].xyz;
    vec3 sum = vec3(0);
    for (uint i = 0u; i + 2u < gConstants.indexCount; i += 3u) {
        uint face = gConstants.indexStart + i;
        vec3 a = srcWorldPos[srcFaceIndices[face]].xyz;
        vec3 b = srcWorldPos[srcFaceIndices[face + 1u]].xyz;
        vec3 c = srcWorldPos[srcFaceIndices[face + 2u]].xyz;
        if (a == place || b == place || c == place) sum += cross(b - a, c - a);
    }
    dstWorldNorm[vertex] = vec4(sum / max(length(sum), 1e-12), 0.0);
}
