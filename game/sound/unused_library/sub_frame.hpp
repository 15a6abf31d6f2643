/// How the library's synthesizer uses the audio microcode's memory. Its buffers hold a sub-frame of one channel each.
#pragma once

#include "guest/types.hpp"

namespace game {

inline constexpr s32 longest_sub_frame = 160; // in samples

enum SubFramePlace : s16 {
    first_work = 0x000,  // a voice at its pitch; what an effect puts into its delay line
    second_work = 0x140, // a voice as decoded; what an effect takes out
    modulated_tap = 0x280,
    main_left = 0x440,
    main_right = 0x580,
    aux_left = 0x6C0, // what goes to the effect, and comes from it
    aux_right = 0x800,
};

} // namespace game
