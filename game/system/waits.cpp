/*
 * Waits by yielding: the first rechecks its counter after each turn given away.
 */
#include "game/system/waits.hpp"

#include "game/system/graphics_tasks.hpp"

namespace game {

void wait_while_guest_flag() {
    while (graphics_tasks_in_flight != 0) vesperin::yield_self();
}

void game_idle_wait() { vesperin::pause_self(); }

} // namespace game
