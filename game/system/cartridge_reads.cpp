/*
 * Reads go down in layers: a packed block is fetched in chunks into packed_block, each chunk by
 * DMA requests that are waited for, and is then unpacked to its destination. The cartridge handle
 * from pi_setup must be there before. A limit for the unpacking travels in room_end, as the
 * parameters of rom_read_packed have no place for it.
 */
#include "game/system/cartridge_reads.hpp"

#include "game/system/cartridge_faults.hpp"
#include "game/system/decompressor.hpp"
#include "game/system/os_shorthand.hpp"

namespace game {

void pi_setup() {
    constexpr Ptr<GuestMessageQueue> manager_queue(0x8012A560);
    constexpr Ptr<u32> manager_messages(0x8012A578);
    os_stub_800EEE60(150, manager_queue, manager_messages, 50);
    cartridge_handle = osCartRomInit_trelix();
}

bool rom_read_dma(CartridgeOffset from, Ptr<u8> to, u32 bytes) {
    constexpr u32 most_at_once = 0x4000; // so that sound gets its turn on the bus
    // Room for one message: the next transfer starts only after this one has reported its end.
    const LocalQueue<1> done;
    const Local<CartridgeRequest> request;
    request->priority = 0;
    request->queue = done;
    os_stub_800F34B0();
    while (bytes != 0) {
        const u32 size = std::min(bytes, most_at_once);
        request->ram = to.address;
        request->device_address = from.value;
        request->size = size;
        osEPiStartDma_trelix(cartridge_handle, request, trelix::DmaDirection::read);
        receive(done);
        to += s32(size);
        from = from + size;
        bytes -= size;
    }
    return true;
}

void rom_read_chunked(CartridgeOffset from, Ptr<u8> to, u32 bytes) {
    constexpr u32 piece = 0x1800;
    // DMA moves whole halfwords, so 5 bytes become 6.
    bytes += bytes & 1;
    for (; bytes >= piece; bytes -= piece, from = from + piece, to += s32(piece)) rom_read_dma(from, to, piece);
    // What is left is less than a piece; if it is 0, no transfer is started.
    rom_read_dma(from, to, bytes);
}

/// Where the room ends into which the game unpacks something; 0 while it doesn't. Mods may have it go elsewhere.
static constinit thread_local u32 room_end = 0;

void rom_read_packed(CartridgeOffset from, Ptr<u8> to, u32 packed_size) {
    rom_read_chunked(from, packed_block, packed_size);
    // A limit at or below the destination doesn't count, and neither does 0: the room is then the
    // size of the console's memory.
    const u32 room = to.address < room_end ? room_end - to.address : console_memory_size;
    unpacked_size = decompress_block(packed_block, packed_size, to, room);
    if (!decompressed_all())
        report_cartridge_fault("the packed block at 0x%06X is damaged, or larger than its room", from.value);
}

std::optional<u32> rom_unpack(const CartridgeRange& block, u32 to, u32 end) {
    if (block.end.value() < block.start.value() || block.size() > packed_block_room || to >= end) return {};
    const Restore limit(room_end, end);
    rom_read_packed(block.start, Ptr<u8>(to), block.size());
    return unpacked_size;
}

extern const std::span<const RoutineEntry> cartridge_read_routines{
    routines<pi_setup, rom_read_dma, rom_read_chunked, rom_read_packed>};

} // namespace game
