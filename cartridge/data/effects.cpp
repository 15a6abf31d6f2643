/// How effects look, grow and fade.
#include "cartridge/models/effects.hpp"
#include "cartridge/art/drawing.hpp"
#include "cartridge/display_list.hpp"
#include "cartridge/models/muzzle_flash.hpp"

#include "game/effects/carried_models.hpp"
#include "game/effects/cloth.hpp"
#include "game/effects/debris.hpp"
#include "game/effects/flames.hpp"
#include "game/effects/glows.hpp"
#include "game/effects/lamps.hpp"
#include "game/effects/rings.hpp"
#include "game/effects/ripples.hpp"
#include "game/effects/sheets.hpp"
#include "game/effects/sparks.hpp"
#include "game/effects/trail_flames.hpp"
#include "game/effects/water.hpp"
#include "game/weapons/hits.hpp"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace cartridge {

using namespace game;
using std::numbers::pi;

namespace {

constexpr double turn = 2 * pi, gravity = 1.0889;

// Where the table is longer than the row, the last image repeats: with 8 images, entries 8 and up
// all show image 7. The row must not be empty, since count - 1 would then wrap around to a huge
// number and limit nothing.
template <u32 Address, u32 Count> void put_images(GlobalArray<Address, u32, Count> table, const ImageRow& images) {
    for (u32 i = 0; i < Count; ++i) table[i] = images[std::min(i, images.count - 1)];
}

// --- models ----------------------------------------------------------------------------------------------------------

void set_corner(const Vertex& vertex, Point place, float s = 0, float t = 0) {
    // The casts cut fractions off towards zero, so small shapes lose detail unless their corners
    // lie at whole numbers.
    vertex.position[0] = s16(place.x);
    vertex.position[1] = s16(place.y);
    vertex.position[2] = s16(place.z);
    vertex.texture[0] = s16(s * 64); // the views halve them
    vertex.texture[1] = s16(t * 64);
    // White and opaque is where each corner starts. Callers that want a tint, a normal or a soft
    // edge write over it afterwards, so they have to do so after this call.
    for (s32 i = 0; i < 4; ++i) vertex.colour[i] = 255;
}
/// Upright, with an image across it.
void set_square(Ptr<Vertex> corners, float half_width, float half_height, float columns = 31, float rows = 31) {
    // The corners go round from the lower left, and the image's row 0 is at the top. The default
    // of 31 is the last texel of an image 32 wide.
    set_corner(corners[0], {-half_width, -half_height, 0}, 0, rows);
    set_corner(corners[1], {half_width, -half_height, 0}, columns, rows);
    set_corner(corners[2], {half_width, half_height, 0}, columns, 0);
    set_corner(corners[3], {-half_width, half_height, 0}, 0, 0);
}

/// What stands around the shapes of all sprites: one sees them from both sides, and through them.
struct SpriteFrame {
    // Whoever calls this list has to call the other one at the end. Otherwise the models drawn
    // next would stay unlit, translucent and open to view from behind.
    Ptr<DisplayCommand> begin = place_list(
        {gfx::pipe_sync(), gfx::geometry(gfx::cull_back | gfx::lit, 0), gfx::render_mode(translucent_in_fog)});
    Ptr<DisplayCommand> end =
        place_list({gfx::pipe_sync(), gfx::geometry(0, gfx::cull_back | gfx::lit), gfx::render_mode(surface_in_fog),
                    gfx::primitive_colour(0xFFFFFFFF), gfx::environment_colour(0xFFFFFFFF), lit_texture});

    // The corners are new for each model, while the two framing lists are called and not copied.
    // The colours are a single command, so a square that needs more state than that cannot be made
    // here.
    template <u32 Address, u32 Room>
    void put_square(GlobalArray<Address, DisplayCommand, Room> model, float half, DisplayCommand colours) const {
        const Ptr<Vertex> corners = place<Vertex>(4);
        set_square(corners, half, half);
        put(model, {gfx::call(begin), colours, gfx::load_vertices(corners, 4), gfx::triangles(0, 1, 2, 0, 2, 3),
                    gfx::call(end)});
    }
};

/// An upright square that fades towards its edges but for the lower one: fire grids reach up to the edge. Fog leaves
/// it alone, since it goes by the corners' alpha, too.
Ptr<DisplayCommand> soft_square(float half, DisplayCommand colours) {
    using namespace gfx;
    // Sixteen corners in four rows. The inner ones lie at 0.55 of the half size, so the middle
    // keeps its full density and the fading takes place in the outer strip.
    constexpr s32 row = 4;
    constexpr float steps[row]{-1, -0.55f, 0.55f, 1};
    const Ptr<Vertex> corners = place<Vertex>(row * row);
    for (s32 y = 0; y < row; ++y) {
        for (s32 x = 0; x < row; ++x) {
            const Vertex& corner = corners[y * row + x];
            // Turns steps from -1 to 1 into texels from 0 to 31: -0.55 gives about 7 for the
            // column. Rows run the other way, since y points up and the image's rows run down.
            set_corner(corner, {steps[x] * half, steps[y] * half, 0}, (steps[x] + 1) * 15.5f, (1 - steps[y]) * 15.5f);
            // The lower row has y == 0 and is missing from the test, so it stays opaque except at
            // its two ends, which belong to the sides.
            if (x == 0 || x == row - 1 || y == row - 1) corner.colour[3] = 0;
        }
    }
    // The room is used up exactly: 5 commands to begin, 9 for the squares and 2 to end. A finer
    // grid needs more.
    const Ptr<DisplayCommand> list = place<DisplayCommand>(16);
    s32 i = 0;
    for (const DisplayCommand command : {pipe_sync(), geometry(cull_back | lit | fogged, 0), colours,
                                         render_mode(translucent_surface), load_vertices(corners, row * row)})
        list[i++] = command;
    for (u32 y = 0; y + 1 < row; ++y) {
        for (u32 x = 0; x + 1 < row; ++x) {
            // Corner numbers run along the rows, so the one above is a row further. The first
            // square has a = 0 and above = 4, which gives the triangles 0, 1, 5 and 0, 5, 4.
            const u32 a = y * row + x, above = a + row;
            list[i++] = triangles(a, a + 1, above + 1, a, above + 1, above);
        }
    }
    // Only the fog is put back here. Culling, light and render mode are left to the frame's end,
    // which the caller has to call after this list.
    list[i++] = geometry(0, fogged);
    list[i] = end();
    return list;
}

void put_sprite_models() {
    using namespace gfx;
    constexpr auto texel_alpha = Source(8), primitive_alpha = Source(10);
    // Bright texels have the first colour, dim ones the second, whose alpha fades all of it.
    constexpr Mix hot{primitive, environment, texel, environment}, cool{environment, primitive, texel, primitive},
        cover{texel, zero, environment, zero};
    // By (a - b) * c + d, a bright texel gives the first colour and a dark one the second; the
    // cool mix has the two exchanged. One image needs only the first cycle, and the second passes
    // its result on. With two images the first cycle blends them and the second colours the blend.
    constexpr DisplayCommand one_image = combine(hot, cover, unchanged, unchanged),
                             cool_image = combine(cool, cover, unchanged, unchanged),
                             two_images = combine(
                                 {second_texel, texel, primitive_alpha, texel}, {second_texel, texel, primitive, texel},
                                 {primitive, environment, combined, environment}, {combined, zero, environment, zero});
    // The image gives only the shape: the colour is the primitive one all over, and the texel
    // counts in the alpha alone.
    constexpr Mix plain{zero, zero, zero, primitive}, plain_cover{texel, zero, primitive, zero};
    constexpr DisplayCommand one_colour = combine(plain, plain_cover, unchanged, unchanged);

    // What burns in a fire grid is as bright as it is dense.
    constexpr DisplayCommand fire_grid =
        combine({primitive, environment, texel_alpha, environment}, cover, unchanged, {combined, zero, shade, zero});

    const SpriteFrame frame;
    frame.put_square(flame_model, 50, two_images);
    frame.put_square(smoke_model, 50, two_images);
    // The soft square sets up its own state, so the frame's beginning is not needed, but its end
    // is.
    put(game::glow_model, {call(soft_square(100, fire_grid)), call(frame.end)});
    frame.put_square(puff_model, 10, one_colour);
    frame.put_square(glow_square, 10, one_image);
    frame.put_square(pulse_model, 40, two_images);
    frame.put_square(spark_square, 16, cool_image);
    put(flare_model, {call(soft_square(60, fire_grid)), call(frame.end)});

    set_square(ripple_corners, 32, 32);
    for (u32 i = 0; i < 4; ++i) { // it lies on the water
        // Lays the upright square flat. The height has to be copied to z before it is cleared: a
        // corner at y = -32 ends at z = 32 and y = 0.
        ripple_corners[i].position[2] = s16(-ripple_corners[i].position[1]);
        ripple_corners[i].position[1] = 0;
        constexpr u8 night[]{140, 172, 250}; // which the game's own colour doesn't know of
        for (s32 part = 0; part < 3; ++part) ripple_corners[i].colour[part] = night[part];
    }
    // Multiplies the primitive colour by that of the corners, which is how the night tint gets in:
    // a red of 200 with the corner's 140 of 255 comes to about 110.
    constexpr DisplayCommand tinted = combine({primitive, zero, shade, zero}, plain_cover, unchanged, unchanged);
    put(ripple_model,
        {call(frame.begin), tinted, load_vertices(ripple_corners, 4), triangles(0, 1, 2, 0, 2, 3), call(frame.end)});
    // The negative half width exchanges left and right, so the first corner is at x = 20 and the
    // image is not mirrored for the viewer.
    set_square(spark_line_corners, -20, 100, 31, 63); // x points to the left
    constexpr float piece = 10;
    for (u32 i = 0; i < 4; ++i) {
        // These corners go row by row, not around as in set_square: (-10, -10), (10, -10), (-10,
        // 10), (10, 10). Triangles over them need other numbers.
        set_corner(debris_corners[i], {i % 2 ? piece : -piece, i / 2 ? piece : -piece, 0});
        constexpr u8 normal[]{0, 0, 127};
        // Lit models keep a normal where others keep a colour. This one points along z; the alpha
        // stays at 255.
        for (s32 axis = 0; axis < 3; ++axis) debris_corners[i].colour[axis] = normal[axis];
    }
}

/// Half a ball of fire, whose image runs around it.
void put_blast_model() {
    using namespace gfx;
    // Each ring has one corner more than it has sides. The first and the last lie at the same
    // place but have columns 0 and 32, so the image can close round the ball without running
    // backwards over the last side.
    constexpr u32 sides = 7, rings = 4;
    constexpr float radius = 100;
    const Ptr<Vertex> corners = place<Vertex>(rings * (sides + 1));
    for (u32 ring = 0; ring < rings; ++ring) {
        // Rings stand at 0, 30, 60 and 90 degrees. In the last one all corners meet at the top,
        // (0, 100, 0), so one of the two triangles of each uppermost square has no area.
        const double up = ring * pi / 2 / (rings - 1);
        for (u32 side = 0; side <= sides; ++side) {
            const double angle = side * turn / sides;
            set_corner(corners[s32(ring * (sides + 1) + side)],
                       {float(radius * std::cos(up) * std::sin(angle)), float(radius * std::sin(up)),
                        float(radius * std::cos(up) * std::cos(angle))},
                       float(side) * 32 / sides, 31 - float(ring) * 31 / (rings - 1));
        }
    }
    const SpriteFrame frame;
    constexpr Mix painted{texel, zero, primitive, zero}, dense{zero, zero, zero, primitive};
    u32 i = 0;
    // Appends to the model and counts as it goes. With 5 commands to begin, 21 for the sides and 2
    // to end, the model needs room for 28; more sides or rings need more.
    const auto add = [&](DisplayCommand command) { blast_model[i++] = command; };
    // The frame's beginning switches culling off, so it has to be switched on again after that
    // call. Otherwise the far side of the ball would show through the near one.
    for (const DisplayCommand command :
         {call(frame.begin), combine(painted, dense, unchanged, unchanged), primitive_colour(0xFFFFFFC8),
          geometry(0, cull_back), load_vertices(corners, rings * (sides + 1))})
        add(command);
    for (u32 ring = 0; ring + 1 < rings; ++ring) {
        for (u32 side = 0; side < sides; ++side) {
            const u32 a = ring * (sides + 1) + side, b = a + 1, above = a + sides + 1;
            add(triangles(a, b, above + 1, a, above + 1, above));
        }
    }
    add(call(frame.end));
    add(end());
}

// --- flames and smoke ------------------------------------------------------------------------------------------------

void put_flames() {
    put_images(flame_images, flame_frames);
    put_images(flash_flame_images, flame_frames);
    put_images(smoke_images, smoke_frames);
    put_images(puffs_of_shots, puff_frames);
    // Fading starts with the sixth image. The entries before it are not written here.
    for (u32 i = 5; i < images_of_flames; ++i) {
        flame_fades[i] = 40;
        smoke_fades[i] = 17;
    }
    const FlameConstants& flames = *flame_constants;
    flames.smoke_rise = flames.puff_rise = 1.5;
    flames.flame_turn = flames.flash_flame_turn = flames.dark_smoke_turn = flames.light_smoke_turn = pi;
    flames.glow_turn = flames.drifting_smoke_turn = pi;
    flames.scattered_smoke_loss = flames.scattered_flame_loss = 0.5;

    const PuffConstants& puffs = *puff_constants;
    puffs.drift_indoors = 1;
    puffs.growth = 0.12;
    puffs.turn = pi;

    put_images(trail_smoke_images, trail_frames);
    for (u32 i = 0; i < 2; ++i) {
        trail_flame_images[i] = muzzle_flash_image(false, i);
        trail_flame_jet_images[i] = muzzle_flash_image(true, i);
    }
    const TrailFlameConstants& trails = *trail_flame_constants;
    trails.turn = trails.first_turn = trails.smoke_turn = pi;
    trails.half_length = 12; // so that pieces join
}

// --- sparks and debris -----------------------------------------------------------------------------------------------

void put_sparks() {
    put_images(spark_line_images, lightning_frames);
    spark_line_constants->half = 2;
    spark_line_constants->half_length = 100;

    const SparkConstants& sparks = *spark_constants;
    sparks.speed_kept = 0.2;
    sparks.gravity = 2;
    // The minus turns the fall into a rise and the half takes speed away: a spark that comes down
    // at 8 goes up again at 4.
    sparks.bounce = -0.5;
    sparks.added_speed = 0.5;
    sparks.rise = 2;

    using namespace gfx;
    constexpr Mix plain{zero, zero, zero, shade};
    constexpr u32 translucent_lines = 0x00507858;
    // The lines take colour and alpha from their corners, without an image. The list at the end
    // has to follow, since it brings back light, fog and the usual mix.
    put(falling_beam_begin,
        {pipe_sync(), geometry(cull_back | lit | fogged, 0), geometry(0, depth_buffered | shaded | smooth),
         combine(plain, plain), render_mode(translucent_lines)});
    put(falling_beam_end,
        {pipe_sync(), geometry(0, cull_back | lit | fogged), render_mode(surface_in_fog), lit_texture});

    const DebrisConstants& debris = *debris_constants;
    debris.drag = 0.95;
    debris.gravity = gravity;
    debris.spin_kept = 0.98;
    debris.size_divisor = 50;
    debris.half_turn = debris.half_spin = pi;
    debris.turn_steps = debris.cone_steps = debris.middle_spin = 256;
    debris.spin_steps = 8192;
}

// --- light -----------------------------------------------------------------------------------------------------------

void put_glows() {
    put_images(pulse_images, wave_frames);
    put_images(blast_images, blast_frames);
    // All images of the blast were drawn with the same colours, so each entry points to one
    // palette.
    for (u32 i = 0; i < blast_palettes.count; ++i) blast_palettes[i] = blast_colours.start;

    const GlowConstants& glows = *glow_constants;
    glows.pulse_loss = 0.02;
    glows.orb_growth = 0.01;
    glows.orb_loss = 0.015;
    glows.orb_late_growth = 0.02;
    glows.marker_y = glows.marker_b_y = 50;
    glows.marker_z = glows.marker_b_z = 100;
    glows.marker_turn = glows.marker_b_turn = pi / 2;
    glows.blast_glow_height = glows.far_blast_glow_height = 50;
    glows.blast_growth = glows.far_blast_growth = 0.02;
    glows.blast_rise = glows.far_blast_rise = 0.03;

    const SparkLightConstants& sparks = *spark_light_constants;
    sparks.spark_loss = 0.1;
    sparks.spark_size = 0.5;
    sparks.spark_turn = sparks.ring_turn = pi;
    sparks.orb_growth = 0.01;
    sparks.orb_loss = 0.02;
}

void put_lamps() {
    const LampLightConstants& lamps = *lamp_light_constants;
    lamps.beam_scale = 0.01; // the cone is 100 long
    // Five cones of 100 make a beam of 500, the same as spot_distance below. Change the two
    // together, or the beam and its spot no longer end alike.
    lamps.longest_beam = 5;
    lamps.glow_x = 2;
    lamps.glow_turn = pi;
    // At the full distance of 500 the loss is 0.4, so of the 1.1 at the start 0.7 is left.
    lamps.spot_loss = 0.0008;
    lamps.spot_brightness = 1.1;
    lamps.full_density = 255;
    lamps.spot_distance = 500;
    lamps.smallest_spot = 0.4;
    lamps.largest_spot = 1.8;
    lamps.beam_hidden_from = lamps.spot_hidden_from = 2;

    // The turns bring a difference between two headings back to between minus and plus half a turn
    // before it is compared. A difference of 350 degrees, about 6.11, becomes -0.17 and so lies
    // within a limit of 0.35; without this it would seem far off.
    const auto limit = [](const AngleLimit& angle, double widest) {
        angle.half_turn = pi;
        angle.minus_half_turn = -pi;
        angle.turn = angle.other_turn = turn;
        angle.left = angle.right = widest;
    };
    const GlareConstants& glare = *glare_constants;
    glare.nearest = 150;
    glare.axis = 100;
    limit(*glare.shines_at_eye, 0.35);
    limit(*glare.is_in_view, 0.6);
    limit(*glare.is_in_view_upright, 0.45);
    limit(*glare.shines_at_eye_upright, 0.35);
    glare.offset = 30;
    glare.rise = 2;
    glare.loss_to_left = glare.loss_to_right = 7;
    glare.density = 127;
    // At 0.35, the limit of shines_at_eye, this loss comes to 127.75, just more than the density
    // of 127. A wider limit would need a smaller loss for the glare to fade out smoothly.
    glare.loss_above = glare.loss_below = 365;
    glare.upright_loss = 1;
    glare.upright_density = 128;
    glare.distance = 50;
}

// --- water -----------------------------------------------------------------------------------------------------------

void put_water() {
    const RingConstants& rings = *ring_constants;
    rings.bob->turn = turn;
    rings.bob->times = 1;
    // At this growth a ring needs 40 steps to a size of 1, but only 16 to the 0.4 of the rings on
    // water.
    rings.growth = 0.025;
    rings.final_size = 1;
    rings.water_size = 0.4; // a runner's end when they have faded: flashes of weapons need the room
    for (u32 i = 0; i < water_ring_bobs.count; ++i) {
        water_ring_bobs[i].turn = turn;
        water_ring_bobs[i].times = 1;
    }
    // From 200, a loss of 3.3 takes 61 steps to reach nothing and the 1.6 of clear water takes
    // 125, so rings last about twice as long there.
    deep_water_fade->loss = 3.3;
    clear_water_fade->loss = 1.6;
    deep_water_fade->first = clear_water_fade->first = 200;
    const PulseModelConstants& pulse = *pulse_model_constants;
    pulse.growth = 0.06;
    pulse.largest = 2;
    pulse.x = pulse.z = 5000;

    put_images(ripple_images, ripple_frames);
    put_images(ripple_images_of_set_0, ripple_frames);
    put_images(ripple_images_of_set_6, ripple_frames);
    put_images(ripple_images_of_set_7, ripple_frames);
    ripple_constants->first_height = ripple_constants->height = 1;
    ripple_constants->turn = pi;

    const HazeConstants& sheets = *haze_constants;
    sheets.drift = 0.005;
    sheets.lowest_ceiling = -1000;
    sheets.under_ceiling = -5;
    sheets.rising_drift = 0.01;
    sheets.highest = -288; // a little over the floor of the well's vault
    sheets.rise = 0.1;

    constexpr u32 colours[]{0x5A828CA0, 0x3C5A64B4, 0x284650BE, 0x78A0AA8C, 0x466E78AA};
    // The loop goes by the table's count, so the list above needs at least as many colours.
    for (u32 i = 0; i < water_colours.count; ++i) water_colours[i] = colours[i];
    const WaterConstants& water = *water_constants;
    water.drift = 0.004;
    water.wave_speed = 0.15;
    water.surface_depth = 0; // feet have to come below it in the yard's ford
    // From 2 up to 8 the waves need 30 steps at 0.2, and back again 120 at 0.05: they rise quickly
    // and calm down slowly.
    water.highest_waves = 8;
    water.waves_grow = 0.2;
    water.lowest_waves = 2;
    water.waves_calm_down = 0.05;
    // There is one gap fewer than there are steps, and the gaps together make two whole turns.
    // With 9 steps each gap would be a quarter turn, and the last step would have the same height
    // as the first of the next tile.
    water.wave_step = 2 * turn / (wave_steps - 1); // so that tiles join
    water.height_of_third_colour = -30;
    water.tile_size = water.piece_size = 600;
    water_height = -10000;
}

// --- cloth -----------------------------------------------------------------------------------------------------------

/// As blue and grey as the storm, with folds, and a hem of brass thread. The image's columns run down the coat.
void put_cloth() {
    constexpr s32 length = 64, width = 16, folds = 32, hem = 58;
    // Packs a colour into 16 bits: five each for red, green and blue, and a last one that makes it
    // opaque. Shares are clamped first, since one above 1 would spill into the bits of its
    // neighbour.
    const auto texel = [](double red, double green, double blue) {
        const auto five_bits = [](double share) { return u32(std::clamp(share, 0.0, 1.0) * 31); };
        return u16(five_bits(red) << 11 | five_bits(green) << 6 | five_bits(blue) << 1 | 1);
    };
    // The palette has 32 shades of cloth, then the same 32 in brass, with light from 0.45 up to 1.
    // Adding 32 to a shade's number thus changes the material and keeps the fold.
    for (s32 shade = 0; shade < folds; ++shade) {
        const double light = 0.45 + 0.55 * shade / (folds - 1);
        cloth_colours[u32(shade)] = texel(0.38 * light, 0.47 * light, 0.62 * light);
        cloth_colours[u32(folds + shade)] = texel(0.95 * light, 0.74 * light, 0.32 * light);
    }
    const auto fold = [](s32 x, s32 y) {
        const float rough = art::noise({float(x) * 0.12f, float(y) * 0.5f}, 2, 71);
        // The upper limit lies just below 1, so that the result is at most 31. A full 1 would give
        // 32, which is already the darkest brass.
        return s32(std::clamp(0.5 + 0.35 * std::sin(y * 1.1 + x * 0.04) + (rough - 0.5) * 0.5, 0.0, 0.999) * folds);
    };
    // The image holds palette numbers, 63 at most. Brass runs along columns 58 and 60 and along
    // row 1.
    for (s32 y = 0; y < width; ++y)
        for (s32 x = 0; x < length; ++x)
            cloth_image[u32(y * length + x)] = u8(fold(x, y) + (x == hem || x == hem + 2 || y == 1 ? folds : 0));
    // This image holds colours themselves, read back from the palette, so the palette has to be
    // filled first. Halving the shade leaves 0 to 15, the darker half of the cloth.
    for (s32 y = 0; y < 12; ++y)
        for (s32 x = 0; x < 32; ++x) cloth_side_image[u32(y * 32 + x)] = cloth_colours[u32(fold(x, y) / 2)].value();

    // The first 16 are four squares, whose columns meet at 28, where the upper part of the cloth
    // joins the lower. The last 6 are the two triangles at the sides. There are 22 in all, and
    // cloth_corner_count must not be more.
    constexpr s16 corners[][2]{{28, 0}, {0, 0},  {0, 16},  {28, 16}, {28, 16}, {0, 16},  {0, 32},  {28, 32},
                               {63, 0}, {28, 0}, {28, 16}, {63, 16}, {63, 16}, {28, 16}, {28, 32}, {63, 32},
                               {0, 0},  {0, 11}, {28, 0},  {28, 0},  {0, 0},   {0, 11}};
    for (u32 i = 0; i < cloth_corner_count; ++i) {
        cloth_texture_corners[i].s = s16(corners[i][0] * 64);
        cloth_texture_corners[i].t = s16(corners[i][1] * 64);
    }
    const ClothConstants& cloth = *cloth_constants;
    cloth.upper_length = -28;
    for (const ClothConstants::Side* side : {&*cloth.first_side, &*cloth.side}) {
        side->up = 5;
        side->left = 26;
        side->right = -26;
    }
    cloth.normal_length = 120;
    // For corners 16 to 21, the other two of the same triangle: 16 has 17 and 18, and 19 has 20
    // and 21. Exchanging the two lists would reverse the sense in which the triangles are gone
    // round.
    constexpr s32 before[]{17, 18, 16, 20, 21, 19}, after[]{18, 16, 17, 21, 19, 20};
    for (s32 i = 0; i < 6; ++i) {
        cloth.corners_before[i] = before[i];
        cloth.corners_after[i] = after[i];
    }
    // Together with the 28 of the upper part this makes 63, the last column of the image, so the
    // cloth has one texel to a unit of length.
    cloth.lower_length = 35;
    cloth.weight = 14;
}

} // namespace

// The functions do not depend on each other: put_blast_model, for one, makes its own SpriteFrame.
// Inside put_cloth and put_sprite_models, however, the order of steps counts.
void effects_data() {
    put_sprite_models();
    put_blast_model();
    put_flames();
    put_sparks();
    put_glows();
    put_lamps();
    put_water();
    put_cloth();
    burden_place->x = 10;
    view_model_place->z = 60;
}

} // namespace cartridge
