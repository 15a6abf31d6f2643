/// Copies of render targets, for whoever needs the same pictures in targets of its own.
#pragma once

#include "renderer/targets/render_target_manager.hpp"

#include <memory>
#include <vector>

namespace Ulvo {

/// The textures stay for the next round. Both ways record into the worker's command list.
class ImageCopies {
public:
    void clear() { count = 0; }
    bool isEmpty() const { return count == 0; }

    /// Copies each target once, however often it is added.
    void add(RenderWorker* worker, const RenderTargetKey& key, const RenderTarget& target);

    /// Fills the targets with the same keys.
    void writeTo(RenderWorker* worker, RenderTargetManager& targets) const;

private:
    struct Copy {
        RenderTargetKey key;
        std::unique_ptr<RenderTarget> target;
    };
    std::vector<Copy> copies;
    size_t count = 0; // in use
};

} // namespace Ulvo
