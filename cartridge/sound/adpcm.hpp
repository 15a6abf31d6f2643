/// Encoder for the console's compressed samples: 16 in 9 bytes.
#pragma once

#include "guest/types.hpp"

#include <array>
#include <span>
#include <vector>

namespace cartridge {

/// What a sample is expected to be, from the two before it.
struct Predictor {
    double last = 0, second_last = 0;
};

struct Adpcm {
    static constexpr s32 frame_samples = 16;

    std::vector<Predictor> predictors; // each frame picks one
    std::vector<u8> frames;
    std::vector<s16> decoded; // what will be heard

    /// The predictors as the decoder wants them: for each what the two samples before a group of eight contribute to
    /// every one of the group.
    std::vector<std::array<s16, 16>> book() const;
};

/// The last frame is filled up with silence.
Adpcm encode(std::span<const s16> samples);

} // namespace cartridge
