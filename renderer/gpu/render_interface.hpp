/// Everything the renderer asks of a GPU. Whoever creates an object owns it; the device and the queue that made it must
/// outlive it. A creation that the graphics API refuses is told on standard error and gives an object without content;
/// only the interface and the device are null instead. Commands that need such an object are left out.
#pragma once

#include "renderer/gpu/render_types.hpp"

#include <memory>

namespace Ulvo {

class RenderCommandList;
class RenderSwapChain;

class RenderCommandFence {
public:
    virtual ~RenderCommandFence() = default;
};

class RenderCommandSemaphore {
public:
    virtual ~RenderCommandSemaphore() = default;
};

class RenderBufferFormattedView {
public:
    virtual ~RenderBufferFormattedView() = default;
};

class RenderTextureView {
public:
    virtual ~RenderTextureView() = default;
};

class RenderAccelerationStructure {
public:
    virtual ~RenderAccelerationStructure() = default;
};

class RenderShader {
public:
    virtual ~RenderShader() = default;
};

class RenderSampler {
public:
    virtual ~RenderSampler() = default;
};

class RenderPipelineLayout {
public:
    virtual ~RenderPipelineLayout() = default;
};

class RenderPipeline {
public:
    virtual ~RenderPipeline() = default;

    virtual bool isValid() const = 0; // false when the graphics API refused to make it

    /// A ray-tracing program by its name; 0 for other pipelines.
    virtual RenderPipelineProgram getProgram(const std::string& name) const = 0;
};

class RenderBuffer {
public:
    virtual ~RenderBuffer() = default;

    /// A null range stands for the whole buffer. Upload buffers can always be written to; others may give null.
    virtual void* map(uint32_t subresource = 0, const RenderRange* readRange = nullptr) = 0;
    virtual void unmap(uint32_t subresource = 0, const RenderRange* writtenRange = nullptr) = 0;
    virtual std::unique_ptr<RenderBufferFormattedView> createBufferFormattedView(RenderFormat format) = 0;
    virtual void setName(const std::string& name) = 0;
};

class RenderTexture {
public:
    virtual ~RenderTexture() = default;

    virtual bool isValid() const = 0; // false when the graphics API refused to make it
    virtual std::unique_ptr<RenderTextureView> createTextureView(const RenderTextureViewDesc& desc) = 0;
    virtual void setName(const std::string& name) = 0;
};

class RenderPool {
public:
    virtual ~RenderPool() = default;

    virtual std::unique_ptr<RenderBuffer> createBuffer(const RenderBufferDesc& desc) = 0;
    virtual std::unique_ptr<RenderTexture> createTexture(const RenderTextureDesc& desc) = 0;
};

class RenderFramebuffer {
public:
    virtual ~RenderFramebuffer() = default;

    virtual uint32_t getWidth() const = 0;
    virtual uint32_t getHeight() const = 0;
};

/// Descriptors are counted through the set's ranges in order.
class RenderDescriptorSet {
public:
    virtual ~RenderDescriptorSet() = default;

    /// A size of 0 stands for the whole buffer.
    virtual void setBuffer(uint32_t descriptorIndex, const RenderBuffer* buffer, uint64_t bufferSize = 0,
                           const RenderBufferStructuredView* structuredView = nullptr,
                           const RenderBufferFormattedView* formattedView = nullptr) = 0;
    /// The layout is the one in which the shader will find the texture.
    virtual void setTexture(uint32_t descriptorIndex, const RenderTexture* texture, RenderTextureLayout layout,
                            const RenderTextureView* textureView = nullptr) = 0;
    virtual void setSampler(uint32_t descriptorIndex, const RenderSampler* sampler) = 0;
    virtual void setAccelerationStructure(uint32_t descriptorIndex,
                                          const RenderAccelerationStructure* accelerationStructure) = 0;
};

class RenderSwapChain {
public:
    virtual ~RenderSwapChain() = default;

    virtual bool present(uint32_t textureIndex, RenderCommandSemaphore** waitSemaphores,
                         uint32_t waitSemaphoreCount) = 0;
    /// Blocks until another frame can be taken.
    virtual void wait() = 0;
    /// Fits the textures to the window; false when it has no area.
    virtual bool resize() = 0;
    virtual bool needsResize() const = 0;
    virtual void setVsyncEnabled(bool vsyncEnabled) = 0;
    virtual bool isVsyncEnabled() const = 0;
    virtual uint32_t getWidth() const = 0;
    virtual uint32_t getHeight() const = 0;
    virtual RenderTexture* getTexture(uint32_t textureIndex) = 0;
    virtual uint32_t getTextureCount() const = 0; // 0 when nothing can ever be presented
    virtual bool acquireTexture(RenderCommandSemaphore* signalSemaphore, uint32_t* textureIndex) = 0;
    virtual RenderWindow getWindow() const = 0;
    virtual bool isEmpty() const = 0;
    virtual uint32_t getRefreshRate() const = 0; // Hz; 0 when unknown
};

/// One thread records a list at a time, between begin and end. What is bound lasts until end.
class RenderCommandList {
public:
    virtual ~RenderCommandList() = default;

    virtual void begin() = 0;
    virtual void end() = 0;
    /// Brings each buffer to its access and each texture to its layout, for use by the stages.
    virtual void barriers(RenderBarrierStages stages, const RenderBufferBarrier* bufferBarriers,
                          uint32_t bufferBarriersCount, const RenderTextureBarrier* textureBarriers,
                          uint32_t textureBarriersCount) = 0;
    virtual void dispatch(uint32_t groupCountX, uint32_t groupCountY, uint32_t groupCountZ) = 0;
    virtual void traceRays(uint32_t width, uint32_t height, uint32_t depth, RenderBufferReference shaderBindingTable,
                           const RenderShaderBindingGroupsInfo& groupsInfo) = 0;
    virtual void drawInstanced(uint32_t vertexCountPerInstance, uint32_t instanceCount, uint32_t startVertexLocation,
                               uint32_t startInstanceLocation) = 0;
    virtual void drawIndexedInstanced(uint32_t indexCountPerInstance, uint32_t instanceCount,
                                      uint32_t startIndexLocation, int32_t baseVertexLocation,
                                      uint32_t startInstanceLocation) = 0;
    virtual void setPipeline(const RenderPipeline* pipeline) = 0;
    virtual void setComputePipelineLayout(const RenderPipelineLayout* pipelineLayout) = 0;
    virtual void setComputePushConstants(uint32_t rangeIndex, const void* data) = 0;
    virtual void setComputeDescriptorSet(RenderDescriptorSet* descriptorSet, uint32_t setIndex) = 0;
    virtual void setGraphicsPipelineLayout(const RenderPipelineLayout* pipelineLayout) = 0;
    virtual void setGraphicsPushConstants(uint32_t rangeIndex, const void* data) = 0;
    virtual void setGraphicsDescriptorSet(RenderDescriptorSet* descriptorSet, uint32_t setIndex) = 0;
    virtual void setRaytracingPipelineLayout(const RenderPipelineLayout* pipelineLayout) = 0;
    virtual void setRaytracingPushConstants(uint32_t rangeIndex, const void* data) = 0;
    virtual void setRaytracingDescriptorSet(RenderDescriptorSet* descriptorSet, uint32_t setIndex) = 0;
    virtual void setIndexBuffer(const RenderIndexBufferView* view) = 0;
    /// One input slot for every view gives its stride.
    virtual void setVertexBuffers(uint32_t startSlot, const RenderVertexBufferView* views, uint32_t viewCount,
                                  const RenderInputSlot* inputSlots) = 0;
    virtual void setViewports(const RenderViewport* viewports, uint32_t count) = 0;
    virtual void setScissors(const RenderRect* scissorRects, uint32_t count) = 0;
    virtual void setFramebuffer(const RenderFramebuffer* framebuffer) = 0;
    /// Both clear the whole attachment when no rectangle is given.
    virtual void clearColor(uint32_t attachmentIndex = 0, RenderColor color = {},
                            const RenderRect* clearRects = nullptr, uint32_t clearRectsCount = 0) = 0;
    virtual void clearDepth(bool clearDepth = true, float depthValue = 1.0f, const RenderRect* clearRects = nullptr,
                            uint32_t clearRectsCount = 0) = 0;
    virtual void copyBufferRegion(RenderBufferReference dst, RenderBufferReference src, uint64_t size) = 0;
    virtual void copyTextureRegion(const RenderTextureCopyLocation& dst, const RenderTextureCopyLocation& src,
                                   uint32_t dstX = 0, uint32_t dstY = 0, uint32_t dstZ = 0,
                                   const RenderBox* srcBox = nullptr) = 0;
    virtual void copyBuffer(const RenderBuffer* dst, const RenderBuffer* src) = 0;
    virtual void copyTexture(const RenderTexture* dst, const RenderTexture* src) = 0;
    /// Both average the samples.
    virtual void resolveTexture(const RenderTexture* dst, const RenderTexture* src) = 0;
    virtual void resolveTextureRegion(const RenderTexture* dst, uint32_t dstX, uint32_t dstY, const RenderTexture* src,
                                      const RenderRect* srcRect = nullptr) = 0;
    virtual void buildBottomLevelAS(const RenderAccelerationStructure* dst, RenderBufferReference scratch,
                                    const RenderBottomLevelASBuildInfo& buildInfo) = 0;
    virtual void buildTopLevelAS(const RenderAccelerationStructure* dst, RenderBufferReference scratch,
                                 RenderBufferReference instances, const RenderTopLevelASBuildInfo& buildInfo) = 0;

    void barriers(RenderBarrierStages stages, const RenderBufferBarrier& barrier) {
        barriers(stages, &barrier, 1, nullptr, 0);
    }
    void barriers(RenderBarrierStages stages, const RenderTextureBarrier& barrier) {
        barriers(stages, nullptr, 0, &barrier, 1);
    }
};

/// One thread uses a queue at a time.
class RenderCommandQueue {
public:
    virtual ~RenderCommandQueue() = default;

    virtual std::unique_ptr<RenderCommandList> createCommandList(RenderCommandListType type) = 0;
    virtual std::unique_ptr<RenderSwapChain> createSwapChain(RenderWindow window, uint32_t textureCount,
                                                             RenderFormat format) = 0;
    virtual void executeCommandLists(const RenderCommandList** commandLists, uint32_t commandListCount,
                                     RenderCommandSemaphore** waitSemaphores = nullptr, uint32_t waitSemaphoreCount = 0,
                                     RenderCommandSemaphore** signalSemaphores = nullptr,
                                     uint32_t signalSemaphoreCount = 0, RenderCommandFence* signalFence = nullptr) = 0;
    virtual void waitForCommandFence(RenderCommandFence* fence) = 0;

    void executeCommandLists(const RenderCommandList* commandList, RenderCommandFence* signalFence = nullptr) {
        executeCommandLists(&commandList, 1, nullptr, 0, nullptr, 0, signalFence);
    }
};

/// Any thread may create and destroy objects.
class RenderDevice {
public:
    virtual ~RenderDevice() = default;

    virtual std::unique_ptr<RenderDescriptorSet> createDescriptorSet(const RenderDescriptorSetDesc& desc) = 0;
    virtual std::unique_ptr<RenderShader> createShader(const void* data, uint64_t size, const char* entryPointName,
                                                       RenderShaderFormat format) = 0;
    virtual std::unique_ptr<RenderSampler> createSampler(const RenderSamplerDesc& desc) = 0;
    virtual std::unique_ptr<RenderPipeline> createComputePipeline(const RenderComputePipelineDesc& desc) = 0;
    virtual std::unique_ptr<RenderPipeline> createGraphicsPipeline(const RenderGraphicsPipelineDesc& desc) = 0;
    virtual std::unique_ptr<RenderPipeline>
    createRaytracingPipeline(const RenderRaytracingPipelineDesc& desc,
                             const RenderPipeline* previousPipeline = nullptr) = 0;
    virtual std::unique_ptr<RenderCommandQueue> createCommandQueue(RenderCommandListType type) = 0;
    virtual std::unique_ptr<RenderBuffer> createBuffer(const RenderBufferDesc& desc) = 0;
    virtual std::unique_ptr<RenderTexture> createTexture(const RenderTextureDesc& desc) = 0;
    virtual std::unique_ptr<RenderAccelerationStructure>
    createAccelerationStructure(const RenderAccelerationStructureDesc& desc) = 0;
    virtual std::unique_ptr<RenderPool> createPool(const RenderPoolDesc& desc) = 0;
    virtual std::unique_ptr<RenderPipelineLayout> createPipelineLayout(const RenderPipelineLayoutDesc& desc) = 0;
    virtual std::unique_ptr<RenderCommandFence> createCommandFence() = 0;
    virtual std::unique_ptr<RenderCommandSemaphore> createCommandSemaphore() = 0;
    virtual std::unique_ptr<RenderFramebuffer> createFramebuffer(const RenderFramebufferDesc& desc) = 0;
    /// These three tell how much memory the caller must provide, and with what in it.
    virtual void setBottomLevelASBuildInfo(RenderBottomLevelASBuildInfo& buildInfo,
                                           const RenderBottomLevelASMesh* meshes, uint32_t meshCount,
                                           bool preferFastBuild = true, bool preferFastTrace = false) = 0;
    virtual void setTopLevelASBuildInfo(RenderTopLevelASBuildInfo& buildInfo, const RenderTopLevelASInstance* instances,
                                        uint32_t instanceCount, bool preferFastBuild = true,
                                        bool preferFastTrace = false) = 0;
    virtual void setShaderBindingTableInfo(RenderShaderBindingTableInfo& tableInfo,
                                           const RenderShaderBindingGroups& groups, const RenderPipeline* pipeline,
                                           RenderDescriptorSet** descriptorSets, uint32_t descriptorSetCount) = 0;
    virtual const RenderDeviceCapabilities& getCapabilities() const = 0;
    virtual const RenderDeviceDescription& getDescription() const = 0;
    virtual RenderSampleCounts getSampleCountsSupported(RenderFormat format) const = 0;
    virtual bool reservedQueryA() const = 0;
    virtual bool reservedQueryB() const = 0;
    /// The driver gave the device up, after a hang for example. Everything fails from then on, and nobody waits.
    virtual bool isLost() const = 0;
};

class RenderInterface {
public:
    virtual ~RenderInterface() = default;

    virtual std::unique_ptr<RenderDevice> createDevice() = 0;
    /// Destroys the device, and makes no other of the same hardware. False when there is no choice.
    virtual bool leaveOut(std::unique_ptr<RenderDevice>) { return false; }
    virtual const RenderInterfaceCapabilities& getCapabilities() const = 0;
};

} // namespace Ulvo
