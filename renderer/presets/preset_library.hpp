/// Presets are named records that a developer makes to change how things are drawn. Each kind has a library, which can
/// be kept in a file.
#pragma once

#include "renderer/common/math.hpp"

#include <nlohmann/json_fwd.hpp>

#include <filesystem>
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <variant>

namespace Ulvo {

/// What all kinds have in common. What doesn't fit when it is read throws the JSON library's exceptions.
class PresetBase {
public:
    virtual ~PresetBase() = default;

    virtual bool readJson(const nlohmann::json& json); // false: not a preset, to be left out
    virtual bool writeJson(nlohmann::json& json) const;

    bool enabled = true;

protected:
    /// Files may lack most of what presets have. But each kind writes a member that no other has: its own.
    static bool isOfOtherKind(const nlohmann::json& json, std::string_view own);
};

/// One value of a record that presets keep: what it is called in files and how forms show it.
template <class Record> struct PresetField {
    const char* key;
    std::variant<bool Record::*, uint32_t Record::*, float Record::*, float3 Record::*, float4 Record::*> member;
    float4 absent{}; // what it is in files that don't have it
    const char* label = nullptr;
    float step = 0.01f, least = 0, greatest = 0; // both 0: no limits
    uint32_t attribute = 0;                      // the bit that chooses it, where fields are chosen

    bool operator==(const PresetField&) const = default;
};

template <class Record>
void readFields(const nlohmann::json& json, std::span<const PresetField<Record>> fields, Record& record);
template <class Record>
void writeFields(nlohmann::json& json, std::span<const PresetField<Record>> fields, const Record& record);

template <class Preset> struct PresetLibrary : std::map<std::string, Preset> {
    // Both say on standard error what went wrong with the file.

    /// Adds the file's presets, in place of those of the same name. A file that can be read but isn't a library of this
    /// kind throws.
    bool loadFromFile(const std::filesystem::path& path);
    /// Whatever goes wrong, an older file stays as it was.
    bool saveToFile(const std::filesystem::path& path) const;

    void readJson(const nlohmann::json& json);
    void writeJson(nlohmann::json& json) const;
};

} // namespace Ulvo
