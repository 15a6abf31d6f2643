/*
 * Gives each texture a number for the cache and queues its upload the first time it is seen.
 * `queuedHashes` remembers what has been queued; a texture found there is just marked as used in
 * this frame. Textures whose hashes are equal although they look different get neighbouring
 * numbers. Whoever evicts textures from the cache has to report them to `eraseHashes`, or they
 * won't be uploaded again.
 */
#include "renderer/textures/texture_names.hpp"

namespace Ulvo {

/// The hash leaves out half a byte at the end of a row, and a palette's number that is itself part of the colours.
static uint64_t hashRest(TMEM tmem, const TileDescriptor& tile, uint32_t width, uint32_t height, uint32_t tlut) {
    if (tile.siz != Size4Bit) return 0;
    // One texel more makes the last half byte count: a width of 5 covers 2 bytes per row, a width
    // of 6 covers 3.
    const uint64_t lastColumn = width % 2 ? hashTmemTexture(tmem, tile, width + 1, height, tlut) : 0;
    return lastColumn + (tile.fmt == FormatCI && !tlut ? tile.palette : 0);
}

/// A frame that is only recorded so far needs it too.
static void keep(TextureCache& cache, uint64_t hash, uint64_t frame) {
    TextureUse use;
    cache.useTexture(hash, frame, use);
}

TextureName TextureNames::queueTexture(TMEM tmem, const TileDescriptor& tile, TextureCache& cache,
                                       uint64_t creationFrame, uint32_t width, uint32_t height, uint32_t tlut) {
    const uint64_t rest = hashRest(tmem, tile, width, height, tlut);
    const uint64_t hash = hashTmemTexture(tmem, tile, width, height, tlut);
    // Tries the hash and then the numbers after it until one is new or belongs to a texture with
    // the same rest. If H is taken with rest 7, a texture with rest 9 gets H + 1, while its `hash`
    // stays H.
    for (uint64_t number = hash;; ++number) {
        const auto [queued, isNew] = queuedHashes.try_emplace(number, rest);
        if (isNew) cache.queueUpload(number, creationFrame, tmem, uint16_t(width), uint16_t(height), tlut, tile, true);
        if (queued->second != rest) continue;
        if (!isNew) keep(cache, number, creationFrame);
        return {number, hash};
    }
}

uint64_t TextureNames::queueTmemRegion(TMEM tmem, TextureCache& cache, uint64_t creationFrame, uint16_t start,
                                       uint16_t size, uint32_t width, uint32_t height) {
    const uint64_t hash = hashTmemRegion(tmem, start, size);
    // The rest is stored as 0 here, since the region's hash covers all that is asked about it.
    if (queuedHashes.try_emplace(hash).second)
        cache.queueUpload(hash, creationFrame, tmem, width, height, 0, {}, false);
    else keep(cache, hash, creationFrame);
    return hash;
}

void TextureNames::queueKnownHash(uint64_t hash, TextureCache& cache, uint64_t creationFrame, uint32_t width,
                                  uint32_t height) {
    // There are no texels to upload: the cache gets an empty span and the size.
    if (queuedHashes.try_emplace(hash).second) cache.queueUpload(hash, creationFrame, {}, width, height, 0, {}, false);
    else keep(cache, hash, creationFrame);
}

// Takes the numbers under which the cache knows the textures. For one that had to move on from its
// hash, that is `reference` and not `hash`.
void TextureNames::eraseHashes(const std::vector<uint64_t>& hashes) {
    for (const uint64_t hash : hashes) queuedHashes.erase(hash);
}

} // namespace Ulvo
