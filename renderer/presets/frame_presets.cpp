/*
 * Rebuilds a frame's materials and lights from the presets. Lights of enabled presets enter the
 * scene first; then each draw call gets a material, to which its matching presets are applied in
 * turn, and these may add lights placed at the call's transform. The lists are emptied at the
 * start, so a frame can go through this again.
 */
#include "renderer/presets/frame_presets.hpp"

#include "renderer/common/other_mode.hpp"

#include <algorithm>

namespace Ulvo {

namespace {

MaterialAttributes usualMaterial(const DrawCall& call) {
    MaterialAttributes material{.uvDetailScale = 1,
                                .reflectionFresnelFactor = 1,
                                .specularColor = {0.5f, 0.5f, 0.5f},
                                .specularExponent = 5,
                                .solidAlphaMultiplier = 1,
                                .shadowAlphaMultiplier = 1,
                                .shadowRayBias = 1,
                                .lightGroupMaskBits = UINT32_MAX};
    // Decals are drawn on a surface at the same depth, so a small bias sets them apart from it.
    // The other case needs both depth bits unset: such calls shine by themselves and belong to no
    // group of lights.
    if (depthMode(call.otherModeL()) == DepthMode::Decal) material.depthOrderBias = material.depthDecalBias = 0.02f;
    else if (!(call.otherModeL() & (OtherModeL::DepthCompare | OtherModeL::DepthUpdate))) // the sky, or flat pictures
        material.selfLight = {1, 1, 1}, material.lightGroupMaskBits = 0;
    return material;
}

/// What a colour's part does to a light that takes on so much of it.
float tint(float part, float amount) { return 1 + (part - 1) * amount; }

// An amount of 0 leaves the light alone and 1 multiplies it by the colour; between them, a part of
// 0.5 with an amount of 0.5 gives 1 - 0.5 * 0.5 = 0.75. Alpha shortens the reach in the same way.
void tintLight(LightDescription& light, float4 color, float colorTint, float alphaAttenuation) {
    if (colorTint > 0)
        for (int i = 0; i < 3; ++i) {
            light.diffuseColor[i] *= tint(color[i], colorTint);
            light.specularColor[i] *= tint(color[i], colorTint);
        }
    if (alphaAttenuation > 0) light.attenuationRadius *= tint(color.w, alphaAttenuation);
}

} // namespace

void Presets::applyMaterials(WorkloadDrawData& frame, DrawCall& call) {
    // Added even when nothing matches, so materials stay in step with the draw calls. The
    // reference points into the vector, which mustn't grow during the loop.
    MaterialAttributes& attributes = frame.materials.emplace_back(usualMaterial(call));
    for (const std::string& name : drawCalls.matchDrawCall(makeDrawCallKey(call, frame.drawCallTiles))) {
        const auto found = materials.find(name);
        if (found == materials.end()) continue;
        const PresetMaterial& material = found->second;
        material.applyTo(attributes);
        // The last material found decides.
        call.interpolationEnabled = material.interpolationEnabled;

        const auto preset = lights.find(material.lightPresetName);
        if (preset == lights.end()) continue;
        const float3 place = xyz(frame.worldTransforms[call.maxWorldIndex][3]);
        // Here just the switch of each light counts; that of the whole preset governs the scene's
        // lights in applyTo().
        for (const auto& [lightName, entry] : preset->second.lights) {
            if (!entry.enabled) continue;
            LightDescription light = entry.description;
            // Positions are offsets from the object: 2 with a scale of 10 at place 100 gives 120.
            // The light is a copy, so the preset keeps its own values.
            light.position = light.position * material.lightScale + place;
            light.attenuationRadius *= material.lightScale;
            tintLight(light, call.rdpParams.primColor, material.lightPrimColorTint, material.lightPrimAlphaAttenuation);
            tintLight(light, call.rdpParams.envColor, material.lightEnvColorTint, material.lightEnvAlphaAttenuation);
            frame.sceneLights.push_back(light);
        }
    }
}

void Presets::applyTo(WorkloadDrawData& frame) {
    // Has to be read before clearing. If the draw call presets have gone since the last pass, the
    // loop must still run once to undo the `interpolationEnabled` their materials had set.
    const bool hadMaterials = !frame.materials.empty(); // it is repeated
    frame.materials.clear();
    frame.sceneLights.clear();
    for (const auto& [name, preset] : lights)
        if (preset.enabled)
            for (const auto& [lightName, light] : preset.lights)
                if (light.enabled) frame.sceneLights.push_back(light.description);
    if (drawCalls.empty() && !hadMaterials) return;

    for (FramebufferPair& pair : frame.framebufferPairs)
        for (Projection& projection : pair.projections)
            for (DrawCall& call : projection.drawCalls) {
                call.interpolationEnabled = true;
                if (!drawCalls.empty()) applyMaterials(frame, call);
            }
}

} // namespace Ulvo
