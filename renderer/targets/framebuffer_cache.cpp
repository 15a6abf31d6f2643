/*
 * Looks up the framebuffers for a pair of targets by the hash of their key and builds them again
 * once a target's texture has changed. An entry remembers the generations it was built with, and
 * get() compares them with the targets' present ones. Entries point to targets without owning
 * them, so removeTarget() has to run before a target goes.
 */
#include "renderer/targets/framebuffer_cache.hpp"

#define XXH_INLINE_ALL
#include <xxhash.h>

namespace Ulvo {

uint64_t FramebufferKey::hash() const { return XXH3_64bits(this, sizeof *this); }

CachedFramebuffer& FramebufferCache::get(const FramebufferKey& key, RenderTarget* colorTarget,
                                         RenderTarget* depthTarget) {
    CachedFramebuffer& cached = framebuffers[key.hash()];
    const uint64_t colorGeneration = colorTarget ? colorTarget->generation : 0;
    const uint64_t depthGeneration = depthTarget ? depthTarget->generation : 0;
    // A null target counts as generation 0. A new entry has no framebuffer yet and is built below.
    if (cached.framebuffer && cached.colorGeneration == colorGeneration && cached.depthGeneration == depthGeneration)
        return cached;

    // Assigning the whole entry also drops both old framebuffers, so the read-only one stays null
    // without a depth target.
    cached = {.key = key,
              .colorTarget = colorTarget,
              .depthTarget = depthTarget,
              .colorGeneration = colorGeneration,
              .depthGeneration = depthGeneration};
    RenderTexture* color = colorTarget ? colorTarget->texture.get() : nullptr;
    if (!color && depthTarget) {
        depthTarget->setupDummy(device);
        color = depthTarget->dummyTexture.get();
    }
    RenderFramebufferDesc desc{.colorAttachments = &color,
                               .colorAttachmentsCount = color ? 1u : 0u,
                               .depthAttachment = depthTarget ? depthTarget->texture.get() : nullptr};
    cached.framebuffer = device->createFramebuffer(desc);
    if (depthTarget) {
        desc.depthAttachmentReadOnly = true;
        cached.depthReadOnlyFramebuffer = device->createFramebuffer(desc);
    }
    return cached;
}

// Compares addresses alone; null would take out every entry that lacks one of its targets.
void FramebufferCache::removeTarget(const RenderTarget* target) {
    std::erase_if(framebuffers, [&](const auto& entry) {
        return entry.second.colorTarget == target || entry.second.depthTarget == target;
    });
}

} // namespace Ulvo
