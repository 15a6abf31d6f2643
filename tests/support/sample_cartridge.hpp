/// The sample cartridge as the build made it. Making it anew takes seconds.
#pragma once

#include "guest/types.hpp"
#include "tests/support/checkout.hpp"

#include <fstream>
#include <iterator>
#include <vector>

inline std::vector<u8> sample_cartridge() {
    std::ifstream file(sample_cartridge_path(), std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}
