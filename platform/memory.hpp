/// Address space and machine code of this process.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

namespace platform {

/// Address space that traps on every access and costs neither memory nor swap. Null on failure.
std::uint8_t* reserve(std::size_t bytes);

/// Opens part of a reservation for reading and writing; it reads as zeros. `start` lies on a page boundary.
bool make_accessible(std::uint8_t* start, std::size_t bytes);

/// Gives back a whole reservation.
bool release(std::uint8_t* start, std::size_t bytes);

/// Patches machine code of this process. No other thread may be running the bytes that change.
/// Throws std::system_error where the host forbids it.
void write_code(std::uint8_t* to, std::span<const std::uint8_t> code);

/// Room for machine code that write_code fills. Null on failure; given back with release().
std::uint8_t* reserve_code(std::size_t bytes);

} // namespace platform
