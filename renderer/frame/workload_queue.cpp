#include "renderer/frame/workload_queue.hpp"

#include "renderer/common/threads.hpp"
#include "renderer/frame/view_transforms.hpp"

#include <algorithm>
#include <cmath>

namespace Ulvo {

constexpr float consoleAspect = 4.0f / 3.0f;

WorkloadQueue::WorkloadQueue(const WorkloadQueueBindings& b)
    : bindings(b),
      frameRenderer({.worker = b.worker,
                     .shaders = b.shaders,
                     .rasterShaders = b.rasterShaders,
                     .textureCache = b.textureCache,
                     .images = &b.sharedResources->resourceMaps,
                     .targets = &b.sharedResources->renderTargetManager}),
      thread(&WorkloadQueue::threadLoop, this),
      idleThread(&WorkloadQueue::idleLoop, this) {}

WorkloadQueue::~WorkloadQueue() {
    stop();
    thread.join();
    idleThread.join();
}

void WorkloadQueue::stop() {
    {
        const std::lock_guard lock(idleMutex);
        running = false;
    }
    idleCondition.notify_all();
    ring.stop();
}

void WorkloadQueue::threadLoop() {
    setCurrentThreadName("Ulvo Workload");
    SharedResources& shared = *bindings.sharedResources;
    while (WorkloadRecord* const record = ring.take()) {
        const std::lock_guard lock(workloadMutex);
        shared.shownPresents.waitFor(record->presentId);
        if (!running) break;

        workloadTimer.start();
        updateConfig();
        shared.sourceRate = record->sourceRate;
        {
            const std::lock_guard frameLock(shared.frameMutex);
            shared.frameSlots[shared.currentFrameSlot] = {};
        }
        drawFrame(*record);
        shared.drawnWorkloads.publish(record->workloadId);

        {
            const std::lock_guard configurationLock(shared.configurationMutex);
            if (std::exchange(shared.newConfig, false)) shared.configApplied = true;
        }
        if (!record->paused) ring.release();
        workloadTimer.end();
        workloadTimer.pushHistory();
        workloadTimer.reset();
    }
}

static float pictureAspect(const UserConfiguration& user, float windowAspect) {
    switch (user.aspectRatio) {
    case AspectRatioMode::Expand: return std::max(consoleAspect, windowAspect);
    case AspectRatioMode::Manual: return float(user.aspectTarget);
    default: return consoleAspect;
    }
}

static float originExtension(const UserConfiguration& user, float aspect) {
    const float wanted = float(user.extAspectTarget) - consoleAspect, available = aspect - consoleAspect;
    switch (user.extAspectRatio) {
    case AspectRatioMode::Expand: return 1;
    case AspectRatioMode::Manual: return wanted > 0 && available > 0 ? std::min(1.0f, wanted / available) : 0;
    default: return 0;
    }
}

static float resolutionMultiplier(const UserConfiguration& user, uint32_t windowHeight) {
    if (user.resolution == ResolutionMode::Manual)
        return user.resolutionMultiplier > 0 ? float(user.resolutionMultiplier) : 1;
    if (user.resolution == ResolutionMode::Original || windowHeight == 0) return 1;
    constexpr int32_t outputLines = 480, pictureLines = 240;
    int32_t lines = pictureLines - (user.crop.top + user.crop.bottom) * pictureLines / outputLines;
    if (lines <= 0) lines = pictureLines; // a crop that leaves nothing is ignored
    return float(std::max((windowHeight + uint32_t(lines) - 1) / uint32_t(lines), 1u));
}

void WorkloadQueue::updateConfig() {
    SharedResources& shared = *bindings.sharedResources;
    const std::lock_guard lock(shared.configurationMutex);
    const UserConfiguration& user = shared.userConfig;
    const bool hasWindow = shared.swapChainWidth && shared.swapChainHeight;
    const float windowAspect = hasWindow ? float(shared.swapChainWidth) / float(shared.swapChainHeight) : 0;

    const float aspect = pictureAspect(user, windowAspect);
    const float scale = resolutionMultiplier(user, shared.swapChainHeight);
    view.aspectRatioScale = aspect / consoleAspect;
    view.originExtension = originExtension(user, aspect);
    view.resolutionScale = {view.aspectRatioScale * scale, scale};
    view.downsampleMultiplier = uint32_t(std::max(user.downsampleMultiplier, 1));
    view.fixRectLR = shared.enhancementConfig.fixRectLR;
    view.postBlendNoise = shared.emulatorConfig.postBlendNoise;
    view.postBlendNoiseNegative = shared.emulatorConfig.postBlendNoiseNegative;
    shared.resolutionScale = view.resolutionScale;

    shared.targetRate = user.refreshRate == RefreshRateMode::Display  ? shared.swapChainRate
                        : user.refreshRate == RefreshRateMode::Manual ? uint32_t(user.refreshRateTarget)
                                                                      : 0;
    if (shared.swapChainRate) shared.targetRate = std::min(shared.targetRate, shared.swapChainRate);

    const bool resized = std::exchange(shared.swapChainSizeChanged, false);
    if (std::exchange(shared.discardRenderTargets, false) || resized) discardRenderTargets();
    if (shared.newConfig) {
        const std::lock_guard idleLock(idleMutex);
        idleActive = user.idleWorkActive;
        idleCondition.notify_all();
    }
}

void WorkloadQueue::discardRenderTargets() {
    SharedResources& shared = *bindings.sharedResources;
    const std::lock_guard lock(shared.renderTargetMutex);
    frameRenderer.forgetTargets();
    shared.renderTargetManager.destroyAll();
    shared.resourceMaps.framebufferMap.clear();
    shared.resourceMaps.tileCopyMap.clear();
    shared.frameTargets.clear();
}

void WorkloadQueue::listDrawnImages(const WorkloadDrawData& drawData) {
    std::vector<uint32_t>& addresses = bindings.sharedResources->framebufferAddresses;
    addresses.clear();
    for (size_t i = drawData.framebufferPairs.size(); i-- > 0;) {
        const FramebufferPair& pair = drawData.framebufferPairs[i];
        if (pair.drawnColorRect.isEmpty() || std::ranges::count(addresses, pair.colorAddress)) continue;
        if (pair.passesBlendRectCheck()) addresses.push_back(pair.colorAddress);
    }
}

void WorkloadQueue::drawFrame(WorkloadRecord& record) {
    SharedResources& shared = *bindings.sharedResources;
    WorkloadDrawData& drawData = record.drawData;
    const std::scoped_lock locks(shared.renderTargetMutex, workerMutex);
    listDrawnImages(drawData);

    std::vector<BufferUploader*> uploaders;
    view.debugStop = record.debugStop;
    view.blended.views = std::abs(view.aspectRatioScale - 1) > 1e-6f;
    if (view.blended.views) {
        widenViews(drawData, view.aspectRatioScale);
        auto& transforms = drawData.blendedViewProjTransforms;
        transforms.uploaded = 0;
        transforms.count = transforms.size();
        viewUploader.submit(bindings.worker, {transforms.uploadJob(RenderBufferFlags::STORAGE)});
        uploaders.push_back(&viewUploader);
    }

    shared.resourceMaps.resetFrameStatistics();
    for (const FramebufferPair& pair : drawData.framebufferPairs)
        shared.resourceMaps.eraseFramebuffers(pair.framebufferIds);
    const uint32_t pairCount = uint32_t(drawData.framebufferPairs.size());
    const uint32_t endPair =
        record.debugStop.pairIndex < 0 ? pairCount : std::min(pairCount, uint32_t(record.debugStop.pairIndex) + 1);

    bindings.textureCache->incrementLock();
    frameRenderer.beginFrame(drawData, view, uploaders);
    frameRenderer.drawPairs(0, endPair, uint32_t(drawData.drawCallTiles.size()));
    frameRenderer.endFrame();
    bindings.textureCache->decrementLock();
}

/// Some GPUs slow down between frames if nothing is asked of them.
void WorkloadQueue::idleLoop() {
    setCurrentThreadName("Ulvo Idle");
    std::unique_lock lock(idleMutex);
    while (running) {
        idleCondition.wait(lock, [this] { return idleActive || !running; });
        lock.unlock();
        if (std::unique_lock workerLock(workerMutex, std::try_to_lock); workerLock && running) {
            const RenderWorkerExecution execution(bindings.worker);
            RenderCommandList& commands = *bindings.worker->commandList;
            commands.setPipeline(bindings.shaders->emptyCompute.pipeline.get());
            commands.setComputePipelineLayout(bindings.shaders->emptyCompute.pipelineLayout.get());
            commands.dispatch(1, 1, 1);
        }
        sleepMilliseconds(1);
        lock.lock();
    }
}

} // namespace Ulvo
