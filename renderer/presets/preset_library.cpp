/*
 * Turns libraries of presets into JSON and back, and keeps them in files. A table of fields drives
 * the work for a record: readFields and writeFields walk it, and std::visit picks the read, fill
 * or write overload for the type of each member. A library makes one array element per preset and
 * leaves its content to the preset's own readJson and writeJson, which in turn use the tables.
 * Loading merges into what the library already holds.
 */
#include "renderer/presets/preset_library.hpp"

#include "platform/files.hpp"
#include "platform/json.hpp"
#include "renderer/common/json_forms.hpp"
#include "renderer/presets/draw_call_presets.hpp"

#include <algorithm>
#include <array>
#include <cstdio>
#include <fstream>
#include <stdexcept>

using nlohmann::json;

namespace Ulvo {

namespace {

void read(const json& value, bool& member) { member = value.get<bool>(); }
void read(const json& value, uint32_t& member) { member = value.get<uint32_t>(); }
void read(const json& value, float& member) { readFloatJson(value, member); }
void read(const json& value, float3& member) { readFloat3Json(value, member); }
void read(const json& value, float4& member) { readFloat4Json(value, member); }

void fill(bool& member, float4 v) { member = v.x != 0; }
void fill(uint32_t& member, float4 v) { member = uint32_t(v.x); }
void fill(float& member, float4 v) { member = v.x; }
void fill(float3& member, float4 v) { member = xyz(v); }
void fill(float4& member, float4 v) { member = v; }

// Serves bool, uint32_t and float. For the vectors the two plain overloads below match just as
// well, and a plain function is preferred to a template.
template <class Number> void write(json& value, Number member) { value = member; }
void write(json& value, const float3& member) { writeFloat3Json(value, member); }
void write(json& value, const float4& member) { writeFloat4Json(value, member); }

} // namespace

template <class Record> void readFields(const json& json, std::span<const PresetField<Record>> fields, Record& record) {
    // Without this throw, find on an array or a number would just report nothing found, and the
    // record would quietly become all defaults.
    json.get_ref<const json::object_t&>(); // or it isn't such a record
    for (const auto& field : fields)
        std::visit(
            [&](auto member) {
                // Filling comes first, so a missing key gives the table's value and not the one
                // the constructor set. A scene without "tonemapExposure" gets 0, though a new
                // PresetScene starts with 0.35.
                fill(record.*member, field.absent);
                if (const auto found = json.find(field.key); found != json.end()) read(*found, record.*member);
            },
            field.member);
}

template <class Record>
void writeFields(json& json, std::span<const PresetField<Record>> fields, const Record& record) {
    for (const auto& field : fields)
        std::visit([&](auto member) { write(json[field.key], record.*member); }, field.member);
}

bool PresetBase::readJson(const json& json) {
    // A preset without this key is off, although one made in code starts enabled.
    enabled = json.value("enabled", false);
    return true;
}

bool PresetBase::isOfOtherKind(const json& json, std::string_view own) {
    // An element with none of the four members passes as any kind that asks here. With own =
    // "lights", one that has "description" is refused.
    return std::ranges::any_of(std::array{"estimateAmbientLight", "description", "lights", "key"},
                               [&](const char* member) { return member != own && json.contains(member); });
}

bool PresetBase::writeJson(json& json) const {
    json["enabled"] = enabled;
    return true;
}

template <class Preset> void PresetLibrary<Preset>::readJson(const json& json) {
    if (json.is_null()) return; // an empty library
    const auto presets = json.get_ref<const json::object_t&>().find("presets");
    if (presets == json.template get_ref<const json::object_t&>().end()) return;
    size_t own = 0, others = 0;
    for (const auto& element : presets->second) {
        Preset preset;
        const auto name = element.at("name").template get<std::string>();
        // Nameless elements count neither as own nor as others.
        if (name.empty()) continue;
        if (preset.readJson(element)) (*this)[name] = std::move(preset), ++own;
        else ++others;
    }
    // One fitting preset is enough to accept the library: 1 own and 3 others keeps the one, 0 and
    // 3 throws, and an empty list is fine.
    if (own == 0 && others > 0) throw std::invalid_argument("its presets are of another kind");
}

template <class Preset> void PresetLibrary<Preset>::writeJson(json& json) const {
    for (const auto& [name, preset] : *this) {
        // The first emplace_back turns null into an array. An empty library never gets here and
        // stays null, which readJson accepts. The reference holds only until the next
        // emplace_back, so each element is finished first.
        auto& element = json["presets"].emplace_back();
        element["name"] = name;
        preset.writeJson(element);
    }
}

template <class Preset> bool PresetLibrary<Preset>::loadFromFile(const std::filesystem::path& path) {
    std::ifstream file(path);
    if (!file) {
        std::fprintf(stderr, "Unable to open file at %s.\n", path.c_str());
        return false;
    }
    json json;
    // Text that isn't JSON throws here; false is only for a file that can't be opened.
    file >> json;
    readJson(json);
    return true;
}

template <class Preset> bool PresetLibrary<Preset>::saveToFile(const std::filesystem::path& path) const {
    json json;
    writeJson(json);
    // The text is complete before the file is touched, so a throw from dump, as for a name that
    // isn't valid UTF-8, comes before any writing.
    const std::string text = json.dump(4) + '\n';
    if (platform::write_file(path, {reinterpret_cast<const uint8_t*>(text.data()), text.size()})) return true;
    std::fprintf(stderr, "Error when saving file to %s.\n", path.c_str());
    return false;
}

// The templates are defined in this file, so other files can link only to the instances named here
// and below. A new kind of preset or record needs its own line.
template struct PresetLibrary<PresetScene>;
template struct PresetLibrary<PresetMaterial>;
template struct PresetLibrary<PresetLights>;
template struct PresetLibrary<PresetDrawCall>;

#define FIELDS_OF(Record)                                                                                              \
    template void readFields(const json&, std::span<const PresetField<Record>>, Record&);                              \
    template void writeFields(json&, std::span<const PresetField<Record>>, const Record&)
FIELDS_OF(PresetScene);
FIELDS_OF(PresetMaterial);
FIELDS_OF(MaterialAttributes);
FIELDS_OF(LightDescription);
#undef FIELDS_OF

} // namespace Ulvo
