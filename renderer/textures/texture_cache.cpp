/*
 * Uploads textures on a thread of its own and hands them out by hash. queueUpload fills a queue,
 * of which the thread takes everything at once as a batch; upload copies the bytes on one GPU
 * queue and decodes them on another, and then the batch enters the map together with its
 * replacements. The queue and the map have a mutex each, and the GPU's work is done while the
 * thread holds neither, so that queueing and drawing go on meanwhile.
 */
#include "renderer/textures/texture_cache.hpp"

#include "renderer/common/threads.hpp"
#include "renderer/shaders/shader_library.hpp"
#include "renderer/textures/texture_hash.hpp"

#include <bit>
#include <cstring>

namespace Ulvo {

// The thread starts as soon as it is constructed and uses the other members, so it has to stay the
// last one declared: members are constructed in that order. For the same reason the map and its
// mutex come before `replacements`, which is given both.
TextureCache::TextureCache(RenderWorker* directWorker, RenderWorker* copyWorker, const ShaderLibrary* shaderLibrary)
    : replacements(*directWorker->device, textureMap, textureMapMutex),
      directWorker(directWorker),
      copyWorker(copyWorker),
      shaderLibrary(shaderLibrary),
      copyToDirectSemaphore(directWorker->device->createCommandSemaphore()),
      uploadPool(directWorker->device->createPool(
          {.heapType = RenderHeapType::UPLOAD, .useLinearAlgorithm = true, .allowOnlyBuffers = true})),
      uploadThread(&TextureCache::uploadThreadLoop, this) {}

// A batch that the thread has already taken is finished before join returns. What is still in the
// queue is dropped, because the thread looks at `running` first when it wakes.
TextureCache::~TextureCache() {
    {
        // Without the mutex, the change could fall between the thread's test and its sleep, and
        // the notification would be lost.
        const std::lock_guard lock(uploadQueueMutex);
        running = false;
    }
    uploadQueueChanged.notify_all();
    uploadThread.join();
}

// The bytes are copied, so the caller may change its texture memory right after the call. The
// texture is built before the mutex is taken, which keeps the wait for others short.
void TextureCache::queueUpload(uint64_t hash, uint64_t creationFrame, std::span<const uint8_t> bytes, uint32_t width,
                               uint32_t height, uint32_t tlut, const TileDescriptor& loadTile, bool decodeTMEM) {
    auto texture = std::make_unique<Texture>();
    texture->format = decodeTMEM ? RenderFormat::R8G8B8A8_UNORM : RenderFormat::R8_UINT;
    texture->width = width;
    texture->height = height;
    texture->creationFrame = creationFrame;
    texture->bytesTMEM.assign(bytes.begin(), bytes.end());
    texture->loadTile = loadTile;
    texture->tlut = tlut;
    texture->decodeTMEM = decodeTMEM;
    {
        const std::lock_guard lock(uploadQueueMutex);
        uploadQueue.push_back({hash, std::move(texture)});
    }
    uploadQueueChanged.notify_all();
}

void TextureCache::waitForUploads() {
    std::unique_lock lock(uploadQueueMutex);
    // An empty queue isn't enough: the thread empties it when it takes a batch, and `uploading`
    // stands for that batch until its textures are in the map.
    uploadsFinished.wait(lock, [this] { return uploadQueue.empty() && !uploading; });
}

bool TextureCache::useTexture(uint64_t hash, uint64_t frame, TextureUse& use) {
    const std::lock_guard lock(textureMapMutex);
    return textureMap.use(hash, frame, use);
}

// `index` is overwritten even when the hash isn't found, so go by the result.
bool TextureCache::useTextureIndex(uint64_t hash, uint64_t frame, uint32_t& index) {
    TextureUse use;
    const bool found = useTexture(hash, frame, use);
    index = use.index;
    return found;
}

Texture* TextureCache::getTexture(uint32_t index) {
    const std::lock_guard lock(textureMapMutex);
    return textureMap.get(index);
}

bool TextureCache::evictTextures(uint64_t frame, std::vector<uint64_t>& hashes) {
    const std::lock_guard lock(textureMapMutex);
    return textureMap.evict(frame, hashes);
}

void TextureCache::incrementLock() {
    const std::lock_guard lock(textureMapMutex);
    ++lockCounter;
}

void TextureCache::decrementLock() {
    // It stands before the guard because locals are destroyed in reverse order: the mutex is
    // released first, and then the textures go.
    decltype(textureMap.evictedTextures) unneeded; // destroyed without the mutex
    const std::lock_guard lock(textureMapMutex);
    // Others may still hold the lock and use textures that were evicted meanwhile, so these go
    // only with the last holder.
    if (--lockCounter == 0) unneeded.swap(textureMap.evictedTextures);
}

void TextureCache::uploadThreadLoop() {
    setCurrentThreadName("Ulvo Texture");
    std::vector<Upload> batch;
    std::unique_lock lock(uploadQueueMutex);
    while (true) {
        // The mutex is free while the thread sleeps and held again when it wakes, so the swap and
        // `uploading` change together for waitForUploads.
        uploadQueueChanged.wait(lock, [this] { return !uploadQueue.empty() || !running; });
        if (!running) return;
        // `batch` is empty here, so the queue starts afresh and the two vectors keep exchanging
        // their memory.
        batch.swap(uploadQueue);
        uploading = true;
        lock.unlock();

        upload(batch);
        std::vector<std::shared_ptr<Texture>> images;
        // prepare runs before the map's mutex is taken, and before the textures are moved into the
        // map below. `images` holds on to what it returns until attach is done.
        for (const Upload& done : batch) images.push_back(replacements.prepare(done.hash, *done.texture));
        {
            const std::lock_guard mapLock(textureMapMutex);
            for (Upload& done : batch) {
                textureMap.add(done.hash, std::move(done.texture));
                // The texture has to be in the map under this hash before a replacement is
                // attached to it.
                replacements.attach(done.hash);
            }
        }
        // Released before evictIdle, so that this thread holds no images of its own while idle
        // ones are evicted.
        images.clear();
        replacements.evictIdle();
        batch.clear();

        // By now the batch is in the map, so whoever returns from waitForUploads can find its
        // textures.
        lock.lock();
        uploading = false;
        uploadsFinished.notify_all();
    }
}

/// Gives the texture its images and puts its bytes into the slot's buffer.
void TextureCache::createTextures(Texture& texture, UploadSlot& slot) {
    static std::atomic<uint32_t> tmemCounter = 0, decodedCounter = 0;
    RenderDevice& device = *directWorker->device;
    // A texture can't have a width of zero, so one without bytes gets a single texel.
    texture.tmem = device.createTexture({.dimension = RenderTextureDimension::TEXTURE_1D,
                                         .width = std::max(uint32_t(texture.bytesTMEM.size()), 1u),
                                         .height = 1,
                                         .format = RenderFormat::R8_UINT});
    texture.tmem->setName("Texture Cache TMEM #" + std::to_string(tmemCounter++));

    // Each slot's buffer has room for the whole texture memory, so it serves whatever texture
    // comes next; more than `tmemSize` bytes must not be queued. Reuse is possible because upload
    // waits for the GPU before it returns.
    if (!slot.buffer) {
        slot.buffer = uploadPool->createBuffer({.size = tmemSize, .heapType = RenderHeapType::UPLOAD});
        slot.decodeSet = std::make_unique<TextureDecodeDescriptorSet>(&device);
    }
    if (!texture.bytesTMEM.empty()) {
        std::memcpy(slot.buffer->map(), texture.bytesTMEM.data(), texture.bytesTMEM.size());
        slot.buffer->unmap();
    }
    if (!texture.decodeTMEM) return;

    // Where draws bind their own textures, the driver compiles shaders anew for every mix of powers of two and others.
    const bool roundUp = !device.getCapabilities().descriptorIndexing;
    // 48 by 20 texels become 64 by 32 when rounded up. The texture's own width and height stay 48
    // and 20, and only that corner is decoded.
    const auto side = [roundUp](uint32_t texels) { return roundUp ? std::bit_ceil(texels) : texels; };
    texture.texture =
        device.createTexture({.width = side(texture.width),
                              .height = side(texture.height),
                              .format = RenderFormat::R8G8B8A8_UNORM,
                              .flags = RenderTextureFlags::STORAGE | RenderTextureFlags::UNORDERED_ACCESS});
    texture.texture->setName("Texture Cache RGBA32 #" + std::to_string(decodedCounter++));
    RenderDescriptorSet& set = *slot.decodeSet->descriptorSet;
    set.setTexture(slot.decodeSet->TMEM, texture.tmem.get(), RenderTextureLayout::SHADER_READ);
    set.setTexture(slot.decodeSet->RGBA32, texture.texture.get(), RenderTextureLayout::GENERAL);
}

// Slot i serves texture i of the batch in every loop here. The copy list fills the `tmem`
// textures, the direct list decodes from them, and the wait at the end makes the whole batch ready
// before it can enter the map.
void TextureCache::upload(std::span<Upload> batch) {
    if (uploadSlots.size() < batch.size()) uploadSlots.resize(batch.size());
    std::vector<RenderTextureBarrier> copyBarriers, decodeBarriers, finalBarriers;
    for (size_t i = 0; i < batch.size(); ++i) {
        Texture& texture = *batch[i].texture;
        createTextures(texture, uploadSlots[i]);
        copyBarriers.push_back({texture.tmem.get(), RenderTextureLayout::COPY_DEST});
        // Also for textures that aren't decoded, since shaders read their bytes directly.
        decodeBarriers.push_back({texture.tmem.get(), RenderTextureLayout::SHADER_READ});
        if (!texture.decodeTMEM) continue;
        decodeBarriers.push_back({texture.texture.get(), RenderTextureLayout::GENERAL});
        finalBarriers.push_back({texture.texture.get(), RenderTextureLayout::SHADER_READ});
    }
    const auto barriers = [](RenderCommandList& commands, RenderBarrierStages stages,
                             const std::vector<RenderTextureBarrier>& textures) {
        // A batch without decoded textures has no final barriers.
        if (!textures.empty()) commands.barriers(stages, nullptr, 0, textures.data(), uint32_t(textures.size()));
    };

    RenderCommandList& copies = *copyWorker->commandList;
    copies.begin();
    barriers(copies, RenderBarrierStages::COPY, copyBarriers);
    for (size_t i = 0; i < batch.size(); ++i) {
        const Texture& texture = *batch[i].texture;
        const uint32_t size = uint32_t(texture.bytesTMEM.size());
        if (!size) continue;
        copies.copyTextureRegion(RenderTextureCopyLocation::subresource(texture.tmem.get()),
                                 RenderTextureCopyLocation::placedFootprint(uploadSlots[i].buffer.get(),
                                                                            RenderFormat::R8_UINT, size, 1, 1, size));
    }
    copies.end();
    const RenderCommandList* list = &copies;
    RenderCommandSemaphore* copied = copyToDirectSemaphore.get();
    // The semaphore is signalled when the copies are done. The decoding list waits for it, or it
    // could read texture memory that hasn't arrived.
    copyWorker->commandQueue->executeCommandLists(&list, 1, nullptr, 0, &copied, 1);

    constexpr auto shaders = RenderBarrierStages::GRAPHICS | RenderBarrierStages::COMPUTE;
    RenderCommandList& decoding = *directWorker->commandList;
    decoding.begin();
    barriers(decoding, shaders, decodeBarriers);
    decoding.setPipeline(shaderLibrary->textureDecode.pipeline.get());
    decoding.setComputePipelineLayout(shaderLibrary->textureDecode.pipelineLayout.get());
    for (size_t i = 0; i < batch.size(); ++i) {
        const Texture& texture = *batch[i].texture;
        if (!texture.decodeTMEM) continue;
        const TileDescriptor& tile = texture.loadTile;
        // Tiles count texture memory in words of 8 bytes, the shader in bytes: a `tmem` of 256 is
        // byte 2048, a `line` of 8 is 64 bytes.
        const TextureDecodeCB constants = {.Resolution = {texture.width, texture.height},
                                           .fmt = tile.fmt,
                                           .siz = tile.siz,
                                           .address = tile.tmem * 8u,
                                           .stride = tile.line * 8u,
                                           .tlut = texture.tlut,
                                           .palette = tile.palette};
        decoding.setComputePushConstants(0, &constants);
        decoding.setComputeDescriptorSet(uploadSlots[i].decodeSet->descriptorSet.get(), 0);
        // Groups are 8 by 8 texels, rounded up so that the edges are covered: a width of 20 takes
        // 3 groups.
        decoding.dispatch((texture.width + 7) / 8, (texture.height + 7) / 8, 1);
    }
    barriers(decoding, shaders, finalBarriers);
    decoding.end();
    list = &decoding;
    directWorker->commandQueue->executeCommandLists(&list, 1, &copied, 1, nullptr, 0, directWorker->commandFence.get());
    // After this the GPU is done with the command lists, buffers and descriptor sets, which the
    // next batch uses again.
    directWorker->wait();
}

} // namespace Ulvo
