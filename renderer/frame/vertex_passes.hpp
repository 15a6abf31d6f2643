/// What the console's geometry processor did with a frame's vertices, done by compute shaders before anything is drawn.
#pragma once

#include "renderer/frame/workload_draw_data.hpp"
#include "renderer/shaders/shader_constants.hpp"

namespace Ulvo {

/// Transforms and lights the vertices that are new since the last setup, and then changes those that the game changed.
class RSPProcessPass {
public:
    explicit RSPProcessPass(RenderDevice* device) : processSet(device), modifySet(device) {}

    void setup(WorkloadDrawData& drawData, FrameWeights weights, const BlendedParts& blended);
    void dispatch(RenderWorker* worker, const ShaderLibrary& shaders, const WorkloadDrawData& drawData);

private:
    RSPProcessCB constants{};
    RSPModifyCB modifyConstants{};
    RSPProcessDescriptorSet processSet;
    RSPModifyDescriptorSet modifySet;
};

} // namespace Ulvo
