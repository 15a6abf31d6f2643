/*
 * Copies between guest memory and a device's bytes, cutting each request to what both sides hold.
 */
#include "libtrelix/transfers.hpp"

#include "guest/memory.hpp"

#include <algorithm>

namespace trelix {

static u32 bytes_in_guest_memory(u32 address, u32 size) {
    // An address below the start wraps round to a huge number, so one comparison covers both ends.
    const u32 start = address - guest::memory_start;
    return start < guest::usable_memory_size ? std::min(size, guest::usable_memory_size - start) : 0;
}

template <class Byte> static std::span<Byte> part(std::span<Byte> device, u32 offset, u32 size) {
    // The offset is clamped first, as subspan must not start past the end. With 512 bytes, offset
    // 500 and size 32, 12 bytes remain.
    device = device.subspan(std::min<size_t>(offset, device.size()));
    return device.first(std::min<size_t>(size, device.size()));
}

void read_device(std::span<const u8> device, u32 offset, u32 to, u32 size) {
    size = bytes_in_guest_memory(to, size);
    const auto bytes = part(device, offset, size);
    guest::write_bytes(to, bytes);
    guest::fill_memory(to + u32(bytes.size()), 0, size - u32(bytes.size()));
}

void write_device(std::span<u8> device, u32 offset, u32 from, u32 size) {
    guest::read_bytes(part(device, offset, bytes_in_guest_memory(from, size)), from);
}

} // namespace trelix
