/// Sheets of paper on the floor, which fly up when somebody runs past.
#pragma once

#include "game/props/props.hpp"

namespace game {

/// False when there are fifteen already, or no room.
bool loose_sheet_spawn(Ptr<PropPlacement> placement, s32 memory, s32 number);
GUEST_ROUTINE(0x800A6B30, loose_sheet_spawn);
void loose_sheet_update(Ptr<ObjectSlot> sheet);
GUEST_ROUTINE(0x800A5F18, loose_sheet_update);
void loose_sheet_draw(Ptr<ObjectSlot> sheet);
GUEST_ROUTINE(0x800A678C, loose_sheet_draw);

/// The number of a free one, which is taken now; -1 when there is none.
s32 loose_sheet_slot_take();
GUEST_ROUTINE(0x800A6ADC, loose_sheet_slot_take);
void loose_sheets_clear(); // on a new map all are free
GUEST_ROUTINE(0x800A74F4, loose_sheets_clear);

constexpr u32 sheet_count = 15;
inline constexpr GlobalArray<0x801BF6D0, float, sheet_count> sheets_taken;
inline constexpr GlobalArray<0x8013A740, Vector, 4 * sheet_count> sheet_corners; // in the world
inline constexpr GlobalArray<0x801D3640, float, 4 * sheet_count> sheet_lifts;    // how each corner flutters
inline constexpr GlobalArray<0x801BE498, Vertex, 4 * sheet_count> sheet_vertices;
inline constexpr GlobalArray<0x8010EE80, Vertex, 4> sheet_model;

union SheetConstants {
    u8 bytes[136];
    Field<0x00, double> far;
    Field<0x08, double> reach; // of a runner
    Field<0x10, double> slowest_runner;
    Field<0x18, double> lift_by_speed;
    Field<0x20, double> nearest_lift;
    Field<0x28, double> highest_lift;
    Field<0x30, double> nearest_drift;
    Field<0x38, double> drift;
    Field<0x40, double> turn;
    Field<0x48, double> lowest; // a corner at rest is higher
    Field<0x50, double> chance;
    Field<0x58, double> weight;
    Field<0x60, double> drag_upwards;
    Field<0x68, double> drag_downwards;
    Field<0x70, double> mean; // of four corners
    Field<0x78, double> lies_below;
    Field<0x80, double> drag;
};
static_assert(fits(&SheetConstants::far, &SheetConstants::reach, &SheetConstants::slowest_runner,
                   &SheetConstants::lift_by_speed, &SheetConstants::nearest_lift, &SheetConstants::highest_lift,
                   &SheetConstants::nearest_drift, &SheetConstants::drift, &SheetConstants::turn,
                   &SheetConstants::lowest, &SheetConstants::chance, &SheetConstants::weight,
                   &SheetConstants::drag_upwards, &SheetConstants::drag_downwards, &SheetConstants::mean,
                   &SheetConstants::lies_below, &SheetConstants::drag));
inline constexpr Global<0x80119B58, SheetConstants> sheet_constants;

} // namespace game
