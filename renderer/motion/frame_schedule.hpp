#pragma once

#include <cstdint>
#include <vector>

namespace Ulvo {

/// Spreads frames evenly over time, whatever the rates of the game and of the display.
class FrameSchedule {
public:
    /// The frames to show until the game's next one, as places between its last one (0) and that one (1). The target
    /// rate is the higher one.
    std::vector<float> next(uint32_t sourceRate, uint32_t targetRate) {
        if (sourceRate != source || targetRate != target) restart();
        source = sourceRate;
        target = targetRate;
        std::vector<float> places;
        for (; reached + source <= target; places.push_back(float(reached) / float(target))) reached += source;
        reached -= target;
        return places;
    }
    void restart() { reached = 0; }

private:
    int64_t source = 0, target = 0;
    int64_t reached = 0; // by the last frame; one of the game's frames is `target` long
};

} // namespace Ulvo
