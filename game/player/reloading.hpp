/// A player's weapons and rounds: which one he holds, and how he reloads it. He can walk meanwhile: only the upper half
/// of his body reloads, and the rounds change in the frames in which hand and magazine are there.
#pragma once

#include "game/world/character.hpp"

namespace game {

/// Begins it, if there are rounds left for this weapon.
void player_reload_start(Ptr<Character> player);
GUEST_ROUTINE(0x80062430, player_reload_start);
void reload_step(Ptr<Character> player); // each frame of it; also a state of its own
GUEST_ROUTINE(0x8005FA70, reload_step);
/// His arms make the motion for it, or are about to. When they make another one, the reload is over.
bool arms_reload(const Character& player);

/// Takes the next weapon. In matches everybody keeps his own.
void player_weapon_cycle(Ptr<Character> player);
GUEST_ROUTINE(0x80062AE8, player_weapon_cycle);
/// Puts the weapon away when nothing is left for it.
void put_empty_weapon_away(const Character& player);

/// How many a player alone has of something; see StageProgress::Item.
Reference<u8> carried(s32 item);
/// He never runs out.
bool has_endless_rounds();
inline constexpr u8 full_launcher = 4, full_quiet_gun = 7;

// What is left of the rounds that players of a match bring or find.
inline constexpr GlobalArray<0x801A8C60, s8, 4> repeater_reserves;
inline constexpr GlobalArray<0x801BFBF0, s8, 4> scatter_gun_reserves;

// --- data ------------------------------------------------------------------------------------------------------------

// Of the upper half, by weapon class.
inline constexpr GlobalArray<0x80105718, s16, 4> reloading;
inline constexpr GlobalArray<0x80105720, s16, 4> reloading_crouched; // while he crouches along

inline constexpr Global<0x801176E0, double> aim_return_to_reload; // steps
/// Frames of the animations, compared for equality; and steps in which the aim returns.
union ReloadingConstants {
    u8 bytes[56];
    Field<0x00, double> aim_return;
    Field<0x08, double> magazine_out; // hand guns
    Field<0x10, double> magazine_in;
    Field<0x18, double> repeaters_magazine_out;
    Field<0x20, double> repeaters_magazine_in;
    Field<0x28, double> shells_in;
    Field<0x30, double> aim_return_when_released;
};
static_assert(fits(&ReloadingConstants::aim_return, &ReloadingConstants::magazine_out, &ReloadingConstants::magazine_in,
                   &ReloadingConstants::repeaters_magazine_out, &ReloadingConstants::repeaters_magazine_in,
                   &ReloadingConstants::shells_in, &ReloadingConstants::aim_return_when_released));
inline constexpr Global<0x801174B0, ReloadingConstants> reloading_constants;

} // namespace game
