/*
 * Holds the tables that say how scenes, materials and lights are kept in files and shown in forms,
 * and the methods that read and write these presets with them. Each readJson first lets PresetBase
 * take the common part, then checks that the element is of its kind, and only then fills its
 * members; false tells the library to leave the element out. Each writeJson writes every field, so
 * what it saves doesn't depend on the defaults for missing keys. A material also keeps a mask of
 * chosen attributes, which applyTo uses to overwrite only those in a draw call's material.
 */
#include "renderer/presets/presets.hpp"

#include "platform/json.hpp"

#include <limits>

using nlohmann::json;

namespace Ulvo {

namespace {

// For fields with a lower limit only. Limits of 0 and 0 would mean none at all, so "at least 0"
// needs some greatest value too.
constexpr float any = std::numeric_limits<float>::max();

template <class Record> using Fields = std::span<const PresetField<Record>>;

using Scene = PresetScene;
// The braces after the member hold the value for files that lack the key, which often differs from
// the initial value in the class: "giDiffuseStrength" is 0 when missing but 1.5 in a new preset.
// The keys are the file format; after renaming one, existing files would load that default
// instead.
constexpr PresetField<Scene> sceneFields[]{
    {"estimateAmbientLight", &Scene::estimateAmbientLight, {1}, "Estimate Ambient"},
    {"ambientLightIntensity", &Scene::ambientLightIntensity, {0.03f}, "Ambient Intensity", 0.01f, 0, any},
    {"ambientBaseColor", &Scene::ambientBaseColor, {}, "Ambient Base Color", 0.01f, 0, 100},
    {"ambientNoGIColor", &Scene::ambientNoGIColor, {}, "Ambient No GI Color", 0.01f, 0, 100},
    {"eyeLightDiffuseColor", &Scene::eyeLightDiffuseColor, {}, "Eye Light Diffuse Color", 0.01f, 0, 100},
    {"eyeLightSpecularColor", &Scene::eyeLightSpecularColor, {}, "Eye Light Specular Color", 0.01f, 0, 100},
    {"giDiffuseStrength", &Scene::giDiffuseStrength, {}, "GI Diffuse Strength", 0.01f, 0, 100},
    {"giBackgroundStrength", &Scene::giBackgroundStrength, {}, "GI Background Strength", 0.01f, 0, 100},
    {"tonemapExposure", &Scene::tonemapExposure, {}, "Exposure", 0.01f, 0, 20},
    {"tonemapWhite", &Scene::tonemapWhite, {}, "White Point", 0.01f, 0, 10},
    {"tonemapBlack", &Scene::tonemapBlack, {}, "Black Level", 0.01f, 0, 10},
    {"minLuminance", &Scene::minLuminance, {}, "Eye Adaption Minimum", 0.01f, -20, 20},
    {"luminanceRange", &Scene::luminanceRange, {}, "Eye Adaption Range", 0.01f, -20, 20},
    {"lumaUpdateTime", &Scene::lumaUpdateTime, {}, "Eye Adaption Update Time", 0.01f, 0, 4},
};

using Material = MaterialAttributes;
// The last column is the field's bit in enabledAttributes. The mask is saved as a number, so a bit
// must keep its field, and no two fields may share one or they would be chosen together. The bits
// don't follow the order of the rows: 0x40000 stands between 0x800 and 0x2000. The last row has no
// label but is read, written and applied like the others.
constexpr PresetField<Material> materialFields[]{
    {"ignoreNormalFactor", &Material::ignoreNormalFactor, {}, "Ignore normal factor", 1, 0, 1, 0x1},
    {"uvDetailScale", &Material::uvDetailScale, {}, "UV detail scale", 0.01f, -50, 50, 0x2},
    {"reflectionFactor", &Material::reflectionFactor, {}, "Reflection factor", 0.01f, 0, 1, 0x4},
    {"reflectionFresnelFactor", &Material::reflectionFresnelFactor, {}, "Reflection fresnel factor", 0.01f, 0, 1, 0x8},
    {"roughnessFactor", &Material::roughnessFactor, {}, "Roughness factor", 0.001f, 0, 1, 0x10},
    {"refractionFactor", &Material::refractionFactor, {}, "Refraction factor", 0.01f, 0, 2, 0x20},
    {"shadowCatcherFactor", &Material::shadowCatcherFactor, {}, "Shadow catcher factor", 0.01f, 0, 1, 0x40},
    {"specularColor", &Material::specularColor, {1, 1, 1}, "Specular color", 0.01f, 0, 100, 0x80},
    {"specularExponent", &Material::specularExponent, {1}, "Specular exponent", 0.1f, 0, 1000, 0x100},
    {"solidAlphaMultiplier", &Material::solidAlphaMultiplier, {1}, "Solid alpha multiplier", 0.01f, 0, 10, 0x200},
    {"shadowAlphaMultiplier", &Material::shadowAlphaMultiplier, {1}, "Shadow alpha multiplier", 0.01f, 0, 10, 0x400},
    {"depthOrderBias", &Material::depthOrderBias, {}, "Depth order bias", 0.01f, -10000, 10000, 0x800},
    {"depthDecalBias", &Material::depthDecalBias, {}, "Depth decal bias", 0.01f, 0, 1000, 0x40000},
    {"shadowRayBias", &Material::shadowRayBias, {}, "Shadow ray bias", 1, 0, 1000, 0x2000},
    {"selfLight", &Material::selfLight, {}, "Self light", 0.01f, 0, 10, 0x4000},
    {"diffuseColorMix", &Material::diffuseColorMix, {}, "Diffuse color mix", 0.01f, 0, 1, 0x10000},
    {"lightGroupMaskBits", &Material::lightGroupMaskBits, {}, "Light group mask bits", 1, 0, 0, 0x8000},
    {"rspLightDiffuseMix", &Material::rspLightDiffuseMix, {}, nullptr, 0, 0, 0, 0x20000},
};

using OfLights = PresetMaterial;
// These are members of the preset itself and not of its description, so they have no bit, and
// applyTo doesn't touch them.
constexpr PresetField<OfLights> materialLightFields[]{
    {"lightScale", &OfLights::lightScale, {1}, "Light scale", 0.5f, 0, any},
    {"lightPrimColorTint", &OfLights::lightPrimColorTint, {}, "Light prim color tint", 0.01f, 0, 1},
    {"lightPrimAlphaAttenuation",
     &OfLights::lightPrimAlphaAttenuation,
     {},
     "Light prim alpha attenuation",
     0.01f,
     0,
     1},
    {"lightEnvColorTint", &OfLights::lightEnvColorTint, {}, "Light env color tint", 0.01f, 0, 1},
    {"lightEnvAlphaAttenuation", &OfLights::lightEnvAlphaAttenuation, {}, "Light env alpha attenuation", 0.01f, 0, 1},
};

using Light = LightDescription;
// A single number in the braces sets only x, which is all that fill takes for a float or an
// integer. Rows that stop after the step have no limits.
constexpr PresetField<Light> lightFields[]{
    {"position", &Light::position, {}, "Position", 1},
    {"direction", &Light::direction, {0, -10, 0}, "Direction", 1},
    {"diffuseColor", &Light::diffuseColor, {1, 1, 1}, "Diffuse color", 0.01f},
    {"attenuationRadius", &Light::attenuationRadius, {500}, "Attenuation radius", 1, 0, any},
    {"pointRadius", &Light::pointRadius, {5}, "Point radius", 1, 0, any},
    {"spotMaxCosine", &Light::spotMaxCosine, {1}, "Spot maximum cosine", 0.005f, -1, 1},
    {"spotFalloffCosine", &Light::spotFalloffCosine, {1}, "Spot falloff cosine", 0.005f, -1, 1},
    {"specularColor", &Light::specularColor, {0.5f, 0.5f, 0.5f}, "Specular color", 0.01f},
    {"shadowOffset", &Light::shadowOffset, {5}, "Shadow offset", 1, 0, any},
    {"attenuationExponent", &Light::attenuationExponent, {1}, "Attenuation exponent", 0.01f, 0, 256},
    {"flickerIntensity", &Light::flickerIntensity, {}, "Flicker intensity", 0.01f, 0, 1},
    {"groupBits", &Light::groupBits, {1}, "Group bits", 1},
};

} // namespace

// The spans only point at the tables above, which live as long as the program. Being constexpr,
// they are set before any code runs, so initialisers in other files can use them.
constexpr Fields<PresetScene> PresetScene::fields = sceneFields;
constexpr Fields<MaterialAttributes> PresetMaterial::fields = materialFields;
constexpr Fields<PresetMaterial> PresetMaterial::lightFields = materialLightFields;
constexpr Fields<LightDescription> PresetLights::fields = Ulvo::lightFields;

bool PresetScene::readJson(const json& json) {
    // A scene without "estimateAmbientLight" is still accepted if it has no mark of another kind.
    // An element with just a name becomes a disabled scene with estimated ambient light.
    if (!PresetBase::readJson(json) || isOfOtherKind(json, "estimateAmbientLight")) return false;
    readFields(json, fields, *this);
    return true;
}

bool PresetScene::writeJson(json& json) const {
    writeFields(json, fields, *this);
    return PresetBase::writeJson(json);
}

bool PresetMaterial::readJson(const json& json) {
    // Stricter than the other two kinds here: "description" must be present. The check also has to
    // come before the lookup below, since [] on a const object needs an existing key.
    if (!PresetBase::readJson(json) || !json.contains("description")) return false;
    const auto& values = json["description"];
    readFields(values, fields, description);
    // Without a mask no attribute counts, whatever values the description has.
    enabledAttributes = values.value("enabledAttributes", 0u);

    // Read from the outer object, beside "description" and not inside it.
    readFields(json, lightFields, *this);
    lightPresetName = json.value("lightPresetName", "");
    interpolationEnabled = json.value("interpolationEnabled", true);
    return true;
}

bool PresetMaterial::writeJson(json& json) const {
    auto& values = json["description"];
    // Values that aren't chosen are written too, so they are still there when someone chooses them
    // after a reload.
    writeFields(values, fields, description);
    values["enabledAttributes"] = enabledAttributes;

    writeFields(json, lightFields, *this);
    json["lightPresetName"] = lightPresetName;
    json["interpolationEnabled"] = interpolationEnabled;
    return PresetBase::writeJson(json);
}

// Copies the fields whose bit is set and leaves the rest of the material alone. With
// enabledAttributes = 0x14, which is 0x4 + 0x10, only reflectionFactor and roughnessFactor change.
// Whether the preset is enabled isn't looked at here; that is up to the caller.
void PresetMaterial::applyTo(MaterialAttributes& material) const {
    for (const auto& field : fields)
        if (enabledAttributes & field.attribute)
            std::visit([&](auto member) { material.*member = description.*member; }, field.member);
}

bool PresetLights::readJson(const json& json) {
    if (!PresetBase::readJson(json) || isOfOtherKind(json, "lights")) return false;
    if (const auto list = json.find("lights"); list != json.end())
        for (const auto& element : *list) {
            const std::string name = element.value("name", "");
            if (name.empty()) continue;
            // A name that comes twice reuses its entry. As readFields sets every field and enabled
            // is set as well, nothing of the earlier light remains.
            LightEntry& light = lights[name];
            // A light without a description gets the table's defaults, such as an attenuation
            // radius of 500 and a direction of (0, -10, 0).
            readFields(element.value("description", json::object()), fields, light.description);
            light.enabled = element.value("enabled", false);
        }
    return true;
}

bool PresetLights::writeJson(json& json) const {
    // Set to an array at once, so that a preset without lights is saved as [] and not null. The
    // parameter hides the type's name, but before :: only the type can be meant.
    auto& list = json["lights"] = json::array();
    for (const auto& [name, light] : lights) {
        auto& element = list.emplace_back();
        element["name"] = name;
        writeFields(element["description"], fields, light.description);
        element["enabled"] = light.enabled;
    }
    return PresetBase::writeJson(json);
}

} // namespace Ulvo
