/// Samples in the form in which the game's sound driver has them: a bank that tells of each, and their data apart.
#pragma once

#include "cartridge/image.hpp"
#include "cartridge/sound/waves.hpp"

#include <span>

namespace cartridge {

struct BankParts {
    Bytes bank, samples;
};

BankParts make_bank(std::span<MakeWave* const> waves);

} // namespace cartridge
