/// Pictures of the screens around matches: faces of who can be chosen, numbers and marks of the players.
#include "cartridge/art/screen_letters.hpp"
#include "cartridge/art/textures.hpp"
#include "cartridge/menu_pictures.hpp"
#include "cartridge/sprites.hpp"
#include "game/menus/menu_screens.hpp"
#include "game/menus/versus_selection.hpp"
#include "game/menus/versus_settings.hpp"

#include <algorithm>
#include <array>
#include <cmath>

namespace cartridge {
namespace {

using namespace game;
using art::Colour, art::Point, art::Polygon, art::Shape, art::rgb;

// --- faces -----------------------------------------------------------------------------------------------------------

constexpr u16 face_width = 24, face_height = 26;

struct Layer {
    Shape shape;
    Colour colour;
};
using Face = std::vector<Layer>; // from the back to the front

// Scales a circle of radius 1 about its centre, so width and height are whole diameters: 10 by 13
// round (12, 11.5) reaches from 7 to 17 and from 5 to 18.
Shape oval(Point centre, float width, float height) {
    Polygon shape = art::circle({0, 0}, 1);
    for (Point& p : shape) p = centre + Point{p.x * width / 2, p.y * height / 2};
    return {shape};
}
Layer shoulders(unsigned colour) {
    return {{{{1, 26}, {2.5f, 20.5f}, {8, 18}, {16, 18}, {21.5f, 20.5f}, {23, 26}}}, rgb(colour)};
}
Layer collar(unsigned colour) { return {{{{7, 17}, {17, 17}, {18, 20}, {12, 22.5f}, {6, 20}}}, rgb(colour)}; }
Layer skin(unsigned colour) { return {oval({12, 11.5f}, 10, 13), rgb(colour)}; }
Layer eyes(unsigned colour) {
    Shape both = oval({9.8f, 11.5f}, 1.7f, 1.7f);
    add(both, oval({14.2f, 11.5f}, 1.7f, 1.7f));
    return {both, rgb(colour)};
}
// Must come before skin() in a face, or it would hide it. It is 14 wide to the skin's 10, so 2 of
// it shows on each side.
Layer hair_behind(unsigned colour) { return {oval({12, 11}, 14, 17), rgb(colour)}; }
Layer fringe(unsigned colour) {
    return {{{{6.5f, 10}, {7, 5.5f}, {12, 3.5f}, {17, 5.5f}, {17.5f, 10}, {15, 7.5f}, {10, 7.5f}}}, rgb(colour)};
}

Face wren() {
    return {shoulders(0x2E4EA8), hair_behind(0x6A3418), skin(0xF0C4A0),
            fringe(0x7C4020),    collar(0xD8342C),      eyes(0x1C3C34)};
}
Face odo() {
    return {shoulders(0x4C8048),
            collar(0xE0D4C0),
            hair_behind(0x9C8C7C),
            {oval({12, 10.5f}, 11.5f, 14), rgb(0xECBC98)},
            eyes(0x3C2818)};
}
Face squire() {
    Layer tabard{{{{7.5f, 18.5f}, {16.5f, 18.5f}, {18, 26}, {6, 26}}}, rgb(0x8C3854)};
    Layer short_hair{oval({12, 8.5f}, 12.5f, 12.5f), rgb(0xC89848)};
    return {shoulders(0xE4D8C4), tabard, short_hair, skin(0xF0C8A8), fringe(0xDCB060), eyes(0x304860)};
}
Face cook() {
    Layer hat{{{{7, 8}, {6.5f, 4}, {4.5f, 2}, {8, 0.5f}, {12, 0}, {16, 0.5f}, {19.5f, 2}, {17.5f, 4}, {17, 8}}},
              rgb(0xF8F4EC)};
    return {shoulders(0xE8E0D0), collar(0xB84038), skin(0xE8B490), hat, eyes(0x3C2818)};
}
Face watchman() {
    return {shoulders(0x585C68),
            hair_behind(0x6C6C78),
            {oval({12, 12}, 9, 11), rgb(0xC89878)},
            collar(0x7C303C),
            eyes(0x20242C)};
}
Face captain() {
    // The lower edge dips to (12, 15) between the eyes as a guard for the nose. Drawn after the
    // plume, the helmet also covers the plume's foot.
    Layer helmet{{{{5.5f, 11.5f}, {6, 6}, {12, 3}, {18, 6}, {18.5f, 11.5f}, {12.8f, 9.5f}, {12, 15}, {11.2f, 9.5f}}},
                 rgb(0xB0B8C4)};
    Layer plume{{{{11, 4}, {10, 0.5f}, {16, 0}, {21, 3}, {22, 9}, {18, 5}, {13, 4}}}, rgb(0xE83C30)};
    return {shoulders(0x585C68), hair_behind(0x70747C), skin(0xD8A888), eyes(0x20242C), plume, helmet,
            collar(0x7C303C)};
}
Face armour() {
    Layer helmet{oval({12, 11}, 13, 17), rgb(0xA4B4C8)};
    Layer ridge{{{{11.3f, 2}, {12.7f, 2}, {13, 19}, {11, 19}}}, rgb(0xE0C060)};
    Layer slit{{{{6.5f, 9.5f}, {17.5f, 9.5f}, {16.5f, 12}, {7.5f, 12}}}, rgb(0x0C1018)};
    // Only the shape of eyes() is taken, so the 0 given as its colour has no effect. The eyes come
    // after the slit so that they glow in its dark.
    return {shoulders(0x8898AC), collar(0xD0B050), helmet, ridge, slit, {eyes(0).shape, rgb(0xA0E4FF)}};
}
/// One man in three cloaks.
Face falconer(unsigned cloak, unsigned glow) {
    Layer hood{{{{4, 20}, {4.5f, 9}, {8, 3.5f}, {12, 1.5f}, {16, 3.5f}, {19.5f, 9}, {20, 20}}}, rgb(cloak)};
    Layer beak{{{{9, 13}, {15, 13}, {12.6f, 20.5f}, {11.4f, 20.5f}}}, rgb(0xF0B43C)};
    Shape sharp{{{6.8f, 9.5f}, {11, 11.5f}, {8, 12.2f}}, {{17.2f, 9.5f}, {13, 11.5f}, {16, 12.2f}}};
    return {shoulders(cloak), hood, {oval({12, 13}, 11, 12), rgb(0x14101C)}, beak, {sharp, rgb(glow)}};
}
Face chance() {
    constexpr art::ScreenLetters large{16, 11, 3, 3, 3};
    return {{moved(art::letter('?', large), {6.5f, 5}), rgb(0xF2D3A0)}};
}

/// In the order of the choices, and chance behind them.
std::vector<Face> faces() {
    return {wren(),
            odo(),
            squire(),
            cook(),
            watchman(),
            falconer(0xA04828, 0xFF9030),
            falconer(0xC0CEDC, 0xC0F8FF),
            falconer(0x5A6C8C, 0xFFE080),
            armour(),
            captain(),
            chance()};
}
// Must follow faces(): the height of the picture, the number of sprites and the place of the
// texels behind the faces are reckoned from face_count, and chance_face is the index of the last
// entry.
constexpr u32 face_count = 11, chance_face = 10;

/// One below the other, so each is a picture of its own.
art::Indexed drawn_faces() {
    // One picture holds all faces, 24 by 26 * 11 = 286, so that indexed() gives them a single
    // palette, which their sprites share.
    art::Picture all(face_width, face_height * face_count);
    float top = 0;
    for (const Face& face : faces()) {
        // Subtracting top gives each face the same light wherever it lies in the column: 1.12
        // times the colour in its upper left corner, 1.12 - 0.36 - 0.312 = 0.448 in the lower
        // right.
        const auto lit = [top](Colour colour) { // from the left and above
            return [=](Point p) { return colour * (1.12f - 0.015f * p.x - 0.012f * (p.y - top)); };
        };
        all.fill(all.mask({{{0, top}, {face_width, top}, {face_width, top + face_height}, {0, top + face_height}}}),
                 lit(rgb(0x2C3C48)));
        for (const Layer& layer : face) {
            // Works on a copy that is moved down to this face's strip. Without the clamp, a point
            // above 0 or below 26 would spill into the neighbouring face.
            Shape inside = layer.shape;
            for (Polygon& polygon : inside)
                for (Point& p : polygon) p = {p.x, top + std::clamp(p.y, 0.0f, float(face_height))};
            all.fill(all.mask(inside), lit(layer.colour));
        }
        top += face_height;
    }
    return indexed(all);
}

// --- what has one colour ---------------------------------------------------------------------------------------------

constexpr art::ScreenLetters label_letters{7, 6, 1.6f, 1.4f, 1.5f}, emblem_letters{8, 5, 1.5f, 1.4f, 1};

Shape text(std::string_view word, const art::ScreenLetters& letters, float x, float y) {
    Shape shape;
    for (const char c : word) {
        add(shape, moved(art::letter(c, letters), {x, y}));
        // One empty column parts the letters. plate() reckons the width of a word the same way, so
        // the two must change together.
        x += float(width_of(c, letters) + 1);
    }
    return shape;
}

/// Points from a corner of a choice to its middle: each player has his own corner.
Shape corner_mark(u32 player) {
    // The lowest bit of player picks left or right, the next one top or bottom, and dx and dy turn
    // the mark inwards. Player 3 starts at (9.5, 8.5) and goes left and up.
    const float x = player % 2 ? 9.5f : 0.5f, y = player / 2 ? 8.5f : 0.5f, dx = player % 2 ? -1 : 1,
                dy = player / 2 ? -1 : 1;
    return {{{x, y}, {x + 9 * dx, y}, {x + 6 * dx, y + 3 * dy}, {x + 3 * dx, y + 5.5f * dy}, {x, y + 8 * dy}}};
}

/// Dark letters on a plate, for what lies on the edges of boxes.
Bytes plate(std::string_view word, u16 width, u16 height, const art::ScreenLetters& letters) {
    const float w = width, h = height;
    const art::Picture picture(w, h);
    // Starts at -1 because the loop adds a gap after the last letter, too. Two letters 6 wide give
    // -1 + 7 + 7 = 13.
    float text_width = -1;
    for (const char c : word) text_width += float(width_of(c, letters) + 1);
    const float left = std::floor((w - text_width) / 2), top = std::floor((h - float(letters.height)) / 2);
    art::Mask light = picture.mask(text(word, letters, left, top));
    // The mask covers the letters, so it is turned round to make them dark and the plate light.
    // The second mask is the plate itself, with its corners cut off.
    for (float& cover : light.cover) cover = 1 - cover;
    return light_and_cover(
        light, picture.mask({{{1, 0}, {w - 1, 0}, {w, 1}, {w, h - 1}, {w - 1, h}, {1, h}, {0, h - 1}, {0, 1}}}));
}
Bytes plain(u16 width, u16 height, const Shape& shape) { return art::grey(art::Picture(width, height).mask(shape)); }

struct Drawn {
    gfx::Format format;
    gfx::TexelSize texel_size;
    u16 width, height;
    Bytes texels;
    Ptr<Sprite2D> sprite;
    std::array<u8, 4> colour{255, 255, 255, 255};
};

/// The room for sprites is taken while data is written, so only then this may be asked for them.
std::vector<Drawn> drawn_pictures(bool with_sprites) {
    constexpr u16 portrait_size = 96;
    const auto in = [=](const auto& table, u32 i) {
        if (with_sprites) table[i] = place<Sprite2D>();
        return with_sprites ? table[i].value() : Ptr<Sprite2D>();
    };
    // The order here is the order of the texels in the art. versus_art and versus_pictures_data
    // each go through this list, so sizes and order must not depend on with_sprites.
    std::vector<Drawn> all;
    for (u32 player = 0; player < player_labels.count; ++player)
        all.push_back({gfx::grey_alpha, gfx::bits_8, 24, 9,
                       plate(std::string{char('1' + player), 'P'}, 24, 9, label_letters), in(player_labels, player)});
    for (u32 player = 0; player < player_marks.count; ++player)
        all.push_back({gfx::grey, gfx::bits_4, 10, 9, plain(10, 9, corner_mark(player)), in(player_marks, player)});
    all.push_back({gfx::grey_alpha, gfx::bits_8, 16, 10, plate("VS", 16, 10, emblem_letters), versus_emblem});

    constexpr float middle = portrait_size / 2;
    const Shape moon = oval({middle, middle}, 86, 86); // people stand before it
    // The oval leaves (96 - 86) / 2 = 5 pixels free on each side. Its texels are grey; the dark
    // red comes from the sprite's colour.
    all.push_back({gfx::grey,
                   gfx::bits_4,
                   portrait_size,
                   portrait_size,
                   plain(portrait_size, portrait_size, moon),
                   in(portrait_sprites, 0),
                   {72, 34, 44, 255}});
    // Both portraits share the one moon, so its texels are stored once.
    if (with_sprites) portrait_sprites[1] = portrait_sprites[0].value();
    // Rounds up to a multiple of 8, 45 bytes to 48 for example. Palette and faces take 512 + 11 *
    // 624 = 7376, also a multiple of 8, so each picture begins at one, counted from the start of
    // the art.
    for (Drawn& picture : all) picture.texels.resize((picture.texels.size() + 7) & ~7u);
    return all;
}

// palette_size must match the palette that indexed() returns, as the texels of the faces are
// looked for right behind it. A face takes one byte for each texel, 624 in all.
constexpr u32 palette_size = 512, size_of_face = face_width * face_height;

void put_faces() {
    std::array<Ptr<Sprite2D>, face_count> sprites;
    for (u32 i = 0; i < face_count; ++i) {
        sprites[i] = place<Sprite2D>();
        put(*sprites[i], {.format = gfx::colour_index,
                          .texel_size = gfx::bits_8,
                          .width = face_width,
                          .height = face_height,
                          .texels = match_screen_art.address + palette_size + i * size_of_face,
                          .palette = match_screen_art.address});
    }
    // A choice beyond the last face shows chance instead of reading past the sprites.
    for (u32 choice = 0; choice < icons_for_two.count; ++choice)
        icons_for_two[choice] = sprites[std::min(choice, chance_face)];
    // The first two choices both show wren, then come odo, squire, cook and watchman.
    // icons_for_more may have six entries at most.
    constexpr std::array<u32, 6> of_more{0, 0, 1, 2, 3, 4};
    for (u32 choice = 0; choice < icons_for_more.count; ++choice) icons_for_more[choice] = sprites[of_more[choice]];
}

} // namespace

// Palette, faces, then the other pictures: put_faces and versus_pictures_data reckon their
// addresses from this order, with match_screen_art.address as the start.
Bytes versus_art() {
    const art::Indexed faces_drawn = drawn_faces();
    Bytes bytes = faces_drawn.palette;
    bytes.insert(bytes.end(), faces_drawn.texels.begin(), faces_drawn.texels.end());
    for (const Drawn& picture : drawn_pictures(false))
        bytes.insert(bytes.end(), picture.texels.begin(), picture.texels.end());
    return bytes;
}

void versus_pictures_data() {
    put_faces();
    // Starts behind the faces and moves on by the padded sizes, which is how versus_art laid the
    // same pictures out.
    u32 texels = match_screen_art.address + palette_size + face_count * size_of_face;
    for (const Drawn& picture : drawn_pictures(true)) {
        put(*picture.sprite, {.format = picture.format,
                              .texel_size = picture.texel_size,
                              .width = picture.width,
                              .height = picture.height,
                              .texels = texels,
                              .colour = picture.colour});
        texels += u32(picture.texels.size());
    }
}

} // namespace cartridge
