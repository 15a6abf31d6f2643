/// Lists as Vulkan gives them.
#pragma once

#include <volk.h>

#include <algorithm>
#include <cstdio>
#include <span>
#include <string_view>
#include <vector>

namespace Ulvo {

/// Asks first for the length, then for the members.
template <class T, class Query> std::vector<T> getList(Query query) {
    uint32_t count = 0;
    query(&count, nullptr);
    std::vector<T> members(count);
    query(&count, members.data());
    members.resize(count);
    return members;
}

inline bool hasExtension(const std::vector<VkExtensionProperties>& available, std::string_view name) {
    return std::ranges::find(available, name, &VkExtensionProperties::extensionName) != available.end();
}

/// Whether all of them are there; those that aren't are told on standard error.
inline bool hasExtensions(const std::vector<VkExtensionProperties>& available, std::span<const char* const> required) {
    bool complete = true;
    for (const char* const name : required) {
        if (hasExtension(available, name)) continue;
        std::fprintf(stderr, "Missing required extension: %s.\n", name);
        complete = false;
    }
    return complete;
}

} // namespace Ulvo
