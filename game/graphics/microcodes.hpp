/// The sample cartridge's microcodes. Nobody runs them; the renderer knows them by their first bytes and draws what the
/// display lists ask for.
#pragma once

#include <string_view>

namespace game::sample_microcodes {

struct Text {
    std::string_view program, data; // filled up with zeros to the size below
};

inline constexpr size_t size = 64;
inline constexpr Text triangles = {"Kestrun sample cartridge: program of the triangle microcode",
                                   "RSP Kestrun sample cartridge: data of the triangle microcode"};
inline constexpr Text lines = {"Kestrun sample cartridge: program of the line microcode",
                               "RSP Kestrun sample cartridge: data of the line microcode"};

} // namespace game::sample_microcodes
