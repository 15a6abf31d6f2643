/*
 * Checks how many descriptors a boundless set asks Vulkan for and which writes get through to it.
 * Lambdas take the place of global Vulkan function pointers and note the count, the binding flags
 * and each write in static variables, which the test compares after filling a set. The driver sees
 * none of these calls, so the handles are made up.
 */
#include "tests/renderer/gpu/resources.hpp"

using namespace Ulvo;

using DescriptorSets = ResourceTest;

// Drivers without descriptor indexing have no boundless sets, so Vulkan's part is stood in for.
TEST_F(DescriptorSets, BoundlessOnesHoldWhatTheLayoutHasRoomFor) {
    // Static, because a lambda that becomes a plain function pointer can capture nothing.
    static uint32_t allocated, lastFlags;
    static std::vector<std::pair<uint32_t, uint32_t>> written; // binding and place in it
    vkCreateDescriptorSetLayout = [](VkDevice, const VkDescriptorSetLayoutCreateInfo* info,
                                     const VkAllocationCallbacks*, VkDescriptorSetLayout* layout) {
        const auto* flags = static_cast<const VkDescriptorSetLayoutBindingFlagsCreateInfo*>(info->pNext);
        // Vulkan lets only the last binding vary in size, so its flags are the ones to look at.
        lastFlags = flags->pBindingFlags[flags->bindingCount - 1];
        *layout = VkDescriptorSetLayout(1);
        return VK_SUCCESS;
    };
    // The handle 1 never came from the driver, so the driver must not get it back.
    vkDestroyDescriptorSetLayout = [](VkDevice, VkDescriptorSetLayout, const VkAllocationCallbacks*) {};
    vkCreateDescriptorPool = [](VkDevice, const VkDescriptorPoolCreateInfo*, const VkAllocationCallbacks*,
                                VkDescriptorPool* pool) {
        *pool = VkDescriptorPool(1);
        return VK_SUCCESS;
    };
    vkDestroyDescriptorPool = [](VkDevice, VkDescriptorPool, const VkAllocationCallbacks*) {};
    vkAllocateDescriptorSets = [](VkDevice, const VkDescriptorSetAllocateInfo* info, VkDescriptorSet* set) {
        allocated =
            *static_cast<const VkDescriptorSetVariableDescriptorCountAllocateInfo*>(info->pNext)->pDescriptorCounts;
        *set = VkDescriptorSet(1);
        return VK_SUCCESS;
    };
    vkUpdateDescriptorSets = [](VkDevice, uint32_t, const VkWriteDescriptorSet* write, uint32_t,
                                const VkCopyDescriptorSet*) {
        written.emplace_back(write->dstBinding, write->dstArrayElement);
    };

    const auto sampler = device->createSampler({});
    const RenderDescriptorRange ranges[] = {{.type = RenderDescriptorRangeType::SAMPLER, .count = 2, .binding = 3},
                                            {.type = RenderDescriptorRangeType::SAMPLER, .count = 8, .binding = 7}};
    const struct { uint32_t wanted, allocated; } cases[] = {{0, 1}, {5, 5}, {12, 8}};
    for (const auto& expected : cases) {
        written.clear();
        const auto set = device->createDescriptorSet({ranges, 2, true, expected.wanted});
        EXPECT_EQ(allocated, expected.allocated);
        // With 12 wanted this makes 14 calls, of which 2 + 8 may reach Vulkan; the last four lie
        // beyond the set and must be dropped.
        for (uint32_t i = 0; i < 2 + std::max(1u, expected.wanted); ++i) set->setSampler(i, sampler.get());
        ASSERT_EQ(written.size(), 2 + expected.allocated) << expected.wanted << " wanted";
        EXPECT_EQ(written[1], std::pair(3u, 1u));
        // Indices run on through the ranges: with 5 wanted the last index, 6, is place 4 of
        // binding 7.
        EXPECT_EQ(written.back(), std::pair(7u, expected.allocated - 1));
    }
    EXPECT_EQ(lastFlags, uint32_t(VK_DESCRIPTOR_BINDING_PARTIALLY_BOUND_BIT |
                                  VK_DESCRIPTOR_BINDING_VARIABLE_DESCRIPTOR_COUNT_BIT));
}
