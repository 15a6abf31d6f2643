#pragma once

#include <compare>
#include <cstdint>

using u8 = std::uint8_t;
using u16 = std::uint16_t;
using u32 = std::uint32_t;
using u64 = std::uint64_t;
using s8 = std::int8_t;
using s16 = std::int16_t;
using s32 = std::int32_t;
using s64 = std::int64_t;

/// A position in the cartridge image. A type of its own, so that it can't be taken for a guest address.
struct CartridgeOffset {
    u32 value = 0;
    constexpr CartridgeOffset operator+(u32 bytes) const { return {value + bytes}; }
    friend constexpr auto operator<=>(CartridgeOffset, CartridgeOffset) = default;
};
