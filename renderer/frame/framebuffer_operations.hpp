#pragma once

#include "renderer/targets/render_target_manager.hpp"
#include "renderer/targets/resource_maps.hpp"
#include "renderer/textures/texture_cache.hpp"

#include <unordered_set>

namespace Ulvo {

/// Carries out what display lists planned for the pixels of images, on one owner's images and render targets.
class FramebufferOperations {
public:
    FramebufferOperations(RenderWorker* worker, const ShaderLibrary* shaders, TextureCache* textureCache,
                          ResourceMaps* images, RenderTargetManager* targets)
        : worker(worker), shaders(shaders), textureCache(textureCache), images(images), targets(targets) {}

    /// Makes the textures, before anything that uses them is recorded. Targets that had to grow are added to the set.
    void prepare(std::span<const FramebufferOperation> operations, float2 resolutionScale,
                 std::unordered_set<const RenderTarget*>& resizedTargets);

    /// Records them into the worker's command list. Pixels that the processor changed lie in the pool's textures; what
    /// a resized target held comes from the snapshots.
    void execute(std::span<const FramebufferOperation> operations, FramebufferTexturePool& changedPixels,
                 const RamSnapshotStore& snapshots, uint32_t snapshotKey, uint64_t frame);

private:
    struct CopyRecord {
        RenderTarget* source;
        TileCopy* copy;
    };
    struct ReinterpretRecord {
        TileCopy* target;
        FbReinterpretCB constants;
        RenderDescriptorSet* set;
    };

    void prepareOperation(const RamUploadOperation&, float2, std::unordered_set<const RenderTarget*>&) {}
    void prepareOperation(const TileCopyOperation& operation, float2 scale,
                          std::unordered_set<const RenderTarget*>& resizedTargets);
    void prepareOperation(const ReinterpretOperation& operation, float2 scale,
                          std::unordered_set<const RenderTarget*>& resizedTargets);
    void fitTexture(TileCopy& copy, bool withFramebuffer);

    void executeOperation(const RamUploadOperation& operation);
    void executeOperation(const TileCopyOperation& operation);
    void executeOperation(const ReinterpretOperation& operation);
    void fillFromRam(RamFramebuffer& image, RenderTarget& target, ImageUsage usage);
    void recordCopies();
    void recordReinterpretations();

    RenderWorker* const worker;
    const ShaderLibrary* const shaders;
    TextureCache* const textureCache;
    ResourceMaps* const images;
    RenderTargetManager* const targets;

    // Of the execution under way.
    FramebufferTexturePool* changedPixels = nullptr;
    const RamSnapshotStore* snapshots = nullptr;
    uint32_t snapshotKey = 0;
    uint64_t frame = 0;
    std::vector<CopyRecord> copies;
    std::vector<ReinterpretRecord> reinterpretations;
};

} // namespace Ulvo
