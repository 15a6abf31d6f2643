/*
 * Manages the buffers for moving pixels to and from the GPU, a counter that shaders raise, and
 * copies of memory ranges. takeSlot() gives out one buffer after another within a frame, and
 * resetFrame() carries the newest over to the next. The counter has to be cleared before it is
 * read, because clearCounter() also creates its buffers. Snapshots are appended to one run of
 * bytes and looked up by key and address.
 */
#include "renderer/targets/framebuffer_transfers.hpp"

#include "renderer/gpu/render_worker.hpp"
#include "renderer/shaders/shader_library.hpp"

#include <algorithm>
#include <cstring>
#include <utility>

namespace Ulvo {

// Contents are lost when the buffer is replaced. The size is rounded up to whole words, so 5 bytes
// become 8, which the 32-bit view needs.
void TransferSlot::grow(RenderDevice* device, uint32_t bytes) {
    if (capacity >= bytes) return;
    bytes = (bytes + 3) & ~3u;
    const TransferSlot old = std::exchange(*this, {}); // its views go before their buffer
    buffer = device->createBuffer(
        {.size = bytes,
         .heapType = RenderHeapType::DEFAULT,
         .flags = RenderBufferFlags::STORAGE | RenderBufferFlags::FORMATTED | RenderBufferFlags::UNORDERED_ACCESS});
    capacity = bytes;
}

// Views are made on first use and go with their buffer when the slot grows, so grow() must have
// run before. Sizes 0 and 1 are both read as bytes.
RenderBufferFormattedView* TransferSlot::viewFor(uint8_t siz) {
    constexpr RenderFormat formats[] = {RenderFormat::R8_UINT, RenderFormat::R8_UINT, RenderFormat::R16_UINT,
                                        RenderFormat::R32_UINT};
    std::unique_ptr<RenderBufferFormattedView>& view = views[siz & 3];
    if (!view) view = buffer->createBufferFormattedView(formats[siz & 3]);
    return view.get();
}

// The newest slot moves to the front, where the next frame's first takeSlot() can copy from it.
// With three slots taken, the first and third change places and the other two are free again.
void FramebufferTransfers::resetFrame() {
    if (nextSlot > 1) {
        std::swap(slots[0], slots[nextSlot - 1]);
        nextSlot = 1;
    }
    readbackCount = readIndex = 0;
}

TransferSlot& FramebufferTransfers::takeSlot(RenderWorker* worker, uint32_t bytes, bool keep) {
    if (nextSlot == slots.size()) slots.emplace_back();
    TransferSlot& slot = slots[nextSlot];
    if (keep && nextSlot > 0) {
        const TransferSlot& newest = slots[nextSlot - 1];
        // The slot must hold all of the newest one, whose full capacity is copied: asked for 4096
        // bytes after a slot of 8192, it gets at least 8192.
        slot.grow(worker->device, std::max(bytes, newest.capacity));
        const RenderBufferBarrier barriers[] = {{newest.buffer.get(), RenderBufferAccess::READ},
                                                {slot.buffer.get(), RenderBufferAccess::WRITE}};
        worker->commandList->barriers(RenderBarrierStages::COPY, barriers, 2, nullptr, 0);
        worker->commandList->copyBufferRegion({slot.buffer.get()}, {newest.buffer.get()}, newest.capacity);
    } else {
        slot.grow(worker->device, bytes);
    }
    ++nextSlot;
    return slot;
}

void FramebufferTransfers::clearCounter(RenderWorker* worker, const ShaderLibrary& shaders) {
    if (!counterBuffer) {
        counterBuffer =
            worker->device->createBuffer({.size = 4,
                                          .heapType = RenderHeapType::DEFAULT,
                                          .flags = RenderBufferFlags::STORAGE | RenderBufferFlags::UNORDERED_ACCESS});
        counterReadback = worker->device->createBuffer({.size = 4, .heapType = RenderHeapType::READBACK});
        counterSet = std::make_unique<FbChangesCountClearDescriptorSet>(worker->device);
        counterSet->descriptorSet->setBuffer(counterSet->gOutputCount, counterBuffer.get(), 4, &counterView);
    }
    RenderCommandList& commands = *worker->commandList;
    const RenderBufferBarrier written{counterBuffer.get(), RenderBufferAccess::READ | RenderBufferAccess::WRITE};
    // Earlier counting has to finish before the clear, and the barrier after the dispatch lets
    // later shaders see the zero.
    commands.barriers(RenderBarrierStages::COMPUTE, written);
    commands.setPipeline(shaders.fbChangesCountClear.pipeline.get());
    commands.setComputePipelineLayout(shaders.fbChangesCountClear.pipelineLayout.get());
    commands.setComputeDescriptorSet(counterSet->descriptorSet.get(), 0);
    commands.dispatch(1, 1, 1);
    commands.barriers(RenderBarrierStages::COMPUTE, written);
}

// Stalls until the GPU has done everything recorded so far. Recording then starts afresh, so
// pipelines and descriptor sets must be bound again afterwards.
uint32_t FramebufferTransfers::readCounter(RenderWorker* worker) {
    RenderCommandList& commands = *worker->commandList;
    const RenderBufferBarrier copied[] = {{counterBuffer.get(), RenderBufferAccess::READ},
                                          {counterReadback.get(), RenderBufferAccess::WRITE}};
    commands.barriers(RenderBarrierStages::COPY, copied, 2, nullptr, 0);
    commands.copyBufferRegion({counterReadback.get()}, {counterBuffer.get()}, 4);
    commands.barriers(RenderBarrierStages::COPY, RenderBufferBarrier{counterReadback.get(), RenderBufferAccess::READ});
    commands.end();
    worker->execute();
    worker->wait();
    commands.begin();

    uint32_t count = 0;
    const RenderRange whole{0, sizeof count}, nothing{};
    // The count stays 0 if the buffer can't be mapped.
    if (const void* const counted = counterReadback->map(0, &whole)) std::memcpy(&count, counted, sizeof count);
    counterReadback->unmap(0, &nothing);
    return count;
}

void RamSnapshotStore::append(uint32_t key, uint32_t address, const uint8_t* data, uint32_t length) {
    // The host's order mixes the bytes of a word, so only whole words mean anything.
    const uint32_t lead = address & 3;
    const uint32_t offset = uint32_t(bytes.size());
    // Bytes around the range are copied too and must be readable. For address 0x1002 and length 5,
    // lead is 2 and 8 bytes are copied from data - 2. The entry's offset then points 2 bytes into
    // them, keeping the address's place within its word.
    const uint8_t* const first = data - lead;
    bytes.insert(bytes.end(), first, first + ((lead + length + 3) & ~3u));
    entries.push_back({key, address, offset + lead, length});
}

// Searches from the latest entry back and takes the first whose key isn't above the one given:
// after keys 3, 7 and 9, asking for 8 finds 7. This relies on keys being appended in rising order.
// The address must be the start of a range, not just lie within it.
const RamSnapshotStore::Entry* RamSnapshotStore::find(uint32_t key, uint32_t address) const {
    const auto found = std::find_if(entries.rbegin(), entries.rend(),
                                    [&](const Entry& entry) { return entry.address == address && entry.key <= key; });
    return found == entries.rend() ? nullptr : &*found;
}

// Both go together, since entries hold offsets into the bytes. Pointers from find() are invalid
// afterwards.
void RamSnapshotStore::reset() {
    bytes.clear();
    entries.clear();
}

} // namespace Ulvo
