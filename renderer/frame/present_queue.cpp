#include "renderer/frame/present_queue.hpp"

#include "renderer/common/threads.hpp"

#include <SDL_video.h>

#include <algorithm>

namespace Ulvo {

PresentQueue::PresentQueue(const PresentQueueBindings& b)
    : bindings(b),
      changeOperations(b.worker, b.shaders, b.textureCache, &b.sharedResources->resourceMaps,
                       &b.sharedResources->renderTargetManager),
      acquireSemaphore(b.device->createCommandSemaphore()),
      drawSemaphore(b.device->createCommandSemaphore()),
      thread(&PresentQueue::threadLoop, this) {}

PresentQueue::~PresentQueue() {
    stop();
    thread.join();
    const RenderWorkerExecution afterTheLastPresent(bindings.worker); // which still waits for a semaphore
}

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
        if (!running) break;
        shared.framesBetween.skip();

        applyChanges(*record);
        if (!isShown && !isLate && !bindings.swapChain->isEmpty()) show(*record, settings);
        shared.shownPresents.publish(record->presentId);
        if (!record->repeat) ring.release();
    }
}

/// Asking for the window's size can take a millisecond, so that is done while there is nothing to show.
PresentRecord* PresentQueue::takeRecord() {
    {
        const std::lock_guard lock(presentMutex);
        fitSwapChain();
        updateDisplayRate();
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
    swapChainFramebuffers.clear();
    swapChainValid = swapChain.resize();
    if (swapChainValid) bindings.sharedResources->setSwapChainSize(swapChain.getWidth(), swapChain.getHeight());
}

void PresentQueue::updateDisplayRate() {
    const uint32_t display = bindings.displayRate(), measured = bindings.swapChain->getRefreshRate();
    SharedResources& shared = *bindings.sharedResources;
    const std::lock_guard lock(shared.configurationMutex);
    shared.swapChainRate = measured ? std::min(measured, display ? display : measured) : display;
}

void PresentQueue::applyChanges(PresentRecord& record) {
    if (record.framebufferChanges.empty() || record.repeat) return;
    const std::lock_guard targetLock(bindings.sharedResources->renderTargetMutex);
    const std::lock_guard changesLock(changesMutex);
    {
        const RenderWorkerExecution execution(bindings.worker);
        changeOperations.execute(record.framebufferChanges, changeTextures, record.image, 0, 0);
    }
    for (const FramebufferOperation& change : record.framebufferChanges)
        if (const auto* upload = std::get_if<RamUploadOperation>(&change))
            changeTextures.release(upload->poolTextureId);
}

PresentQueue::Settings PresentQueue::readSettings() {
    SharedResources& shared = *bindings.sharedResources;
    const std::lock_guard lock(shared.configurationMutex);
    return {shared.enhancementConfig.presentationMode, shared.userConfig.filtering, shared.userConfig.crop,
            shared.targetRate};
}

bool PresentQueue::wasOnScreen(const RenderTargetKey& image, const VideoInterface& vi) const {
    return std::ranges::any_of(viHistory.entries, [&](const VideoHistory::Entry& entry) {
        return entry.vi.framebufferAddress() == image.address && entry.width == image.width &&
               entry.vi.pixelType() == image.siz && entry.vi.sameView(vi);
    });
}

/// Shows what leads up to the record's frame. True when the last of it stands for the frame as well.
bool PresentQueue::showFramesBetween(const PresentRecord& record, const Settings& settings) {
    // What the processor painted is only in the game's own frame.
    if (settings.targetRate == 0 || record.repeat || !record.framebufferChanges.empty() || showConsoleMemory)
        return false;
    const auto isShown = [&](const RenderTargetKey& image) {
        return record.vi.isDisplaying() && !record.selectedAddress &&
               (image.address == record.vi.framebufferAddress() ||
                (settings.mode == PresentationMode::SkipBuffering && wasOnScreen(image, record.vi)));
    };
    FramesBetween& frames = bindings.sharedResources->framesBetween;
    bool anyShown = false;
    while (!ring.hasMore() && !bindings.swapChain->isEmpty()) {
        RenderTarget* const frame = frames.next(record.workloadId, isShown);
        if (!frame) return anyShown && !frames.leadsToFrame();
        anyShown = true;
        if (const auto texture = acquireTexture()) {
            drawPicture(*texture, record, settings, frame);
            present(*texture, settings);
        }
    }
    return false;
}

/// Decides which images count as being on the screen, which those are that the workload thread makes in-between frames
/// of. Returns the one to show.
RamFramebuffer* PresentQueue::markDisplayed(const VideoInterface& vi, RamFramebuffer* shown, PresentationMode mode) {
    SharedResources& shared = *bindings.sharedResources;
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
    target.clearColor(bindings.worker);
    FramebufferTexture* const rows = ramFramebuffer.copyRowsFromRam(
        bindings.worker, record.image, ramTextures, ImageUsage::Color, FormatRGBA, 0, 0, view.y, *bindings.shaders);
    if (rows) target.drawTextureFitted(bindings.worker, *rows, view.x, view.y, 0, *bindings.shaders);
    ramTextures.resetUsage();
    return &target;
}

/// The image that stands for the console's screen; null for a blank one. With the render targets' mutex held.
RenderTarget* PresentQueue::chooseImage(const PresentRecord& record, PresentationMode mode) {
    const VideoInterface& vi = record.vi;
    if (!vi.isDisplaying()) return nullptr;
    SharedResources& shared = *bindings.sharedResources;
    ResourceMaps& images = shared.resourceMaps;
    const auto noteView = [&](uint32_t width) {
        if (!record.repeat && viHistory.current().vi.differs(vi)) viHistory.pushRegisters(vi, width);
    };

    RamFramebuffer* const onScreen = showConsoleMemory ? nullptr : images.lookupIntKeyEntry(vi.framebufferAddress());
    if (!onScreen) {
        noteView(vi.viewRectangle().x);
        return drawConsoleMemory(record);
    }
    RamFramebuffer* shown = onScreen;
    if (record.selectedAddress)
        if (RamFramebuffer* const selected = images.lookupIntKeyEntry(*record.selectedAddress)) shown = selected;
    shown = markDisplayed(vi, shown, record.selectedAddress ? PresentationMode::Console : mode);
    noteView(onScreen->width);

    RenderTargetManager& targets = shared.renderTargetManager;
    RenderTarget* const target = targets.get({*shown, ImageUsage::Color}, true);
    if (target->isEmpty()) return nullptr;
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
    const auto texture = acquireTexture();
    SharedResources& shared = *bindings.sharedResources;
    std::unique_lock window(shared.windowMutex, std::defer_lock);
    {
        const std::lock_guard lock(shared.renderTargetMutex);
        if (!isPaced(settings)) window.lock();
        RenderTarget* const image = chooseImage(record, settings.mode);
        if (texture) drawPicture(*texture, record, settings, image);
    }
    shared.shownPresents.publish(record.presentId); // the image may be drawn over from now on
    if (texture) present(*texture, settings);
}

std::optional<uint32_t> PresentQueue::acquireTexture() {
    uint32_t texture = 0;
    if (swapChainValid) swapChainValid = bindings.swapChain->acquireTexture(acquireSemaphore.get(), &texture);
    return swapChainValid ? std::optional(texture) : std::nullopt;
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

    RenderWorker& worker = *bindings.worker;
    RenderCommandList& commands = *worker.commandList;
    commands.begin();
    const uint32_t m = image ? std::max(image->downsampleMultiplier, 1u) : 1;
    if (m > 1) image->downsample(&worker, *bindings.shaders);
    else if (image) image->resolve(&worker, *bindings.shaders);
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
    RenderCommandSemaphore* drawn = drawSemaphore.get();
    worker.commandQueue->executeCommandLists(&list, 1, &acquired, 1, &drawn, 1, worker.commandFence.get());
    worker.wait();
}

/// Frames between the game's are shown at even distances; everything else when it comes.
bool PresentQueue::isPaced(const Settings& settings) const {
    return lastPresentTime && settings.targetRate > bindings.sharedResources->sourceRate;
}

void PresentQueue::present(uint32_t texture, const Settings& settings) {
    if (isPaced(settings)) preciseSleepUntil(lastPresentTime + 1'000'000'000 / int64_t(settings.targetRate));
    if (canWaitForDisplay(*bindings.device)) bindings.swapChain->wait(); // to have shown the picture before
    lastPresentTime = now();
    RenderCommandSemaphore* drawn = drawSemaphore.get();
    swapChainValid = bindings.swapChain->present(texture, &drawn, 1);
    presentTimer.measure();
}

} // namespace Ulvo
