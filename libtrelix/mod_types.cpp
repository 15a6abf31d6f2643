/*
 * Compares names by folding ASCII letters only, and answers which options matter from two maps
 * that are filled together.
 */
#include "libtrelix/mod_types.hpp"

#include <algorithm>

namespace trelix {

static char upper_case(char c) { return c >= 'a' && c <= 'z' ? char(c - 'a' + 'A') : c; }

bool names_equal(std::string_view a, std::string_view b) {
    return std::ranges::equal(a, b, {}, upper_case, upper_case);
}

void DependencyIndex::set_dependent_values(u64 dependent, u64 controlling, std::vector<ConfigValue> list) {
    dependents[controlling].insert(dependent);
    values[dependent] = std::move(list);
}

std::unordered_map<u64, bool> DependencyIndex::query_dependents(u64 controlling, const ConfigValue& value) const {
    std::unordered_map<u64, bool> result;
    const auto found = dependents.find(controlling);
    if (found == dependents.end()) return result;
    for (const u64 dependent : found->second)
        result[dependent] = std::ranges::find(values.at(dependent), value) != values.at(dependent).end();
    return result;
}

} // namespace trelix
