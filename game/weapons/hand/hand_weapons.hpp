/// The weapons that characters hold. Each hand has an object of its own: it follows the hand, shows whatever weapon the
/// character has there by now, and moves its parts. An empty hand's object is idle.
///
/// A weapon's model has z along the barrel, y downwards, x to the right, and the hand's joint at 0. One part of it can
/// be apart: a slide, a pump, a magazine, turning barrels.
#pragma once

#include "game/graphics/display_list.hpp"
#include "game/math/matrix.hpp"
#include "game/objects/object_pool.hpp"
#include "game/world/weapons.hpp"

namespace game {

union HandWeapon {
    enum Hand : u8 { right = 0, left = 1 };
    enum Part : s32 { whole = 0, moving = 1 };

    u8 bytes[568];
    Inner<0x000, Vector> position;
    Field<0x08E, s16> area;
    Field<0x092, s16> in_use;
    Inner<0x138, Vector> moving_part; // its place on the weapon
    Field<0x144, float> part_angle;
    Array<0x148, Matrix, 2> parts;
    Array<0x1A8, FixedMatrix, 2> fixed_parts;
    Field<0x228, u8> weapon;
    Field<0x229, u8> part_count; // that are seen
    Field<0x22A, u8> hand;
    Field<0x22B, u8> unused;
    Field<0x22C, s16> shot_frame;
    Field<0x22E, s16> fires;
    Field<0x230, Ptr<Ptr<DisplayCommand>>> models; // null for a part that it doesn't have
};
static_assert(fits(&HandWeapon::position, &HandWeapon::area, &HandWeapon::in_use, &HandWeapon::moving_part,
                   &HandWeapon::part_angle, &HandWeapon::parts, &HandWeapon::fixed_parts, &HandWeapon::weapon,
                   &HandWeapon::part_count, &HandWeapon::hand, &HandWeapon::unused, &HandWeapon::shot_frame,
                   &HandWeapon::fires, &HandWeapon::models));

// False: there is no room for it. A player's right hand also brings what is mounted on weapons; see attachments.hpp.
bool hand_weapon_spawn(Ptr<ObjectSlot> character);
GUEST_ROUTINE(0x80088F30, hand_weapon_spawn);
bool second_weapon_spawn(Ptr<ObjectSlot> character);
GUEST_ROUTINE(0x80089024, second_weapon_spawn);

/// Begins anew with this weapon.
void weapon_effect_setup(Ptr<HandWeapon> weapon, u8 number);
GUEST_ROUTINE(0x800890FC, weapon_effect_setup);

void weapon_effect_update(Ptr<ObjectSlot> slot); // the right hand's
GUEST_ROUTINE(0x800891A4, weapon_effect_update);
void weapon_effect_update_second(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80089B4C, weapon_effect_update_second);
void weapon_effect_draw(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x8008B108, weapon_effect_draw);

// --- data ------------------------------------------------------------------------------------------------------------

/// By weapon: the models of both parts.
inline constexpr GlobalArray<0x8010D3E0, Ptr<Ptr<DisplayCommand>>, 21> weapon_models;

/// A place in the frame of the hand.
union HandPlace {
    u8 bytes[2];
    Field<0, s8> x; // along the barrel
    Field<1, s8> y; // upwards
};
static_assert(fits(&HandPlace::x, &HandPlace::y));
inline constexpr GlobalArray<0x8010D444, HandPlace, 21> weapon_grips; // by weapon: where the hand holds it

union HandWeaponConstants {
    u8 bytes[40];
    Array<0x00, double, 3> tool_depths; // of tools with a grip of their own: where they lie in the hand
    // From these frames of two animations on, the hand has let go of the weapon.
    Field<0x18, double> let_go_frame;
    Field<0x20, double> other_let_go_frame;
};
static_assert(fits(&HandWeaponConstants::tool_depths, &HandWeaponConstants::let_go_frame,
                   &HandWeaponConstants::other_let_go_frame));
inline constexpr Global<0x80118960, HandWeaponConstants> hand_weapon_constants;

union SecondWeaponConstants {
    u8 bytes[32];
    Field<0x00, double> tool_depth;
    Field<0x08, double> turn;        // about the barrel
    Field<0x10, double> widest_tilt; // of the tool's second part
    Field<0x18, double> tilt_step;
};
static_assert(fits(&SecondWeaponConstants::tool_depth, &SecondWeaponConstants::turn,
                   &SecondWeaponConstants::widest_tilt, &SecondWeaponConstants::tilt_step));
inline constexpr Global<0x801189E0, SecondWeaponConstants> second_weapon_constants;

/// A launcher isn't seen while somebody walks with his head so far above the hand, or below it.
inline constexpr GlobalArray<0x80118A40, double, 2> launcher_hidden_at;

} // namespace game
