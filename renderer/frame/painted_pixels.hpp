#pragma once

#include "renderer/frame/framebuffer_operations.hpp"

#include <mutex>

namespace Ulvo {

/// What the game's processor painted over the images of a frame, on its way to those that the player sees. It belongs
/// there before the picture is shown and before the next frame is drawn, whichever comes first.
class PaintedPixels {
public:
    std::mutex mutex;                // guards the textures
    FramebufferTexturePool textures; // with the pixels

    /// Where the pixels belong. With the mutex held.
    void add(std::span<const FramebufferOperation> operations, uint64_t workloadId);

    /// Whether any belong into frames up to this one.
    bool has(uint64_t workloadId);

    /// Puts what was painted over frames up to this one into their images.
    void apply(uint64_t workloadId, FramebufferOperations& images, RenderWorker* worker);

private:
    struct Painted {
        uint64_t workloadId;
        FramebufferOperation operation;
    };
    std::vector<Painted> waiting;
};

} // namespace Ulvo
