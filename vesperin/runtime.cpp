/*
 * Holds the one Runtime; until set_runtime() copies another in, quitting() reads a flag that stays
 * false.
 */
#include "vesperin/runtime.hpp"

#include "vesperin/video.hpp"

namespace vesperin {

static constinit std::atomic<bool> never_quits = false;
static constinit Runtime the_runtime{nullptr, &never_quits, [] { return false; }, nullptr};

void set_runtime(const Runtime& runtime) {
    the_runtime = runtime;
    reset_vi();
}
const Runtime& runtime() { return the_runtime; }

} // namespace vesperin
