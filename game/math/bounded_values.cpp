/*
 * Moves values in place without passing a bound: each step writes through its pointer and returns
 * false once the limit holds, which lets a caller see that nothing moved.
 */
#include "game/math/bounded_values.hpp"

namespace game {

s32 min_s32(s32 a, s32 b) { return a < b ? a : b; }
s32 max_s32(s32 a, s32 b) { return a > b ? a : b; }

// The step is cut to the gap that is left: from 8 with step 5 and limit 10 it adds min(2, 5) and
// ends on 10.
bool step_toward_max(Ptr<s32> value, s32 step, s32 limit) {
    const s32 old = *value;
    *value = limit > old ? old + min_s32(limit - old, step) : limit;
    return *value != old;
}

// The subtraction comes first here, so old - step must itself fit an s32.
bool step_toward_min(Ptr<s32> value, s32 step, s32 limit) {
    const s32 old = *value;
    *value = max_s32(old - step, limit);
    return *value != old;
}

bool step_up_one(Ptr<s32> value, s32 limit) { return step_toward_max(value, 1, limit); }
bool step_down_one(Ptr<s32> value, s32 limit) { return step_toward_min(value, 1, limit); }

void angle_add_wrap_180(Ptr<float> angle, float increment) {
    // One turn at most is corrected: a sum of 600 ends as 240.
    const float sum = increment + *angle;
    *angle = sum < 0 ? sum + 360.0f : sum > 180.0f ? sum - 360.0f : sum;
}

void angle_add_wrap_by_constants(Ptr<float> angle, float increment) {
    const float sum = increment + *angle;
    if (sum < 0) *angle = float(sum + angle_wrap->added_below_zero);
    else if (sum > angle_wrap->highest) *angle = float(sum - angle_wrap->taken_above);
    else *angle = sum;
}

extern const std::span<const RoutineEntry> bounded_value_routines{
    routines<min_s32, max_s32, step_toward_max, step_toward_min, step_up_one, step_down_one, angle_add_wrap_180,
             angle_add_wrap_by_constants>};

} // namespace game
