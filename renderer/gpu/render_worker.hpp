#pragma once

#include "renderer/common/threads.hpp"
#include "renderer/gpu/render_interface.hpp"

#include <condition_variable>
#include <mutex>
#include <thread>

namespace Ulvo {

/// What one thread needs to give the GPU work.
class RenderWorker {
public:
    RenderWorker(RenderDevice* device, const std::string& name, RenderCommandListType type);

    void execute();
    void wait(); // until what was executed is done

    /// Long calculations for what the GPU is to get go through `calculate`. Once the worker is patient, they leave the
    /// processor to everybody else.
    void bePatient();
    void calculate(const std::function<void()>& work);

    RenderDevice* device;
    std::string name;
    std::unique_ptr<RenderCommandQueue> commandQueue;
    std::unique_ptr<RenderCommandList> commandList;
    std::unique_ptr<RenderCommandFence> commandFence;

private:
    std::unique_ptr<PatientThread> calculations;
};

/// While it lives the worker's command list records; then it is executed and waited for.
class RenderWorkerExecution {
public:
    explicit RenderWorkerExecution(RenderWorker* worker);
    ~RenderWorkerExecution();
    RenderWorkerExecution(const RenderWorkerExecution&) = delete;

private:
    RenderWorker* worker;
};

/// An array's way to the GPU, through memory that the processor writes.
struct UploadBufferPair {
    std::unique_ptr<RenderBuffer> uploadBuffer;
    std::unique_ptr<RenderBuffer> defaultBuffer;
    std::vector<std::unique_ptr<RenderBufferFormattedView>> views; // of the default buffer, one for each format
    uint64_t allocatedSize = 0;                                    // bytes, of either buffer
};

/// The elements from `begin` to `end` of an array.
struct BufferUploadJob {
    const void* data = nullptr; // element 0
    uint64_t begin = 0;
    uint64_t end = 0;
    uint64_t stride = 0; // bytes
    RenderBufferFlags bufferFlags = RenderBufferFlags::NONE;
    std::vector<RenderFormat> formats;
    UploadBufferPair* destination = nullptr;

    bool hasWork() const { return data && end > begin; }
};

/// Copies arrays into upload buffers on a thread of its own. The buffers exist when submit returns; before the commands
/// that copy them on are executed, waitForIdle must have returned.
class BufferUploader {
public:
    BufferUploader();
    ~BufferUploader();
    BufferUploader(const BufferUploader&) = delete;

    void submit(RenderWorker* worker, const std::vector<BufferUploadJob>& newJobs);
    void waitForIdle();

    /// Recorded in this order for what was submitted last; with several uploaders, each step for all of them.
    void recordCopyBarriers(RenderWorker* worker);
    void recordCopies(RenderWorker* worker);
    void recordReadBarriers(RenderWorker* worker);

private:
    void recordBarriers(RenderWorker* worker, RenderBarrierStages stages, RenderBufferAccess access);
    void threadLoop();

    std::vector<BufferUploadJob> jobs;
    std::mutex mutex; // held while the jobs are copied
    std::condition_variable jobsCondition;
    std::condition_variable idleCondition;
    bool pending = false;
    bool running = true;
    std::thread thread;
};

} // namespace Ulvo
