#pragma once

#include "renderer/targets/render_target_manager.hpp"

#include <condition_variable>
#include <mutex>
#include <vector>

namespace Ulvo {

/// Frames between two of the game's, on their way from the thread that draws them to the one that shows them.
class FramesBetween {
public:
    // For the thread that draws them.

    /// They lead up to the game's frame with that id, and stand for one of its images.
    void begin(uint64_t workloadId, const RenderTargetKey& ofImage) {
        std::unique_lock lock(mutex);
        changed.wait(lock, [this] { return !reading; });
        current = workloadId;
        image = ofImage;
        shown = 0;
        drawn.clear();
    }
    /// The target stays as it is until the next begin or skip.
    void add(RenderTarget& frame) {
        change([&] { drawn.push_back(&frame); });
    }
    /// To be called for each of the game's frames, with frames in between or without. `showFrame` is clear when the
    /// last one in between stands for the game's as well.
    void end(uint64_t workloadId, bool showFrame) {
        change([&] {
            ended = workloadId;
            showsFrame = showFrame;
        });
    }

    // For the thread that shows them.

    /// Waits for the next one, to be given back by `release`. Null when there is none, or when `isWanted` refuses their
    /// image.
    template <class F> RenderTarget* next(uint64_t workloadId, F isWanted) {
        std::unique_lock lock(mutex);
        const auto hasNext = [&] { return current == workloadId && shown < drawn.size(); };
        changed.wait(lock, [&] { return hasNext() || ended >= workloadId || stopped; });
        if (stopped || !hasNext() || !isWanted(image)) return nullptr;
        reading = true;
        return drawn[shown++];
    }
    void release() {
        change([&] { reading = false; });
    }
    /// After the last one: whether the game's own frame is still to be shown.
    bool leadsToFrame() {
        const std::lock_guard lock(mutex);
        return showsFrame;
    }

    /// Forgets those that weren't shown: behind the game's own frame they would go back in time.
    void skip() {
        std::unique_lock lock(mutex);
        changed.wait(lock, [this] { return !reading; });
        shown = drawn.size();
    }

    void stop() {
        change([&] { stopped = true; });
    }

private:
    template <class F> void change(F apply) {
        {
            const std::lock_guard lock(mutex);
            apply();
        }
        changed.notify_all();
    }

    std::mutex mutex;
    std::condition_variable changed;
    uint64_t current = 0, ended = 0; // ids
    RenderTargetKey image;
    bool showsFrame = true;
    std::vector<RenderTarget*> drawn;
    size_t shown = 0;
    bool reading = false; // one of them
    bool stopped = false;
};

} // namespace Ulvo
