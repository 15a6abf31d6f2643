/// Reading the console's memory, whose 32-bit words are kept in the host's order: a byte lies at its address ^ 3, a
/// halfword at its address ^ 2.
#pragma once

#include <cstdint>
#include <cstring>

namespace Ulvo {

inline constexpr uint32_t consoleMemorySize = 0x20000000; // how much of it can be read, mods' areas included

inline bool isInConsoleMemory(uint32_t address, uint64_t length) { return address + length <= consoleMemorySize; }

inline uint8_t readConsoleByte(const uint8_t* memory, uint32_t address) { return memory[address ^ 3]; }

/// At an even address.
inline uint16_t readConsoleHalf(const uint8_t* memory, uint32_t address) {
    uint16_t value;
    std::memcpy(&value, memory + (address ^ 2), sizeof value);
    return value;
}

/// At an address that is a multiple of 4.
inline uint32_t readConsoleWord(const uint8_t* memory, uint32_t address) {
    uint32_t value;
    std::memcpy(&value, memory + address, sizeof value);
    return value;
}

} // namespace Ulvo
