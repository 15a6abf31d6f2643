/// For data of the cartridge that isn't as the game expects it. Whoever finds some leaves it out, goes on, and says so
/// here: players send us these lines.
#pragma once

namespace game {

/// Writes a line into the log, each only once. It names what is wrong, by its number or its place in the cartridge, and
/// what comes of it.
[[gnu::format(printf, 1, 2)]] void report_cartridge_fault(const char* format, ...);

} // namespace game
