/// All other rooms: simple ones, each with what makes it a place.
#include "cartridge/maps/maps.hpp"
#include "cartridge/rooms/rooms.hpp"

namespace cartridge {

// x grows to the left and z down the plan, so of two points the one with the smaller x lies
// further right. A face looks along its right edge crossed with its up edge: down_plan crossed
// with to_left gives up, as a carpet needs.
static constexpr Point down_plan{0, 0, 1}, up_plan{0, 0, -1}, to_left{1, 0, 0}, to_right{-1, 0, 0}, up{0, 1, 0};

RoomModels small_room_models() {
    const MapPlan plan = map_plan(1);
    RoomModel model(light_of(plan, 0));
    show_plan(model, plan, {.walls = Surface::warm_masonry, .floors = Surface::planks, .grain = 170});
    constexpr float right = 4500, left = 5500, near = 4500, far = 5500, ceiling = 320;
    // Beams at 4625, 4875, 5125 and 5375: half a step from either wall, a whole one between them.
    // They are 24 wide and hang from 296 to the ceiling.
    for (float x = right + 125; x < left; x += 250)
        put_beam(model, Surface::beams, {x - 12, ceiling - 24, near}, {x + 12, ceiling, far});
    put_fireplace(model, {5000, 0, far}, up_plan);
    put_window(model, {.place = {left, 110, 5000}, .facing = to_right, .width = 110, .height = 170, .lit = false});
    put_window(model, {.place = {right, 110, 5000}, .facing = to_left, .width = 110, .height = 170, .lit = false});
    put_shelves(model, {5320, 0, far}, up_plan, 200, 220);
    put_shelves(model, {4680, 0, far}, up_plan, 200, 220);
    for (const float x : {4560.0f, 4640.0f}) put_barrel(model, {x, 0, near + 20});
    put_lantern(model, {left, low_lantern_height, 4700}, to_right, 350);
    put_lantern(model, {right, low_lantern_height, 4700}, to_left, 350);
    // Covers x from 4800 to 5200 and z from 4950 to 5300. The height of 1 keeps it out of the
    // plane at 0, where faces of equal depth would flicker.
    model.face(Surface::carpet, {4800, 1, 4950}, down_plan * 350, to_left * 400, 200);
    return {model};
}

RoomModels cellar_room() {
    const MapPlan plan = map_plan(17);
    RoomModels models;
    for (const int area : {0, 9}) {
        RoomModel& model = models.emplace_back(light_of(plan, area));
        show_plan(model, plan,
                  {.walls = Surface::warm_masonry,
                   .floors = Surface::flagstones,
                   .ceilings = Surface::warm_masonry,
                   .grain = 420,
                   .area = area});
    }
    // Area 0 is the first model and area 9 the last. The reference is taken after the loop, as a
    // further emplace_back could move the models.
    RoomModel& vaults = models.front();
    // spring and ceiling count from the floor, not from zero: -300 + 190 = -110 and -300 + 320 =
    // 20.
    constexpr float floor = -300, spring = 190, ceiling = 320;
    // Round the middle of the first vault. None ends over its openings.
    const auto arch = [&](Point from, Point to) {
        put_arch(vaults, Surface::warm_masonry, from, to, spring, ceiling, 50);
    };
    // An arch runs from either column to the wall at z 4000, where a corbel bears the end that has
    // no column.
    for (const float x : {4900.0f, 5500.0f}) {
        put_column(vaults, Surface::warm_masonry, {x, floor, 4500}, 40, spring + 20);
        arch({x, floor, 4000}, {x, floor, 4500});
        put_corbel(vaults, Surface::warm_masonry, {x, floor + spring + 12, 4000}, down_plan);
    }
    arch({4900, floor, 4500}, {5500, floor, 4500});
    // The corners in which they meet, seen from outside.
    constexpr float half = 26;
    const Point high = up * (ceiling - spring);
    for (const float x : {4900.0f, 5500.0f}) {
        // The corner pieces are 52 wide, a little more than the 50 given to the arches. For the
        // column at 5500, right is 5474 and left 5526.
        const Point right{x - half, floor + spring, 4500 + half}, left = right + to_left * (2 * half);
        vaults.face(Surface::warm_masonry, right, left - right, high);
        // One face looks down the plan, the other away from the enclosed part: to the left at
        // 5500, to the right at 4900. The latter starts at the corner further up the plan, since
        // its right edge must run down the plan for the normal to point to the right.
        if (x > 5000) vaults.face(Surface::warm_masonry, left, up_plan * (2 * half), high);
        else vaults.face(Surface::warm_masonry, right + up_plan * (2 * half), down_plan * (2 * half), high);
    }
    for (const float x : {4460.0f, 4550.0f}) put_barrel(vaults, {x, floor, 4022}, 36, 100);
    for (const float z : {5300.0f, 5390.0f}) put_barrel(vaults, {4422, floor, z}, 36, 100);
    put_lantern(vaults, {4700, floor + low_lantern_height, 6020}, up_plan, 460); // over the lever
    put_way_up(vaults, {4500, floor, 6020}, down_plan);
    // A sill holds the water that rises in the well's vault.
    put_box(vaults, Surface::warm_masonry, Surface::flagstones, {5780, floor, 4390}, {5800, floor + 14, 4610});
    put_box(models.back(), Surface::warm_masonry, Surface::water, {6320, floor, 4420}, {6480, floor + 60, 4580});
    return models;
}

RoomModels tower_room() {
    const MapPlan plan = map_plan(52);
    RoomModel model(light_of(plan, 0));
    constexpr float storey = 280;
    show_plan(model, plan,
              {.walls = Surface::warm_masonry,
               .floors = Surface::flagstones,
               .grain = 280,
               .upper = {.start = storey, .surface = Surface::masonry}});
    // Both banners hang 3 before the walls at 5600, so as not to share their plane. The first
    // looks up the plan, the second to the right.
    for (const float floor : {0.0f, storey, 2 * storey}) {
        model.face(Surface::banner, {4830, floor + 50, 5597}, to_right * 90, up * 200);
        model.face(Surface::banner, {5597, floor + 50, 5240}, down_plan * 90, up * 200);
    }
    model.haze({5000, 2, 5470}, to_left * 90, down_plan * 130, {120, 150, 240, 130}, 8); // the moon before the window
    put_way_up(model, {5430, 2 * storey, 5600}, down_plan);
    // 110 above the floors at 0, 280 and 560. These heights are written out, like the chandelier's
    // 560 and 840, so they don't follow a change of storey.
    for (const float y : {110.0f, 390.0f, 670.0f}) {
        put_window(model, {.place = {5000, y, 5600}, .facing = up_plan, .width = 80, .height = 130, .lit = false});
        // Only 110 is less than storey, so the lowest window sits at z 5490 and the upper two at
        // 5100.
        const float beside_stairs = y < storey ? 5490 : 5100;
        put_window(model,
                   {.place = {4400, y, beside_stairs}, .facing = to_left, .width = 80, .height = 130, .lit = false});
        put_lantern(model, {4400, y + 100, 4650}, to_left, 420);
        put_lantern(model, {5600, y + 100, 5000}, to_right, 420);
    }
    put_chandelier(model, {4900, 560, 5150}, 90, 840, 600);
    return {model};
}

// --- under the sky ---------------------------------------------------------------------------------------------------

/// A place under the moon, with battlements on the walls of its rooms.
static RoomModel outdoors(const MapPlan& plan, int area, Surface floors, float grain = 280) {
    RoomModel model(light_of(plan, area));
    show_plan(model, plan, {.floors = floors, .grain = grain, .area = area});
    return model;
}

// The corners run up the plan's left side first and then round, with the inside on the right hand
// of whoever follows them. The walls of the yard and the corners in the eyrie are given in the
// same direction.
static void put_battlements_round(RoomModel& model, const Plot& plot, float height) {
    const float l = float(plot.left), t = float(plot.top), r = float(plot.right), b = float(plot.bottom);
    const Point corners[]{{l, height, b}, {l, height, t}, {r, height, t}, {r, height, b}};
    for (int i = 0; i < 4; ++i) put_battlements(model, Surface::masonry, corners[i], corners[(i + 1) % 4], 50);
}

RoomModels roof_room() {
    const MapPlan plan = map_plan(62);
    RoomModel model = outdoors(plan, 0, Surface::paving);
    put_night(model, {5000, 0, 5000}, {4300, 900, 7800}, 330);
    put_battlements_round(model, plan.floors.front().plot, 150);
    // The feet lie at -600, and the 600 added to the height keeps the tops where the table has
    // them: the first tower is 1300 high and ends at 700.
    for (const auto& [x, z, height] :
         {std::array{3650.0f, 3650.0f, 700.0f}, {6350.0f, 6350.0f, 820.0f}, {3650.0f, 6350.0f, 620.0f}})
        put_tower(model, {.foot = {x, -600, z}, .radius = 190, .height = height + 600, .roof = 420});
    for (const auto& [x, z] : {std::pair(4500.0f, 4500.0f), {5500.0f, 4500.0f}, {4500.0f, 5500.0f}, {5500.0f, 5500.0f}})
        put_lantern(model, {x, 170, z - 80}, up_plan, 380);
    return {model};
}

RoomModels cloister_room() {
    const MapPlan plan = map_plan(64);
    RoomModel model = outdoors(plan, 0, Surface::cobbles);
    put_night(model, {5000, 0, 5000}, {4130, 1420, 7480}, 270);
    put_battlements_round(model, plan.floors.front().plot, 400);
    for (const auto& [x, z] : {std::pair(3900.0f, 3900.0f), {6100.0f, 3900.0f}, {3900.0f, 6100.0f}, {6100.0f, 6100.0f}})
        put_tower(model, {.foot = {x, 0, z}, .radius = 170, .height = 680, .roof = 340, .sides = 6});
    // The middle window of either row glows. Comparing floats is exact here, since x comes
    // straight from the list.
    for (const float x : {4500.0f, 5000.0f, 5500.0f}) {
        put_window(model, {.place = {x, 170, 6000}, .facing = up_plan, .width = 90, .height = 170, .glow = x == 5000});
        put_window(model,
                   {.place = {x, 170, 4000}, .facing = down_plan, .width = 90, .height = 170, .glow = x == 5000});
    }
    put_lantern(model, {6000, lantern_height, 5000}, to_right);
    put_lantern(model, {4000, lantern_height, 5000}, to_left);
    return {model};
}

RoomModels eyrie_room() {
    const MapPlan plan = map_plan(80);
    RoomModels models;
    for (const int area : {0, 4}) models.push_back(outdoors(plan, area, Surface::paving));
    constexpr Point corners[]{{6600, 150, 3200}, {6600, 150, 1800}, {8400, 150, 1800}, {8400, 150, 3200}};
    // Three stretches for four corners: the side at z 3200 stays open.
    for (size_t i = 0; i < 3; ++i) put_battlements(models.front(), Surface::masonry, corners[i], corners[i + 1], 50);
    put_night(models.front(), {7500, 0, 3000}, {7000, 1100, 300}, 300);
    return models;
}

RoomModels training_room() {
    const MapPlan plan = map_plan(81);
    RoomModel model = outdoors(plan, 0, Surface::cobbles, 400);
    put_night(model, {5000, 0, 5000}, {4130, 1420, 7480}, 270);
    put_battlements_round(model, plan.floors.front().plot, 400);
    for (const float x : {4600.0f, 5400.0f}) put_lantern(model, {x, lantern_height, 5800}, up_plan, 340);
    // How far it is to the targets: a line every two metres, and behind it a stroke for each line up to there.
    constexpr float targets = 5770, left = 4300, line = 14, stroke = 50;
    // The first line lies at 5770 - 200 = 5570, the sixth at 4570.
    for (int lines = 1; lines <= 6; ++lines) {
        const float z = targets - 200 * float(lines);
        model.face(Surface::carpet, {left, 1, z}, down_plan * line, to_left * 500, undivided);
        // The third line, at z 5170, gets strokes at x 4300, 4340 and 4380. They reach from 5106
        // to 5156, which leaves a gap of 14 before the line.
        for (int i = 0; i < lines; ++i)
            model.face(Surface::carpet, {left + 40 * float(i), 1, z - stroke - line}, down_plan * stroke,
                       to_left * line);
    }
    return {model};
}

} // namespace cartridge
