/// Sprite records among the cartridge's data:
///
///     put(prompt_sprite, {.format = gfx::grey, .texel_size = gfx::bits_4, .width = 96, .height = 12, .texels = …});
#pragma once

#include "cartridge/image.hpp"
#include "game/two_d/sprites.hpp"

namespace cartridge {

struct SpriteSettings {
    game::gfx::Format format;
    game::gfx::TexelSize texel_size;
    u16 width, height;
    u32 texels;      // where the image lies in guest memory
    u32 palette = 0; // the same, if it has one
    u16 flags = game::Sprite2D::visible;
    s16 x = 0, y = 0;
    float scale_x = 1, scale_y = 1;
    std::array<u8, 4> colour{255, 255, 255, 255};
};

void put(const game::Sprite2D& place, const SpriteSettings& settings);

} // namespace cartridge
