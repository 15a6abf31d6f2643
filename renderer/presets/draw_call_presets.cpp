/*
 * Turns draw calls and the JSON of presets into the same kind of key and compares the two under a
 * preset's mask. A frame's draw call goes through makeDrawCallKey to matchDrawCall, which asks the
 * presets once per key and then answers from its cache. Older forms of the JSON are translated on
 * reading, so matching knows a single form.
 */
#include "renderer/presets/draw_call_presets.hpp"

#include "platform/json.hpp"

#define XXH_INLINE_ALL
#include <xxhash.h>

#include <algorithm>

using nlohmann::json;

namespace Ulvo {

namespace {

// Missing fields become 0. Fewer than eight hashes leave the other places free, and surplus ones
// are dropped. A preset with the older `textureHashes` can still match, as long as its mask
// doesn't compare textures.
DrawCallKey keyFromJson(const json& json) {
    DrawCallKey key;
    if (json.contains("textureHashes")) key.tmemHashes.fill(UINT64_MAX); // of an older kind; no texture has these
    else {
        const auto hashes = json.value("tmemHashes", std::vector<uint64_t>());
        std::copy_n(hashes.begin(), std::min(hashes.size(), key.tmemHashes.size()), key.tmemHashes.begin());
    }
    if (json.contains("combine")) {
        // The older single number holds both halves: 0x0000000200000001 gives combineL 1 and
        // combineH 2.
        const auto combine = json["combine"].template get<uint64_t>();
        key.combineL = uint32_t(combine), key.combineH = uint32_t(combine >> 32);
    } else {
        key.combineL = json.value("combineL", 0u), key.combineH = json.value("combineH", 0u);
    }
    key.otherModeL = json.value("otherModeL", 0u), key.otherModeH = json.value("otherModeH", 0u);
    key.geometryMode = json.value("geometryMode", 0u);
    return key;
}

/// Whether the hashes up to the first free place have this one.
bool contains(const std::array<uint64_t, 8>& hashes, uint64_t hash) {
    // A failed search ends at the first free place, or at the end of a full array, and the result
    // is compared with just that.
    return std::ranges::find(hashes.begin(), std::ranges::find(hashes, 0u), hash) != std::ranges::find(hashes, 0u);
}

bool containsAll(const std::array<uint64_t, 8>& hashes, const std::array<uint64_t, 8>& others) {
    return std::ranges::all_of(others, [&](uint64_t hash) { return hash == 0 || contains(hashes, hash); });
}

} // namespace

// The call's range of tiles must lie within `tiles`; this isn't checked. Tiles beyond the eighth
// don't count.
DrawCallKey makeDrawCallKey(const DrawCall& call, std::span<const DrawCallTile> tiles) {
    DrawCallKey key{.combineL = call.combineL(),
                    .combineH = call.combineH(),
                    .otherModeL = call.otherModeL(),
                    .otherModeH = call.otherModeH(),
                    .geometryMode = call.geometryMode};
    for (uint32_t i = 0; i < std::min<size_t>(call.rdpTileCount, key.tmemHashes.size()); ++i) {
        const DrawCallTile& tile = tiles[call.rdpTileIndex + i];
        if (!tile.fromFramebuffer) key.tmemHashes[i] = tile.textureHash;
    }
    return key;
}

bool PresetDrawCall::readJson(const json& json) {
    // On failure the key, mask and material name stay as they were.
    if (!PresetBase::readJson(json) || isOfOtherKind(json, "key")) return false;
    if (const auto old = json.find("filter"); old != json.end()) {
        filter = keyFromJson(*old);
        // The older form had no masks of bits, so a mode that is compared has to agree in all of
        // them.
        mask = {UINT32_MAX, UINT32_MAX, UINT32_MAX, old->value("enabledAttributes", uint64_t(0))};
    } else {
        filter = keyFromJson(json.value("key", json::object()));
        // Without a mask nothing is compared, and the preset matches every draw call.
        const auto bits = json.value("mask", json::object());
        mask = {bits.value("otherModeL", 0u), bits.value("otherModeH", 0u), bits.value("geometryMode", 0u),
                bits.value("attribute", uint64_t(0))};
    }
    materialPresetName = json.value("materialPresetName", "");
    return true;
}

bool PresetDrawCall::writeJson(json& json) const {
    json["key"] = {{"tmemHashes", filter.tmemHashes}, {"combineL", filter.combineL},
                   {"combineH", filter.combineH},     {"otherModeL", filter.otherModeL},
                   {"otherModeH", filter.otherModeH}, {"geometryMode", filter.geometryMode}};
    json["mask"] = {{"otherModeL", mask.otherModeL},
                    {"otherModeH", mask.otherModeH},
                    {"geometryMode", mask.geometryMode},
                    {"attribute", mask.enabledAttributes}};
    json["materialPresetName"] = materialPresetName;
    return PresetBase::writeJson(json);
}

bool PresetDrawCall::matchesKey(const DrawCallKey& key) const {
    // Containing each other makes order and repetition irrelevant: {A, B} matches {B, A, A}, but
    // not {A}.
    if (mask.has(Change::Texture) &&
        !(containsAll(key.tmemHashes, filter.tmemHashes) && containsAll(filter.tmemHashes, key.tmemHashes)))
        return false;
    // Either half tells a combiner well enough, and games vary the other.
    if (mask.has(Change::Combine) && key.combineL != filter.combineL && key.combineH != filter.combineH) return false;
    // The exclusive or leaves the bits that differ, and the mask those that count. For 1100 and
    // 1010 that is 0110, so a mask of 1000 lets them match and one of 0100 doesn't.
    if (mask.has(Change::OtherMode) && (((key.otherModeL ^ filter.otherModeL) & mask.otherModeL) ||
                                        ((key.otherModeH ^ filter.otherModeH) & mask.otherModeH)))
        return false;
    return !mask.has(Change::GeometryMode) || !((key.geometryMode ^ filter.geometryMode) & mask.geometryMode);
}

std::span<const std::string> PresetDrawCallLibrary::matchDrawCall(const DrawCallKey& key) {
    // Hashing the memory works because the key has no padding; `unused` fills the gap and must
    // stay equal in all keys. An empty result is remembered as well, so keys without a match
    // aren't searched again. The returned names live until clearMatchCache().
    const auto [place, isNew] = matches.try_emplace(XXH3_64bits(&key, sizeof key));
    if (isNew)
        for (const auto& [name, preset] : *this)
            if (preset.enabled && preset.matchesKey(key)) place->second.push_back(preset.materialPresetName);
    return place->second;
}

} // namespace Ulvo
