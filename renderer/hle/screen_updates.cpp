/*
 * Hands the picture on the console's screen to the present queue when it is new or its pixels have
 * changed. Ticks come in through update, which records register changes and frame lengths in
 * viHistory; finished frames come in through frameEnded, which searches that history for the image
 * likely to be shown next. showsEarly decides which of the two calls show, so they don't both
 * present in the same mode. show fills the ring's current record and raises presentId, and
 * repeatPicture relies on that id to know that there is a previous record.
 */
#include "renderer/hle/screen_updates.hpp"

#include <algorithm>
#include <utility>

#include "renderer/common/console_memory.hpp"
#include "renderer/frame/present_queue.hpp"

#define XXH_INLINE_ALL
#include <xxhash.h>

namespace Ulvo {

void ScreenUpdates::update(const VideoInterface& vi, uint64_t workloadId) {
    if (!core.presentQueue) return;
    // Has to be asked before lastVI is overwritten, since the comparison is made against it.
    const bool isChanged = isChangedBy(vi);
    lastVI = vi;
    if (vi.isDisplaying() && isChanged) {
        viChangedTimer.measure();
        viHistory.pushRegisters(vi, vi.viewRectangle().x);
        // Adds the current update to the unchanged ones counted before it: after two unchanged
        // updates, a change records a length of 3.
        viHistory.pushFrameLength(std::exchange(updatesSinceChange, 0) + 1);
    } else if (vi.isDisplaying()) {
        ++updatesSinceChange;
    }
    if (!showsEarly()) show(vi, workloadId, isChanged); // otherwise the end of the frame has shown it
}

// The null test also protects frameEnded, which has no check of its own before it reaches show.
bool ScreenUpdates::showsEarly() const {
    return core.presentQueue && !core.presentQueue->showConsoleMemory &&
           core.enhancementConfig->presentationMode == PresentationMode::PresentEarly;
}

/// A picture that isn't new is only handed over if the game's processor has painted on it.
void ScreenUpdates::show(const VideoInterface& vi, uint64_t workloadId, bool isNew) {
    const bool isVisible = vi.isDisplaying();
    updateScreenTimer.start();
    PresentRecord& record = core.presentQueue->ring.current();
    record.image.reset();
    // Painting and byte changes are checked separately, so lastFramebufferHash is refreshed even
    // when an upload alone would justify the hand-over.
    record.isPainted = isVisible && uploadShownImage(vi, workloadId);
    const bool hasNewBytes = isVisible && copyShownBytes(vi, record.image);
    if (isNew || record.isPainted || hasNewBytes) {
        // Only reached from a tick that update has already counted, hence no extra 1 as there.
        if (!isNew && !record.isPainted) viHistory.pushFrameLength(std::exchange(updatesSinceChange, 0));
        record.vi = vi;
        record.selectedImage = selectedImage;
        record.repeat = false;
        record.presentId = ++presentId;
        record.workloadId = workloadId;
        core.presentQueue->handOver();
    }
    updateScreenTimer.end();
}

void ScreenUpdates::frameEnded(const WorkloadDrawData& frame, uint64_t workloadId) {
    // Done ahead of the early return, so the timer starts afresh with each frame in either mode.
    updateScreenTimer.pushHistory();
    updateScreenTimer.reset();
    if (!showsEarly()) return;

    // The first image from the end that was on the screen lately is the one that will be next.
    const auto& pairs = frame.framebufferPairs;
    std::vector<uint32_t> seen;
    // The test comes before the decrement, so three pairs are visited as 2, 1, 0 and an empty list
    // is skipped without the unsigned index wrapping.
    for (size_t i = pairs.size(); i-- > 0;) {
        const FramebufferPair& pair = pairs[i];
        if (std::ranges::count(seen, pair.colorAddress)) continue;
        // Noted before the blend check, so only the last pair drawn to an address is judged. If
        // that one fails, earlier pairs with the same address are passed over too.
        seen.push_back(pair.colorAddress);
        if (!pair.passesBlendRectCheck()) continue;
        const auto shows = [&](const VideoHistory::Entry& entry) {
            return entry.vi.framebufferAddress() == pair.colorAddress &&
                   entry.vi.viewRectangle().x == pair.colorWidth && entry.vi.pixelType() == pair.colorSiz;
        };
        const auto found = std::ranges::find_if(viHistory.entries, shows);
        // The registers come from the history, as the screen may not have turned to this image
        // yet. Passing true hands it over even if no pixels differ; without a match, nothing is
        // shown for this frame.
        if (found != viHistory.entries.end()) return show(VideoInterface(found->vi), workloadId, true);
    }
}

void ScreenUpdates::repeatPicture(uint64_t workloadId) {
    if (presentId == 0) return;
    PresentRecord& record = core.presentQueue->ring.previous();
    record.presentId = ++presentId;
    record.workloadId = workloadId;
    // Taken afresh so that a selection made since then applies, while the registers, the image and
    // isPainted stay as they were handed over.
    record.selectedImage = selectedImage;
    record.repeat = true;
    core.presentQueue->ring.repeatPrevious();
}

/// What the game's processor painted over an image that the GPU has.
bool ScreenUpdates::uploadShownImage(const VideoInterface& vi, uint64_t workloadId) {
    RamFramebuffer* image = state.resourceMaps.lookupIntKeyEntry(vi.framebufferAddress());
    if (!image || image->width != vi.viewRectangle().x || image->siz != vi.pixelType() ||
        !isInConsoleMemory(image->addressStart, image->byteSize))
        return false;
    const uint64_t hash = XXH3_64bits(state.rdram + image->addressStart, image->byteSize);
    if (hash == image->ramHash) return false;

    PaintedPixels& painted = core.sharedResources->paintedPixels;
    // Covers the upload, the execution and the add, which all use the shared painted pixels.
    const std::lock_guard lock(painted.mutex);
    const RenderWorkerExecution execution(core.framebufferGraphicsWorker);
    std::vector<FramebufferOperation> changes;
    std::vector<uint32_t> discarded;
    state.resourceMaps.uploadChangedFramebuffers(core.framebufferGraphicsWorker, {&image, 1}, painted.textures,
                                                 state.rdram, false, changes, discarded, *core.shaderLibrary);
    if (changes.empty()) return false;
    FramebufferOperations(core.framebufferGraphicsWorker, core.shaderLibrary, core.textureCache, &state.resourceMaps,
                          &state.renderTargetManager)
        .execute(changes, painted.textures, state.drawData().imageSnapshots, 0, state.frameCounter);
    // The changes go to the shared store under this workload's id; the present record itself only
    // carries the isPainted flag.
    painted.add(changes, workloadId);
    // Stored only after a completed upload, so a call that found no changes leaves the image to be
    // compared again.
    image->ramHash = hash;
    return true;
}

/// Whether the bytes on the screen aren't those that were there before.
bool ScreenUpdates::copyShownBytes(const VideoInterface& vi, RamSnapshotStore& copy) {
    const uint2 view = vi.viewRectangle();
    const uint32_t address = vi.framebufferAddress(), length = imageBytes(view.x, view.y, uint8_t(vi.pixelType()));
    // Leaving here keeps lastFramebufferHash, so the next readable picture is compared with the
    // last one that was hashed.
    if (vi.pixelType() < Size16Bit || length == 0 || !isInConsoleMemory(address, length)) return false;
    copy.append(0, address, state.rdram + address, length);
    const uint64_t hash = XXH3_64bits(state.rdram + address, length);
    // The exchange stores the new hash and yields the old one, so the same bytes count as new only
    // once in a row.
    return hash != std::exchange(lastFramebufferHash, hash);
}

} // namespace Ulvo
