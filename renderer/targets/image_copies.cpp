/*
 * Keeps pictures of render targets in slots that add fills in order, then writeTo copies them into
 * the targets that a manager holds under the same keys.
 */
#include "renderer/targets/image_copies.hpp"

#include "renderer/gpu/render_worker.hpp"

#include <algorithm>
#include <span>

namespace Ulvo {

static void copy(RenderWorker* worker, const RenderTarget& from, RenderTarget& to) {
    if (from.isEmpty() || to.isEmpty()) return;
    const RenderTextureBarrier copied[] = {{from.texture.get(), RenderTextureLayout::COPY_SOURCE},
                                           {to.texture.get(), RenderTextureLayout::COPY_DEST}};
    worker->commandList->barriers(RenderBarrierStages::COPY, nullptr, 0, copied, 2);
    worker->commandList->copyTexture(to.texture.get(), from.texture.get());
    // Only the main texture was written, so a picture resolved from it earlier is out of date.
    to.markForResolve();
}

void ImageCopies::add(RenderWorker* worker, const RenderTargetKey& key, const RenderTarget& target) {
    if (std::ranges::count(std::span(copies).first(count), key, &Copy::key)) return;
    if (count == copies.size()) copies.emplace_back();
    auto& [usedKey, made] = copies[count++];
    usedKey = key;
    // A whole-texture copy needs equal size, format and sample count. The size is compared for
    // equality because resize only grows: a slot of 640x480 can't become 320x240, so it gets a new
    // target.
    const bool fits = made && made->usage == target.usage && made->usesHDR == target.usesHDR &&
                      made->multisampling.sampleCount == target.multisampling.sampleCount &&
                      made->width == target.width && made->height == target.height;
    if (!fits) {
        made = std::make_unique<RenderTarget>(target.addressId, target.usage, target.multisampling, target.usesHDR);
        made->resize(worker, target.width, target.height);
    }
    copy(worker, target, *made);
}

void ImageCopies::writeTo(RenderWorker* worker, RenderTargetManager& targets) const {
    for (const auto& [key, made] : std::span(copies).first(count)) copy(worker, *made, *targets.get(key));
}

} // namespace Ulvo
