/// The sample cartridge's microcodes. Nobody runs them; the renderer knows them by their first bytes and draws what the
/// display lists ask for.
#pragma once

#include <string_view>

namespace cartridge {

struct Microcode {
    std::string_view program, data; // filled up with zeros to the size below
};

inline constexpr size_t microcode_size = 64;
inline constexpr Microcode triangles = {"Kestrun sample cartridge: program of the triangle microcode",
                                        "RSP Kestrun sample cartridge: data of the triangle microcode"};
inline constexpr Microcode lines = {"Kestrun sample cartridge: program of the line microcode",
                                    "RSP Kestrun sample cartridge: data of the line microcode"};

} // namespace cartridge
