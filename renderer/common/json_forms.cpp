/*
 * Writes vectors and tile and image records as JSON and reads vectors back, element by element,
 * through readElement and readFloatJson.
 */
#include "renderer/common/json_forms.hpp"

#include "platform/json.hpp"

namespace Ulvo {

// The third parameter is a copy: readFloatJson overwrites it or, on null, leaves it to be returned
// as the old value.
static float readElement(const nlohmann::json& json, size_t index, float otherwise) {
    readFloatJson(json.at(index), otherwise);
    return otherwise;
}

void readFloatJson(const nlohmann::json& json, float& v) {
    if (!json.is_null()) v = json.get<float>();
}

void writeFloat3Json(nlohmann::json& json, const float3& v) { json = {v.x, v.y, v.z}; }

void readFloat3Json(const nlohmann::json& json, float3& v) {
    // Every element is read before v is assigned, so an exception leaves v as it was. Reading [1,
    // null, 3] into (7, 8, 9) gives (1, 8, 3).
    v = {readElement(json, 0, v.x), readElement(json, 1, v.y), readElement(json, 2, v.z)};
}

void writeFloat4Json(nlohmann::json& json, const float4& v) { json = {v.x, v.y, v.z, v.w}; }

void readFloat4Json(const nlohmann::json& json, float4& v) {
    v = {readElement(json, 0, v.x), readElement(json, 1, v.y), readElement(json, 2, v.z), readElement(json, 3, v.w)};
}

void to_json(nlohmann::json& json, const TileDescriptor& tile) {
    // A list made up of pairs that start with a string becomes an object, not an array.
    json = {{"fmt", tile.fmt},         {"siz", tile.siz},       {"line", tile.line},     {"tmem", tile.tmem},
            {"palette", tile.palette}, {"cms", tile.cms},       {"cmt", tile.cmt},       {"masks", tile.masks},
            {"maskt", tile.maskt},     {"shifts", tile.shifts}, {"shiftt", tile.shiftt}, {"uls", tile.uls},
            {"ult", tile.ult},         {"lrs", tile.lrs},       {"lrt", tile.lrt}};
}

void to_json(nlohmann::json& json, const ImageDescriptor& image) {
    json = {{"address", image.address}, {"fmt", image.fmt}, {"siz", image.siz}, {"width", image.width}};
}

} // namespace Ulvo
