/*
 * Gives a thread its own command queue, list and fence, and brings arrays to the GPU with the help
 * of a second thread. RenderWorkerExecution opens the worker's list, and its destructor closes it,
 * executes it and waits. BufferUploader::submit makes the buffers on the calling thread and hands
 * the jobs to threadLoop, which fills the upload buffers while the caller records barriers and
 * copies. Both sides read the same `jobs`, so the list may be replaced only once `pending` is
 * false.
 */
#include "renderer/gpu/render_worker.hpp"

#include <algorithm>
#include <cstring>

namespace Ulvo {

RenderWorker::RenderWorker(RenderDevice* device, const std::string& name, RenderCommandListType type)
    : device(device),
      name(name),
      commandQueue(device->createCommandQueue(type)),
      commandList(commandQueue->createCommandList(type)),
      commandFence(device->createCommandFence()) {}

void RenderWorker::execute() { commandQueue->executeCommandLists(commandList.get(), commandFence.get()); }

void RenderWorker::wait() { commandQueue->waitForCommandFence(commandFence.get()); }

void RenderWorker::bePatient() { calculations = std::make_unique<PatientThread>(name); }

void RenderWorker::calculate(const std::function<void()>& work) {
    if (calculations) calculations->run(work);
    else work();
}

RenderWorkerExecution::RenderWorkerExecution(RenderWorker* worker) : worker(worker) { worker->commandList->begin(); }

RenderWorkerExecution::~RenderWorkerExecution() {
    worker->commandList->end();
    worker->execute();
    worker->wait();
}

// The thread is the last member, so the mutex, conditions and flags exist before threadLoop uses
// them.
BufferUploader::BufferUploader() : thread(&BufferUploader::threadLoop, this) {}

BufferUploader::~BufferUploader() {
    {
        // Changed under the mutex, as otherwise the loop could test `running`, miss the
        // notification and then sleep on, and join would never return.
        const std::lock_guard lock(mutex);
        running = false;
    }
    jobsCondition.notify_one();
    thread.join();
}

// Makes buffers that hold the whole array when it has outgrown its own, with room to grow further.
static void prepareBuffers(RenderDevice* device, BufferUploadJob& job) {
    UploadBufferPair& pair = *job.destination;
    const uint64_t need = job.stride * job.end;
    // Even an empty job gets buffers if its pair has none yet, so that the default buffer and its
    // views exist afterwards.
    if (pair.defaultBuffer && (!job.hasWork() || pair.allocatedSize >= need)) return;

    pair.views.clear();
    // Half as much again, at least 256 bytes, rounded up to a multiple of 256: a need of 1000
    // gives 1500, then 1536.
    pair.allocatedSize = (std::max<uint64_t>(need * 3 / 2, 256) + 255) & ~uint64_t(255);
    pair.uploadBuffer = device->createBuffer({.size = pair.allocatedSize, .heapType = RenderHeapType::UPLOAD});
    pair.defaultBuffer = device->createBuffer({.size = pair.allocatedSize, .flags = job.bufferFlags});
    for (const RenderFormat format : job.formats)
        pair.views.push_back(pair.defaultBuffer->createBufferFormattedView(format));
    // New buffers hold nothing of the old contents, so a job for elements 90 to 100 now copies 0
    // to 100.
    job.begin = 0;
}

void BufferUploader::submit(RenderWorker* worker, const std::vector<BufferUploadJob>& newJobs) {
    {
        std::unique_lock lock(mutex);
        idleCondition.wait(lock, [this] { return !pending; });
        // The elements themselves aren't copied: what `data` points to must stay alive and
        // unchanged until waitForIdle returns.
        jobs = newJobs;
        for (BufferUploadJob& job : jobs) prepareBuffers(worker->device, job);
        pending = true;
    }
    jobsCondition.notify_one();
}

void BufferUploader::waitForIdle() {
    std::unique_lock lock(mutex);
    idleCondition.wait(lock, [this] { return !pending; });
}

static void copyToUploadBuffer(const BufferUploadJob& job) {
    // The upload buffer has the array's layout, so one offset serves both: elements 10 to 15 of 16
    // bytes are bytes 160 to 240.
    const RenderRange written{job.begin * job.stride, job.end * job.stride};
    RenderBuffer& buffer = *job.destination->uploadBuffer;
    void* const mapped = buffer.map();
    if (!mapped) return;
    std::memcpy(static_cast<char*>(mapped) + written.begin, static_cast<const char*>(job.data) + written.begin,
                written.end - written.begin);
    buffer.unmap(0, &written);
}

void BufferUploader::threadLoop() {
    setCurrentThreadName("Ulvo Buffer");
    std::unique_lock lock(mutex);
    while (true) {
        jobsCondition.wait(lock, [this] { return pending || !running; });
        if (!running) return;
        for (const BufferUploadJob& job : jobs)
            if (job.hasWork()) copyToUploadBuffer(job);
        pending = false;
        idleCondition.notify_all();
    }
}

void BufferUploader::recordBarriers(RenderWorker* worker, RenderBarrierStages stages, RenderBufferAccess access) {
    // Kept between calls so that its storage is reused; each thread has its own.
    thread_local std::vector<RenderBufferBarrier> barriers;
    barriers.clear();
    for (const BufferUploadJob& job : jobs)
        if (job.hasWork()) barriers.push_back({job.destination->defaultBuffer.get(), access});
    if (!barriers.empty())
        worker->commandList->barriers(stages, barriers.data(), uint32_t(barriers.size()), nullptr, 0);
}

void BufferUploader::recordCopyBarriers(RenderWorker* worker) {
    recordBarriers(worker, RenderBarrierStages::COPY, RenderBufferAccess::WRITE);
}

void BufferUploader::recordCopies(RenderWorker* worker) {
    for (const BufferUploadJob& job : jobs) {
        if (!job.hasWork()) continue;
        const uint64_t offset = job.begin * job.stride;
        worker->commandList->copyBufferRegion({job.destination->defaultBuffer.get(), offset},
                                              {job.destination->uploadBuffer.get(), offset},
                                              (job.end - job.begin) * job.stride);
    }
}

void BufferUploader::recordReadBarriers(RenderWorker* worker) {
    recordBarriers(worker, RenderBarrierStages::GRAPHICS | RenderBarrierStages::COMPUTE | RenderBarrierStages::COPY,
                   RenderBufferAccess::READ);
}

} // namespace Ulvo
