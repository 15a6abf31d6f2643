/// How shots, rockets, bombs and flames fly, and what they do.
#include "cartridge/display_list.hpp"
#include "cartridge/models/fire.hpp"

#include "game/weapons/aim_line.hpp"
#include "game/weapons/blasts.hpp"
#include "game/weapons/bombs.hpp"
#include "game/weapons/charges.hpp"
#include "game/weapons/flame_puffs.hpp"
#include "game/weapons/flame_stream.hpp"
#include "game/weapons/hits.hpp"
#include "game/weapons/impact_flash.hpp"
#include "game/weapons/rockets.hpp"
#include "game/weapons/seeking_shots.hpp"
#include "game/weapons/shots.hpp"
#include "game/weapons/trails.hpp"

#include <numbers>

namespace cartridge {

using namespace game;
using std::numbers::pi;

namespace {

// Shots, rockets and seeking shots all take their edge from this one value, so a change here moves
// it for the three together.
constexpr double world_edge = 10'000, degree = pi / 180;

// The table is written with one row to a weapon and then split into three parallel arrays, so that
// a weapon's number finds its sound, smoke and damage at the same index.
void put_shots() {
    struct Weapon {
        u8 sound, smoke, damage;
    };
    // The smokes in use are 0 to 2, so 255 cannot be taken for one of them.
    constexpr u8 no_smoke = 255;
    // Hand guns are for players; the next two are carried by enemies, too, and each hit takes twice as much from her.
    constexpr Weapon by_number[]{
        {28, 0, 10},      {29, 1, 3},       {30, 1, 4},        {31, 2, 0},       {28, 0, 4},       {32, 1, 4},
        {28, 0, 1},       {32, 1, 10},      {33, no_smoke, 0}, {31, 2, 0},       {33, 1, 1},       {32, 1, 3},
        {32, 1, 2},       {0, no_smoke, 0}, {0, no_smoke, 0},  {0, no_smoke, 0}, {0, no_smoke, 0}, {0, no_smoke, 0},
        {0, no_smoke, 0}, {55, 0, 4},       {34, no_smoke, 6},
    };
    // The bound is the number of rows, 21, not the size of the arrays. A new row therefore needs
    // room in all three of them.
    for (u32 i = 0; i < std::size(by_number); ++i) {
        shot_sounds[i] = by_number[i].sound;
        shot_smokes[i] = by_number[i].smoke;
        shot_damages[i] = by_number[i].damage;
    }
    for (u32 i = 0; i < opponents_muzzles.count; ++i) opponents_muzzles[i] = -20.0f;

    constexpr s8 pitches[]{0, 1, -1}, headings[]{0, -1, 1, -2, 2};
    // The bounds 3 and 5 here and below are the lengths of the two lists above. A longer list
    // needs its loop changed too, or its last values are left out.
    for (s32 i = 0; i < 3; ++i) pellet_spread->pitches[i] = pitches[i];
    for (s32 i = 0; i < 5; ++i) pellet_spread->headings[i] = headings[i];

    const ShotConstants& shots = *shot_constants;
    shots.world_edge = world_edge;
    shots.reach_in_scenes = shots.reach_of_played_opponents = shots.reach_of_enemies = 1000.0;
    shots.turret_height = 110;
    shots.turret_muzzle = -60;
    // The target lies 1000 beyond the muzzle, as far as the reaches above: -60 - 1000 = -1060.
    // Moving the muzzle means moving this as well.
    shots.turret_target = -1060;
    shots.heading_step = 0.02;
    shots.pitch_step = 0.015;

    const HitConstants& hits = *hit_constants;
    // The quarter turn is negative here, while the aim line and the flame stream have it positive,
    // so the three cannot simply share one constant.
    hits.wall_turn = -pi / 2;
    hits.radians_per_degree = degree;
    hits.box_turn = 1;
    hits.opponents_share = 0.7;

    // The images lie 512 bytes apart: the first at 0x01000200, the second at 0x01000400.
    for (u32 i = 0; i < impact_flash_images.count; ++i) impact_flash_images[i] = 0x01000200 + i * 512;
}

void put_aim_line() {
    const AimLineConstants& line = *aim_line_constants;
    line.frame_hidden_with_lamp = 2;
    line.frame_held = 1; // the first frame of a shot lifts the barrel already
    line.barrel = 50;
    line.mark_growth = 1000;
    line.mark_size = 0.3;
    line.search_length = 1000;
    line.reach = 4000;
    line.wall_turn = pi / 2;
    line.radians_per_degree = degree;

    const TrailConstants& trails = *trail_constants;
    trails.frame_wire_is_taken = trails.frame_wire_is_seen = 4.0;
    trails.lamp_offset = 5;
    constexpr double widths_end[]{300, 600, 1200};
    for (s32 i = 0; i < 3; ++i) trails.widths_end[i] = widths_end[i];
    trails.left_end_x = 8;
    trails.right_end_x = 10;
    trails.right_end_y = 2;
}

void put_missiles() {
    const RocketConstants& rockets = *rocket_constants;
    rockets.world_edge = world_edge;
    rockets.world_top = 2000;
    rockets.reach_in_scenes = rockets.reach_of_players = rockets.reach_of_enemies = 1000.0;
    rockets.smoke_height = 50;
    rockets.backwards = pi;
    rockets.widest_left = 0.8;
    // The same angle as to the left with its sign turned round; 0.8 radians are about 46 degrees.
    rockets.widest_right = -0.8;
    rockets.heading_share = rockets.pitch_share = 0.15;

    const SeekingShotConstants& seeking = *seeking_shot_constants;
    seeking.world_top = 1500;
    seeking.world_edge = world_edge;
    seeking.burst_turn = pi;
    seeking.speed = 25;
    seeking.added_speed = 10;

    const BombConstants& bombs = *bomb_constants;
    bombs.far_target = 200;
    bombs.speed_share = 0.1;
    bombs.turn_base = 1;
    bombs.blast_height = 10;
    bombs.gravity = bombs.gravity_rising = 1.0889;
    bombs.ceiling_margin = 50;
    bombs.ceiling_brake = 2;
    bombs.aimed_height = 60;
    bombs.bounce_on_box = bombs.bounce_on_floor = 0.5;
    bombs.bounce_on_wall = 0.6;

    const ChargeConstants& charges = *charge_constants;
    charges.height = 5;
    charges.stun_height = 150;

    const BlastConstants& blasts = *blast_constants; // a disc of scale 1 has a radius of 50
    blasts.large_growth = 0.25;
    blasts.small_growth = 0.1;
    blasts.height_on_characters = 178;
    // These equal the radius of a disc of scale 1, so a disc of another size needs them changed
    // too.
    blasts.reach_on_characters = blasts.reach_on_props = blasts.reach_on_things = 50.0;
    blasts.middle_of_characters = 0.5;
    blasts.height_on_props = 1.5;
    blasts.height_on_things = 6;
}

// --- the flame thrower -----------------------------------------------------------------------------------------------

constexpr u32 translucent = 0xC81049D8;

// Texture places are given in texels and stored times 64, so 31 becomes 1984; from 512 on the
// product no longer fits an s16. The third coordinate of the position is not written. The corner
// colour is plain white, and the mixes below do not draw on it.
void put_corner(const Vertex& vertex, s32 x, s32 y, s32 s, s32 t) {
    vertex.position[0] = s16(x);
    vertex.position[1] = s16(y);
    vertex.texture[0] = s16(s * 64);
    vertex.texture[1] = s16(t * 64);
    for (s32 i = 0; i < 4; ++i) vertex.colour[i] = 255;
}

/// A puff's layer: a square in whatever colour it has been given.
template <u32 Address, u32 Room> void put_puff(GlobalArray<Address, DisplayCommand, Room> model, s32 half) {
    using namespace gfx;
    // A mix gives (first - second) * third + fourth. The colour is thus the primitive colour
    // alone, and the cover is the texel times the primitive's alpha: two halves leave a quarter.
    // Whoever draws the model can tint and fade it by setting the primitive colour.
    constexpr Mix coloured{zero, zero, zero, primitive}, cover{texel, zero, primitive, zero};
    // Each call places four corners of its own, since the inner and the outer puff differ in size.
    const Ptr<Vertex> corners = place<Vertex>(4);
    put_corner(corners[0], -half, -half, 0, 31);
    put_corner(corners[1], half, -half, 31, 31);
    put_corner(corners[2], half, half, 31, 0);
    put_corner(corners[3], -half, half, 0, 0);
    // Culling and lighting are off while the square is drawn, so it shows from both sides and
    // keeps its flat colour. They are switched on again at the end, together with the usual render
    // mode and texture mix, or whatever is drawn next would inherit the flame's settings. Each
    // pipe_sync lets the drawing under way finish before modes change.
    put(model, {pipe_sync(), geometry(cull_back | lit, 0), combine(coloured, cover, unchanged, unchanged),
                render_mode(translucent), load_vertices(corners, 4), triangles(0, 1, 2, 0, 2, 3), pipe_sync(),
                geometry(0, cull_back | lit), render_mode(surface_in_fog), lit_texture});
}

void put_flames() {
    using namespace gfx;
    // Even entries take the first of two neighbouring images and odd ones the second, so stepping
    // through the table makes the fire flicker. The loop counts puff_images but fills
    // stream_images as well, which needs at least as many entries.
    for (u32 i = 0; i < puff_images.count; ++i) {
        puff_images[i] = fire_images + (first_ball + i % 2) * fire_image_bytes;
        stream_images[i] = fire_images + (first_jet + i % 2) * fire_image_bytes;
    }
    constexpr s32 half = 4;
    // Two four-cornered pieces cross at right angles, corners 0 to 3 spreading along x and 4 to 7
    // along y. Each is 8 units wide at one end and closes to a point on the axis at the other. The
    // two corners at the point share a position but take s 0 and 31, while the wide end takes only
    // s 15 to 16.
    put_corner(stream_mesh[0], -half, 0, 15, 0);
    put_corner(stream_mesh[1], 0, 0, 0, 31);
    put_corner(stream_mesh[2], 0, 0, 31, 31);
    put_corner(stream_mesh[3], half, 0, 16, 0);
    put_corner(stream_mesh[4], 0, half, 15, 0);
    put_corner(stream_mesh[5], 0, 0, 0, 31);
    put_corner(stream_mesh[6], 0, 0, 31, 31);
    put_corner(stream_mesh[7], 0, -half, 16, 0);
    // The texel blends from the environment colour at 0 to the primitive colour at full strength.
    // With the two colours set below, a dark texel is deep red and a bright one pale yellow;
    // halfway, green is (240 - 64) / 2 + 64 = 152. The cover is the texel itself, so dark parts of
    // the image also vanish.
    constexpr Mix hot{primitive, environment, texel, environment}, cover{zero, zero, zero, texel};
    // Both colours go back to white at the end, besides the modes, because they would otherwise
    // tint later models that mix with them.
    put(stream_model,
        {pipe_sync(), geometry(cull_back | lit, 0), combine(hot, cover, unchanged, unchanged), render_mode(translucent),
         primitive_colour(0xFFF0A0FF), environment_colour(0xE04000FF), load_vertices(stream_mesh, 8),
         triangles(0, 1, 2, 0, 2, 3), triangles(4, 5, 6, 4, 6, 7), pipe_sync(), geometry(0, cull_back | lit),
         render_mode(surface_in_fog), primitive_colour(0xFFFFFFFF), environment_colour(0xFFFFFFFF), lit_texture});
    put_puff(inner_puff_model, 10);
    put_puff(outer_puff_model, 14);

    const FlameStreamConstants& stream = *flame_stream_constants;
    stream.far_point = 1000;
    stream.longest = 600;
    stream.growth = 40;
    stream.piece_length = 160;
    stream.wall_turn = pi / 2;
    stream.radians_per_degree = degree;
    stream.barrel = 100;
    stream.width = 0.1;
    stream.retreat = 40;

    const FlamePuffConstants& puffs = *flame_puff_constants;
    puffs.first_turn = puffs.turn = pi;
    puffs.brake = 0.92;
    puffs.stop_distance = 30;
    puffs.growth = 0.03;
    puffs.rise = 0.5;
    puffs.fading_rise = 1.5;
    puffs.fading_growth = 0.05;
    puffs.step = 0.2;
    puffs.start_chance = 0.02;
    puffs.start_scale = 500;
    puffs.speed_chance = 0.02;
    puffs.first_speed = 1.2;
    puffs.speed_scale = 20;
}

} // namespace

void shots_data() {
    put_shots();
    put_aim_line();
    put_missiles();
    put_flames();
}

} // namespace cartridge
