/// The rounds of the weapon in hand, stacked in a box as in a magazine. A shot throws a casing out of it and the others
/// slide after; reloading drops them all and pushes new ones in. A launcher has its picture instead, with a rocket for
/// each that is left.
#pragma once

#include "game/two_d/sprites.hpp"

namespace game {

/// Empties it: the player's weapon is still to be shown.
void ammo_gauge_reset(u32 player);

/// Once a frame, before it is drawn.
void hud_update_ammo(s32 player);
GUEST_ROUTINE(0x800D1570, hud_update_ammo);
void hud_draw_ammo(s32 player);
GUEST_ROUTINE(0x800CEC1C, hud_draw_ammo);

/// A casing in flight, or one that still lies in the chamber.
union GaugeCasing {
    u8 bytes[32];
    Field<0x00, s32> weapon;
    Field<0x04, s32> x;
    Field<0x08, s32> y;
    // In a frame.
    Field<0x0C, s32> speed_x;
    Field<0x10, s32> speed_y;
    Field<0x14, s32> fall;   // how much faster it gets
    Field<0x18, s32> frames; // that are left; 0 is free
    Field<0x1C, Ptr<Sprite2D>> sprite;
};
static_assert(fits(&GaugeCasing::weapon, &GaugeCasing::x, &GaugeCasing::y, &GaugeCasing::speed_x, &GaugeCasing::speed_y,
                   &GaugeCasing::fall, &GaugeCasing::frames, &GaugeCasing::sprite));

union AmmoGauge {
    enum State : u8 {
        ready = 0, // with a round in the chamber, a little to the right of the others
        fires = 1, // the casing will leave soon
        moves_up = 2,
        drops_magazine = 3,
        fills = 4,
        moves_up_empty = 5, // nothing has come into the chamber yet
    };
    u8 bytes[44];
    Field<0x00, s32> weapon; // above 20: nothing is shown
    Field<0x04, s32> x;
    Field<0x08, s32> y;
    Field<0x0C, s32> width;
    Field<0x10, s32> height;
    Field<0x14, s32> offset;       // of the rounds, downwards
    Field<0x18, Ptr<u8>> counter;  // where the weapon's rounds are counted
    Field<0x1C, s32> casing_delay; // before the one in the chamber flies
    Field<0x20, u8> columns;
    Field<0x21, u8> rounds;
    Field<0x22, u8> capacity;
    Field<0x23, u8> state;
    Field<0x24, Ptr<Sprite2D>> round;
    Field<0x28, Ptr<GaugeCasing>> chamber;
};
static_assert(fits(&AmmoGauge::weapon, &AmmoGauge::x, &AmmoGauge::y, &AmmoGauge::width, &AmmoGauge::height,
                   &AmmoGauge::offset, &AmmoGauge::counter, &AmmoGauge::casing_delay, &AmmoGauge::columns,
                   &AmmoGauge::rounds, &AmmoGauge::capacity, &AmmoGauge::state, &AmmoGauge::round,
                   &AmmoGauge::chamber));

inline constexpr GlobalArray<0x8011FB80, AmmoGauge, 4> ammo_gauges; // of the players
inline constexpr s32 casings_of_player = 3;
inline constexpr GlobalArray<0x8011FA00, GaugeCasing, 4 * casings_of_player> gauge_casings;

/// Puts the next round into the chamber.
void hud_casing_take(s32 player);
GUEST_ROUTINE(0x800D148C, hud_casing_take);
Ptr<GaugeCasing> hud_casing_find_free(s32 player);
GUEST_ROUTINE(0x800D1400, hud_casing_find_free);
/// Throws out what is in the chamber.
void hud_casing_launch(Ptr<AmmoGauge> gauge);
GUEST_ROUTINE(0x800D1358, hud_casing_launch);

inline constexpr Global<0x80110528, Sprite2D> hand_gun_casing;
inline constexpr Global<0x80110550, Sprite2D> hand_gun_round;
inline constexpr Global<0x80110578, Sprite2D> thin_casing;
inline constexpr Global<0x801105A0, Sprite2D> repeater_round;
inline constexpr Global<0x801105C8, Sprite2D> scatter_gun_round;
inline constexpr Global<0x801105F0, Sprite2D> rocket_sign;
inline constexpr Global<0x80110618, Sprite2D> launcher_picture;
inline constexpr Global<0x80110640, Sprite2D> quiet_gun_round;
inline constexpr GlobalArray<0x80110870, Sprite2D, 8> leaving_rocket;

} // namespace game
