/// The framebuffer objects for every colour and depth target that are drawn into together.
#pragma once

#include "renderer/targets/render_target_manager.hpp"

#include <memory>
#include <unordered_map>

namespace Ulvo {

struct FramebufferKey {
    RenderTargetKey colorKey, depthKey; // empty without such a target
    uint32_t discriminator = 0;         // tells borrowed colour targets apart

    uint64_t hash() const;
};
static_assert(sizeof(FramebufferKey) == 36);

/// Without a colour target the depth target's dummyTexture is the colour attachment, since all pipelines that draw the
/// game write one. Whoever binds it brings it to the colour-write layout first.
struct CachedFramebuffer {
    FramebufferKey key;
    RenderTarget* colorTarget = nullptr;
    RenderTarget* depthTarget = nullptr;
    std::unique_ptr<RenderFramebuffer> framebuffer;
    std::unique_ptr<RenderFramebuffer> depthReadOnlyFramebuffer; // only with a depth target
    uint64_t colorGeneration = 0, depthGeneration = 0;           // of the textures that the framebuffers bind
};

class FramebufferCache {
public:
    explicit FramebufferCache(RenderDevice* d) : device(d) {}

    /// The key has to name the targets, either of which may be null.
    CachedFramebuffer& get(const FramebufferKey& key, RenderTarget* colorTarget, RenderTarget* depthTarget);

    void destroyCachedFramebuffers() { framebuffers.clear(); }

    /// To be called when a target was resized or is about to go.
    void removeTarget(const RenderTarget* target);

private:
    RenderDevice* device;
    std::unordered_map<uint64_t, CachedFramebuffer> framebuffers;
};

} // namespace Ulvo
