/*
 * Writes the display lists that set up drawing, the screen areas and viewports for one, two or
 * four views, the lights, and the constants that go with them. frame_data calls the three groups
 * in turn, then raises the flags that ask for a full setup. Areas and viewports are indexed alike,
 * so view_areas[n] and viewports[n] describe the same view. The areas are in whole pixels, the
 * viewports in quarters of a pixel.
 */
#include "cartridge/display_list.hpp"
#include "cartridge/models/model_block.hpp"

#include "game/graphics/frame.hpp"
#include "game/objects/model_drawing.hpp"

#include <numbers>

namespace cartridge {

using namespace game;
using std::numbers::pi;

// --- lists -----------------------------------------------------------------------------------------------------------

static void put_setup_lists() {
    using namespace gfx;
    constexpr Mix shade_only{zero, zero, zero, shade};

    // The sync stands first because the drawing hardware must finish what it has in hand before
    // its modes change.
    const std::initializer_list<DisplayCommand> full_setup{
        pipe_sync(),
        geometry(all_geometry, 0),
        texture(0, 0, false),
        cycle_type(one_cycle),
        texture_perspective(true),
        texture_lookup(no_lookup),
        texture_filter(bilinear),
        colour_dither(bayer),
        depth_from_primitive(false),
        render_mode(opaque_surface),
        combine(shade_only, shade_only),
        primitive_colour(0xFFFFFFFF),
        environment_colour(0xFFFFFFFF),
    };
    put(full_setup_list, full_setup);
    // A view's scissor would keep the next frame from being cleared.
    put(common_setup_list, {pipe_sync(), scissor(0, 0, 320 * 4, 240 * 4)});

    put(frame_setup_list, {geometry(all_geometry, 0)});
    put(other_frame_setup_list, {geometry(all_geometry, 0)});
    put(views_setup_list, {call(behind_everything)}); // each view sets all else up for itself
    // The four lists clear every geometry flag before they set their own, so the result doesn't
    // depend on what was drawn before. They build on each other: none, then smooth shading, then
    // the depth buffer, then lighting.
    put(setup_list_a, {geometry(all_geometry, 0)});
    put(setup_list_b, {geometry(all_geometry, shaded | smooth)});
    put(setup_list_c, {geometry(all_geometry, depth_buffered | shaded | smooth)});
    put(setup_list_d, {geometry(all_geometry, depth_buffered | shaded | smooth | lit)});

    // Whatever draws in a view brings back this state. 64 units of a vertex's texture coordinates are a texel.
    const std::initializer_list<DisplayCommand> view_setup{
        pipe_sync(),
        cycle_type(two_cycles),
        texture_perspective(true),
        texture_lookup(no_lookup),
        texture_filter(bilinear),
        geometry(all_geometry, depth_buffered | shaded | smooth | lit | fogged | cull_back),
        texture(0x8000, 0x8000),
        render_mode(surface_in_fog),
        lit_texture,
    };
    put(view_setup_list, view_setup);
}

// --- the screen's parts ----------------------------------------------------------------------------------------------

// The border of the picture, which televisions hide, stays free. Neighbouring views leave a line between them.
constexpr float left = 14, right = 306, top = 14, bottom = 230;
// This comes to 160 and 122, so with the gap an upper view ends at 121 and a lower one begins at
// 123.
constexpr float middle_x = (left + right) / 2, middle_y = (top + bottom) / 2, gap = 1;

/// The marks over targets are placed by these sizes and centres, so they can't follow the corners.
static void put_view(u32 place, std::array<float, 2> size, std::array<float, 2> centre,
                     const std::array<float, 4>& corners) {
    // Viewports hold fixed-point numbers with two binary places. A width of 320 gives a scale of
    // 160 * 4 = 640; a centre of 67.2 gives 268.8, which is cut to 268.
    const auto quarters = [](float pixels) { return s16(pixels * 4); };
    // Used as both scale and centre, so depths from -1 to 1 land on 0 to 1022.
    constexpr s16 half_depth_range = 511;

    const ViewArea& area = view_areas[place];
    area.left = corners[0];
    area.top = corners[1];
    area.right = corners[2];
    area.bottom = corners[3];

    const Viewport& viewport = viewports[place];
    viewport.scale[0] = quarters(size[0] / 2);
    viewport.scale[1] = quarters(size[1] / 2);
    viewport.scale[2] = half_depth_range;
    viewport.centre[0] = quarters(centre[0]);
    viewport.centre[1] = quarters(centre[1]);
    viewport.centre[2] = half_depth_range;
}

static void put_views() {
    put_view(whole_screen, {320, 240}, {160, 120}, {left, top, right, bottom});
    // The picture is laid out larger than its area: 384 pixels about 160 run from -32 to 352,
    // while the area keeps 14 to 306. 384 by 144 is twice as wide in proportion as the 4 : 3 of
    // the other views.
    put_view(halves, {384, 144}, {160, 67.2f}, {left, top, right, middle_y - gap});
    put_view(halves + 1, {384, 144}, {160, 171}, {left, middle_y + gap, right, bottom});
    put_view(quarters, {160, 120}, {80, 60}, {left, top, middle_x - gap, middle_y - gap});
    put_view(quarters + 1, {160, 120}, {240, 60}, {middle_x + gap, top, right, middle_y - gap});
    put_view(quarters + 2, {160, 120}, {80, 180}, {left, middle_y + gap, middle_x - gap, bottom});
    put_view(quarters + 3, {160, 120}, {240, 180}, {middle_x + gap, middle_y + gap, right, bottom});

    player_view_angle = 50;
    player_camera_angle = 50;
    event_camera_angle = 50.49f;
    view_point_shift = 1;
}

// --- light -----------------------------------------------------------------------------------------------------------

static void put_light(const Light& light, std::array<u8, 3> colour, std::array<s8, 3> direction = {}) {
    // A light holds its colour twice, and both copies must agree. An ambient light has no
    // direction, so its callers leave the default of zeros.
    for (u32 i = 0; i < 3; ++i) {
        light.colour[i] = colour[i];
        light.colour_copy[i] = colour[i];
        light.direction[i] = direction[i];
    }
}

static void put_lights() {
    put_light(*screen_lights->ambient, {70, 70, 80});
    // Directions are signed bytes and should be about 127 long: the root of 60² + 80² + 78² is
    // 126.8. A new direction needs the same length, or the light changes its strength.
    put_light(screen_lights->lights[0], {200, 195, 180}, {-60, 80, 78});
    put_light(screen_lights->lights[1], {50, 55, 75}, {90, -30, 84});
    for (u32 i = 0; i < turning_lights.count; ++i) {
        put_light(*turning_lights[i].ambient, {80, 80, 80});
        put_light(turning_lights[i].lights[0], {175, 175, 175}, {0, 90, 90});
    }
    light_angle_offset = 5 * pi / 4; // over the viewer's shoulder: his angle is that of his back
}

void frame_data() {
    put_setup_lists();
    put_views();
    put_lights();
    frame_needs_full_setup = other_frame_needs_full_setup = views_need_full_setup = true;
    title_background = 0x10CF10CF; // a dark blue, twice

    // Entries 0, 5, 10 and 15 are the diagonal of a matrix of four by four.
    for (u32 i = 0; i < 4; ++i) fixed_identity_matrix->whole[5 * i] = 1;
    flat_scale = 1;
    const ViewWedgeConstants& wedge = *view_wedge_constants;
    wedge.event_half_turn = wedge.half_turn = 180;
    wedge.event_half_turn_radians = wedge.half_turn_radians = pi;
    wedge.half = 0.5;
    wedge.added_factor = 0.25;
}

} // namespace cartridge
