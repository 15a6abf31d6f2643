/// How small records look in the renderer's JSON files. What doesn't fit throws the JSON library's exceptions.
#pragma once

#include "renderer/common/math.hpp"
#include "renderer/common/tile_descriptor.hpp"

#include <nlohmann/json_fwd.hpp>

namespace Ulvo {

// Vectors are arrays; elements that a vector hasn't got are ignored. JSON knows no infinite numbers: they are written
// as null, which changes nothing when it is read.

void readFloatJson(const nlohmann::json& json, float& v);
void writeFloat3Json(nlohmann::json& json, const float3& v);
void readFloat3Json(const nlohmann::json& json, float3& v);
void writeFloat4Json(nlohmann::json& json, const float4& v);
void readFloat4Json(const nlohmann::json& json, float4& v);

void to_json(nlohmann::json& json, const TileDescriptor& tile);
void to_json(nlohmann::json& json, const ImageDescriptor& image);

} // namespace Ulvo
