/// Small things that manifests and configurations of mods are made of.
#pragma once

#include "guest/types.hpp"

#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <variant>
#include <vector>

namespace trelix {

/// Equal but for the case of the letters A to Z.
bool names_equal(std::string_view a, std::string_view b);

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

} // namespace trelix
