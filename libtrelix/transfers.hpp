/// Transfers between guest memory and the memory of a device. Whatever is asked for, they stay inside both.
#pragma once

#include "guest/types.hpp"

#include <span>

namespace trelix {

/// What lies past the device's end reads as zeros.
void read_device(std::span<const u8> device, u32 offset, u32 to, u32 size);
void write_device(std::span<u8> device, u32 offset, u32 from, u32 size);

} // namespace trelix
