/*
 * Draws the small pictures of the display as masks and describes the sprites that show them.
 * `pictures` is the one list behind both: `display_pictures` draws from it and packs the texels,
 * `display_pictures_data` fills in the sprites. Each goes through the list in order and moves on
 * by `size()`, which is how the addresses come to match the bytes. The masks are grey, and colour
 * comes from the tint of the sprite.
 */
#include "cartridge/art/drawing.hpp"
#include "cartridge/art/textures.hpp"
#include "cartridge/menu_pictures.hpp"
#include "cartridge/sprites.hpp"
#include "game/hud/ammunition.hpp"
#include "game/hud/display.hpp"
#include "game/hud/life_bars.hpp"
#include "game/hud/target_marks.hpp"
#include "game/hud/weapon_box.hpp"

#include <cmath>

namespace cartridge {
namespace {

using namespace game;
using art::Mask, art::Point, art::Polygon, art::Shape;

// --- shapes ----------------------------------------------------------------------------------------------------------

Polygon box(float left, float top, float right, float bottom) {
    return {{left, top}, {right, top}, {right, bottom}, {left, bottom}};
}
Polygon ring(Point centre, float radius, float width) {
    Polygon shape = art::circle(centre, radius), hole = art::circle(centre, radius - width);
    // Outline and hole become a single polygon. Each is closed with its first point, and the hole
    // is run backwards, so that it winds the other way and stays empty; the line between the two
    // is passed there and back and encloses nothing. `radius` is the outer one, and `width` goes
    // inwards.
    shape.push_back(shape.front());
    hole.push_back(hole.front());
    shape.insert(shape.end(), hole.rbegin(), hole.rend());
    return shape;
}
Mask mask_of(const Shape& shape, float width, float height) { return art::Picture(width, height).mask(shape); }

/// Rounds lie on their side, point to the right, and shine along the upper edge.
Mask shining(Mask mask) {
    for (int y = 0; y < mask.height; ++y) {
        const float place = (float(y) + 0.5f) / float(mask.height);
        // Brightest at about a third of the height, and squared to fall off faster. In a picture 6
        // high, row 1 keeps 0.89 of its cover and row 5 only 0.27.
        const float light = 1 - 0.8f * std::abs(place - 0.32f);
        for (int x = 0; x < mask.width; ++x) mask.at(x, y) *= light * light;
    }
    return mask;
}
Mask casing(float width, float height, float length) {
    // The groove between rim and case is 0.7 wide. `length` is where the case ends, measured from
    // the left edge, while `width` is that of the whole picture.
    return shining(mask_of({box(0, 0.5f, 1.5f, height - 0.5f), box(2.2f, 0.5f, length, height - 0.5f)}, width, height));
}
Mask round(float width, float height, float length) {
    Mask mask = casing(width, height, length);
    const float top = 0.9f, bottom = height - 0.9f, middle = height / 2;
    const Mask bullet = mask_of({{{length + 0.6f, top},
                                  {width - 3, top},
                                  {width - 0.5f, middle},
                                  {width - 3, bottom},
                                  {length + 0.6f, bottom}}},
                                width, height);
    // The larger of the two rather than their sum, so that cover stays within 1 where the edges
    // meet. At half strength the bullet stands out from the case.
    for (size_t i = 0; i < mask.cover.size(); ++i) mask.cover[i] = std::max(mask.cover[i], bullet.cover[i] * 0.5f);
    return mask;
}

Mask hand_gun_round_picture(float w, float h) { return round(w, h, 10); }
Mask hand_gun_casing_picture(float w, float h) { return casing(w, h, 10); }
Mask thin_round_picture(float w, float h) { return round(w, h, 9); }
Mask thin_casing_picture(float w, float h) { return casing(w, h, 9); }
Mask shell_picture(float w, float h) {
    Mask mask = shining(mask_of({box(0, 0.3f, 4, h - 0.3f)}, w, h));
    const Mask tube = shining(mask_of({box(4.6f, 0.8f, w - 0.5f, h - 0.8f)}, w, h));
    for (size_t i = 0; i < mask.cover.size(); ++i) mask.cover[i] = std::max(mask.cover[i], tube.cover[i] * 0.6f);
    return mask;
}

/// From the front: four barrels, into which the signs of the rockets fit.
constexpr float barrel = 13, first_barrel = 9.5f;
Mask launcher_front(float w, float h) {
    Shape shape;
    // The centres are at 9 and 22 both ways. With a radius of 5.7 the rings end at 27.7, just
    // within the 28 texels of the picture.
    for (const float x : {first_barrel, first_barrel + barrel})
        for (const float y : {first_barrel, first_barrel + barrel})
            shape.push_back(ring({x - 0.5f, y - 0.5f}, 5.7f, 1));
    add(shape, {box(0, 8, 2, 25), box(8, 0, 25, 2)});
    Mask mask = mask_of(shape, w, h);
    for (float& cover : mask.cover) cover *= 0.5f;
    return mask;
}
Mask rocket_front(float w, float h) {
    const Point middle{w / 2 - 0.5f, h / 2};
    Mask mask = mask_of({art::circle(middle, 4.3f)}, w, h);
    const Mask tip = mask_of({art::circle(middle + Point{-0.8f, -0.8f}, 1.8f)}, w, h);
    // The whole body keeps 0.45, and the tip adds the other 0.55. As the body's cover is a factor,
    // the tip can't show outside it.
    for (size_t i = 0; i < mask.cover.size(); ++i) mask.cover[i] *= 0.45f + 0.55f * tip.cover[i];
    return mask;
}
/// It goes up to the left, and its smoke with it.
Mask smoke(float w, float h, float age) {
    // `age` runs from 0 to 1. The puff goes all the way, grows from 2 to 3.5 and fades to 0.4; the
    // trail goes half as far, grows from 1.5 to 4 and is gone at the end.
    const Point start{w - 3.5f, h - 3.5f}, end{3.5f, 3};
    Mask mask = mask_of({art::circle(start + (end - start) * age, 2 + 1.5f * age)}, w, h);
    const Mask trail = mask_of({art::circle(start + (end - start) * (age / 2), 1.5f + 2.5f * age)}, w, h);
    for (size_t i = 0; i < mask.cover.size(); ++i)
        mask.cover[i] = std::max(mask.cover[i] * (1 - 0.6f * age), trail.cover[i] * 0.4f * (1 - age));
    return art::blurred(mask, 0.7f);
}

Mask heart(float w, float h) {
    return mask_of({art::circle({5, 2.2f}, 2.1f), art::circle({9, 2.2f}, 2.1f), {{3, 3}, {11, 3}, {7, h}}}, w, h);
}
Mask falcon(float w, float h) { // as on the castle's banner
    // Mirrored about 7, so the shape is even only in a picture 14 wide.
    return mask_of(
        {{{0, 0.5f}, {4.8f, 2}, {6, 0.8f}, {8, 0.8f}, {9.2f, 2}, {w, 0.5f}, {9.6f, 4.8f}, {7, h}, {4.4f, 4.8f}}}, w, h);
}
Mask endless(float w, float h) {
    // At a width of 12 the rings reach from 0.4 to 6.2 and from 5.8 to 11.6, so they overlap a
    // little and join into one sign.
    return mask_of({ring({3.3f, h / 2}, 2.9f, 1.2f), ring({w - 3.3f, h / 2}, 2.9f, 1.2f)}, w, h);
}
Mask pointer(float w, float h) { return mask_of({{{0, 0}, {w, 0}, {w / 2, h}}}, w, h); }
Mask lamp_ring(float w, float h) {
    Mask mask = mask_of({ring({w / 2, h / 2}, w / 2, 1.4f)}, w, h);
    for (float& cover : mask.cover) cover *= 0.7f;
    return mask;
}
/// Waves that leave the detector.
Mask wave(float w, float h, int number) {
    const Point middle{w / 2, h / 2};
    // Number 0 is the dot alone, and each further number adds a ring. The outermost has a radius
    // of 6.6 and so just fits a picture 14 wide.
    Shape shape{art::circle(middle, 1.8f)};
    if (number > 0) shape.push_back(ring(middle, 4.2f, 1.1f));
    if (number > 1) shape.push_back(ring(middle, 6.6f, 1.1f));
    return mask_of(shape, w, h);
}

// --- sprites ---------------------------------------------------------------------------------------------------------

using Tint = std::array<u8, 4>;
constexpr Tint white{255, 255, 255, 255}, brass{255, 206, 120, 255}, red{255, 122, 84, 255}, gold{242, 211, 160, 255},
    steel{190, 196, 216, 255}, flame{255, 200, 130, 255};

// One picture and all sprites that show it. The size is in texels; `scale` enlarges only what is
// shown and takes no more room.
struct DisplayPicture {
    u16 width, height;
    std::function<Mask(float width, float height)> draw;
    std::vector<Ptr<Sprite2D>> sprites;
    Tint tint = white;
    float scale = 1;

    // Half a byte for each texel, rounded up to a multiple of 8 bytes: 14 by 7 texels are 49 bytes
    // and take 56.
    u32 size() const { return (width * height / 2u + 7) & ~7u; }
};

/// The room for sprites is taken while data is written, so only then this may be asked for them.
std::vector<DisplayPicture> pictures(bool with_sprites) {
    // For sprites that the game finds through a table of pointers. It takes room for one sprite
    // and lets all the given places point to it. Each call with sprites takes new room and writes
    // to the tables, so `pictures(true)` isn't a mere question.
    const auto in_table = [&](const auto& table, std::initializer_list<u32> places) {
        if (!with_sprites) return std::vector<Ptr<Sprite2D>>{};
        const Ptr<Sprite2D> sprite = place<Sprite2D>();
        for (const u32 i : places) table[i] = sprite;
        return std::vector{sprite};
    };
    std::vector<DisplayPicture> all{
        {14, 7, heart, {player_life_sign}, white},
        {14, 7, falcon, {opponent_life_sign}, white},
        {16, 6, hand_gun_casing_picture, {hand_gun_casing}, brass},
        {16, 6, hand_gun_round_picture, {hand_gun_round}, brass},
        {14, 4, thin_casing_picture, {thin_casing}, brass},
        {14, 4, thin_round_picture, {repeater_round}, brass},
        {14, 4, thin_round_picture, {quiet_gun_round}, steel},
        {18, 7, shell_picture, {scatter_gun_round}, red},
        {12, 11, rocket_front, {rocket_sign}, red},
        {28, 28, launcher_front, {launcher_picture}, steel},
        {12, 6, endless, {unlimited_rounds_sign}, gold},
        {10, 9, pointer, {mark_pointer}},
        {20, 20, lamp_ring, {lamp_frame}, steel},
    };
    // The last picture has to reach an age of exactly 1, hence the division by one less than the
    // count. They are drawn at half size and shown at scale 2.
    for (u32 i = 0; i < leaving_rocket.count; ++i) // from the barrel to beyond the one before it
        all.push_back({12,
                       11,
                       [=](float w, float h) { return smoke(w, h, float(i) / (leaving_rocket.count - 1)); },
                       {leaving_rocket + s32(i)},
                       flame,
                       2});
    // Three pictures for six places: i and i + 3 share a sprite.
    for (u32 i = 0; i < 3; ++i)
        all.push_back(
            {14, 14, [=](float w, float h) { return wave(w, h, int(i)); }, in_table(lamp_pictures, {i, i + 3})});
    // The number of a sign is also that of its shape, so both have to keep the same order.
    for (u32 i = 0; i < weapon_signs.count; ++i)
        all.push_back({28, 13,
                       [=](float w, float h) {
                           return mask_of(moved(weapon_shape(i), {w / 2, h / 2}, 0.72f), w, h);
                       },
                       in_table(weapon_signs, {i}), gold});
    return all;
}

} // namespace

Bytes display_pictures() {
    Bytes bytes;
    for (const DisplayPicture& picture : pictures(false)) {
        const Bytes texels = art::grey(picture.draw(picture.width, picture.height));
        const size_t end = bytes.size() + picture.size();
        bytes.insert(bytes.end(), texels.begin(), texels.end());
        // Fills up with zeros to where the next picture is expected. Without it, all pictures
        // after the first one with an uneven size would be read from the wrong place.
        bytes.resize(end);
    }
    if (bytes.size() > display_art_room) throw std::length_error("the display's pictures are too large");
    return bytes;
}

void display_pictures_data() {
    // Follows the layout of `display_pictures`: the heart at 0, the falcon at 56, the first casing
    // at 112, the round after it at 160. An entry put into the list moves all that come later.
    u32 texels = display_art.address;
    for (const DisplayPicture& picture : pictures(true)) {
        for (const Ptr<Sprite2D> sprite : picture.sprites)
            put(*sprite, {.format = gfx::grey,
                          .texel_size = gfx::bits_4,
                          .width = picture.width,
                          .height = picture.height,
                          .texels = texels,
                          .scale_x = picture.scale,
                          .scale_y = picture.scale,
                          .colour = picture.tint});
        texels += picture.size();
    }
}

} // namespace cartridge
