/*
 * Steps the shared seed on each draw and returns it.
 */
#include "game/math/random.hpp"

namespace game {

u32 random_u32() {
    const u32 factor = random_seed * 4 + 2;
    // The product wraps at 32 bits before the shift. Seed 0 gives 2 * 3 >> 2 = 1.
    random_seed = factor * (factor + 1) >> 2;
    return random_seed;
}

extern const std::span<const RoutineEntry> random_routines{routines<random_u32>};

} // namespace game
