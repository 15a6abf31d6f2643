/// Doors and props. Their shapes are those of a castle with clockwork in it: oak, wrought iron, brass and clay.
#include "cartridge/models/props.hpp"

#include "cartridge/compress.hpp"
#include "cartridge/display_list.hpp"
#include "cartridge/stage_blocks.hpp"
#include "game/props/beams.hpp"
#include "game/props/flying_machine.hpp"
#include "game/props/pickups.hpp"
#include "game/props/pieces.hpp"
#include "game/props/turrets.hpp"
#include "game/versus/pointer_arrow.hpp"

#include <numbers>
#include <random>

namespace cartridge {

using namespace game;

namespace {

constexpr Solid::Paint oak = 0x8E6238, dark_oak = 0x6E4828, pale_oak = 0xA87A48, iron = 0x5A6074, dark_iron = 0x3C4152,
                       brass = 0xD0A050, clay = 0xB8744A, dark_clay = 0x8A5234, black = 0x1C1A20, red = 0xB0382C,
                       cloth = 0x9C8C70, feather = 0x506088, pale_feather = 0x8C9CC0;

/// Has what was turned about z stand upright.
Solid upright(Solid solid) {
    for (Solid::Part& part : solid.parts)
        for (ModelTriangle& triangle : part.triangles)
            for (ModelCorner& corner : triangle) {
                // A quarter turn about x, not a swap of axes: the minus keeps the corners running
                // against the clock, so faces still look outwards. What was at z = 50 is now at
                // height 50.
                corner.place = {corner.place.x, corner.place.z, -corner.place.y};
                // The normal in the colour bytes makes the same turn, or the light would come from
                // the wrong side. Its parts are signed: one of (0, 0, 127) along z becomes (0,
                // 127, 0). The old y is kept because the next line overwrites it.
                const u8 y = corner.colour[1];
                corner.colour[1] = corner.colour[2];
                corner.colour[2] = u8(-s8(y));
            }
    return solid;
}
// Moves only places, since normals don't change when a thing is shifted. Each triangle becomes a
// part of its own, which is why the result should go through merged() before it is put in a block.
// The two solids must not be the same one: push_back could move the parts that the loop is walking
// through.
void add(Solid& solid, const Solid& other, Point by = {}) {
    for (const Solid::Part& part : other.parts)
        for (ModelTriangle triangle : part.triangles) {
            for (ModelCorner& corner : triangle) corner.place = corner.place + by;
            solid.parts.push_back({part.paint, {triangle}});
        }
}
/// The same paint only once: fewer commands.
Solid merged(const Solid& solid) {
    // Paints keep the order in which they first appear: parts in oak, iron and oak become one in
    // oak with the triangles of both, then one in iron.
    Solid result;
    for (const Solid::Part& part : solid.parts) {
        const auto found = std::ranges::find(result.parts, part.paint, &Solid::Part::paint);
        if (found == result.parts.end()) result.parts.push_back(part);
        else found->triangles.insert(found->triangles.end(), part.triangles.begin(), part.triangles.end());
    }
    return result;
}

/// For machines that bring their own light, which comes along z and from below: what points up takes it, too.
Solid lit_along_z(Solid solid, s8 way) {
    // Bytes 0 to 2 of a colour are a signed normal here, so 60 of 127 picks what points up within
    // about 62 degrees of the vertical. Such corners get a normal along z with the length and sign
    // of way; sides and undersides keep theirs. This must come after upright(), which would turn
    // the new normals away.
    for (Solid::Part& part : solid.parts)
        for (ModelTriangle& triangle : part.triangles)
            for (ModelCorner& corner : triangle)
                if (s8(corner.colour[1]) > 60) corner.colour = {0, 0, u8(way), 255};
    return solid;
}

// --- doors -----------------------------------------------------------------------------------------------------------

/// Half of a leaf, on the side where x grows. It lies along -z, a second one along +z.
Solid door(bool is_second) {
    constexpr float width = 110, height = 220, boards = 5;
    constexpr Solid::Paint shades[]{oak, dark_oak, oak, pale_oak, dark_oak};
    Solid leaf;
    // Measures run from the hinge outwards, so both leaves share the numbers below. For the first
    // leaf they are negated and also change places, because a box wants its low corner first: 0 to
    // 22 becomes -22 to 0.
    const auto box = [&](Solid::Paint paint, float depth, float from, float to, float bottom, float top) {
        leaf.box(paint, {0, bottom, is_second ? from : -to}, {depth, top, is_second ? to : -from});
    };
    // Boards are 110 / 5 = 22 wide. Every second one is 0.6 thinner, so that the joints show as
    // steps.
    for (int i = 0; i < boards; ++i)
        box(shades[i], i % 2 ? 3.4f : 4, width * float(i) / boards, width * float(i + 1) / boards, 0, height);
    // Each layer stands out farther than what it lies on: boards at 4, bands at 5, the lock at
    // 5.5, nails at 6. With equal depths the faces would share a plane and flicker.
    for (const float band : {32.0f, 108.0f, 184.0f}) {
        box(dark_iron, 5, 0, 96, band, band + 9);
        for (const float nail : {16.0f, 70.0f}) box(iron, 6, nail, nail + 5, band + 2, band + 7);
    }
    box(iron, 5.5f, 97, 106, 92, 128);   // the lock
    box(brass, 9, 99, 104, 104, 109);    // and its handle
    for (Solid::Part& part : leaf.parts) // nobody sees the middle of the wood
        std::erase_if(part.triangles, [](const ModelTriangle& triangle) {
            // The exact comparison works because every box of the leaf starts at x = 0. Only the
            // back faces have all three corners there; the edges of the boards reach it with one
            // or two and stay.
            return std::ranges::all_of(triangle, [](const ModelCorner& corner) { return corner.place.x == 0; });
        });
    return leaf;
}

/// Another list's model, seen from behind: the other side of a second leaf is that of a first one.
Commands turned_round(ModelBlock& block, guest::Ptr<DisplayCommand> model) {
    Bytes matrix(sizeof(FixedMatrix)); // whole parts, then fractions
    // The diagonal -1, 1, -1, 1 is a half turn about y, which takes x and z to their negatives.
    // Two signs change, so faces aren't turned inside out as one mirrored axis would do. Only
    // whole parts are written, high byte first: -1 is FF FF with a fraction of zero.
    for (const auto& [diagonal, value] : {std::pair(0, -1), {5, 1}, {10, -1}, {15, 1}})
        matrix[2 * size_t(diagonal)] = u8(value >> 8), matrix[2 * size_t(diagonal) + 1] = u8(value);
    // The matrix is pushed for this one call and dropped after it, so whatever is drawn next
    // stands as before. The model is called by its address, not copied.
    return {push_matrix(block.add(matrix)), gfx::call(model), drop_matrix};
}

// --- things that break -----------------------------------------------------------------------------------------------

Solid crate() {
    constexpr float half = 38, edge = 40, rail = 9, height = 80;
    Solid crate;
    crate.box(oak, {-half, 2, -half}, {half, height - 2, half});
    for (const float x : {-1.0f, 1.0f})
        for (const float z : {-1.0f, 1.0f}) {
            // The middle of a post lies half its width inside the edge: 40 - 4.5 = 35.5, so the
            // post reaches from 31 to 40.
            const Point corner{x * (edge - rail / 2), 0, z * (edge - rail / 2)};
            crate.box(dark_oak, corner + Point{-rail / 2, 0, -rail / 2}, corner + Point{rail / 2, height, rail / 2});
        }
    for (const float y : {0.0f, height - rail})
        for (const float side : {-1.0f, 1.0f}) {
            // Rails reach from 37.5 to 39.5. That is outside the boards, which end at 38, and just
            // inside the posts, which end at 40, so no two of these faces share a plane.
            const float at = side * (edge - 1.5f);
            crate.box(pale_oak, {-edge + rail, y, at - 1}, {edge - rail, y + rail, at + 1});
            crate.box(pale_oak, {at - 1, y, -edge + rail}, {at + 1, y + rail, edge - rail});
        }
    return crate;
}
Solid planks() {
    Solid heap;
    // The length counts from the middle to either end: the first plank is 60 long, from x = -50 to
    // 10, and 10 wide. Those along z are thicker, 5 instead of 3.
    for (const auto& [x, z, length, along_x] : {std::tuple(-20.0f, -12.0f, 30.0f, true),
                                                {14.0f, 16.0f, 26.0f, true},
                                                {22.0f, -16.0f, 24.0f, false},
                                                {-26.0f, 18.0f, 18.0f, false}})
        heap.box(along_x ? oak : dark_oak, {x - (along_x ? length : 5), 0, z - (along_x ? 5 : length)},
                 {x + (along_x ? length : 5), along_x ? 3.0f : 5.0f, z + (along_x ? 5 : length)});
    return heap;
}
Solid machine() {
    Solid machine;
    machine.box(dark_iron, {-40, 0, -30}, {40, 12, 30});
    // Only the boiler is made upright; it stands on the base, whose top is at 12. Its brass bands
    // are open rings of radius 31 around a body of radius 30, so they need no ends.
    add(machine, upright([] {
            Solid boiler;
            boiler.turned(iron, {{0, 12}, {28, 12}, {30, 20}, {30, 76}, {20, 92}, {0, 96}}, 10);
            boiler.turned(brass, {{31, 30}, {31, 36}}, 10);
            boiler.turned(brass, {{31, 62}, {31, 68}}, 10);
            return boiler;
        }()));
    // The wheel stays as turned, about z, and so faces the front. Its back at z = 30 touches the
    // boiler, and the red bar begins at its front, z = 34.
    Solid wheel;
    wheel.turned(brass, {{0, 30}, {16, 30}, {16, 34}, {0, 34}}, 10, {0, 48, 0});
    add(machine, wheel);
    machine.box(red, {-4, 46, 34}, {4, 50, 37});
    return machine;
}
/// Wheels that lie about, with gaps where teeth have broken out.
Solid scrap() {
    Solid scrap;
    const auto wheel = [&](Solid::Paint paint, Point middle, float radius, int first_tooth) {
        constexpr int teeth = 6;
        constexpr float thickness = 5, half = 4, length = 6;
        Solid flat;
        // The profile starts at the rim, not at radius 0, so the wheel has no underside.
        flat.turned(paint, {{radius, 0}, {radius, thickness}, {0, thickness}}, teeth);
        add(scrap, upright(flat), middle);
        // Teeth before first_tooth are left out: a 1 leaves five of six in a row, a 2 leaves four.
        for (int i = first_tooth; i < teeth; ++i) { // nobody sees them from below
            const float angle = (float(i) + 0.5f) * 2 * std::numbers::pi_v<float> / teeth;
            const Point out{std::sin(angle), 0, std::cos(angle)}, side{out.z * half, 0, -out.x * half};
            const Point root = middle + out * (radius * 0.9f) + Point{0, thickness, 0}, tip = root + out * (length + 3);
            // Each tooth is one flat face in the plane of the wheel's top. In this order its
            // corners run against the clock as seen from above; the other way round it would face
            // the floor.
            scrap.face(paint, {root - side, tip - side, tip + side, root + side});
        }
    };
    wheel(iron, {-8, 0, 0}, 24, 1);
    // It is raised by 5, the thickness of a wheel, so that it rests on the iron one instead of
    // cutting through it.
    wheel(brass, {14, 5, 8}, 15, 2);
    return merged(scrap);
}
Solid jar() {
    Solid jar;
    jar.turned(clay, {{0, 0}, {11, 0}, {19, 16}, {19, 28}, {12, 44}, {8, 50}}, 10);
    // The profile goes up outside the rim and down again inside it, so that the neck shows a wall
    // when one looks in from above.
    jar.turned(dark_clay, {{8, 50}, {11, 58}, {9, 58}, {6, 50}}, 10);
    jar.turned(pale_oak, {{19.4f, 20}, {19.6f, 25}}, 10);
    return upright(jar);
}
Solid sherds() {
    Solid foot;
    // After the broken edge at height 7 the profile comes back to the middle at height 3, which
    // closes the inside with a floor.
    foot.turned(clay, {{0, 0}, {11, 0}, {14, 7}, {9, 3}, {0, 3}}, 8);
    return upright(foot);
}
Solid window_frame() {
    Solid frame;
    // The opening runs from -54 to 54 and from 6 to 154. put_pane() has the same numbers for its
    // glass and must change along with these.
    for (const float x : {-60.0f, 54.0f}) frame.box(dark_oak, {x, 0, -4}, {x + 6, 160, 4});
    for (const float y : {0.0f, 154.0f}) frame.box(dark_oak, {-54, y, -4}, {54, y + 6, 4});
    return frame;
}

// --- what else stands there ------------------------------------------------------------------------------------------

Solid lift() {
    Solid lift;
    // Boards are 23 wide and start every 23.2, which leaves thin gaps; the last one ends at 57.8.
    // They lie between 2 and 8, lower than the iron rim that reaches 10.
    for (int board = 0; board < 5; ++board)
        lift.box(board % 2 ? oak : dark_oak, {-58, 2, -58 + 23.2f * float(board)}, {58, 8, -35 + 23.2f * float(board)});
    for (const float side : {-60.0f, 56.0f}) {
        lift.box(iron, {side, 0, -60}, {side + 4, 10, 60});
        lift.box(iron, {-60, 0, side}, {60, 10, side + 4});
    }
    return lift;
}
/// On a cage that is in the floor until it goes up: nobody gets under it, but the eye sees through.
Solid lift_on_cage() {
    constexpr float depth = 280, half = 56, post = 7, rail = 5, gap = 94;
    // The namespace is needed: from here on, lift alone means the variable, which would be copied
    // from itself.
    Solid lift = cartridge::lift(), posts;
    for (const float x : {-half, half - post})
        for (const float z : {-half, half - post}) posts.box(iron, {x, -depth, z}, {x + post, 0, z + post});
    // A face at one height is a post's top or bottom. This has to happen before the posts join the
    // lift, or its floor would go as well.
    for (Solid::Part& part : posts.parts) // nobody sees their ends
        std::erase_if(part.triangles, [](const ModelTriangle& t) {
            return t[0].place.y == t[1].place.y && t[1].place.y == t[2].place.y;
        });
    add(lift, posts);
    // Rails lie one unit within the outer faces of the posts, from 50 to 55 where a post has 49 to
    // 56. Two rounds fit, at -94 and -188; the next would be at -282, deeper than the cage.
    for (const float side : {-half + 1, half - 1 - rail})
        for (float y = -gap; y > -depth; y -= gap) {
            lift.box(iron, {side, y, post - half}, {side + rail, y + rail, half - post});
            lift.box(iron, {post - half, y, side}, {half - post, y + rail, side + rail});
        }
    return lift;
}
/// On a wall behind it, with a pipe that comes up from the floor.
Solid switch_box() {
    // The origin is at the bottom of the box, so the pipe reaches down by the same height above
    // the floor that the game uses.
    Solid box;
    box.box(dark_iron, {-4, -SwitchBox::above_floor, 6}, {4, 0, 14});
    box.box(iron, {-18, 0, -10}, {18, SwitchBox::height, 14});
    // From here on each box begins where the one behind it ends, at -10, -12 and again -12 for the
    // red handle, which reaches out to -22 past the black slot.
    box.box(brass, {-13, 5, -12}, {13, 31, -10}); // the front looks along -z
    box.box(black, {-2.5f, 10, -14}, {2.5f, 26, -12});
    box.box(red, {-5, 22, -22}, {5, 30, -12});
    return box;
}
Solid bundle() {
    Solid bundle;
    bundle.box(cloth, {-14, 0, -10}, {14, 12, 10});
    bundle.box(red, {-15, 0, -2}, {15, 13, 2});
    bundle.box(brass, {-3, 12, -3}, {3, 15, 3});
    return bundle;
}
Solid rounds() { // in an open case
    Solid rounds;
    rounds.box(dark_iron, {-14, 0, -10}, {14, 9, 10});
    rounds.box(brass, {-10, 9, -6}, {10, 13, 6});
    return rounds;
}
Solid turret() {
    Solid stand;
    stand.turned(dark_iron, {{0, 0}, {30, 0}, {30, 6}, {10, 12}, {8, 84}, {0, 84}}, 8);
    Solid turret = upright(stand);
    turret.box(iron, {-14, 84, -22}, {14, 112, 26});
    turret.box(brass, {-15, 92, -6}, {15, 104, 6});
    Solid barrel; // along -z
    // It ends at z = -22, where the front of the head begins, and its middle at 104 is within the
    // head's height of 84 to 112.
    barrel.turned(dark_iron, {{0, -66}, {5, -66}, {7, -60}, {5, -54}, {5, -22}}, 8, {0, 104, 0});
    add(turret, barrel);
    return turret;
}
Solid hole() {
    Solid grate;
    grate.box(black, {-45, 0, -3}, {45, 70, -1}); // the front looks along z
    for (int bar = 0; bar <= 6; ++bar) {
        // Those in the middle are broken out: there is room for a body.
        const bool is_broken = bar > 1 && bar < 5;
        // Bars 2, 3 and 4 get a rest of 9, 6 and 12: that much hangs from the top, and half of it
        // stands on the floor. Between the whole bars 1 and 5 the gap is 57 wide, from -28 to 29.
        const float x = -46 + 15 * float(bar), rest = 6 + 3 * float(bar * 2 % 3);
        grate.box(iron, {x, is_broken ? 72 - rest : 0, -1}, {x + 3, 72, 2});
        if (is_broken) grate.box(iron, {x, 0, -1}, {x + 3, rest / 2, 2});
    }
    grate.box(iron, {-46, 70, -3}, {47, 75, 3});
    return grate;
}

/// As large as the doors at the head of steps.
Solid grille() {
    constexpr float half = 62, height = 178, bar = 2.5f;
    Solid grille;
    // Seven bars, from -53 to 52.
    for (float x = -half + 9; x < half; x += 17.5f) grille.box(iron, {x - bar, 0, -bar}, {x + bar, height, bar});
    for (const float y : {22.0f, 92.0f, 160.0f}) grille.box(dark_iron, {-half, y - 4, -4}, {half, y + 4, 4});
    return grille;
}

/// A bird as wide as a house: it is drawn at 0.6 of that.
Solid bird_body() {
    Solid body;
    // The body lies along z with the beak in front, at 205, so it isn't made upright. Each profile
    // begins inside or at the end of the one before, so no gap shows.
    body.turned(feather, {{0, -150}, {26, -120}, {44, -30}, {40, 60}, {22, 120}, {0, 130}}, 8);
    body.turned(brass, {{45, -32}, {46, -20}}, 8);
    body.turned(pale_feather, {{0, 118}, {24, 130}, {22, 158}, {8, 172}}, 8);
    body.turned(brass, {{8, 172}, {0, 205}}, 6);
    return body;
}
/// Seen from above and below.
void put_feather(Solid& solid, Solid::Paint paint, const std::vector<Point>& outline) {
    // Back faces aren't drawn, so a thin thing needs both: the same corners the other way round
    // face the other side.
    solid.face(paint, outline);
    solid.face(paint, {outline.rbegin(), outline.rend()});
}
/// An arm under short feathers, and behind and beyond it long ones that stand apart.
Solid bird_wings() {
    constexpr Solid::Paint shades[]{feather, 0x5C6C98, 0x687AA6};
    constexpr int feathers = 8;
    Solid wings;
    for (const float side : {-1.0f, 1.0f}) {
        // Mirrors the wing for the left side. That reverses the corners, too, which doesn't matter
        // because put_feather() adds both faces.
        const auto at = [side](float out, float y, float z) { return Point{side * out, y, z}; };
        for (int i = 0; i < feathers; ++i) { // from the body to the tip they turn outwards
            // The square keeps the inner feathers nearly straight and spreads the outer ones. The
            // first goes back to z = -108 and only 4 outwards; the last goes back to -49.5 and 86
            // outwards, so its tip is at about 330 from the middle.
            const float share = float(i) / (feathers - 1), root = 34 + 210 * share, fan = share * share;
            const float along = -30 - 78 * (1 - 0.75f * fan), out = 4 + 82 * fan, wide = 17, y = 8 + 14 * share;
            put_feather(wings, shades[i % 3],
                        {at(root - wide, y, 22 - 10 * share), at(root + wide, y + 1, 22 - 10 * share),
                         at(root + out + wide * 0.5f, y + 2, along + 6), at(root + out - wide * 0.5f, y, along)});
        }
        for (int row = 0; row < 2; ++row) { // the arm bends in the middle
            // The halves of the arm overlap by 2, from 136 to 138, and their front edges meet at
            // the bend: the first ends at z = 46 + 26 = 72 and height 18, where the second begins.
            const float from = 26 + 110 * float(row), to = from + 112, bend = row == 0 ? 26.0f : -18.0f;
            const float z = row == 0 ? 46.0f : 72.0f;
            put_feather(wings, row == 0 ? pale_feather : Solid::Paint(0x7C8CB4),
                        {at(from, 12 + 6 * float(row), z), at(from, 10 + 6 * float(row), z - 56),
                         at(to, 16 + 6 * float(row), z + bend - 44), at(to, 18 + 6 * float(row), z + bend)});
        }
    }
    return wings;
}
Solid bird_tail() {
    Solid tail;
    for (int i = -2; i <= 2; ++i) {
        // Tips are 24 wide but only 20 apart, so neighbours overlap. Each one farther out lies 2
        // higher, which keeps them out of one plane.
        const float turn = float(i) * 20, y = 2 + 2 * std::abs(float(i));
        put_feather(
            tail, i % 2 ? pale_feather : feather,
            {{float(i) * 5 - 7, y, 0}, {float(i) * 5 + 7, y, 0}, {turn + 12, y + 8, -106}, {turn - 12, y + 8, -106}});
    }
    return tail;
}

/// Parts of the cradle: its base, a ring, three arms, a lid, and two legs with their feet.
Solid cradle_part(int part) {
    Solid solid;
    switch (part) {
    case 0: solid.box(dark_iron, {-120, -20, -90}, {120, 20, 90}); break;
    case 1: solid.turned(brass, {{70, -90}, {80, -86}, {80, 86}, {70, 90}}, 12, {0, 60, 0}); break;
    case 2:
    case 3:
    case 4: solid.box(iron, {-60 + 60 * float(part - 2) - 8, 20, -8}, {-60 + 60 * float(part - 2) + 8, 150, 8}); break;
    case 5: solid.box(oak, {-90, 120, -70}, {90, 130, 70}); break;
    default: {
        // Parts 6 and 7 are the leg and foot on the left, 8 and 9 those on the right. A foot
        // reaches up to -78 and the leg down to -80, so they overlap.
        const float x = part < 8 ? -100.0f : 100.0f;
        const bool is_foot = part % 2;
        solid.box(is_foot ? dark_iron : iron, {x - (is_foot ? 22 : 10), is_foot ? -90.0f : -80.0f, -40},
                  {x + (is_foot ? 22 : 10), is_foot ? -78.0f : 0.0f, 40});
    }
    }
    return solid;
}

// --- glass -----------------------------------------------------------------------------------------------------------

/// Drawn by whoever has prepared for glass.
Commands glass_triangle(ModelBlock& block, float size) {
    constexpr std::array<u8, 4> forwards{0, 0, 127, 255};
    Commands commands;
    // Only one face, towards z, and no state of its own: mixing, colour and culling have to be set
    // before this list is called.
    block.draw(commands, {{{{{-size, -size * 0.8f, 0}, {}, forwards},
                            {{size, -size * 0.5f, 0}, {}, forwards},
                            {{-size * 0.2f, size, 0}, {}, forwards}}}});
    return commands;
}

/// A window as long as it is whole.
void put_pane(ModelBlock& block) {
    using namespace gfx;
    // The mixer computes (a - b) * c + d, so with three zeros only the primitive colour is left,
    // for colour and alpha alike. Light and normals have no effect on the glass.
    constexpr Mix tinted{zero, zero, zero, primitive};
    constexpr u32 translucent = 0xC81049D8, glass = 0xA8D0E048, gleam = 0xFFFFFF50;
    block.put(prop_model_place(PropModel::frame), 16, window_frame());
    // The frame comes first, while the usual state still holds; the glass must blend over what is
    // already there. The frame has a list of its own, so it can also be drawn without glass.
    // Culling is cleared because the pane has just one face but is seen from both sides.
    Commands pane{call(prop_model_place(PropModel::frame)),
                  pipe_sync(),
                  combine(tinted, tinted, unchanged, unchanged),
                  render_mode(translucent),
                  primitive_colour(glass),
                  geometry(cull_back, 0)};
    constexpr std::array<u8, 4> forwards{0, 0, 127, 255};
    const ModelCorner a{{-54, 6, 0}, {}, forwards}, b{{54, 6, 0}, {}, forwards}, c{{54, 154, 0}, {}, forwards},
        d{{-54, 154, 0}, {}, forwards};
    block.draw(pane, {{a, b, c}, {a, c, d}});
    pane += {pipe_sync(), primitive_colour(gleam)};
    // A slanted strip 12 wide, half a unit in front of the glass, so that the two don't fight for
    // the same depth.
    const auto at = [&](float x, float y) { return ModelCorner{{x, y, 0.5f}, {}, forwards}; };
    block.draw(pane, {{at(-40, 60), at(-28, 60), at(22, 140)}, {at(-40, 60), at(22, 140), at(10, 140)}});
    // Undoes what the glass has changed, because lists that are drawn after this one rely on
    // culling, the usual mixing and a white primitive colour.
    pane +=
        {geometry(0, cull_back), pipe_sync(), render_mode(surface_in_fog), primitive_colour(0xFFFFFFFF), lit_texture};
    block.put(prop_model_place(PropModel::pane), 16, pane);
}

} // namespace

/// Whoever draws these chooses their colour.
static Commands plain(ModelBlock& block, const Solid& solid) {
    // The paints of the parts are left out on purpose: only triangles go into the commands, and
    // the colour set before the call holds for all of them.
    Commands commands;
    for (const Solid::Part& part : solid.parts) block.draw(commands, part.triangles);
    return commands;
}
/// The same, but it needs no light: its edges and its tip are nearly white.
static Commands shining_gem(ModelBlock& block) {
    using namespace gfx;
    Solid gem;
    gem.turned(black, {{0, 34}, {17, 60}, {17, 68}, {0, 94}}, 6);
    // The result is (environment - primitive) * shade + primitive: a dark corner shows the
    // primitive colour and a white one the environment's. At 235 it is 92 percent of the way
    // there.
    constexpr Mix whiter{environment, primitive, shade, primitive}, cover{zero, zero, zero, primitive};
    // Light has to be off, or the bytes that are set below as greys would be read as normals.
    Commands commands{pipe_sync(), combine(whiter, cover, unchanged, unchanged), geometry(lit, 0)};
    // The loop may walk through a temporary here: binding to its member keeps the whole solid
    // alive until the end.
    for (Solid::Part& part : upright(gem).parts) {
        for (ModelTriangle& triangle : part.triangles)
            for (ModelCorner& corner : triangle) {
                // Corners lie at only four heights: the tip at 94 gets 235, the upper edge at 68
                // gets 120, the lower edge at 60 gets 30, and the bottom at 34 gets 90.
                const u8 white = corner.place.y > 90 ? 235 : corner.place.y > 64 ? 120 : corner.place.y > 50 ? 30 : 90;
                corner.colour = {white, white, white, 255};
            }
        block.draw(commands, part.triangles);
    }
    commands += {pipe_sync(), geometry(0, lit)};
    return commands;
}

Bytes props_block() {
    // The block begins with a slot of 16 bytes for each number. These must stay out of the free
    // range, or vertices could land on lists that are yet to be put. Longer lists go on in the
    // free part.
    constexpr u32 lists = PropPart::count * 16;
    ModelBlock block({props_block_start, props_block_start + props_block_size},
                     {{props_block_start + lists, props_block_start + props_block_size}});
    // Every solid is merged here, so builders may use add() without care for the number of parts.
    const auto put = [&](int number, const Solid& solid) { block.put(prop_model_place(number), 16, merged(solid)); };
    put(PropModel::crate, crate());
    put(PropModel::planks, planks());
    put(PropModel::machine, machine());
    put(PropModel::scrap, scrap());
    put(PropModel::jar, jar());
    put(PropModel::sherds, sherds());
    put_pane(block);
    put(PropModel::lift, lift_on_cage());
    put(PropModel::switch_box, switch_box());
    put(PropModel::bundle, bundle());
    put(PropModel::rounds, rounds());
    put(PropModel::turret, turret());
    put(PropModel::hole, hole());
    put(PropModel::grille, grille());
    put(PropModel::bird, bird_body());
    put(PropModel::bird + 1, bird_wings());
    put(PropModel::bird + 2, bird_tail());
    // The cradle's ten parts have numbers in a row, in the order of cradle_part(). They and the
    // platform are lit along z, but from opposite ways.
    for (int part = 0; part < 10; ++part) put(PropModel::cradle + part, lit_along_z(cradle_part(part), 90));
    put(PropModel::platform, lit_along_z(lift(), -90));
    for (const int token : {PropModel::restless_token, PropModel::changing_token, PropModel::token})
        block.put(prop_model_place(token), 16, shining_gem(block));

    for (int leaf = 0; leaf < 2; ++leaf) {
        // Each leaf has two lists, one per side. The second side of leaf 0 calls the first side of
        // leaf 1, which covers z from 0 to 110; the half turn brings it to -110 to 0, just where
        // leaf 0 lies. That list is put only in the next round, which is fine because a call needs
        // just its address.
        put(PropPart::door_first_side + leaf, door(leaf == 1));
        block.put(prop_model_place(PropPart::door_second_side + leaf), 16,
                  turned_round(block, prop_model_place(PropPart::door_first_side + 1 - leaf)));
    }
    Solid plank, plate;
    plank.box(oak, {-14, -2, -4}, {14, 2, 4});
    plate.box(iron, {-9, -1, -9}, {9, 1, 9});
    put(PropPart::plank, plank);
    put(PropPart::plate, plate);
    Solid sherd;
    const std::vector<Point> curve{{-6, -5, 0}, {6, -5, 0}, {4, 6, 2}, {-5, 5, 2}};
    sherd.face(clay, curve);
    sherd.face(dark_clay, {curve.rbegin(), curve.rend()});
    put(PropPart::sherd, sherd);
    block.put(prop_model_place(PropPart::glass_piece), 16, glass_triangle(block, 16));
    block.put(prop_model_place(PropPart::glass_shard), 16, glass_triangle(block, 6));
    // Addresses within the block hold for its unpacked bytes, so packing has to be the last step.
    return compress(block.bytes());
}

Bytes dropped_item_block() {
    // The first 0x100 bytes are for the list, and the other 0x400 are free for vertices. Unlike
    // the props, this block is returned unpacked.
    constexpr u32 start = dropped_item_model.address, room = 0x100, size = 0x500;
    ModelBlock block({start, start + size}, {{start + room, start + size}});
    Solid pouch;
    // The profile starts at radius 12, so the pouch is open below, where it lies on the ground.
    pouch.turned(cloth, {{12, 0}, {9, 8}, {3, 13}}, 6);
    pouch.turned(red, {{3, 13}, {6, 17}}, 6);
    block.put(dropped_item_model, room, upright(pouch));
    return block.bytes();
}

// --- what every stage has --------------------------------------------------------------------------------------------

namespace {

void put_float(Bytes& bytes, size_t at, float value) {
    // Written high byte first, as the console reads it, whatever the order of the machine that
    // builds: 1.0 becomes 3F 80 00 00.
    const u32 word = std::bit_cast<u32>(value);
    for (size_t i = 0; i < 4; ++i) bytes[at + i] = u8(word >> (24 - 8 * i));
}

/// How pieces lie and fly. The first one of each kind is the wreck, which stays where it is.
void put_piece_numbers(ModelBlock& block) {
    // The seed is fixed and the standard defines what this generator gives, so each build gets the
    // same numbers. They are drawn in the order of the calls below: an added, dropped or moved
    // call changes all that follow.
    std::mt19937 random(7);
    // Uses 24 bits, which a float holds exactly, for a share from 0 to just below 1. The
    // standard's distributions may differ from one library to the next.
    const auto any = [&](float from, float to) { return from + (to - from) * float(random() >> 8) / float(1 << 24); };
    Bytes bytes(sizeof(PieceNumbers));
    const auto vectors = [&](size_t at, int count, Point low, Point high) {
        // Starts at 1, so the first entry keeps its zeros. The index on x below relies on Point
        // having x, y and z side by side.
        for (int i = 1; i < count; ++i)
            for (size_t axis = 0; axis < 3; ++axis)
                put_float(bytes, at + 12 * size_t(i) + 4 * axis, any((&low.x)[axis], (&high.x)[axis]));
    };
    const auto halves = [&](size_t at, std::initializer_list<std::pair<float, float>> ranges) {
        for (const auto& [from, to] : ranges) {
            // The fraction is cut off, and the whole number is stored in two bytes, high one
            // first.
            const s16 value = s16(any(from, to));
            bytes[at++] = u8(value >> 8), bytes[at++] = u8(value);
        }
    };
    const auto turns = [&](size_t at, int count) {
        for (int i = 1; i < count; ++i) put_float(bytes, at + 4 * size_t(i), any(0, 6.28f));
    };
    constexpr Point spin{0.25f, 0.25f, 0.25f};
    // The tables follow each other without gaps: 18 places of 12 bytes end at 0x0D8, and 18 turns
    // of 4 bytes at 0x120. The last one ends at 0x580. A changed count would shift every address
    // after it.
    vectors(0x000, 18, {-34, 6, -34}, {34, 74, 34});
    turns(0x0D8, 18);
    vectors(0x120, 18, {-5, 5, -5}, {5, 12, 5});
    vectors(0x1F8, 18, spin * -1, spin);
    for (size_t i = 1; i < 8; ++i) halves(0x2D0 + 6 * i, {{-70, 70}, {10, 150}, {-50, 50}});
    turns(0x300, 16);
    // Here are two turns for each of 8 pieces, and turns() leaves out only the first number. The
    // wreck's second one is set back to zero afterwards.
    put_float(bytes, 0x304, 0); // of the wreck
    vectors(0x340, 8, {-8, 7, -8}, {8, 15, 8});
    for (size_t i = 1; i < 15; ++i) halves(0x3A0 + 4 * i, {{-15, 15}, {5, 55}});
    turns(0x3DC, 15);
    vectors(0x418, 15, {-4, 3, -4}, {4, 8, 4});
    vectors(0x4CC, 15, spin * -1, spin);
    block.put_bytes(piece_numbers_place, bytes);
}

/// The bird crosses the moon behind the keep, comes down to the yard in a wide curve and is gone over its gate
/// after twenty seconds.
void put_flight_path(ModelBlock& block) {
    constexpr std::array<float, 8> times{0, 75, 150, 215, 270, 325, 420, 600};
    constexpr std::array<std::array<float, 8>, 6> tracks{{{0, 0, 0.1f, 0.2f, 0.2f, -0.1f, -0.4f, -0.3f},
                                                          {1.6f, 1.6f, 1.9f, 2.8f, 3.6f, 3.8f, 3.4f, 3.4f},
                                                          {0, 0, 0.3f, 0.5f, 0.4f, 0.1f, 0, 0},
                                                          {3040, 4270, 5500, 6000, 5800, 5150, 4600, 3500},
                                                          {1040, 1090, 950, 700, 420, 300, 1500, 3500},
                                                          {6800, 6800, 6600, 5900, 5200, 4600, 2200, -2500}}};
    Bytes path(sizeof(FlightPath));
    for (size_t track = 0; track < tracks.size(); ++track) {
        Bytes keys(times.size() * 16);
        for (size_t i = 0; i < times.size(); ++i) {
            const size_t before = i == 0 ? 0 : i - 1, after = std::min(i + 1, times.size() - 1);
            // The slope at a key is that of the line between its neighbours; the first and last
            // key use themselves for the one they lack. On the fourth track, the second key gets
            // (5500 - 3040) / (150 - 0) = 16.4. Times have to grow from key to key, or this
            // divides by zero.
            const float slope = (tracks[track][after] - tracks[track][before]) / (times[after] - times[before]);
            put_float(keys, 16 * i, times[i]);
            put_float(keys, 16 * i + 4, tracks[track][i]);
            put_float(keys, 16 * i + 8, slope);
            put_float(keys, 16 * i + 12, slope);
        }
        // The path holds only addresses, one of 4 bytes for each of the six tracks, and from byte
        // 24 on their numbers of keys. The keys themselves go wherever the block has room, so they
        // must be added before the path is written.
        const u32 place = block.add(keys);
        for (size_t i = 0; i < 4; ++i) path[4 * track + i] = u8(place >> (24 - 8 * i));
        path[24 + track] = u8(times.size());
    }
    block.put_bytes(flight_path_place, path);
}

} // namespace

void prop_models_of_all_stages(ModelBlock& block) {
    Solid arrow;
    // Lit from above and below, so it has no flat end.
    arrow.turned(black, {{0, -34}, {5, -24}, {5, 2}, {14, -2}, {0, 36}}, 6);
    // The black isn't used: plain() leaves the colour to the caller.
    block.put(arrow_model, 816, plain(block, arrow));
    put_piece_numbers(block);
    put_flight_path(block);
    // Only a call into the block of props, so that block must be loaded whenever this is drawn.
    block.put(turret_model, 0x4800 - 0x4440, {gfx::call(prop_model_place(PropModel::turret))});
    Solid lamp;
    lamp.box(dark_iron, {-8, -5, -6}, {8, 5, 8});
    // The brass ring widens from its front at z = -10 to the front of the box at -6.
    lamp.turned(brass, {{0, -10}, {4, -10}, {6, -6}}, 6);
    block.put(beam_lamp_model, 0x2D0, lamp);
}

} // namespace cartridge
