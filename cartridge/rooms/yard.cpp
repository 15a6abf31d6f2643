/// The yard: a gate into the dark keep, the moon behind its towers, and a lantern here and there.
#include "cartridge/maps/maps.hpp"
#include "cartridge/rooms/rooms.hpp"

namespace cartridge {
namespace {

constexpr Point to_gate{0, 0, 1}, from_gate{0, 0, -1}, to_left{1, 0, 0}, to_right{-1, 0, 0}; // as one comes in
constexpr Point up{0, 1, 0};

// The yard's corners.
constexpr float left = 6600, right = 3400, near = 3800, far = 6200, wall_height = 400;

/// High on the left and low on the right, where the moon stands over it.
void put_keep(RoomModel& model) {
    constexpr float front = far + 30;
    // The hall behind the gate.
    put_box(model, Surface::masonry, Surface::dark_masonry, {4560, 380, front}, {5800, 660, 6900}, 420);
    put_gable_roof(model, Surface::tiles, Surface::dark_masonry, {4560, 660, front}, {5800, 980, 6900}, true, 30);
    for (const auto& [x, lit] : {std::pair(4760.0f, true), {5240.0f, true}, {5480.0f, false}})
        put_window(model, {.place = {x, 440, front}, .facing = from_gate, .width = 84, .height = 170, .lit = lit});
    put_window(model, {.place = {5000, 430, front}, .facing = from_gate, .width = 120, .height = 205, .glow = true});

    // Towers, from the left.
    const auto put = [&](float x, float z, float radius, float height, float roof,
                         std::initializer_list<float> windows) {
        const bool is_near = z < 6500;
        put_tower(model, {.foot = {x, 0, z},
                          .radius = radius,
                          .height = height,
                          .roof = roof,
                          .surface = is_near ? Surface::masonry : Surface::dark_masonry,
                          .sides = is_near ? 8 : 6});
        for (const float y : windows)
            put_window(model, {.place = {x, y, z - radius * (is_near ? 0.93f : 0.87f)},
                               .facing = from_gate,
                               .width = 46,
                               .height = 100});
    };
    put(5900, far + 180, 190, 820, 400, {455, 640});
    put(5380, 6950, 170, 1230, 0, {1020});
    put(4480, far + 125, 130, 660, 260, {455});
    put(4430, 7050, 75, 1000, 330, {860});
    put(4180, 6850, 95, 800, 240, {670});
}

/// Lanterns tint only what is wide. Beside stones in their light, narrow ones would be as blue as by the moon: so they
/// have a light of their own.
void put_narrow_stones(RoomModel& model, Point corner, Point right, Point rise, bool in_shade) {
    const Tint tint = in_shade ? Tint{78, 66, 72, 255} : Tint{120, 102, 106, 255};
    model.glowing(Surface::warm_masonry, {corner, corner + right, corner + right + rise, corner + rise}, tint);
}

struct Frame {
    float half, top;    // of the opening
    float post, lintel; // how wide and how high they are
    float depth;        // before the wall
    float within = 0;   // its inner sides go on through the wall
};
/// Cut stones round a door, smaller than those of the wall before which they stand. It faces this way.
void put_frame(RoomModel& model, float middle, float wall, Point facing, const Frame& frame) {
    constexpr float grain = 70;
    const Point out = facing * frame.depth, right = cross(up, facing), high = up * frame.top;
    const Point foot = Point{middle, 0, wall} + out, post = right * frame.post, lintel = up * frame.lintel;
    const Point inner = right * frame.half, outer = inner + post, whole = outer * 2;
    const Point through = out + facing * frame.within;
    model.face(Surface::paving, foot + inner, post, high, grain);
    model.face(Surface::paving, foot - outer, post, high, grain);
    model.face(Surface::paving, foot - outer + high, whole, lintel, grain);
    put_narrow_stones(model, foot + outer, out * -1, high + lintel, false);
    put_narrow_stones(model, foot - outer - out, out, high + lintel, false);
    put_narrow_stones(model, foot - inner, through * -1, high, true);
    put_narrow_stones(model, foot + inner - through, through, high, true);
    put_narrow_stones(model, foot - inner - through + high, inner * 2, through, true);
    put_narrow_stones(model, foot - outer + high + lintel, whole, out * -1, false);
}

/// What one sees of the keep while its door swings open: a passage without light.
void put_dark_behind_door(RoomModel& model, float middle, float top) {
    constexpr float half = 148, near = far + 20, end = near + 280;
    const auto paint = [&](Surface surface, Point corner, Point right, Point rise, u8 light) {
        model.glowing(surface, {corner, corner + right, corner + right + rise, corner + rise},
                      {light, light, light, 255});
    };
    const Point deep = to_gate * (end - near), wide = to_left * (2 * half), high = up * top;
    const Point right_foot{middle - half, 0, near}, left_foot = right_foot + wide;
    paint(Surface::warm_masonry, left_foot + deep, wide * -1, high, 22);
    paint(Surface::warm_masonry, left_foot, deep, high, 30);
    paint(Surface::warm_masonry, right_foot + deep, deep * -1, high, 30);
    paint(Surface::warm_masonry, right_foot + high, wide, deep, 16);
    constexpr int strips = 4;
    constexpr float above = 3; // the light that lanterns throw through the wall
    paint(Surface::flagstones, {middle - half, above, far}, to_gate * (near - far), wide, 60); // under the door
    for (int i = 0; i < strips; ++i)
        paint(Surface::flagstones, right_foot + up * above + deep * (float(i) / strips), deep * (1.0f / strips), wide,
              u8(48 - 8 * i));
}

void put_gate(RoomModel& model) {
    // An arch of cut stones round the door, and a lantern on either side.
    constexpr float middle = 5000, top = 219; // just before the stones of the opening
    put_frame(model, middle, far, from_gate,
              {.half = 109, .top = top, .post = 61, .lintel = 63, .depth = 14, .within = 20});
    for (const float side : {-1.0f, 1.0f})
        put_lantern(model, {middle + side * 260, lantern_height, far}, from_gate, 480);
    put_dark_behind_door(model, middle, top + 2);
    for (const auto& [x, size] : {std::pair(5470.0f, 34.0f), {5545.0f, 30.0f}})
        put_barrel(model, {x, 0, far - 18}, size, 2.7f * size);
    // Banners.
    for (const float x : {4640.0f, 5360.0f})
        model.face(Surface::banner, {x + 45, 150, far - 4}, to_right * 90, up * 220, 120);
}

void put_walls(RoomModel& model) {
    constexpr float thickness = 90;
    put_battlements(model, Surface::masonry, {left, wall_height, near}, {left, wall_height, far}, thickness);
    put_battlements(model, Surface::masonry, {right, wall_height, far}, {right, wall_height, near}, thickness);
    put_battlements(model, Surface::masonry, {right, wall_height, near}, {left, wall_height, near}, thickness);
    put_battlements(model, Surface::masonry, {left, wall_height, far}, {6090, wall_height, far}, thickness);
    put_battlements(model, Surface::masonry, {4340, wall_height, far}, {right, wall_height, far}, thickness);
    // What the bird sees from above: their tops and outer sides.
    const float depth = far - near, width = left - right;
    // The moon on the ford.
    model.haze({4450, -97, 5400}, Point{-340, 0, 130}, Point{-30, 0, -80}, {255, 206, 140, 110}, 12);
    model.face(Surface::masonry, {left, wall_height, near}, to_gate * depth, to_left * thickness, 800);
    model.face(Surface::masonry, {right - thickness, wall_height, near}, to_gate * depth, to_left * thickness, 800);
    model.face(Surface::masonry, {right, wall_height, near - thickness}, to_gate * thickness, to_left * width, 800);
    model.face(Surface::dark_masonry, {left + thickness, -60, far}, from_gate * depth, up * (wall_height + 60), 1200);
    model.face(Surface::dark_masonry, {right - thickness, -60, near}, to_gate * depth, up * (wall_height + 60), 1200);
    model.face(Surface::dark_masonry, {left, -60, near - thickness}, to_right * width, up * (wall_height + 60), 1200);

    // All of them stand behind the walls, since nothing stops whoever walks into what is only drawn.
    for (const auto& [x, z, roof] : {std::array{left + 110, near - 110, 300.0f},
                                     {right - 110, near - 110, 300.0f},
                                     {left + 175, 5000.0f, 0.0f},
                                     {right - 175, 5000.0f, 0.0f}})
        put_tower(model, {.foot = {x, -100, z}, .radius = 170, .height = 740, .roof = roof, .sides = 6});
    put_lantern(model, {left, lantern_height, 5900}, to_right, 400);
    put_lantern(model, {right, lantern_height, 4600}, to_left, 420);

    // The gate through which Wren came. It is shut, and a lantern hangs on each side.
    constexpr float half = 130, top = 260;
    model.face(Surface::planks, {5000 - half, 0, near + 4}, to_left * (2 * half), up * top);
    put_frame(model, 5000, near, to_gate, {.half = half, .top = top, .post = 55, .lintel = 60, .depth = 14});
    for (const float side : {-1.0f, 1.0f}) put_lantern(model, {5000 + side * 270, lantern_height, near}, to_gate, 380);
}

void put_shed(RoomModel& model) {
    constexpr float l = 5600, r = 6200, n = 4200, f = 4800, height = 300;
    put_box(model, Surface::planks, Surface::beams, {l, 0, n}, {r, height, f}, 300);
    put_gable_roof(model, Surface::thatch, Surface::planks, {l, height, n}, {r, height + 230, f}, false, 45);
    put_window(model, {.place = {l, 120, 4500}, .facing = to_right, .width = 80, .height = 110, .glow = true});
    // Behind the pane of its door.
    model.picture(Surface::warm_window, {5958, 2, n - 2}, to_right * 116, up * 156);
    for (const float z : {4265.0f, 4720.0f}) put_barrel(model, {l - 20, 0, z}, 34);
    for (const auto& [x, z] : {std::pair(l, n), {l, f}, {r, n}, {r, f}})
        put_box(model, Surface::beams, Surface::beams, {x - 9, 0, z - 9}, {x + 9, height - 20, z + 9});
}

void put_well(RoomModel& model) {
    constexpr float l = 4200, r = 4400, n = 4300, f = 4500, height = 90, thickness = 30;
    put_box(model, Surface::masonry, Surface::flagstones, {l, 0, n}, {r, height, n + thickness});
    put_box(model, Surface::masonry, Surface::flagstones, {l, 0, f - thickness}, {r, height, f});
    put_box(model, Surface::masonry, Surface::flagstones, {l, 0, n + thickness},
            {l + thickness, height, f - thickness});
    put_box(model, Surface::masonry, Surface::flagstones, {r - thickness, 0, n + thickness},
            {r, height, f - thickness});
    model.face(Surface::water, {l, 50, n}, to_gate * (f - n), to_left * (r - l));
    for (const float x : {l + 8, r - 20})
        put_box(model, Surface::beams, Surface::beams, {x, height, 4394}, {x + 12, 230, 4406});
    model.haze({l + 190, 2, 4370}, to_left * 190, to_gate * 150, {4, 5, 16, 150}, 8); // its shadow
    put_gable_roof(model, Surface::tiles, Surface::beams, {l, 225, n + 15}, {r, 300, f - 15}, true, 18);
}

/// Grass up to the hills, and pines that look over the walls.
void put_land(RoomModel& model) {
    constexpr float end = 3300, ground = -30;
    const Point corners[]{{right - 90, ground, near - 90},
                          {left + 90, ground, near - 90},
                          {left + 90, ground, 7000},
                          {right - 90, ground, 7000}};
    const Point rim[]{{5000 - end * 0.7f, ground, 5000 - end * 0.7f},
                      {5000 + end * 0.7f, ground, 5000 - end * 0.7f},
                      {5000 + end * 0.7f, ground, 5000 + end * 0.7f},
                      {5000 - end * 0.7f, ground, 5000 + end * 0.7f}};
    for (int i = 0; i < 4; ++i) {
        const int next = (i + 1) % 4;
        model.shape(Surface::grass, {corners[i], corners[next], rim[next], rim[i]});
    }
    for (const auto& [x, z, height] : {std::array{7050.0f, 4300.0f, 760.0f},
                                       {7150.0f, 4700.0f, 900.0f},
                                       {7000.0f, 5400.0f, 800.0f},
                                       {7200.0f, 5800.0f, 980.0f},
                                       {6900.0f, 6500.0f, 900.0f},
                                       {2950.0f, 4200.0f, 820.0f},
                                       {2850.0f, 4600.0f, 980.0f},
                                       {2950.0f, 5450.0f, 760.0f},
                                       {2800.0f, 5900.0f, 940.0f},
                                       {3150.0f, 6600.0f, 860.0f},
                                       {4300.0f, 3200.0f, 800.0f},
                                       {5600.0f, 3100.0f, 900.0f}})
        put_pine(model, {x, ground, z}, height);
}

} // namespace

RoomModels yard_room() {
    const MapPlan plan = map_plan(0);
    RoomModel model(light_of(plan, 0));
    put_night(model, {5000, 0, 5000}, {4130, 1230, 7480}, 270);
    // Worn stones from gate to gate, down to the ford.
    show_plan(model, plan, {.grain = 240, .path = {4900, 5100}});
    put_keep(model);
    put_gate(model);
    put_walls(model);
    put_shed(model);
    put_well(model);
    put_land(model);
    return {model};
}

} // namespace cartridge
