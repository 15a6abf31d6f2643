#version 450
#extension GL_GOOGLE_include_directive : require
#extension GL_EXT_samplerless_texture_functions : require

// Vertices in the world, and how they moved since the last frame.
layout(local_size_x = 64) in;

#include "rsp_records.glsl"

layout(push_constant) uniform RSPWorldCB {
    uint vertexStart, vertexCount;
    float prevFrameWeight, curFrameWeight;
} gConstants;

layout(set = 0, binding = 1) uniform itextureBuffer srcPos;
layout(set = 0, binding = 2) uniform itextureBuffer srcVel;
layout(set = 0, binding = 3) uniform itextureBuffer srcNorm;
layout(set = 0, binding = 4) uniform utextureBuffer srcIndices;
layout(set = 0, binding = 5, std430) readonly buffer Worlds { Transform worldMats[]; };
layout(set = 0, binding = 6, std430) readonly buffer InverseWorlds { Transform invTWorldMats[]; };
layout(set = 0, binding = 7, std430) readonly buffer PreviousWorlds { Transform prevWorldMats[]; };
layout(set = 0, binding = 8, std430) writeonly buffer Positions { vec4 dstPos[]; };
layout(set = 0, binding = 9, std430) writeonly buffer Normals { vec4 dstNorm[]; };
layout(set = 0, binding = 10, std430) writeonly buffer Velocities { vec4 dstVel[]; };

vec3 fetch3(itextureBuffer source, int vertex, int stride) {
    int i = vertex * stride;
    return vec3(texelFetch(source, i).r, texelFetch(source, i + 1).r, texelFetch(source, i + 2).r);
}

void main() {
    if (gl_GlobalInvocationID.x >= gConstants.vertexCount) return;
    int vertex = int(gConstants.vertexStart + gl_GlobalInvocationID.x);
    uint index = texelFetch(srcIndices, vertex).r;
    vec3 velocity = fetch3(srcVel, vertex, 3);
    vec3 current = fetch3(srcPos, vertex, 3) - velocity * (1.0 - gConstants.curFrameWeight);
    vec3 previous = current - velocity * (gConstants.curFrameWeight - gConstants.prevFrameWeight);

    vec4 position = apply(vec4(current, 1.0), worldMats[index]);
    vec3 normal = apply(vec4(fetch3(srcNorm, vertex, 4), 0.0), invTWorldMats[index]).xyz;
    dstPos[vertex] = position;
    dstNorm[vertex] = vec4(normal / max(length(normal), 1e-12), 0.0);
    dstVel[vertex] = position - apply(vec4(previous, 1.0), prevWorldMats[index]);
}
