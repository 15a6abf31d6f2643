/// What the game's lights tell about the light of its scenes.
#pragma once

#include "renderer/shaders/gpu_records.hpp"

#include <span>
#include <vector>

namespace Ulvo {

/// A light of the renderer's own kind.
struct SceneLight {
    float3 position{}, direction{};
    float3 diffuseColor{};
    float attenuationRadius = 0, pointRadius = 0;
    float spotFalloffCosine = 1, spotMaxCosine = 1;
    float3 specularColor{};
    float shadowOffset = 0, attenuationExponent = 1, flickerIntensity = 0;
    uint32_t groupBits = 1;
};
static_assert(sizeof(SceneLight) == 80);

/// Gathers the lights that draws are lit by, and finds the one that stands for all.
class LightAccumulator {
public:
    void reset();

    /// A draw's directional and point lights, and behind them its ambient light.
    void add(std::span<const RSPLight> lights);

    /// The strongest directional light, as if it stood `distance` away from the origin.
    SceneLight estimateLight(float intensity, float distance) const;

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
