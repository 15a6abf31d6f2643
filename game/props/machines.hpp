/// The large machines of the eyrie: a cradle that opens and breaks up, a bird with an engine, a platform and a carrier.
/// Each stands still until a scene sets its timer to the time at which one of its sequences begins; the timer then
/// counts frames, and goes back to 0 in the end.
#pragma once

#include "game/props/pieces.hpp"

namespace game {

/// The record of a machine. Its parts lie as the pieces of things that break.
union Machine {
    u8 bytes[3880];
    Inner<0x000, Prop> prop;
    BODY_MEMBERS;
    Inner<0x0F8, LightSet<2>> lights; // of its own
    Field<0x132, u16> motions;        // bits, as each kind has them
    Array<0x134, Vector, 22> places;
    Array<0x23C, Vector, 22> part_angles;
    Array<0x554, Matrix, 22> matrices;
    Array<0x978, FixedMatrix, 22> fixed_matrices;
    Field<0xF0F, u8> count;
    Field<0xF14, s32> shakes_up; // in this frame
    Field<0xF1C, Ptr<Ptr<DisplayCommand>>> models;
    Field<0xF20, s32> timer;
};
static_assert(fits(&Machine::lights, &Machine::motions, &Machine::places, &Machine::part_angles, &Machine::matrices,
                   &Machine::fixed_matrices, &Machine::count, &Machine::shakes_up, &Machine::models, &Machine::timer));

// Those of the present map; null when it has none. Scenes set their timers.
inline constexpr Global<0x80159B6C, Ptr<Machine>> cradle;
inline constexpr Global<0x801390BC, Ptr<Machine>> great_bird;
inline constexpr Global<0x801B1178, Ptr<Machine>> platform; // or the carrier, on maps without one
inline constexpr Global<0x801792D0, Ptr<Machine>> carrier;
void machines_forget();

bool machine_spawn(Ptr<PropPlacement> placement, s32 memory, s32 number);
GUEST_ROUTINE(0x800BDBC0, machine_spawn);
bool carrier_spawn(Ptr<PropPlacement> placement, s32 memory, s32 number);
GUEST_ROUTINE(0x800BE380, carrier_spawn);

void machine_draw(Ptr<ObjectSlot> machine); // in the light of its area
GUEST_ROUTINE(0x800BB300, machine_draw);
void machine_lit_draw(Ptr<ObjectSlot> machine); // in its own
GUEST_ROUTINE(0x800BC644, machine_lit_draw);

// --- what they share -------------------------------------------------------------------------------------------------

/// They belong to one set of stage data, and free themselves elsewhere.
bool machine_is_elsewhere();
/// Brings the timer on, and places the parts.
void machine_end_frame(Ptr<ObjectSlot> machine);
/// Puts its parts where they are at first, and has it stand still.
void machine_pose(const Machine& machine, Ptr<Vector> places, Ptr<Vector> angles);

// --- platform and carrier --------------------------------------------------------------------------------------------

constexpr s32 rise_begins = 1, descent_begins = 301;

void platform_setup(Ptr<Machine> machine);
GUEST_ROUTINE(0x800BC81C, platform_setup);
void platform_update(Ptr<ObjectSlot> platform);
GUEST_ROUTINE(0x800BC8F8, platform_update);
/// Takes the player along.
void carrier_update(Ptr<ObjectSlot> carrier);
GUEST_ROUTINE(0x800BE1D8, carrier_update);

// Lists of the parts' models, filled when the machine is put up; each ends with `no_more_pieces`.
inline constexpr GlobalArray<0x8010FDA0, Ptr<DisplayCommand>, 11> cradle_models;
inline constexpr GlobalArray<0x8010FE8C, Ptr<DisplayCommand>, 4> bird_models;
inline constexpr GlobalArray<0x8010FDE4, Ptr<DisplayCommand>, 2> platform_models;
inline constexpr Global<0x8010FDCC, Vector> platform_place;
inline constexpr Global<0x8010FDD8, Vector> platform_angles;

} // namespace game
