/// Weapons, what they drop and what is mounted on them: blued steel, brass and walnut, with the clockwork showing.
///
/// They are drawn here as one sees them from the right: z ahead, y up, the hand's joint at 0.
#include "cartridge/models/hand_weapons.hpp"
#include "cartridge/models/model_block.hpp"

#include "game/weapons/hand/attachments.hpp"
#include "game/weapons/hand/casings.hpp"

#include <cmath>
#include <numbers>

namespace cartridge {

using namespace game;

namespace {

constexpr Solid::Paint steel = 0x5C6C8C, dark_steel = 0x343C50, brass = 0xE0A848, old_brass = 0xA87830,
                       walnut = 0x84502C, dark_walnut = 0x683418, leather = 0x40302C, hole = 0x101014,
                       red_lacquer = 0xB03028, glass = 0xFFF4C0;
using Outline = std::vector<std::array<float, 2>>;

/// A wheel that shows on both sides, with its axle.
void wheel(Solid& solid, float z, float y, float radius, float half_width) {
    // Corners go from ahead towards up, the way round that plate needs for its faces to look
    // outwards. The half step lays flat sides at the top and bottom. With eight corners the rim
    // turns by 45 degrees at each, cosine 0.71, so plate's limit of 0.64 lets it shade as round.
    Outline rim;
    constexpr int teeth = 8;
    for (int i = 0; i < teeth; ++i) {
        const float angle = (float(i) + 0.5f) * 2 * std::numbers::pi_v<float> / teeth;
        rim.push_back({z + radius * std::cos(angle), y + radius * std::sin(angle)});
    }
    solid.plate(brass, rim, half_width, 0.35f);
    const float axle = radius * 0.3f;
    solid.box(dark_steel, {-half_width - 0.3f, y - axle, z - axle}, {half_width + 0.3f, y + axle, z + axle});
}

void trigger(Solid& solid, float z, float y) {
    solid.plate(brass, {{z, y - 2.9f}, {z + 4.4f, y - 2.9f}, {z + 4.4f, y - 2.3f}, {z, y - 2.3f}}, 0.5f, 0.1f);
    solid.plate(brass, {{z + 4.4f, y - 2.9f}, {z + 5.2f, y}, {z + 4.4f, y}, {z + 3.9f, y - 2.4f}}, 0.5f, 0.1f);
    solid.plate(dark_steel, {{z + 1.6f, y - 2}, {z + 2.3f, y - 1.8f}, {z + 2.2f, y}, {z + 1.2f, y}}, 0.3f, 0.05f);
}

/// From the muzzle's face one looks into it.
void muzzle(Solid& solid, Solid::Paint paint, float y, float z, float radius) {
    solid.turned(paint, {{radius, z - 1.6f}, {radius, z}, {radius * 0.55f, z}}, 8, {0, y, 0});
    solid.turned(hole, {{radius * 0.55f, z - 0.1f}, {0, z - 0.1f}}, 8, {0, y, 0});
}

// --- weapons ---------------------------------------------------------------------------------------------------------

void pistol_grip(Solid& solid, Solid::Paint grip) {
    solid.plate(grip, {{3.4f, -7.4f}, {7.6f, -8}, {9.6f, 1.6f}, {5, 2}}, 1.5f, 0.5f);
    solid.plate(brass, {{3, -8.2f}, {7.8f, -8.8f}, {7.8f, -7.9f}, {3.2f, -7.3f}}, 1.7f, 0.2f);
}

// The slide is a list of its own that can move against the body, yet both are drawn about the same
// origin, as weapon_scenes gives this weapon no offset for its moving part. The slide reaches down
// to 3.5, a little into the frame that ends at 3.6, so that no gap shows between them.
void hand_gun(Solid& body, Solid& slide) {
    pistol_grip(body, walnut);
    body.plate(steel, {{3.6f, 1.4f}, {20, 1.4f}, {21.5f, 2.4f}, {21.5f, 3.6f}, {3.2f, 3.6f}}, 1.35f);
    trigger(body, 9.6f, 1.5f);
    wheel(body, 15.4f, 2.5f, 1.5f, 1.75f);
    muzzle(body, brass, 5, 25, 1.1f);

    slide.plate(steel, {{3, 3.5f}, {23.4f, 3.5f}, {23.4f, 6}, {22, 6.7f}, {4, 6.7f}, {3, 6}}, 1.5f, 0.45f);
    // put_fine rounds to sixteenths: the half widths 1.5, 1.58 and 1.62 of slide, port and grooves
    // become 24, 25 and 26. Layers that round to the same number would lie in one plane and fight
    // for the depth.
    slide.plate(old_brass, {{10, 4.2f}, {14.5f, 4.2f}, {14.5f, 5.6f}, {10, 5.6f}}, 1.58f, 0.1f); // the port
    for (const float z : {4.2f, 5.6f}) // for the other hand's fingers
        slide.plate(dark_steel, {{z, 4}, {z + 0.6f, 4}, {z + 0.6f, 6.2f}, {z, 6.2f}}, 1.62f, 0.1f);
}

void quiet_gun(Solid& body, Solid& slide) {
    pistol_grip(body, leather);
    body.plate(dark_steel, {{3.6f, 1.4f}, {15, 1.4f}, {15, 3.6f}, {3.2f, 3.6f}}, 1.2f);
    trigger(body, 9.2f, 1.5f);
    body.turned(dark_steel, {{0, 14.6f}, {1.9f, 14.6f}, {1.9f, 25.4f}}, 8, {0, 5, 0});
    for (const float z : {16.0f, 23.6f}) body.turned(brass, {{2.05f, z}, {2.05f, z + 0.8f}}, 8, {0, 5, 0});
    muzzle(body, dark_steel, 5, 26.6f, 1.6f);
    slide.plate(steel, {{3, 3.5f}, {14.8f, 3.5f}, {14.8f, 6.2f}, {4, 6.4f}, {3, 5.6f}}, 1.35f, 0.4f);
}

void repeater(Solid& body, Solid& magazine) {
    body.plate(walnut, {{3.2f, -7}, {7, -7.6f}, {9, 4}, {4.6f, 4}}, 1.6f, 0.5f);
    body.plate(walnut, {{-19, 2.4f}, {-17, 2}, {1, 5.4f}, {1, 9}, {-19, 8.6f}}, 1.7f, 0.5f);
    body.plate(brass, {{-20, 2}, {-18.9f, 2}, {-18.9f, 9}, {-20, 9}}, 1.9f, 0.3f);
    body.plate(steel, {{0.5f, 4}, {29, 4}, {31, 6}, {31, 9.4f}, {29, 10.6f}, {2, 10.6f}, {0.5f, 9}}, 2.2f, 0.6f);
    trigger(body, 8.6f, 4);
    wheel(body, 11, 7.4f, 2.3f, 2.7f);
    wheel(body, 15.8f, 6.4f, 1.5f, 2.6f);
    body.turned(dark_steel, {{1.2f, 30}, {1.2f, 58.5f}}, 8, {0, 8, 0});
    for (const float z : {33.0f, 37.0f, 41.0f, 45.0f}) // they cool it
        body.turned(brass, {{1.2f, z}, {2.3f, z + 0.3f}, {2.3f, z + 1.7f}}, 8, {0, 8, 0});
    body.plate(walnut, {{31, 3.4f}, {46, 4}, {46, 6.6f}, {31, 6.6f}}, 1.5f, 0.5f);
    muzzle(body, brass, 8, 60, 1.9f);

    // Its own origin lies 7 ahead and 6 up.
    magazine.plate(brass, {{14.5f, -15}, {18.8f, -14}, {18, -1.6f}, {13.4f, -1.6f}}, 1.1f, 0.3f);
    magazine.plate(dark_steel, {{14, -16.2f}, {19.2f, -15}, {19, -13.8f}, {14.2f, -14.8f}}, 1.4f, 0.2f);
}

void scatter_gun(Solid& body, Solid& pump) {
    body.plate(walnut, {{3, -4.4f}, {6, -5.4f}, {9.5f, 4.4f}, {3, 5.6f}}, 1.5f, 0.5f);
    body.plate(walnut, {{-20, -0.6f}, {-18, -1}, {3.4f, 3.8f}, {3.4f, 8}, {-20, 6}}, 1.8f, 0.6f);
    body.plate(leather, {{-21.4f, -1}, {-19.9f, -1}, {-19.9f, 6.4f}, {-21.4f, 6.4f}}, 2, 0.3f);
    body.plate(old_brass, {{2.6f, 3.8f}, {25, 3}, {26, 4}, {26, 9.8f}, {5, 10}, {2.6f, 8.4f}}, 2.2f, 0.6f);
    body.plate(steel, {{12, 6.2f}, {20, 6.2f}, {20, 8.6f}, {12, 8.6f}}, 2.35f, 0.2f); // the port
    trigger(body, 9, 3.6f);
    wheel(body, 8, 6.6f, 1.8f, 2.6f);
    body.turned(steel, {{1.6f, 25}, {1.6f, 64}}, 8, {0, 8.4f, 0});
    body.turned(dark_steel, {{1.3f, 25}, {1.3f, 57}, {0, 57.6f}}, 8, {0, 5, 0});
    body.plate(brass, {{55, 3.6f}, {56.6f, 3.6f}, {56.6f, 10}, {55, 10}}, 1.8f, 0.3f);
    muzzle(body, brass, 8.4f, 65, 2);

    pump.plate(walnut, {{37, 2.6f}, {50, 2.6f}, {51, 3.6f}, {51, 6.4f}, {36, 6.4f}, {36, 3.6f}}, 2.1f, 0.6f);
    for (const float z : {39.0f, 43.0f, 47.0f})
        pump.plate(dark_walnut, {{z, 2.3f}, {z + 1.4f, 2.3f}, {z + 1.4f, 6.2f}, {z, 6.2f}}, 2.25f, 0.2f);
}

// The second solid stays empty, so weapons_block puts nothing for part 1. The parameter is there
// because Weapon::build has one type for all weapons.
void launcher(Solid& body, Solid&) {
    body.plate(walnut, {{3.4f, -6.4f}, {7.2f, -7}, {9, 7}, {4.6f, 7}}, 1.6f, 0.5f);
    trigger(body, 8.6f, 6);
    body.plate(walnut, {{28, -4}, {31.6f, -4}, {32.6f, 7}, {29, 7}}, 1.5f, 0.5f);
    const Point axis{0, 12, 0};
    body.turned(old_brass, {{7, -13}, {5.4f, -7}, {5.4f, 58}, {7.4f, 70}, {6.4f, 70}}, 10, axis);
    // This profile and the next run back in z, which turns their faces to the inside: one looks
    // into the bore from ahead and into the funnel from behind.
    body.turned(hole, {{6.4f, 70}, {4.6f, 58}, {0, 57}}, 10, axis);
    body.turned(hole, {{0, -9}, {7, -13}}, 10, axis);
    for (const float z : {-3.0f, 18.0f, 44.0f})
        body.turned(steel, {{5.4f, z}, {6.2f, z + 0.4f}, {6.2f, z + 4}}, 10, axis);
    body.plate(steel, {{18, 17.6f}, {27, 17.6f}, {27, 21.4f}, {25, 22.4f}, {18, 22.4f}}, 1.3f, 0.4f);
    // From 17.9 to 18.2 the glass pokes 0.1 out of the housing's rear face at 18, so it shows from
    // behind, where the hand is.
    body.plate(glass, {{17.9f, 19}, {18.2f, 19}, {18.2f, 21.4f}, {17.9f, 21.4f}}, 0.9f, 0.05f);
}

// Both lie across the hand, not along a barrel.
void pole(Solid& body, Solid&) {
    body.box(walnut, {-70, -1.5f, -1.5f}, {70, 1.5f, 1.5f});
    for (const float x : {-70.0f, -12.0f, 12.0f, 70.0f}) body.box(brass, {x - 2.5f, -2, -2}, {x + 2.5f, 2, 2});
}
void tool(Solid& body, Solid& jaw) {
    body.box(brass, {-1, -1, -4}, {1, 1, 14});
    jaw.box(steel, {-0.8f, 0.4f, 8}, {0.8f, 2, 18});
}

// --- what is mounted on them -----------------------------------------------------------------------------------------

/// Two posts that one looks between, and one ahead.
void sights(Solid& solid, float y, float rear, float front) {
    // The posts leave 1.2 free between them, from -0.6 to 0.6, and the front one is 0.6 wide. y is
    // the height of their base: 6.5 for the hand gun sinks them 0.2 into a slide that ends at 6.7.
    for (const float x : {-0.9f, 0.9f}) solid.box(dark_steel, {x - 0.3f, y, rear}, {x + 0.3f, y + 1, rear + 0.8f});
    solid.box(brass, {-0.3f, y, front}, {0.3f, y + 1, front + 0.8f});
}

void lamp(Solid& solid) {
    solid.turned(brass, {{0, -3.6f}, {1.3f, -3.2f}, {1.3f, 1.4f}, {2, 3}, {2, 4.2f}}, 8);
    solid.turned(glass, {{2, 4.1f}, {0, 4.4f}}, 8);
    solid.box(dark_steel, {-0.5f, 1, -1}, {0.5f, 4, 1}); // its holder
}

// --- what they drop --------------------------------------------------------------------------------------------------

void casing(Solid& solid, Solid::Paint hull, float radius, float length) {
    const float half = length / 2;
    solid.turned(brass, {{0, -half}, {radius * 1.15f, -half}, {radius * 1.15f, 0.6f - half}, {radius, 0.6f - half}}, 6);
    solid.turned(hull, {{radius, 0.6f - half}, {radius, half}}, 6);
    solid.turned(hole, {{radius, half}, {0, half - 0.4f}}, 6);
}

/// The game's models have x to the right and y downwards.
Solid turned_over(Solid solid) {
    // Normals come from normal_bytes and stay within -127 and 127, so the opposite fits a signed
    // byte.
    const auto opposite = [](u8 axis) { return u8(-s8(axis)); };
    for (Solid::Part& part : solid.parts) {
        for (ModelTriangle& triangle : part.triangles) {
            for (ModelCorner& corner : triangle) {
                // With both x and y negated this is half a turn about z, not a mirror image: the
                // corners keep their way round, and culling still removes the right faces. The
                // normals have to turn along, or light would fall from the wrong side.
                corner.place = {-corner.place.x, -corner.place.y, corner.place.z};
                corner.colour = {opposite(corner.colour[0]), opposite(corner.colour[1]), corner.colour[2], 255};
            }
        }
    }
    return solid;
}

/// What the game calls by an address among the models of all stages.
struct Thing {
    Ptr<DisplayCommand> place;
    void (*build)(Solid& solid);
};
// An entry's index is its slot in body_of, which weapons_block uses to put the model and
// hand_weapon_models to call it. The order is free as long as both go by this table.
constexpr Thing things[]{
    {hand_gun_sights, [](Solid& solid) { sights(solid, 6.5f, 0, 17.5f); }},
    {long_gun_sights, [](Solid& solid) { sights(solid, 0, 0, 14); }},
    {lamp_model, lamp},
    {casing_model, [](Solid& solid) { casing(solid, old_brass, 0.75f, 3.2f); }},
    {thick_casing_model, [](Solid& solid) { casing(solid, red_lacquer, 1.2f, 6); }},
    {magazine_model,
     [](Solid& solid) { // falls in the frame of the hand, where x lies ahead
         solid.box(steel, {-1.8f, 0, -1}, {1.8f, 10, 1});
         solid.box(brass, {-2.1f, 10, -1.2f}, {2.1f, 10.8f, 1.2f});
     }},
};
// The slots lie behind those of the weapons: seven models with two parts of 16 bytes take 224
// bytes, so thing 0 is at 0x802A4AE0, and the free room behind six things starts at 0x802A4B40.
constexpr Ptr<DisplayCommand> body_of(size_t thing) { return weapon_model(WeaponModel::count, 0) + s32(thing) * 2; }

} // namespace

Bytes weapons_block() {
    constexpr u32 start = weapons_block_start, end = start + weapons_block_size, room = 16;
    ModelBlock block({start, end}, {{body_of(std::size(things)).address, end}});
    struct Weapon {
        WeaponModel model;
        void (*build)(Solid& body, Solid& moving);
    };
    constexpr Weapon weapons[]{
        {WeaponModel::hand_gun, hand_gun},   {WeaponModel::repeater, repeater}, {WeaponModel::scatter_gun, scatter_gun},
        {WeaponModel::quiet_gun, quiet_gun}, {WeaponModel::launcher, launcher}, {WeaponModel::pole, pole},
        {WeaponModel::tool, tool},
    };
    for (const Weapon& weapon : weapons) {
        Solid parts[2];
        weapon.build(parts[0], parts[1]);
        // A place that is skipped keeps the end commands that ModelBlock fills it with, so a list
        // that calls part 1 of the launcher just returns.
        for (const int part : {0, 1})
            if (!parts[part].parts.empty())
                block.put_fine(weapon_model(weapon.model, part), room, turned_over(parts[part]));
    }
    for (size_t i = 0; i < std::size(things); ++i) {
        Solid solid;
        things[i].build(solid);
        block.put_fine(body_of(i), room, turned_over(solid));
    }
    return block.bytes();
}

void hand_weapon_models(ModelBlock& block) {
    // Sixteen bytes hold the call and its end, so nothing goes to this block's free room. The
    // calls lead into weapons_block, which has to be in memory when they are drawn.
    for (size_t i = 0; i < std::size(things); ++i) block.put(things[i].place, 16, {gfx::call(body_of(i))});
}

Bytes long_magazine_block() {
    constexpr u32 start = long_magazine_model.address, room = 2104;
    // The first 400 bytes are for the list, the rest for the matrix and vertices. Two boxes in two
    // paints make 24 commands and an end, 200 bytes, so the list stays in place; the matrix and 48
    // vertices take 64 + 768 of the other 1704.
    ModelBlock block({start, start + room}, {{start + 400, start + room}});
    Solid magazine;
    // Put without turned_over: the shape already runs to negative y, where turned_over takes
    // magazine_model.
    magazine.box(brass, {-2.3f, -13, -1.1f}, {2.3f, 0, 1.1f});
    magazine.box(dark_steel, {-2.7f, -14, -1.4f}, {2.7f, -13, 1.4f});
    block.put_fine(long_magazine_model, 400, magazine);
    return block.bytes();
}

} // namespace cartridge
