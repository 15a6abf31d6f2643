/// What the game's processor does to the images that were drawn.
#include "renderer/hle/state.hpp"

#include "renderer/gpu/render_worker.hpp"

namespace Ulvo {

void State::checkFramebuffers() {
    if (!checkFramebuffersPending) return;
    checkFramebuffersPending = false;
    resourceMaps.snapshotFramebufferMemory(recording->imageSnapshots, rdram, recording->endedPairCount);
    resourceMaps.detectCpuChanges(rdram, changedFramebuffers, true);
    if (changedFramebuffers.empty() || !core.framebufferGraphicsWorker) return; // nothing of them is on a GPU
    {
        const RenderWorkerExecution execution(core.framebufferGraphicsWorker);
        resourceMaps.uploadChangedFramebuffers(core.framebufferGraphicsWorker, changedFramebuffers,
                                               recording->changedPixels, rdram, true, pendingFramebufferOperations,
                                               pendingFramebufferIds, *core.shaderLibrary);
    }
    resourceMaps.forgetPixels(pendingFramebufferIds);
}

} // namespace Ulvo
