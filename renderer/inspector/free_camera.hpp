/// A camera that developers fly through the scene.
#pragma once

#include "renderer/frame/workload_draw_data.hpp"

namespace Ulvo {

struct FreeCamera {
    bool enabled = false;
    SceneCamera camera{identityMatrix, identityMatrix};
    float nearPlane = 1, farPlane = 1000;

    /// Begins where the game's own camera is.
    void setFromProjection(const WorkloadDrawData& frame, const Projection& projection);

    /// What the mouse does while its middle button is held: move to the sides, forwards with Ctrl, or look around with
    /// Alt. `movement` is in parts of the window.
    enum class Mode { Pan, Dolly, Look };
    void move(Mode mode, float2 movement);
};

} // namespace Ulvo
