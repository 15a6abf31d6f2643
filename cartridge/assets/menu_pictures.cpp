/*
 * Draws the pictures of the menu pages as simple shapes and writes the sprite records that show
 * them. entries() is the one description of all pages and is walked twice: menu_art() asks for it
 * without sprites and renders the texels, menu_pictures_data() asks for it with sprites and
 * computes where those texels will lie. Both walks step by size_of(), so they agree as long as the
 * order and the sizes of the pictures do not depend on with_sprites. The picture behind the
 * results and the plain fills are handled apart, as they have other formats or no entry of their
 * own.
 */
#include "cartridge/menu_pictures.hpp"

#include "cartridge/art/lettering.hpp"
#include "cartridge/art/scenes.hpp"
#include "cartridge/art/screen_letters.hpp"
#include "cartridge/art/textures.hpp"
#include "cartridge/sprites.hpp"
#include "game/menus/countdown.hpp"
#include "game/menus/menu_drawing.hpp"
#include "game/menus/page_frames.hpp"
#include "game/menus/pause_pages.hpp"
#include "game/menus/pause_screen.hpp"
#include "game/menus/results.hpp"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>

namespace cartridge {
namespace {

using namespace game;
using art::Mask, art::Point, art::Polygon, art::Shape;

// --- shapes ----------------------------------------------------------------------------------------------------------

Polygon box(float left, float top, float right, float bottom) {
    // The corners go round from the upper left; y grows downwards, as in the other shapes here.
    return {{left, top}, {right, top}, {right, bottom}, {left, bottom}};
}
/// A line of this width through the points.
Shape line(const std::vector<Point>& points, float width) {
    // Each stretch becomes a rectangle of its own, so a bend has no joint. Fewer than two points
    // give an empty shape.
    Shape shape;
    for (size_t i = 0; i + 1 < points.size(); ++i) {
        const Point a = points[i], b = points[i + 1], along = b - a;
        // The side is the direction turned by a right angle and cut to half the width. From (0, 8)
        // to (0, -1) with width 2 the scale is 1 / 9 and the side (-1, 0). Neighbouring points
        // must differ, since their distance is the divisor.
        const float scale = width / 2 / std::hypot(along.x, along.y);
        const Point side{along.y * scale, -along.x * scale};
        shape.push_back({a + side, b + side, b - side, a - side});
    }
    return shape;
}
Polygon ring(Point centre, float radius, float width) { // an annulus as one outline
    Polygon shape = art::circle(centre, radius), hole = art::circle(centre, radius - width);
    // Both circles are closed before they are joined, so the outline goes from one to the other
    // and back along the same seam, which encloses nothing. The hole is walked in reverse so that
    // it cancels the disc when windings are counted.
    shape.push_back(shape.front());
    hole.push_back(hole.front());
    shape.insert(shape.end(), hole.rbegin(), hole.rend());
    return shape;
}

// Icons stand about the middle of 24 x 14.

Shape map_icon() {
    Shape shape{{{-10, -5}, {-4, -7}, {-4, 5}, {-10, 7}},
                {{-3, -7}, {3, -5}, {3, 7}, {-3, 5}},
                {{4, -5}, {10, -7}, {10, 5}, {4, 7}}};
    return shape;
}
// The barrel is the x of the muzzle, and thick lowers the underside of the barrel: with 14 and 1,
// as the quiet gun has them, it is longer and its underside lies at 0 instead of -1.
Shape pistol(float barrel = 9, float thick = 0) {
    return {{{-9, -5},
             {barrel, -5},
             {barrel, -1 + thick},
             {0, -1 + thick},
             {-1, 1},
             {-4, 1},
             {-5, 7},
             {-10, 7},
             {-8, -1},
             {-10, -3}}};
}
Shape weapon_icon() { return pistol(); }
Shape lantern_icon() {
    Shape shape = line({{-3, -6}, {0, -8}, {3, -6}}, 1.2f);
    add(shape, {box(-4, -6, 4, -4), box(-5, 5, 5, 7), box(-4, -3, -2.6f, 4), box(2.6f, -3, 4, 4)});
    add(shape, {{{0, -3}, {1.9f, 1}, {0, 4}, {-1.9f, 1}}});
    return shape;
}
Shape bust_icon() {
    return {art::circle({0, -3.5f}, 3.4f), {{-7, 7}, {-6, 2.5f}, {-2.5f, 1}, {2.5f, 1}, {6, 2.5f}, {7, 7}}};
}
Shape wheel_icon() {
    // The hole has a radius of 5 - 2.4 = 2.6. The eight teeth, 45 degrees apart, start at 4.6,
    // inside the rim, so that no gap shows between tooth and rim.
    Shape shape{ring({0, 0}, 5, 2.4f)};
    for (int i = 0; i < 8; ++i) {
        const float angle = float(i) * std::numbers::pi_v<float> / 4;
        const Point out{std::cos(angle), std::sin(angle)};
        add(shape, line({out * 4.6f, out * 7.2f}, 2.2f));
    }
    return shape;
}
Shape way_back_icon() { return {{{-8, 0}, {-1, -6}, {-1, -2}, {8, -2}, {8, 2}, {-1, 2}, {-1, 6}}}; }

// Weapons and things fill 38 x 20. How many there are stands below a weapon, and on the left of a thing.
constexpr Point above_count{0, -4}, beside_count{13, 0};

Shape hand_gun() { return art::moved(pistol(), {0, 0}, 1.3f); }
Shape repeater() {
    return {{{-17, -2},
             {-9, -4},
             {8, -4},
             {8, -2.4f},
             {17, -2.4f},
             {17, -0.4f},
             {8, -0.4f},
             {4, 1},
             {3, 8},
             {-1, 8},
             {-1, 1},
             {-4, 1},
             {-6, 7},
             {-9, 7},
             {-8, 1},
             {-17, 4}}};
}
Shape scatter_gun() {
    Shape shape{{{-18, 0}, {-8, -4}, {18, -4}, {18, -1.6f}, {-4, -1.6f}, {-7, 1}, {-18, 6}}};
    add(shape, {box(2, -0.6f, 13, 2)});
    return shape;
}
Shape launcher() {
    Shape shape{{{-18, -6}, {14, -6}, {18, -8}, {18, 2}, {14, 0}, {-18, 0}}};
    add(shape, {box(-5, 0, -2, 7), box(5, 0, 8, 5)});
    return shape;
}
Shape quiet_gun() { return moved(pistol(14, 1), {-2, 0}, 1.15f); }

Shape charge() {
    Shape shape{art::circle({0, 2}, 7)};
    add(shape, {box(-2, -7, 2, -4)});
    add(shape, line({{1, -7}, {5, -9}, {8, -8}}, 1.4f));
    return shape;
}
Shape lamp() { return moved(lantern_icon(), {1, 0}, 0.85f); } // beside "OFF"
Shape detector() {
    Shape shape = line({{0, 8}, {0, -1}}, 2);
    for (const float radius : {4.0f, 8.0f})
        for (const float side : {-1.0f, 1.0f}) {
            // Five points from -0.7 to 0.7 make one arc, and side mirrors it to the left. The
            // limit is 0.71 because the added steps of 0.35 may end slightly above 0.7, and the
            // last point would then be lost.
            std::vector<Point> arc;
            for (float angle = -0.7f; angle <= 0.71f; angle += 0.35f)
                arc.push_back({side * radius * std::cos(angle), -3 + radius * std::sin(angle)});
            add(shape, line(arc, 1.6f));
        }
    shape.push_back(art::circle({0, -3}, 2));
    return shape;
}
Shape key() {
    // The ring reaches to x = -4 and the shaft starts at -4.4, so they overlap; the two teeth
    // overlap the shaft in the same way, from 1 to 1.2.
    Shape shape{ring({-9, 0}, 5, 2)};
    add(shape, {box(-4.4f, -1.2f, 13, 1.2f), box(7, 1, 9, 5), box(11, 1, 13, 6)});
    return shape;
}

/// A controller as seen from above.
Shape controller() {
    // Unlike the icons, this is measured from the upper left corner of its 50 x 50 picture and is
    // drawn without being moved. The buttons in controller_picture() use the same coordinates.
    Shape shape{{{2, 14},
                 {10, 8},
                 {40, 8},
                 {48, 14},
                 {49, 30},
                 {45, 42},
                 {39, 42},
                 {35, 28},
                 {29, 28},
                 {27, 46},
                 {23, 46},
                 {21, 28},
                 {15, 28},
                 {11, 42},
                 {5, 42},
                 {1, 30}}};
    return shape;
}

// --- pictures --------------------------------------------------------------------------------------------------------

constexpr art::ScreenLetters label_letters{7, 5, 1.4f, 1, 1.5f, 7};
constexpr art::Lettering name_letters{10, 0.2f, 0.2f, 0.5f, 1};

/// Plain letters that stay sharp, centred about a place; their feet stand on it.
Shape label(std::string_view text, float middle, float foot, const art::ScreenLetters& letters = label_letters) {
    constexpr int space = 4, gap = 1;
    const auto width = [&](char c) { return c == ' ' ? space : width_of(c, letters); };
    // Starting at -gap takes back the gap that the loop adds after the last letter: three letters
    // of width 5 make -1 + 3 * 6 = 17.
    int whole = -gap;
    for (const char c : text) whole += width(c) + gap;
    Shape shape;
    // Rounding down to a whole texel keeps the stems sharp. A width of 17 about 24 would begin at
    // 15.5 and begins at 15.
    float x = std::floor(middle - float(whole) / 2);
    for (const char c : text) {
        // A letter is measured from its top, so its height is taken off the foot. A space has no
        // shape and just moves x on.
        if (c != ' ') add(shape, moved(art::letter(c, letters), {x, foot - float(letters.height)}));
        x += float(width(c) + gap);
    }
    return shape;
}

using Drawing = std::function<Mask(float width, float height)>;
Mask mask_of(const Shape& shape, float width, float height) { return art::Picture(width, height).mask(shape); }
/// Puts a weaker shape under the mask.
void put_under(Mask& mask, const Mask& other, float strength) {
    // The stronger cover wins at each texel, so nothing already drawn gets weaker. Both masks must
    // have the same size, since they share the index.
    for (size_t i = 0; i < mask.cover.size(); ++i) mask.cover[i] = std::max(mask.cover[i], other.cover[i] * strength);
}

// The drawing runs later, when the size is known, so icon and text are captured by value. The text
// remains a view and its characters must outlive the drawing, which string literals do. In a
// height of 28 the icon's middle is at 9 and the label, 7 high, stands from 19 to 26.
Drawing icon_with_label(Shape (*icon)(), std::string_view text) {
    return [=](float w, float h) {
        Shape shape = moved(icon(), {w / 2, 9});
        add(shape, label(text, w / 2, h - 2));
        return mask_of(shape, w, h);
    };
}
// The shift makes room for a number: in 42 x 24, above_count puts the middle of the icon at (21,
// 8); in 38 x 22, beside_count puts it at (32, 11).
Drawing icon(Shape (*draw)(), Point by = {}) {
    return [=](float w, float h) { return mask_of(moved(draw(), Point{w / 2, h / 2} + by), w, h); };
}
/// In the title's capitals.
Drawing name(std::string_view text) {
    return [=](float w, float h) { return mask_of(art::letters(text, name_letters, {w / 2, h - 2}), w, h); };
}
Drawing tiny_words(std::string_view text) {
    constexpr art::ScreenLetters letters{6, 4, 1, 1, 1, 5};
    // The letters are 6 high, so feet 3 below the middle centre them. In a height of 9 they reach
    // from 1 to 7.
    return [=](float w, float h) { return mask_of(label(text, w / 2, std::floor(h / 2) + 3, letters), w, h); };
}
/// A thin frame, brighter at its corners.
Mask frame(float w, float h) {
    Mask mask = mask_of({}, w, h);
    for (int y = 0; y < mask.height; ++y)
        for (int x = 0; x < mask.width; ++x) {
            const int from_side = std::min(x, mask.width - 1 - x), from_end = std::min(y, mask.height - 1 - y);
            // On the border one of the two distances is 0 and the sum is the distance from the
            // nearest corner, so the five texels from each corner along an edge are bright. Inside
            // the border the mask stays empty.
            if (from_side == 0 || from_end == 0) mask.at(x, y) = from_side + from_end < 5 ? 1.0f : 0.45f;
        }
    return mask;
}
Mask nothing(float w, float h) { return mask_of({}, w, h); }
Mask full(float w, float h) { return mask_of({box(0, 0, w, h)}, w, h); }
Mask dot(float w, float h) { return mask_of({art::circle({w / 2, h / 2}, std::min(w, h) / 2 - 0.5f)}, w, h); }
Mask corner(float w, float h) {
    return mask_of({{{w, 0}, {w, 3}, {w - 3, 3}, {3, h - 3}, {3, h}, {0, h}, {0, h - 4}, {w - 4, 0}}}, w, h);
}
Mask endless_sign(float w, float h) {
    return mask_of({ring({w / 2 - 3, h / 2}, 3.5f, 1.4f), ring({w / 2 + 3, h / 2}, 3.5f, 1.4f)}, w, h);
}
/// Nothing beside the portrait, and what is below it filled. Its texels are stretched.
Mask below_portrait(float w, float h) { return mask_of({box(13, 26, w, h)}, w, h); }
Mask dash(float w, float h) { return mask_of({box(w / 2 - 5, h / 2 - 1, w / 2 + 5, h / 2 + 1)}, w, h); }
Mask controller_picture(float w, float h) {
    Mask mask = mask_of(controller(), w, h);
    // The body is dimmed before the buttons are added at full strength, so they stand out although
    // both go into one mask.
    for (float& cover : mask.cover) cover *= 0.55f;
    put_under(mask,
              mask_of({art::circle({25, 30}, 3.4f), art::circle({38, 21}, 2.6f), art::circle({33, 25}, 2.6f),
                       box(9, 17, 17, 19.4f), box(11.8f, 14.2f, 14.2f, 22.2f)},
                      w, h),
              1);
    return mask;
}
Mask beaten_sign(float w, float h) {
    // The cross is drawn for a square of 10 and grows with the shorter side: 0.9 in 10 x 9 and 2.4
    // in 24 x 24.
    const float size = std::min(w, h) / 10;
    Shape cross = line({{-3.5f, -3.5f}, {3.5f, 3.5f}}, 1.8f);
    add(cross, line({{3.5f, -3.5f}, {-3.5f, 3.5f}}, 1.8f));
    return mask_of(moved(cross, {w / 2, h / 2}, size), w, h);
}

// --- what each entry has ---------------------------------------------------------------------------------------------

using Tint = std::array<u8, 4>;
constexpr Tint white{255, 255, 255, 255}, gold{242, 211, 160, 255}, dusk{196, 150, 160, 255}, ember{240, 138, 85, 255},
    night{6, 5, 12, 255};

/// Sprites of one picture. Tables get records of their own.
struct Use {
    // The record that gets written. It is either one the game already has or one newly taken by
    // in() or in_all().
    Ptr<Sprite2D> sprite;
    Tint tint = white;
    bool has_palette = false; // for the tint, where the game itself sets the sprite's colour
};
struct MenuPicture {
    u16 width, height;
    // Called with width and height, and returns a mask of that size.
    Drawing draw;
    std::vector<Use> uses;
    float scale_x = 1, scale_y = 1;
    u16 flags = Sprite2D::visible;
};
struct Entry {
    // The number is the entry's index in the archive, place the address its texels are expected
    // at, and room the most bytes it may have there. Entries 1 to 5 name the same place, so they
    // cannot be in memory together.
    u32 number, place, room;
    std::vector<MenuPicture> pictures;
};

template <u32 Address, u32 Count>
Ptr<Sprite2D> in(const guest::GlobalArray<Address, Ptr<Sprite2D>, Count>& table, u32 i) {
    // Each call takes a new record and stores it in the table, so slots can have pictures and
    // tints of their own. Calling it twice for a slot would leave the first record without a
    // pointer in that slot.
    const Ptr<Sprite2D> sprite = place<Sprite2D>();
    table[i] = sprite;
    return sprite;
}
template <u32 Address, u32 Count>
std::vector<Use> in_all(const guest::GlobalArray<Address, Ptr<Sprite2D>, Count>& table, Tint tint) {
    // One record serves the whole table, for a picture that is the same in each slot; a change to
    // it shows in them all.
    const Ptr<Sprite2D> sprite = place<Sprite2D>();
    for (u32 i = 0; i < Count; ++i) table[i] = sprite;
    return {{sprite, tint}};
}

constexpr const char* regions[]{"HARBOUR", "GRELMARK", "SALT MINE", "OLD TOWN", "SOMEWHERE"};

/// The room for sprites is taken while data is written, so only then this may be asked for them.
std::vector<Entry> entries(bool with_sprites) {
    // Without sprites, make() is not called, so no record is taken and no table is touched. The
    // pictures themselves are listed either way, which keeps the addresses the same. Since make()
    // runs at once, it may refer to loop variables.
    const auto uses = [=](auto make) { return with_sprites ? make() : std::vector<Use>{}; };

    Entry first{0, 0x8026F200, 0x4100, {}};
    struct Row {
        Shape (*icon)();
        const char* text;
        Ptr<Sprite2D> title;
    };
    const Row rows[]{{map_icon, "MAP", places_title},        {weapon_icon, "ARMS", weapons_title},
                     {lantern_icon, "THINGS", status_title}, {bust_icon, "PEOPLE", null},
                     {wheel_icon, "SYSTEM", null},           {way_back_icon, "BACK", null}};
    constexpr u32 people_row = 3; // whose colour the game sets
    for (u32 i = 0; i < std::size(rows); ++i)
        first.pictures.push_back(
            {48, 28, icon_with_label(rows[i].icon, rows[i].text), uses([&] {
                 // This row points both tables at records the game already has. They get a palette
                 // because the game overwrites their colour, and the tint would be lost if it were
                 // kept there.
                 if (i == people_row) {
                     top_rows[i] = list_title;
                     selected_top_rows[i] = selected_list_row;
                     return std::vector<Use>{{list_title, dusk, true}, {selected_list_row, gold, true}};
                 }
                 // The plain and the selected state are two records with one picture and different
                 // tints. Where a page has a title, the title's record shares the picture as well.
                 std::vector<Use> all{{in(top_rows, i), dusk}, {in(selected_top_rows, i), gold}};
                 if (rows[i].title) all.push_back({rows[i].title, gold});
                 return all;
             })});
    for (u32 i = 0; i < std::size(regions); ++i)
        first.pictures.push_back(
            {160, 14, name(regions[i]), uses([&] {
                 return std::vector<Use>{{in(top_region_names, i), gold}, {in(region_names, i), gold}};
             })});
    first.pictures.push_back({44, 44, corner, {{red_corner}}});
    first.pictures.push_back({8, 8, dot, {{place_marker}}});
    first.pictures.push_back({16, 16, full, {{model_ground}}});

    // Drawing i goes to slot i of the table, all in one size and tint. The order of a list
    // therefore decides what a slot shows, and a list must not be longer than its table.
    const auto add_row = [&](Entry& entry, u16 width, u16 height, const auto& table, Tint tint, auto drawings) {
        u32 i = 0;
        for (const Drawing& drawing : drawings) {
            entry.pictures.push_back({width, height, drawing, uses([&] {
                                          return std::vector<Use>{{in(table, i), tint}};
                                      })});
            ++i;
        }
    };
    using Drawings = std::initializer_list<Drawing>;

    // The room is 15184 bytes. The weapons need 9584 of them: 5 * 504 for the pictures, 5 * 1280
    // for the names, 600 for the frame and 64 for the sign.
    constexpr u32 page_place = 0x8029DA00, page_room = 0x3B50;
    Entry weapons{1, page_place, page_room, {}};
    add_row(weapons, 42, 24, weapon_pictures, white,
            Drawings{icon(hand_gun, above_count), icon(repeater, above_count), icon(scatter_gun, above_count),
                     icon(launcher, above_count), icon(quiet_gun, above_count)});
    // Names stand in the order of the pictures above; weapon_shape() has the same order.
    add_row(weapons, 160, 16, weapon_names, gold,
            Drawings{name("HAND GUN"), name("REPEATER"), name("SCATTER GUN"), name("LAUNCHER"), name("QUIET GUN")});
    weapons.pictures.push_back({44, 27, frame, uses([] { return in_all(weapon_frames, dusk); })});
    weapons.pictures.push_back({16, 8, endless_sign, {{unlimited_sign}}});

    Entry things{2, page_place, page_room, {}};
    add_row(things, 38, 22, thing_pictures, gold,
            Drawings{icon(charge, beside_count), icon(lamp, beside_count), icon(detector), icon(key), icon(key)});
    add_row(things, 180, 14, thing_names, gold,
            Drawings{name("THROWING CHARGES"), name("LAMP"), name("DETECTOR"), name("KEY"), name("KEY OF THE HALL")});
    things.pictures.push_back({42, 26, frame, uses([] { return in_all(thing_frames, dusk); })});
    things.pictures.push_back({24, 8, dash, {{no_thing_sign, dusk}}});

    Entry places{3, page_place, page_room, {}};
    add_row(places, 42, 20, place_names, white,
            Drawings{tiny_words("YARD"), tiny_words("HALL"), tiny_words("CELLAR"), tiny_words("TOWER"),
                     tiny_words("ROOF"), tiny_words("GATE"), tiny_words("QUAY"), tiny_words("MOLE")});
    places.pictures.push_back({44, 20, frame, {{place_frame, dusk}}});
    places.pictures.push_back({48, 28, frame, {{place_cursor, gold}}});

    Entry people{4, page_place, page_room, {}};
    add_row(people, 36, 9, figure_rows, white,
            Drawings{tiny_words("WREN"), tiny_words("ODO"), tiny_words("WATCH"), tiny_words("CAPTAIN"),
                     tiny_words("ARMOUR"), tiny_words("STORM"), tiny_words("FROST"), tiny_words("EMBER"),
                     tiny_words("SQUIRE"), tiny_words("COOK")});
    add_row(people, 128, 14, figure_names, gold,
            Drawings{name("WREN"), name("ODO"), name("THE WATCH"), name("THE CAPTAIN"), name("THE ARMOUR"),
                     name("STORM CLOAK"), name("FROST CLOAK"), name("EMBER CLOAK"), name("THE SQUIRE"),
                     name("THE COOK")});
    // Only the player's row, the first one, has the first sign. It reaches to below the portrait and covers the rest of
    // the figure, so that the texts there can be read.
    people.pictures.push_back({114, 47, below_portrait, uses([] {
                                   // Scaled by 2 and 3, the 114 x 47 texels cover 228 x 141. The
                                   // filled part starts at texel (13, 26), which is 26 across and
                                   // 78 down.
                                   return std::vector<Use>{{in(state_signs, 0), night}};
                               }),
                               2, 3, Sprite2D::visible | Sprite2D::unfiltered});
    // Slot 0 was filled above. State 2 gets the cross, and the others get an empty picture, so
    // that each slot still points at a record.
    for (u32 state = 1; state < state_signs.count; ++state)
        people.pictures.push_back({10, 9, state == 2 ? beaten_sign : nothing, uses([&] {
                                       return std::vector<Use>{{in(state_signs, state), ember}};
                                   })});
    add_row(people, 24, 24, large_state_signs, ember, Drawings{nothing, nothing, beaten_sign});

    Entry options{5, page_place, 0x770, {}};
    options.pictures.push_back({50, 50, controller_picture, {{controller_sprite}}});
    options.pictures.push_back({8, 10, full, {{gauge_sprite}}});

    Entry countdown{6, countdown_art.address, 0x598, {}};
    countdown.pictures.push_back({80, 14, name("GO ON"), {{countdown_picture, gold}}});
    return {first, weapons, things, places, people, options, countdown};
}

// Two texels share a byte, and the sum is rounded up to a multiple of 8 so that each picture
// starts at such an offset: 44 * 27 / 2 = 594 becomes 600, and 10 * 9 / 2 = 45 becomes 48.
u32 size_of(const MenuPicture& picture) { return (picture.width * picture.height / 2u + 7) & ~7u; }

Bytes drawn(const Entry& entry) {
    Bytes bytes;
    for (const MenuPicture& picture : entry.pictures) {
        const Bytes texels = art::grey(picture.draw(picture.width, picture.height));
        // The end is fixed before the texels are appended, and resize() then fills up to it with
        // zeros. This is the padding that menu_pictures_data() steps over.
        const size_t end = bytes.size() + size_of(picture);
        bytes.insert(bytes.end(), texels.begin(), texels.end());
        bytes.resize(end);
    }
    // An entry larger than its room would run over what lies behind it in memory, so the build
    // stops here.
    if (bytes.size() > entry.room) throw std::length_error("a page's pictures are too large");
    return bytes;
}

// --- behind the results ----------------------------------------------------------------------------------------------

constexpr u32 results_place = 0x8026F200, results_palette = 32, results_texels = 320 * 240 / 2;

/// The title's castle, so dark that texts can be read on it.
Bytes results_art() {
    // The order is palette, picture, star, and put_results_sprites() relies on it: 16 colours of
    // two bytes, 320 * 240 / 2 = 38400 bytes of texels, then the star at offset 38432.
    constexpr int shades = 16;
    const std::vector<art::Stop> colours{{0, art::rgb(0x08070d)},
                                         {0.3f, art::rgb(0x1d1529)},
                                         {0.55f, art::rgb(0x47243d)},
                                         {0.8f, art::rgb(0x7d3a40)},
                                         {1, art::rgb(0xa8643f)}};
    Bytes bytes;
    for (int i = 0; i < shades; ++i) {
        // Dividing by shades - 1 makes the first shade the first stop and shade 15 the last one.
        const u16 texel = art::to_texel(gradient(colours, float(i) / (shades - 1)));
        bytes.push_back(u8(texel >> 8));
        bytes.push_back(u8(texel));
    }
    // At scale 1 the castle must be 320 x 240, as the sprite's size and the star's address are
    // fixed for that.
    const art::Picture castle = art::castle_at_dusk(1);
    std::vector<int> levels;
    for (int y = 0; y < castle.height; ++y)
        for (int x = 0; x < castle.width; ++x) {
            const art::Colour colour = castle.at(x, y);
            const float light = 0.4f * colour.red + 0.4f * colour.green + 0.2f * colour.blue;
            // Grain is added before rounding, so that borders between the few shades break up
            // instead of showing as bands. It can push a level past either end, hence the clamp to
            // 0 and 15.
            const float grain = art::noise({float(x) * 7.3f, float(y) * 7.9f}, 1, 5) - 0.5f;
            levels.push_back(std::clamp(int(std::lround(light * (shades - 1) + grain)), 0, shades - 1));
        }
    const Bytes texels = art::halves(levels);
    bytes.insert(bytes.end(), texels.begin(), texels.end());

    constexpr int size = 14;
    Polygon star;
    for (int i = 0; i < 10; ++i) {
        // Ten points, 36 degrees apart, lie in turn at radius 7 and 2.8, which makes five tips.
        // The first has angle 0 and stands at the top, at (7, 0).
        const float angle = float(i) * std::numbers::pi_v<float> / 5, radius = i % 2 ? 2.8f : 7;
        star.push_back({size / 2 + radius * std::sin(angle), size / 2 - radius * std::cos(angle)});
    }
    const Bytes star_texels = art::grey(mask_of({star}, size, size));
    bytes.insert(bytes.end(), star_texels.begin(), star_texels.end());
    return bytes;
}

void put_results_sprites() {
    put(*results_picture, {.format = gfx::colour_index,
                           .texel_size = gfx::bits_4,
                           .width = 320,
                           .height = 240,
                           .texels = results_place + results_palette,
                           .palette = results_place});
    // The star is stored in plain grey and gets its yellow from the record's colour, so it needs
    // no palette.
    put(*star_sprite, {.format = gfx::grey,
                       .texel_size = gfx::bits_4,
                       .width = 14,
                       .height = 14,
                       .texels = results_place + results_palette + results_texels,
                       .colour = {255, 220, 120, 255}});
}

// --- what is stretched -----------------------------------------------------------------------------------------------

void put_fills() {
    constexpr u16 size = 8;
    // These texels are written straight into memory taken here and belong to no entry, so they do
    // not depend on which page is loaded.
    const Ptr<u8> plain = place<u8>(size * size), rounded = place<u8>(size * size), stone = place<u8>(size * size),
                  hollow = place<u8>(size * size);
    for (s32 i = 0; i < size * size; ++i) {
        plain[i] = 255;
        // i / size is the row, so the shade runs from 255 in the first row to 255 - 56 = 199 in
        // the last; the stone goes from 180 to 138.
        rounded[i] = u8(255 - 8 * (i / size)); // brighter at the top
        stone[i] = u8(180 - 6 * (i / size));   // names are cut into it
        hollow[i] = 80;                        // light numbers are read on it
    }
    const auto fill = [](const Sprite2D& sprite, Ptr<u8> texels, u16 width) {
        put(sprite,
            {.format = gfx::grey, .texel_size = gfx::bits_8, .width = width, .height = size, .texels = texels.address});
    };
    // One texel in width is enough for an even colour; of the plain block, this reads the first 8
    // bytes.
    fill(*bar_sprite, plain, 1);
    fill(*row_fill, stone, size);
    fill(*selected_fill, rounded, size);
    fill(*column_fill, hollow, size);
}

} // namespace

art::Shape weapon_shape(u32 row) {
    // The row must be from 0 to 4, as it is not checked. The order is that of the weapon pictures
    // in entries().
    constexpr Shape (*shapes[])(){hand_gun, repeater, scatter_gun, launcher, quiet_gun};
    return shapes[row]();
}

/// From nothing to the whole colour, as it looks before the night.
static u32 shades_of(const Tint& tint) {
    const Ptr<u16> palette = place<u16>(16);
    for (s32 shade = 3; shade < 16; ++shade) {
        // This joins two divisions: shade / 15 for the step and 1 / 255 to bring the tint to the
        // range up to 1. A red of 196 becomes 0.77 at shade 15 and 0.15 at shade 3. Shades 0 to 2
        // are not written here.
        const float share = float(shade) / (15 * 255);
        palette[shade] = art::to_texel({float(tint[0]) * share, float(tint[1]) * share, float(tint[2]) * share});
    }
    return palette.address;
}

std::vector<MenuArt> menu_art() {
    std::vector<MenuArt> all;
    // Asked for without sprites, because the archive is built apart from the game's data and needs
    // just the texels.
    for (const Entry& entry : entries(false)) all.push_back({entry.number, drawn(entry)});
    all.push_back({16, results_art()});
    return all;
}

void menu_pictures_data() {
    for (const Entry& entry : entries(true)) {
        u32 texels = entry.place;
        for (const MenuPicture& picture : entry.pictures) {
            // The uses of a picture share its texels and differ in record and tint. With a palette
            // the tint goes into the colours and the record's own colour is white; otherwise the
            // tint is the record's colour and the palette address 0.
            for (const Use& use : picture.uses)
                put(*use.sprite, {.format = use.has_palette ? gfx::colour_index : gfx::grey,
                                  .texel_size = gfx::bits_4,
                                  .width = picture.width,
                                  .height = picture.height,
                                  .texels = texels,
                                  .palette = use.has_palette ? shades_of(use.tint) : 0,
                                  .flags = picture.flags,
                                  .scale_x = picture.scale_x,
                                  .scale_y = picture.scale_y,
                                  .colour = use.has_palette ? white : use.tint});
            // The step is taken once for each picture, however many uses it has, and includes the
            // padding from drawn().
            texels += size_of(picture);
        }
    }
    put_results_sprites();
    put_fills();
}

} // namespace cartridge
