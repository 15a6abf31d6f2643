/// Single texels of images with 4 or 8 bits for each. What lies beside an image reads as 0 and isn't written.
#pragma once

#include "game/two_d/sprites.hpp"

namespace game {

struct Image {
    Ptr<u8> start;
    s32 width, height;
    u8 texel_size;

    explicit Image(const Sprite2D& sprite)
        : start(sprite.texels), width(sprite.width), height(sprite.height), texel_size(sprite.texel_size) {}
    Image(Ptr<u8> first, s32 w, s32 h, gfx::TexelSize size) : start(first), width(w), height(h), texel_size(u8(size)) {}

    u8 get(s32 x, s32 y) const {
        if (!has(x, y)) return 0;
        const s32 texel = y * width + x;
        if (texel_size != gfx::bits_4) return start[texel];
        return start[texel / 2] >> shift(texel) & 15;
    }
    void put(s32 x, s32 y, u8 value) const {
        if (!has(x, y)) return;
        const s32 texel = y * width + x;
        if (texel_size != gfx::bits_4) start[texel] = value;
        else start[texel / 2] = u8((start[texel / 2] & ~(15 << shift(texel))) | (value & 15) << shift(texel));
    }

private:
    bool has(s32 x, s32 y) const { return x >= 0 && x < width && y >= 0 && y < height; }
    static s32 shift(s32 texel) { return texel & 1 ? 0 : 4; } // the left one comes first
};

} // namespace game
