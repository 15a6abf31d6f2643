/// The one game that the program serves, as the runtime needs to know it.
#pragma once

#include "vesperin/rsp.hpp"

namespace kestrun {

inline constexpr const char* game_id = "kestrun.us";
inline constexpr const char* mod_game_id = "kestrun"; // among mods

bool register_game_entry();

/// The native function for a task's microcode; null, with a message, when there is none.
vesperin::RspMicrocode* get_rsp_microcode(const vesperin::OSTask& task);

} // namespace kestrun
