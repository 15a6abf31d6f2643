/// The textures that a frame's draws sample, and how the raster shaders get at them: as one array for the whole frame,
/// or, on devices without descriptor indexing, as a few for each draw.
#pragma once

#include "renderer/frame/workload_draw_data.hpp"
#include "renderer/targets/resource_maps.hpp"
#include "renderer/textures/texture_cache.hpp"

#include <array>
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
    void forgetBound() { boundTextures = boundMemories = nullptr; }

private:
    using Kind = RasterTexturesDescriptorSet::Kind;

    struct Slot {
        const RenderTexture* texture = nullptr;
        const RenderTexture* tmem = nullptr;
        uint32_t version = 0; // no two textures of a slot have the same
    };
    struct Sets {
        Sets(RenderDevice& device, uint32_t count)
            : textures(Kind::Textures, device, count), memories(Kind::TMEM, device, count) {}

        RasterTexturesDescriptorSet textures, memories;
    };

    /// What single draws sample. The sets of one frame are kept for the next, which often samples the same.
    class DrawSets {
    public:
        struct Sampled {
            const RenderTexture* texture = nullptr;
            uint64_t id = 0; // of the slot and its version
        };
        static constexpr uint32_t maxCount = 8;

        explicit DrawSets(Kind kind) : kind(kind) {}

        void beginFrame();
        RenderDescriptorSet* get(RenderDevice& device, std::span<const Sampled> textures);

    private:
        struct Kept {
            std::unique_ptr<RasterTexturesDescriptorSet> set;
            bool isUsed = false; // in this frame
        };

        const Kind kind;
        std::map<std::array<uint64_t, maxCount>, Kept> kept;
        std::vector<std::unique_ptr<RasterTexturesDescriptorSet>> unused;
    };

    uint32_t addTexture(const RenderTexture* texture);
    void copySlots(const TextureMap& map);
    void updateArrays();
    void bindSets(RenderCommandList& commands, RenderDescriptorSet* textures, RenderDescriptorSet* memories);

    RenderDevice* const device;
    const bool indexing;
    const uint32_t maxSlots;

    std::unique_ptr<RenderTexture> dummyTexture, dummyMemory; // for what is missing
    bool dummiesReady = false;

    // Slot 0 has the dummies, the cache's slots follow, and what else the frame samples takes free ones.
    std::vector<Slot> slots;
    std::vector<uint32_t> freeSlots;
    uint32_t lastAddedVersion = 0; // of what is there for one frame; they count down
    std::vector<RenderTextureBarrier> barriers;

    // With descriptor indexing.
    std::unique_ptr<Sets> arrays;
    uint32_t arrayCapacity = 0;
    std::vector<uint32_t> writtenVersions;

    // Without.
    DrawSets drawTextures{Kind::Textures}, drawMemories{Kind::TMEM};

    RenderDescriptorSet *boundTextures = nullptr, *boundMemories = nullptr;
};

} // namespace Ulvo
