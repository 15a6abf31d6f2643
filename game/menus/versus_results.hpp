/// The end of a match: each player's last figure, winners and others, over the table of all results so far.
#pragma once

#include "guest/routine.hpp"

namespace game {
using namespace guest;

/// Places the figures and counts the result.
void versus_results_begin();

void versus_results_update();
GUEST_ROUTINE(0x800E26D4, versus_results_update);
void versus_results_draw();
GUEST_ROUTINE(0x800E27C4, versus_results_draw);

} // namespace game
