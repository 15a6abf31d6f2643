/// Archives in the cartridge: blocks of data behind a table of their places.
#pragma once

#include "guest/routine.hpp"

namespace game {
using namespace guest;

/// Reads one entry and returns its size, or 0 when there is no such entry. On the way the buffer holds the table of
/// places, which may be longer than the entry.
u32 rom_archive_read_entry(Ptr<u8> buffer, CartridgeOffset archive, u32 entry);
GUEST_ROUTINE(0x8008E728, rom_archive_read_entry);

inline constexpr CartridgeOffset two_d_art{0x8964B0};
inline constexpr CartridgeOffset text_pages{0x9264B0};

} // namespace game
