/*
 * Answers the game's cartridge requests from an image in host memory and from the save memory. A
 * request enters through osEPiStartDma_trelix, which forms a physical address from handle and
 * request. do_dma then chooses the device by that address, copies at once and posts a message to
 * the request's queue.
 */
#include "libtrelix/cartridge.hpp"

#include "guest/errors.hpp"
#include "libtrelix/games.hpp"
#include "libtrelix/saves.hpp"
#include "libtrelix/transfers.hpp"

#include <cstdio>
#include <stdexcept>

namespace trelix {

using vesperin::GuestMessageQueue;

static std::vector<u8>& rom = *new std::vector<u8>; // guest threads may read it until the process is gone

// Spans that get_rom_image gave out before point into the old buffer and must not be used after
// this.
void release_rom_image(std::vector<u8> replacement) { rom = std::move(replacement); }
std::span<const u8> get_rom_image() { return rom; }

void read_rom_to_rdram(u32 ram, CartridgeOffset from, u32 size) { read_device(rom, from.value, ram, size); }

void do_dma(guest::Ptr<GuestMessageQueue> queue, u32 ram, u32 physical, u32 size, DmaDirection direction) {
    const bool is_write = direction != DmaDirection::read;
    if (physical < save_memory_start) {
        std::fprintf(stderr, "[WARN] PI DMA %s unknown region, phys address 0x%08X\n",
                     is_write ? "write to" : "read from", physical);
        return;
    }
    if (physical >= rom_start) {
        if (is_write) throw std::runtime_error("ROM DMA write unimplemented");
        read_rom_to_rdram(ram, {physical - rom_start}, size);
    } else {
        if (!is_sram_allowed()) {
            vesperin::show_error_message("Attempted to use SRAM saving with other save type");
            vesperin::exit_with_error();
        }
        const auto transfer = is_write ? save_write_from_rdram : save_read_to_rdram;
        transfer(ram, physical - save_memory_start, size);
    }
    // The copy is complete by now, so a thread that this message wakes finds its data in place.
    vesperin::enqueue_external_message_src(queue, 0, false, vesperin::MessageSource::pi);
}

} // namespace trelix

namespace game {

static constexpr Global<0x80800000, CartridgeHandle> cartridge_handle; // behind the memory that the game knows of

Ptr<CartridgeHandle> osCartRomInit_trelix() {
    cartridge_handle->type = 0;
    cartridge_handle->domain = 0;
    cartridge_handle->base_address = 0xB0000000;
    return cartridge_handle;
}

s32 osEPiStartDma_trelix(Ptr<CartridgeHandle> handle, Ptr<CartridgeRequest> request, trelix::DmaDirection direction) {
    constexpr u32 physical_bits = 0x1FFFFFFF;
    // The handle's base may already be part of the device address, as OR leaves those bits alone.
    // Base 0xB0000000 with 0x1000 gives 0xB0001000, masked 0x10001000, which do_dma reads at image
    // offset 0x1000.
    const u32 physical = (request->device_address | handle->base_address) & physical_bits;
    trelix::do_dma(request->queue, request->ram, physical, request->size, direction);
    return 0;
}

extern const std::span<const RoutineEntry> cartridge_routines{routines<osCartRomInit_trelix, osEPiStartDma_trelix>};

} // namespace game
