/// The cradle: a machine with ten parts that opens, closes, walks and turns, and at last burns and breaks up.
#pragma once

#include "game/props/machines.hpp"

namespace game {

/// When its sequences begin, on its timer.
enum CradleSequence : s32 {
    cradle_opens = 1,
    cradle_closes_arms = 501,
    cradle_closes_lid = 801,
    cradle_walks = 1101,
    cradle_turns = 1401,
    cradle_is_new = 1701,
    cradle_rests = 1704,
    cradle_lies_open = 1707,
    cradle_pulses = 1710,
    cradle_burns = 1713,
};

/// Bits of its motions that effects follow.
enum CradleMotion : u16 { cradle_is_intact = 0x2000, cradle_is_burning = 0x4000 };

void cradle_setup(Ptr<Machine> cradle);
GUEST_ROUTINE(0x800BB45C, cradle_setup);
void cradle_update(Ptr<ObjectSlot> cradle);
GUEST_ROUTINE(0x800BB5B8, cradle_update);

inline constexpr GlobalArray<0x8010FCB0, Vector, 10> cradle_places;
inline constexpr GlobalArray<0x8010FD28, Vector, 10> cradle_angles;

union CradleConstants {
    u8 bytes[168];
    Field<0x00, double> pulse_z;
    Field<0x08, double> pulse_depth;
    Field<0x10, double> arms_shut; // their angle
    Field<0x18, double> first_arm_turn;
    Field<0x20, double> arms_turn;
    Field<0x40, double> lid_rise;
    Field<0x60, double> front_sinks;
    Field<0x68, double> back_sinks;
    Array<0x70, double, 5> wreck_spins;
    Field<0xA0, double> turn;
};
static_assert(fits(&CradleConstants::pulse_z, &CradleConstants::pulse_depth, &CradleConstants::arms_shut,
                   &CradleConstants::first_arm_turn, &CradleConstants::arms_turn, &CradleConstants::lid_rise,
                   &CradleConstants::front_sinks, &CradleConstants::back_sinks, &CradleConstants::wreck_spins,
                   &CradleConstants::turn));
inline constexpr Global<0x8011A9C0, CradleConstants> cradle_constants;

} // namespace game
