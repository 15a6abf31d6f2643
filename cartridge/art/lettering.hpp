/// The sample's own capitals: waisted stems and sharp joints, as if cut into stone.
#pragma once

#include "cartridge/art/drawing.hpp"

#include <string_view>

namespace cartridge::art {

struct Lettering {
    float height;         // of the capitals
    float weight = 0.17f; // of a stem, as a share of the height
    float spacing = 0.12f;
    // Of the strokes, as shares of a stem. Even ones, and a height of ten, fit texels: small letters stay sharp then.
    float thinnest = 0.42f, widest = 2;
};

float width_of(std::string_view text, const Lettering& lettering);
/// Stands on y = 0 and begins at x = 0.
Shape letters(std::string_view text, const Lettering& lettering);
/// Centred about a place on the line.
Shape letters(std::string_view text, const Lettering& lettering, Point foot);

} // namespace cartridge::art
