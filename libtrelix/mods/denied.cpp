/*
 * Keeps one entry for each mod id, with the reason and the last version that it concerns. A query
 * looks for the id first and compares versions only when there is a reason.
 */
#include "libtrelix/mods/denied.hpp"

#include "libtrelix/mods/manifest.hpp"

#include <unordered_map>

namespace trelix {

struct DeniedMod {
    DenyReason reason = DenyReason::none;
    Version version;
};
static std::unordered_map<std::string, DeniedMod> denied;

const char* mod_deny_reason_text(DenyReason reason) {
    switch (reason) {
    case DenyReason::none: break;
    case DenyReason::integrated: return "This mod has already been integrated into the game";
    case DenyReason::outdated: return "This version of the mod is known to cause issues. Please update it";
    case DenyReason::broken: return "This mod is known to cause issues. Please uninstall it";
    }
    return "Reason is unknown";
}

void add_denied_mod(const std::string& mod_id, DenyReason reason, const Version& version) {
    denied[mod_id] = {reason, version};
}

bool is_mod_denied(const std::string& mod_id, const Version& version) {
    if (get_mod_deny_reason(mod_id) == DenyReason::none) return false;
    const Version& last = denied.at(mod_id).version;
    // The named version is denied as well: an entry for 1.2.0 keeps out 1.1.0 and 1.2.0 but not
    // 1.3.0. The mark for every version is tested first, because its negative numbers would rank
    // below real versions.
    return last == every_version || mods::is_at_least(last, version);
}

DenyReason get_mod_deny_reason(const std::string& mod_id) {
    const auto found = denied.find(mod_id);
    return found == denied.end() ? DenyReason::none : found->second.reason;
}

} // namespace trelix
