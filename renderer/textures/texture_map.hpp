#pragma once

#include "renderer/common/math.hpp"
#include "renderer/textures/texture.hpp"

#include <list>
#include <unordered_map>

namespace Ulvo {

/// How a draw uses a texture.
struct TextureUse {
    uint32_t index = 0;
    float2 scale = {1, 1}; // a replacement's size by the texture's
    float3 dimensions{};   // width, height, mip levels
    bool hasReplacement = false;
    bool hasMipmaps = false, hasLevelsInRow = false;
    bool halfShift = false; // the replacement's texels lie half a texel further
};

/// Textures by hash, each in a slot that stays its own until the texture is evicted. The arrays have an element for
/// each slot; whoever draws copies them and knows by the versions what has changed since.
class TextureMap {
public:
    void add(uint64_t hash, std::unique_ptr<Texture> texture);

    /// Draws an image in place of the texture, if that is still there; null ends that.
    void replace(uint64_t hash, std::shared_ptr<Texture> replacement, bool halfShift);
    void clearReplacements();
    /// What is drawn in place of a slot's texture; null for the texture itself.
    const Texture* replacementOf(uint32_t index) const {
        return replacementMapEnabled ? replacements[index].get() : nullptr;
    }
    /// To compare them with the game's own textures, all can be hidden for a while.
    void enableReplacements(bool enabled);

    /// Finds a texture and notes the frame in which it is used.
    bool use(uint64_t hash, uint64_t frame, TextureUse& use);

    Texture* get(uint32_t index) const { return textures[index].get(); }
    Texture* find(uint64_t hash) const; // null when it isn't there
    uint64_t hashOf(uint32_t index) const { return slots[index].hash; }

    /// Takes out what hasn't been used lately: for eight frames, or for longer what was in use for longer. True when
    /// there was any; then `hashes` tells which.
    bool evict(uint64_t frame, std::vector<uint64_t>& hashes);

    std::vector<std::unique_ptr<Texture>> textures;     // null in free slots
    std::vector<std::shared_ptr<Texture>> replacements; // their creation frame is the last in which they were drawn
    std::vector<uint32_t> versions;                     // count what happened to the slot
    std::vector<uint32_t> freeSpaces;                   // the last one is taken next
    uint32_t globalVersion = 0;
    bool replacementMapEnabled = true;

    std::vector<std::shared_ptr<Texture>> evictedTextures; // frames under way may still draw them

private:
    struct Access {
        uint32_t slot;
        uint64_t frame;
    };
    struct Slot {
        uint64_t hash = 0;
        bool halfShift = false;
        std::list<Access>::iterator access;
    };

    void touch(Slot& slot, uint32_t index, uint64_t frame);

    std::vector<Slot> slots;
    std::unordered_map<uint64_t, uint32_t> slotsByHash;
    std::list<Access> accessList; // of the slots in use, the latest first
};

} // namespace Ulvo
