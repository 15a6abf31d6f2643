/// What presets make of a frame before it is drawn.
#pragma once

#include "renderer/presets/draw_call_presets.hpp"

namespace Ulvo {

/// The libraries of all kinds.
struct Presets {
    PresetLibrary<PresetScene> scenes;
    PresetLibrary<PresetLights> lights;
    PresetLibrary<PresetMaterial> materials;
    PresetDrawCallLibrary drawCalls;

    /// Gives each draw call its material, and the frame the lights of the scene and of materials. Costs nothing while
    /// there are neither presets for draw calls nor lights.
    void applyTo(WorkloadDrawData& frame);

private:
    void applyMaterials(WorkloadDrawData& frame, DrawCall& call);
};

} // namespace Ulvo
