/// What developers see of the last frame, and how they look at it: the tab "Debugger", and the list of draw calls under
/// the mouse.
#pragma once

#include "renderer/frame/present_queue.hpp"
#include "renderer/inspector/frame_details.hpp"
#include "renderer/inspector/free_camera.hpp"

namespace Ulvo {

/// The draw calls at a point of the console's picture, the nearest first. Rectangles have no depth: the later one is
/// drawn, the nearer it counts.
std::vector<CallIndices> findDrawCalls(const WorkloadDrawData& frame, float2 point);

class DebuggerInspector {
public:
    /// The tab, for one frame of the UI. `details` has the last frame, and tells afterwards what is to happen.
    void draw(FrameDetails& details, const VideoInterface& vi, bool& paused);

    /// Lists the draw calls at a point. drawCallPopup shows the list.
    void drawCallList(const WorkloadDrawData& frame, float2 point);
    /// To be called with each frame of the UI, before the tab. True when a call was chosen: the tab shows it.
    bool drawCallPopup(const WorkloadDrawData& frame, FindWritingRoutines* writingRoutines);

    /// Puts the view's settings into a frame that is about to be drawn.
    void applyTo(WorkloadRecord& record) const;
    void forgetMouse() { hovered.clear(); }

    /// The image that the screen is to show in place of its own.
    std::optional<SelectedImage> selectedImage(const WorkloadDrawData& frame) const;

    FreeCamera freeCamera;

private:
    void drawView(const WorkloadDrawData& frame);
    void drawStatistics(const WorkloadDrawData& frame);
    void drawVideoInterface(const VideoInterface& vi);
    void drawWarnings(const WorkloadDrawData& frame);
    void drawMarkers(FrameDetails& details);
    void drawRecords(const WorkloadDrawData& frame);
    void select(CallIndices place, int32_t tile = -1, int32_t load = -1);
    template <class Has> void selectWhere(const WorkloadDrawData& frame, Has has, int32_t tile, int32_t load);
    uint32_t highlightOf(const WorkloadDrawData& frame, const Projection& projection, const DrawCall& call) const;

    std::optional<CallIndices> selected; // to be revealed by the next tab
    int32_t selectedTile = -1, selectedLoad = -1;
    std::vector<CallIndices> hovered, popupCalls;
    bool popupRequested = false;

    bool viewDepthBuffer = false, viewTransformGroups = false, viewNativeSamplers = false;
    int32_t viewFramebuffer = -1, viewDrawCall = -1;
    float interpolationWeight = 1;
};

} // namespace Ulvo
