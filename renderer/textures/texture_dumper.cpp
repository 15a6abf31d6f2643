#include "renderer/textures/texture_dumper.hpp"

namespace Ulvo {

uint64_t TextureDumper::queueTexture(TMEM tmem, const TileDescriptor& tile, TextureCache& cache, uint64_t creationFrame,
                                     uint32_t width, uint32_t height, uint32_t tlut) {
    const uint64_t hash = hashTmemTexture(tmem, tile, width, height, tlut);
    if (queuedHashes.insert(hash).second)
        cache.queueUpload(hash, creationFrame, tmem, uint16_t(width), uint16_t(height), tlut, tile, true);
    return hash;
}

uint64_t TextureDumper::queueTmemRegion(TMEM tmem, TextureCache& cache, uint64_t creationFrame, uint16_t start,
                                        uint16_t size, uint32_t width, uint32_t height) {
    const uint64_t hash = hashTmemRegion(tmem, start, size);
    if (queuedHashes.insert(hash).second) cache.queueUpload(hash, creationFrame, tmem, width, height, 0, {}, false);
    return hash;
}

void TextureDumper::queueKnownHash(uint64_t hash, TextureCache& cache, uint64_t creationFrame, uint32_t width,
                                   uint32_t height) {
    if (queuedHashes.insert(hash).second) cache.queueUpload(hash, creationFrame, {}, width, height, 0, {}, false);
}

void TextureDumper::eraseHashes(const std::vector<uint64_t>& hashes) {
    for (const uint64_t hash : hashes) queuedHashes.erase(hash);
}

} // namespace Ulvo
