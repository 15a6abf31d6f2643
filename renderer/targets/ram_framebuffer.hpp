/// A colour or depth image in console memory that the renderer knows, with its road to the GPU and back.
#pragma once

#include "renderer/common/fixed_rect.hpp"
#include "renderer/targets/framebuffer_transfers.hpp"
#include "renderer/targets/image_usage.hpp"

#include <array>
#include <cstdint>
#include <span>

namespace Ulvo {

class FramebufferTexturePool;
class RenderTarget;
class RenderWorker;
struct ShaderLibrary;
struct FramebufferTexture;

/// Bytes of an image whose pixel size code is `siz` (0 for 4 bits, 3 for 32).
constexpr uint32_t imageBytes(uint32_t width, uint32_t rows, uint8_t siz) { return rows * (width << siz >> 1); }

struct AddressRange {
    uint32_t start = 0, end = 0; // one past the last byte

    bool contains(uint32_t a, uint32_t b) const { return start <= a && end >= b; }
    bool overlaps(uint32_t a, uint32_t b) const { return a < end && start < b; }
};

struct RamFramebuffer {
    uint32_t addressStart = 0, addressEnd = 0;
    uint8_t siz = 0;
    uint32_t width = 0;
    uint32_t height = 0;     // rows in use
    uint32_t maxHeight = 0;  // most rows asked for in this frame
    uint32_t copiedRows = 0; // from the top, that its render target has from console memory

    FramebufferTransfers transfers;

    FixedRect modifiedRect;                   // what the GPU drew since the image was last converted
    ImageUsage modifiedBy = ImageUsage::None; // what it drew it as
    uint8_t format = 0;                       // of the last draws; FormatDepth marks a depth image
    uint64_t writeTimestamp = 0;              // 0: never written
    uint32_t cpuChangedBytes = 0;             // by the processor, less what was drawn since
    uint32_t byteSize = 0;                    // most bytes that any draws covered
    uint64_t ramHash = 0;                     // of its bytes in console memory, when last looked at
    std::array<uint32_t, 4> drawCounters{};   // draw calls by RGB dither mode, of the last frame that drew into it
    bool countersAreOld = false;              // the next draws begin anew

    bool widthChanged = false, sizChanged = false;
    bool overwritten = false; // another image was drawn over a part of it
    bool displayed = false;
    bool isDepth = false;

    AddressRange range() const { return {addressStart, addressEnd}; }
    uint32_t imageRowBytes(uint32_t width) const { return imageBytes(width, 1, siz); }

    void resetModifiedRect();
    bool isModifiedByOther(ImageUsage usage) const { return modifiedBy != ImageUsage::None && modifiedBy != usage; }
    void clearChangeFlags();
    void addCounters(const std::array<uint32_t, 4>& counters);
    uint32_t mostUsedDitherMode() const;

    // All but the last one record into the worker's command list.

    /// Brings rows to the GPU as they were at the key, fewer when fewer are known. Null when none are.
    FramebufferTexture* copyRowsFromRam(RenderWorker* worker, const RamSnapshotStore& store,
                                        FramebufferTexturePool& pool, ImageUsage usage, uint8_t format, uint32_t key,
                                        uint32_t firstRow, uint32_t rowCount, const ShaderLibrary& shaders);

    /// Brings rows to the GPU that lie at `rows` as they do in console memory (see RamSnapshotStore::data), and returns
    /// how many of their pixels the texture then marks as changed. Unless `isFirst` is set, those are only the ones
    /// that differ from the bytes that the GPU has; counting them takes until the GPU is done with the command list so
    /// far.
    uint32_t copyRowsToTexture(RenderWorker* worker, FramebufferTexture& texture, std::span<const uint8_t> rows,
                               uint32_t firstRow, uint32_t rowCount, uint8_t format, bool isFirst,
                               const ShaderLibrary& shaders);

    /// Turns rows of a target at the console's own resolution back into the console's pixels. Images that are dithered
    /// with noise get another one for another seed.
    void readRowsFromTarget(RenderWorker* worker, RenderTarget& target, uint32_t width, uint32_t firstRow,
                            uint32_t endRow, uint8_t format, uint32_t ditherSeed, const ShaderLibrary& shaders);

    /// Puts the rows of the next readRowsFromTarget into console memory, where `image` is the first byte's place. The
    /// command list must have run.
    void writeRowsToRam(uint8_t* image);

private:
    /// 0 for 4-bit images: nothing draws them.
    uint32_t pixelRowBytes(uint32_t rowWidth) const;
};

} // namespace Ulvo
