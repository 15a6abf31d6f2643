/*
 * Boils down the lights of many lists to a single one for the scene. Directional lights of equal
 * direction are merged as they are added, and the estimate takes the direction with the most
 * weight. Everything added counts until the next reset.
 */
#include "renderer/frame/light_estimate.hpp"

#include <algorithm>

namespace Ulvo {

void LightAccumulator::reset() {
    directional.clear();
    ambientSum = {};
    ambientCount = 0;
}

void LightAccumulator::add(std::span<const RSPLight> lights) {
    // The last light is taken as the ambient one; an empty list has none, and its size - 1 would
    // wrap around.
    if (lights.empty()) return;
    for (const RSPLight& light : lights.first(lights.size() - 1))
        if (light.kc == 0) addDirectionalLight(light);
    ambientSum = ambientSum + lights.back().col;
    ++ambientCount;
}

void LightAccumulator::addDirectionalLight(const RSPLight& light) {
    const float3 direction = light.posDir / 127;
    // Squared brightness, so that bright lights dominate the mean: reds of 1 and 0.5 weigh 1 and
    // 0.25, which gives 1.125 / 1.25 = 0.9.
    const float weight = dot(light.col, light.col);
    const auto known = std::ranges::find(directional, direction, &AccumulatedLight::direction);
    if (known == directional.end()) {
        directional.push_back({direction, light.col * weight, weight});
        return;
    }
    known->colorSum = known->colorSum + light.col * weight;
    known->weight += weight;
}

LightDescription LightAccumulator::estimateLight(float intensity, float distance) const {
    float3 color = {0.8f, 0.7f, 0.6f}, direction = {0.5f, 1, 0}; // like the sun
    const float3 fallback = direction;
    const auto strongest = std::ranges::max_element(directional, {}, &AccumulatedLight::weight);
    // With no directional lights, or just black ones, the default stays.
    if (strongest != directional.end() && strongest->weight > 0) {
        color = strongest->colorSum / strongest->weight;
        direction = strongest->direction;
    }
    // A zero direction has no length to divide by, so the position falls back to the default one.
    const float3 towards = direction == float3{} ? fallback : direction;
    return {.position = towards / length(towards) * distance,
            .direction = direction,
            .diffuseColor = color * intensity,
            .attenuationRadius = 1e11f,
            .pointRadius = distance * 0.01f,
            .spotFalloffCosine = 1,
            .spotMaxCosine = 1,
            .specularColor = color * intensity * 0.5f,
            .attenuationExponent = 1,
            .groupBits = 1};
}

} // namespace Ulvo
