/// The kinds of presets that hold values: scenes, materials and lights. (draw_call_presets.hpp has those that say which
/// draw calls a material is for.)
#pragma once

#include "renderer/frame/materials.hpp"
#include "renderer/presets/preset_library.hpp"

namespace Ulvo {

/// Light and tone of a whole scene.
class PresetScene : public PresetBase {
public:
    static const std::span<const PresetField<PresetScene>> fields; // in the order of the form

    bool readJson(const nlohmann::json& json) override;
    bool writeJson(nlohmann::json& json) const override;

    bool estimateAmbientLight = true;
    float ambientLightIntensity = 0.03f;                                                 // when it is estimated
    float3 ambientBaseColor{0.03f, 0.03f, 0.03f}, ambientNoGIColor{0.03f, 0.03f, 0.03f}; // when it isn't
    float3 eyeLightDiffuseColor{0.008f, 0.008f, 0.008f}, eyeLightSpecularColor{0.004f, 0.004f, 0.004f};
    float giDiffuseStrength = 1.5f, giBackgroundStrength = 0.5f;
    float tonemapExposure = 0.35f, tonemapWhite = 1.05f, tonemapBlack = 0;
    float minLuminance = 0.3f, luminanceRange = 0, lumaUpdateTime = 1.1f;
};

class PresetMaterial : public PresetBase {
public:
    static const std::span<const PresetField<MaterialAttributes>> fields; // in the order of the form
    static const std::span<const PresetField<PresetMaterial>> lightFields;

    bool readJson(const nlohmann::json& json) override;
    bool writeJson(nlohmann::json& json) const override;

    /// Gives a draw call's material the values that are chosen here.
    void applyTo(MaterialAttributes& material) const;

    MaterialAttributes description;
    uint32_t enabledAttributes = 0; // which of them count

    // The lights that come with each draw call of this material, and what its colours do to them.
    std::string lightPresetName;
    float lightScale = 1;
    float lightPrimColorTint = 0, lightPrimAlphaAttenuation = 0;
    float lightEnvColorTint = 0, lightEnvAlphaAttenuation = 0;

    bool interpolationEnabled = true; // its draw calls move in frames between the game's own
};

class PresetLights : public PresetBase {
public:
    static const std::span<const PresetField<LightDescription>> fields; // in the order of the form

    struct LightEntry {
        LightDescription description;
        bool enabled = false;
    };

    bool readJson(const nlohmann::json& json) override;
    bool writeJson(nlohmann::json& json) const override;

    std::map<std::string, LightEntry> lights;
};

} // namespace Ulvo
