/// How the game's loaders read from the cartridge.
#pragma once

#include "guest/routine.hpp"
#include "libtrelix/cartridge.hpp"

#include <optional>

namespace game {

inline constexpr Global<0x801BF7E0, Ptr<CartridgeHandle>> cartridge_handle;

/// Where a block lies in the cartridge, as the tables of such blocks say it.
union CartridgeRange {
    u8 bytes[8];
    Field<0, CartridgeOffset> start;
    Field<4, CartridgeOffset> end;

    u32 size() const { return end.value().value - start.value().value; }
};
static_assert(fits(&CartridgeRange::start, &CartridgeRange::end));

/// Before the first read; without it, reading crashes.
void pi_setup();
GUEST_ROUTINE(0x800ECC80, pi_setup);

/// Returns when everything has been read. Always true.
bool rom_read_dma(CartridgeOffset from, Ptr<u8> to, u32 bytes);
GUEST_ROUTINE(0x800ECCC0, rom_read_dma);

/// The same in smaller pieces, as the loaders of stages, characters and screens read. An odd size reads one byte more.
void rom_read_chunked(CartridgeOffset from, Ptr<u8> to, u32 bytes);
GUEST_ROUTINE(0x80052410, rom_read_chunked);

/// Reads a packed block and unpacks it.
void rom_read_packed(CartridgeOffset from, Ptr<u8> to, u32 packed_size);
GUEST_ROUTINE(0x8005230C, rom_read_packed);
/// The same for blocks that a table names: whatever they hold, nothing is written from the end on. Returns the size, or
/// nothing when it can't be such a block.
std::optional<u32> rom_unpack(const CartridgeRange& block, u32 to, u32 end);
inline constexpr Ptr<u8> packed_block(0x80211300); // where it waits to be unpacked
inline constexpr u32 packed_block_room = 0x18700;
inline constexpr Global<0x801390B8, u32> unpacked_size; // of the last one

} // namespace game
