/// What the program itself offers to mods, beside what the runtime does (libtrelix/mods/exports.hpp).
#pragma once

namespace kestrun {

/// Before the runtime starts.
void register_mod_exports();

} // namespace kestrun
