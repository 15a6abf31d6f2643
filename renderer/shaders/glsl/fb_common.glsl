// Console pixels as they lie in a buffer: the console's own bytes, highest first, read or written an element at a time.
#include "console_pixels.glsl"

layout(push_constant) uniform FbCommonCB {
    uvec2 offset, resolution;
    uint fmt, siz;
    uint ditherPattern, ditherRandomSeed;
    uint usesHDR;
} gConstants;

const uint formatDepth = 5u;

uint swapBytes(uint v, uint siz) {
    if (siz == 2u) v = (v & 0xFFu) << 8 | (v >> 8 & 0xFFu);
    if (siz == 3u) v = v << 24 | (v & 0xFF00u) << 8 | (v >> 8 & 0xFF00u) | v >> 24;
    return v;
}

int elementIndex(uvec2 p) {
    uvec2 q = p + gConstants.offset;
    return int(q.y * gConstants.resolution.x + q.x);
}
