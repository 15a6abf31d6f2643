/// Charges: a player throws one, and sets it off when he likes, or takes it up again. One that an enemy has thrown goes
/// off after ten seconds. Either goes off in the blast of another.
#pragma once

#include "game/objects/object_pool.hpp"
#include "game/weapons/missiles.hpp"

namespace game {

union Charge {
    enum EndState : s16 { lies = 0, is_over = 1 };
    enum Pickup : s16 { nobody_there = 0, being_taken = 1, taken = 2 }; // its `state`
    u8 bytes[576];
    Inner<0x000, Missile> missile;
    Field<0x1C0, s16> end_state;
    Field<0x1C4, s32> item; // that one gets who takes it
    Field<0x1C8, s32> thrower_role;
};
static_assert(fits(&Charge::end_state, &Charge::item, &Charge::thrower_role));

/// Puts one where the thrower's hand let it go.
bool spawn_charge(Ptr<ObjectSlot> thrower);
GUEST_ROUTINE(0x800A8340, spawn_charge);
void charge_update(Ptr<ObjectSlot> charge);
GUEST_ROUTINE(0x800A8620, charge_update);
void charge_detonate(Ptr<ObjectSlot> charge);
GUEST_ROUTINE(0x800A886C, charge_detonate);
void charge_draw(Ptr<ObjectSlot> charge);
GUEST_ROUTINE(0x800A87E0, charge_draw);

/// Hurts a character near a place, and has him stagger. The game never calls it.
void point_stun_character(Ptr<Vector> place, Ptr<Character> character, float radius, s32 damage);
GUEST_ROUTINE(0x800A89B0, point_stun_character);

inline constexpr Ptr<DisplayCommand> charge_model(0x010013D8);

union ChargeConstants {
    u8 bytes[32];
    Field<0x00, double> height; // over the ground
    Field<0x08, double> turn;   // from the thrower's heading
    Field<0x18, double> stun_height;
};
static_assert(fits(&ChargeConstants::height, &ChargeConstants::turn, &ChargeConstants::stun_height));
inline constexpr Global<0x80119C60, ChargeConstants> charge_constants;

} // namespace game
