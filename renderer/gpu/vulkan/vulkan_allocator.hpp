#pragma once

#include "renderer/gpu/render_types.hpp"

#include <volk.h>

#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

namespace Ulvo {

struct VulkanMemoryPool;

/// One piece of device memory, and what is free of it.
class VulkanMemoryBlock {
public:
    VulkanMemoryBlock(VulkanMemoryPool* pool, VkDeviceMemory memory, void* mapped, VkDeviceSize size);

    std::optional<VkDeviceSize> take(VkDeviceSize size, VkDeviceSize alignment);
    void giveBack(VkDeviceSize offset, VkDeviceSize size);
    bool isUnused() const { return allocationCount == 0; }

    VulkanMemoryPool* const pool;
    const VkDeviceMemory memory;
    void* const mapped; // null where the processor can't reach it
    const VkDeviceSize size;

private:
    std::map<VkDeviceSize, VkDeviceSize> freeSizes; // by offset; no two of them touch
    uint32_t allocationCount = 0;
};

/// Blocks of one memory type.
struct VulkanMemoryPool {
    uint32_t memoryType = 0;
    VkDeviceSize blockSize = 0;
    VkDeviceSize granularity = 1; // allocations start and end at a multiple of it
    uint32_t minBlockCount = 0;
    uint32_t maxBlockCount = 0;      // 0: as many as it takes
    bool useLinearAlgorithm = false; // freed memory is used again once its whole block is free
    std::vector<std::unique_ptr<VulkanMemoryBlock>> blocks;
};

struct VulkanAllocation {
    VkDeviceMemory memory = VK_NULL_HANDLE;
    VkDeviceSize offset = 0;
    VkDeviceSize size = 0;
    void* mapped = nullptr;             // null where the processor can't reach it
    VulkanMemoryBlock* block = nullptr; // null: the memory is all its own
};

struct VulkanMemoryRequest {
    RenderHeapType heapType = RenderHeapType::DEFAULT;
    VulkanMemoryPool* pool = nullptr; // to take it from if its kind of memory will do
    bool committed = false;           // memory of its own
    VkDeviceSize alignment = 1;       // where Vulkan's own isn't enough
};

/// Cuts the memory of buffers and textures from large blocks: a device gives memory slowly, and only some thousand
/// times. Any thread may use it.
class VulkanAllocator {
public:
    VulkanAllocator(VkPhysicalDevice physicalDevice, VkDevice device, bool usesDeviceAddresses);
    ~VulkanAllocator(); // tells of whatever was never freed
    VulkanAllocator(const VulkanAllocator&) = delete;

    /// Makes the resource and binds memory to it; leaves nothing behind when it fails.
    VkResult createBuffer(const VkBufferCreateInfo& info, const VulkanMemoryRequest& request, VkBuffer& buffer,
                          VulkanAllocation& allocation);
    VkResult createImage(const VkImageCreateInfo& info, const VulkanMemoryRequest& request, VkImage& image,
                         VulkanAllocation& allocation);
    void destroyBuffer(VkBuffer buffer, const VulkanAllocation& allocation);
    void destroyImage(VkImage image, const VulkanAllocation& allocation);

    VkResult createPool(const RenderPoolDesc& desc, std::unique_ptr<VulkanMemoryPool>& pool);
    void destroyPool(std::unique_ptr<VulkanMemoryPool> pool); // after all that was taken from it

    struct Usage {
        uint32_t allocations = 0;
        uint32_t memories = 0;  // that the device gave for them
        VkDeviceSize bytes = 0; // of these memories
        bool operator==(const Usage&) const = default;
    };
    Usage getUsage() const;

private:
    struct Needs {
        VkMemoryDedicatedRequirements own{.sType = VK_STRUCTURE_TYPE_MEMORY_DEDICATED_REQUIREMENTS};
        VkMemoryRequirements2 memory{.sType = VK_STRUCTURE_TYPE_MEMORY_REQUIREMENTS_2, .pNext = &own};
        VkMemoryDedicatedAllocateInfo owner{.sType = VK_STRUCTURE_TYPE_MEMORY_DEDICATED_ALLOCATE_INFO};
    };

    template <class Resource, class Bind, class Destroy>
    VkResult provide(Resource& resource, Bind bind, Destroy destroy, Needs& needs, VulkanMemoryPool* pools,
                     const VulkanMemoryRequest& request, VulkanAllocation& allocation);
    VkResult allocate(Needs& needs, VulkanMemoryPool* pools, const VulkanMemoryRequest& request,
                      VulkanAllocation& allocation);
    VkResult takeFrom(VulkanMemoryPool& pool, const VkMemoryRequirements& needs, VulkanAllocation& allocation);
    VkResult addBlock(VulkanMemoryPool& pool, VkDeviceSize size);
    void freeBlocks(VulkanMemoryPool& pool);
    VkResult allocateMemory(uint32_t type, VkDeviceSize size, const void* next, VkDeviceMemory& memory, void*& mapped);
    void free(const VulkanAllocation& allocation);
    VkDeviceMemory takeBack(const VulkanAllocation& allocation); // what the device can have back of it, if anything
    void freeMemory(VkDeviceMemory memory, VkDeviceSize size);
    std::vector<uint32_t> memoryTypesFor(RenderHeapType heapType, uint32_t typeBits) const; // the best one first
    VkDeviceSize blockSizeOf(uint32_t memoryType) const;

    VkDevice device;
    bool usesDeviceAddresses;
    VkPhysicalDeviceMemoryProperties memoryProperties;
    VkDeviceSize bufferImageGranularity;

    mutable std::mutex mutex; // guards what follows, and the blocks of all pools
    // Linear resources and optimally tiled images stay apart, so that they can't share a page of the granularity.
    VulkanMemoryPool linearPools[VK_MAX_MEMORY_TYPES];
    VulkanMemoryPool optimalPools[VK_MAX_MEMORY_TYPES];
    Usage usage;
};

} // namespace Ulvo
