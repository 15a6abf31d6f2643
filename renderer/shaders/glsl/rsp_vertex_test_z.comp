#version 450
#extension GL_EXT_samplerless_texture_functions : require

// Passes a run of triangles on if a vertex isn't hidden by what was drawn before; else they all become points.
layout(push_constant) uniform RSPVertexTestZCB {
    vec2 resolutionScale;
    uint vertexIndex, srcIndexStart, dstIndexStart, indexCount;
} gConstants;

layout(set = 0, binding = 1, std430) readonly buffer Positions { vec4 screenPos[]; };
layout(set = 0, binding = 2, std430) readonly buffer SourceIndices { uint srcFaceIndices[]; };
layout(set = 0, binding = 3, std430) writeonly buffer ResultIndices { uint dstFaceIndices[]; };
#ifdef MULTISAMPLED
layout(set = 1, binding = 2) uniform texture2DMS gBackgroundDepth;
ivec2 depthSize() { return textureSize(gBackgroundDepth); }
#else
layout(set = 1, binding = 2) uniform texture2D gBackgroundDepth;
ivec2 depthSize() { return textureSize(gBackgroundDepth, 0); }
#endif

void main() {
    vec4 position = screenPos[gConstants.vertexIndex];
    ivec2 p = ivec2(floor(position.xy * gConstants.resolutionScale));
    bool visible = position.w > 0.0 && all(greaterThanEqual(p, ivec2(0))) && all(lessThan(p, depthSize()));
    if (visible) visible = position.z <= texelFetch(gBackgroundDepth, p, 0).r;
    for (uint i = 0u; i < gConstants.indexCount; i++)
        dstFaceIndices[gConstants.dstIndexStart + i] = visible ? srcFaceIndices[gConstants.srcIndexStart + i] : 0u;
}
