/// Doors. Each stands between two areas and is seen from either in that area's light. It opens when it is told, and
/// shuts by itself once nobody stands there: `keyed_list_add(for_doors, number, Door::open, who)`.
///
/// Some rise, some slide to a side, some swing; those with two leaves have an object for each, and the first one tells
/// the second what it hears.
#pragma once

#include "game/world/placements.hpp"
#include "game/world/things.hpp"

namespace game {

/// Puts up all doors of the map. False when there was no room for one; those before it are there.
bool stage_doors_spawn();
GUEST_ROUTINE(0x8004E110, stage_doors_spawn);

void stage_door_update(Ptr<ObjectSlot> leaf);
GUEST_ROUTINE(0x8004E818, stage_door_update);
void stage_door_draw(Ptr<ObjectSlot> leaf);
GUEST_ROUTINE(0x8004EA44, stage_door_draw);

/// By kind of stage data, the lists of all models: two for each, of the first and of the second leaf. What is seen from
/// the first side is the half of the leaf with x above 0, what is seen from the second side the other one.
inline constexpr GlobalArray<0x801053C8, Ptr<Ptr<DisplayCommand>>, 13> first_door_models;
inline constexpr GlobalArray<0x801053FC, Ptr<Ptr<DisplayCommand>>, 13> second_door_models;

// --- how they move ---------------------------------------------------------------------------------------------------

void door_vertical_step(Ptr<Door> door);
GUEST_ROUTINE(0x8004EE94, door_vertical_step);
// The leaves of a pair go to different sides: 1 and -1.
void door_slide_step(Ptr<Door> door, s32 side);
GUEST_ROUTINE(0x8004F21C, door_slide_step);
void door_swing_step(Ptr<Door> door, s32 side);
GUEST_ROUTINE(0x8004F618, door_swing_step);

u16 door_swing_open_sound(u32 sound); // as its placement has it: 0 is light
GUEST_ROUTINE(0x8004FDFC, door_swing_open_sound);
u16 door_swing_closed_sound(u32 sound);
GUEST_ROUTINE(0x8004FE20, door_swing_closed_sound);

inline constexpr Global<0x80116BE0, double> slide_when_opened_at_once;
union SlideBounds {
    u8 bytes[24];
    Field<0x00, double> lowest;
    Field<0x08, double> highest;
    Field<0x10, double> at_lowest; // where it stands then, times its side
};
static_assert(fits(&SlideBounds::lowest, &SlideBounds::highest, &SlideBounds::at_lowest));
inline constexpr Global<0x80116C28, SlideBounds> slide_bounds;

/// How far a leaf stands open that is held open: turn * share with two leaves, else turn / divisor.
union HeldSwing {
    u8 bytes[32];
    Field<0x00, double> share;
    Field<0x08, double> turn_of_two;
    Field<0x10, double> turn;
    Field<0x18, double> divisor;
};
static_assert(fits(&HeldSwing::share, &HeldSwing::turn_of_two, &HeldSwing::turn, &HeldSwing::divisor));
inline constexpr Global<0x80116C40, HeldSwing> held_swing;
union SwingBounds {
    u8 bytes[32];
    Field<0x00, double> widest;
    Field<0x08, double> frames;
    Field<0x10, double> share; // of the turn at which it stops
    Field<0x18, double> turn;
};
static_assert(fits(&SwingBounds::widest, &SwingBounds::frames, &SwingBounds::share, &SwingBounds::turn));
inline constexpr Global<0x80116CA0, SwingBounds> swing_bounds;

// --- steps -----------------------------------------------------------------------------------------------------------

/// Gives a door the zone on its other side, which shares a flag with the first one.
void stage_door_link_twin(s16 zone, Ptr<ObjectSlot> door, u16 zone_flags);
GUEST_ROUTINE(0x8004FC20, stage_door_link_twin);
void stage_door_setup(Ptr<Door> door, Ptr<DoorPlacement> placement, s32 zone, s32 leaf);
GUEST_ROUTINE(0x8004E34C, stage_door_setup);
/// The light of an area. True when the player's lamp is the second one.
bool stage_door_lights(u32 unused, s16 area, Ptr<LightSet<2>> lights);
GUEST_ROUTINE(0x8004FCD8, stage_door_lights);

} // namespace game
