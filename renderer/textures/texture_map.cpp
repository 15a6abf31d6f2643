/*
 * Keeps textures in numbered slots, finds them by hash and decides which have gone unused long
 * enough to leave. The arrays run in parallel and grow together, while freed slots are taken again
 * before new ones are made. A list ordered by last use links back to the slots, and eviction walks
 * it from its old end. What is taken out moves to `evictedTextures` instead of being destroyed
 * here. Nothing here locks, so callers have to see to that themselves.
 */
#include "renderer/textures/texture_map.hpp"

#include <algorithm>
#include <utility>

namespace Ulvo {

void TextureMap::add(uint64_t hash, std::unique_ptr<Texture> texture) {
    uint32_t index = uint32_t(slots.size());
    if (freeSpaces.empty()) {
        // The list's end means that the slot has no entry yet; `touch` then makes one.
        slots.push_back({.access = accessList.end()});
        textures.emplace_back();
        replacements.emplace_back();
        versions.push_back(0);
    } else {
        index = freeSpaces.back();
        freeSpaces.pop_back();
    }
    // A hash that is already there now leads to the new slot. The old slot stays filled until it
    // is evicted.
    slotsByHash[hash] = index;
    slots[index].hash = hash;
    // Has to come before the texture is moved away, as its creation frame counts as the first use.
    touch(slots[index], index, texture->creationFrame);
    textures[index] = std::move(texture);
    ++versions[index];
    ++globalVersion;
}

Texture* TextureMap::find(uint64_t hash) const {
    const auto found = slotsByHash.find(hash);
    return found == slotsByHash.end() ? nullptr : textures[found->second].get();
}

void TextureMap::replace(uint64_t hash, std::shared_ptr<Texture> replacement, bool halfShift) {
    const auto found = slotsByHash.find(hash);
    if (found == slotsByHash.end()) return;
    const uint32_t index = found->second;
    // Set even when the image stays the same, so a changed shift takes effect. It doesn't raise
    // the version, because `use` hands it out each time.
    slots[index].halfShift = halfShift;
    if (replacements[index] == replacement) return;
    if (replacements[index]) evictedTextures.push_back(std::move(replacements[index]));
    replacements[index] = std::move(replacement);
    ++versions[index];
    ++globalVersion;
}

void TextureMap::clearReplacements() {
    for (uint32_t i = 0; i < slots.size(); ++i) {
        if (!replacements[i]) continue;
        evictedTextures.push_back(std::move(replacements[i]));
        slots[i].halfShift = false;
        ++versions[i];
    }
    ++globalVersion;
}

void TextureMap::enableReplacements(bool enabled) {
    if (std::exchange(replacementMapEnabled, enabled) == enabled) return;
    // Slots without a replacement look the same either way and keep their version.
    for (uint32_t i = 0; i < slots.size(); ++i) versions[i] += replacements[i] != nullptr;
    ++globalVersion;
}

// Dimensions are the replacement's if one is shown, and `scale` relates them to the texture:
// 256x128 in place of 64x32 gives 4 by 4. An unknown hash leaves the defaults in `use`.
bool TextureMap::use(uint64_t hash, uint64_t frame, TextureUse& use) {
    use = {};
    const auto found = slotsByHash.find(hash);
    if (found == slotsByHash.end()) return false;
    use.index = found->second;
    Slot& slot = slots[use.index];
    const Texture& texture = *textures[use.index];
    use.dimensions = {float(texture.width), float(texture.height), 1};
    if (const Texture* replacement = replacementOf(use.index)) {
        use.hasReplacement = true;
        use.dimensions = {float(replacement->width), float(replacement->height), float(replacement->mipmaps)};
        use.scale = {use.dimensions.x / float(texture.width), use.dimensions.y / float(texture.height)};
        use.hasMipmaps = replacement->mipmaps > 1;
        use.hasLevelsInRow = replacement->hasLevelsInRow;
        use.halfShift = slot.halfShift;
    }
    touch(slot, use.index, frame);
    return true;
}

void TextureMap::touch(Slot& slot, uint32_t index, uint64_t frame) {
    if (slot.access == accessList.end()) {
        slot.access = accessList.insert(accessList.begin(), {index, frame});
    } else {
        slot.access->frame = frame;
        // Moves the entry itself, so the iterator in the slot stays valid.
        accessList.splice(accessList.begin(), accessList, slot.access);
    }
}

bool TextureMap::evict(uint64_t frame, std::vector<uint64_t>& hashes) {
    hashes.clear();
    for (auto next = accessList.end(); next != accessList.begin();) {
        const auto access = std::prev(next);
        if (access->frame == frame) break; // like everything before it
        const uint32_t index = access->slot;
        // A texture is kept for as long after its last use as it had been in use, within 8 to 128
        // frames. Created in frame 100 and last used in 140, it goes from frame 180 on.
        const uint64_t inUse = access->frame - textures[index]->creationFrame;
        if (frame - access->frame < std::clamp<uint64_t>(inUse, 8, 128)) {
            // The walk goes on, since a texture used more recently may have a shorter time to
            // wait.
            next = access;
            continue;
        }
        Slot& slot = slots[index];
        hashes.push_back(slot.hash);
        // The hash may lead to a newer slot by now, and that one must stay findable.
        if (const auto found = slotsByHash.find(slot.hash); found != slotsByHash.end() && found->second == index)
            slotsByHash.erase(found);
        evictedTextures.push_back(std::move(textures[index]));
        if (replacements[index]) {
            // Tells `TextureReplacements::takeIdle` which unused image was drawn longest ago.
            replacements[index]->creationFrame = access->frame;
            evictedTextures.push_back(std::move(replacements[index]));
        }
        slot = {.access = accessList.end()};
        freeSpaces.push_back(index);
        next = accessList.erase(access);
    }
    return !hashes.empty();
}

} // namespace Ulvo
