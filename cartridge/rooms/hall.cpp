/// The great hall: arches on round pillars, a fire, candles, and the moon in the high windows. Behind it, the chambers.
#include "cartridge/maps/maps.hpp"
#include "cartridge/rooms/rooms.hpp"

namespace cartridge {
namespace {

// Builds a single model from a map plan, which gives the floors, walls and ceilings, and from
// furnishings that the functions below add to it at fixed places in plan coordinates. These
// numbers aren't read from the plan, so moving a wall on the map means moving them here too.
// Height is y and z runs down the plan, so left has the larger x.
constexpr Point down_plan{0, 0, 1}, up_plan{0, 0, -1}, to_left{1, 0, 0}, to_right{-1, 0, 0}, up{0, 1, 0};

constexpr float left = 6000, right = 4000, near = 4300, far = 5700, ceiling = 600;

void put_arcades(RoomModel& model) {
    constexpr float spring = 380, thickness = 44;
    constexpr float rows[]{near, 4700, 5200, far};
    for (const float x : {4700.0f, 5300.0f}) {
        // Four rows make three spans, of 400, 500 and 500. The bound on i + 1 keeps the last index
        // inside the array.
        for (size_t i = 0; i + 1 < std::size(rows); ++i)
            put_arch(model, Surface::warm_masonry, {x, 0, rows[i]}, {x, 0, rows[i + 1]}, spring, ceiling, thickness);
        put_corbel(model, Surface::warm_masonry, {x, spring + 12, near}, down_plan);
        put_corbel(model, Surface::warm_masonry, {x, spring + 12, far}, up_plan);
        // Pillars stand only at the inner rows, as corbels carry the ends at the walls. Their
        // tops, at 400, overlap the spring of the arches by 20.
        for (const float z : {4700.0f, 5200.0f}) put_column(model, Surface::warm_masonry, {x, 0, z}, 34, spring + 20);
    }
    for (const float z : {4700.0f, 5200.0f})
        put_arch(model, Surface::warm_masonry, {4700, 0, z}, {5300, 0, z}, spring, ceiling, thickness);
    // Seven beams, from 4400 to 5600. `right` belongs to the low corner because it is the smaller
    // x.
    for (float z = near + 100; z < far; z += 200)
        put_beam(model, Surface::beams, {right, ceiling - 24, z - 12}, {left, ceiling, z + 12});
}

void put_hall(RoomModel& model) {
    put_arcades(model);
    put_chandelier(model, {5000, 400, 4950}, 110, ceiling, 620);
    put_fireplace(model, {left, 0, 5450}, to_right);

    for (const float z : {4500.0f, 4800.0f, 5100.0f})
        put_window(model, {.place = {left, 290, z}, .facing = to_right, .width = 110, .height = 240, .lit = false});
    for (const float x : {4500.0f, 5500.0f})
        put_window(model, {.place = {x, 290, near}, .facing = down_plan, .width = 110, .height = 240, .lit = false});
    // The moon lies on the floor before the windows.
    for (const float z : {4560.0f, 4860.0f, 5160.0f})
        model.haze({5660, 2, z}, to_left * 210, down_plan * 100, {120, 150, 240, 110}, 8);

    // The order of the two edges tells which side is seen: z cross x points up here, and for the
    // banners -x cross y points up the plan, into the hall. Lying 1 above the floor keeps the
    // carpet out of its plane.
    model.face(Surface::carpet, {4910, 1, near}, down_plan * (far - near), to_left * 180, 350);
    for (const float x : {4590.0f, 5180.0f, 5520.0f})
        model.face(Surface::banner, {x + 40, 260, far - 3}, to_right * 80, up * 240, 250);
    for (const float x : {4780.0f, 5220.0f}) put_lantern(model, {x, lantern_height, near}, down_plan, 340);
    for (const float x : {4380.0f, 5120.0f}) put_lantern(model, {x, lantern_height, far}, up_plan, 340);
    put_lantern(model, {right, 380, 4700}, to_left, 320);
}

void put_chambers(RoomModel& model) {
    constexpr float start = 5720, end = 6720, height = 320;
    // The undersides are at 298, which leaves 52 above the low lanterns.
    for (float x = right + 200; x < left; x += 320)
        put_beam(model, Surface::beams, {x - 12, height - 22, start}, {x + 12, height, end});
    for (const float x : {4400.0f, 5000.0f, 5500.0f})
        put_window(model, {.place = {x, 110, end}, .facing = up_plan, .width = 100, .height = 170, .lit = false});
    for (const float x : {4700.0f, 5250.0f}) {
        put_shelves(model, {x, 0, end}, up_plan, 180, 200);
        // Shifted by 140 to hang between window and shelves: 4560 lies between 4400 and 4700.
        put_lantern(model, {x - 140, low_lantern_height, end}, up_plan, 380);
    }
    put_lantern(model, {left, low_lantern_height, 6450}, to_right, 380);
    put_lantern(model, {left, low_lantern_height, 6200}, to_right, 380); // over the switch
    put_lantern(model, {right, low_lantern_height, 5950}, to_left, 380);
    model.face(Surface::carpet, {4800, 1, 6000}, down_plan * 500, to_left * 400, 500);

    // The trapdoor to the cellar: a dark hole in a frame, its lid at the wall, and the ends of a ladder.
    constexpr float l = 5940, r = 5780, n = 6570, f = 6700, rim = 12;
    // The floor isn't cut; this dark face lies just above it.
    model.glowing(Surface::iron, {{r, 1, n}, {r, 1, f}, {l, 1, f}, {l, 1, n}}, {10, 8, 12, 255});
    put_box(model, Surface::beams, Surface::beams, {r - rim, 0, n - rim}, {l + rim, 7, n});
    put_box(model, Surface::beams, Surface::beams, {r - rim, 0, n}, {r, 7, f});
    put_box(model, Surface::beams, Surface::beams, {l, 0, n}, {l + rim, 7, f});
    // The lid closes the frame's fourth side. It stands 130 high, as much as the hole is deep from
    // n to f.
    put_box(model, Surface::planks, Surface::planks, {r, 0, f}, {l, 130, end});
    for (const float x : {5825.0f, 5885.0f})
        put_box(model, Surface::planks, Surface::planks, {x, 0, f - 16}, {x + 8, 60, f - 8});
}

} // namespace

RoomModels hall_room() {
    const MapPlan plan = map_plan(16);
    RoomModel model(light_of(plan, 0));
    // The area stays -1, so hall and chambers are both shown, under the light of area 0.
    show_plan(model, plan, {.walls = Surface::warm_masonry, .floors = Surface::flagstones, .grain = 200});
    put_hall(model);
    put_chambers(model);
    return {model};
}

} // namespace cartridge
