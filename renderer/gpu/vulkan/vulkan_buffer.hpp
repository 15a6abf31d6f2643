#pragma once

#include "renderer/gpu/render_interface.hpp"
#include "renderer/gpu/vulkan/vulkan_allocator.hpp"

#include <volk.h>

#include <vector>

namespace Ulvo {

class VulkanDevice;
class VulkanPool;

class VulkanBuffer final : public RenderBuffer {
public:
    VulkanBuffer(VulkanDevice* device, VulkanPool* pool, const RenderBufferDesc& desc); // the pool may be null
    ~VulkanBuffer() override;

    void* map(uint32_t subresource, const RenderRange* readRange) override;
    void unmap(uint32_t, const RenderRange*) override {} // upload and readback memory is mapped for good and coherent
    std::unique_ptr<RenderBufferFormattedView> createBufferFormattedView(RenderFormat format) override;
    void setName(const std::string& name) override;

    VkDeviceAddress getAddress() const; // of buffers for ray tracing

    VkBuffer handle = VK_NULL_HANDLE;
    VulkanDevice* device;
    VulkanAllocation allocation;
    std::vector<uint8_t> standIn; // takes what is written to an upload buffer that got no memory
    RenderBufferDesc desc;
    /// That may use it since its last barrier; before the first one it can be anywhere.
    RenderBarrierStages barrierStages =
        RenderBarrierStages::GRAPHICS | RenderBarrierStages::COMPUTE | RenderBarrierStages::COPY;
};

class VulkanBufferFormattedView final : public RenderBufferFormattedView {
public:
    VulkanBufferFormattedView(VulkanBuffer* buffer, RenderFormat format);
    ~VulkanBufferFormattedView() override;

    VkBufferView handle = VK_NULL_HANDLE;
    VulkanBuffer* buffer;
};

} // namespace Ulvo
