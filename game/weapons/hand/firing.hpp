/// What happens to a weapon in the hand while it is fired and reloaded: its slide or pump moves, its magazine is taken
/// out, and a casing flies off. All of these expect the weapon's own matrix in `current_matrix`.
#pragma once

#include "game/weapons/hand/hand_weapons.hpp"
#include "game/world/character.hpp"

namespace game {

void hand_gun_fire_update(Ptr<HandWeapon> weapon, Ptr<Character> holder);
GUEST_ROUTINE(0x8008A2EC, hand_gun_fire_update, weapon_fire_update_k0);
void repeater_fire_update(Ptr<HandWeapon> weapon, Ptr<Character> holder);
GUEST_ROUTINE(0x8008A88C, repeater_fire_update, weapon_fire_update_k1);
void scatter_gun_fire_update(Ptr<HandWeapon> weapon, Ptr<Character> holder);
GUEST_ROUTINE(0x8008ACA0, scatter_gun_fire_update, weapon_fire_update_k2);
void turning_barrels_update(Ptr<HandWeapon> weapon);
GUEST_ROUTINE(0x8008B098, turning_barrels_update, weapon_spin_update_k10);

// --- data ------------------------------------------------------------------------------------------------------------

// How far along the barrel a part is, frame by frame.
inline constexpr GlobalArray<0x8010D434, s8, 5> slide_way; // from the first frame of a shot on
inline constexpr s32 slide_back = 2;                       // where it stays when the magazine is empty
inline constexpr GlobalArray<0x8010D43C, s8, 8> pump_way;  // in the animation, from `first_pump_frame` on
inline constexpr s32 first_pump_frame = 10;

/// By class of weapon: where casings leave.
inline constexpr GlobalArray<0x8010D4C4, HandPlace, 4> casing_ports;

/// Frames of the animations of reloading, compared for equality where there is no "from" or "until".
union ReloadFrames {
    u8 bytes[64];
    Field<0x00, double> slide_closes;
    Field<0x08, double> magazine_out;
    Field<0x10, double> magazine_in;
    Field<0x18, double> hidden_from; // the repeater's magazine
    Field<0x20, double> hidden_until;
    Field<0x28, double> repeaters_magazine_out;
    Field<0x30, double> repeaters_magazine_in;
    Field<0x38, double> barrel_turn; // in each frame
};
static_assert(fits(&ReloadFrames::slide_closes, &ReloadFrames::magazine_out, &ReloadFrames::magazine_in,
                   &ReloadFrames::hidden_from, &ReloadFrames::hidden_until, &ReloadFrames::repeaters_magazine_out,
                   &ReloadFrames::repeaters_magazine_in, &ReloadFrames::barrel_turn));
inline constexpr Global<0x80118A00, ReloadFrames> reload_frames;

} // namespace game
