/*
 * Gives buffers and images their memory, either a piece of a larger block or a memory of their
 * own. createBuffer and createImage make the handle, ask what it needs and call provide, which
 * allocates and binds, and destroys the handle again if either fails. allocate tries the suitable
 * memory types from best to worst; takeFrom searches a pool's blocks and adds one when none has
 * room. One mutex guards pools, blocks and usage counts: allocate, takeBack, createPool and
 * destroyPool lock it, and the helpers below them rely on that.
 */
#include "renderer/gpu/vulkan/vulkan_allocator.hpp"

#include <algorithm>
#include <bit>
#include <cstdio>

namespace Ulvo {

static VkDeviceSize alignUp(VkDeviceSize value, VkDeviceSize alignment) {
    return (value + alignment - 1) / alignment * alignment;
}

// `freeSizes` maps the start of each free range to its length, in order of the starts; a new block
// is one such range.
VulkanMemoryBlock::VulkanMemoryBlock(VulkanMemoryPool* pool, VkDeviceMemory memory, void* mapped, VkDeviceSize size)
    : pool(pool), memory(memory), mapped(mapped), size(size), freeSizes{{0, size}} {}

// Takes the first range that is long enough after alignment, not the best fitting one. Nothing
// changes when none is.
std::optional<VkDeviceSize> VulkanMemoryBlock::take(VkDeviceSize wanted, VkDeviceSize alignment) {
    for (auto range = freeSizes.begin(); range != freeSizes.end(); ++range) {
        const auto [start, length] = *range;
        const VkDeviceSize offset = alignUp(start, alignment);
        const VkDeviceSize end = start + length;
        if (offset + wanted > end) continue;

        // What alignment skips stays free. From a range at 100 of length 900, 200 bytes aligned to
        // 256 go to 256; 156 bytes stay free at 100, and 544 at 456.
        if (offset > start) range->second = offset - start;
        else freeSizes.erase(range);
        if (offset + wanted < end) freeSizes[offset + wanted] = end - offset - wanted;
        ++allocationCount;
        return offset;
    }
    return std::nullopt;
}

void VulkanMemoryBlock::giveBack(VkDeviceSize offset, VkDeviceSize length) {
    // With the last allocation gone the whole block is free, whatever pieces the map had been cut
    // into.
    if (--allocationCount == 0) {
        freeSizes = {{0, size}};
        return;
    }
    // A linear pool doesn't take back single pieces; their space can be used again only after the
    // block has become empty.
    if (pool->useLinearAlgorithm) return;

    // Joins the piece with free neighbours, so that no two free ranges touch and large requests
    // can fit again. With 0 to 256 and 512 to 1024 free, giving back 256 to 512 first joins the
    // range behind, then the one before, and leaves 0 to 1024.
    auto next = freeSizes.lower_bound(offset);
    if (next != freeSizes.end() && next->first == offset + length) {
        length += next->second;
        next = freeSizes.erase(next);
    }
    // `next` is still the first free range behind the piece, also after the erase, so the one
    // before it is the only other possible neighbour.
    if (next != freeSizes.begin()) {
        const auto previous = std::prev(next);
        if (previous->first + previous->second == offset) {
            previous->second += length;
            return;
        }
    }
    freeSizes.emplace_hint(next, offset, length);
}

VulkanAllocator::VulkanAllocator(VkPhysicalDevice physicalDevice, VkDevice device, bool usesDeviceAddresses)
    : device(device), usesDeviceAddresses(usesDeviceAddresses) {
    vkGetPhysicalDeviceMemoryProperties(physicalDevice, &memoryProperties);
    VkPhysicalDeviceProperties properties;
    vkGetPhysicalDeviceProperties(physicalDevice, &properties);
    bufferImageGranularity = properties.limits.bufferImageGranularity;
    // Buffers and linear images are kept apart from optimal images, so in these pools no
    // neighbours need the distance of bufferImageGranularity.
    for (uint32_t type = 0; type < memoryProperties.memoryTypeCount; ++type)
        for (VulkanMemoryPool* const pool : {&linearPools[type], &optimalPools[type]}) {
            pool->memoryType = type;
            pool->blockSize = blockSizeOf(type);
        }
}

VulkanAllocator::~VulkanAllocator() {
    for (VulkanMemoryPool& pool : linearPools) freeBlocks(pool);
    for (VulkanMemoryPool& pool : optimalPools) freeBlocks(pool);
    if (usage.allocations) std::fprintf(stderr, "%u GPU allocations were never freed.\n", usage.allocations);
}

VkDeviceSize VulkanAllocator::blockSizeOf(uint32_t memoryType) const {
    constexpr VkDeviceSize usual = 64 << 20;
    // Small heaps get smaller blocks, lest a few blocks use them up: a heap of 256 MiB has blocks
    // of 32 MiB.
    return std::min(usual, memoryProperties.memoryHeaps[memoryProperties.memoryTypes[memoryType].heapIndex].size / 8);
}

// Returns the types that the resource allows and the heap type can use, best first; the list may
// be empty.
std::vector<uint32_t> VulkanAllocator::memoryTypesFor(RenderHeapType heapType, uint32_t typeBits) const {
    constexpr VkMemoryPropertyFlags local = VK_MEMORY_PROPERTY_DEVICE_LOCAL_BIT;
    constexpr VkMemoryPropertyFlags cached = VK_MEMORY_PROPERTY_HOST_CACHED_BIT;
    // Buffers are written and read without flushing.
    constexpr VkMemoryPropertyFlags reachable =
        VK_MEMORY_PROPERTY_HOST_VISIBLE_BIT | VK_MEMORY_PROPERTY_HOST_COHERENT_BIT;
    // Kinds that need device features of their own, or can't be bound to what we make.
    constexpr VkMemoryPropertyFlags special =
        VK_MEMORY_PROPERTY_LAZILY_ALLOCATED_BIT | VK_MEMORY_PROPERTY_PROTECTED_BIT |
        VK_MEMORY_PROPERTY_DEVICE_COHERENT_BIT_AMD | VK_MEMORY_PROPERTY_DEVICE_UNCACHED_BIT_AMD;

    // By default nothing is required, so if the resource allows no better type, even one outside
    // device memory will do.
    VkMemoryPropertyFlags required = 0, preferred = local, avoided = VK_MEMORY_PROPERTY_HOST_VISIBLE_BIT;
    if (heapType == RenderHeapType::UPLOAD) required = reachable, preferred = 0, avoided = local | cached;
    if (heapType == RenderHeapType::READBACK) required = reachable, preferred = cached, avoided = local;

    std::vector<uint32_t> types;
    const auto flagsOf = [&](uint32_t type) { return memoryProperties.memoryTypes[type].propertyFlags; };
    for (uint32_t type = 0; type < memoryProperties.memoryTypeCount; ++type)
        if (typeBits >> type & 1 && (flagsOf(type) & (required | special)) == required) types.push_back(type);
    // Each preferred flag that is missing and each avoided one that is present costs a point. For
    // READBACK, a reachable type that is cached costs 0, a plain one 1, and one that is local but
    // not cached 2. Ties keep the device's order.
    std::ranges::stable_sort(types, {}, [&](uint32_t type) {
        return std::popcount(preferred & ~flagsOf(type)) + std::popcount(avoided & flagsOf(type));
    });
    return types;
}

VkResult VulkanAllocator::allocateMemory(uint32_t type, VkDeviceSize size, const void* next, VkDeviceMemory& memory,
                                         void*& mapped) {
    const VkMemoryAllocateFlagsInfo addresses{.sType = VK_STRUCTURE_TYPE_MEMORY_ALLOCATE_FLAGS_INFO,
                                              .pNext = next,
                                              .flags = VK_MEMORY_ALLOCATE_DEVICE_ADDRESS_BIT};
    // With device addresses, `addresses` goes first in the chain and leads on to `next`, so Vulkan
    // sees both.
    const VkMemoryAllocateInfo info{.sType = VK_STRUCTURE_TYPE_MEMORY_ALLOCATE_INFO,
                                    .pNext = usesDeviceAddresses ? &addresses : next,
                                    .allocationSize = size,
                                    .memoryTypeIndex = type};
    VkResult result = vkAllocateMemory(device, &info, nullptr, &memory);
    if (result != VK_SUCCESS) return result;
    ++usage.memories;
    usage.bytes += size;

    mapped = nullptr;
    // Mapped once, for as long as it exists: Vulkan doesn't let a memory be mapped twice at a
    // time, and many resources may share this one.
    if (memoryProperties.memoryTypes[type].propertyFlags & VK_MEMORY_PROPERTY_HOST_VISIBLE_BIT)
        result = vkMapMemory(device, memory, 0, VK_WHOLE_SIZE, 0, &mapped);
    // Also takes back the counts made above. `memory` is then a dead handle, so callers must go by
    // the result.
    if (result != VK_SUCCESS) freeMemory(memory, size);
    return result;
}

void VulkanAllocator::freeMemory(VkDeviceMemory memory, VkDeviceSize size) {
    vkFreeMemory(device, memory, nullptr);
    --usage.memories;
    usage.bytes -= size;
}

VkResult VulkanAllocator::addBlock(VulkanMemoryPool& pool, VkDeviceSize size) {
    VkDeviceMemory memory;
    void* mapped;
    const VkResult result = allocateMemory(pool.memoryType, size, nullptr, memory, mapped);
    if (result == VK_SUCCESS) pool.blocks.push_back(std::make_unique<VulkanMemoryBlock>(&pool, memory, mapped, size));
    return result;
}

VkResult VulkanAllocator::takeFrom(VulkanMemoryPool& pool, const VkMemoryRequirements& needs,
                                   VulkanAllocation& allocation) {
    // Where buffers and optimal images share blocks, a piece must not share a granule with its
    // neighbour. With a granularity of 1024, 1500 bytes aligned to 256 become 2048 aligned to
    // 1024.
    const VkDeviceSize size = alignUp(needs.size, pool.granularity);
    const VkDeviceSize alignment = std::max(needs.alignment, pool.granularity);
    const auto takeFromBlock = [&](VulkanMemoryBlock& block) {
        const auto offset = block.take(size, alignment);
        if (!offset) return false;
        void* const mapped = block.mapped ? static_cast<char*>(block.mapped) + *offset : nullptr;
        // The rounded size is remembered, since giveBack must get exactly the length that was
        // taken.
        allocation = {block.memory, *offset, size, mapped, &block};
        return true;
    };
    for (const auto& block : pool.blocks)
        if (takeFromBlock(*block)) return VK_SUCCESS;

    // A maxBlockCount of 0 means no limit.
    if (pool.maxBlockCount && pool.blocks.size() >= pool.maxBlockCount) return VK_ERROR_OUT_OF_DEVICE_MEMORY;
    VkDeviceSize blockSize = pool.blockSize;
    VkResult result = addBlock(pool, blockSize);
    // When memory is nearly gone, there may still be room for a smaller block.
    while (result == VK_ERROR_OUT_OF_DEVICE_MEMORY && blockSize > size) {
        // Never goes below what is needed: for 20 MiB and blocks of 64, it tries 64, 32 and 20,
        // then gives up.
        blockSize = std::max(blockSize / 2, size);
        result = addBlock(pool, blockSize);
    }
    if (result != VK_SUCCESS) return result;
    return takeFromBlock(*pool.blocks.back()) ? VK_SUCCESS : VK_ERROR_OUT_OF_DEVICE_MEMORY;
}

VkResult VulkanAllocator::allocate(Needs& needs, VulkanMemoryPool* pools, const VulkanMemoryRequest& request,
                                   VulkanAllocation& allocation) {
    VkMemoryRequirements& memory = needs.memory.memoryRequirements;
    memory.alignment = std::max(memory.alignment, request.alignment);
    const bool wantsOwn = request.committed || needs.own.prefersDedicatedAllocation;
    const std::vector<uint32_t> types = memoryTypesFor(request.heapType, memory.memoryTypeBits);

    // The types were found without the lock, as the memory properties don't change after
    // construction.
    const std::lock_guard lock(mutex);
    // The answer if no type suits and the loop below never runs.
    VkResult result = VK_ERROR_OUT_OF_DEVICE_MEMORY;
    // The caller's pool is passed over if the resource wants its own memory, is larger than a
    // block or can't use the pool's type. Once chosen it is final: if it is full, the shared pools
    // aren't tried.
    if (request.pool && !wantsOwn && memory.size <= request.pool->blockSize &&
        std::ranges::find(types, request.pool->memoryType) != types.end()) {
        result = takeFrom(*request.pool, memory, allocation);
    } else {
        for (const uint32_t type : types) {
            // Anything above half a block gets its own memory, since two of them wouldn't fit into
            // one block: with 64 MiB, that is from just over 32 MiB.
            if (wantsOwn || memory.size > pools[type].blockSize / 2) {
                // No block is set, and by that takeBack knows that the memory belongs to this
                // allocation alone.
                allocation = {.size = memory.size};
                result = allocateMemory(type, memory.size, &needs.owner, allocation.memory, allocation.mapped);
            } else {
                result = takeFrom(pools[type], memory, allocation);
            }
            if (result == VK_SUCCESS) break;
        }
    }
    if (result == VK_SUCCESS) ++usage.allocations;
    return result;
}

void VulkanAllocator::free(const VulkanAllocation& allocation) {
    // Without the mutex: a large block takes some milliseconds, and others want memory for the next frame.
    if (const VkDeviceMemory unneeded = takeBack(allocation)) vkFreeMemory(device, unneeded, nullptr);
}

// Returns the memory that the caller must free, or null if it stays with its block. It has left
// the pool before the lock ends, so nobody can take a piece of it meanwhile.
VkDeviceMemory VulkanAllocator::takeBack(const VulkanAllocation& allocation) {
    const std::lock_guard lock(mutex);
    --usage.allocations;
    VkDeviceSize size = allocation.size;
    if (VulkanMemoryBlock* const block = allocation.block) {
        block->giveBack(allocation.offset, allocation.size);
        if (!block->isUnused()) return VK_NULL_HANDLE;
        // One unused block stays, lest a resource that comes and goes takes its memory with it each time.
        auto& blocks = block->pool->blocks;
        const auto isUnused = [](const auto& each) { return each->isUnused(); };
        // This block is already among the unused ones counted, so 1 means that it is the only one
        // and stays; with a second one, it goes.
        if (blocks.size() <= block->pool->minBlockCount || std::ranges::count_if(blocks, isUnused) == 1)
            return VK_NULL_HANDLE;
        // The whole block leaves the count, not just the piece. The erase destroys the block, so
        // its size is read first.
        size = block->size;
        std::erase_if(blocks, [block](const auto& each) { return each.get() == block; });
    }
    --usage.memories;
    usage.bytes -= size;
    return allocation.memory;
}

// Gives a resource its memory; one that can't have any is destroyed again.
template <class Resource, class Bind, class Destroy>
VkResult VulkanAllocator::provide(Resource& resource, Bind bind, Destroy destroy, Needs& needs, VulkanMemoryPool* pools,
                                  const VulkanMemoryRequest& request, VulkanAllocation& allocation) {
    VkResult result = allocate(needs, pools, request, allocation);
    if (result == VK_SUCCESS) {
        result = bind(device, resource, allocation.memory, allocation.offset);
        if (result == VK_SUCCESS) return result;
        // Not vkFreeMemory, because the memory may be a block that others use too.
        free(allocation);
    }
    destroy(device, resource, nullptr);
    // `resource` is the caller's own handle, which would otherwise name something destroyed.
    resource = VK_NULL_HANDLE;
    return result;
}

VkResult VulkanAllocator::createBuffer(const VkBufferCreateInfo& info, const VulkanMemoryRequest& request,
                                       VkBuffer& buffer, VulkanAllocation& allocation) {
    buffer = VK_NULL_HANDLE;
    if (const VkResult result = vkCreateBuffer(device, &info, nullptr, &buffer); result != VK_SUCCESS) return result;
    const VkBufferMemoryRequirementsInfo2 asked{.sType = VK_STRUCTURE_TYPE_BUFFER_MEMORY_REQUIREMENTS_INFO_2,
                                                .buffer = buffer};
    Needs needs;
    // Names the resource for whom a memory of its own would be made; allocate passes this on only
    // in that case.
    needs.owner.buffer = buffer;
    vkGetBufferMemoryRequirements2(device, &asked, &needs.memory);
    return provide(buffer, vkBindBufferMemory, vkDestroyBuffer, needs, linearPools, request, allocation);
}

VkResult VulkanAllocator::createImage(const VkImageCreateInfo& info, const VulkanMemoryRequest& request, VkImage& image,
                                      VulkanAllocation& allocation) {
    image = VK_NULL_HANDLE;
    if (const VkResult result = vkCreateImage(device, &info, nullptr, &image); result != VK_SUCCESS) return result;
    const VkImageMemoryRequirementsInfo2 asked{.sType = VK_STRUCTURE_TYPE_IMAGE_MEMORY_REQUIREMENTS_INFO_2,
                                               .image = image};
    Needs needs;
    needs.owner.image = image;
    vkGetImageMemoryRequirements2(device, &asked, &needs.memory);
    // Linear images lie among the buffers, where granularity doesn't matter between them.
    VulkanMemoryPool* const pools = info.tiling == VK_IMAGE_TILING_LINEAR ? linearPools : optimalPools;
    return provide(image, vkBindImageMemory, vkDestroyImage, needs, pools, request, allocation);
}

void VulkanAllocator::destroyBuffer(VkBuffer buffer, const VulkanAllocation& allocation) {
    // The buffer goes first: once its range is given back, another thread may get it. The GPU must
    // have finished with the buffer by now.
    vkDestroyBuffer(device, buffer, nullptr);
    free(allocation);
}

void VulkanAllocator::destroyImage(VkImage image, const VulkanAllocation& allocation) {
    vkDestroyImage(device, image, nullptr);
    free(allocation);
}

VkResult VulkanAllocator::createPool(const RenderPoolDesc& desc, std::unique_ptr<VulkanMemoryPool>& pool) {
    // A pool has a single memory type, the best for its heap type whatever the resource. Resources
    // that can't use it are sent elsewhere by allocate.
    const uint32_t memoryType = memoryTypesFor(desc.heapType, ~0u).front();
    pool = std::make_unique<VulkanMemoryPool>(
        VulkanMemoryPool{.memoryType = memoryType,
                         .blockSize = blockSizeOf(memoryType),
                         .granularity = desc.allowOnlyBuffers ? 1 : bufferImageGranularity,
                         .minBlockCount = desc.minBlockCount,
                         .maxBlockCount = desc.maxBlockCount,
                         .useLinearAlgorithm = desc.useLinearAlgorithm});
    const std::lock_guard lock(mutex);
    // The minimum is allocated now, at full block size. With a minimum of 2, if the second block
    // fails the first is freed too, and the caller gets a null pool.
    VkResult result = VK_SUCCESS;
    while (result == VK_SUCCESS && pool->blocks.size() < pool->minBlockCount) result = addBlock(*pool, pool->blockSize);
    if (result == VK_SUCCESS) return result;
    freeBlocks(*pool);
    pool.reset();
    return result;
}

// Frees the blocks even if pieces are still in use, so everything from the pool must be destroyed
// before: allocations point to their block.
void VulkanAllocator::destroyPool(std::unique_ptr<VulkanMemoryPool> pool) {
    const std::lock_guard lock(mutex);
    freeBlocks(*pool);
}

void VulkanAllocator::freeBlocks(VulkanMemoryPool& pool) {
    for (const auto& block : pool.blocks) freeMemory(block->memory, block->size);
    pool.blocks.clear();
}

VulkanAllocator::Usage VulkanAllocator::getUsage() const {
    const std::lock_guard lock(mutex);
    return usage;
}

} // namespace Ulvo
