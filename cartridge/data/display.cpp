/// What the head-up display and the map of the pause screen go by. Their pictures:
/// cartridge/assets/display_pictures.cpp.
#include "cartridge/display_list.hpp"
#include "cartridge/models/menu_scenes.hpp"
#include "game/hud/area_map.hpp"
#include "game/hud/life_bars.hpp"
#include "game/hud/target_marks.hpp"
#include "game/hud/weapon_box.hpp"

#include <numbers>

namespace cartridge {

using namespace game;

static void put_colour(const Colour& colour, u32 value) { colour.whole = value; }

static void put_marks() {
    // Takes half the size, for width and height alike: a cross of 20 is 40 across.
    const auto put = [](const TargetMarks& marks, TargetMarks::Style style, float half_size) {
        marks.style = style;
        marks.width = marks.height = half_size;
    };
    put(*look_marks, TargetMarks::cross, 20);
    put(*lock_marks, TargetMarks::wide_cross, 24);
    put(*fire_marks, TargetMarks::corners_with_pointer, 20);
    put(*use_marks, TargetMarks::corners, 30);

    const MarkConstants& constants = *mark_constants;
    constants.half_turn_radians = std::numbers::pi;
    constants.whole_turn = 360;
    constants.growth = 4;
    constants.bar_width = constants.bar_height = 0.25;
    constants.gap_width = constants.gap_height = 0.6;
    constants.pulse = 30;
    constants.thing_size = 1;
    constants.thing_height = constants.thing_middle = 2;
}

/// Groups are rows of the game's: two regions of one group each, one that is empty, and the castle's six.
static void put_map() {
    constexpr u8 cloister = 37, eyrie = 39, yard = 22, hall = 27, cellar = 16, tower = 35, roof = 36;
    u32 at = 0;
    // A group is its length, followed by that many areas; the 0 is a group without any. The plus
    // signs turn the u8 names into int, since a braced list in a loop needs a single type, and the
    // cast turns them back.
    for (const u8 value : {1, +cloister, 1, +eyrie, 0, 1, +yard, 1, +hall, 1, +cellar, 1, +tower, 1, +roof})
        map_groups[at++] = u8(value);

    using namespace gfx;
    // A mix is (a - b) * c + d, so three zeros leave the last part alone: here the colour of the
    // corners, without any image.
    constexpr Mix shade_only{zero, zero, zero, shade};
    constexpr u32 translucent = 0x00504240;
    put(begin_map_list, {pipe_sync(), cycle_type(one_cycle), combine(shade_only, shade_only), render_mode(translucent),
                         geometry(all_geometry, shaded | smooth)});
    // Undoes what begin_map_list has set, so that whatever is drawn next finds two cycles, texture
    // and fog again. The scissor counts in quarters of a pixel, hence the factor of 4.
    put(end_map_list, {cycle_type(two_cycles), lit_texture, render_mode(surface_in_fog),
                       scissor(0, 0, screen_width * 4, screen_height * 4)});
}

/// Lies on the map, and points downwards for one who looks along +z.
Ptr<DisplayCommand> place_map_arrow() {
    const Ptr<Vertex> vertices = place<Vertex>(4);
    struct Corner {
        s16 x, y;
    };
    s32 i = 0;
    // The tip comes first and the notch, at (0, 2), third. Both triangles have the edge from tip
    // to notch, which keeps the arrow's hollow back open; in another order they would fill it or
    // overlap.
    for (const auto& [x, y] : {Corner{0, -6}, {4, 5}, {0, 2}, {-4, 5}}) {
        const Vertex& vertex = vertices[i++];
        vertex.position[0] = x;
        vertex.position[1] = y;
    }
    using namespace gfx;
    constexpr Mix plain{zero, zero, zero, primitive};
    // Culling is switched off, so the arrow shows from either side, and back on at the end
    // together with the light.
    return place_list({pipe_sync(), combine(plain, plain), primitive_colour(0xFFDC8CFF), geometry(lit | cull_back, 0),
                       load_vertices(vertices, 4), triangles(0, 1, 2, 0, 2, 3), pipe_sync(),
                       geometry(0, lit | cull_back), lit_texture});
}

void display_data() {
    put_colour(*player_life_colour, 0xE6E628C8);
    put_colour(*opponent_life_colour, 0xD24632C8);
    put(magazine_size_text, "30");
    put(times_text, "*"); // an X would touch the digits
    put(rounds_left_text, "%d");
    u32 part = 0;
    for (const u8 value : {60, 220, 90, 255, 60, 40}) weapon_lamp_colours[part++] = value;
    alarm_countdown = alarm_frames;
    put_marks();
    put_map();
}

} // namespace cartridge
