/// How closely the console is followed. Developers change these while the program runs; no file keeps them.
#pragma once

#include <cstdint>

namespace Ulvo {

struct EmulatorConfiguration {
    bool postBlendNoise = true; // the noise of dithered blending
    bool postBlendNoiseNegative = false;
    bool renderToRAM = true; // the game can read what it drew
    bool copyWithGPU = true; // textures that the game loads from its own images never leave the GPU
};

enum class PresentationMode : uint32_t { Console, SkipBuffering, PresentEarly };

struct EnhancementConfiguration {
    bool reinterpretFixULS = true; // images read in smaller pixels show no others of those than on the console
    PresentationMode presentationMode = PresentationMode::SkipBuffering;
    bool fixRectLR = true;
    bool forceBranch = false; // always the nearest level of detail
    bool fixBilerpMismatch = true;
    bool framebufferFastPath = true;
    bool scaleLOD = false; // levels of detail follow the output's resolution, not the console's
};

} // namespace Ulvo
