/// Bombs: one opponent throws them. They fly in an arc, turn towards the player at its top, bounce off whatever is no
/// body, and go off near him.
#pragma once

#include "game/objects/object_pool.hpp"
#include "game/weapons/missiles.hpp"

namespace game {

union Bomb {
    enum Flight : s16 { falls = 0, rises = 1, turns_to_player = 2 }; // its `state`
    u8 bytes[576];
    Inner<0x000, Missile> missile; // its hit points are 0 when it is shot down
    Field<0x1CE, s16> bounces;
};
static_assert(fits(&Bomb::bounces));

/// The pitch only counts for the opponent who throws them farthest; for him the speed depends on the distance.
bool spawn_thrown_bomb(Ptr<ObjectSlot> thrower, float x, float y, float z, float pitch, float speed);
GUEST_ROUTINE(0x800C3CB0, spawn_thrown_bomb);
void thrown_bomb_update(Ptr<ObjectSlot> bomb);
GUEST_ROUTINE(0x800C4070, thrown_bomb_update);
void thrown_bomb_draw(Ptr<ObjectSlot> bomb);
GUEST_ROUTINE(0x800C4250, thrown_bomb_draw);
void thrown_bomb_explode(Ptr<ObjectSlot> bomb);
GUEST_ROUTINE(0x800C426C, thrown_bomb_explode);
/// One frame of its flight. True when it has hit a body.
bool thrown_bomb_move(Ptr<ObjectSlot> bomb);
GUEST_ROUTINE(0x800C43CC, thrown_bomb_move);

inline constexpr Ptr<DisplayCommand> bomb_model(0x01006780);

union BombConstants {
    u8 bytes[152];
    Field<0x00, double> far_target;  // is thrown at with full speed
    Field<0x08, double> speed_share; // with this share of the distance before
    // From the thrower's heading: -turn / (turn_base + turn_by_speed * speed).
    Field<0x10, double> turn_by_speed;
    Field<0x18, double> turn_base;
    Field<0x20, double> turn;
    Field<0x28, double> blast_height;
    Field<0x30, double> gravity;
    Field<0x38, double> gravity_rising;
    Field<0x40, double> ceiling_margin; // there it rises more slowly
    Field<0x48, double> ceiling_brake;
    Field<0x50, double> aimed_height; // on the player
    // What is left of its speed.
    Field<0x58, double> bounce_on_box;
    Field<0x60, double> bounce_on_wall;
    Field<0x90, double> bounce_on_floor;
};
static_assert(fits(&BombConstants::far_target, &BombConstants::speed_share, &BombConstants::turn_by_speed,
                   &BombConstants::turn_base, &BombConstants::turn, &BombConstants::blast_height,
                   &BombConstants::gravity, &BombConstants::gravity_rising, &BombConstants::ceiling_margin,
                   &BombConstants::ceiling_brake, &BombConstants::aimed_height, &BombConstants::bounce_on_box,
                   &BombConstants::bounce_on_wall, &BombConstants::bounce_on_floor));
inline constexpr Global<0x8011B020, BombConstants> bomb_constants;

} // namespace game
