/// Small things that manifests and configurations of mods are made of.
#pragma once

#include "guest/types.hpp"

#include <algorithm>
#include <ranges>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <variant>
#include <vector>

namespace trelix {

/// Equal but for the case of the letters A to Z.
bool names_equal(std::string_view a, std::string_view b);

/// "true", "on" and "yes" in any case are true, everything else is false.
bool parse_bool_word(std::string_view text);

// Lists of records that have a name and an id.

template <std::ranges::range List> auto* find_entry_by_name(List& list, std::string_view name) {
    const auto found = std::ranges::find_if(list, [&](const auto& entry) { return names_equal(entry.name, name); });
    return found == std::ranges::end(list) ? nullptr : &*found;
}
template <std::ranges::range List> auto* find_entry_by_id(List& list, u32 id) {
    const auto found = std::ranges::find_if(list, [&](const auto& entry) { return entry.id == id; });
    return found == std::ranges::end(list) ? nullptr : &*found;
}
template <std::ranges::range List> bool is_name_and_id_unused(const List& list, std::string_view name, u32 id) {
    return !find_entry_by_name(list, name) && !find_entry_by_id(list, id);
}

/// The value of a configuration option.
using ConfigValue = std::variant<std::monostate, u32, double, std::string, bool>;

/// Which options matter only while another one has certain values. Options are known by 64-bit keys.
class DependencyIndex {
public:
    void set_dependent_values(u64 dependent, u64 controlling, std::vector<ConfigValue> values);

    /// For each option that depends on the controlling one: whether it matters while that has the given value.
    std::unordered_map<u64, bool> query_dependents(u64 controlling, const ConfigValue& value) const;

private:
    std::unordered_map<u64, std::unordered_set<u64>> dependents; // by controlling key
    std::unordered_map<u64, std::vector<ConfigValue>> values;    // by dependent key
};

/// Makes the set hold exactly these keys.
void replace_key_set(std::unordered_set<u64>& set, std::span<const u64> keys);

} // namespace trelix
