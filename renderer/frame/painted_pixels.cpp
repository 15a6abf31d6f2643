/*
 * Queues painted operations by workload id and runs them on the images in one batch. Both `has`
 * and `apply` look from the front, so they rely on `add` being called with ids that don't
 * decrease.
 */
#include "renderer/frame/painted_pixels.hpp"

#include <algorithm>

namespace Ulvo {

void PaintedPixels::add(std::span<const FramebufferOperation> operations, uint64_t workloadId) {
    for (const FramebufferOperation& operation : operations) waiting.push_back({workloadId, operation});
}

bool PaintedPixels::has(uint64_t workloadId) {
    const std::lock_guard lock(mutex);
    return !waiting.empty() && waiting.front().workloadId <= workloadId;
}

void PaintedPixels::apply(uint64_t workloadId, FramebufferOperations& images, RenderWorker* worker) {
    const std::lock_guard lock(mutex);
    const auto isLater = [=](const Painted& painted) { return painted.workloadId > workloadId; };
    const auto end = std::ranges::find_if(waiting, isLater);
    if (end == waiting.begin()) return;

    std::vector<FramebufferOperation> operations;
    for (auto painted = waiting.begin(); painted != end; ++painted) operations.push_back(painted->operation);
    waiting.erase(waiting.begin(), end);
    {
        // This scope closes before the uploads' textures go back to the pool, as the operations
        // still read them until the execution has ended.
        const RenderWorkerExecution execution(worker);
        images.execute(operations, textures, {}, 0, 0);
    }
    for (const FramebufferOperation& operation : operations)
        if (const auto* upload = std::get_if<RamUploadOperation>(&operation)) textures.release(upload->poolTextureId);
}

} // namespace Ulvo
