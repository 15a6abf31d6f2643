/// Letters for the screen: plain strokes with soft corners, fitted to the texels so that stems and bars stay sharp at
/// any size.
#pragma once

#include "cartridge/art/drawing.hpp"

namespace cartridge::art {

struct ScreenLetters {
    int height;  // of capitals and digits, in texels
    int width;   // of most of them
    float stem;  // thickness of upright strokes
    float bar;   // and of level ones
    float round; // radius of the corners
    int widest = 100;
};

/// In texels; narrow and wide letters differ from the others.
int width_of(char letter, const ScreenLetters& font);

/// Begins at x = 0 and stands between y = 0 and the height; some go deeper. Throws for characters that aren't there.
Shape letter(char letter, const ScreenLetters& font);

} // namespace cartridge::art
