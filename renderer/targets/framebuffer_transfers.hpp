/// What it takes to move the pixels of an image between console memory and the GPU: the buffers that its raw bytes lie
/// in, and copies of console memory as it was while the display list was processed.
#pragma once

#include "renderer/shaders/descriptor_sets.hpp"

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

namespace Ulvo {

class RenderWorker;
struct ShaderLibrary;

/// The GPU's copy of an image's bytes, in the console's own order. Everything is made when first needed.
struct TransferSlot {
    std::unique_ptr<RenderBuffer> buffer;
    std::unique_ptr<RenderBuffer> uploadBuffer;
    std::array<std::unique_ptr<RenderBufferFormattedView>, 4> views; // by pixel size code
    std::unique_ptr<FbChangesDescriptorSet> descriptorSet;
    uint32_t capacity = 0; // bytes

    void grow(RenderDevice* device, uint32_t bytes);
    RenderBufferFormattedView* viewFor(uint8_t siz);
};

/// Rows on their way from the GPU to console memory.
struct ReadbackRecord {
    std::unique_ptr<FbWriteDescriptorSet> descriptorSet;
    std::unique_ptr<RenderBuffer> buffer;
    uint32_t capacity = 0;           // bytes
    uint32_t offset = 0, length = 0; // of the rows in the image, bytes
};

/// Used by one thread at a time.
struct FramebufferTransfers {
    /// Once per frame. Keeps the newest bytes, so that the next upload is compared with them.
    void resetFrame();

    /// A slot that the current command list doesn't use yet, for `bytes` of the image. `keep` fills it with the newest
    /// bytes first.
    TransferSlot& takeSlot(RenderWorker* worker, uint32_t bytes, bool keep);

    /// Runs the worker's command list so far, and returns what its last upload counted.
    uint32_t readCounter(RenderWorker* worker);
    void clearCounter(RenderWorker* worker, const ShaderLibrary& shaders);

    // Counts the pixels that an upload changed; made with the first one.
    static constexpr RenderBufferStructuredView counterView{4, 0};
    std::unique_ptr<RenderBuffer> counterBuffer, counterReadback;
    std::unique_ptr<FbChangesCountClearDescriptorSet> counterSet;

    std::vector<TransferSlot> slots;
    uint32_t nextSlot = 0;

    std::vector<ReadbackRecord> readbacks;
    uint32_t readbackCount = 0;
    uint32_t readIndex = 0; // the next one to copy out
};

/// Areas of console memory as they were at certain points of a frame.
class RamSnapshotStore {
public:
    struct Entry {
        uint32_t key = 0; // when the copy was taken; only grows
        uint32_t address = 0;
        uint32_t offset = 0;
        uint32_t length = 0;
    };

    /// `data` is the address's place in console memory.
    void append(uint32_t key, uint32_t address, const uint8_t* data, uint32_t length);

    /// The last copy of what starts at the address, taken at the key or before; null when there is none.
    const Entry* find(uint32_t key, uint32_t address) const;

    /// Lies at the same place in a 32-bit word as in console memory, and the rest of its first and last word is there.
    std::span<const uint8_t> data(const Entry& entry) const { return {bytes.data() + entry.offset, entry.length}; }

    void reset();

private:
    std::vector<uint8_t> bytes;
    std::vector<Entry> entries;
};

} // namespace Ulvo
