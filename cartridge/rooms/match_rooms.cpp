/// Where matches are fought, but for the cloister and the roof.
#include "cartridge/maps/maps.hpp"
#include "cartridge/rooms/rooms.hpp"

namespace cartridge {

// Furnishes rooms on top of their map plans. Each room function takes its plan, makes a model with
// that plan's light, has show_plan lay out the plan in the surfaces chosen here, and then adds
// details by hand. x grows to the left and z down the plan, with the middle at 5000 in both.
// put_twice hands a place and its twin across the middle to a lambda, so that both sides get the
// same. Of a plan only its blocks and light are read, so the coordinates written here must be kept
// in step with it.
static constexpr Point down_plan{0, 0, 1}, to_left{1, 0, 0}, to_right{-1, 0, 0}, up{0, 1, 0};

/// The same on both sides of the middle.
static void put_twice(Point place, Point facing, const auto& put) {
    put(place, facing);
    // A half turn about the middle: x and z are mirrored, the height stays and the facing is
    // reversed. {4000, 0, 4700} facing left gets a twin at {6000, 0, 5300} facing right. What
    // stands in the very middle is its own twin in place, so it is put once, without this.
    put({10000 - place.x, place.y, 10000 - place.z}, facing * -1);
}

// Two barrels stand side by side along the longer side of the plot; a square one counts as long in
// z. Their centres lie 39 from the middle, one more than the radius, which leaves 2 between them.
// Together they take 154, whatever the size of the plot.
static void put_barrels(RoomModel& model, const Plot& plot) {
    constexpr float radius = 38;
    const float x = float(plot.left + plot.right) / 2, z = float(plot.top + plot.bottom) / 2;
    const bool along_x = plot.right - plot.left > plot.bottom - plot.top;
    for (const float side : {-1.0f, 1.0f})
        put_barrel(model, {x + (along_x ? side * (radius + 1) : 0), 0, z + (along_x ? 0 : side * (radius + 1))},
                   radius);
}

/// What the plan has as solid, of one surface.
static void show_solids(RoomModel& model, const MapPlan& plan, Material material, Surface surface, float grain) {
    for (const MapPlan::Block& block : plan.blocks) {
        const auto& [left, top, right, bottom] = block.plot;
        // Blocks with is_shown set are passed over. The others become boxes from the ground to
        // their own height, one material for each call.
        if (!block.is_shown && block.material == material)
            put_box(model, surface, surface, {float(left), 0, float(top)},
                    {float(right), float(block.height), float(bottom)}, grain);
    }
}

RoomModels gallery_room() {
    const MapPlan plan = map_plan(65);
    constexpr float right = 4000, near = 4200, ceiling = 600, spring = 380;
    RoomModel model(light_of(plan, 0));
    show_plan(model, plan, {.walls = Surface::warm_masonry, .floors = Surface::flagstones, .grain = 330});
    for (const float z : {4750.0f, 5250.0f}) {
        for (const float x : {4600.0f, 5400.0f}) put_column(model, Surface::warm_masonry, {x, 0, z}, 34, spring + 20);
        put_arch(model, Surface::warm_masonry, {4600, 0, z}, {5400, 0, z}, spring, ceiling, 44);
    }
    // The arches above run along x. These run along z and close the square round the middle.
    for (const float x : {4600.0f, 5400.0f})
        put_arch(model, Surface::warm_masonry, {x, 0, 4750}, {x, 0, 5250}, spring, ceiling, 44);
    put_chandelier(model, {5000, 400, 5000}, 110, ceiling, 700);
    // The opposite fireplace is the twin at {6000, 0, 5000}, facing right.
    put_twice({right, 0, 5000}, to_left, [&](Point foot, Point facing) { put_fireplace(model, foot, facing); });
    for (const float x : {4500.0f, 5000.0f, 5500.0f})
        put_twice({x, 330, near}, down_plan, [&](Point place, Point facing) {
            put_window(model, {.place = place, .facing = facing, .width = 110, .height = 220, .lit = false});
        });
    for (const float x : {4750.0f, 5250.0f})
        put_twice({x, 390, near}, down_plan,
                  [&](Point place, Point facing) { put_lantern(model, place, facing, 420); });
    // The extra 3 holds the banner in front of the wall at x = 4000; its twin at 5997 is just as
    // far inside the other wall.
    for (const float z : {4620.0f, 5380.0f})
        put_twice({right + 3, 250, z}, to_left, [&](Point place, Point facing) {
            // For a facing of {1, 0, 0} this is {0, 0, -1}, and side × up is the facing again, so
            // the cloth shows its front to the room. Swapped sides would turn it to the wall.
            // Starting 40 back along a width of 80 centres it on its place.
            const Point side = cross(up, facing);
            model.face(Surface::banner, place - side * 40, side * 80, up * 240, undivided);
        });
    return {model};
}

RoomModels vaults_room() {
    const MapPlan plan = map_plan(67);
    constexpr float spring = 225, ceiling = 320;
    RoomModel model(light_of(plan, 0));
    show_plan(model, plan,
              {.walls = Surface::warm_masonry,
               .floors = Surface::flagstones,
               .ceilings = Surface::warm_masonry,
               .grain = 420});
    // Between the piers.
    const auto arch = [&](Point from, Point way) {
        // put_twice's facing serves here as the way in which the arch runs, not as where it looks.
        const Point to = from + way * 700;
        put_arch(model, Surface::warm_masonry, from, to, spring, ceiling, 60);
        put_corbel(model, Surface::warm_masonry, from + up * (spring + 12), way);
        // The second corbel is turned round, so that the two look at each other under the arch.
        put_corbel(model, Surface::warm_masonry, to + up * (spring + 12), way * -1);
    };
    // With their twins these make a square: along x at z = 4600 and 5400, along z at x = 4600 and
    // 5400, each from 4650 to 5350.
    put_twice({4650, 0, 4600}, to_left, arch);
    put_twice({4600, 0, 4650}, down_plan, arch);
    for (const MapPlan::Block& block : plan.blocks)
        if (!block.is_shown) put_barrels(model, block.plot);
    const auto lantern = [&](Point place, Point facing) { put_lantern(model, place, facing, 560); };
    put_twice({4000, low_lantern_height, 4600}, to_left, lantern);
    put_twice({5400, low_lantern_height, 4000}, down_plan, lantern);
    // On the other side of the pier from where the arch begins at 4650, hence facing away from the
    // middle.
    put_twice({4550, low_lantern_height, 4600}, to_right, lantern);
    return {model};
}

RoomModels garden_room() {
    const MapPlan plan = map_plan(66);
    RoomModel model(light_of(plan, 0));
    show_plan(model, plan, {.grain = 340});
    show_solids(model, plan, Material::earth, Surface::leaves, 250);
    constexpr float lawn = 4510;
    // Down the plan times left points up, so the order of the two sides matters. The lawn runs
    // from 4510 to 5490, evenly about the middle, and lies 1 above the floor so as not to share
    // its plane. At a grain of 250 its 980 are divided into four pieces of 245.
    model.face(Surface::leaves, {lawn, 1, lawn}, down_plan * 980, to_left * 980, 250);
    put_night(model, {5000, 0, 5000}, {4130, 1420, 7480}, 270);
    // The pines stand outside the walls on which the lanterns hang, out of play, so they need no
    // twins.
    for (const auto& [x, z, height] : {std::array{3860.0f, 4400.0f, 620.0f},
                                       {3820.0f, 5300.0f, 760.0f},
                                       {6150.0f, 4700.0f, 700.0f},
                                       {6180.0f, 5500.0f, 580.0f},
                                       {4600.0f, 3830.0f, 680.0f}})
        put_pine(model, {x, 0, z}, height);
    const auto lantern = [&](Point place, Point facing) { put_lantern(model, place, facing, 420); };
    put_twice({4000, lantern_height, 5000}, to_left, lantern);
    put_twice({5000, lantern_height, 4000}, down_plan, lantern);
    return {model};
}

RoomModels barn_room() {
    const MapPlan plan = map_plan(69);
    constexpr float right = 4000, left = 6000, near = 4200, far = 5800, ceiling = 420;
    RoomModel model(light_of(plan, 0));
    show_plan(model, plan,
              {.walls = Surface::planks, .floors = Surface::earth, .ceilings = Surface::thatch, .grain = 330});
    show_solids(model, plan, Material::earth, Surface::thatch, 250);
    show_solids(model, plan, Material::wood, Surface::beams, 250); // posts
    for (const float x : {4667.0f, 5333.0f})
        put_beam(model, Surface::beams, {x - 14, ceiling - 34, near}, {x + 14, ceiling, far});
    // These beams are 26 deep and the ones along z 34, so their undersides don't meet in one plane
    // where they cross.
    for (const float z : {4700.0f, 5300.0f})
        put_beam(model, Surface::beams, {right, ceiling - 26, z - 12}, {left, ceiling, z + 12});
    const auto lantern = [&](Point place, Point facing) { put_lantern(model, place, facing, 480); };
    put_twice({right, lantern_height, 4700}, to_left, lantern);
    put_twice({5333, lantern_height, 4716}, down_plan, lantern);
    put_twice({4667, lantern_height, 4716}, down_plan, lantern);
    put_twice({5000, 150, near}, down_plan, [&](Point place, Point facing) {
        put_window(model, {.place = place, .facing = facing, .width = 120, .height = 160, .lit = false});
    });
    return {model};
}

RoomModels chapel_room() {
    const MapPlan plan = map_plan(70);
    constexpr float right = 4250, near = 3900, ceiling = 600;
    RoomModel model(light_of(plan, 0));
    show_plan(model, plan, {.walls = Surface::warm_masonry, .floors = Surface::flagstones, .grain = 380});
    for (const MapPlan::Block& block : plan.blocks) {
        if (block.is_shown) continue;
        // A pew: its seat, and the back that one ducks behind.
        const auto& [x1, z1, x2, z2] = block.plot;
        put_box(model, Surface::beams, Surface::planks, {float(x1), 0, float(z1)}, {float(x2), 42, float(z2)});
        // The back is set in by 16 from both edges in z, so a plot must be deeper than 32 to have
        // one: 50 would leave 18.
        put_box(model, Surface::planks, Surface::beams, {float(x1), 42, float(z1) + 16},
                {float(x2), 90, float(z2) - 16});
    }
    // From 4150 to 5850 in z and from 4910 to 5090 in x, even about the middle both ways.
    model.face(Surface::carpet, {4910, 1, near + 250}, down_plan * 1700, to_left * 180, 400);
    // These places aren't even about the middle, so the twins come at 5700, 5300, 4900 and 4500:
    // each window faces the wall between two windows or beside the last.
    for (const float z : {4300.0f, 4700.0f, 5100.0f, 5500.0f})
        put_twice({right, 230, z}, to_left, [&](Point place, Point facing) {
            put_window(model, {.place = place, .facing = facing, .width = 110, .height = 290, .lit = false});
        });
    put_twice({5000, 260, near}, down_plan, [&](Point place, Point facing) {
        put_window(model, {.place = place, .facing = facing, .width = 190, .height = 300});
    });
    for (const float z : {4600.0f, 5400.0f}) put_chandelier(model, {5000, 380, z}, 90, ceiling, 640);
    for (const float z : {4350.0f, 5000.0f, 5650.0f})
        put_beam(model, Surface::beams, {right, ceiling - 40, z - 18}, {10000 - right, ceiling, z + 18});
    const auto lantern = [&](Point place, Point facing) { put_lantern(model, place, facing, 420); };
    put_twice({4600, lantern_height, near}, down_plan, lantern);
    put_twice({5400, lantern_height, near}, down_plan, lantern);
    return {model};
}

RoomModels kitchen_room() {
    const MapPlan plan = map_plan(71);
    constexpr float right = 4400, left = 5600, near = 4400, far = 5600, ceiling = 320;
    RoomModel model(light_of(plan, 0));
    show_plan(model, plan, {.walls = Surface::warm_masonry, .floors = Surface::flagstones, .grain = 400});
    for (const MapPlan::Block& block : plan.blocks) {
        if (block.is_shown || block.material != Material::wood) continue;
        const auto& [x1, z1, x2, z2] = block.plot;
        // Depth in z alone tells a barrel from a table.
        if (z2 - z1 < 100) {
            put_barrel(model, {float(x1 + x2) / 2, 0, float(z1 + z2) / 2}, 38);
            continue;
        }
        // The body is set in by 10 all round, and the top, from 80 to 90, covers the whole plot.
        put_box(model, Surface::planks, Surface::planks, {float(x1) + 10, 0, float(z1) + 10},
                {float(x2) - 10, 80, float(z2) - 10});
        put_box(model, Surface::beams, Surface::planks, {float(x1), 80, float(z1)}, {float(x2), 90, float(z2)});
    }
    constexpr float shallow = 20; // or an eye beside it would see little else
    put_twice({5000, 0, near}, down_plan,
              [&](Point foot, Point facing) { put_fireplace(model, foot, facing, shallow); });
    // On the right wall the shelves are at 4700 and the window at 5250; the twins are at 5300 and
    // 4750. So each window has shelves roughly opposite, and the lanterns at 5000 hang between
    // them.
    put_twice({right, 0, 4700}, to_left, [&](Point foot, Point facing) { put_shelves(model, foot, facing, 260, 230); });
    put_twice({right, 120, 5250}, to_left, [&](Point place, Point facing) {
        put_window(model, {.place = place, .facing = facing, .width = 100, .height = 160, .lit = false});
    });
    // Beams at 4550, 4850, 5150 and 5450, which leaves 150 to the wall at either end. Another
    // width of room would need another step to stay even.
    for (float x = right + 150; x < left; x += 300)
        put_beam(model, Surface::beams, {x - 12, ceiling - 24, near}, {x + 12, ceiling, far});
    put_twice({right, low_lantern_height, 5000}, to_left,
              [&](Point place, Point facing) { put_lantern(model, place, facing, 420); });
    return {model};
}

} // namespace cartridge
