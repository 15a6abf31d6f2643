// How the console addresses and filters a tile's texels.
//
// With descriptor indexing all textures of a frame are in one array and a tile knows its place in it. Where a device has
// none, BOUND is defined: a draw binds the textures of its own tiles in their order, and the GPU's samplers aren't used.
#ifdef BOUND
#define TEXTURE_SLOTS 8
#define TMEM_SLOTS 1
#define TEXTURE_OF(place, index) gTextures[place]
#define TMEM_OF(index) gTMEM[0]
#else
#ifndef SLOT // tests bring their own for drivers that can't follow an index that changes from pixel to pixel
#extension GL_EXT_nonuniform_qualifier : require
#define TEXTURE_SLOTS 8192
#define SLOT(index) nonuniformEXT(index)
#endif
#define TMEM_SLOTS TEXTURE_SLOTS
#define TEXTURE_OF(place, index) gTextures[SLOT(index)]
#define TMEM_OF(index) gTMEM[SLOT(index)]
#endif

layout(set = 1, binding = 0) uniform texture2D gTextures[TEXTURE_SLOTS];
layout(set = 2, binding = 0) uniform utexture1D gTMEM[TMEM_SLOTS];

#include "tmem.glsl"

uint tmemByte(uint memory, uint index) { return texelFetch(TMEM_OF(memory), int(index), 0).r; }

// A tile, its place among the draw's, and how it repeats.
struct Sampled {
    TileView view;
    uint place, index;
    uint cms, cmt, nativeSampler;
};

// Bits of cms and cmt.
const uint mirrored = 1u, clamped = 2u;

float addressTexel(float texel, uint modes, float last, float period) {
    if ((modes & clamped) != 0u) texel = clamp(texel, 0.0, last);
    if (period > 0.0) {
        float turn = floor((texel + 0.5) / period);
        texel -= turn * period;
        if ((modes & mirrored) != 0u && fract(turn * 0.5) != 0.0) texel = period - 1.0 - texel;
    }
    return texel;
}

vec4 fetchTexel(RenderParams rp, Sampled tile, float x, float y) {
    uvec4 image = tile.view.texture;
    vec4 c;
    if ((rp.flags & flagExceedsTMEM) != 0u && (image.w & tileRawTMEM) != 0u) {
        RDPTile t = RDPTiles[tile.index];
        c = decodeTexel(image.z, TexelLayout(t.fmt, t.siz, t.address, t.stride, rp.omH & 0xC000u, t.palette), uvec2(x, y));
    } else {
        ivec2 p = clamp(ivec2(x, y), ivec2(0), max(ivec2(image.xy), 1) - 1);
        c = texelFetch(TEXTURE_OF(tile.place, image.z), p, 0);
    }
    return c;
}

#ifndef BOUND
#define SAMPLERS(number, modes)                                                        \
    layout(set = 0, binding = 6 + number) uniform sampler gLinear##modes##Sampler;     \
    layout(set = 0, binding = 15 + number) uniform sampler gNearest##modes##Sampler;
SAMPLERS(1, WrapWrap)
SAMPLERS(2, WrapMirror)
SAMPLERS(3, WrapClamp)
SAMPLERS(4, MirrorWrap)
SAMPLERS(5, MirrorMirror)
SAMPLERS(6, MirrorClamp)
SAMPLERS(7, ClampWrap)
SAMPLERS(8, ClampMirror)
SAMPLERS(9, ClampClamp)

vec4 sampleNative(Sampled tile, bool linear, vec2 uv, vec2 uvdx, vec2 uvdy) {
    vec4 c = vec4(0);
#define SAMPLE(sampler) textureGrad(sampler2D(TEXTURE_OF(0u, tile.view.texture.z), sampler), uv, uvdx, uvdy)
#define SAMPLE_WITH(number, modes)                                                                     \
    case number: c = linear ? SAMPLE(gLinear##modes##Sampler) : SAMPLE(gNearest##modes##Sampler); break;
    switch (tile.nativeSampler) {
        SAMPLE_WITH(1u, WrapWrap)
        SAMPLE_WITH(2u, WrapMirror)
        SAMPLE_WITH(3u, WrapClamp)
        SAMPLE_WITH(4u, MirrorWrap)
        SAMPLE_WITH(5u, MirrorMirror)
        SAMPLE_WITH(6u, MirrorClamp)
        SAMPLE_WITH(7u, ClampWrap)
        SAMPLE_WITH(8u, ClampMirror)
        SAMPLE_WITH(9u, ClampClamp)
    }
    return c;
}
#endif

// Reads of an image in smaller pixels take one of several texels; what lies between them on a larger screen repeats it.
float steppedTexel(float texel, float step, float first) {
    return step > 0.0 ? floor((texel - first) / step) * step + first : texel;
}

vec4 sampleTile(RenderParams rp, Sampled tile, vec2 uv, vec2 uvdx, vec2 uvdy) {
    TileView view = tile.view;
    vec2 position = uv * view.place.xy;
    position = vec2(steppedTexel(position.x, view.steps.x, view.steps.z), steppedTexel(position.y, view.steps.y, view.steps.w));
    position += view.place.zw;

    uint filtering = textureFilter(rp);
    bool point = filtering == filterPoint, linear = (rp.flags & flagLinearFiltering) != 0u;
    if (point) position = floor(position + 1.0 / 64.0); // interpolated coordinates fall a little short of whole texels

    vec4 c;
    bool native = false;
#ifndef BOUND
    // The GPU's samplers repeat whole textures, so this one must not be part of a larger one.
    native = tile.nativeSampler != 0u && (point || linear) && (rp.flags & flagExceedsTMEM) == 0u;
    if (native) native = textureSize(TEXTURE_OF(tile.place, view.texture.z), 0) == ivec2(view.texture.xy);
    if (native) {
        vec2 texels = vec2(view.texture.xy), scale = view.place.xy / texels;
        c = sampleNative(tile, !point, (position + 0.5) / texels, uvdx * scale, uvdy * scale);
    }
#endif
    if (!native) {
        vec4 extent = view.extent;
        vec2 first = floor(position), f = position - first;
        float x0 = addressTexel(first.x, tile.cms, extent.x, extent.z), y0 = addressTexel(first.y, tile.cmt, extent.y, extent.w);
        if (point) {
            c = fetchTexel(rp, tile, x0, y0);
        } else {
            float x1 = addressTexel(first.x + 1.0, tile.cms, extent.x, extent.z);
            float y1 = addressTexel(first.y + 1.0, tile.cmt, extent.y, extent.w);
            vec4 c00 = fetchTexel(rp, tile, x0, y0), c10 = fetchTexel(rp, tile, x1, y0);
            vec4 c01 = fetchTexel(rp, tile, x0, y1), c11 = fetchTexel(rp, tile, x1, y1);
            bool middle = all(equal(floor(f * 32.0 + 0.5), vec2(16))); // the console knows 32 steps
            if (linear) c = mix(mix(c00, c10, f.x), mix(c01, c11, f.x), f.y);
            else if (filtering == filterAverage && middle) c = (c00 + c10 + c01 + c11) * 0.25;
            else if (f.x + f.y < 1.0) c = c00 + f.x * (c10 - c00) + f.y * (c01 - c00);
            else c = c11 + (1.0 - f.x) * (c01 - c11) + (1.0 - f.y) * (c10 - c11);
        }
    }
    return c;
}
