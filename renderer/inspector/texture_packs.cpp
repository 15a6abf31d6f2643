/*
 * Draws the controls for loading, dumping and editing texture packs and hands what the user does
 * to the replacements and the dumper. Nothing about a pack is kept here: each draw takes a fresh
 * copy of the replacements' status, and a pack can be edited while that names an edited folder.
 * Questions for files are answered through callbacks that hold `this`, so the inspector must
 * outlive an open question. A refusal found in such a callback waits in `refusedHash` until that
 * texture is drawn again.
 */
#include "renderer/inspector/texture_packs.hpp"

#include <imgui.h>

#include <cinttypes>

namespace Ulvo {

namespace {

constexpr const char* needsFolder = "Properties can only be edited when loading a texture pack as a single directory.";
constexpr const char* needsList = "This texture pack can't be edited, since its list can't be read. The log says why.";
constexpr int32_t oldestEditedVersion = 5; // whose names are those of today

// Gives a value just in the frame in which the user picks one, so callers set nothing otherwise.
// The value serves as the index into the names, so these must follow the enum's order from 0: with
// {"None", "Half"}, picking "Half" gives Enum(1).
template <class Enum, size_t count>
std::optional<Enum> choose(const char* label, Enum value, const char* const (&names)[count]) {
    int index = int(value);
    if (!ImGui::Combo(label, &index, names, int(count))) return std::nullopt;
    return Enum(index);
}

// Has to be called in every frame, under the same ID stack as the OpenPopup for it, since ImGui
// makes a popup's id from both. EndPopup may only follow a BeginPopupModal that returned true,
// hence the early return.
void message(const char* popup, const char* text, const char* button) {
    if (!ImGui::BeginPopupModal(popup, nullptr, ImGuiWindowFlags_AlwaysAutoResize)) return;
    ImGui::TextUnformatted(text);
    if (ImGui::Button(button)) ImGui::CloseCurrentPopup();
    ImGui::EndPopup();
}

} // namespace

void TexturePackInspector::drawTab() {
    const ReplacementStatus status = replacements.status();
    for (const auto& path : status.sources) ImGui::TextWrapped("Texture replacement path: %s", path.c_str());
    if (!status.sources.empty()) drawDefaults(status);
    // A negative height means what is left of the window less that many pixels, which keeps room
    // for the buttons below.
    ImGui::BeginChild("##textureReplacements", {0, -64});
    ImGui::EndChild();

    using Kind = FileRequests::Kind;
    const auto load = [this](const auto& path) {
        // The message belongs to the save before this load, so it goes away with it.
        couldNotSave = false;
        replacements.loadReplacements({path});
    };
    if (ImGui::Button("Load pack")) files.ask(Kind::OpenFile, {{"ULZ Files", {"ulz"}}}, load);
    ImGui::SameLine();
    if (ImGui::Button("Load directory")) files.ask(Kind::OpenFolder, {}, load);
    ImGui::SameLine();
    if (ImGui::Button("Save directory")) couldNotSave = !replacements.saveReplacementDatabase();
    ImGui::SameLine();
    if (dumper.isActive()) {
        if (ImGui::Button("Stop dumping textures")) dumper.stop();
    } else if (ImGui::Button("Start dumping textures")) {
        files.ask(Kind::OpenFolder, {}, [this](const auto& path) { dumper.start(path); });
    }
    if (ImGui::Button("Load packs")) askForPacks(Kind::OpenFile, {});
    ImGui::SameLine();
    if (ImGui::Button("Load directories")) askForPacks(Kind::OpenFolder, {});
    // The status was taken before the buttons above, so what they load or unload changes these
    // buttons in the next draw.
    if (!status.sources.empty()) {
        ImGui::SameLine();
        if (ImGui::Button("Unload textures")) replacements.clearReplacements();
    }
    if (!status.editedFolder.empty()) {
        ImGui::SameLine();
        if (ImGui::Button("Remove unused entries")) replacements.removeUnusedReplacements();
    }
    if (couldNotSave) ImGui::TextUnformatted("The directory's list couldn't be saved.");
}

/// One after the other, until the user cancels.
void TexturePackInspector::askForPacks(FileRequests::Kind kind, std::vector<std::filesystem::path> chosen) {
    // Each answer loads the whole list anew, in the order of choosing: first {a}, then {a, b}. The
    // first round comes with an empty list and loads nothing, so cancelling at once leaves the
    // loaded packs alone.
    if (!chosen.empty()) replacements.loadReplacements(chosen);
    files.ask(kind,
              kind == FileRequests::Kind::OpenFile ? std::vector{platform::FileFilter{"ULZ Files", {"ulz"}}}
                                                   : std::vector<platform::FileFilter>(),
              [this, kind, chosen = std::move(chosen)](const auto& path) mutable {
                  // The list travels from question to question inside the callback, which is
                  // `mutable` so that it can add to it and move it on. After that its own list is
                  // spent, so it serves for a single answer.
                  chosen.push_back(path);
                  askForPacks(kind, std::move(chosen));
              });
}

void TexturePackInspector::drawDefaults(const ReplacementStatus& status) {
    const bool isEditable = !status.editedFolder.empty();
    // Disabled combos still show the pack's values but can't be changed, so the setters below
    // aren't reached without an edited folder.
    ImGui::BeginDisabled(!isEditable);
    if (const auto shift = choose("Default Shift", status.config.defaultShift, {"None", "Half"}))
        replacements.setReplacementDefaultShift(*shift);
    if (const auto operation =
            choose("Default Operation", status.config.defaultOperation, {"Preload", "Stream", "Stall"}))
        replacements.setReplacementDefaultOperation(*operation);
    ImGui::EndDisabled();
    if (status.config.defaultOperation != ReplacementOperation::Stream) {
        ImGui::TextUnformatted("Operation modes other than 'Stream' are not good for performance.");
        ImGui::TextUnformatted("Only set this if you know what you're doing!");
    }
    if (!isEditable) ImGui::TextWrapped("%s", status.hasUnreadList ? needsList : needsFolder);
}

void TexturePackInspector::drawTexture(uint64_t hash, bool shifts) {
    const ReplacementStatus status = replacements.status();
    const bool isEditable = !status.editedFolder.empty();
    const std::string name = formatTextureHash(hash);
    // Keeps the equally named buttons and popups of different textures apart. Both OpenPopup and
    // message() have to stay between this and PopID, or they would speak of different popups.
    ImGui::PushID(name.c_str());
    ImGui::Text("Hash: 0x%s", name.c_str());
    ImGui::SameLine();
    if (ImGui::Button("Replace")) {
        // The folder is asked for first, because the version matters only for a pack that can be
        // edited at all.
        if (!isEditable) ImGui::OpenPopup("Replace directory only");
        else if (status.config.hashVersion < oldestEditedVersion) ImGui::OpenPopup("Replace outdated");
        else replace(hash, shifts);
    }
    ImGui::SameLine();
    if (ImGui::Button("Copy hash")) ImGui::SetClipboardText(name.c_str());

    // The callback of replace() runs outside this texture's ID scope, so the popup is opened here
    // for it. Forgetting the hash at once makes it open a single time; otherwise it would come
    // back after being closed.
    if (refusedHash == hash) {
        refusedHash = 0;
        ImGui::OpenPopup("Replace error");
    }
    message("Replace error", "The texture must be relative to the current texture pack's directory.",
            "Close##replaceError");
    message("Replace outdated",
            "The texture database must be upgraded before being able to do manual replacements (use the texture hasher "
            "tool).",
            "Close##replaceOutdated");
    message("Replace directory only",
            status.hasUnreadList ? needsList
                                 : "Textures can only be replaced when loading a texture pack as a single directory.",
            "Close##replaceDirectoryOnly");

    const ReplacementTexture entry = replacements.findReplacement(hash);
    // An entry without a hash stands for a texture that has no replacement.
    if (!entry.hashes.ulvo.empty()) {
        ImGui::BeginDisabled(!isEditable);
        ImGui::Text("Replacement: %s", entry.path.c_str());
        if (const auto shift = choose("Shift", entry.shift, {"None", "Half", "Auto"}))
            replacements.setReplacementShift(hash, *shift);
        if (const auto operation = choose("Operation", entry.operation, {"Preload", "Stream", "Stall", "Auto"}))
            replacements.setReplacementOperation(hash, *operation);
        ImGui::EndDisabled();
        if (!isEditable) ImGui::TextWrapped("%s", needsFolder);
    }
    ImGui::PopID();
}

void TexturePackInspector::replace(uint64_t hash, bool shifts) {
    files.ask(FileRequests::Kind::OpenFile, {{"Image Files", {"dds", "png"}}}, [this, hash, shifts](const auto& path) {
        std::error_code error;
        // The folder is looked up when the answer comes, not when the question is put, so it is
        // that of the pack being edited by then. Canonical paths resolve links and "..", so that
        // both can be compared by their parts.
        const auto folder = std::filesystem::canonical(replacements.status().editedFolder, error);
        const auto relative = std::filesystem::canonical(path, error).lexically_relative(folder);
        // In /packs/a, the image /packs/a/x/y.png becomes x/y.png and is taken, while
        // /packs/b/y.png becomes ../b/y.png and is refused. The second canonical() overwrites the
        // error of the first, but a folder that couldn't be resolved is empty, and an absolute
        // path relative to that is empty too.
        if (error || relative.empty() || *relative.begin() == "..") refusedHash = hash;
        else
            replacements.addReplacement(hash, relative.string(),
                                        shifts ? ReplacementShift::Auto : ReplacementShift::None);
    });
}

} // namespace Ulvo
