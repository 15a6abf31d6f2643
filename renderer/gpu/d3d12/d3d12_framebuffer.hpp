/*
 * Holds what is needed to bind a set of render targets: their descriptor handles, their common
 * size and whether all of them can be drawn to.
 */
#pragma once

#include "renderer/gpu/d3d12/d3d12_headers.hpp"
#include "renderer/gpu/render_interface.hpp"

#include <vector>

namespace Ulvo {

class D3D12Texture;

class D3D12Framebuffer final : public RenderFramebuffer {
public:
    explicit D3D12Framebuffer(const RenderFramebufferDesc& desc);

    uint32_t getWidth() const override { return width; }
    uint32_t getHeight() const override { return height; }

    uint32_t width = 0;
    uint32_t height = 0;
    bool isComplete = false; // false when an attachment can't be drawn to
    std::vector<D3D12_CPU_DESCRIPTOR_HANDLE> colorHandles;
    // Not owned; null without depth. The texture has to outlive its use here.
    const D3D12Texture* depthTarget;
    D3D12_CPU_DESCRIPTOR_HANDLE depthHandle{}; // 0 without depth
};

} // namespace Ulvo
