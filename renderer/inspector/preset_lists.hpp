/// Lists of presets in the debug UI: choosing, naming, deleting, and the library's file.
#pragma once

#include "renderer/inspector/file_requests.hpp"
#include "renderer/presets/draw_call_presets.hpp"

#include <array>
#include <memory>

namespace Ulvo {

/// The list of one library. Its functions draw into the UI's current window, and tell whether something changed.
template <class Preset> class PresetLibraryInspector {
public:
    /// `newPreset` is what "New preset" makes a copy of.
    bool drawList(PresetLibrary<Preset>& library, FileRequests& files, const Preset& newPreset = {});

    // What a list is made of, for those that look different.
    bool drawRowActions(const std::string& name);
    bool drawActions(PresetLibrary<Preset>& library, FileRequests& files, const Preset& newPreset = {});

    /// Asks for a name, which makes a new preset.
    void askForNewName();

    /// The preset that the form edits; null when there is none.
    Preset* selected(PresetLibrary<Preset>& library) const;

    std::string selectedName;
    bool scrollToSelected = false;

private:
    bool drawNamePopup(PresetLibrary<Preset>& library, const Preset& newPreset);

    std::string pendingDeleteName; // goes with the next frame
    std::array<char, 256> nameBuffer{};
    bool nameRequested = false; // the popup is to be opened
    std::string problem;        // with the file that was chosen last
    bool loaded = false;        // since the last frame
};

/// Gives the text to a buffer that a text field edits, cut between two characters when it is too long.
void fillTextBuffer(std::span<char> buffer, std::string_view text);

} // namespace Ulvo
