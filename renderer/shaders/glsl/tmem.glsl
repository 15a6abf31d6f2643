// Texels as they lie in the console's texture memory. Whoever includes this tells where a byte comes from:
uint tmemByte(uint memory, uint index);

#include "console_pixels.glsl"

struct TexelLayout {
    uint fmt, siz;
    uint address, stride; // bytes
    uint tlut;            // 0 none, 0x8000 RGBA16, 0xC000 IA16
    uint palette;
};

const uint RGBA = 0u, CI = 2u, IA = 3u, I = 4u;

// The second half of each 64-bit word comes first on odd rows.
uint texelByte(uint memory, TexelLayout t, bool oddRow, uint offset, uint mask, uint upperHalf) {
    uint address = t.address + offset;
    if (oddRow) address ^= 4u;
    return tmemByte(memory, ((address & mask) | upperHalf) & 0xFFFu);
}

vec4 paletteColor(uint memory, TexelLayout t, uint entry) {
    uint address = 0x800u + (t.siz == 0u ? t.palette * 128u : 0u) + entry * 8u;
    uint v = tmemByte(memory, address & 0xFFFu) << 8 | tmemByte(memory, (address + 1u) & 0xFFFu);
    vec4 c = vec4(0, 0, 0, 1);
    if (t.tlut == 0x8000u) c = colorFromRGBA16(v);
    if (t.tlut == 0xC000u) c = vec4(vec3(v >> 8), v & 0xFFu) * byteToUnit;
    return c;
}

vec4 decodeTexel(uint memory, TexelLayout t, uvec2 p) {
    // 32-bit colours are split: red and green in the lower half of the memory, blue and alpha in the upper one.
    bool split = t.fmt == RGBA && t.siz == 3u;
    uint mask = split || t.tlut != 0u ? 0x7FFu : 0xFFFu;
    bool oddRow = (p.y & 1u) != 0u, oddColumn = (p.x & 1u) != 0u;
    uint offset = p.y * t.stride + ((p.x << (split ? 2u : t.siz)) >> 1);

    uint b0 = texelByte(memory, t, oddRow, offset, mask, 0u);
    uint nibble = (oddColumn ? b0 : b0 >> 4) & 0xFu;
    vec4 c = vec4(0, 0, 0, 1);
    if (t.tlut != 0u) {
        c = paletteColor(memory, t, t.siz == 0u ? nibble : b0);
    } else if (t.siz == 0u) {
        uint i = nibble & 0xEu;
        if (t.fmt == RGBA || t.fmt == I) c = vec4(nibble * 17u) * byteToUnit;
        if (t.fmt == CI) c = vec4((t.palette << 4 | nibble) & 0xFFu) * byteToUnit;
        if (t.fmt == IA) c = vec4(vec3(i << 4 | i << 1 | i >> 2) * byteToUnit, nibble & 1u);
    } else if (t.siz == 1u) {
        if (t.fmt == RGBA || t.fmt == CI || t.fmt == I) c = vec4(b0) * byteToUnit;
        if (t.fmt == IA) c = vec4(vec3((b0 >> 4) * 17u), (b0 & 0xFu) * 17u) * byteToUnit;
    } else {
        uint b1 = texelByte(memory, t, oddRow, offset + 1u, mask, 0u);
        if (t.siz == 2u) {
            if (t.fmt == RGBA) c = colorFromRGBA16(b0 << 8 | b1);
            if (t.fmt == IA) c = vec4(vec3(b0), b1) * byteToUnit;
            if (t.fmt == CI || t.fmt == I) c = vec4(b0, b1, b0, b1) * byteToUnit;
        } else {
            uint b2 = texelByte(memory, t, oddRow, split ? offset : offset + 2u, mask, split ? 0x800u : 0u);
            uint b3 = texelByte(memory, t, oddRow, split ? offset + 1u : offset + 3u, mask, split ? 0x800u : 0u);
            if (split) c = vec4(b0, b1, b2, b3) * byteToUnit;
            if (t.fmt == CI || t.fmt == IA || t.fmt == I)
                c = (oddColumn ? vec4(b0, b1, b0, b1) : vec4(b2, b3, b2, b3)) * byteToUnit;
        }
    }
    return c;
}
