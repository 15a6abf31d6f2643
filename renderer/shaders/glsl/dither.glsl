// How the console makes 5 bits of a channel's 8.
#include "random.glsl"

const uint magicSquare[16] = {7, 1, 6, 0, 3, 5, 2, 4, 4, 2, 5, 3, 0, 6, 1, 7};
const uint bayer[16] = {7, 3, 6, 2, 3, 7, 2, 6, 4, 0, 5, 1, 0, 4, 1, 5};
const uint ditherNone = 3u;

// What is added to a channel before its lowest three bits are dropped.
uint ditherValue(uint pattern, uvec2 pixel, uint seed) {
    uint index = (pixel.y & 3u) * 4u + (pixel.x & 3u);
    switch (pattern) {
    case 0u: return magicSquare[index];
    case 1u: return bayer[index];
    case 2u: return uint(random(pixel, seed) * 8.0);
    default: return 0u;
    }
}

// A colour that came from 5 bits gets the same 5 bits again, whatever the pattern adds.
uint colorToRGBA16(vec4 color, uint pattern, uvec2 pixel, uint seed) {
    uvec3 c = uvec3(clamp(color.rgb, 0.0, 1.0) * 255.0 + 0.5);
    if (pattern != ditherNone) c = c - (c >> 5) + ditherValue(pattern, pixel, seed);
    c >>= 3;
    return c.r << 11 | c.g << 6 | c.b << 1 | (color.a >= 0.5 ? 1u : 0u);
}
