/// The people of the sample, and what of them is the same.
#pragma once

#include "cartridge/figures/figure_model.hpp"
#include "cartridge/people.hpp"

#include <span>

namespace cartridge {

/// What arms and legs have on, and how thick they are.
struct Clothes {
    Material sleeves, trousers, boots, hands;
    float girth = 1;
};

/// Head, arms and legs. What hides them comes on top.
void add_head(FigureModel& model, const Material& neck);
void add_limbs(FigureModel& model, const Clothes& clothes);

/// Figures that look alike share their textures; each kind of them has models of its own.
struct Figure {
    struct Dress {
        std::vector<u8> kinds;
        FigureModel model;
    };
    std::vector<Dress> dresses;
    std::optional<FaceLook> face; // none under a closed helmet
    StripLook strips;
};

Figure wren();
Figure townsfolk();
Figure watch();
Figure armour();
Figure falconer();

inline constexpr CartridgeOffset figures_place{0x200000};
/// All figures' blocks, one after the other.
Bytes figure_archive();
/// Tells the game which kind has which.
void figures_data();

// --- strips ----------------------------------------------------------------------------------------------------------

Bytes strip_vertices();
/// From `game::strip_corner_room` up to the end of the list that draws strips.
Bytes strip_corners();

} // namespace cartridge
