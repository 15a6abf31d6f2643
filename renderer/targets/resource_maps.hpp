/// What the renderer knows about the images in console memory: where they lie, who wrote them last, and which parts of
/// them the game has loaded as textures.
#pragma once

#include "renderer/targets/framebuffer_operation.hpp"
#include "renderer/targets/framebuffer_texture_pool.hpp"
#include "renderer/targets/ram_framebuffer.hpp"

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

namespace Ulvo {

/// A part of an image that the game uses as a texture, in a texture of its own.
struct TileCopy {
    uint64_t id = 0;
    std::unique_ptr<RenderTexture> texture;
    uint32_t textureWidth = 0, textureHeight = 0; // multiples of 32
    std::unique_ptr<RenderFramebuffer> framebuffer;

    uint32_t address = 0;                   // of the image
    uint32_t left = 0, top = 0;             // in the image's render target
    uint32_t copyWidth = 0, copyHeight = 0; // of the part in use
    uint2 origin{0, 0};                     // left and top of the copy that this one was made from
    uint32_t ditherMode = 0;
    float resolutionScale = 1; // pixels in a row for one of the console's
    float scale = 1.0f;        // of a reinterpretation: pixels of its source for one of its own

    uint64_t lastUsedFrame = 0;
    TileCopySampling sampling;
};

/// Words of TMEM that were loaded from an image.
struct TMEMRange {
    uint32_t start = 0, end = 0; // 64-bit words
    TileCopyRegion region;       // nothing matches the range while it is empty
    uint64_t tileCopyId = 0;
    bool fromCurrentFrame = false; // the load read rows drawn in this frame
};

struct TMEMLookupResult {
    uint64_t tileCopyId = 0; // 0: nothing matched
    uint32_t width = 0, height = 0, lineWidth = 0;
    uint8_t siz = 0, format = 0;
    bool reinterpret = false; // the copy's pixels are of another format than the tile's
    bool fromCurrentFrame = false;
};

/// No locks: its users take turns.
class ResourceMaps {
public:
    // Images. Within a frame they only grow in height.

    RamFramebuffer& getOrCreateFramebuffer(uint32_t address, uint8_t siz, uint32_t width, uint32_t height);
    RamFramebuffer* lookupIntKeyEntry(uint32_t address); // null when there is none

    /// The image in [start, end) that was drawn last; null when there is none.
    RamFramebuffer* findNewestOverlapping(uint32_t start, uint32_t end);

    /// Notes that an image was drawn over [start, end), which may cut into others.
    void markOverlapped(const RamFramebuffer& except, uint32_t start, uint32_t end);

    void eraseFramebuffers(std::span<const uint32_t> addresses);

    /// What is known of the images besides their shape is out of date: the next draw finds their pixels in console
    /// memory, below what it draws too.
    void forgetPixels(std::span<const uint32_t> addresses);

    void resetFrameStatistics();
    void beginFrame();
    uint64_t nextWriteTimestamp() { return ++writeTimestamp; }

    // What the processor does to them.

    void snapshotFramebufferMemory(RamSnapshotStore& store, const uint8_t* memory, uint32_t key) const;

    /// Finds the images whose bytes aren't what they were. `store` makes the new bytes the known ones.
    void detectCpuChanges(const uint8_t* memory, std::vector<RamFramebuffer*>& changed, bool store);
    void storeMemoryHashes(const uint8_t* memory);

    /// Brings the changed images to the GPU with the worker's command list, which it may run, and adds to the lists
    /// what remains to be done with them: operations that draw them over their targets, or, with `discard` set, the
    /// addresses of images that are better dropped, because the processor wrote a quarter of them or more.
    void uploadChangedFramebuffers(RenderWorker* worker, std::span<RamFramebuffer* const> changed,
                                   FramebufferTexturePool& pool, const uint8_t* memory, bool discard,
                                   std::vector<FramebufferOperation>& operations, std::vector<uint32_t>& discarded,
                                   const ShaderLibrary& shaders);

    // Textures loaded from them.

    /// The part of the image that a load of the bytes [start, end) reads, when it is a rectangle. `lineWidth` (texels)
    /// and `rows` are 0 when the load doesn't say.
    static std::optional<TileCopyRegion> makeTileCopyRegion(const RamFramebuffer& image, uint32_t start, uint32_t end,
                                                            uint32_t lineWidth, uint32_t rows);

    /// The id of a copy that nobody uses in this frame.
    uint64_t allocateTileCopy(uint32_t width, uint32_t height);

    /// Notes that `words` of TMEM were loaded from an image, in both halves of TMEM when `bothHalves` is set. Region
    /// and copy of the new ranges, which are returned, are the caller's to fill in before the next call.
    std::span<TMEMRange> noteTMEMFromFramebuffer(uint32_t address, uint32_t tmem, uint32_t words, uint32_t mask,
                                                 bool bothHalves, bool fromCurrentFrame);
    /// To be called before a load overwrites the words. They wrap around at the mask.
    void forgetTMEMRange(uint32_t tmem, uint32_t words, uint32_t mask);
    TMEMLookupResult findTMEMTileCopy(uint32_t tmem, uint32_t lineWidth, uint8_t siz, uint8_t format) const;

    std::map<uint32_t, RamFramebuffer> framebufferMap; // by start address
    std::unordered_map<uint64_t, TileCopy> tileCopyMap;
    std::vector<TMEMRange> tmemRanges;
    uint64_t frameId = 0;
    uint64_t writeTimestamp = 0;

    // For reinterpretations.
    std::unique_ptr<RenderTexture> dummyTexture; // stands for a missing palette
    std::vector<std::unique_ptr<FbReinterpretDescriptorSet>> descriptorSets;
    uint32_t descriptorSetsUsed = 0;

private:
    void forgetOldImages();
    void forgetTMEMWords(uint32_t start, uint32_t end);
};

} // namespace Ulvo
