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

/// Where moonlight falls to, in degrees, as a marker has it. It is turned about x first, here beyond the ground: so the
/// light comes from ahead and to the right of who looks down the plan, and falls 46 degrees steep.
struct Moon {
    static constexpr int pitch = 112, heading = 39;
};

} // namespace cartridge
