/// Things to pick up: those that a map has, and what defeated enemies drop. Each offers itself to a player who stands
/// near and looks at it; the player's action button takes the offer.
#pragma once

#include "game/props/props.hpp"
#include "game/world/character.hpp"

namespace game {

// --- what enemies drop -----------------------------------------------------------------------------------------------

/// `kind` is what the enemy carried: 0 to 3, or 11.
bool spawn_pickup_object(Ptr<Vector> place, s16 area, s16 kind);
GUEST_ROUTINE(0x800C91A0, spawn_pickup_object);
void pickup_object_update(Ptr<ObjectSlot> item);
GUEST_ROUTINE(0x800C958C, pickup_object_update);
void pickup_object_draw(Ptr<ObjectSlot> item);
GUEST_ROUTINE(0x800C9518, pickup_object_draw);
/// Offers something that lies about to a player. False when he has taken it; it is gone then.
bool pickup_interaction_step(Ptr<ObjectSlot> thing, Ptr<Character> player, s32 item, s32 kind);
GUEST_ROUTINE(0x800C95F4, pickup_interaction_step);

union PickupSize {
    u8 bytes[8];
    Array<0, s16, 3> half; // but the whole height
};
inline constexpr GlobalArray<0x80110390, PickupSize, 5> pickup_sizes;
inline constexpr GlobalArray<0x801103B8, Ptr<DisplayCommand>, 4> pickup_models;
inline constexpr GlobalArray<0x801103C8, u32, 6> scatter_gun_model_numbers; // by kind of stage data
inline constexpr Ptr<DisplayCommand> dropped_item_model(0x020014C8);

// --- what maps have --------------------------------------------------------------------------------------------------

/// A frame of a thing that gives this item. In matches it comes back after half a minute.
void prop_offer_item(Ptr<ObjectSlot> prop, s32 item, s32 page);
GUEST_ROUTINE(0x800873A4, prop_offer_item, prop_timer_trigger);
/// True when the player has it.
bool prop_offer_item_to(Ptr<ObjectSlot> prop, Ptr<Character> player, s32 item, s32 page);
GUEST_ROUTINE(0x80087570, prop_offer_item_to, prop_exit_trigger);

// --- from where one can reach them -----------------------------------------------------------------------------------

union PickupReach {
    u8 bytes[32];
    Field<0x00, double> distance;
    Field<0x08, double> height;
    Field<0x10, double> left; // angles from the player's heading
    Field<0x18, double> right;
};
static_assert(fits(&PickupReach::distance, &PickupReach::height, &PickupReach::left, &PickupReach::right));
inline constexpr Global<0x8011B270, PickupReach> dropped_item_reach;
union PropReach {
    u8 bytes[24];
    Field<0x00, double> distance;
    Field<0x08, double> left;
    Field<0x10, double> right;
};
static_assert(fits(&PropReach::distance, &PropReach::left, &PropReach::right));
inline constexpr Global<0x80118838, PropReach> prop_reach;

} // namespace game
