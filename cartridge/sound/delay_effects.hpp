/// Reverbs, echoes and the like for the synthesizers' delay lines.
#pragma once

#include "game/sound/synthesizer/delay_line.hpp"

#include <initializer_list>

namespace cartridge {

struct DelaySection {
    s32 input_tap, output_tap; // in whole 8 samples, a sub-frame apart and what modulation takes
    double feedback, feed_forward, gain;
    s32 modulation_rate = 0, modulation_depth = 0;
    double damping = 0;
};
void fill(const game::EffectParameters& effect, s32 length, std::initializer_list<DelaySection> sections);

/// The effects that a synthesizer has by itself.
struct BuiltinEffects {
    guest::Ptr<game::EffectParameters> room, hall, chorus, flanger, echo, plain;
};
void fill(const BuiltinEffects& effects);

} // namespace cartridge
