#version 450
#extension GL_GOOGLE_include_directive : require

// Vertices of the game's own triangles and rectangles. FLAT adds a colour that isn't interpolated. The pipelines of the
// ubershader never clip in depth, so it does.
#define VERTEX_STATE_ONLY
#define DRAW_STATE out
#include "raster_draw.glsl"

layout(location = 0) in vec4 iPosition;
layout(location = 1) in vec2 iUV;
layout(location = 2) in vec4 iColor;

#ifdef UBER
out gl_PerVertex {
    vec4 gl_Position;
    float gl_ClipDistance[2];
};
#endif
layout(location = 0) out vec2 oUV;
layout(location = 1) out vec4 oSmoothColor;
#ifdef FLAT
layout(location = 2) flat out vec4 oFlatColor;
#endif

void main() {
    RenderIndices indices = instanceRenderIndices[gConstants.renderIndex];
    RDPParams params = instanceRDPParams[indices.instanceIndex];
    RenderParams rp = renderParams(indices.instanceIndex);

    // A rectangle's corners fill the viewport. Anything else comes in console pixels, divided by w already.
    vec4 p = iPosition;
    if ((rp.flags & flagRectangle) == 0u) {
        p.xy = vec2(p.x / resolution.x * 2.0 - 1.0, 1.0 - p.y / resolution.y * 2.0);
        p.xyz *= p.w;
    }
    // It counts in 32768ths, as vertices do: its largest, 32767 of them, is still nearer than a cleared image.
    if (primitiveDepth(rp)) p.z = params.primDepth.x * (32767.0 / 32768.0) * p.w;

    // The console samples a pixel at its upper left corner, the GPU in its middle. Where it has several samples, all of
    // them are to be covered, so the pixel shader moves the texture instead.
    if (!multisampled(rp)) p.xy += vec2(gConstants.halfPixelOffsetX, gConstants.halfPixelOffsetY) * p.w;
    gl_Position = vec4(p.x, -p.y, p.zw);
    oUV = iUV;
    oSmoothColor = iColor;
#ifdef FLAT
    oFlatColor = iColor;
#endif

    draw.colors = uvec4(packUnorm4x8(params.primColor), packUnorm4x8(params.envColor), packUnorm4x8(params.fogColor),
                        packUnorm4x8(params.blendColor));
    draw.indices = uvec4(indices.instanceIndex, indices.rdpTileIndex, indices.rdpTileCount, indices.highlightColor);
    if ((rp.flags & flagUsesTexel0) != 0u) draw.tile0 = viewTile(rp, indices.rdpTileIndex);
    if ((rp.flags & flagUsesTexel1) != 0u)
        draw.tile1 = viewTile(rp, indices.rdpTileIndex + (indices.rdpTileCount > 1u ? 1u : 0u));
#ifdef UBER
    bool clipped = (rp.flags & flagNoNearClipping) == 0u;
    gl_ClipDistance[0] = clipped ? p.z : 1.0;
    gl_ClipDistance[1] = clipped ? p.w - p.z : 1.0;
#endif
}
