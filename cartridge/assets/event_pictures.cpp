/*
 * Draws the pictures of the event screens and the closing roll, and sets up their sprites. Tables
 * name for each picture its sprite, size, drawing function, scale and colour. `drawn` turns a
 * table into one run of texels, and `put_sprites` goes through the same table to give each sprite
 * its address in that run. The two are called apart from each other, so the order and sizes in a
 * table are what holds them together.
 */
#include "cartridge/event_pictures.hpp"

#include "cartridge/art/lettering.hpp"
#include "cartridge/art/scenes.hpp"
#include "cartridge/art/textures.hpp"
#include "cartridge/sprites.hpp"
#include "game/events/event_screens.hpp"
#include "game/front_end/front_end.hpp"

#include <algorithm>
#include <cmath>

namespace cartridge {
namespace {

using namespace game;
using art::Mask, art::Point;

// `width` and `height` are those of the texels, and the scales stretch them on the screen. Their
// product has to be even, as two texels share a byte.
struct EventPicture {
    Ptr<Sprite2D> sprite;
    u16 width, height;
    Mask (*draw)(int width, int height);
    float scale_x = 1, scale_y = 1;
    std::array<u8, 4> colour{255, 255, 255, 255};
};

/// Light that follows from the place alone.
template <class Light> Mask painted(int width, int height, Light light) {
    // The empty shape serves only to get a mask of the right size; each texel is then set. The
    // clamping lets `light` add up its parts freely, and `art::grey` needs it, since it takes a
    // root and has only four bits for the result.
    Mask mask = art::Picture(float(width), float(height)).mask({});
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) mask.at(x, y) = std::clamp(light(float(x), float(y)), 0.0f, 1.0f);
    return mask;
}
/// Noise whose right side goes on with its left one, or whose bottom with its top.
float endless(float x, float y, float length, float scale, unsigned seed) {
    const auto at = [&](float place) { return art::noise({place / scale, y / scale}, 5, seed); };
    // Blends from the noise at `x` to the noise one length earlier. At x = 0 only at(0) counts,
    // and at x = length it would be at(0) again, so the last column leads into the first. This
    // works along the first coordinate alone; whoever wants it from top to bottom passes y first.
    const float share = x / length;
    return at(x) * (1 - share) + at(x - length) * share;
}

// --- behind the scene ------------------------------------------------------------------------------------------------

/// Drawn twice as wide, so the moon is narrow here.
Mask clouds_and_stars(int width, int height) {
    constexpr Point moon{112, 62};
    return painted(width, height, [&](float x, float y) {
        // Doubling y makes the clouds flatter, and taking 0.5 off leaves clear sky between them.
        const float cloud = std::max(0.0f, endless(x, y * 2, float(width), 46, 7) - 0.5f) * 1.1f;
        const bool is_star = art::noise({x * 3.1f, y * 3.7f}, 1, 3) > 0.965f && y < 170;
        // Distances across count twice, to match the sprite's scale of 2: the moon is 17 high and
        // 8.5 wide from its middle, and round on the screen. Its disc is full up to 16 and fades
        // out within the last texel.
        const float away = std::hypot((x - moon.x) * 2, y - moon.y), grain = art::noise({x * 7.3f, y * 7.9f}, 1, 5);
        const float disc = std::clamp(17 - away, 0.0f, 1.0f), halo = 0.35f * std::exp(-away / 26);
        // Stars show only where there is next to no cloud. Within the moon the sum goes beyond 1,
        // which `painted` cuts off.
        return 0.04f + cloud * 0.5f + 0.03f * grain + disc + halo + (is_star && cloud < 0.05f ? 0.5f : 0.0f);
    });
}
Mask mist(int width, int height) {
    return painted(width, height, [&](float x, float y) {
        // The upper edge depends on x alone, as the noise gets 0 for y. Below it the mist thickens
        // over 40 rows: 20 rows down it has half its strength.
        const float top = 30 + 28 * endless(x, 0, float(width), 50, 11), depth = (y - top) / 40;
        return depth < 0 ? 0 : std::min(depth, 1.0f) * (0.25f + 0.3f * endless(x, y * 3, float(width), 30, 12));
    });
}
template <unsigned Seed> Mask heath(int width, int height) {
    return painted(width, height, [&](float x, float y) {
        // The coordinates are swapped, so here the bottom goes on with the top. `Seed` chooses the
        // noise as well as the kind of ground: 1 covers everything with at least 0.12, while 2
        // leaves gaps wherever the noise is below 0.56. Noise of 0.66 gives 0.16 there.
        const float grass = endless(y, x, float(height), Seed == 1 ? 26.0f : 12.0f, Seed);
        return Seed == 1 ? 0.12f + 0.3f * grass : std::max(0.0f, grass - 0.56f) * 1.6f;
    });
}

// --- cards and single pictures ---------------------------------------------------------------------------------------

constexpr art::Lettering small_letters{9, 0.2f, 0.25f, 0.5f, 1}, large_letters{15, 0.17f, 0.2f};

Mask written(int width, int height, std::string_view text, const art::Lettering& lettering) {
    // Centred, with the foot of the letters 3 texels above the lower edge.
    const Point foot{float(width) / 2, float(height) - 3};
    return art::Picture(float(width), float(height)).mask(art::letters(text, lettering, foot));
}

Mask title(int w, int h) { return written(w, h, "THE GATE", large_letters); }
Mask subtitle(int w, int h) { return written(w, h, "BEFORE DAWN", small_letters); }
Mask go_alone(int w, int h) { return written(w, h, "GO ALONE", small_letters); }
Mask wait_for_odo(int w, int h) { return written(w, h, "WAIT FOR ODO", small_letters); }
Mask bird(int w, int h) {
    return art::Picture(float(w), float(h)).mask(moved(art::kestrel(), {float(w) / 2, float(h) / 2 - 6}, 50));
}
Mask castle(int w, int h) {
    return art::Picture(float(w), float(h)).mask(moved(art::keep(), {float(w) / 2, float(h) - 2}, 0.6f));
}

// --- the roll --------------------------------------------------------------------------------------------------------

Mask lines(int width, int height, std::initializer_list<std::string_view> texts) {
    art::Shape all;
    // Feet are at 12, 28, 44 and 60, so four lines fill a picture 64 high. A fifth would be at 76
    // and needs a higher picture in `roll`.
    float foot = 12;
    for (const std::string_view text : texts) {
        add(all, art::letters(text, small_letters, {float(width) / 2, foot}));
        foot += 16;
    }
    return art::Picture(float(width), float(height)).mask(all);
}
Mask figures(int w, int h) { return lines(w, h, {"NIGHT OVER GRELMARK", "WREN AND ODO", "THE FALCONER"}); }
Mask farewell(int w, int h) { return lines(w, h, {"THE KESTREL", "CAME HOME", "BY DAWN", "GOOD NIGHT"}); }

// --- the entries -----------------------------------------------------------------------------------------------------

constexpr std::array<u8, 4> night{150, 165, 220, 255}, moonlit{190, 200, 215, 255}, gold{242, 211, 160, 255};

// At scale 2 these are 292 by 240 on the screen. The second picture lies 8760 bytes after the
// first.
const EventPicture ground[]{
    {first_ground, 146, 120, heath<1>, 2, 2, night},
    {second_ground, 146, 120, heath<2>, 2, 2, moonlit},
};
// The halved width is made up for by `scale_x`: 160 texels cover 320. The moon in
// `clouds_and_stars` counts on this scale.
const EventPicture sky[]{
    {far_layer, 160, 240, clouds_and_stars, 2, 1, night},
    {near_layer, 160, 94, mist, 2, 1, moonlit},
};
const EventPicture cards[]{
    {card_title, 132, 20, title, 1, 1, gold},    {card_subtitle, 114, 14, subtitle},
    {first_answer, 132, 16, go_alone},           {second_answer, 204, 16, wait_for_odo},
    {single_picture, 120, 56, bird, 1, 1, gold}, {veiled_picture, 120, 56, castle, 1, 1, moonlit},
};
const EventPicture roll[]{
    {front_end_sprites + 1, 176, 64, figures, 1, 1, gold},
    {front_end_sprites + 2, 176, 64, farewell, 1, 1, gold},
};

Bytes drawn(std::span<const EventPicture> pictures) {
    Bytes entry;
    for (const EventPicture& picture : pictures) {
        const Bytes texels = art::grey(picture.draw(picture.width, picture.height));
        entry.insert(entry.end(), texels.begin(), texels.end());
    }
    return entry;
}
void put_sprites(std::span<const EventPicture> pictures, u32 place) {
    for (const EventPicture& picture : pictures) {
        put(*picture.sprite, {.format = gfx::grey,
                              .texel_size = gfx::bits_4,
                              .width = picture.width,
                              .height = picture.height,
                              .texels = place,
                              .scale_x = picture.scale_x,
                              .scale_y = picture.scale_y,
                              .colour = picture.colour});
        // Has to be the number of bytes that `drawn` adds for the picture, with nothing between
        // one and the next.
        place += picture.width * picture.height / 2u;
    }
}

} // namespace

Bytes ground_art() { return drawn(ground); }
Bytes sky_art() { return drawn(sky); }
Bytes card_art() { return drawn(cards); }
Bytes roll_pictures_art() { return drawn(roll); }

void put_event_sprites() {
    // Ground and sky get the same address, so only one of the two can be in place at a time. Their
    // sprites may be set up together, as they hold nothing but addresses.
    put_sprites(ground, backdrop_pictures.address);
    put_sprites(sky, backdrop_pictures.address);
    put_sprites(cards, card_pictures.address);
}
// `place` is where the bytes of `roll_pictures_art` start; the second picture is expected 5632
// bytes further on.
void put_roll_sprites(u32 place) { put_sprites(roll, place); }

} // namespace cartridge
