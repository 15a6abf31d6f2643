/// Finds the render target that stands for an image of the console, frame after frame.
#pragma once

#include "renderer/targets/ram_framebuffer.hpp"
#include "renderer/targets/render_target.hpp"

#include <memory>
#include <unordered_map>

namespace Ulvo {

/// One target serves every height of an image.
struct RenderTargetKey {
    uint32_t address = 0;
    uint32_t width = 0;
    uint32_t siz = 0;
    ImageUsage usage = ImageUsage::None;

    RenderTargetKey() = default;
    RenderTargetKey(uint32_t address, uint32_t width, uint32_t siz, ImageUsage usage)
        : address(address), width(width), siz(siz), usage(usage) {}
    RenderTargetKey(const RamFramebuffer& image, ImageUsage usage)
        : RenderTargetKey(image.addressStart, image.width, image.siz, usage) {}

    bool isEmpty() const { return width == 0 || usage == ImageUsage::None; }
    uint64_t hash() const;

    bool operator==(const RenderTargetKey&) const = default;
};
static_assert(sizeof(RenderTargetKey) == 16);

/// No locks: its users take turns.
class RenderTargetManager {
public:
    /// Never null. A new target has no texture until it is resized. While a borrowed target stands in for the key, it
    /// is the one returned, unless `ignoreOverride` is set.
    RenderTarget* get(const RenderTargetKey& key, bool ignoreOverride = false);

    /// Lets a target that belongs to the caller stand in for the key until it is removed.
    void add(const RenderTargetKey& key, RenderTarget* target);
    void remove(const RenderTargetKey& key);

    // For targets made from now on.
    void setMultisampling(const RenderMultisampling& description) { multisampling = description; }
    void setHighPrecisionColor(bool enabled) { highPrecisionColor = enabled; }

    const RenderMultisampling& getMultisampling() const { return multisampling; }
    bool usesHighPrecisionColor() const { return highPrecisionColor; }

    /// Leaves borrowed targets in place.
    void destroyAll() { targetMap.clear(); }

private:
    std::unordered_map<uint64_t, std::unique_ptr<RenderTarget>> targetMap;
    std::unordered_map<uint64_t, RenderTarget*> overrideMap;
    RenderMultisampling multisampling;
    bool highPrecisionColor = false;
};

} // namespace Ulvo
