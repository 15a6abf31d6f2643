/// The cartridge as the game reaches it: its own data, and the save memory beside it.
#pragma once

#include "guest/routine.hpp"
#include "vesperin/messages.hpp"

#include <span>
#include <vector>

namespace trelix {

/// Puts an image, in big-endian byte order, in the place of the one before, which is freed. Before the game runs.
void release_rom_image(std::vector<u8> replacement);
std::span<const u8> get_rom_image();

// Physical addresses of the cartridge's bus.
inline constexpr u32 save_memory_start = 0x08000000;
inline constexpr u32 rom_start = 0x10000000;

enum class DmaDirection : u32 { read, write }; // as the game sees it; anything but 0 writes

/// Transfers between guest memory and a physical address, then tells the queue. What lies past the end of the cartridge
/// or of the save memory reads as zeros and ignores writes. Where nothing answers on the bus, no message comes either.
void do_dma(guest::Ptr<vesperin::GuestMessageQueue> queue, u32 ram, u32 physical, u32 size, DmaDirection direction);

void read_rom_to_rdram(u32 ram, CartridgeOffset from, u32 size);

} // namespace trelix

namespace game {
using namespace guest;

union CartridgeHandle {
    u8 bytes[0x74];
    Field<0x04, u8> type;
    Field<0x09, u8> domain;
    Field<0x0C, u32> base_address;
};

union CartridgeRequest {
    u8 bytes[0x14];
    Field<0x02, u8> priority;
    Field<0x04, Ptr<vesperin::GuestMessageQueue>> queue; // gets a message when the transfer is done
    Field<0x08, u32> ram;
    Field<0x0C, u32> device_address; // from the handle's base address on
    Field<0x10, u32> size;
};

Ptr<CartridgeHandle> osCartRomInit_trelix();
GUEST_ROUTINE(0x800EF280, osCartRomInit_trelix);

s32 osEPiStartDma_trelix(Ptr<CartridgeHandle> handle, Ptr<CartridgeRequest> request, trelix::DmaDirection direction);
GUEST_ROUTINE(0x800EF1E0, osEPiStartDma_trelix);

extern const std::span<const RoutineEntry> cartridge_routines;

} // namespace game
