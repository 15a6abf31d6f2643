#pragma once

#include "renderer/gpu/render_worker.hpp"
#include "renderer/shaders/descriptor_sets.hpp"
#include "renderer/textures/texture_replacements.hpp"

#include <atomic>
#include <span>

namespace Ulvo {

/// The game's textures on the GPU. Whoever processes display lists queues what it finds in texture memory; a thread
/// uploads and decodes it; whoever draws finds it by its hash.
class TextureCache {
public:
    /// The workers are the cache's alone.
    TextureCache(RenderWorker* directWorker, RenderWorker* copyWorker, const ShaderLibrary* shaderLibrary);
    ~TextureCache();
    TextureCache(const TextureCache&) = delete;

    /// `bytes` are the texture memory, or nothing. `tlut` are the palette bits of the other mode. A texture that isn't
    /// decoded is one for shaders that read texture memory themselves. Each hash is to be queued once.
    void queueUpload(uint64_t hash, uint64_t creationFrame, std::span<const uint8_t> bytes, uint32_t width,
                     uint32_t height, uint32_t tlut, const TileDescriptor& loadTile, bool decodeTMEM);
    void waitForUploads();

    bool useTexture(uint64_t hash, uint64_t frame, TextureUse& use);
    bool useTextureIndex(uint64_t hash, uint64_t frame, uint32_t& index);
    Texture* getTexture(uint32_t index);

    /// True when textures were taken out; then `hashes` tells which.
    bool evictTextures(uint64_t frame, std::vector<uint64_t>& hashes);

    /// While the lock counts more than zero, no texture is destroyed: whoever keeps textures or indices beyond a call
    /// holds one.
    void incrementLock();
    void decrementLock();

    std::mutex textureMapMutex;
    TextureMap textureMap; // with the mutex held
    TextureReplacements replacements;

private:
    struct Upload {
        uint64_t hash;
        std::unique_ptr<Texture> texture;
    };
    /// What a texture needs while it is uploaded; kept for the next ones.
    struct UploadSlot {
        std::unique_ptr<RenderBuffer> buffer;
        std::unique_ptr<TextureDecodeDescriptorSet> decodeSet;
    };

    void uploadThreadLoop();
    void upload(std::span<Upload> batch);
    void createTextures(Texture& texture, UploadSlot& slot);

    RenderWorker* directWorker;
    RenderWorker* copyWorker;
    const ShaderLibrary* shaderLibrary;
    std::unique_ptr<RenderCommandSemaphore> copyToDirectSemaphore;
    std::unique_ptr<RenderPool> uploadPool;
    std::vector<UploadSlot> uploadSlots;

    std::mutex uploadQueueMutex;
    std::condition_variable uploadQueueChanged, uploadsFinished;
    std::vector<Upload> uploadQueue;
    bool uploading = false; // what the thread has taken isn't in the map yet
    bool running = true;
    int32_t lockCounter = 0; // with the map's mutex held

    std::thread uploadThread;
};

} // namespace Ulvo
