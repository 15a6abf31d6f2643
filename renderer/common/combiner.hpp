/// The console's colour combiner computes (a - b) * c + d once or twice, for colour and alpha apart.
#pragma once

#include <cstdint>

namespace Ulvo {

/// What one cycle reads. The same number means different things in different places.
struct CombinerInputs {
    uint32_t a, b, c, d;
    uint32_t alphaA, alphaB, alphaC, alphaD;

    bool uses(int texel) const {
        const uint32_t name = texel == 0 ? 1 : 2, alphaOnly = texel == 0 ? 8 : 9;
        return a == name || b == name || c == name || c == alphaOnly || d == name || alphaA == name || alphaB == name ||
               alphaC == name || alphaD == name;
    }
};

/// `combine` has the command's first word in its low half.
constexpr CombinerInputs combinerInputs(uint64_t combine, int cycle) {
    const auto field = [](uint32_t word, int first, int width) { return word >> first & ((1u << width) - 1); };
    const uint32_t l = uint32_t(combine), h = uint32_t(combine >> 32);
    if (cycle == 0)
        return {field(l, 20, 4), field(h, 28, 4), field(l, 15, 5), field(h, 15, 3),
                field(l, 12, 3), field(h, 12, 3), field(l, 9, 3),  field(h, 9, 3)};
    return {field(l, 5, 4),  field(h, 24, 4), field(l, 0, 5),  field(h, 6, 3),
            field(h, 21, 3), field(h, 3, 3),  field(h, 18, 3), field(h, 0, 3)};
}

} // namespace Ulvo
