/*
 * Holds the one hook table, its defaults in place before any constructor runs.
 */
#include "game/hooks.hpp"

constinit game::Hooks game::hooks;
