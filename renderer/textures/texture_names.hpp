#pragma once

#include "renderer/textures/texture_cache.hpp"
#include "renderer/textures/texture_hash.hpp"

#include <map>

namespace Ulvo {

/// What a texture is known by.
struct TextureName {
    uint64_t reference; // by the texture cache alone
    uint64_t hash;      // by everybody else: several textures can have the same
};

/// Hands each texture to the cache once, for as long as the cache has it.
class TextureNames {
public:
    /// The texture that a tile shows.
    TextureName queueTexture(TMEM tmem, const TileDescriptor& tile, TextureCache& cache, uint64_t creationFrame,
                             uint32_t width, uint32_t height, uint32_t tlut);

    /// Texture memory that a shader reads itself. Returns the region's hash.
    uint64_t queueTmemRegion(TMEM tmem, TextureCache& cache, uint64_t creationFrame, uint16_t start, uint16_t size,
                             uint32_t width, uint32_t height);

    /// A texture whose hash the game gave; an image is expected to take its place.
    void queueKnownHash(uint64_t hash, TextureCache& cache, uint64_t creationFrame, uint32_t width, uint32_t height);

    /// Has them queued again when they are seen again.
    void eraseHashes(const std::vector<uint64_t>& hashes);

private:
    std::map<uint64_t, uint64_t> queuedHashes; // with what tells textures of the same hash apart
};

} // namespace Ulvo
