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
    bytes += bytes & 1;
    for (; bytes >= piece; bytes -= piece, from = from + piece, to += s32(piece)) rom_read_dma(from, to, piece);
    rom_read_dma(from, to, bytes);
}

void rom_read_packed(CartridgeOffset from, Ptr<u8> to, u32 packed_size) {
    rom_read_chunked(from, packed_block, packed_size);
    unpacked_size = decompress_block(packed_block, packed_size, to);
}

std::optional<u32> rom_unpack(const CartridgeRange& block, u32 to, u32 end) {
    const CartridgeOffset start = block.start;
    if (block.end.value() < start || block.size() > packed_block_room || to >= end) return {};
    rom_read_chunked(start, packed_block, block.size());
    unpacked_size = decompress_block(packed_block, block.size(), Ptr<u8>(to), end - to);
    if (!decompressed_all())
        report_cartridge_fault("the packed block at 0x%06X is damaged, or larger than its room", start.value);
    return unpacked_size;
}

extern const std::span<const RoutineEntry> cartridge_read_routines{
    routines<pi_setup, rom_read_dma, rom_read_chunked, rom_read_packed>};

} // namespace game
