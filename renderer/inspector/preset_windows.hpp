/// The windows in which developers make presets.
#pragma once

#include "renderer/inspector/gizmos.hpp"
#include "renderer/inspector/preset_lists.hpp"
#include "renderer/presets/frame_presets.hpp"

namespace Ulvo {

class PresetWindows {
public:
    PresetWindows(Presets& presets, FileRequests& files) : presets(presets), files(files) {}

    /// Both windows, for one frame of the UI. Lights are shown in the scene, too.
    void draw(Gizmos& gizmos);

    /// Asks for the name of a preset that recognises draw calls with exactly this key.
    void createFromDrawCall(const DrawCallKey& key);

private:
    void drawCallLibrary();
    void drawCallForm();
    void sceneForm();
    void materialForm();
    void lightList(Gizmos& gizmos);
    void lightForm(Gizmos& gizmos);

    Presets& presets;
    FileRequests& files;

    PresetLibraryInspector<PresetScene> scenes;
    PresetLibraryInspector<PresetMaterial> materials;
    PresetLibraryInspector<PresetLights> lights;
    PresetLibraryInspector<PresetDrawCall> drawCalls;

    PresetDrawCall newDrawCallPreset;
    std::string selectedLightName; // of the selected preset of lights
    bool lightPickedInScene = false;
};

/// A name that no light has yet: the base's number is counted up, or it gets one.
std::string makeUniqueLightName(const std::map<std::string, PresetLights::LightEntry>& lights, std::string base);

} // namespace Ulvo
