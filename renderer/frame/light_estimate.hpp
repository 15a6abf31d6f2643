/// What the game's lights tell about the light of its scenes.
#pragma once

#include "renderer/frame/materials.hpp"
#include "renderer/shaders/gpu_records.hpp"

#include <span>
#include <vector>

namespace Ulvo {

/// Gathers the lights that draws are lit by, and finds the one that stands for all.
class LightAccumulator {
public:
    void reset();

    /// A draw's directional and point lights, and behind them its ambient light.
    void add(std::span<const RSPLight> lights);

    /// The strongest directional light, as if it stood `distance` away from the origin.
    LightDescription estimateLight(float intensity, float distance) const;

    float3 ambientSum{};
    int32_t ambientCount = 0;

private:
    struct AccumulatedLight {
        float3 direction, colorSum;
        float weight;
    };
    void addDirectionalLight(const RSPLight& light);

    std::vector<AccumulatedLight> directional; // one for each direction
};

} // namespace Ulvo
