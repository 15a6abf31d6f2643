/// What presets add to a frame that the console never had: materials of draw calls, and lights in the scene.
#pragma once

#include "renderer/common/math.hpp"

namespace Ulvo {

/// For lighting and reflections. No shader reads them so far.
struct MaterialAttributes {
    float ignoreNormalFactor = 0;
    float uvDetailScale = 0;
    float reflectionFactor = 0, reflectionFresnelFactor = 0;
    float roughnessFactor = 0, refractionFactor = 0;
    float shadowCatcherFactor = 0;
    float3 specularColor{};
    float specularExponent = 0;
    float solidAlphaMultiplier = 0, shadowAlphaMultiplier = 0;
    float depthOrderBias = 0, depthDecalBias = 0, shadowRayBias = 0;
    float3 selfLight{};
    uint32_t lightGroupMaskBits = 0;
    float4 diffuseColorMix{};
    float rspLightDiffuseMix = 0;

    bool operator==(const MaterialAttributes&) const = default;
};

/// A point light, or a spot light along its direction when a cosine is below 1.
struct LightDescription {
    float3 position{}, direction{};
    float3 diffuseColor{};
    float attenuationRadius = 0, pointRadius = 0;
    float spotFalloffCosine = 0, spotMaxCosine = 0;
    float3 specularColor{};
    float shadowOffset = 0, attenuationExponent = 0, flickerIntensity = 0;
    uint32_t groupBits = 0; // materials choose their lights by these

    bool operator==(const LightDescription&) const = default;
};

} // namespace Ulvo
