#pragma once

#include "guest/routine.hpp"

namespace game {
using namespace guest;

inline constexpr Global<0x801136C0, u32> random_seed;

/// The next number of the one sequence that the whole game draws from, below 2^30.
u32 random_u32();
GUEST_ROUTINE(0x800F5260, random_u32);

} // namespace game
