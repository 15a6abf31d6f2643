#version 450
#extension GL_GOOGLE_include_directive : require
#extension GL_EXT_samplerless_texture_functions : require

// Pixels of the game's own triangles and rectangles: what the console's drawing hardware does after the rasteriser.
//
// UBER makes the shader that draws every state, without it this is the template that the specialiser reduces to one state.
// The specialiser can't follow loops, early returns or computed component indices, so there are none.
// FLAT: there is a colour that isn't interpolated; MULTISAMPLED: the depth image has several samples; REPLACED: a texture
// is a texture pack's image, with more texels and several levels; BOUND: see raster_textures.glsl.
#define DRAW_STATE in
#include "raster_draw.glsl"
#include "random.glsl"
#include "raster_textures.glsl"
#include "raster_combiner.glsl"
#include "raster_blender.glsl"

#ifdef MULTISAMPLED
layout(set = 3, binding = 2) uniform texture2DMS gBackgroundDepth;
#else
layout(set = 3, binding = 2) uniform texture2D gBackgroundDepth;
#endif

layout(location = 0) in vec2 vertexUV;
layout(location = 1) in vec4 vertexSmoothColor;
#ifdef FLAT
layout(location = 2) flat in vec4 vertexFlatColor;
#endif

// The GPU blends: color + memory * (1 - alpha), with the alpha of the second output.
layout(location = 0, index = 0) out vec4 pixelColor;
layout(location = 0, index = 1) out vec4 pixelAlpha;

// The two tiles that texels come from, counted from the draw's first one.
struct LevelOfDetail {
    uint tile0, tile1;
    float fraction;
};

LevelOfDetail levelOfDetail(RenderParams rp, uint tileCount, float leastLevel, vec2 uvdx, vec2 uvdy) {
    const uint clampDetail = 0u, sharpen = 1u, detail = 2u;
    uint mode = rp.omH >> 17 & 3u;
    vec2 scale = (rp.flags & flagScaledLOD) != 0u ? vec2(1) : resolutionScale;
    vec2 step = max(abs(uvdx) * scale.x, abs(uvdy) * scale.y);
    float texels = max(max(step.x, step.y), leastLevel); // that one pixel covers
    float top = float(tileCount - 1u), level = clamp(floor(log2(max(texels, 1.0))), 0.0, top);

    float fraction = level >= top ? 1.0 : texels * exp2(-level) - 1.0;
    if (texels < 1.0) fraction = mode == clampDetail ? 0.0 : mode == sharpen ? texels - 1.0 : texels;
    float first = mode == detail && texels >= 1.0 ? level + 1.0 : level;
    return LevelOfDetail(uint(min(first, top)), uint(min(first + 1.0, top)), fraction);
}

void chooseTile(RenderParams rp, inout Sampled tile, uint place) {
    tile.place = place;
    tile.index = draw.indices.y + place;
    tile.view = viewTile(rp, tile.index);
    if ((rp.flags & flagDifferentLODTiles) != 0u) {
        tile.cms = RDPTiles[tile.index].cms;
        tile.cmt = RDPTiles[tile.index].cmt;
        tile.nativeSampler = RDPTiles[tile.index].nativeSampler;
    }
}

// Depth within reach of what is drawn there already, as decals need it.
bool closeToBackground(RenderParams rp, RDPParams params, float slope) {
    float background = texelFetch(gBackgroundDepth, ivec2(gl_FragCoord.xy), 0).r;
    // Its slope counts the same steps as its depth, but as a share of 65535.
    float reach = primitiveDepth(rp) ? params.primDepth.y * 2.0 : slope * max(resolutionScale.x, resolutionScale.y);
    return abs(gl_FragCoord.z - background) <= max(reach, 4.0 / 32768.0);
}

void main() {
    RenderParams rp = renderParams(draw.indices.x);
    RDPParams params = instanceRDPParams[draw.indices.x];

    vec4 shade = vertexSmoothColor;
#ifdef FLAT
    if ((rp.flags & flagSmoothShading) == 0u) shade.rgb = vertexFlatColor.rgb; // the alpha may be fog
#endif

    vec2 uv = vertexUV, uvdx = dFdx(uv), uvdy = dFdy(uv);
    if (multisampled(rp)) uv -= (uvdx + uvdy) * 0.5; // see raster.vert
    float depthSlope = abs(dFdx(gl_FragCoord.z)) + abs(dFdy(gl_FragCoord.z));
    // On a wide target only what covers all of it is stretched; everything else has square pixels around the middle.
    bool stretched = gConstants.halfPixelOffsetX * resolution.x * resolutionScale.x < 1.1;
    vec2 pixelSize = vec2(stretched ? resolutionScale.x : resolutionScale.y, resolutionScale.y);
    vec2 consolePosition = (gl_FragCoord.xy - 0.5 + vec2(stretched ? 0.0 : horizontalMisalignment, 0.0)) / pixelSize;
    vec2 consolePixel = floor(consolePosition + 0.001);
#ifndef REPLACED // whose detail lies between the console's pixels
    if ((rp.flags & flagUpscale) == 0u) {
        vec2 inside = (consolePosition - consolePixel) * pixelSize;
        uv -= uvdx * inside.x + uvdy * inside.y;
    }
#endif
    float noise = random(uvec2(ivec2(consolePixel)), frameCount);

    uint flags = rp.flags;
    uint firstTile = draw.indices.y, tileCount = draw.indices.z;
    Sampled tile0 = Sampled(draw.tile0, 0u, firstTile, flags >> 9 & 3u, flags >> 11 & 3u, flags >> 19 & 15u, 0u);
    Sampled tile1 = Sampled(draw.tile1, tileCount > 1u ? 1u : 0u, firstTile, flags >> 13 & 3u, flags >> 15 & 3u,
                            flags >> 23 & 15u, 0u);
    tile1.index += tile1.place;
    float lodFraction = 1.0;
    if ((rp.omH & 0x10000u) != 0u && tileCount > 0u) {
        LevelOfDetail lod = levelOfDetail(rp, tileCount, params.primLOD.y, uvdx, uvdy);
        lodFraction = lod.fraction;
        chooseTile(rp, tile0, lod.tile0);
        chooseTile(rp, tile1, lod.tile1);
    }

    CombinerInputs i;
    i.combined = vec4(0);
    i.texel0 = vec4(0);
    i.texel1 = vec4(0);
    if ((flags & flagUsesTexel0) != 0u) i.texel0 = sampleTile(rp, tile0, uv, uvdx, uvdy);
    if ((flags & flagUsesTexel1) != 0u) i.texel1 = sampleTile(rp, tile1, uv, uvdx, uvdy);
    i.primitive = unpackUnorm4x8(draw.colors.x);
    i.shade = shade;
    i.environment = unpackUnorm4x8(draw.colors.y);
    i.keyCenter = vec3(params.keyCenter[0], params.keyCenter[1], params.keyCenter[2]);
    i.keyScale = vec3(params.keyScale[0], params.keyScale[1], params.keyScale[2]);
    i.lodFraction = lodFraction;
    i.primitiveLODFraction = params.primLOD.x;
    i.noise = noise;
    i.k4 = float((params.convertK[4] ^ 256) - 256) / 255.0; // signed, 9 bits
    i.k5 = float((params.convertK[5] ^ 256) - 256) / 255.0;
    vec4 fogColor = unpackUnorm4x8(draw.colors.z), blendColor = unpackUnorm4x8(draw.colors.w);

    bool keep;
    vec4 color; // its alpha goes to the image
    float share = 1.0;
    if (cycleType(rp) == cycleCopy) {
        color = i.texel0;
        keep = (rp.omL & 1u) == 0u || color.a > 0.0;
    } else {
        if (cycleType(rp) == cycleTwo) {
            i.combined = combineFirst(rp, i);
            vec4 texel0 = i.texel0;
            i.texel0 = i.texel1;
            i.texel1 = texel0;
        }
        color = combineLast(rp, i);

        bool coverageFromAlpha = (rp.omL & 0x1000u) != 0u, alphaFromCoverage = (rp.omL & 0x2000u) != 0u;
        float coverage = coverageFromAlpha ? min(floor(color.a * 255.0 / 32.0 + 0.001) / 7.0, 1.0) : 1.0;
        float alpha = alphaFromCoverage && !coverageFromAlpha ? 1.0 : color.a;
        uint alphaCompare = rp.omL & 3u;
        keep = coverage > 0.0;
        if (alphaCompare == 1u) keep = keep && alpha >= blendColor.a;
        if (alphaCompare == 3u) keep = keep && alpha >= noise;
        if (comparesDecalDepth(rp)) keep = keep && closeToBackground(rp, params, depthSlope);

        vec4 blended =
            blendCycles(rp, color.rgb, BlenderInputs(blendColor.rgb, fogColor.rgb, alpha, fogColor.a, shade.a));
        share = 1.0 - blended.w;
        bool savesCoverage = (rp.omL >> 8 & 3u) == 3u; // what is there stays, as alpha is added
        color = vec4(blended.rgb, savesCoverage ? 0.0 : coverage);
    }
#ifdef UBER
    if ((flags & flagCulling) != 0u && gl_FrontFacing) keep = false; // else the pipeline does that
#endif
    if (!keep) discard;

    vec4 highlight = unpackUnorm4x8(draw.indices.w).wzyx; // most have none
#ifdef UBER
    if (viewUbershaders != 0u) highlight = vec4(1, 0, 1, 0.5);
#endif
    color.rgb = mix(color.rgb, highlight.rgb, highlight.a);
    share = mix(share, 1.0, highlight.a);
    pixelColor = clamp(color, 0.0, 1.0);
    pixelAlpha = vec4(share);
}
