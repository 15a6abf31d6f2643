#include "renderer/frame/present_queue.hpp"

#include "renderer/common/threads.hpp"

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
}

void PresentQueue::stop() {
    running = false;
    ring.stop();
}

void PresentQueue::threadLoop() {
    setCurrentThreadName("Ulvo Present");
    while (PresentRecord* const record = ring.take()) {
        const std::lock_guard lock(presentMutex);
        SharedResources& shared = *bindings.sharedResources;
        fitSwapChain();
        updateDisplayRate();
        {
            const std::lock_guard frameLock(shared.frameMutex);
            shared.presentingWorkloadId = record->workloadId;
        }
        shared.frameCondition.notify_all();
        shared.drawnWorkloads.waitFor(record->workloadId);
        if (!running) break;

        applyChanges(*record);
        // What is late already isn't worth drawing, and there may be nothing to draw into.
        if (ring.hasMore() || bindings.swapChain->isEmpty()) {
            {
                const std::lock_guard frameLock(shared.frameMutex);
                FrameSlot& slot = shared.frameSlots[shared.currentFrameSlot];
                slot.presented = slot.total;
            }
            shared.frameCondition.notify_all();
        } else {
            show(*record);
        }
        shared.shownPresents.publish(record->presentId);
        if (!record->repeat) ring.release();
    }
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

/// Decides which images count as being on the screen, which those are that the workload thread makes in-between frames
/// of. Returns the one to show.
RamFramebuffer* PresentQueue::markDisplayed(const VideoInterface& vi, RamFramebuffer* shown, PresentationMode mode) {
    const auto wasOnScreen = [&](const RamFramebuffer& image) {
        return std::ranges::any_of(viHistory.entries, [&](const VideoHistory::Entry& entry) {
            return entry.vi.framebufferAddress() == image.addressStart && entry.width == image.width &&
                   entry.vi.pixelType() == image.siz && entry.vi.sameView(vi);
        });
    };
    SharedResources& shared = *bindings.sharedResources;
    for (const uint32_t address : shared.framebufferAddresses) {
        RamFramebuffer* const image = shared.resourceMaps.lookupIntKeyEntry(address);
        if (!image) continue;
        image->displayed = image == shown || (mode == PresentationMode::SkipBuffering && wasOnScreen(*image));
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
    if (!ramTarget)
        ramTarget =
            std::make_unique<RenderTarget>(0, ImageUsage::Color, RenderMultisampling{}, bindings.shaders->usesHDR);
    ramTarget->resize(bindings.worker, view.x, view.y);

    const RenderWorkerExecution execution(bindings.worker);
    ramTarget->clearColor(bindings.worker);
    FramebufferTexture* const rows = ramFramebuffer.copyRowsFromRam(
        bindings.worker, record.image, ramTextures, ImageUsage::Color, FormatRGBA, 0, 0, view.y, *bindings.shaders);
    if (rows) ramTarget->drawTextureFitted(bindings.worker, *rows, view.x, view.y, 0, *bindings.shaders);
    ramTextures.resetUsage();
    return ramTarget.get();
}

/// With the render targets' mutex held.
PresentQueue::Source PresentQueue::chooseSource(const PresentRecord& record, const Settings& settings) {
    const VideoInterface& vi = record.vi;
    if (!vi.isDisplaying()) return {};
    SharedResources& shared = *bindings.sharedResources;
    ResourceMaps& images = shared.resourceMaps;
    const auto noteView = [&](uint32_t width) {
        if (!record.repeat && viHistory.current().vi.differs(vi)) viHistory.pushRegisters(vi, width);
    };

    RamFramebuffer* const onScreen = showConsoleMemory ? nullptr : images.lookupIntKeyEntry(vi.framebufferAddress());
    RamFramebuffer* shown = onScreen;
    if (record.selectedAddress)
        if (RamFramebuffer* const selected = images.lookupIntKeyEntry(*record.selectedAddress)) shown = selected;
    if (!onScreen) {
        noteView(vi.viewRectangle().x);
        return {drawConsoleMemory(record)};
    }

    shown = markDisplayed(vi, shown, record.selectedAddress ? PresentationMode::Console : settings.mode);
    noteView(onScreen->width);
    RenderTargetManager& targets = shared.renderTargetManager;
    RenderTarget* const target = targets.get({*shown, ImageUsage::Color}, true);
    if (target->isEmpty()) return {};
    if (shown->isModifiedByOther(ImageUsage::Color)) {
        RenderTarget* const depth = targets.get({*shown, shown->modifiedBy}, true);
        if (!depth->isEmpty()) {
            const FixedRect& rect = shown->modifiedRect;
            const RenderWorkerExecution execution(bindings.worker);
            target->copyFromTarget(bindings.worker, *depth, rect.leftPixel(false), rect.topPixel(false),
                                   rect.width(false, true), rect.height(false, true), *bindings.shaders);
        }
    }
    return {target, shown->displayed};
}

/// Null when there won't be such a frame.
RenderTarget* PresentQueue::waitForGeneratedFrame(FrameSlot& slot, uint32_t index) {
    SharedResources& shared = *bindings.sharedResources;
    {
        std::unique_lock lock(shared.frameMutex);
        shared.frameCondition.wait(lock, [&] { return slot.ready > index || slot.complete || shared.stopped; });
        if (slot.ready <= index) return nullptr;
    }
    const std::lock_guard lock(shared.renderTargetMutex);
    return shared.frameTargets[index].get();
}

void PresentQueue::show(const PresentRecord& record) {
    SharedResources& shared = *bindings.sharedResources;
    Settings settings;
    {
        const std::lock_guard lock(shared.configurationMutex);
        settings = {shared.resolutionScale, shared.enhancementConfig.presentationMode, shared.userConfig.filtering,
                    shared.userConfig.crop, shared.targetRate};
    }

    // The image itself is the first frame, unless it has several samples: then all frames are copies.
    std::unique_lock targetLock(shared.renderTargetMutex);
    const Source source = chooseSource(record, settings);
    std::unique_lock frameLock(shared.frameMutex);
    FrameSlot& slot = shared.frameSlots[shared.currentFrameSlot];
    const uint32_t frameCount = source.generated ? std::max(slot.total, 1u) : 1;
    frameLock.unlock();
    const bool firstIsCopy = frameCount > 1 && shared.renderTargetManager.getMultisampling().sampleCount > 1;
    if (firstIsCopy) targetLock.unlock();

    const auto setPresented = [&](uint32_t count) {
        frameLock.lock();
        slot.presented = count;
        frameLock.unlock();
        shared.frameCondition.notify_all();
    };
    for (uint32_t i = 0, copies = 0; i < frameCount; ++i) {
        const bool isCopy = i > 0 || firstIsCopy;
        RenderTarget* const image = isCopy ? waitForGeneratedFrame(slot, copies) : source.target;
        if (isCopy && !image) break;
        showImage(record, settings, image);
        if (targetLock.owns_lock()) targetLock.unlock();
        if (i == 0) shared.shownPresents.publish(record.presentId);
        if (isCopy) setPresented(++copies);
    }
    setPresented(slot.total);
}

void PresentQueue::showImage(const PresentRecord& record, const Settings& settings, RenderTarget* image) {
    RenderSwapChain& swapChain = *bindings.swapChain;
    uint32_t index;
    if (swapChainValid) swapChainValid = swapChain.acquireTexture(acquireSemaphore.get(), &index);
    if (!swapChainValid) return;
    if (swapChainFramebuffers.empty())
        for (uint32_t i = 0; i < swapChain.getTextureCount(); ++i) {
            RenderTexture* const texture = swapChain.getTexture(i);
            swapChainFramebuffers.push_back(
                bindings.device->createFramebuffer({.colorAttachments = &texture, .colorAttachmentsCount = 1}));
        }

    RenderWorker& worker = *bindings.worker;
    RenderCommandList& commands = *worker.commandList;
    commands.begin();
    RenderTexture* texture = nullptr;
    uint2 textureSize{};
    if (image) {
        const uint32_t m = std::max(image->downsampleMultiplier, 1u);
        if (m > 1) image->downsample(&worker, *bindings.shaders);
        else image->resolve(&worker, *bindings.shaders);
        texture = m > 1 ? image->downsampledTexture.get() : image->getReadTexture();
        textureSize = {image->width / m, image->height / m};
        commands.barriers(RenderBarrierStages::GRAPHICS, {texture, RenderTextureLayout::SHADER_READ});
    }
    commands.barriers(RenderBarrierStages::GRAPHICS, {swapChain.getTexture(index), RenderTextureLayout::COLOR_WRITE});
    commands.setFramebuffer(swapChainFramebuffers[index].get());
    commands.clearColor(0, {0, 0, 0, 1});
    if (image)
        videoPass.record(*bindings.device, commands, *bindings.shaders, swapChain.getWidth(), swapChain.getHeight(),
                         {.texture = texture,
                          .textureSize = textureSize,
                          .resolutionScale = image->resolutionScale,
                          .downsampleMultiplier = image->downsampleMultiplier,
                          .vi = record.vi,
                          .filtering = settings.filtering,
                          .crop = settings.crop});
    if (bindings.drawOverlay) bindings.drawOverlay(commands, *swapChainFramebuffers[index]);
    commands.barriers(RenderBarrierStages::NONE, {swapChain.getTexture(index), RenderTextureLayout::PRESENT});
    commands.end();

    const RenderCommandList* list = &commands;
    RenderCommandSemaphore* acquired = acquireSemaphore.get();
    RenderCommandSemaphore* drawn = drawSemaphore.get();
    worker.commandQueue->executeCommandLists(&list, 1, &acquired, 1, &drawn, 1, worker.commandFence.get());
    worker.wait();

    pace(settings);
    swapChainValid = swapChain.present(index, &drawn, 1);
    presentTimer.measure();
}

/// In-between frames are shown at even distances; everything else when it comes.
void PresentQueue::pace(const Settings& settings) {
    if (lastPresentTime && settings.targetRate > bindings.sharedResources->sourceRate)
        preciseSleepUntil(lastPresentTime + 1'000'000'000 / int64_t(settings.targetRate));
    if (bindings.device->getCapabilities().presentWait) bindings.swapChain->wait();
    lastPresentTime = now();
}

} // namespace Ulvo
