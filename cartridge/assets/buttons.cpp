/*
 * Draws the controller's buttons that can stand within texts and sets up a sprite for each.
 * `escape_pictures` makes the texels, which hold light and cover but no colour;
 * `put_escape_sprites` adds the colour and works out where each picture lies. Both walk `buttons`
 * in the same order and take sizes from `width_of`, so the addresses fit only as long as the two
 * agree.
 */
#include "cartridge/art/screen_letters.hpp"
#include "cartridge/art/textures.hpp"
#include "cartridge/fonts.hpp"
#include "cartridge/sprites.hpp"
#include "game/two_d/text.hpp"

#include <cmath>
#include <numbers>

namespace cartridge {
namespace {

// The controller's buttons, for texts. They are drawn at 11/14 of their size, except for the wide one.
enum Picture : char { up = '^', down = 'v', left = '<', right = '>', cross = '+', stick = 'o' };
struct Button {
    std::string_view label;
    std::array<u8, 3> colour;
};
constexpr std::array<u8, 3> blue{96, 140, 255}, green{70, 210, 110}, yellow{255, 214, 64}, red{240, 84, 72},
    grey{196, 204, 216};
// The place in this list is also the place in `game::escape_sprites`, so moving an entry changes
// which button a text shows.
constexpr Button buttons[]{
    {"A", blue}, {"B", green}, {"^", yellow}, {"v", yellow}, {"<", yellow}, {">", yellow}, {"START", red},
    {"L", grey}, {"R", grey},  {"Z", grey},   {"+", grey},   {"o", grey},   {"C", yellow},
};
static_assert(std::size(buttons) == game::escape_sprites.count);

constexpr int height = 14;
constexpr int width_of(const Button& button) { return button.label.size() > 1 ? 28 : height; }

art::Polygon arrow(float turn) {
    art::Polygon triangle;
    for (const float corner : {0.0f, 2 / 3.0f, 4 / 3.0f}) {
        // `turn` counts half turns, clockwise from the top, as y grows downwards. With 0 the first
        // corner is at (7, 2.8), with 0.5 at (11.2, 7).
        const float angle = (turn + corner) * std::numbers::pi_v<float>;
        triangle.push_back(art::Point{7, 7} + art::Point{std::sin(angle), -std::cos(angle)} * 4.2f);
    }
    return triangle;
}

art::Shape label_of(const Button& button) {
    // The signs are told by their first character, so a label in letters must not begin with one
    // of them.
    switch (button.label[0]) {
    case up: return {arrow(0)};
    case right: return {arrow(0.5f)};
    case down: return {arrow(1)};
    case left: return {arrow(1.5f)};
    case stick: return {art::circle({7, 7}, 3)};
    case cross: return {{{5.5f, 3}, {8.5f, 3}, {8.5f, 11}, {5.5f, 11}}, {{3, 5.5f}, {11, 5.5f}, {11, 8.5f}, {3, 8.5f}}};
    }
    const bool is_wide = button.label.size() > 1;
    const art::ScreenLetters font = is_wide ? art::ScreenLetters{6, 4, 1, 1, 1} : art::ScreenLetters{8, 6, 2, 1.5f, 2};
    const float gap = 1;
    // Starts one gap short, since there are gaps only between letters: START has five letters and
    // four gaps.
    float text_width = -gap;
    for (const char c : button.label) text_width += float(width_of(c, font)) + gap;
    art::Shape label;
    float x = std::floor((float(width_of(button)) - text_width) / 2);
    for (const char c : button.label) {
        add(label, moved(letter(c, font), {x, float((height - font.height) / 2)}));
        x += float(width_of(c, font)) + gap;
    }
    return label;
}

/// A round button, or a long one.
Bytes picture(const Button& button) {
    art::Polygon body = art::circle({7, 7}, 6.5f);
    // Pulls the right half of the circle away from the left one. For START it moves by 14, and the
    // body reaches from 0.5 to 27.5; for a round button it moves by 0.
    for (art::Point& p : body)
        if (p.x > 7) p.x += float(width_of(button) - height);
    const art::Picture place(float(width_of(button)), height);
    const art::Mask cover = place.mask({body}), label = place.mask(label_of(button));
    art::Mask light = cover;
    // Darker by 3% of full light with each row, and the label keeps 15% of what its row has: in
    // row 13 the body has 0.61 and the label 0.09. Texels outside the body get light too, but no
    // cover.
    for (int y = 0; y < light.height; ++y)
        for (int x = 0; x < light.width; ++x) light.at(x, y) = (1 - 0.03f * float(y)) * (1 - 0.85f * label.at(x, y));
    return art::light_and_cover(light, cover);
}

} // namespace

Bytes escape_pictures() {
    Bytes all;
    for (const Button& button : buttons) {
        const Bytes texels = picture(button);
        all.insert(all.end(), texels.begin(), texels.end());
    }
    return all;
}

void put_escape_sprites() {
    constexpr guest::GlobalArray<0x801096D4, game::Sprite2D, game::escape_sprites.count> sprites;
    // The bytes of `escape_pictures` have to begin here and follow one another without gaps: 196
    // for a round button, 392 for the long one.
    u32 texels = game::text_page_pictures.address;
    for (u32 i = 0; i < sprites.count; ++i) {
        const Button& button = buttons[i];
        put(sprites[i], {.format = game::gfx::grey_alpha,
                         .texel_size = game::gfx::bits_8,
                         .width = u16(width_of(button)),
                         .height = height,
                         .texels = texels,
                         .colour = {button.colour[0], button.colour[1], button.colour[2], 255}});
        game::escape_sprites[i] = sprites + s32(i);
        texels += u32(width_of(button) * height);
    }
}

} // namespace cartridge
