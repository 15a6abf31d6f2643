#version 450
#extension GL_GOOGLE_include_directive : require
#extension GL_EXT_samplerless_texture_functions : require

// What the console's geometry processor does with every vertex. Positions come out in the image's pixels with the depth
// from 0 to 1 and the clip space's w, from which the raster shaders make clip space again.
layout(local_size_x = 64) in;

#include "rsp_records.glsl"

layout(push_constant) uniform RSPProcessCB {
    uint vertexStart, vertexCount;
    float prevFrameWeight, curFrameWeight;
} gConstants;

layout(set = 0, binding = 1) uniform itextureBuffer srcPos;
layout(set = 0, binding = 2) uniform itextureBuffer srcVel;
layout(set = 0, binding = 3) uniform textureBuffer srcTc;
layout(set = 0, binding = 4) uniform utextureBuffer srcCol;
layout(set = 0, binding = 5) uniform itextureBuffer srcNorm;
layout(set = 0, binding = 6) uniform utextureBuffer srcViewProjIndices;
layout(set = 0, binding = 7) uniform utextureBuffer srcWorldIndices;
layout(set = 0, binding = 8) uniform utextureBuffer srcFogIndices;
layout(set = 0, binding = 9) uniform utextureBuffer srcLightIndices;
layout(set = 0, binding = 10) uniform utextureBuffer srcLightCounts;
layout(set = 0, binding = 11) uniform utextureBuffer srcLookAtIndices;
layout(set = 0, binding = 12, std430) readonly buffer Viewports { RSPViewport rspViewportVector[]; };
layout(set = 0, binding = 13, std430) readonly buffer Fogs { RSPFog rspFogVector[]; };
layout(set = 0, binding = 14, std430) readonly buffer Lights { RSPLight rspLightVector[]; };
layout(set = 0, binding = 15, std430) readonly buffer LookAts { RSPLookAt rspLookAtVector[]; };
layout(set = 0, binding = 16, std430) readonly buffer ViewProjs { Transform viewProjTransforms[]; };
layout(set = 0, binding = 17, std430) readonly buffer Worlds { Transform worldTransforms[]; };
layout(set = 0, binding = 18, std430) writeonly buffer Positions { vec4 dstPos[]; };
layout(set = 0, binding = 19, std430) writeonly buffer TextureCoordinates { vec2 dstTc[]; };
layout(set = 0, binding = 20, std430) writeonly buffer Colors { vec4 dstCol[]; };

vec3 fetch3(itextureBuffer source, int vertex, int stride) {
    int i = vertex * stride;
    return vec3(texelFetch(source, i).r, texelFetch(source, i + 1).r, texelFetch(source, i + 2).r);
}

// A direction of the world as the model sees it. Lights are turned and made one long again instead of the normals, so
// that a model's scale doesn't change its light.
vec3 directionInModel(vec3 direction, Transform world) {
    vec3 d = vec3(dot(world.rows[0].xyz, direction), dot(world.rows[1].xyz, direction),
                  dot(world.rows[2].xyz, direction));
    return d / max(length(d), 1e-12);
}

vec3 lightAt(RSPLight light, vec3 position, vec3 normal, Transform world) {
    vec3 direction = vector(light.posDir);
    float falloff = 1.0;
    if (light.kc != 0u) {
        direction -= position;
        float d = length(direction);
        falloff += (2.0 * float(light.kl) * d + 0.125 * float(light.kq) * d * d) / 65536.0;
    }
    return vector(light.col) * clamp(dot(normal, directionInModel(direction, world)), 0.0, 1.0) / falloff;
}

void main() {
    if (gl_GlobalInvocationID.x >= gConstants.vertexCount) return;
    int vertex = int(gConstants.vertexStart + gl_GlobalInvocationID.x);
    uint viewProjIndex = texelFetch(srcViewProjIndices, vertex).r;
    Transform world = worldTransforms[texelFetch(srcWorldIndices, vertex).r];

    vec3 modelPosition = fetch3(srcPos, vertex, 3) - fetch3(srcVel, vertex, 3) * (1.0 - gConstants.curFrameWeight);
    vec4 position = apply(vec4(modelPosition, 1.0), world);
    vec4 clip = apply(position, viewProjTransforms[viewProjIndex]);
    if (clip.w == 0.0) clip.w = 1e-6; // the raster shaders multiply it back

    RSPViewport viewport = rspViewportVector[viewProjIndex];
    vec3 screen = clip.xyz / clip.w * vec3(1, -1, 1) * vector(viewport.scale) + vector(viewport.translate);

    vec4 color = vec4(texelFetch(srcCol, vertex * 4).r, texelFetch(srcCol, vertex * 4 + 1).r,
                      texelFetch(srcCol, vertex * 4 + 2).r, texelFetch(srcCol, vertex * 4 + 3).r) / 255.0;
    vec3 normal = fetch3(srcNorm, vertex, 4) / 127.0;

    uint lightCount = texelFetch(srcLightCounts, vertex).r;
    if (lightCount > 0u) {
        uint ambient = texelFetch(srcLightIndices, vertex).r + lightCount - 1u;
        color.rgb = vector(rspLightVector[ambient].col);
        for (uint i = ambient + 1u - lightCount; i < ambient; i++)
            color.rgb += lightAt(rspLightVector[i], position.xyz, normal, world);
        color.rgb = min(color.rgb, 1.0);
    }

    uint fogIndex = texelFetch(srcFogIndices, vertex).r;
    if (fogIndex > 0u) {
        RSPFog fog = rspFogVector[fogIndex - 1u];
        float depth = clip.w > 0.0 ? clip.z / clip.w : -1.0; // behind the camera is as near as can be
        color.a = clamp((depth * fog.mul + fog.offset) / 255.0, 0.0, 1.0);
    }

    vec2 texcoord = vec2(texelFetch(srcTc, vertex * 2).r, texelFetch(srcTc, vertex * 2 + 1).r);
    uint lookAtIndex = texelFetch(srcLookAtIndices, vertex).r;
    if ((lookAtIndex & 1u) != 0u) {
        // Here the coordinates are the texture's scale. A half turn of the normal covers 1024 texels times that.
        RSPLookAt lookAt = rspLookAtVector[lookAtIndex >> 2];
        vec2 turn = vec2(dot(normal, directionInModel(vector(lookAt.x), world)),
                         dot(normal, directionInModel(vector(lookAt.y), world)));
        turn = clamp(turn, -1.0, 1.0);
        texcoord *= ((lookAtIndex & 2u) != 0u ? acos(-turn) / 3.14159265 : turn * 0.5 + 0.5) / 64.0;
    }

    dstPos[vertex] = vec4(screen, clip.w);
    dstTc[vertex] = texcoord;
    dstCol[vertex] = color;
}
