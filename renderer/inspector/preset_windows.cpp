/*
 * Draws the draw call library and the tabbed window of materials, lights and scenes, each with a
 * list beside a form. The list keeps the selected name, and the form looks the preset up by it and
 * writes straight into it, so edits count at once. Changes to draw call presets also clear the
 * library's match cache. Lights appear as gizmos too, and can be picked and dragged in the scene;
 * this relies on the list being drawn before the form, and on the gizmos having begun their frame.
 */
#include "renderer/inspector/preset_windows.hpp"

#include <imgui.h>

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <cstdio>

namespace Ulvo {

namespace {

// Serves as the window's title and as the key by which createFromDrawCall finds it, so both must
// use the same text.
constexpr const char* drawCallWindow = "Draw call library";

/// The list on the left, the form on the right.
template <class List, class Form> void side(const char* id, List list, Form form) {
    ImGui::PushID(id);
    ImGui::BeginChild("##list", {ImGui::GetContentRegionAvail().x * 0.45f, 0});
    list();
    ImGui::EndChild();
    ImGui::SameLine();
    ImGui::BeginChild("##form");
    // A negative width ends each field that far from the right edge, which leaves room for a label
    // as long as this sample.
    ImGui::PushItemWidth(-ImGui::CalcTextSize("Reflection fresnel factor  ").x);
    form();
    ImGui::PopItemWidth();
    ImGui::EndChild();
    ImGui::PopID();
}

// The type of the member that the field points to picks the widget: a checkbox, a whole number, or
// a drag over one, three or four floats. What is neither bool, uint32_t, float nor float3 is
// treated as four floats, so a new type of another layout needs its own branch. The upper limit is
// a parameter because lightForm narrows it for one field. The clamp flag holds typed values to the
// range as well, but whole numbers get no limits.
template <class Record> bool edit(const char* label, const PresetField<Record>& field, Record& record, float greatest) {
    const auto drag = [&](float* values, int count) {
        return ImGui::DragScalarN(label, ImGuiDataType_Float, values, count, field.step, &field.least, &greatest,
                                  "%.3f", ImGuiSliderFlags_AlwaysClamp);
    };
    const auto widget = [&](auto& value) {
        using Value = std::remove_reference_t<decltype(value)>;
        if constexpr (std::is_same_v<Value, bool>) return ImGui::Checkbox(label, &value);
        else if constexpr (std::is_same_v<Value, uint32_t>)
            return ImGui::InputInt(label, reinterpret_cast<int*>(&value));
        else
            return drag(reinterpret_cast<float*>(&value), std::is_same_v<Value, float>    ? 1
                                                          : std::is_same_v<Value, float3> ? 3
                                                                                          : 4);
    };
    return std::visit([&](auto member) { return widget(record.*member); }, field.member);
}

template <class Record> bool edit(const PresetField<Record>& field, Record& record) {
    return edit(field.label, field, record, field.greatest);
}

/// A choice among the names of a library, or none.
template <class Preset> bool chooseName(const char* label, std::string& name, const PresetLibrary<Preset>& library) {
    // False here means that the list is closed, so there is nothing to draw and EndCombo must not
    // be called.
    if (!ImGui::BeginCombo(label, name.c_str())) return false;
    bool changed = false;
    if (ImGui::Selectable("Clear")) name.clear(), changed = true;
    for (const auto& [other, preset] : library) {
        const bool isCurrent = other == name;
        if (ImGui::Selectable(other.c_str(), isCurrent)) name = other, changed = true;
        if (isCurrent) ImGui::SetItemDefaultFocus();
    }
    ImGui::EndCombo();
    return changed;
}

/// A label with a box that sets a bit. Returns whether the bit is set, and so whether the value is to be shown.
template <class Bits> bool drawChoice(const char* label, Bits& bits, Bits bit, bool& changed) {
    ImGui::PushID(label);
    bool isSet = bits & bit;
    // Checkbox has already flipped isSet, and the exclusive or flips the stored bit to match. This
    // needs bit to be a single bit. The return value is thus the state after the click, and the
    // value appears in the same frame.
    if (ImGui::Checkbox("##Checkbox", &isSet)) bits ^= bit, changed = true;
    ImGui::SameLine();
    if (isSet) ImGui::TextUnformatted(label);
    else ImGui::TextDisabled("%s", label);
    ImGui::PopID();
    return isSet;
}

// Scales the colour to length 1, so that a dim light's gizmo is as visible as a strong one's: {3,
// 0, 4} has length 5 and becomes {0.6, 0, 0.8}. Black has no direction to keep and is shown as
// white, which also avoids dividing by zero.
float4 colorOf(const LightDescription& light, float alpha) {
    const float size = length(light.diffuseColor);
    return extend(size > 0 ? light.diffuseColor / size : float3{1, 1, 1}, alpha);
}

// Draws twenty circles along the direction, the first with radius 0, each growing by the tangent
// of the cone's angle. The cosine must be negative, since the angle is acos(-cosine): -0.5 gives
// 60 degrees and a tangent of about 1.73. With a direction of length 1, the last circle then lies
// 2.85 away with a radius of about 4.9.
void drawSpotCone(Gizmos& gizmos, const LightDescription& light, float cosine, float4 color) {
    constexpr float step = 0.15f;
    const float radius = length(light.direction) * std::tan(std::acos(-cosine)) * step;
    for (int i = 0; i < 20; ++i)
        gizmos.circle(light.position + light.direction * (step * float(i)), light.direction, radius * float(i), color);
}

} // namespace

// Never returns the base itself. A base that ends in a digit is counted up until a name is free:
// "point_00" gives "point_01", and "point_09" gives "point_10". Where the digits run out after
// other text, a new one is put in, so "point_99" becomes "point_100". A base without a number gets
// one, as in "lamp_000".
std::string makeUniqueLightName(const std::map<std::string, PresetLights::LightEntry>& lights, std::string base) {
    const auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
    std::string name = base;
    // Each round adds one as on paper: nines at the end turn to zeros, and i stops behind the
    // character that takes the carry. With nothing but nines there is no such character, and "99"
    // leaves the loop as "00".
    if (!name.empty() && isDigit(name.back())) do {
            size_t i = name.size();
            while (i > 0 && name[i - 1] == '9') name[--i] = '0';
            if (i > 0 && isDigit(name[i - 1])) ++name[i - 1];
            else if (i > 0) name.insert(i, "1");
            else break; // nothing but nines
            if (!lights.contains(name)) return name;
        } while (true);
    // Reached with a changed name only after the nines ran out. The zeros left then are used if
    // they are free and differ from the base; otherwise the base gets a suffix.
    if (name != base && !lights.contains(name)) return name;
    for (int i = 0;; ++i) {
        char number[16];
        std::snprintf(number, sizeof number, "_%03d", i);
        if (!lights.contains(base + number)) return base + number;
    }
}

void PresetWindows::draw(Gizmos& gizmos) {
    // The lambda keeps y between its calls, so each window first appears 30 pixels below the one
    // before. Place, size and collapsed state apply only on first use, and later the user's own
    // arrangement holds. End must follow Begin even when Begin returns false, unlike with tabs and
    // popups.
    auto window = [y = 60.0f](const char* title, auto content) mutable {
        ImGui::SetNextWindowPos({std::max(ImGui::GetIO().DisplaySize.x - 700, 600.0f), y}, ImGuiCond_FirstUseEver);
        ImGui::SetNextWindowSize({680, 420}, ImGuiCond_FirstUseEver);
        y += 30;
        ImGui::SetNextWindowCollapsed(true, ImGuiCond_FirstUseEver);
        if (ImGui::Begin(title)) content();
        ImGui::End();
    };
    window(drawCallWindow, [&] {
        side(
            "calls", [&] { drawCallLibrary(); }, [&] { drawCallForm(); });
    });
    window("Presets", [&] {
        // This leaves only the content lambda, so the window is still ended.
        if (!ImGui::BeginTabBar("##kinds")) return;
        if (ImGui::BeginTabItem("Materials")) {
            ImGui::TextUnformatted("Of a material, the picture follows only Interpolation.");
            side(
                "materials", [&] { materials.drawList(presets.materials, files); }, [&] { materialForm(); });
            ImGui::EndTabItem();
        }
        // The list is what draws and picks the lights in the scene, so they show there only while
        // this tab is open.
        if (ImGui::BeginTabItem("Lights")) {
            side(
                "lights", [&] { lightList(gizmos); }, [&] { lightForm(gizmos); });
            ImGui::EndTabItem();
        }
        if (ImGui::BeginTabItem("Scenes")) {
            side(
                "scenes", [&] { scenes.drawList(presets.scenes, files); }, [&] { sceneForm(); });
            ImGui::EndTabItem();
        }
        ImGui::EndTabBar();
    });
}

// Creates nothing yet: the key waits in newDrawCallPreset, from which the list makes its copy once
// the name popup is confirmed.
void PresetWindows::createFromDrawCall(const DrawCallKey& key) {
    newDrawCallPreset.filter = key;
    // All bits are set at first, so that every attribute counts; the form's boxes then toggle
    // single ones.
    newDrawCallPreset.mask = {UINT32_MAX, UINT32_MAX, UINT32_MAX, UINT64_MAX};
    drawCalls.askForNewName();
    // The popup is drawn as part of this window's content, which is skipped while the window is
    // collapsed, so the request would otherwise stay unseen.
    ImGui::SetWindowCollapsed(drawCallWindow, false);
    ImGui::SetWindowFocus(drawCallWindow);
}

void PresetWindows::drawCallLibrary() {
    if (!drawCalls.drawList(presets.drawCalls, files, newDrawCallPreset)) return;
    newDrawCallPreset.filter = {}; // that was for one preset, if it was wanted at all
    // The list reports added, renamed, deleted and switched presets, any of which can make
    // remembered matches wrong.
    presets.drawCalls.clearMatchCache();
}

void PresetWindows::drawCallForm() {
    PresetDrawCall* const preset = drawCalls.selected(presets.drawCalls);
    if (!preset) return;
    // Keeps the widgets of different presets apart, so that an edit in progress doesn't carry over
    // to another selection.
    ImGui::PushID(drawCalls.selectedName.c_str());
    DrawCallKey& key = preset->filter;
    bool changed = false;
    const auto section = [&](const char* label, Change part) {
        // The number of the Change is the position of its bit in the mask. A cleared bit hides the
        // value but doesn't erase it from the key.
        return drawChoice(label, preset->mask.enabledAttributes, uint64_t(1) << uint32_t(part), changed);
    };
    const auto number = [&](const char* label, auto& value) {
        // Chosen by size, so that one lambda serves the 64-bit hashes and the 32-bit words.
        constexpr auto type = sizeof value == 8 ? ImGuiDataType_U64 : ImGuiDataType_U32;
        changed |= ImGui::DragScalar(label, type, &value, 1);
    };
    const auto pair = [&](const char* first, uint32_t& a, const char* second, uint32_t& b) {
        ImGui::PushItemWidth(110);
        ImGui::SameLine();
        number(first, a);
        ImGui::SameLine();
        number(second, b);
        ImGui::PopItemWidth();
    };
    if (section("Texture hashes", Change::Texture)) {
        ImGui::Indent();
        for (int i = 0; i < 2; ++i) {
            ImGui::PushID(i);
            number("Hash", key.tmemHashes[size_t(i)]);
            ImGui::PopID();
        }
        ImGui::Unindent();
    }
    if (section("Combine", Change::Combine)) pair("##colorCombinerL", key.combineL, "##colorCombinerH", key.combineH);
    if (section("Other mode", Change::OtherMode)) pair("##otherModeL", key.otherModeL, "##otherModeH", key.otherModeH);
    if (section("Geometry mode", Change::GeometryMode)) {
        ImGui::SameLine();
        ImGui::SetNextItemWidth(110);
        number("##geometryMode", key.geometryMode);
    }
    changed |= chooseName("Material preset", preset->materialPresetName, presets.materials);

    bool isFirst = true;
    for (const auto& [name, other] : presets.drawCalls) {
        // Compares whole keys and leaves out the masks, so two presets with equal keys are listed
        // even if they match on different attributes. The address tells the edited preset from the
        // others.
        if (&other == preset || other.filter != key) continue;
        if (std::exchange(isFirst, false)) {
            ImGui::Separator();
            ImGui::TextUnformatted("Duplicate calls:");
            ImGui::Indent();
        }
        if (ImGui::Selectable(name.c_str())) {
            drawCalls.selectedName = name;
            // The list has already been drawn in this frame, so it scrolls to the new selection in
            // the next one.
            drawCalls.scrollToSelected = true;
            break;
        }
    }
    // isFirst turned false together with the indent, so it tells whether there is one to undo.
    if (!isFirst) ImGui::Unindent();
    ImGui::PopID();
    if (changed) presets.drawCalls.clearMatchCache();
}

void PresetWindows::sceneForm() {
    PresetScene* const scene = scenes.selected(presets.scenes);
    if (!scene) return;
    ImGui::PushID(scenes.selectedName.c_str());
    for (const auto& field : PresetScene::fields) {
        // The pointer is converted to the field's own variant type, as variants are equal only
        // when they hold the same alternative and the same value.
        const auto is = [&](auto member) { return field.member == decltype(field.member)(member); };
        const bool isOfEstimate = is(&PresetScene::ambientLightIntensity);
        const bool isOfColors = is(&PresetScene::ambientBaseColor) || is(&PresetScene::ambientNoGIColor);
        // With the estimate on, the two ambient colours are hidden; with it off, the intensity is.
        // All other fields are shown either way.
        if (scene->estimateAmbientLight ? !isOfColors : !isOfEstimate) edit(field, *scene);
    }
    ImGui::PopID();
}

void PresetWindows::materialForm() {
    PresetMaterial* const material = materials.selected(presets.materials);
    if (!material) return;
    ImGui::PushID(materials.selectedName.c_str());
    bool changed = false;
    for (const auto& field : PresetMaterial::fields) {
        // Fields without a label have no place in the form. For the others the value follows only
        // when the box is set, on the same line.
        if (!field.label || !drawChoice(field.label, material->enabledAttributes, field.attribute, changed)) continue;
        ImGui::PushID(field.label);
        ImGui::SameLine();
        ImGui::SetNextItemWidth(-FLT_MIN);
        edit("##value", field, material->description, field.greatest);
        ImGui::PopID();
    }
    ImGui::NewLine();
    chooseName("Light preset", material->lightPresetName, presets.lights);
    if (!material->lightPresetName.empty())
        for (const auto& field : PresetMaterial::lightFields) edit(field, *material);
    ImGui::Checkbox("Interpolation", &material->interpolationEnabled);
    ImGui::PopID();
}

// Takes the place of drawList, because the rows here open to show the lights inside. It shares the
// row buttons and the bottom actions with the inspector, so renaming and deleting presets work as
// in the other lists.
void PresetWindows::lightList(Gizmos& gizmos) {
    // With both cosines at 1, lightForm draws neither a direction nor cones for a new light.
    constexpr LightDescription newLight{.direction = {0, -1, 0},
                                        .diffuseColor = {1, 1, 1},
                                        .attenuationRadius = 500,
                                        .pointRadius = 15,
                                        .spotFalloffCosine = 1,
                                        .spotMaxCosine = 1,
                                        .specularColor = {0.5f, 0.5f, 0.5f},
                                        .shadowOffset = 5,
                                        .attenuationExponent = 1,
                                        .groupBits = 1};
    ImGui::BeginChild("##lightPresets", {0, -64});
    for (auto& [presetName, preset] : presets.lights) {
        ImGui::PushID(presetName.c_str());
        ImGui::Checkbox("##enabled", &preset.enabled);
        ImGui::SameLine();
        const bool isOpen = ImGui::CollapsingHeader(presetName.c_str(), ImGuiTreeNodeFlags_AllowItemOverlap);
        lights.drawRowActions(presetName);
        if (isOpen) {
            ImGui::Indent();
            // Light names are unique only within their preset, so both names have to be set
            // together.
            const auto select = [&](const std::string& name) {
                lights.selectedName = presetName;
                selectedLightName = name;
            };
            for (auto& [name, light] : preset.lights) {
                const LightDescription& description = light.description;
                // One hundredth of the picture's height, whatever the distance, so a far light is
                // as easy to hit as a near one.
                const float radius = gizmos.worldSize(description.position, 0.01f);
                const bool isHit = gizmos.isVisible() && intersects(gizmos.cursorRay(), description.position, radius);
                gizmos.filledSphere(description.position, radius, colorOf(description, isHit ? 1 : 0.5f));
                // A click on a window of the UI isn't meant for the light behind it. If several
                // lights lie under the cursor, the last in the loop stays selected.
                if (isHit && !ImGui::GetIO().WantCaptureMouse && ImGui::IsMouseClicked(ImGuiMouseButton_Left)) {
                    select(name);
                    lightPickedInScene = true;
                }
                ImGui::PushID(name.c_str());
                ImGui::Checkbox("##enabled", &light.enabled);
                ImGui::SameLine();
                if (ImGui::Selectable(name.c_str(), presetName == lights.selectedName && name == selectedLightName))
                    select(name);
                ImGui::PopID();
            }
            const auto add = [&](const std::string& base, const PresetLights::LightEntry& light) {
                const std::string name = makeUniqueLightName(preset.lights, base);
                preset.lights[name] = light;
                select(name);
            };
            if (ImGui::Button("New##light")) {
                PresetLights::LightEntry light{newLight, true};
                light.description.position = gizmos.cameraPosition() + gizmos.viewDirection() * 150;
                add("point_00", light);
            }
            // Looked up after New has run, so a light just added is already the chosen one. In
            // presets other than the selected one this is the end of the map, and the disabled
            // buttons below keep it from being dereferenced or erased.
            const auto chosen =
                presetName == lights.selectedName ? preset.lights.find(selectedLightName) : preset.lights.end();
            ImGui::BeginDisabled(chosen == preset.lights.end());
            ImGui::SameLine();
            if (ImGui::Button("Duplicate##light")) add(selectedLightName, PresetLights::LightEntry(chosen->second));
            ImGui::SameLine();
            if (ImGui::Button("Delete##light")) {
                preset.lights.erase(chosen);
                selectedLightName.clear();
                lights.selectedName.clear();
            }
            ImGui::EndDisabled();
            ImGui::Unindent();
        }
        ImGui::PopID();
    }
    ImGui::EndChild();
    // Runs after the loop, since a confirmed deletion erases a whole preset from the map.
    lights.drawActions(presets.lights, files);
}

void PresetWindows::lightForm(Gizmos& gizmos) {
    PresetLights* const preset = lights.selected(presets.lights);
    // The check also matters for the [] further down, which would add an empty light under a
    // missing name.
    if (!preset || !preset->lights.contains(selectedLightName)) return;

    ImGui::PushID(lights.selectedName.c_str()); // else a click on another light would give it what is being typed
    std::array<char, 256> text;
    fillTextBuffer(text, selectedLightName);
    // The light is renamed with each accepted keystroke. IsItemActive keeps the messages on screen
    // between keystrokes, as long as the field has the focus. The field's ID may not contain the
    // light's name, as it would change while typing and the focus would be lost.
    if (ImGui::InputText("Name", text.data(), text.size()) || ImGui::IsItemActive()) {
        const std::string name = text.data();
        if (name.empty()) ImGui::TextUnformatted("Please enter a valid name.");
        else if (name != selectedLightName && preset->lights.contains(name))
            ImGui::TextUnformatted("That name is already being used.");
        else if (name != selectedLightName) {
            auto renamed = preset->lights.extract(selectedLightName);
            // The selection follows the new key at once, or the lookup below would miss the light.
            renamed.key() = selectedLightName = name;
            preset->lights.insert(std::move(renamed));
        }
    }

    ImGui::PushID(selectedLightName.c_str());
    LightDescription& light = preset->lights[selectedLightName].description;
    for (const auto& field : PresetLights::fields) {
        // The falloff may not exceed the greatest cosine, so that value becomes the limit of its
        // drag.
        const bool isFalloff = field.member == decltype(field.member)(&LightDescription::spotFalloffCosine);
        edit(field.label, field, light, isFalloff ? light.spotMaxCosine : field.greatest);
    }
    // Lowering the maximum can leave the falloff above it: with both at 0.5 and the maximum
    // dragged to 0.2, the falloff goes to 0.2 as well.
    light.spotFalloffCosine = std::min(light.spotFalloffCosine, light.spotMaxCosine);
    ImGui::PopID();
    ImGui::PopID();

    // The click that chose the light doesn't grab its arrows as well.
    if (!std::exchange(lightPickedInScene, false)) gizmos.translate(light.position);
    if (light.spotFalloffCosine < 1 || light.spotMaxCosine < 1) {
        const float3 end = light.position + light.direction;
        gizmos.line(light.position, end, {0.6f, 0.75f, 0.9f, 1}, 5);
        gizmos.filledSphere(end, gizmos.worldSize(end, 0.01f), {0.9f, 0.75f, 0.6f, 1});
        // Cones are drawn for negative cosines only, the range that drawSpotCone can turn into an
        // angle below 90 degrees.
        if (light.spotMaxCosine < 0) drawSpotCone(gizmos, light, light.spotMaxCosine, {1, 0.6f, 0.6f, 1});
        if (light.spotFalloffCosine < 0) drawSpotCone(gizmos, light, light.spotFalloffCosine, {0.6f, 1, 0.6f, 1});
    }
    gizmos.wireSphere(light.position, light.attenuationRadius, colorOf(light, 1));
    gizmos.wireSphere(light.position, light.pointRadius, colorOf(light, 0.75f));
    gizmos.wireSphere(light.position, light.shadowOffset, colorOf(light, 0.5f));
}

} // namespace Ulvo
