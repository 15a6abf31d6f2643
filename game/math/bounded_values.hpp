/// Values that stay within bounds: the smaller and the larger, steps towards a limit, angles, levels.
#pragma once

#include "guest/routine.hpp"

namespace game {
using namespace guest;

s32 min_s32(s32 a, s32 b);
GUEST_ROUTINE(0x8008E410, min_s32);
s32 max_s32(s32 a, s32 b);
GUEST_ROUTINE(0x8008E424, max_s32);

// These return whether the value changed. One that lies beyond the limit goes back to it.
bool step_toward_max(Ptr<s32> value, s32 step, s32 limit);
GUEST_ROUTINE(0x8008E438, step_toward_max);
bool step_toward_min(Ptr<s32> value, s32 step, s32 limit);
GUEST_ROUTINE(0x8008E48C, step_toward_min);
bool step_up_one(Ptr<s32> value, s32 limit);
GUEST_ROUTINE(0x8008E4B4, step_up_one);
bool step_down_one(Ptr<s32> value, s32 limit);
GUEST_ROUTINE(0x8008E4D4, step_down_one);

/// In degrees: below 0 a turn is added, above 180 one is taken off.
void angle_add_wrap_180(Ptr<float> angle, float increment);
GUEST_ROUTINE(0x8008EBBC, angle_add_wrap_180);

union AngleWrap {
    u8 bytes[24];
    Field<0x00, double> added_below_zero;
    Field<0x08, double> highest;
    Field<0x10, double> taken_above;
};
inline constexpr Global<0x80118C60, AngleWrap> angle_wrap;

void angle_add_wrap_by_constants(Ptr<float> angle, float increment);
GUEST_ROUTINE(0x8008EC2C, angle_add_wrap_by_constants);

} // namespace game
