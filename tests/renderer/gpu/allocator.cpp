/*
 * Tests VulkanAllocator against a made-up device. The fixture puts its own functions in place of
 * Vulkan's, which hand out numbers as handles and record each piece of memory in a map, so tests
 * can see what the allocator asked for and gave back. A test sets what the device reports or
 * refuses, makes resources, and compares their offsets, memory types and blocks. It must destroy
 * them before it ends, because the fixture's destructor expects that nothing is left.
 */
#include "renderer/gpu/vulkan/vulkan_allocator.hpp"

#include <gtest/gtest.h>

#include <future>
#include <random>
#include <set>

using namespace Ulvo;

static constexpr VkDeviceSize MiB = 1 << 20;
static constexpr VkDeviceSize granularity = 4096;

// In the order of the memory types that the fixture reports, so a value serves as an index and as
// a bit number.
enum MemoryType { LOCAL, CACHED, WRITTEN };

/// Stands in for a graphics card with memory of its own; what it gives are numbers.
class Allocator : public testing::Test {
protected:
    struct Resource {
        VkBuffer buffer = VK_NULL_HANDLE;
        VkImage image = VK_NULL_HANDLE;
        VulkanAllocation allocation;
        VkResult result;
    };

    // Vulkan's functions are replaced first and the allocator is made last, as it needs them from
    // its constructor on. The lambdas capture nothing, which lets them become plain function
    // pointers; whatever they use is therefore static.
    Allocator() {
        vkGetPhysicalDeviceProperties = [](VkPhysicalDevice, VkPhysicalDeviceProperties* properties) {
            properties->limits.bufferImageGranularity = granularity;
        };
        vkGetPhysicalDeviceMemoryProperties = [](VkPhysicalDevice, VkPhysicalDeviceMemoryProperties* properties) {
            constexpr VkMemoryPropertyFlags reachable =
                VK_MEMORY_PROPERTY_HOST_VISIBLE_BIT | VK_MEMORY_PROPERTY_HOST_COHERENT_BIT;
            *properties = {.memoryTypeCount = 3,
                           .memoryTypes = {{VK_MEMORY_PROPERTY_DEVICE_LOCAL_BIT, 0},
                                           {reachable | VK_MEMORY_PROPERTY_HOST_CACHED_BIT, 1},
                                           {reachable, 1}},
                           .memoryHeapCount = 2,
                           .memoryHeaps = {{8192 * MiB, VK_MEMORY_HEAP_DEVICE_LOCAL_BIT}, {8192 * MiB, 0}}};
        };
        vkAllocateMemory = [](VkDevice, const VkMemoryAllocateInfo* info, const VkAllocationCallbacks*,
                              VkDeviceMemory* memory) {
            // Refuses a type whose bit is set, or a size above the limit. A size equal to the
            // limit still succeeds.
            if (exhaustedTypes >> info->memoryTypeIndex & 1 || info->allocationSize > largestFree)
                return VK_ERROR_OUT_OF_DEVICE_MEMORY;
            *memory = VkDeviceMemory(uint64_t(++memoryCount));
            memories[*memory] = *info;
            return VK_SUCCESS;
        };
        vkFreeMemory = [](VkDevice, VkDeviceMemory memory, const VkAllocationCallbacks*) {
            // Fails when memory is freed twice or was never handed out, as erase then returns 0.
            EXPECT_EQ(memories.erase(memory), 1u);
        };
        vkMapMemory = [](VkDevice, VkDeviceMemory memory, VkDeviceSize, VkDeviceSize, VkMemoryMapFlags, void** mapped) {
            *mapped = getAddress(memory, 0);
            return VK_SUCCESS;
        };
        vkCreateBuffer = [](VkDevice, const VkBufferCreateInfo*, const VkAllocationCallbacks*, VkBuffer* buffer) {
            *buffer = VkBuffer(uint64_t(++resourceCount));
            return VK_SUCCESS;
        };
        vkCreateImage = [](VkDevice, const VkImageCreateInfo*, const VkAllocationCallbacks*, VkImage* image) {
            *image = VkImage(uint64_t(++resourceCount));
            return VK_SUCCESS;
        };
        vkGetBufferMemoryRequirements2 = [](VkDevice, const VkBufferMemoryRequirementsInfo2*,
                                            VkMemoryRequirements2* out) { tellNeeds(out); };
        vkGetImageMemoryRequirements2 = [](VkDevice, const VkImageMemoryRequirementsInfo2*,
                                           VkMemoryRequirements2* out) { tellNeeds(out); };
        vkBindBufferMemory = [](VkDevice, VkBuffer, VkDeviceMemory, VkDeviceSize) { return VK_SUCCESS; };
        vkBindImageMemory = [](VkDevice, VkImage, VkDeviceMemory, VkDeviceSize) { return VK_SUCCESS; };
        vkDestroyBuffer = [](VkDevice, VkBuffer, const VkAllocationCallbacks*) { --resourceCount; };
        vkDestroyImage = [](VkDevice, VkImage, const VkAllocationCallbacks*) { --resourceCount; };
        allocator.emplace(VK_NULL_HANDLE, VK_NULL_HANDLE, false);
    }

    // The order matters: the allocator may keep empty blocks while it lives, so the map of
    // memories has to be empty only after the reset. The count of resources finds buffers and
    // images that were created but never destroyed.
    ~Allocator() override {
        EXPECT_EQ(allocator->getUsage().allocations, 0u);
        allocator.reset();
        EXPECT_TRUE(memories.empty());
        EXPECT_EQ(resourceCount, 0);
    }

    // The memory's number goes into the upper 32 bits: memory 3 at offset 0x100 gives 0x300000100.
    // Addresses in different memories thus differ, as long as offsets stay below 4 GiB. They are
    // only compared, never read or written.
    static void* getAddress(VkDeviceMemory memory, VkDeviceSize offset) {
        return reinterpret_cast<void*>((uint64_t(memory) << 32) + offset);
    }

    static void tellNeeds(VkMemoryRequirements2* out) {
        out->memoryRequirements = needs;
        // Relies on the allocator chaining this structure directly behind the requirements.
        static_cast<VkMemoryDedicatedRequirements*>(out->pNext)->prefersDedicatedAllocation = prefersOwnMemory;
    }

    Resource makeBuffer(VkDeviceSize size, const VulkanMemoryRequest& request = {}, VkDeviceSize alignment = 1) {
        // The create info below is empty; the size and the alignment reach the allocator only
        // through these needs. All three memory types are allowed, so the choice is left to the
        // request.
        needs = {size, alignment, 0b111};
        Resource resource;
        resource.result = allocator->createBuffer({}, request, resource.buffer, resource.allocation);
        return resource;
    }

    Resource makeImage(VkDeviceSize size, const VulkanMemoryRequest& request = {}, VkDeviceSize alignment = 1) {
        needs = {size, alignment, 0b111};
        Resource resource;
        resource.result = allocator->createImage({}, request, resource.image, resource.allocation);
        return resource;
    }

    // A resource that failed has null handles and is skipped.
    void destroy(const Resource& resource) {
        if (resource.buffer) allocator->destroyBuffer(resource.buffer, resource.allocation);
        if (resource.image) allocator->destroyImage(resource.image, resource.allocation);
    }

    static inline VkMemoryRequirements needs;
    static inline bool prefersOwnMemory = false;
    static inline uint32_t exhaustedTypes = 0; // one bit for each
    // The largest 64-bit number, so by default no size is refused.
    static inline VkDeviceSize largestFree = VK_WHOLE_SIZE;
    static inline std::map<VkDeviceMemory, VkMemoryAllocateInfo> memories;
    static inline int memoryCount = 0, resourceCount = 0;
    // Optional, so that it can be made after the functions are replaced and destroyed before the
    // last checks.
    std::optional<VulkanAllocator> allocator;
};

TEST_F(Allocator, NothingOverlapsInRandomTraffic) {
    // A fixed seed, so that a failure can be repeated.
    std::mt19937 random(1);
    const auto upTo = [&](uint32_t limit) { return random() % limit + 1; };
    std::vector<Resource> resources;
    for (int step = 0; step < 20000; ++step) {
        // In the first half 55 of 100 steps create something, in the second 45: the blocks fill
        // up, then empty again with gaps in them.
        if (upTo(100) <= (step < 10000 ? 55u : 45u)) {
            const VulkanMemoryRequest request{.heapType = RenderHeapType(upTo(3))};
            // The limit is itself a random power of two, which makes small sizes frequent and
            // still reaches 4 MiB. Alignments run from 2 to 4096.
            const VkDeviceSize size = upTo(1 << upTo(22)), alignment = 1 << upTo(12);
            const Resource made =
                upTo(2) == 1 ? makeBuffer(size, request, alignment) : makeImage(size, request, alignment);
            ASSERT_EQ(made.result, VK_SUCCESS);
            const VulkanAllocation& mine = made.allocation;
            ASSERT_EQ(mine.offset % alignment, 0u);
            ASSERT_LE(mine.offset + size, memories.at(mine.memory).allocationSize);
            const bool reachable = request.heapType != RenderHeapType::DEFAULT;
            // The mapped pointer must already include the offset within the memory; memory for the
            // GPU alone has none.
            ASSERT_EQ(mine.mapped, reachable ? getAddress(mine.memory, mine.offset) : nullptr);
            for (const Resource& other : resources) {
                if (other.allocation.memory != mine.memory) continue;
                ASSERT_FALSE(other.image && made.buffer) << "share a block";
                // Ranges end before their last offset: one of 100 bytes at 0 and another at 100
                // touch but don't overlap.
                ASSERT_TRUE(other.allocation.offset + other.allocation.size <= mine.offset ||
                            mine.offset + size <= other.allocation.offset);
            }
            resources.push_back(made);
        } else if (!resources.empty()) {
            // Moved to the end, so that a random resource goes without shifting the others.
            std::swap(resources[random() % resources.size()], resources.back());
            destroy(resources.back());
            resources.pop_back();
        }
    }
    for (const Resource& resource : resources) destroy(resource);

    // What is free is whole again: half a block fits twice into what is left.
    const VulkanAllocator::Usage before = allocator->getUsage();
    const Resource halves[] = {makeBuffer(32 * MiB), makeBuffer(32 * MiB)};
    // An unchanged count means that neither half needed new memory. A gap that wasn't joined with
    // its neighbours would have forced another block.
    EXPECT_EQ(allocator->getUsage().memories, before.memories);
    for (const Resource& half : halves) destroy(half);
}

// Each row names the type expected and whether the resource gets memory of its own. Just over 32
// MiB, half a block, is enough for that. When the GPU's memory is full, the next type that fits is
// taken instead of failing.
TEST_F(Allocator, ChoosesMemory) {
    const struct {
        const char* name;
        VulkanMemoryRequest request;
        VkDeviceSize size;
        bool prefersOwnMemory;
        uint32_t exhaustedTypes;
        MemoryType type;
        bool own;
    } cases[]{
        {"for the GPU", {}, 100, false, 0, LOCAL, false},
        {"for uploads", {.heapType = RenderHeapType::UPLOAD}, 100, false, 0, WRITTEN, false},
        {"for read-back", {.heapType = RenderHeapType::READBACK}, 100, false, 0, CACHED, false},
        {"committed", {.committed = true}, 100, false, 0, LOCAL, true},
        {"large", {}, 32 * MiB + 1, false, 0, LOCAL, true},
        {"as the driver likes it", {}, 100, true, 0, LOCAL, true},
        {"with the GPU's memory full", {}, 40 * MiB, false, 1 << LOCAL, CACHED, true},
    };
    for (const auto& row : cases) {
        // These are static and keep their values, so each row sets both.
        prefersOwnMemory = row.prefersOwnMemory;
        exhaustedTypes = row.exhaustedTypes;
        const Resource resource = makeBuffer(row.size, row.request);
        EXPECT_EQ(resource.result, VK_SUCCESS) << row.name;
        EXPECT_EQ(memories.at(resource.allocation.memory).memoryTypeIndex, uint32_t(row.type)) << row.name;
        // Without a block the memory belongs to this resource alone.
        EXPECT_EQ(resource.allocation.block == nullptr, row.own) << row.name;
        destroy(resource);
    }
}

TEST_F(Allocator, FailureLeavesNothing) {
    exhaustedTypes = 0b111;
    // One small enough for a block and one that gets memory of its own, so both ways of failing
    // are taken.
    const Resource buffer = makeBuffer(100), image = makeImage(33 * MiB);
    EXPECT_EQ(buffer.result, VK_ERROR_OUT_OF_DEVICE_MEMORY);
    EXPECT_EQ(image.result, VK_ERROR_OUT_OF_DEVICE_MEMORY);
    EXPECT_FALSE(buffer.buffer || image.image);
    EXPECT_EQ(allocator->getUsage(), VulkanAllocator::Usage{});
    exhaustedTypes = 0;
}

TEST_F(Allocator, SmallResourcesFitIntoWhatIsLeft) {
    // Too little for a block of the usual 64 MiB, but enough for smaller ones, and exactly enough
    // for the largest image.
    largestFree = 10 * MiB;
    const Resource first = makeImage(MiB), second = makeImage(MiB), largest = makeImage(10 * MiB);
    largestFree = VK_WHOLE_SIZE;
    for (const Resource& resource : {first, second, largest}) {
        ASSERT_EQ(resource.result, VK_SUCCESS);
        // Smaller memory of the right type is preferred to a full block of another.
        EXPECT_EQ(memories.at(resource.allocation.memory).memoryTypeIndex, uint32_t(LOCAL));
        destroy(resource);
    }
    EXPECT_EQ(first.allocation.memory, second.allocation.memory) << "a smaller block serves several, too";
}

// Asks for the usage from a second thread while memory is being freed. If the allocator held its
// lock during that call, the question would go unanswered and the wait would run out after ten
// seconds.
TEST_F(Allocator, NobodyWaitsWhileTheDeviceTakesMemoryBack) {
    static VulkanAllocator* const asked = &*allocator;
    static std::future<VulkanAllocator::Usage> answer;
    // More than half a block, so it has memory of its own that is freed as soon as it is
    // destroyed.
    const Resource large = makeBuffer(33 * MiB);
    vkFreeMemory = [](VkDevice, VkDeviceMemory memory, const VkAllocationCallbacks*) {
        memories.erase(memory);
        answer = std::async(std::launch::async, [] { return asked->getUsage(); });
        EXPECT_EQ(answer.wait_for(std::chrono::seconds(10)), std::future_status::ready);
    };
    destroy(large);
    // The answer came from within the freeing, so the allocation must be off the books before the
    // device is called.
    EXPECT_EQ(answer.get(), VulkanAllocator::Usage{});
}

TEST_F(Allocator, PoolsKeepTheirLimits) {
    std::unique_ptr<VulkanMemoryPool> pool;
    ASSERT_EQ(allocator->createPool({.minBlockCount = 1, .maxBlockCount = 2}, pool), VK_SUCCESS);
    // The minimum of one block is allocated along with the pool.
    EXPECT_EQ(memories.size(), 1u);
    const VulkanMemoryRequest request{.pool = pool.get()};

    std::vector<Resource> resources;
    // Four halves, images and buffers in turn, fill both blocks to the last byte.
    for (int i = 0; i < 4; ++i)
        resources.push_back(i % 2 ? makeBuffer(32 * MiB, request) : makeImage(32 * MiB, request));
    // Even one byte is refused now: a full pool doesn't fall back to memory outside it.
    EXPECT_EQ(makeBuffer(1, request).result, VK_ERROR_OUT_OF_DEVICE_MEMORY);
    EXPECT_EQ(memories.size(), 2u);

    // What can't live there finds a place elsewhere.
    resources.push_back(makeBuffer(100, {.heapType = RenderHeapType::UPLOAD, .pool = pool.get()}));
    resources.push_back(makeBuffer(100, {.pool = pool.get(), .committed = true}));
    for (const Resource& resource : resources) EXPECT_EQ(resource.result, VK_SUCCESS);

    for (const Resource& resource : resources) destroy(resource);
    // The second block is given back, the first stays because of the minimum.
    EXPECT_EQ(pool->blocks.size(), 1u);

    // Neighbours of both kinds never share a page.
    const Resource small = makeBuffer(1, request), next = makeImage(1, request);
    // The buffer takes one byte, yet the image starts a whole page of 4096 bytes later.
    EXPECT_EQ(next.allocation.offset - small.allocation.offset, granularity);
    destroy(small);
    destroy(next);
    // The pool is handed over for good, after its last resource is gone.
    allocator->destroyPool(std::move(pool));
}

TEST_F(Allocator, LinearPoolsStartAgainWhenEmpty) {
    std::unique_ptr<VulkanMemoryPool> pool;
    ASSERT_EQ(allocator->createPool({.maxBlockCount = 1, .useLinearAlgorithm = true, .allowOnlyBuffers = true}, pool),
              VK_SUCCESS);
    const VulkanMemoryRequest request{.pool = pool.get()};
    const Resource first = makeBuffer(100, request), second = makeBuffer(100, request);
    destroy(first);
    const Resource third = makeBuffer(100, request);
    // The first 100 bytes are free again, but a linear pool only goes on behind the last resource:
    // 0, 100, then 200.
    EXPECT_EQ(third.allocation.offset, 200u);
    destroy(second);
    destroy(third);
    const Resource fourth = makeBuffer(100, request);
    // With nothing left in the block, it begins at 0 again.
    EXPECT_EQ(fourth.allocation.offset, 0u);
    destroy(fourth);
    allocator->destroyPool(std::move(pool));
}
