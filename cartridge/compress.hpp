/// Packs blocks the way game/system/decompressor reads them.
#pragma once

#include "cartridge/image.hpp"

namespace cartridge {

Bytes compress(std::span<const u8> bytes);

} // namespace cartridge
