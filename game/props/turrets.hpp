/// Guns on a stand that fire by themselves at a player whom they see, as long as messages tell them to. The player can
/// man one, too: see game/camera/gun_seat.hpp.
#pragma once

#include "game/props/props.hpp"

namespace game {

bool spawn_gun_turret(Ptr<PropPlacement> placement, s32 memory, s32 number);
GUEST_ROUTINE(0x800D5E10, spawn_gun_turret);
void gun_turret_update(Ptr<ObjectSlot> turret);
GUEST_ROUTINE(0x800D6044, gun_turret_update);
void gun_turret_draw(Ptr<ObjectSlot> turret);
GUEST_ROUTINE(0x800D6028, gun_turret_draw);

/// In the place of a prop's state.
enum TurretState : s16 { turret_watches = 0, turret_fires = 1, turret_covers = 2 };

union Turret {
    u8 bytes[576];
    Inner<0x000, Prop> prop;
    BODY_MEMBERS;
    Field<0x070, float> aim; // from its first heading
};
static_assert(fits(&Turret::aim));

bool gun_turret_sees_player(Ptr<ObjectSlot> turret);
GUEST_ROUTINE(0x800D6364, gun_turret_sees_player);
void gun_turret_swivel(Ptr<ObjectSlot> turret);
GUEST_ROUTINE(0x800D64C0, gun_turret_swivel);
void gun_turret_aim(Ptr<ObjectSlot> turret);
GUEST_ROUTINE(0x800D65A4, gun_turret_aim);

inline constexpr Ptr<DisplayCommand> turret_model(0x01004440);
union TurretConstants {
    u8 bytes[64];
    Field<0x00, double> reach;
    Field<0x08, double> height;
    Field<0x10, double> half_angle; // in which it sees
    Field<0x18, double> farthest_left;
    Field<0x20, double> farthest_right;
    Field<0x28, double> small_turn;  // made at once
    Field<0x30, double> turn_share;  // of larger ones, in a frame
    Field<0x38, double> barrel_turn; // from its heading
};
static_assert(fits(&TurretConstants::reach, &TurretConstants::height, &TurretConstants::half_angle,
                   &TurretConstants::farthest_left, &TurretConstants::farthest_right, &TurretConstants::small_turn,
                   &TurretConstants::turn_share, &TurretConstants::barrel_turn));
inline constexpr Global<0x8011B970, TurretConstants> turret_constants;

} // namespace game
