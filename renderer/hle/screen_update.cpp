/// When the picture on the console's screen changes, it is handed to the present thread.
#define XXH_INLINE_ALL
#include <xxhash.h>

#include "renderer/common/console_memory.hpp"
#include "renderer/frame/present_queue.hpp"
#include "renderer/frame/workload_queue.hpp"
#include "renderer/hle/state.hpp"

namespace Ulvo {

// With fromFrameSubmission false, the registers are compared with lastVI and then stored there. A
// submission leaves lastVI alone, so the next ordinary update still notices that the screen has
// turned to another image.
void State::updateScreen(const VideoInterface& vi, bool fromFrameSubmission) {
    if (!core.presentQueue) return;
    const bool visible = vi.isDisplaying();
    bool viChanged = false;
    if (!fromFrameSubmission) {
        viChanged = vi.differs(lastVI);
        lastVI = vi;
        if (visible && viChanged) {
            viChangedTimer.measure();
            viHistory.pushRegisters(vi, vi.viewRectangle().x);
            // The counter holds the unchanged updates since it was last reset, and this one is
            // added: two unchanged updates followed by a change give a length of 3.
            viHistory.pushFrameLength(std::exchange(viUpdatesSinceChange, 0) + 1);
        } else if (visible) {
            ++viUpdatesSinceChange;
        }
        if (presentsEarly()) return; // the frame's submission has shown it
    }

    updateScreenTimer.start();
    PresentRecord& record = core.presentQueue->ring.current();
    // The slot stays current until the ring advances, so it can still hold what an update that
    // handed nothing over has left in it.
    record.image.reset();
    record.framebufferChanges.clear();
    // Both checks run before the condition below instead of inside it. With a short-circuit there,
    // an upload would keep lastFramebufferHash from being brought up to date.
    const bool uploaded = visible && uploadShownImage(vi, record.framebufferChanges);
    const bool bytesChanged = visible && copyShownBytes(vi, record.image);
    if (fromFrameSubmission || viChanged || uploaded || bytesChanged) {
        record.vi = vi;
        record.repeat = false;
        record.presentId = ++presentId;
        record.workloadId = workloadId;
        core.presentQueue->ring.advance();
        // New bytes alone also end a frame length. This update was already counted above, so
        // nothing is added: if the bytes change on the second unchanged update, the length is 2.
        if (!fromFrameSubmission && !viChanged && !uploaded)
            viHistory.pushFrameLength(std::exchange(viUpdatesSinceChange, 0));
    }
    updateScreenTimer.end();
}

// The workload goes first because the present record takes over its new id. With workloadId 7 and
// presentId 12, the workload becomes 8 and keeps present 12, then the present becomes 13 and
// refers to workload 8.
void State::repeatFrame() {
    if (workloadId > 0) {
        WorkloadRecord& workload = core.workloadQueue->ring.previous();
        workload.workloadId = ++workloadId;
        workload.presentId = presentId;
        workload.paused = true;
        core.workloadQueue->ring.repeatPrevious();
    }
    if (presentId > 0) {
        PresentRecord& present = core.presentQueue->ring.previous();
        present.presentId = ++presentId;
        present.workloadId = workloadId;
        present.repeat = true;
        core.presentQueue->ring.repeatPrevious();
    }
}

/// What the game's processor drew over an image that the GPU has.
bool State::uploadShownImage(const VideoInterface& vi, std::vector<FramebufferOperation>& changes) {
    RamFramebuffer* image = resourceMaps.lookupIntKeyEntry(vi.framebufferAddress());
    // Width and pixel size must match the registers, or the screen would read the same memory as a
    // different picture. The range check has to precede the hash, which reads the image's whole
    // span of rdram.
    if (!image || image->width != vi.viewRectangle().x || image->siz != vi.pixelType() ||
        !isInConsoleMemory(image->addressStart, image->byteSize))
        return false;
    const uint64_t hash = XXH3_64bits(rdram + image->addressStart, image->byteSize);
    if (hash == image->ramHash) return false;

    PresentQueue& queue = *core.presentQueue;
    // Held until the return, since the upload and the execution below both work with
    // changeTextures.
    const std::lock_guard lock(queue.changesMutex);
    const RenderWorkerExecution execution(core.framebufferGraphicsWorker);
    std::vector<uint32_t> discarded;
    resourceMaps.uploadChangedFramebuffers(core.framebufferGraphicsWorker, {&image, 1}, queue.changeTextures, rdram,
                                           false, changes, discarded, *core.shaderLibrary);
    // ramHash keeps its old value here, so the next call compares and tries again.
    if (changes.empty()) return false;
    FramebufferOperations(core.framebufferGraphicsWorker, core.shaderLibrary, core.textureCache, &resourceMaps,
                          &renderTargetManager)
        .execute(changes, queue.changeTextures, recording->imageSnapshots, 0, frameCounter);
    image->ramHash = hash;
    return true;
}

/// Whether the bytes on the screen aren't those that were there before.
bool State::copyShownBytes(const VideoInterface& vi, RamSnapshotStore& copy) {
    const uint2 view = vi.viewRectangle();
    const uint32_t address = vi.framebufferAddress(), length = imageBytes(view.x, view.y, uint8_t(vi.pixelType()));
    if (vi.pixelType() < Size16Bit || length == 0 || !isInConsoleMemory(address, length)) return false;
    // Appended before the comparison, because the record may be handed over for another reason
    // even if these bytes are the same.
    copy.append(0, address, rdram + address, length);
    const uint64_t hash = XXH3_64bits(rdram + address, length);
    return hash != std::exchange(lastFramebufferHash, hash);
}

} // namespace Ulvo
