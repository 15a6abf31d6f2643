/// Images of effects, which come into the texture memory one at a time: what is drawn next has them. They are 32 x 32
/// texels of grey unless their shape says otherwise, and get their colours from whoever draws them.
#pragma once

#include "game/graphics/display_list.hpp"

namespace game {

struct ImageShape {
    gfx::Format format = gfx::grey;
    gfx::TexelSize size = gfx::bits_4;
    gfx::TileAxis s{}, t{};
    u32 width = 32, height = 32;
};
inline constexpr gfx::TileAxis mirrored_once{gfx::mirrored, 5}, repeated{gfx::wrapped, 5};
/// Grey and alpha in 8 bits, as fire and rings have them.
inline constexpr ImageShape glow_shape{gfx::grey_alpha, gfx::bits_8, mirrored_once};

/// The shift is counted in whole images, of which only the fraction matters.
void load_image(u32 image, const ImageShape& shape = {}, float shift_s = 0, float shift_t = 0);
/// Two images at once, for models that fade from one into the other.
void load_images(u32 first, u32 second, const ImageShape& shape);
/// The colours of an image of colour numbers. Whoever draws it has to switch the lookup on, and off again.
void load_colours(u32 palette, u32 count);

/// One layer of a fire: an image, and what it is drawn on.
struct FireLayer {
    u32 image;
    Ptr<DisplayCommand> model;
};
/// Draws both, white where they are dense and in the other colour where they are thin. Its alpha fades both.
void fire_layers_draw(Ptr<FixedMatrix> placement, FireLayer first, FireLayer second, u32 thin = 0xFFC800FF);

/// How effects meet what is there: the first is for what fades into the fog.
enum : u32 { translucent_in_fog = 0xC81049D8, translucent_surface = 0x0C1849D8, view_surface = 0xC8112078 };

} // namespace game
