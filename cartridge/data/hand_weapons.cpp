/// Weapons in the hand: how they look, fire, are reloaded and flash.
#include "cartridge/models/hand_weapons.hpp"
#include "cartridge/display_list.hpp"
#include "cartridge/figures/motions.hpp"
#include "cartridge/models/muzzle_flash.hpp"

#include "game/weapons/hand/attachments.hpp"
#include "game/weapons/hand/casings.hpp"
#include "game/weapons/hand/firing.hpp"
#include "game/weapons/hand/hand_weapons.hpp"
#include "game/weapons/hand/hit_glow.hpp"
#include "game/weapons/hand/muzzle_flash.hpp"

#include <numbers>

namespace cartridge {

using namespace game;

namespace {

constexpr double pi = std::numbers::pi;

// Gives each weapon number its model. Several weapons share one model, so the lists are placed
// once per model and the weapons only point to them.
void looks() {
    constexpr struct {
        u8 weapon;
        WeaponModel model;
    } others[]{
        {Weapon::repeater, WeaponModel::repeater},
        {Weapon::scatter_gun, WeaponModel::scatter_gun},
        {Weapon::launcher, WeaponModel::launcher},
        {Weapon::enemy_repeater, WeaponModel::repeater},
        {Weapon::swept_gun, WeaponModel::repeater},
        {Weapon::flame_thrower, WeaponModel::launcher},
        {Weapon::rocket, WeaponModel::launcher},
        {Weapon::turning_barrels, WeaponModel::launcher},
        {Weapon::fast_gun, WeaponModel::repeater},
        {Weapon::slow_gun, WeaponModel::repeater},
        {14, WeaponModel::tool},
        {Weapon::tool, WeaponModel::tool},
        {16, WeaponModel::tool},
        {17, WeaponModel::tool},
        {Weapon::pole, WeaponModel::pole},
        {Weapon::quiet_gun, WeaponModel::quiet_gun},
    };
    Ptr<Ptr<DisplayCommand>> by_model[u32(WeaponModel::count)];
    for (u32 i = 0; i < std::size(by_model); ++i) {
        const auto model = WeaponModel(i);
        // These two models have no second part, so only their first pointer is written. Asking
        // weapon_model for part 1 is left to the others.
        const bool has_one_part = model == WeaponModel::launcher || model == WeaponModel::pole;
        by_model[i] = place<Ptr<DisplayCommand>>(2);
        by_model[i][0] = weapon_model(model, 0);
        if (!has_one_part) by_model[i][1] = weapon_model(model, 1);
    }
    // The hand gun is the default for every number, and the table then overwrites the exceptions.
    // The order matters: the other way round, this loop would wipe them out. A new weapon that
    // isn't in the table looks like the hand gun.
    for (u32 i = 0; i < weapon_models.count; ++i) weapon_models[i] = by_model[u32(WeaponModel::hand_gun)];
    for (const auto& [weapon, model] : others) weapon_models[weapon] = by_model[u32(model)];
}

void holding() {
    hand_weapon_constants->let_go_frame = hand_weapon_constants->other_let_go_frame = 8;
    second_weapon_constants->turn = pi;
    second_weapon_constants->widest_tilt = 1;
    second_weapon_constants->tilt_step = 0.1;
    launcher_hidden_at[0] = launcher_hidden_at[1] = 1000; // never

    const AttachmentConstants& mounts = *attachment_constants;
    mounts.tank_x = -10;
    mounts.hand_gun_sights_z = 4;
    mounts.long_gun_sights[0].y = -10.6; // y is down on weapons
    mounts.long_gun_sights[0].z = 10;
    mounts.long_gun_sights[1].y = -10;
    mounts.long_gun_sights[1].z = 8;
    // By the same sign rule this lamp, at 1.2, sits below the weapon's origin, while the scatter
    // gun's, at -0.6, sits just above it.
    mounts.hand_gun_lamp->y = 1.2;
    mounts.hand_gun_lamp->z = 18.5;
    mounts.repeater_lamp_z = 40;
    mounts.scatter_gun_lamp->y = -0.6;
    mounts.scatter_gun_lamp->z = 55;
}

void firing() {
    // One entry per frame of the movement. The loops below run to the length of the game's tables,
    // so these lists must not be shorter than those. The pump starts and ends at 0, and rests at
    // -8 for two frames.
    constexpr s8 slide[]{-3, -5, -6, -4, -2}, pump[]{0, -3, -6, -8, -8, -6, -3, 0}; // backwards
    for (u32 i = 0; i < slide_way.count; ++i) slide_way[i] = slide[i];
    for (u32 i = 0; i < pump_way.count; ++i) pump_way[i] = pump[i];

    const ReloadFrames& frames = *reload_frames;
    // The reload is timed from two frames of the motion, so a change to those moves everything
    // here along. The magazine is hidden from one frame before it comes out until the new one goes
    // in, and the slide closes three frames after that.
    frames.magazine_out = frames.repeaters_magazine_out = magazine_out_frame;
    frames.hidden_from = magazine_out_frame - 1;
    frames.hidden_until = frames.repeaters_magazine_in = frames.magazine_in = magazine_in_frame;
    frames.slide_closes = magazine_in_frame + 3;
    frames.barrel_turn = 0.6;
}

void dropping() {
    struct Class {
        s8 port_x, port_y;
        s16 x, y, z; // of the way, in tenths from the hand: it leads from the port up and to the right
    };
    // One row per class of casing. The way is in tenths: 72, 102, 30 stands for 7.2, 10.2 and 3
    // units from the hand.
    constexpr Class classes[]{{8, 5, 72, 102, 30}, {14, 8, 134, 122, 42}, {16, 7, 156, 102, 34}, {20, 8, 0, 0, 0}};
    for (u32 i = 0; i < std::size(classes); ++i) {
        casing_ports[i].x = classes[i].port_x;
        casing_ports[i].y = classes[i].port_y;
        // The port is written before this check, so a class beyond the end of the ways still gets
        // its port. The zeros in the last row only fill up the struct.
        if (i == casing_ways.count) break;
        casing_ways[i].x = classes[i].x;
        casing_ways[i].y = classes[i].y;
        casing_ways[i].z = classes[i].z;
    }
    const CasingConstants& casings = *casing_constants;
    casings.slide_on_floor = 0.3;
    // A negative factor turns a speed round as well as shrinking it: -0.5 makes -4 into 2. The
    // magazines' bounce below is weaker, at -0.3.
    casings.bounce = -0.5;
    for (s32 axis = 0; axis < 3; ++axis) casings.spin_left[axis] = 0.6;
    casings.tenth = 0.1;
    casings.one = 1;
    casings.spin = pi;
    // Pi over 16 is a step of 11.25 degrees. The magazines' divisor of 32 halves that to 5.625.
    casings.spin_divisor = 16;

    const MagazineConstants& magazines = *magazine_constants;
    magazines.bounce = -0.3;
    magazines.brake_on_floor = -0.05;
    magazines.spin = pi;
    magazines.spin_divisor = 32;
    magazines.spin_left = 0.5;
    magazines.towards_x = magazines.from_x = 6;
    magazines.towards_y = -1;
    magazines.brake = -0.02;
    magazines.most_pitch = magazines.least_pitch = magazines.most_roll = magazines.least_roll = 1.5;
    magazines.righting = 0.05;
    magazines.long_x = 10;
    magazines.long_towards_y = -1;
    magazines.long_brake = -0.02;
}

// --- flashes ---------------------------------------------------------------------------------------------------------

struct Corner {
    Point place;
    float s, t; // texels
};
// Places the corners in the order given, which is the order that the triangles' indexes count in.
// Positions are cut to whole units towards zero, so opposite sides stay symmetrical: 14.4 and
// -14.4 become 14 and -14.
Ptr<Vertex> place_vertices(std::initializer_list<Corner> corners) {
    const auto vertices = place<Vertex>(u32(corners.size()));
    s32 i = 0;
    for (const Corner& corner : corners) {
        const Vertex& vertex = vertices[i++];
        vertex.position[0] = s16(corner.place.x);
        vertex.position[1] = s16(corner.place.y);
        vertex.position[2] = s16(corner.place.z);
        // A texel is 64 units here, so a side of 32 texels is 2048. As the result must fit in 16
        // signed bits, a corner can't lie beyond texel 511.
        vertex.texture[0] = s16(corner.s * 64); // the views halve them
        vertex.texture[1] = s16(corner.t * 64);
        for (s32 channel = 0; channel < 4; ++channel) vertex.colour[channel] = 255;
    }
    return vertices;
}

/// The first layer leaves its modes to the second one, which puts them back.
template <class Star, class Jet> void flash(Star star, Jet jet, float half_width, float length) {
    using namespace gfx;
    constexpr u32 translucent = 0xC81049D8;
    constexpr float side = 32;
    // The star is a square across the barrel, two units in front of the origin. The jet is
    // narrower, at 0.6 of the star's half width, and runs along z.
    const float w = half_width, thin = half_width * 0.6f;
    // Culling and lighting go off here and stay off for the jet, so the star has to be drawn
    // first, and the jet right after it.
    put(star, {pipe_sync(), geometry(cull_back | lit, 0), render_mode(translucent),
               load_vertices(
                   place_vertices(
                       {{{-w, -w, 2}, 0, side}, {{w, -w, 2}, side, side}, {{w, w, 2}, side, 0}, {{-w, w, 2}, 0, 0}}),
                   4),
               triangles(0, 1, 2, 0, 2, 3)});
    // Two upright rectangles that cross at right angles along the z axis, so that the jet has some
    // width from whichever side it is seen. With culling off, both of their faces show.
    const auto crossed = place_vertices({{{-thin, 0, 0}, 0, 0},
                                         {{thin, 0, 0}, side, 0},
                                         {{thin, 0, length}, side, side},
                                         {{-thin, 0, length}, 0, side},
                                         {{0, -thin, 0}, 0, 0},
                                         {{0, thin, 0}, side, 0},
                                         {{0, thin, length}, side, side},
                                         {{0, -thin, length}, 0, side}});
    // The triangles come before the sync, as they still need the star's modes. Only then do
    // culling, lighting and the view's render mode return; without that, whatever is drawn next
    // would be translucent and unlit.
    put(jet, {load_vertices(crossed, 8), triangles(0, 1, 2, 0, 2, 3), triangles(4, 5, 6, 4, 6, 7), pipe_sync(),
              geometry(0, cull_back | lit), render_mode(surface_in_fog)});
}

void flashes() {
    flash(small_flash, small_flash_jet, 10, 24);
    flash(repeater_flash, repeater_flash_jet, 15, 40);
    flash(wide_flash, wide_flash_jet, 24, 50);
    flash(large_flash, large_flash_jet, 26, 60);
    // These flashes alternate between two images. The small jet and both layers of the repeater's
    // flash are given a single image, below.
    for (u32 frame = 0; frame < 2; ++frame) {
        const u32 star = muzzle_flash_image(false, frame), jet = muzzle_flash_image(true, frame);
        wide_flash_images[frame] = large_flash_images[frame] = small_flash_images[frame] = star;
        wide_flash_jet_images[frame] = large_flash_jet_images[frame] = jet;
    }
    repeater_flash_images[0] = muzzle_flash_image(false, 0);
    small_flash_jet_images[0] = repeater_flash_jet_images[0] = muzzle_flash_image(true, 0);

    hit_glow_growth = 0.25;
    // The square is 32 units wide and its image 32 texels, numbered 0 to 31, so the far edge is 31
    // * 64 = 1984.
    constexpr s16 half = 16, last = 31 * 64;
    constexpr s16 corners[4][4]{
        {-half, -half, 0, last}, {half, -half, last, last}, {half, half, last, 0}, {-half, half, 0, 0}};
    // Each row of corners holds x, y, s and t, which is why the texture is read two places after
    // the position.
    for (u32 i = 0; i < 4; ++i) {
        const Vertex& vertex = hit_glow_square[i];
        for (s32 axis = 0; axis < 2; ++axis) {
            vertex.position[axis] = corners[i][axis];
            vertex.texture[axis] = corners[i][axis + 2];
        }
        for (s32 channel = 0; channel < 4; ++channel) vertex.colour[channel] = 255;
    }
}

} // namespace

void hand_weapons_data() {
    looks();
    holding();
    firing();
    dropping();
    flashes();
}

} // namespace cartridge
