#pragma once

#include "renderer/common/timing.hpp"
#include "renderer/frame/frame_renderer.hpp"
#include "renderer/frame/interpolated_transforms.hpp"
#include "renderer/frame/record_ring.hpp"
#include "renderer/frame/shared_resources.hpp"
#include "renderer/motion/frame_schedule.hpp"

#include <thread>

namespace Ulvo {

struct WorkloadQueueBindings {
    RenderWorker* worker = nullptr;
    const ShaderLibrary* shaders = nullptr;
    RasterShaderCache* rasterShaders = nullptr;
    TextureCache* textureCache = nullptr;
    SharedResources* sharedResources = nullptr;
};

/// Draws the frames that display lists recorded, at the resolution and the rate that the player wants. A thread of its
/// own does it, so that the next frame can be recorded meanwhile.
class WorkloadQueue {
public:
    explicit WorkloadQueue(const WorkloadQueueBindings& bindings);
    ~WorkloadQueue();

    /// Hands over the ring's current record, and waits until there is another one to fill.
    void handOver();

    /// Lets the threads end, which they do when nobody keeps them waiting.
    void stop();

    /// Returns when the frame being drawn is done.
    void waitForIdle() { const std::lock_guard lock(workloadMutex); }

    /// Images come from console memory again. To be called while the queue is idle.
    void discardRenderTargets();

    RecordRing<WorkloadRecord> ring{true};
    ProfilingTimer workloadTimer{120}, frameTimer{120}, matchTimer{120};

    // For developers: the slow shader that can draw everything, in place of each state's own, and a sign where it drew.
    std::atomic<bool> ubershadersOnly = false, viewUbershaders = false;

private:
    void threadLoop();
    void idleLoop();
    bool updateConfig();
    RenderTargetKey listDrawnImages(const WorkloadDrawData& drawData);
    void findScreen(WorkloadDrawData& drawData);
    void drawWorkload(WorkloadRecord& record);
    std::vector<float> placeFrames(WorkloadRecord& record, const RenderTargetKey& shownImage);
    float drawFramesBetween(WorkloadRecord& record, const RenderTargetKey& shownImage, std::span<const float> places);
    void drawFrame(WorkloadRecord& record, FrameWeights weights);

    const WorkloadQueueBindings bindings;
    FrameRenderer frameRenderer;
    FramebufferOperations paintingOperations;
    BufferUploader blendUploader;
    FrameView view; // by the player's settings

    // For frames between the game's.
    FrameMatcher matcher;
    FrameSchedule schedule;
    double frameTime = 0; // nanoseconds that it takes to draw one, on average

    std::mutex workloadMutex; // held while a frame is drawn
    std::mutex workerMutex;   // and while the worker is used
    std::mutex idleMutex;
    std::condition_variable idleCondition;
    bool idleActive = false;
    std::atomic<bool> running = true;
    std::thread thread, idleThread;
};

} // namespace Ulvo
