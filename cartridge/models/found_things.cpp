/// What the player has found, as it turns behind the pause screen's page: y is up, and the middle lies at 0.
#include "cartridge/models/menu_scenes.hpp"
#include "cartridge/models/model_block.hpp"

namespace cartridge {
namespace {

constexpr Solid::Paint iron = 0x48506C, steel = 0x7C88A4, brass = 0xE0A848, walnut = 0x84502C, red_lacquer = 0xB03028,
                       glass = 0xFFF0B0, paper = 0xE8DCC0;

void charge(Solid& solid) {
    // The points lie 30 degrees apart on a circle of radius 9, as 9 sin 30 = 4.5 and 9 cos 30 =
    // 7.8. They run from -9 to 9 in z, so the ball's faces look outwards.
    solid.turned(iron, {{0, -9}, {4.5f, -7.8f}, {7.8f, -4.5f}, {9, 0}, {7.8f, 4.5f}, {4.5f, 7.8f}, {0, 9}}, 12);
    solid.turned(brass, {{8.7f, -1.4f}, {9.4f, -1.4f}, {9.4f, 1.4f}, {8.7f, 1.4f}}, 12);
    solid.box(brass, {-2.4f, 8, -2.4f}, {2.4f, 10.6f, 2.4f});
    solid.box(paper, {-0.6f, 10.6f, -0.6f}, {0.6f, 14, 0.6f}); // the fuse
    solid.box(red_lacquer, {-0.9f, 14, -0.9f}, {0.9f, 15.2f, 0.9f});
}

void lamp(Solid& solid) {
    solid.box(steel, {-6, -11, -6}, {6, -8.6f, 6});
    solid.box(glass, {-4, -8.6f, -4}, {4, 4, 4});
    for (const float x : {-5.4f, 4.2f})
        for (const float z : {-5.4f, 4.2f}) solid.box(brass, {x, -8.6f, z}, {x + 1.2f, 4, z + 1.2f});
    solid.box(steel, {-6.4f, 4, -6.4f}, {6.4f, 5.6f, 6.4f});
    solid.box(steel, {-4, 5.6f, -4}, {4, 8, 4});
    solid.turned(brass, {{2, -0.5f}, {3.2f, -0.5f}, {3.2f, 0.5f}, {2, 0.5f}, {2, -0.5f}}, 10, {0, 10.6f, 0});
}

/// A dial on a handle.
void detector(Solid& solid) {
    solid.box(walnut, {-1.7f, -14, -1.7f}, {1.7f, -4, 1.7f});
    // Back, side and front rim of the case. The paper lies at 1.6, which is 0.4 behind the rim,
    // and its profile runs inwards at one z, so that it faces ahead.
    solid.turned(brass, {{0, -2}, {8, -2}, {8, 2}, {6.6f, 2}}, 14, {0, 4, 0});
    solid.turned(paper, {{6.6f, 1.6f}, {0, 1.6f}}, 14, {0, 4, 0});
    solid.box(red_lacquer, {-0.5f, 3, 1.6f}, {0.5f, 9.4f, 2.2f});
    for (const float x : {-9.6f, 8.2f}) solid.box(steel, {x, 0, -1}, {x + 1.4f, 12, 1}); // its ears
}

void key(Solid& solid) {
    // The profile ends where it began: that last step, going back in z, gives the ring its inner
    // wall.
    solid.turned(brass, {{3, -1.1f}, {6, -1.1f}, {6, 1.1f}, {3, 1.1f}, {3, -1.1f}}, 12, {0, 8, 0});
    solid.box(brass, {-1.1f, -13, -1.1f}, {1.1f, 2.6f, 1.1f});
    solid.box(brass, {1.1f, -13, -0.8f}, {5.6f, -10.6f, 0.8f});
    solid.box(brass, {1.1f, -8.8f, -0.8f}, {4.4f, -6.6f, 0.8f});
}

} // namespace

Bytes found_things() {
    constexpr u32 start = list_of_thing(0).address, end = start + 0xA000, room = 16;
    // The index is the thing's number in list_of_thing, so there has to be a builder for each
    // number below found_thing_count. Things 3 and 4 share the key.
    constexpr void (*builders[])(Solid&){charge, lamp, detector, key, key};
    // Free room begins behind the five lists of 16 bytes, at start + 80; the matrix, vertices and
    // longer lists go there.
    ModelBlock block({start, end}, {{list_of_thing(found_thing_count).address, end}});
    for (u32 thing = 0; thing < found_thing_count; ++thing) {
        Solid solid;
        builders[thing](solid);
        block.put_fine(list_of_thing(thing), room, solid);
    }
    return block.bytes();
}

} // namespace cartridge
