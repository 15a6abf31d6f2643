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
#define WITH_SAMPLER(texture, sampler) nonuniformEXT(sampler2D(texture, sampler)) // the index alone doesn't say it
#else
#define WITH_SAMPLER(texture, sampler) sampler2D(texture, sampler)
#endif
#define TMEM_SLOTS TEXTURE_SLOTS
#define TEXTURE_OF(place, index) gTextures[SLOT(index)]
#define TMEM_OF(index) gTMEM[SLOT(index)]
#endif

layout(set = 1, binding = 0) uniform texture2D gTextures[TEXTURE_SLOTS];
layout(set = 2, binding = 0) uniform utexture1D gTMEM[TMEM_SLOTS];

#include "tmem.glsl"

uint tmemByte(uint memory, uint index) { return texelFetch(TMEM_OF(memory), int(index), 0).r; }

// A tile, its place among the draw's, how it repeats, and the level that its texels are read from.
struct Sampled {
    TileView view;
    uint place, index;
    uint cms, cmt, nativeSampler;
    uint level;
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

vec4 imageTexel(RenderParams rp, Sampled tile, float x, float y) {
    uvec4 image = tile.view.texture;
#ifdef REPLACED
    ivec2 texel = clamp(ivec2(x, y), ivec2(0), max(ivec2(image.xy >> tile.level), 1) - 1);
    bool inRow = (image.w & tileHasLevelsInRow) != 0u; // image_unpacking.cpp has the same places
    uint row = 2u * image.x;
    if (inRow) texel.x += int(row - ((row - 1u >> tile.level) + 1u));
    return texelFetch(TEXTURE_OF(tile.place, image.z), texel, inRow ? 0 : int(tile.level));
#else
    return texelFetch(TEXTURE_OF(tile.place, image.z), clamp(ivec2(x, y), ivec2(0), max(ivec2(image.xy), 1) - 1), 0);
#endif
}

vec4 memoryTexel(RenderParams rp, Sampled tile, float x, float y) {
    RDPTile t = RDPTiles[tile.index];
    TexelLayout texels = TexelLayout(t.fmt, t.siz, t.address, t.stride, rp.omH & 0xC000u, t.palette);
    return decodeTexel(tile.view.texture.z, texels, uvec2(x, y));
}

// Adds up to four texels by their weights. Software drivers go through every branch, but leave a loop when there is nothing
// more to do; the specialiser takes branches out, but can't follow loops.
#ifdef UBER
#define ADD_TEXELS(condition, texel)                                                      \
    for (uint i = 0u; i < ((condition) ? point ? 1u : 4u : 0u); i++)                       \
        c += weights[i] * texel(rp, tile, (i & 1u) != 0u ? x.y : x.x, (i & 2u) != 0u ? y.y : y.x);
#else
#define ADD_TEXELS(condition, texel)                                                       \
    if (condition) {                                                                       \
        c = weights.x * texel(rp, tile, x.x, y.x);                                         \
        if (!point)                                                                        \
            c += weights.y * texel(rp, tile, x.y, y.x) + weights.z * texel(rp, tile, x.x, y.y) + \
                 weights.w * texel(rp, tile, x.y, y.y);                                    \
    }
#endif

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
#define SAMPLE(sampler) textureGrad(WITH_SAMPLER(TEXTURE_OF(0u, tile.view.texture.z), sampler), uv, uvdx, uvdy)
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

// Coordinates fall a little short of whole texels. Those of rectangles are multiples of 1/1024 before they are scaled.
vec2 interpolationError(RenderParams rp, vec2 scale) {
    return (rp.flags & flagRectangle) != 0u ? scale / 2048.0 : vec2(1.0 / 64.0);
}

// Reads of an image in smaller pixels take one of several texels; what lies between them on a larger screen repeats it.
float steppedTexel(float texel, float step, float first, float error) {
    return step > 0.0 ? floor((texel - first + error) / step) * step + first : texel;
}

vec4 sampleTile(RenderParams rp, Sampled tile, vec2 uv, vec2 uvdx, vec2 uvdy) {
    TileView view = tile.view;
    vec2 position = uv * view.place.xy;
    vec2 error = interpolationError(rp, view.place.xy);
    position = vec2(steppedTexel(position.x, view.steps.x, view.steps.z, error.x),
                    steppedTexel(position.y, view.steps.y, view.steps.w, error.y));
    position += view.place.zw;

    uint filtering = textureFilter(rp);
    bool point = filtering == filterPoint, linear = (rp.flags & flagLinearFiltering) != 0u;
    if (point) position = floor(position + error);

    vec4 c = vec4(0);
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

    vec4 extent = view.extent;
#ifdef REPLACED
    // Where an image is drawn small, a texel of the right level is about as large as a pixel.
    vec2 across = uvdx * view.place.xy, down = uvdy * view.place.xy;
    float size = max(max(dot(across, across), dot(down, down)), 1.0);
    tile.level = uint(clamp(floor(0.5 * log2(size)), 0.0, max(float(view.texture.w >> 8u), 1.0) - 1.0));
    float part = 1.0 / float(1u << tile.level);
    position = (position + 0.5) * part - 0.5;
    if (point) position = floor(position + 0.5);
    extent = vec4((extent.xy + 1.0) * part - 1.0, extent.zw * part);
#endif
    vec2 first = floor(position), f = position - first;
    vec2 x = vec2(addressTexel(first.x, tile.cms, extent.x, extent.z), addressTexel(first.x + 1.0, tile.cms, extent.x, extent.z));
    vec2 y = vec2(addressTexel(first.y, tile.cmt, extent.y, extent.w), addressTexel(first.y + 1.0, tile.cmt, extent.y, extent.w));

    // Of the texels at x.x y.x, x.y y.x, x.x y.y and x.y y.y the console takes the three that are nearest.
    vec4 weights = f.x + f.y < 1.0 ? vec4(1.0 - f.x - f.y, f, 0) : vec4(0, 1.0 - f.yx, f.x + f.y - 1.0);
    bool middle = all(equal(floor(f * 32.0 + 0.5), vec2(16))); // it knows 32 steps
    if (filtering == filterAverage && middle) weights = vec4(0.25);
    if (linear) weights = vec4((1.0 - f.x) * (1.0 - f.y), f.x * (1.0 - f.y), (1.0 - f.x) * f.y, f.x * f.y);
    if (point) weights = vec4(1, 0, 0, 0);

    bool fromMemory = (rp.flags & flagExceedsTMEM) != 0u && (view.texture.w & tileRawTMEM) != 0u;
    ADD_TEXELS(!native && !fromMemory, imageTexel)
    ADD_TEXELS(!native && fromMemory, memoryTexel)
    return c;
}
