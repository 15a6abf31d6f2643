/// Presets that recognise draw calls by their state and give them a material.
#pragma once

#include "renderer/frame/workload_draw_data.hpp"
#include "renderer/presets/presets.hpp"

#include <array>
#include <span>
#include <unordered_map>
#include <vector>

namespace Ulvo {

/// What a draw call is recognised by. Hashed as plain memory.
struct DrawCallKey {
    std::array<uint64_t, 8> tmemHashes{}; // of the textures of its tiles; 0 for none
    uint32_t combineL = 0, combineH = 0;
    uint32_t otherModeL = 0, otherModeH = 0;
    uint32_t geometryMode = 0;
    uint32_t unused = 0;

    bool operator==(const DrawCallKey&) const = default;
};
static_assert(sizeof(DrawCallKey) == 88);

DrawCallKey makeDrawCallKey(const DrawCall& call, std::span<const DrawCallTile> tiles);

/// Which parts of a key count.
struct DrawCallMask {
    uint32_t otherModeL = 0, otherModeH = 0, geometryMode = 0; // bits that are compared
    uint64_t enabledAttributes = 0;                            // a bit for each Change that is

    bool has(Change part) const { return enabledAttributes >> uint32_t(part) & 1; }
};

class PresetDrawCall : public PresetBase {
public:
    bool readJson(const nlohmann::json& json) override;
    bool writeJson(nlohmann::json& json) const override;

    bool matchesKey(const DrawCallKey& key) const;

    DrawCallKey filter;
    DrawCallMask mask;
    std::string materialPresetName;
};

/// Remembers which of its presets match which key.
class PresetDrawCallLibrary : public PresetLibrary<PresetDrawCall> {
public:
    /// The names of the materials of all enabled presets that match, in the order of the presets' names: the later ones
    /// count more. They may name materials that don't exist.
    std::span<const std::string> matchDrawCall(const DrawCallKey& key);

    /// To be called after every change of a preset.
    void clearMatchCache() { matches.clear(); }

private:
    std::unordered_map<uint64_t, std::vector<std::string>> matches; // by the key's hash
};

} // namespace Ulvo
