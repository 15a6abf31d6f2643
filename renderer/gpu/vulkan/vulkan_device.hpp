/*
 * Declares the device through which the renderer creates its GPU objects, each handed out behind
 * an abstract Render type. Construction picks no return path for failure, so the state of handle
 * tells whether the object is usable. The public fields are shared state that other Vulkan classes
 * read directly: framebuffers destroy their objects through handle, and the shader binding table
 * code takes its sizes and alignments from raytracingProperties. The lost flag runs the other way,
 * from the queues to whoever asks isLost.
 */
#pragma once

#include "renderer/gpu/render_interface.hpp"
#include "renderer/gpu/vulkan/vulkan_allocator.hpp"
#include "renderer/gpu/vulkan/vulkan_queue.hpp"

#include <volk.h>

#include <atomic>
#include <deque>
#include <vector>

namespace Ulvo {

class VulkanInterface;

// What is created from a device can hold a raw pointer back to it, as VulkanFramebuffer does, and
// needs it in its own destructor. Such objects must therefore be destroyed before the device.
class VulkanDevice final : public RenderDevice {
public:
    // A caller must test handle before using anything else; VulkanInterface::createDevice does so
    // and returns null in place of a device without one.
    explicit VulkanDevice(VulkanInterface* interface); // without a handle when no device will do
    ~VulkanDevice() override;

    std::unique_ptr<RenderDescriptorSet> createDescriptorSet(const RenderDescriptorSetDesc& desc) override;
    std::unique_ptr<RenderShader> createShader(const void* data, uint64_t size, const char* entryPointName,
                                               RenderShaderFormat format) override;
    std::unique_ptr<RenderSampler> createSampler(const RenderSamplerDesc& desc) override;
    std::unique_ptr<RenderPipeline> createComputePipeline(const RenderComputePipelineDesc& desc) override;
    std::unique_ptr<RenderPipeline> createGraphicsPipeline(const RenderGraphicsPipelineDesc& desc) override;
    std::unique_ptr<RenderPipeline> createRaytracingPipeline(const RenderRaytracingPipelineDesc& desc,
                                                             const RenderPipeline* previousPipeline) override;
    std::unique_ptr<RenderCommandQueue> createCommandQueue(RenderCommandListType type) override;
    std::unique_ptr<RenderBuffer> createBuffer(const RenderBufferDesc& desc) override;
    std::unique_ptr<RenderTexture> createTexture(const RenderTextureDesc& desc) override;
    std::unique_ptr<RenderAccelerationStructure>
    createAccelerationStructure(const RenderAccelerationStructureDesc& desc) override;
    std::unique_ptr<RenderPool> createPool(const RenderPoolDesc& desc) override;
    std::unique_ptr<RenderPipelineLayout> createPipelineLayout(const RenderPipelineLayoutDesc& desc) override;
    std::unique_ptr<RenderCommandFence> createCommandFence() override;
    std::unique_ptr<RenderCommandSemaphore> createCommandSemaphore() override;
    std::unique_ptr<RenderFramebuffer> createFramebuffer(const RenderFramebufferDesc& desc) override;
    // Only fills in the record and its sizes on the CPU; no GPU build is started. The meshes'
    // buffers must exist already, because their device addresses are written into the record.
    void setBottomLevelASBuildInfo(RenderBottomLevelASBuildInfo& buildInfo, const RenderBottomLevelASMesh* meshes,
                                   uint32_t meshCount, bool preferFastBuild, bool preferFastTrace) override;
    void setTopLevelASBuildInfo(RenderTopLevelASBuildInfo& buildInfo, const RenderTopLevelASInstance* instances,
                                uint32_t instanceCount, bool preferFastBuild, bool preferFastTrace) override;
    void setShaderBindingTableInfo(RenderShaderBindingTableInfo& tableInfo, const RenderShaderBindingGroups& groups,
                                   const RenderPipeline* pipeline, RenderDescriptorSet** descriptorSets,
                                   uint32_t descriptorSetCount) override;
    // Returns a reference to a member, as getDescription does, so it must not be kept longer than
    // the device.
    const RenderDeviceCapabilities& getCapabilities() const override { return capabilities; }
    const RenderDeviceDescription& getDescription() const override { return description; }
    RenderSampleCounts getSampleCountsSupported(RenderFormat format) const override;
    bool reservedQueryA() const override { return false; }
    bool reservedQueryB() const override { return false; }
    bool isLost() const override { return lost; }

    uint32_t getFamilyIndex(RenderCommandListType type) const;
    // What the debugger and the validation layer call an object; does nothing while validation is off.
    void setObjectName(VkObjectType type, uint64_t object, const std::string& name) const;

    VkDevice handle = VK_NULL_HANDLE;
    // Not owned. Vulkan requires a device to be destroyed before its instance, so the interface
    // must outlive this object.
    VulkanInterface* interface;
    // VulkanInterface::leaveOut reads this to remember which GPU to leave out.
    VkPhysicalDevice physicalDevice = VK_NULL_HANDLE;
    VkPhysicalDeviceProperties properties{};
    // All zero without ray tracing, and without sample locations.
    VkPhysicalDeviceRayTracingPipelinePropertiesKHR raytracingProperties{
        .sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_RAY_TRACING_PIPELINE_PROPERTIES_KHR};
    // The sType is preset because Vulkan recognises a structure in a pNext chain by that field
    // alone.
    VkPhysicalDeviceSampleLocationsPropertiesEXT sampleLocationsProperties{
        .sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_SAMPLE_LOCATIONS_PROPERTIES_EXT};
    std::unique_ptr<VulkanAllocator> allocator;

    std::vector<VkQueueFamilyProperties> families;
    // Adding a queue at the end of a deque does not move the queues already there, so pointers to
    // them stay valid; a vector could move them.
    std::vector<std::deque<VulkanQueue>> queues; // by family
    std::vector<uint32_t> usedFamilies;          // each once; with several, resources are shared between them

    RenderDeviceCapabilities capabilities;
    RenderDeviceDescription description;
    bool loadStoreOpNoneSupported = false;
    // Atomic so that one thread can ask isLost while another sets the flag, without a data race.
    std::atomic<bool> lost = false; // noticed by the queues, which hear of it with every frame

private:
    bool open(VkPhysicalDevice candidate);

    uint32_t directFamily = 0;
    uint32_t computeFamily = 0;
    uint32_t copyFamily = 0;
};

} // namespace Ulvo
