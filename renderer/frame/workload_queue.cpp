/*
 * Draws recorded frames on a thread of its own, and more frames in between when the target rate is
 * above the game's. For each record, threadLoop waits for the display, takes over changed
 * settings, draws and publishes the frame's number. drawWorkload finds the image that the screen
 * shows, has the places between two game frames chosen, draws as many as time allows and then the
 * game's own frame. A second thread keeps the GPU awake and uses the worker only when workerMutex
 * is free.
 */
#include "renderer/frame/workload_queue.hpp"

#include "renderer/common/threads.hpp"

#include <algorithm>
#include <cmath>

namespace Ulvo {

constexpr float consoleAspect = 4.0f / 3.0f;

// The threads are declared last in the class and so start last, when all that their loops use has
// been constructed.
WorkloadQueue::WorkloadQueue(const WorkloadQueueBindings& b)
    : bindings(b),
      frameRenderer({.worker = b.worker,
                     .shaders = b.shaders,
                     .rasterShaders = b.rasterShaders,
                     .textureCache = b.textureCache,
                     .images = &b.sharedResources->resourceMaps,
                     .targets = &b.sharedResources->renderTargetManager,
                     .drawsAfter = b.sharedResources->drawsAfter(*b.worker->device)}),
      paintingOperations(b.worker, b.shaders, b.textureCache, &b.sharedResources->resourceMaps,
                         &b.sharedResources->renderTargetManager),
      thread(&WorkloadQueue::threadLoop, this),
      idleThread(&WorkloadQueue::idleLoop, this) {}

// Both threads have to be joined before the members go, for they use them until their loops end; a
// std::thread destroyed unjoined would also terminate the program.
WorkloadQueue::~WorkloadQueue() {
    stop();
    thread.join();
    idleThread.join();
}

void WorkloadQueue::handOver() {
    ring.advance();
    bindings.sharedResources->shownPresents.wake(); // for whom frames mustn't wait any longer
}

void WorkloadQueue::stop() {
    {
        // Under the lock, running can't change between idleLoop's look at it and its going to
        // sleep, which would lose the notification.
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
        // Held until the end of the turn, through the wait for the display as well, so waitForIdle
        // returns between two records and never in the middle of one.
        const std::lock_guard lock(workloadMutex);
        // A display that is slower than the game misses some frames, but all of them are drawn.
        shared.shownPresents.waitFor(record->presentId, [&] { return shared.displayIsBusy.load() && ring.hasMore(); });
        // The queue may have been stopped during the wait; the record is then neither drawn nor
        // published.
        if (!running) break;

        workloadTimer.start();
        if (updateConfig()) discardRenderTargets();
        shared.sourceRate = record->sourceRate;
        drawWorkload(*record);
        shared.drawnWorkloads.publish(record->workloadId);
        {
            const std::lock_guard configurationLock(shared.configurationMutex);
            // Settings that came while the frame was drawn have set newConfig again. They count as
            // applied only after a later turn has read them.
            if (!shared.newConfig) shared.configApplied = true;
        }
        if (!record->paused) ring.release();
        workloadTimer.end();
        workloadTimer.pushHistory();
        workloadTimer.reset();
    }
}

// Expand never gets narrower than 4:3, which is also the result without a window, when
// windowAspect is 0. Manual is taken as it is.
static float pictureAspect(const UserConfiguration& user, float windowAspect) {
    switch (user.aspectRatio) {
    case AspectRatioMode::Expand: return std::max(consoleAspect, windowAspect);
    case AspectRatioMode::Manual: return float(user.aspectTarget);
    default: return consoleAspect;
    }
}

// The share of the added width that is to be used, from 0 to 1. A 16:9 target in a 21:9 picture
// wants 0.44 of the 1.0 that is added to 4:3, which gives 0.44. A picture no wider than 4:3 gives
// 0, without a division by zero.
static float originExtension(const UserConfiguration& user, float aspect) {
    const float wanted = float(user.extAspectTarget) - consoleAspect, available = aspect - consoleAspect;
    switch (user.extAspectRatio) {
    case AspectRatioMode::Expand: return 1;
    case AspectRatioMode::Manual: return wanted > 0 && available > 0 ? std::min(1.0f, wanted / available) : 0;
    default: return 0;
    }
}

/// True when what was drawn so far doesn't fit the settings any more.
bool WorkloadQueue::updateConfig() {
    SharedResources& shared = *bindings.sharedResources;
    const std::lock_guard lock(shared.configurationMutex);
    const UserConfiguration& user = shared.userConfig;
    const bool hasWindow = shared.swapChainWidth && shared.swapChainHeight;
    const float windowAspect = hasWindow ? float(shared.swapChainWidth) / float(shared.swapChainHeight) : 0;

    const float aspect = pictureAspect(user, windowAspect);
    const float scale = user.resolutionScale(shared.swapChainHeight);
    view.aspectRatioScale = aspect / consoleAspect;
    view.originExtension = originExtension(user, aspect);
    // Only x gets the wider aspect: 16:9 at scale 2 gives 2.67 by 2. The scale before is kept for
    // the comparison below.
    const float2 scaleBefore = std::exchange(view.resolutionScale, {view.aspectRatioScale * scale, scale});
    view.downsampleMultiplier = uint32_t(std::max(user.downsampleMultiplier, 1));
    view.fixRectLR = shared.enhancementConfig.fixRectLR;
    view.postBlendNoise = shared.emulatorConfig.postBlendNoise;
    view.postBlendNoiseNegative = shared.emulatorConfig.postBlendNoiseNegative;
    shared.resolutionScale = view.resolutionScale;
    shared.showsConsoleView = view.isConsoles();

    // A rate of 0 means no frames in between, as placeFrames reads it. That is also what Display
    // gives while the display's rate is unknown.
    shared.targetRate = user.refreshRate == RefreshRateMode::Display  ? shared.swapChainRate
                        : user.refreshRate == RefreshRateMode::Manual ? uint32_t(std::max(user.refreshRateTarget, 0))
                                                                      : 0;
    // A manual 120 on a 60 Hz display becomes 60; with an unknown rate there is no limit.
    if (shared.swapChainRate) shared.targetRate = std::min(shared.targetRate, shared.swapChainRate);

    bool discards = view.resolutionScale != scaleBefore; // what is there was drawn at the other scale
    // With |= both flags are read and cleared every time. A short-circuiting || could leave one
    // set, and the next frame would discard everything once more.
    discards |= std::exchange(shared.swapChainSizeChanged, false);
    discards |= std::exchange(shared.discardRenderTargets, false);
    if (std::exchange(shared.newConfig, false)) {
        // idleMutex is taken inside configurationMutex here, so nobody may take them the other way
        // round.
        const std::lock_guard idleLock(idleMutex);
        idleActive = user.idleWorkActive && !bindings.worker->device->getDescription().isProcessor;
        idleCondition.notify_all();
    }
    return discards;
}

// Takes renderTargetMutex itself, so a caller mustn't hold it; threadLoop calls this before
// drawWorkload locks it.
void WorkloadQueue::discardRenderTargets() {
    SharedResources& shared = *bindings.sharedResources;
    const std::lock_guard lock(shared.renderTargetMutex);
    frameRenderer.forgetTargets();
    shared.renderTargetManager.destroyAll();
    // The addresses are noted while the map still has them; the next line empties it.
    for (const auto& [address, image] : shared.resourceMaps.framebufferMap) shared.lostImages.insert(address);
    shared.resourceMaps.framebufferMap.clear();
    shared.resourceMaps.tileCopyMap.clear();
    // framesBetween is told first, as it was given the targets that the next line destroys.
    shared.framesBetween.skip();
    shared.frameTargets.clear();
}

/// Returns the one that the screen shows, if any is known to.
RenderTargetKey WorkloadQueue::listDrawnImages(const WorkloadDrawData& drawData) {
    SharedResources& shared = *bindings.sharedResources;
    shared.framebufferAddresses.clear();
    std::vector<uint32_t> seen;
    RenderTargetKey shownImage;
    // From the last pair to the first, so that the latest drawing to an address decides. Of pairs
    // to A, B and A again, the third and the second count.
    for (size_t i = drawData.framebufferPairs.size(); i-- > 0;) {
        const FramebufferPair& pair = drawData.framebufferPairs[i];
        if (pair.drawnColorRect.isEmpty() || std::ranges::count(seen, pair.colorAddress)) continue;
        // Noted before the check below: if the latest pair fails it, earlier ones to that address
        // don't take its place.
        seen.push_back(pair.colorAddress);
        if (!pair.passesBlendRectCheck()) continue;
        shared.framebufferAddresses.push_back(pair.colorAddress);
        const RenderTargetKey key = {pair.colorAddress, pair.colorWidth, pair.colorSiz, ImageUsage::Color};
        const RamFramebuffer* const image = shared.resourceMaps.lookupIntKeyEntry(pair.colorAddress);
        // Nothing of this frame is drawn yet, so the target holds earlier pictures. After a
        // discard it may be empty; then no image is returned and placeFrames asks for no frames in
        // between.
        if (shownImage.isEmpty() && image && image->displayed && !shared.renderTargetManager.get(key)->isEmpty())
            shownImage = key;
    }
    return shownImage;
}

/// Tells pictures that get wider with the window from those that the game only uses as textures. The screen's have been
/// seen there or have its shape, however small the part is that a pair draws.
void WorkloadQueue::findScreen(WorkloadDrawData& drawData) {
    std::map<uint32_t, int32_t> heights; // quarter pixels, by address
    // Needs a pass of its own, since a pair is judged by the lowest edge that any pair to the same
    // address reaches.
    for (const FramebufferPair& pair : drawData.framebufferPairs) {
        int32_t& height = heights[pair.colorAddress];
        if (!pair.scissorUnion.isEmpty()) height = std::max(height, pair.scissorUnion.bottom);
    }
    for (FramebufferPair& pair : drawData.framebufferPairs) {
        const RamFramebuffer* const image = bindings.sharedResources->resourceMaps.lookupIntKeyEntry(pair.colorAddress);
        const int32_t height = heights[pair.colorAddress];
        // The width is in pixels and the height in quarters, hence the 4: 320 wide with a bottom
        // of 960 gives 1.33, a match. A 64 by 64 picture gives 1, a quarter off and outside the
        // tenth that is allowed. Without a height the pair counts as having the screen's shape.
        const float shape = height ? float(pair.colorWidth) * 4 / float(height) : consoleAspect;
        pair.isOnScreen = (image && image->displayed) || std::abs(shape / consoleAspect - 1) < 0.1f;
    }
}

void WorkloadQueue::drawWorkload(WorkloadRecord& record) {
    SharedResources& shared = *bindings.sharedResources;
    // Both are held for all of the record's frames; scoped_lock takes them without a deadlock,
    // whatever order others use.
    const std::scoped_lock locks(shared.renderTargetMutex, workerMutex);
    shared.paintedPixels.apply(record.workloadId - 1, paintingOperations, bindings.worker);
    const RenderTargetKey shownImage = listDrawnImages(record.drawData);
    findScreen(record.drawData);
    shared.resourceMaps.resetFrameStatistics();
    // Only now, because listDrawnImages and findScreen look images up in the same maps.
    for (const FramebufferPair& pair : record.drawData.framebufferPairs)
        shared.resourceMaps.eraseFramebuffers(pair.framebufferIds);

    bindings.textureCache->incrementLock();
    view.debugStop = record.debugStop;
    view.ubershadersOnly = ubershadersOnly;
    view.viewUbershaders = viewUbershaders;
    view.isInspected = record.camera || record.hasHighlights || view.viewUbershaders;
    const std::vector<float> places = placeFrames(record, shownImage);
    const float last = drawFramesBetween(record, shownImage, places);
    // The flag is true when no frame in between was drawn at the last place: none was asked for,
    // time ran out, or that place is the game's own frame. Places 0.4 and 0.8, both drawn, give
    // false; 0.5 and 1 give true.
    shared.framesBetween.end(record.workloadId, places.empty() || last != places.back());
    // Blending goes on from the last place shown. A paused frame is drawn every time, and the
    // drawn images aren't even asked for.
    if (record.paused || !frameRenderer.takeDrawnImages(record.drawData, view))
        drawFrame(record, {last, record.paused ? record.repeatWeight : 1});
    else frameTime -= frameTime / 64; // or one hold-up would end frames in between for good
    bindings.textureCache->decrementLock();
}

/// Where between its last frame and this one the game is to be shown; nothing when its own frames are all.
std::vector<float> WorkloadQueue::placeFrames(WorkloadRecord& record, const RenderTargetKey& shownImage) {
    const uint32_t targetRate = bindings.sharedResources->targetRate;
    // Otherwise each new frame is matched, even if no places come of it. A paused one isn't
    // matched again; drawFrame goes on with the match if it was made for the same draw data.
    if (targetRate == 0) matcher.forget();
    else if (!record.paused) {
        matchTimer.reset();
        matchTimer.start();
        matcher.match(record.drawData);
        matchTimer.end();
        matchTimer.pushHistory();
    }
    // Places are only given with a known source rate, so drawFramesBetween can divide by it.
    if (record.sourceRate != 0 && targetRate > record.sourceRate && !record.paused && !shownImage.isEmpty())
        return schedule.next(record.sourceRate, targetRate);
    schedule.restart();
    return {};
}

/// Draws them as long as there is time, for the game's own frames come first. Returns the place of the last one.
float WorkloadQueue::drawFramesBetween(WorkloadRecord& record, const RenderTargetKey& shownImage,
                                       std::span<const float> places) {
    if (places.empty()) return 0;
    SharedResources& shared = *bindings.sharedResources;
    shared.framesBetween.begin(record.workloadId, shownImage);
    view.replacedImage = shownImage;

    // In nanoseconds: a game at 20 frames a second leaves 50 ms, and three places are 16.7 ms
    // apart.
    const double available = 1e9 / record.sourceRate, interval = available / double(places.size());
    const Timestamp start = now();
    float last = 0;
    uint32_t drawn = 0;
    // Place 1 is the game's own frame, which drawWorkload sees to. A record that is waiting ends
    // the loop at once.
    for (size_t i = 0; i < places.size() && places[i] < 1 && !ring.hasMore(); ++i) {
        const double passed = double(now() - start);
        // Leaves out a place whose time has passed, or when there isn't time for two more frames,
        // this one and the game's own. At 10 ms a frame, nothing is begun later than 30 ms into
        // 50. It goes on instead of stopping, since a later place may still be in time.
        if ((i > 0 && passed > interval * double(i)) || passed + 2 * frameTime > available) continue;
        // Targets are numbered by frames drawn, not by places, and stay for later records; a new
        // one is made only when all are in use.
        if (drawn == shared.frameTargets.size())
            shared.frameTargets.push_back(std::make_unique<RenderTarget>(
                shownImage.address, ImageUsage::Color, RenderMultisampling{}, bindings.shaders->usesHDR));
        view.frameTarget = shared.frameTargets[drawn].get();
        view.frameTargetNumber = ++drawn;
        drawFrame(record, {last, places[i]});
        shared.framesBetween.add(*view.frameTarget);
        last = places[i];
    }
    // The game's own frame that may follow mustn't go into a target for frames in between.
    view.frameTarget = nullptr;
    return last;
}

void WorkloadQueue::drawFrame(WorkloadRecord& record, FrameWeights weights) {
    frameTimer.reset();
    frameTimer.start();
    WorkloadDrawData& drawData = record.drawData;
    view.weights = weights;
    // A match made for other draw data says nothing about this frame, which is then blended
    // without one.
    const FrameMatcher* const matched = matcher.frame().drawData == &drawData ? &matcher : nullptr;
    view.blended = blendFrame(drawData, matched, weights, view.aspectRatioScale, view.originExtension, record.camera);

    std::vector<BufferUploader*> uploaders;
    std::vector<BufferUploadJob> jobs;
    // Sends whole lists from element 0, unlike submitUploads, because blending can give other
    // values for every frame drawn.
    const auto upload = [&](auto& list, RenderBufferFlags flags, std::vector<RenderFormat> formats = {}) {
        jobs.push_back({list.data(), 0, list.size(), sizeof(list[0]), flags, std::move(formats), &list.buffers});
    };
    using enum RenderBufferFlags;
    if (view.blended.views) upload(drawData.blendedViewProjTransforms, STORAGE);
    if (view.blended.worlds) upload(drawData.blendedWorldTransforms, STORAGE);
    if (view.blended.tiles) upload(drawData.blendedTiles, STORAGE);
    if (matched && matched->frame().movesVertices) upload(drawData.velocities, FORMATTED, {RenderFormat::R16_SINT});
    if (!jobs.empty()) {
        blendUploader.submit(bindings.worker, jobs);
        uploaders.push_back(&blendUploader);
    }

    const uint32_t pairCount = uint32_t(drawData.framebufferPairs.size());
    // A stop at pair 0 draws one pair, and one past the end draws all, as does -1.
    const uint32_t endPair =
        record.debugStop.pairIndex < 0 ? pairCount : std::min(pairCount, uint32_t(record.debugStop.pairIndex) + 1);
    frameRenderer.beginFrame(drawData, view, uploaders);
    frameRenderer.drawPairs(0, endPair, uint32_t(drawData.drawCallTiles.size()));
    frameRenderer.endFrame();
    // The timer gives milliseconds, the average is in nanoseconds. Each frame moves it by an
    // eighth of the difference: from 8 ms, one of 16 ms makes it 9.
    frameTime += (frameTimer.end() * 1e6 - frameTime) / 8;
    frameTimer.pushHistory();
}

/// Some GPUs slow down between frames if nothing is asked of them.
void WorkloadQueue::idleLoop() {
    setCurrentThreadName("Ulvo Idle");
    std::unique_lock lock(idleMutex);
    while (running) {
        idleCondition.wait(lock, [this] { return idleActive || !running; });
        // Let go during the work, so that stop and updateConfig don't have to wait for the GPU.
        lock.unlock();
        // If the worker is in use, the GPU has work anyway, and waiting here would only hold up
        // frames. The execution ends before workerLock does, so it is finished while the worker is
        // still held.
        if (std::unique_lock workerLock(workerMutex, std::try_to_lock); workerLock && running) {
            const RenderWorkerExecution execution(bindings.worker);
            RenderCommandList& commands = *bindings.worker->commandList;
            commands.setPipeline(bindings.shaders->emptyCompute.pipeline.get());
            commands.setComputePipelineLayout(bindings.shaders->emptyCompute.pipelineLayout.get());
            commands.dispatch(1, 1, 1);
        }
        // Sleeps with neither lock held, so that a frame can begin meanwhile.
        sleepMilliseconds(1);
        lock.lock();
    }
}

} // namespace Ulvo
