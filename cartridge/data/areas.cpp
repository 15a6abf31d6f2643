/// How the sample's areas are lit: a castle at night, under a low golden moon.
#include "cartridge/display_list.hpp"
#include "cartridge/maps/maps.hpp"

#include "game/graphics/frame.hpp"
#include "game/world/area_drawing.hpp"
#include "game/world/lights.hpp"
#include "game/world/scenery.hpp"
#include "game/world/weapons.hpp"
#include "game/world/zones.hpp"

#include <cmath>
#include <numbers>

namespace cartridge {

using namespace game;

// --- the tables of light and fog -------------------------------------------------------------------------------------

namespace {

/// Together they stay below 256, or what faces the light would lose its colour.
struct Light {
    LightColour ambient, light;
};
constexpr Light moonlight{{58, 52, 88}, {196, 164, 124}}, night_sky{{58, 52, 88}, {50, 36, 70}},
    lamplight{{78, 62, 64}, {214, 164, 102}}, own_lantern{{42, 31, 27}, {213, 159, 97}},
    lights_out{{18, 17, 30}, {0, 0, 0}};
/// What blasts make of the ambient light. Beside any other light only its red may reach 255: if green did, too, stones
/// would turn green.
constexpr LightColour fire{190, 90, 40};

void put_colour(const auto& place, LightColour colour) {
    place[0] = colour.red, place[1] = colour.green, place[2] = colour.blue;
}

/// The same rows for maps of every style.
void put_row(u32 row, const Light& lit, const Light& unlit) {
    for (u32 place = row; place < lit_rows.count; place += 16) {
        put_colour(lit_rows[place].ambient, lit.ambient);
        put_colour(lit_rows[place].light, lit.light);
        put_colour(unlit_rows[place].ambient, unlit.ambient);
        put_colour(unlit_rows[place].light, unlit.light);
    }
}

void put_light_and_fog() {
    for (u32 row = 0; row < 16; ++row) put_row(row, moonlight, lights_out);
    put_row(Lighting::night_sky, night_sky, night_sky);
    put_row(Lighting::lamplight, lamplight, lights_out);
    for (const u32 row : {14, 15}) put_row(row, own_lantern, own_lantern);

    for (u32 i = 0; i < fog_rows.count; ++i) { // the far ends of halls lose themselves in the dark
        put_colour(fog_rows[i].colour, {12, 9, 18});
        fog_rows[i].start = 994;
        fog_rows[i].end = 1002;
    }
    // And where she has only her own lantern, all that it doesn't reach.
    for (u32 i = Lighting::needs_lamp; i < fog_rows.count; i += 16) {
        put_colour(fog_rows[i].colour, {4, 3, 6});
        fog_rows[i].start = 972;
        fog_rows[i].end = 993;
    }
}

// --- lamps -----------------------------------------------------------------------------------------------------------

constexpr double reach = 1500, strength = 1.2, half_angle = 0.6;

void put_lamp(const LampStrength& lamp) {
    lamp.reach = reach;
    lamp.at_lamp = strength;
    for (s32 i = 0; i < 3; ++i) {
        lamp.channels[i].brightest = 255;
        lamp.channels[i].least_share = 0.25;
    }
    lamp.direction_length = 127;
}

void put_player_lamp(const LampCone& cone, const LampBeam& beam) {
    cone.left = cone.right = half_angle;
    beam.loss = 1 / reach;
    beam.at_lamp = strength;
    beam.loss_to_left = beam.loss_to_right = 1 / half_angle;
    beam.in_middle = 1;
    for (s32 i = 0; i < 3; ++i) beam.brightest[i] = 255;
}

void put_lamps() {
    put_lamp(*lamps_on_characters);
    put_lamp(*lamps_on_things);
    put_lamp(*lamps_on_scenery);
    put_player_lamp(*lamp_cone_on_characters, *lamp_beam_on_characters);
    put_player_lamp(*lamp_cone_on_things, *lamp_beam_on_things);
    put_player_lamp(*lamp_cone_on_scenery, *lamp_beam_on_scenery);
    lit_height_of_things = lit_height_of_scenery = 0.5;

    // An enemy's lamp tints a room from 1000 away on.
    const LampTint& tint = *lamp_tint;
    tint.divisor = 1;
    tint.red_strength = 60, tint.red_loss = 0.06;
    tint.green_strength = 70, tint.green_loss = 0.07;
    tint.blue_strength = 80, tint.blue_loss = 0.08;

    // Blasts glow up and down again, for half a second each.
    flash_rise = 15;
    flash_frames = 30;
    put_colour(flash_colour, fire);
}

// --- scenery ---------------------------------------------------------------------------------------------------------

/// Eight staves, a hoop round them, and a lid.
Ptr<DisplayCommand> barrel() {
    using namespace gfx;
    constexpr u32 staves = 8;
    constexpr struct { float radius, height; } rings[]{{33, 0}, {40, 34}, {40, 46}, {33, 80}, {33, 80}};
    constexpr u32 lid = 4, wood = 0x8C5C34FF, iron = 0x565660FF;
    const auto vertices = place<Vertex>(staves * u32(std::size(rings)));
    for (u32 ring = 0; ring < std::size(rings); ++ring) {
        for (u32 i = 0; i < staves; ++i) {
            const double angle = 2 * std::numbers::pi * i / staves;
            const Vertex& vertex = vertices[s32(ring * staves + i)];
            vertex.position[0] = s16(std::lround(rings[ring].radius * std::sin(angle)));
            vertex.position[1] = s16(rings[ring].height);
            vertex.position[2] = s16(std::lround(rings[ring].radius * std::cos(angle)));
            const auto normal = [&](double part) { return u8(s8(ring == lid ? 0 : std::lround(127 * part))); };
            vertex.colour[0] = normal(std::sin(angle));
            vertex.colour[1] = u8(ring == lid ? 127 : 0);
            vertex.colour[2] = normal(std::cos(angle));
            vertex.colour[3] = 255;
        }
    }
    std::vector<DisplayCommand> list{
        pipe_sync(), combine({primitive, zero, shade, zero}, {zero, zero, zero, one}, unchanged, unchanged),
        load_vertices(vertices, staves * lid)};
    for (u32 ring = 0; ring + 1 < lid; ++ring) {
        list.insert(list.end(), {pipe_sync(), primitive_colour(ring == 1 ? iron : wood)});
        for (u32 i = 0; i < staves; ++i) {
            const u32 a = ring * staves + i, b = ring * staves + (i + 1) % staves;
            list.push_back(triangles(a, b, b + staves, a, b + staves, a + staves));
        }
    }
    list.push_back(load_vertices(vertices + s32(lid * staves), staves));
    for (u32 i = 1; i + 1 < staves; ++i) list.push_back(triangle(0, i, i + 1));
    list.insert(list.end(), {pipe_sync(), lit_texture, end()});

    const auto placed = place<DisplayCommand>(u32(list.size()));
    for (u32 i = 0; i < list.size(); ++i) placed[s32(i)] = list[i];
    return placed;
}

void put_scenery() {
    scenery_end = -1;
    for (const Ptr<HalfTurn> turn : {Ptr<HalfTurn>(lit_scenery_turn), Ptr<HalfTurn>(plain_scenery_turn)}) {
        turn->in_map_units = 180;
        turn->in_radians = std::numbers::pi;
    }
    shade_height = 1;
    const auto models = place<Ptr<DisplayCommand>>({place_list({gfx::nothing()}), barrel()});
    for (u32 kind = 0; kind < scenery_models.count; ++kind) scenery_models[kind] = models;
}

} // namespace

void areas_data() {
    nearest_grounds = 100;
    put_light_and_fog();
    put_lamps();
    put_scenery();
}

} // namespace cartridge
