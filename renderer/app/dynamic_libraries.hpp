/// Libraries that come with the program and are wanted from the start.
#pragma once

#include <span>
#include <string>

namespace Ulvo {

struct DynamicLibraryEntry {
    std::string name;
    bool required;
};

/// Loads them from the folder of the renderer's own code, whatever the process would search otherwise. They stay
/// loaded. False when a required one couldn't be; those behind it aren't tried then.
bool loadDynamicLibraries(std::span<const DynamicLibraryEntry> entries);

} // namespace Ulvo
