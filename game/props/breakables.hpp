/// Crates, machines and jars. Each is whole until its hit points are gone, and comes back broken when the player
/// returns to the map. What stands on another one falls when that breaks.
#pragma once

#include "game/props/pieces.hpp"

namespace game {

// Each of these is false when there was no room.
bool breakable_prop_spawn(Ptr<PropPlacement> placement, s32 memory, s32 number); // a crate or a machine
GUEST_ROUTINE(0x800642E4, breakable_prop_spawn);
bool large_machine_spawn(Ptr<PropPlacement> placement, s32 memory, s32 number);
GUEST_ROUTINE(0x80064210, large_machine_spawn, breakable_prop_spawn_b);
bool jar_spawn(Ptr<PropPlacement> placement, s32 memory, s32 number);
GUEST_ROUTINE(0x80075DB0, jar_spawn, breakable_prop_spawn_c);

void breakable_prop_update(Ptr<ObjectSlot> thing);
GUEST_ROUTINE(0x80064BD0, breakable_prop_update);
void large_machine_update(Ptr<ObjectSlot> thing);
GUEST_ROUTINE(0x800652C0, large_machine_update, breakable_prop_update_b);
void jar_update(Ptr<ObjectSlot> thing);
GUEST_ROUTINE(0x80076404, jar_update, breakable_prop_update_c);
void breakable_prop_draw(Ptr<ObjectSlot> thing); // all of them
GUEST_ROUTINE(0x80065C98, breakable_prop_draw);

// Models of their pieces; the first of each list is never drawn.
inline constexpr GlobalArray<0x80105CEC, Ptr<DisplayCommand>, 19> crate_pieces;
inline constexpr GlobalArray<0x80105CA0, Ptr<DisplayCommand>, 19> machine_pieces;
inline constexpr GlobalArray<0x80105D38, Ptr<DisplayCommand>, 9> large_machine_pieces;
inline constexpr GlobalArray<0x80109640, Ptr<DisplayCommand>, 16> jar_pieces;

// --- steps -----------------------------------------------------------------------------------------------------------

/// Puts it where the map has it, whole or broken.
void stage_prop_place(Ptr<ObjectSlot> thing, Ptr<PropPlacement> placement, s32 memory, s32 number);
GUEST_ROUTINE(0x800643D8, stage_prop_place);
void breakable_prop_parts_init(Ptr<BrokenThing> thing);
GUEST_ROUTINE(0x80064864, breakable_prop_parts_init);
void large_machine_parts_init(Ptr<BrokenThing> thing);
GUEST_ROUTINE(0x80064974, large_machine_parts_init, breakable_prop_parts_init_b);
void jar_parts_init(Ptr<BrokenThing> thing);
GUEST_ROUTINE(0x80076270, jar_parts_init, breakable_prop_parts_setup_c);
/// Breaks a jar that has been told anything.
void jar_hit_take(Ptr<BrokenThing> thing);
GUEST_ROUTINE(0x80076398, jar_hit_take, breakable_prop_hit_take_c);
/// Damages it when a character is in it.
void prop_contact_check(Ptr<BrokenThing> thing);
GUEST_ROUTINE(0x80066014, prop_contact_check);
void prop_support_fall(Ptr<BrokenThing> thing);
GUEST_ROUTINE(0x80064AAC, prop_support_fall);

// --- data ------------------------------------------------------------------------------------------------------------

/// How the pieces of crates and machines behave; large machines have a record of their own.
union BurstConstants {
    u8 bytes[56];
    Field<0x00, double> blast_height;
    Field<0x08, double> fire_height;
    Field<0x10, double> flat_bounce;
    Field<0x18, double> upward_bounce;
    Field<0x20, double> spin_bounce;
    Field<0x28, double> gravity;
    Field<0x30, double> floor;
};
static_assert(fits(&BurstConstants::blast_height, &BurstConstants::fire_height, &BurstConstants::flat_bounce,
                   &BurstConstants::upward_bounce, &BurstConstants::spin_bounce, &BurstConstants::gravity,
                   &BurstConstants::floor));
inline constexpr Global<0x80117858, BurstConstants> burst_constants;
inline constexpr Global<0x80117890, BurstConstants> large_burst_constants;
inline constexpr Global<0x801178C8, double> touch_reach; // from its middle, which is as high

union CarriedFall { // of what stood on another one
    u8 bytes[16];
    Field<0, double> gravity;
    Field<8, double> bounce;
};
inline constexpr Global<0x80117848, CarriedFall> carried_fall;

union JarConstants {
    u8 bytes[32];
    Field<0x00, double> flat_bounce;
    Field<0x08, double> upward_bounce;
    Field<0x10, double> spin_bounce;
    Field<0x18, double> gravity;
};
static_assert(fits(&JarConstants::flat_bounce, &JarConstants::upward_bounce, &JarConstants::spin_bounce,
                   &JarConstants::gravity));
inline constexpr Global<0x80117F70, JarConstants> jar_constants;

/// What was just hit lights up.
inline constexpr Global<0x80105D68, LightSet<1>> hit_lights;

} // namespace game
