/// Where the images of effects are: the tables of the game's data name most of them, the others have places that the
/// game knows.
#pragma once

#include "cartridge/image.hpp"

namespace cartridge {

/// Images of the same size, one behind the other.
struct ImageRow {
    u32 start, bytes, count;
    constexpr u32 operator[](u32 number) const { return start + number * bytes; }
    constexpr u32 end() const { return (*this)[count]; }
};
/// They lie behind the images that the game finds by their address.
inline constexpr u32 grey_bytes = 32 * 32 / 2, grey_alpha_bytes = 32 * 32;
inline constexpr ImageRow flame_frames{0x802B8D00, grey_alpha_bytes, 8},
    smoke_frames{flame_frames.end(), grey_bytes, 8}, puff_frames{smoke_frames.end(), grey_bytes, 4},
    trail_frames{puff_frames.end(), grey_bytes, 5}, lightning_frames{trail_frames.end(), 32 * 64 / 2, 2},
    ripple_frames{lightning_frames.end(), grey_bytes, 3}, wave_frames{ripple_frames.end(), grey_bytes, 16},
    blast_frames{wave_frames.end(), grey_bytes, 8}, blast_colours{blast_frames.end(), 32, 1};
Bytes sprite_images(); // all of these

/// Models of light and haze, for which the block of models has no room. They lie behind the images.
inline constexpr u32 light_models_start = 0x802C1000, light_models_size = 0x3A00;
static_assert(blast_colours.end() <= light_models_start);
Bytes light_models();

Bytes drifting_image_bytes();
Bytes flight_spark_bytes();

/// What the game finds in a block of the stage's kind, and the mesh of water in the second block of all stages.
Bytes light_images();
Bytes water_mesh();

} // namespace cartridge
