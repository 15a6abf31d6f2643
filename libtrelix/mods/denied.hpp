/// Mods that aren't let in, because they are known to do harm or are needed no more. The program names them in its own
/// code; so far there are none.
#pragma once

#include "libtrelix/version.hpp"

namespace trelix {

enum class DenyReason : u32 { none, integrated, outdated, broken };
const char* mod_deny_reason_text(DenyReason reason);

inline const Version every_version{-1, -1, -1, {}};

/// Denies the versions up to the given one. Takes the place of the mod's earlier entry. Before mods are opened.
void add_denied_mod(const std::string& mod_id, DenyReason reason, const Version& version = every_version);
bool is_mod_denied(const std::string& mod_id, const Version& version);
DenyReason get_mod_deny_reason(const std::string& mod_id);

} // namespace trelix
