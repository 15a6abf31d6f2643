/*
 * Takes records off the ring on a thread of its own, draws each one's picture into a swap chain
 * texture and presents it. Frames between the game's come first, while the record's own workload
 * may still be drawn; then painted pixels go into the images, and the record is shown unless it is
 * late or a frame before stood for it. A texture passes from `acquireTexture` through
 * `drawPicture` to `present`. When the swap chain fails at either end, `swapChainValid` turns
 * false and `takeRecord` resizes it before the next record.
 */
#include "renderer/frame/present_queue.hpp"

#include "renderer/common/threads.hpp"

#include <SDL_video.h>

#include <algorithm>

namespace Ulvo {

// The thread is declared as the last member, so what it uses has been constructed by the time it
// starts.
PresentQueue::PresentQueue(const PresentQueueBindings& b)
    : bindings(b),
      paintingOperations(b.worker, b.shaders, b.textureCache, &b.sharedResources->resourceMaps,
                         &b.sharedResources->renderTargetManager),
      acquireSemaphore(b.device->createCommandSemaphore()),
      thread(&PresentQueue::threadLoop, this) {}

PresentQueue::~PresentQueue() {
    stop();
    thread.join();
    const RenderWorkerExecution afterTheLastPresent(bindings.worker); // which still waits for a semaphore
}

// When the ring is full, the newest record takes the place of the one before. With slots 0 to 2
// unreleased and slot 3 just filled, slots 3 and 2 swap: the newest now waits in slot 2, and
// `current()` is the older one. Nobody will show that, so its id is published here for those who
// wait for it.
void PresentQueue::handOver() {
    if (ring.advanceOrReplace()) bindings.sharedResources->shownPresents.publish(ring.current().presentId);
}

// Stopping the ring wakes a thread that waits in `take`. It doesn't end a wait for
// `drawnWorkloads`, so the join in the destructor lasts until somebody else does.
void PresentQueue::stop() {
    running = false;
    ring.stop();
}

void PresentQueue::threadLoop() {
    setCurrentThreadName("Ulvo Present");
    while (PresentRecord* const record = takeRecord()) {
        const std::lock_guard lock(presentMutex);
        SharedResources& shared = *bindings.sharedResources;
        const Settings settings = readSettings();
        // A frame that had to wait for the display while newer ones came isn't worth showing. One that is still being
        // drawn is: there are always newer ones when the GPU is slower than the game.
        const bool isLate = ring.hasMore() && shared.drawnWorkloads.hasReached(record->workloadId);
        const bool isShown = showFramesBetween(*record, settings);
        shared.drawnWorkloads.waitFor(record->workloadId);
        // The wait also returns when `drawnWorkloads` was stopped, and then the frame may not have
        // been drawn.
        if (!running) break;
        shared.framesBetween.skip();
        // Done for late records too: the next frame is drawn over these images whether or not this
        // one was shown.
        applyPaintedPixels(record->workloadId);
        if (!isShown && !isLate && !bindings.swapChain->isEmpty()) show(*record, settings);
        // `show` has published this already, which does no harm as only a higher id counts.
        // Records that weren't shown need it, or others would go on waiting for them.
        shared.shownPresents.publish(record->presentId);
        // A repeated record was released when it was first handled. Releasing it twice would give
        // a slot that is still in use to the thread that fills them.
        if (!record->repeat) ring.release();
    }
}

void PresentQueue::applyPaintedPixels(uint64_t workloadId) {
    SharedResources& shared = *bindings.sharedResources;
    // Asked before locking, so that a frame without painted pixels doesn't wait for the render
    // targets. The order of locks is `renderTargetMutex` first, then the mutex within the painted
    // pixels.
    if (!shared.paintedPixels.has(workloadId)) return;
    const std::lock_guard lock(shared.renderTargetMutex);
    shared.paintedPixels.apply(workloadId, paintingOperations, bindings.worker);
}

/// Asking for the window's size can take a millisecond, and the display gives its textures when it likes. So that is
/// done while there is nothing to show.
PresentRecord* PresentQueue::takeRecord() {
    // A texture that a late record left unused is kept for the next one, and the swap chain isn't
    // resized while one is held.
    if (!nextTexture) {
        {
            const std::lock_guard lock(presentMutex);
            fitSwapChain();
            updateDisplayRate();
        }
        // Outside `presentMutex`, because the display may take its time and `waitForIdle` would
        // have to wait along with it.
        acquireTexture();
    }
    return ring.take();
}

/// With several displays NVIDIA's driver can't be relied on to wait for the right one.
static bool canWaitForDisplay(const RenderDevice& device) {
    constexpr uint32_t nvidia = 0x10DE;
    return device.getCapabilities().presentWait &&
           (device.getDescription().vendor != nvidia || SDL_GetNumVideoDisplays() < 2);
}

void PresentQueue::fitSwapChain() {
    RenderSwapChain& swapChain = *bindings.swapChain;
    if (swapChainValid && !swapChain.needsResize()) return;
    // The framebuffers refer to textures that a resize replaces, so they go first. `drawPicture`
    // makes new ones when it finds none.
    swapChainFramebuffers.clear();
    swapChainValid = swapChain.resize();
    if (swapChainValid) bindings.sharedResources->setSwapChainSize(swapChain.getWidth(), swapChain.getHeight());
}

void PresentQueue::updateDisplayRate() {
    const uint32_t display = bindings.displayRate(), measured = bindings.swapChain->getRefreshRate();
    SharedResources& shared = *bindings.sharedResources;
    const std::lock_guard lock(shared.configurationMutex);
    // The lower of the two rates if both are known, else the known one: 144 measured on a display
    // of 60 gives 60, and 0 measured gives the display's 60. It is 0 if neither is known.
    shared.swapChainRate = measured ? std::min(measured, display ? display : measured) : display;
}

// Copied once for each record, so that a change made meanwhile can't mix old and new settings
// within one picture.
PresentQueue::Settings PresentQueue::readSettings() {
    SharedResources& shared = *bindings.sharedResources;
    const std::lock_guard lock(shared.configurationMutex);
    return {shared.enhancementConfig.presentationMode, shared.userConfig.filtering, shared.userConfig.crop,
            shared.targetRate};
}

// The address alone doesn't identify an image, as its memory can be used again with another width
// or pixel type. The entries are those that `chooseImage` noted.
bool PresentQueue::wasOnScreen(const RenderTargetKey& image, const VideoInterface& vi) const {
    return std::ranges::any_of(viHistory.entries, [&](const VideoHistory::Entry& entry) {
        return entry.vi.framebufferAddress() == image.address && entry.width == image.width &&
               entry.vi.pixelType() == image.siz && entry.vi.sameView(vi);
    });
}

/// Shows what leads up to the record's frame. True when the last of it stands for the frame as well.
bool PresentQueue::showFramesBetween(const PresentRecord& record, const Settings& settings) {
    // What the processor painted is only in the game's own frame.
    if (settings.targetRate == 0 || record.repeat || record.isPainted || showConsoleMemory) return false;
    // Picks the images whose frames between may be shown: the one at the screen's address or, with
    // SkipBuffering, one that was on the screen with the same view. None qualifies while a
    // selected image is shown instead.
    const auto isShown = [&](const RenderTargetKey& image) {
        return record.vi.isDisplaying() && !record.selectedImage &&
               (image.address == record.vi.framebufferAddress() ||
                (settings.mode == PresentationMode::SkipBuffering && wasOnScreen(image, record.vi)));
    };
    FramesBetween& frames = bindings.sharedResources->framesBetween;
    bool anyShown = false;
    // A newer record ends this early, and the result is false then, so that `threadLoop` decides
    // about the record's own frame.
    while (!ring.hasMore() && !bindings.swapChain->isEmpty()) {
        acquireTexture(); // before there is a frame that others wait for
        RenderTarget* const frame = frames.next(record.workloadId, isShown);
        if (!frame) return anyShown && !frames.leadsToFrame();
        anyShown = true;
        const auto texture = takeTexture();
        if (texture) drawPicture(*texture, record, settings, frame);
        // `drawPicture` has waited for the GPU, so the frame isn't read any more. It is given back
        // before `present`, which may sleep or wait for the display.
        frames.release();
        if (texture) present(*texture, settings);
    }
    return false;
}

/// Decides which images count as being on the screen, which those are that the workload thread makes in-between frames
/// of. Returns the one to show.
RamFramebuffer* PresentQueue::markDisplayed(const VideoInterface& vi, RamFramebuffer* shown, PresentationMode mode) {
    SharedResources& shared = *bindings.sharedResources;
    // The first match in the list wins. With SkipBuffering that can be another image than `shown`;
    // otherwise it is `shown` itself.
    for (const uint32_t address : shared.framebufferAddresses) {
        RamFramebuffer* const image = shared.resourceMaps.lookupIntKeyEntry(address);
        if (!image) continue;
        image->displayed =
            image == shown || (mode == PresentationMode::SkipBuffering && wasOnScreen({*image, ImageUsage::Color}, vi));
        if (image->displayed) return image;
    }
    return shown;
}

RenderTarget* PresentQueue::drawConsoleMemory(const PresentRecord& record) {
    const VideoInterface& vi = record.vi;
    const uint2 view = vi.viewRectangle();
    if (view.x == 0 || view.y == 0) return nullptr;
    ramFramebuffer.addressStart = vi.framebufferAddress();
    ramFramebuffer.siz = uint8_t(vi.pixelType());
    ramFramebuffer.width = view.x;
    ramFramebuffer.height = view.y;
    ramFramebuffer.transfers.resetFrame();
    RenderTarget& target =
        *bindings.sharedResources->renderTargetManager.get({0, 1, 0, ImageUsage::Color}); // no game's
    target.resize(bindings.worker, view.x, view.y);
    if (target.isEmpty()) return nullptr;

    const RenderWorkerExecution execution(bindings.worker);
    // Without bytes to copy `rows` is null, and the cleared target is what gets shown.
    target.clearColor(bindings.worker);
    FramebufferTexture* const rows = ramFramebuffer.copyRowsFromRam(
        bindings.worker, record.image, ramTextures, ImageUsage::Color, FormatRGBA, 0, 0, view.y, *bindings.shaders);
    if (rows) target.drawTextureFitted(bindings.worker, *rows, view.x, view.y, 0, *bindings.shaders);
    ramTextures.resetUsage();
    return &target;
}

/// As the colours that the same bytes of console memory would be.
RenderTarget* PresentQueue::drawDepths(RenderTarget& depths) {
    if (depths.isEmpty()) return nullptr;
    // The second number of the key differs from the one in `drawConsoleMemory`, so the two don't
    // share a target.
    RenderTarget& target =
        *bindings.sharedResources->renderTargetManager.get({0, 2, 0, ImageUsage::Color}); // no game's
    target.resize(bindings.worker, depths.width, depths.height);
    if (target.isEmpty()) return nullptr;
    // `drawPicture` divides the size by the multiplier and passes the scale on, so both must fit
    // the copied pixels.
    target.resolutionScale = depths.resolutionScale;
    target.downsampleMultiplier = depths.downsampleMultiplier;
    const RenderWorkerExecution execution(bindings.worker);
    target.copyFromTarget(bindings.worker, depths, 0, 0, int32_t(depths.width), int32_t(depths.height),
                          *bindings.shaders);
    return &target;
}

/// The image that stands for the console's screen; null for a blank one. With the render targets' mutex held.
RenderTarget* PresentQueue::chooseImage(const PresentRecord& record, PresentationMode mode) {
    const VideoInterface& vi = record.vi;
    if (!vi.isDisplaying()) return nullptr;
    SharedResources& shared = *bindings.sharedResources;
    ResourceMaps& images = shared.resourceMaps;
    // Notes a view only if it differs from the newest entry, so that showing one view for long
    // doesn't push the others out of the history.
    const auto noteView = [&](uint32_t width) {
        if (!record.repeat && viHistory.current().vi.differs(vi)) viHistory.pushRegisters(vi, width);
    };

    // With `showConsoleMemory` nothing is found, which leads to `drawConsoleMemory` below, even
    // when an image is selected.
    const auto find = [&](uint32_t address) { return showConsoleMemory ? nullptr : images.lookupIntKeyEntry(address); };
    RamFramebuffer* onScreen = find(vi.framebufferAddress());
    // After a change of settings there is only the frame that was drawn last, to which the console's screen may not
    // have turned yet.
    if (onScreen) shared.lostImages.clear();
    else if (record.repeat && lastShown) onScreen = find(*lastShown);
    else if (!record.repeat && shared.lostImages.contains(vi.framebufferAddress())) {
        // The image at the screen's address was lost, so the first one in the list that was on the
        // screen with this view stands in for it.
        const auto isNext = [&](uint32_t address) {
            const RamFramebuffer* const image = find(address);
            return image && wasOnScreen({*image, ImageUsage::Color}, vi);
        };
        const auto next = std::ranges::find_if(shared.framebufferAddresses, isNext);
        if (next != shared.framebufferAddresses.end()) onScreen = find(*next);
    }
    // Stays empty if the picture comes from console memory, so that a later repeat doesn't bring
    // back an older image.
    if (!record.repeat) lastShown.reset();
    if (!onScreen) {
        noteView(vi.viewRectangle().x);
        return drawConsoleMemory(record);
    }
    RamFramebuffer* shown = onScreen;
    if (record.selectedImage)
        if (RamFramebuffer* const selected = images.lookupIntKeyEntry(record.selectedImage->address)) shown = selected;
    // Console mode keeps `markDisplayed` from putting another image in place of the selected one.
    shown = markDisplayed(vi, shown, record.selectedImage ? PresentationMode::Console : mode);
    noteView(onScreen->width);
    if (!record.selectedImage) lastShown = shown->addressStart;

    RenderTargetManager& targets = shared.renderTargetManager;
    if (record.selectedImage && record.selectedImage->isDepth)
        return drawDepths(*targets.get({*shown, ImageUsage::Depth}, true));
    RenderTarget* const target = targets.get({*shown, ImageUsage::Color}, true);
    if (target->isEmpty()) return nullptr;
    // This memory was also written through another kind of target. The rectangle changed there is
    // copied over, or the picture would lack it.
    if (shown->isModifiedByOther(ImageUsage::Color)) {
        RenderTarget* const depth = targets.get({*shown, shown->modifiedBy}, true);
        if (!depth->isEmpty()) {
            const FixedRect& rect = shown->modifiedRect;
            const RenderWorkerExecution execution(bindings.worker);
            target->copyFromTarget(bindings.worker, *depth, rect.leftPixel(false), rect.topPixel(false),
                                   rect.width(false, true), rect.height(false, true), *bindings.shaders);
        }
    }
    return target;
}

void PresentQueue::show(const PresentRecord& record, const Settings& settings) {
    // Taken before locking, since waiting for the display would keep others from the render
    // targets. Without a texture `chooseImage` still runs, as it also updates the history and
    // `lastShown`.
    const auto texture = takeTexture();
    SharedResources& shared = *bindings.sharedResources;
    {
        const std::lock_guard lock(shared.renderTargetMutex);
        if (!isPaced(settings)) shared.windowTurn.begin();
        RenderTarget* const image = chooseImage(record, settings.mode);
        if (texture) drawPicture(*texture, record, settings, image);
    }
    shared.shownPresents.publish(record.presentId); // the image may be drawn over from now on
    if (texture) present(*texture, settings);
    shared.windowTurn.end();
}

/// For whatever takes as long as the display wants.
template <class F> auto PresentQueue::askDisplay(F call) {
    SharedResources& shared = *bindings.sharedResources;
    // Set before `wake`, so that a waiter whose condition reads the flag finds it true when it
    // checks again.
    shared.displayIsBusy = true;
    shared.shownPresents.wake();
    const auto result = call();
    shared.displayIsBusy = false;
    return result;
}

void PresentQueue::acquireTexture() {
    // One semaphore serves all acquiring, so a second texture mustn't be acquired before the
    // commands that wait for the first were submitted.
    if (nextTexture || !swapChainValid) return;
    uint32_t texture = 0;
    swapChainValid = askDisplay([&] { return bindings.swapChain->acquireTexture(acquireSemaphore.get(), &texture); });
    if (swapChainValid) nextTexture = texture;
}

std::optional<uint32_t> PresentQueue::takeTexture() {
    acquireTexture();
    return std::exchange(nextTexture, std::nullopt);
}

void PresentQueue::drawPicture(uint32_t index, const PresentRecord& record, const Settings& settings,
                               RenderTarget* image) {
    RenderSwapChain& swapChain = *bindings.swapChain;
    if (swapChainFramebuffers.empty())
        for (uint32_t i = 0; i < swapChain.getTextureCount(); ++i) {
            RenderTexture* const texture = swapChain.getTexture(i);
            swapChainFramebuffers.push_back(
                bindings.device->createFramebuffer({.colorAttachments = &texture, .colorAttachmentsCount = 1}));
        }
    while (drawSemaphores.size() <= index) drawSemaphores.push_back(bindings.device->createCommandSemaphore());

    RenderWorker& worker = *bindings.worker;
    RenderCommandList& commands = *worker.commandList;
    commands.begin();
    // A multiplier of 0 counts as 1. With 2, an image of 1280 by 960 is downsampled and goes to
    // the pass as 640 by 480.
    const uint32_t m = image ? std::max(image->downsampleMultiplier, 1u) : 1;
    if (m > 1) image->downsample(&worker, *bindings.shaders);
    else if (image) image->resolve(&worker, *bindings.shaders);
    // Keeps its defaults when there is no image. The pass and the overlay are recorded all the
    // same, so the texture can be presented.
    VideoInterfacePass::Input picture;
    if (image)
        picture = {.texture = m > 1 ? image->downsampledTexture.get() : image->getReadTexture(),
                   .format = m > 1 ? colorStorageFormat(image->usesHDR) : image->format,
                   .textureSize = {image->width / m, image->height / m},
                   .resolutionScale = image->resolutionScale,
                   .downsampleMultiplier = image->downsampleMultiplier,
                   .vi = record.vi,
                   .filtering = settings.filtering,
                   .crop = settings.crop};
    RenderTexture* const screen = swapChain.getTexture(index);
    videoPass.record(*bindings.device, commands, *bindings.shaders,
                     {screen, swapChainFramebuffers[index].get(), swapChain.getWidth(), swapChain.getHeight()},
                     picture);
    if (bindings.drawOverlay) bindings.drawOverlay(commands, *swapChainFramebuffers[index]);
    commands.barriers(RenderBarrierStages::NONE, {screen, RenderTextureLayout::PRESENT});
    commands.end();

    const RenderCommandList* list = &commands;
    RenderCommandSemaphore* acquired = acquireSemaphore.get();
    RenderCommandSemaphore* drawn = drawSemaphores[index].get();
    // The GPU starts once the texture is really available, and signals `drawn` for `present`.
    // Waiting for the fence afterwards lets callers give up the image as soon as this returns.
    worker.commandQueue->executeCommandLists(&list, 1, &acquired, 1, &drawn, 1, worker.commandFence.get());
    worker.wait();
}

/// Frames between the game's are shown at even distances; everything else when it comes.
bool PresentQueue::isPaced(const Settings& settings) const {
    // The first present has nothing to keep a distance from. A target rate of 60 over a source of
    // 30 is paced, 30 over 30 isn't. A target of 0 never is, so `present` doesn't divide by zero.
    return lastPresentTime && settings.targetRate > bindings.sharedResources->sourceRate;
}

void PresentQueue::present(uint32_t texture, const Settings& settings) {
    // At 60 Hz this is 16,666,666 ns after the last present.
    if (isPaced(settings)) preciseSleepUntil(lastPresentTime + 1'000'000'000 / int64_t(settings.targetRate));
    RenderCommandSemaphore* drawn = drawSemaphores[texture].get();
    swapChainValid = askDisplay([&] {
        if (canWaitForDisplay(*bindings.device)) bindings.swapChain->wait(); // to have shown the picture before
        // Taken after the wait and right before presenting, so the time that `present` itself
        // blocks doesn't add to the next distance.
        lastPresentTime = now();
        return bindings.swapChain->present(texture, &drawn, 1);
    });
    presentTimer.measure();
}

} // namespace Ulvo
