/// Which light and fog the sample's maps can ask for.
#pragma once

namespace cartridge {

/// Rows of the tables of light and fog. An area under the sky takes `night_sky` for its fog.
struct Lighting {
    enum Row : int {
        moonlight = 0,
        night_sky = 1,
        lamplight = 2,
        needs_lamp = 14, // so dark that the player's lamp works
    };
};

} // namespace cartridge
