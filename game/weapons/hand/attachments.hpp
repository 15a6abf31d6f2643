/// What a player has mounted on the weapon in his hand, sights and a lamp, and the fuel on the back of who carries a
/// flame thrower.
#pragma once

#include "game/graphics/display_list.hpp"
#include "game/objects/object_pool.hpp"

namespace game {

// On the weapon object of a right hand. False: there is no room.
bool weapon_sights_spawn(Ptr<ObjectSlot> weapon);
GUEST_ROUTINE(0x8008CEAC, weapon_sights_spawn, weapon_attachment_spawn_a);
void weapon_sights_update(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x8008CAAC, weapon_sights_update, weapon_attachment_update_a);
void weapon_sights_draw(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x8008CDB4, weapon_sights_draw, weapon_attachment_draw_a);

bool weapon_lamp_spawn(Ptr<ObjectSlot> weapon); // the lamp, seen while it is on
GUEST_ROUTINE(0x8008D330, weapon_lamp_spawn, weapon_attachment_spawn_b);
void weapon_lamp_update(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x8008CF70, weapon_lamp_update, weapon_attachment_update_b);
void weapon_lamp_draw(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x8008D26C, weapon_lamp_draw, weapon_attachment_draw_b);

/// Bursts into flames when its owner is gone.
bool flame_tank_spawn(Ptr<ObjectSlot> character);
GUEST_ROUTINE(0x8008CA2C, flame_tank_spawn);
void body_attachment_update(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x8008C760, body_attachment_update);
void body_attachment_draw(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x8008C978, body_attachment_draw);

// --- data ------------------------------------------------------------------------------------------------------------

inline constexpr Ptr<DisplayCommand> lamp_model(0x01003518), hand_gun_sights(0x01003780), long_gun_sights(0x01003A00),
    flame_tank_model(0x07001D70); // among its owner's own models

/// Where it sits, in the frame of the weapon.
union Mount {
    u8 bytes[16];
    Field<0, double> y;
    Field<8, double> z;
};
static_assert(fits(&Mount::y, &Mount::z));

union AttachmentConstants {
    u8 bytes[96];
    Field<0x00, double> tank_x; // in the frame of the chest
    Field<0x08, double> tank_y;
    // The first and the fifth have no height.
    Field<0x10, double> hand_gun_sights_z;
    Array<0x18, Mount, 2> long_gun_sights; // of class 1 and 2
    Inner<0x38, Mount> hand_gun_lamp;
    Field<0x48, double> repeater_lamp_z;
    Inner<0x50, Mount> scatter_gun_lamp;
};
static_assert(fits(&AttachmentConstants::tank_x, &AttachmentConstants::tank_y, &AttachmentConstants::hand_gun_sights_z,
                   &AttachmentConstants::long_gun_sights, &AttachmentConstants::hand_gun_lamp,
                   &AttachmentConstants::repeater_lamp_z, &AttachmentConstants::scatter_gun_lamp));
inline constexpr Global<0x80118B28, AttachmentConstants> attachment_constants;

} // namespace game
