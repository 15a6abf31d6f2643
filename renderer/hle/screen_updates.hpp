/// What the console's screen shows: when it changes, the picture is handed to the present thread.
#pragma once

#include "renderer/frame/present_queue.hpp"
#include "renderer/hle/state.hpp"

namespace Ulvo {

class ScreenUpdates {
public:
    explicit ScreenUpdates(State& state) : state(state), core(state.core) {}

    /// Whether the screen turns to another image with this update.
    bool isChangedBy(const VideoInterface& vi) const { return vi.differs(lastVI); }

    /// To be called once a tick. `workloadId` is the last frame that was handed over.
    void update(const VideoInterface& vi, uint64_t workloadId);

    /// To be called when a frame was handed over: its picture may be wanted before the console's screen turns to it.
    void frameEnded(const WorkloadDrawData& frame, uint64_t workloadId);

    /// Has the last picture shown once more, by the settings of now. Only while the present queue is idle.
    void repeatPicture(uint64_t workloadId);

    uint64_t presentId = 0;                     // of the last picture handed over
    std::optional<SelectedImage> selectedImage; // for all pictures from now on
    VideoHistory viHistory;
    ProfilingTimer updateScreenTimer{120}, viChangedTimer{120};

private:
    bool showsEarly() const;
    void show(const VideoInterface& vi, uint64_t workloadId, bool isNew);
    bool uploadShownImage(const VideoInterface& vi, uint64_t workloadId);
    bool copyShownBytes(const VideoInterface& vi, RamSnapshotStore& copy);

    State& state;
    const ApplicationCore& core; // the state's
    VideoInterface lastVI;
    uint64_t lastFramebufferHash = 0;
    uint32_t updatesSinceChange = 0;
};

} // namespace Ulvo
