/// The textures that a frame's draws sample, and how the raster shaders get at them: as one array for the whole frame,
/// or, on devices without descriptor indexing, as a few for each draw.
#pragma once

#include "renderer/frame/workload_draw_data.hpp"
#include "renderer/targets/resource_maps.hpp"
#include "renderer/textures/texture_cache.hpp"

#include <map>
#include <span>

namespace Ulvo {

class TextureBindings {
public:
    explicit TextureBindings(RenderDevice* device);

    /// To be called before the first resolveTiles of a frame, when the last one has been drawn.
    void beginFrame();

    /// Finds the textures of some of the draw calls' tiles and tells the shaders in each one's GPUTile. The cache's
    /// lock has to be held until they are drawn.
    void resolveTiles(WorkloadDrawData& drawData, uint32_t firstTile, uint32_t endTile, TextureCache& cache,
                      const ResourceMaps& images, uint64_t frame);

    /// To be recorded before the draws.
    void recordBarriers(RenderCommandList& commands);

    /// Binds what a draw with these tiles samples. Cheap when it is what is bound already.
    void bind(RenderCommandList& commands, std::span<const GPUTile> tiles);
    void forgetBound() { boundSets = nullptr; }

private:
    using Kind = RasterTexturesDescriptorSet::Kind;

    struct Slot {
        const RenderTexture* texture = nullptr;
        const RenderTexture* tmem = nullptr;
        uint32_t version = 0; // 0 for what is there for one frame
    };
    struct Sets {
        Sets(RenderDevice& device, uint32_t count)
            : textures(Kind::Textures, device, count), memories(Kind::TMEM, device, count) {}

        RasterTexturesDescriptorSet textures, memories;
    };

    uint32_t addTexture(const RenderTexture* texture);
    void copySlots(const TextureMap& map);
    void updateArrays();
    Sets* setsFor(std::span<const GPUTile> tiles);

    RenderDevice* const device;
    const bool indexing;
    const uint32_t maxSlots;

    std::unique_ptr<RenderTexture> dummyTexture, dummyMemory; // for what is missing
    bool dummiesReady = false;

    // Slot 0 has the dummies, the cache's slots follow, and what else the frame samples takes free ones.
    std::vector<Slot> slots;
    std::vector<uint32_t> freeSlots;
    std::vector<RenderTextureBarrier> barriers;

    // With descriptor indexing.
    std::unique_ptr<Sets> arrays;
    uint32_t arrayCapacity = 0;
    std::vector<uint32_t> writtenVersions;

    // Without: by the slots of a draw's tiles. The sets are kept for the next frame.
    std::map<std::vector<uint32_t>, Sets*> drawSets;
    std::vector<std::unique_ptr<Sets>> setPool;
    size_t usedSets = 0;

    Sets* boundSets = nullptr;
};

} // namespace Ulvo
