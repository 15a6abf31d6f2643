/*
 * Draws the list of one preset library and carries out what is asked of its rows. Presets are
 * known by name, so selection, renaming and deletion are kept as strings between frames. The row
 * buttons only leave notes in members; drawActions and drawNamePopup act on them once the loop
 * over the library is done. An empty selectedName makes the name popup create a preset, any other
 * makes it rename that one.
 */
#include "renderer/inspector/preset_lists.hpp"

#include <imgui.h>

#include <algorithm>
#include <cstring>
#include <exception>

namespace Ulvo {

// The buffer must hold at least one character, as the terminating zero needs a place. If the first
// byte cut off continues a UTF-8 character, the cut moves back to where that character starts:
// "abé" has four bytes, so a buffer of four could keep three, but length drops to 2 and "ab"
// remains.
void fillTextBuffer(std::span<char> buffer, std::string_view text) {
    size_t length = std::min(text.size(), buffer.size() - 1);
    const auto isInside = [&](size_t i) { return i < text.size() && (text[i] & 0xC0) == 0x80; };
    while (length > 0 && length < text.size() && isInside(length)) --length;
    std::memcpy(buffer.data(), text.data(), length);
    buffer[length] = 0;
}

// Looks the name up anew at each call, so a selection that was deleted, or that a newly loaded
// library lacks, gives null and not a stale pointer.
template <class Preset> Preset* PresetLibraryInspector<Preset>::selected(PresetLibrary<Preset>& library) const {
    const auto found = library.find(selectedName);
    return found == library.end() ? nullptr : &found->second;
}

// Clearing the selection is what makes drawNamePopup create instead of rename. The popup itself
// opens when drawActions next runs, so this may be called from outside the window.
template <class Preset> void PresetLibraryInspector<Preset>::askForNewName() {
    selectedName.clear();
    nameBuffer.fill(0);
    nameRequested = true;
}

template <class Preset>
bool PresetLibraryInspector<Preset>::drawList(PresetLibrary<Preset>& library, FileRequests& files,
                                              const Preset& newPreset) {
    bool changed = false;
    ImGui::BeginChild("##presets", {0, -64});
    for (auto& [name, preset] : library) {
        ImGui::PushID(name.c_str());
        changed |= ImGui::Checkbox("##enabled", &preset.enabled);
        ImGui::SameLine();
        // The row spans the whole width; without the overlap flag it would take the clicks meant
        // for the buttons drawn on top of it.
        if (ImGui::Selectable(name.c_str(), name == selectedName, ImGuiSelectableFlags_AllowItemOverlap))
            selectedName = name;
        // The name is compared first, so that the request to scroll is used up by the selected row
        // and not by the first one drawn.
        if (name == selectedName && std::exchange(scrollToSelected, false)) ImGui::SetScrollHereY(0);
        changed |= drawRowActions(name);
        ImGui::PopID();
    }
    ImGui::EndChild();
    // The single | evaluates both sides: with || the buttons and the popup would vanish in a frame
    // in which a row had changed.
    return changed | drawActions(library, files, newPreset);
}

template <class Preset> bool PresetLibraryInspector<Preset>::drawRowActions(const std::string& name) {
    bool changed = false;
    ImGui::SameLine(ImGui::GetWindowWidth() - 130);
    if (ImGui::SmallButton("Rename##preset")) {
        selectedName = name;
        fillTextBuffer(nameBuffer, name);
        nameRequested = changed = true;
    }
    ImGui::SameLine();
    if (ImGui::SmallButton("Delete##preset")) ImGui::OpenPopup("Delete preset");
    if (ImGui::BeginPopupModal("Delete preset", nullptr, ImGuiWindowFlags_AlwaysAutoResize)) {
        ImGui::TextUnformatted("Are you sure you want to delete this preset?");
        if (ImGui::Button("OK##deletePopup")) {
            // Only noted here: the caller is still looping over the library, and name may refer to
            // the key of the very entry that would go.
            pendingDeleteName = name;
            changed = true;
            ImGui::CloseCurrentPopup();
        }
        ImGui::SameLine();
        if (ImGui::Button("Cancel##deletePopup")) ImGui::CloseCurrentPopup();
        ImGui::EndPopup();
    }
    return changed;
}

template <class Preset>
bool PresetLibraryInspector<Preset>::drawActions(PresetLibrary<Preset>& library, FileRequests& files,
                                                 const Preset& newPreset) {
    bool changed = std::exchange(loaded, false);
    if (!pendingDeleteName.empty()) {
        library.erase(pendingDeleteName);
        if (selectedName == pendingDeleteName) selectedName.clear();
        pendingDeleteName.clear();
        changed = true;
    }

    ImGui::Separator();
    if (ImGui::Button("New preset")) askForNewName();
    ImGui::SameLine();
    // The callback holds references to this inspector and to the library, so both must still exist
    // when it runs. It reports success through loaded, which the next drawActions returns as a
    // change.
    if (ImGui::Button("Load library"))
        files.ask(FileRequests::Kind::OpenFile, {{"JSON", {"json"}}}, [this, &library](const auto& path) {
            // What is there may not have been saved: it goes when the file turned out well.
            PresetLibrary<Preset> other;
            // Set beforehand, so that the plain return after a failed read leaves this message
            // standing.
            problem = "That file can't be read.";
            try {
                if (!other.loadFromFile(path)) return;
            } catch (const std::exception& error) {
                problem = std::string("That file isn't such a library: ") + error.what();
                return;
            }
            problem.clear();
            library.swap(other);
            loaded = true;
        });
    ImGui::SameLine();
    if (ImGui::Button("Save library"))
        files.ask(FileRequests::Kind::SaveFile, {{"JSON", {"json"}}}, [this, &library](const auto& path) {
            problem = library.saveToFile(path) ? "" : "The library couldn't be saved there.";
        });
    if (!problem.empty()) ImGui::TextWrapped("%s", problem.c_str());

    return changed | drawNamePopup(library, newPreset);
}

template <class Preset>
bool PresetLibraryInspector<Preset>::drawNamePopup(PresetLibrary<Preset>& library, const Preset& newPreset) {
    // Opened here and not at the button, because a popup's ID depends on the ID stack, and Rename
    // is pressed inside a row's own scope.
    if (std::exchange(nameRequested, false)) ImGui::OpenPopup("New preset name");
    if (!ImGui::BeginPopupModal("New preset name", nullptr, ImGuiWindowFlags_AlwaysAutoResize)) return false;

    bool changed = false;
    ImGui::InputText("##newPresetName", nameBuffer.data(), nameBuffer.size());
    const std::string name = nameBuffer.data();
    // While renaming, the preset's own name doesn't count as used; OK then just closes the popup.
    const bool isUsed = name != selectedName && library.contains(name);
    ImGui::BeginDisabled(name.empty() || isUsed);
    if (ImGui::Button("OK")) {
        if (name != selectedName) {
            if (selectedName.empty()) library[name] = newPreset;
            else if (auto renamed = library.extract(selectedName)) {
                // Moving the map node to its new key keeps the preset itself, without a copy.
                renamed.key() = name;
                library.insert(std::move(renamed));
                selectedName = name;
            }
            changed = true;
        }
        ImGui::CloseCurrentPopup();
    }
    ImGui::EndDisabled();
    ImGui::SameLine();
    if (ImGui::Button("Cancel")) ImGui::CloseCurrentPopup();
    if (name.empty()) ImGui::TextUnformatted("Please enter a valid name.");
    if (isUsed) ImGui::TextUnformatted("That name is already being used.");
    ImGui::EndPopup();
    return changed;
}

// The templates are defined in this source file, so each kind of preset needs its line here, or
// its users won't link.
template class PresetLibraryInspector<PresetScene>;
template class PresetLibraryInspector<PresetMaterial>;
template class PresetLibraryInspector<PresetLights>;
template class PresetLibraryInspector<PresetDrawCall>;

} // namespace Ulvo
