/*
 * Moves the rows of an image between console memory and the GPU and counts how it was drawn. On
 * the way in, rows from a snapshot are byte-swapped into an upload buffer, copied to their place
 * in a slot that holds the image's raw bytes, and decoded by a compute shader into a texture. On
 * the way out, a shader encodes a render target into the newest slot, and the rows are copied to a
 * readback buffer. Once the GPU has run, writeRowsToRam takes the readbacks in the order they were
 * recorded.
 */
#include "renderer/targets/ram_framebuffer.hpp"

#include "renderer/common/tile_descriptor.hpp"
#include "renderer/gpu/render_worker.hpp"
#include "renderer/targets/framebuffer_texture_pool.hpp"
#include "renderer/targets/render_target.hpp"

#include <algorithm>
#include <cstring>
#include <utility>

namespace Ulvo {

void RamFramebuffer::resetModifiedRect() {
    modifiedBy = ImageUsage::None;
    modifiedRect.makeNull();
}

void RamFramebuffer::clearChangeFlags() { widthChanged = sizChanged = overwritten = false; }

void RamFramebuffer::addCounters(const std::array<uint32_t, 4>& counters) {
    // The old counts stay until new ones arrive, so mostUsedDitherMode still has an answer for a
    // frame without draws.
    if (std::exchange(countersAreOld, false)) drawCounters = {};
    for (size_t i = 0; i < counters.size(); ++i) drawCounters[i] += counters[i];
}

// Of equal counts the first wins: {0, 5, 5, 1} gives 1, and no draws at all give 0.
uint32_t RamFramebuffer::mostUsedDitherMode() const {
    return uint32_t(std::ranges::max_element(drawCounters) - drawCounters.begin());
}

uint32_t RamFramebuffer::pixelRowBytes(uint32_t rowWidth) const { return siz == 0 ? 0 : imageRowBytes(rowWidth); }

// Console memory keeps 32-bit words in the host's order, the GPU gets the console's.

static void swapWords(uint8_t* to, const uint8_t* from, size_t bytes) {
    // Goes by whole words, so `bytes` must be a multiple of 4. Copying through memcpy lets either
    // side be unaligned.
    for (size_t i = 0; i < bytes; i += 4) {
        uint32_t word;
        std::memcpy(&word, from + i, 4);
        word = __builtin_bswap32(word);
        std::memcpy(to + i, &word, 4);
    }
}

// Single bytes go to their address with the low two bits flipped, up to the first word boundary
// and after the last; the words between are swapped whole. Of six bytes for a place ending in 3,
// the first goes to the address ending in 0, four follow as a word, and the last goes to offset 3
// of the word after.
static void writeConsoleBytes(uint8_t* place, const uint8_t* bytes, size_t length) {
    const auto writeByte = [&] {
        *reinterpret_cast<uint8_t*>(uintptr_t(place++) ^ 3) = *bytes++;
        --length;
    };
    while (length > 0 && (uintptr_t(place) & 3)) writeByte();
    const size_t whole = length & ~size_t(3);
    swapWords(place, bytes, whole);
    place += whole;
    bytes += whole;
    length -= whole;
    while (length > 0) writeByte();
}

FramebufferTexture* RamFramebuffer::copyRowsFromRam(RenderWorker* worker, const RamSnapshotStore& store,
                                                    FramebufferTexturePool& pool, ImageUsage usage, uint8_t pixelFormat,
                                                    uint32_t key, uint32_t firstRow, uint32_t rowCount,
                                                    const ShaderLibrary& shaders) {
    const uint32_t rowBytes = pixelRowBytes(width);
    const RamSnapshotStore::Entry* const entry = store.find(key, addressStart + firstRow * rowBytes);
    if (!entry || entry->length < rowBytes || rowBytes == 0 || rowCount == 0) return nullptr;
    // With rows of 640 bytes, a copy of 2000 bytes gives 3 rows; the part of the fourth is
    // dropped.
    rowCount = std::min(rowCount, entry->length / rowBytes);
    FramebufferTexture& texture = pool.get(worker, usage == ImageUsage::Depth, width, rowCount, shaders.usesHDR);
    if (!texture.isValid()) return nullptr;
    copyRowsToTexture(worker, texture, store.data(*entry), firstRow, rowCount, pixelFormat, true, shaders);
    return &texture;
}

static void dispatch(RenderCommandList& commands, const ShaderRecord& shader, const FbCommonCB& constants,
                     RenderDescriptorSet* set0, RenderDescriptorSet* set1) {
    commands.setPipeline(shader.pipeline.get());
    commands.setComputePipelineLayout(shader.pipelineLayout.get());
    commands.setComputeDescriptorSet(set0, 0);
    commands.setComputeDescriptorSet(set1, 1);
    commands.setComputePushConstants(0, &constants);
    // Groups cover 8 by 8 pixels, so sizes round up: 320 by 3 pixels take 40 by 1 groups.
    commands.dispatch((constants.resolution.x + 7) / 8, (constants.resolution.y + 7) / 8, 1);
}

uint32_t RamFramebuffer::copyRowsToTexture(RenderWorker* worker, FramebufferTexture& texture,
                                           std::span<const uint8_t> rows, uint32_t firstRow, uint32_t rowCount,
                                           uint8_t pixelFormat, bool isFirst, const ShaderLibrary& shaders) {
    const uint32_t rowBytes = pixelRowBytes(width);
    // The texture learns its row count even when it is 0, so that RenderTarget::drawTextureFitted
    // draws no rows left from earlier use.
    rowCount = texture.rows = rowBytes == 0 ? 0 : std::min(rowCount, uint32_t(rows.size() / rowBytes));
    if (rowCount == 0) return 0;
    const uint32_t offset = firstRow * rowBytes, length = rowCount * rowBytes;

    // A slot holds the image from its first byte, so the rows keep their offset in it. When the
    // upload starts below the top or is an update, the other bytes have to come from the newest
    // slot.
    TransferSlot& slot = transfers.takeSlot(worker, offset + length, firstRow > 0 || !isFirst);
    // The slot just taken counts in nextSlot, so a comparison needs a second one before it.
    // Without that, all pixels count as changed.
    const bool compares = !isFirst && transfers.nextSlot > 1;

    const uint32_t lead = uintptr_t(rows.data()) & 3;
    if (!slot.uploadBuffer) {
        slot.uploadBuffer =
            worker->device->createBuffer({.size = slot.capacity + 4, .heapType = RenderHeapType::UPLOAD});
    }
    // Swapping needs whole words, so it starts `lead` bytes early and rounds the end up: with a
    // lead of 2 and 5 bytes, 8 are swapped. The rows then begin at `lead` in the buffer, where the
    // copy below picks them up.
    swapWords(static_cast<uint8_t*>(slot.uploadBuffer->map()), rows.data() - lead, (lead + length + 3) & ~3u);
    slot.uploadBuffer->unmap();

    RenderCommandList& commands = *worker->commandList;
    commands.barriers(RenderBarrierStages::COPY, RenderBufferBarrier{slot.buffer.get(), RenderBufferAccess::WRITE});
    commands.copyBufferRegion({slot.buffer.get(), offset}, {slot.uploadBuffer.get(), lead}, length);

    if (!slot.descriptorSet) slot.descriptorSet = std::make_unique<FbChangesDescriptorSet>(worker->device);
    const FbChangesDescriptorSet& inputs = *slot.descriptorSet;
    inputs.descriptorSet->setBuffer(inputs.gNewInput, slot.buffer.get(), 0, nullptr, slot.viewFor(siz));
    RenderBufferBarrier read[] = {{slot.buffer.get(), RenderBufferAccess::READ}, {nullptr, RenderBufferAccess::READ}};
    // Drivers read the whole set, also where the shader doesn't, and the buffer of the last comparison may be gone.
    TransferSlot& last = compares ? transfers.slots[transfers.nextSlot - 2] : slot;
    inputs.descriptorSet->setBuffer(inputs.gCurInput, last.buffer.get(), 0, nullptr, last.viewFor(siz));
    if (compares) {
        transfers.clearCounter(worker, shaders);
        read[1].buffer = last.buffer.get();
        inputs.descriptorSet->setBuffer(inputs.gOutputCount, transfers.counterBuffer.get(), 4,
                                        &FramebufferTransfers::counterView);
    }

    RenderTextureBarrier textures[] = {{texture.valueTexture.get(), RenderTextureLayout::GENERAL},
                                       {texture.formatTexture.get(), RenderTextureLayout::GENERAL}};
    commands.barriers(RenderBarrierStages::COMPUTE, read, compares ? 2 : 1, textures, 2);
    dispatch(commands, compares ? shaders.fbChangesDecodeDiff : shaders.fbChangesDecodeAll,
             {.offset = {0, firstRow},
              .resolution = {width, rowCount},
              .fmt = pixelFormat,
              .siz = siz,
              .usesHDR = shaders.usesHDR},
             inputs.descriptorSet.get(), texture.writeSet->descriptorSet.get());
    for (RenderTextureBarrier& barrier : textures) barrier.layout = RenderTextureLayout::SHADER_READ;
    commands.barriers(RenderBarrierStages::GRAPHICS | RenderBarrierStages::COMPUTE, nullptr, 0, textures, 2);
    // The count exists only after the decoding has run, so this has to stay the last step.
    return compares ? transfers.readCounter(worker) : width * rowCount;
}

void RamFramebuffer::readRowsFromTarget(RenderWorker* worker, RenderTarget& target, uint32_t rowWidth,
                                        uint32_t firstRow, uint32_t endRow, uint8_t pixelFormat, uint32_t ditherSeed,
                                        const ShaderLibrary& shaders) {
    // Each call takes a record, even one without rows, because writeRowsToRam pairs its calls with
    // these by order alone.
    if (transfers.readbackCount == transfers.readbacks.size()) transfers.readbacks.emplace_back();
    ReadbackRecord& record = transfers.readbacks[transfers.readbackCount++];
    const uint32_t rowBytes = pixelRowBytes(rowWidth);
    record.offset = firstRow * rowBytes;
    record.length = endRow > firstRow && !target.isEmpty() ? (endRow - firstRow) * rowBytes : 0;
    if (record.length == 0) return;

    RenderDevice* const device = worker->device;
    const uint32_t end = record.offset + record.length;
    // Writing into the newest slot keeps it equal to what console memory is about to hold, so the
    // next upload is compared with the drawn rows. Another slot is taken only when the rows don't
    // fit, with the newest bytes carried over.
    TransferSlot& slot = transfers.nextSlot > 0 && transfers.slots[transfers.nextSlot - 1].capacity >= end
                             ? transfers.slots[transfers.nextSlot - 1]
                             : transfers.takeSlot(worker, end, true);
    if (record.capacity < record.length) {
        record.buffer = device->createBuffer({.size = record.length, .heapType = RenderHeapType::READBACK});
        record.capacity = record.length;
    }
    if (!record.descriptorSet) record.descriptorSet = std::make_unique<FbWriteDescriptorSet>(device);
    record.descriptorSet->descriptorSet->setBuffer(record.descriptorSet->gOutput, slot.buffer.get(), 0, nullptr,
                                                   slot.viewFor(siz));

    target.resolve(worker, shaders);
    if (!target.ramCopyDescriptorSet) {
        target.ramCopyDescriptorSet = std::make_unique<FbWriteInputDescriptorSet>(device);
        target.ramCopyDescriptorSet->descriptorSet->setTexture(
            target.ramCopyDescriptorSet->gInput, target.getReadTexture(), RenderTextureLayout::SHADER_READ,
            target.getReadTextureView());
    }

    RenderCommandList& commands = *worker->commandList;
    const RenderBufferBarrier written{slot.buffer.get(), RenderBufferAccess::WRITE};
    const RenderTextureBarrier source{target.getReadTexture(), RenderTextureLayout::SHADER_READ};
    commands.barriers(RenderBarrierStages::COMPUTE, &written, 1, &source, 1);
    // Depth targets have no resolved texture, so with several samples the shader has to read them
    // itself.
    const ShaderRecord& shader = pixelFormat != FormatDepth              ? shaders.fbWriteColor
                                 : target.multisampling.sampleCount >= 2 ? shaders.fbWriteDepthMS
                                                                         : shaders.fbWriteDepth;
    dispatch(commands, shader,
             {.offset = {0, firstRow},
              .resolution = {rowWidth, endRow - firstRow},
              .fmt = pixelFormat,
              .siz = siz,
              .ditherPattern = mostUsedDitherMode(),
              .ditherRandomSeed = ditherSeed,
              .usesHDR = shaders.usesHDR},
             record.descriptorSet->descriptorSet.get(), target.ramCopyDescriptorSet->descriptorSet.get());

    const RenderBufferBarrier copied[] = {{slot.buffer.get(), RenderBufferAccess::READ},
                                          {record.buffer.get(), RenderBufferAccess::WRITE}};
    commands.barriers(RenderBarrierStages::COPY, copied, 2, nullptr, 0);
    // The readback buffer holds only these rows: row 10 at 640 bytes each is read from 6400 in the
    // slot and lands at 0.
    commands.copyBufferRegion({record.buffer.get()}, {slot.buffer.get(), record.offset}, record.length);
    commands.barriers(RenderBarrierStages::COPY, RenderBufferBarrier{record.buffer.get(), RenderBufferAccess::READ});
}

void RamFramebuffer::writeRowsToRam(uint8_t* image) {
    // Moves on for empty records too, to stay in step with readRowsFromTarget.
    ReadbackRecord& record = transfers.readbacks[transfers.readIndex++];
    if (record.length == 0) return;
    const RenderRange rows{0, record.length}, nothing{};
    const void* const mapped = record.buffer->map(0, &rows);
    if (!mapped) return;
    writeConsoleBytes(image + record.offset, static_cast<const uint8_t*>(mapped), record.length);
    // The empty range says that the processor wrote nothing into the buffer.
    record.buffer->unmap(0, &nothing);
}

} // namespace Ulvo
