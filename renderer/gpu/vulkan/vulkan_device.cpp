/*
 * Picks a physical device, opens it and then makes every other object of the backend for it. The
 * constructor tries the candidates from the most to the least preferred until open succeeds; if
 * none does, handle stays null, which is how a caller can tell. Within open the order matters:
 * extensions and features decide the capabilities, these decide what the logical device is created
 * with, and queues and allocator need that device. The create methods hand the device to the new
 * object as a raw pointer, so those objects have to be gone before it is.
 */
#include "renderer/gpu/vulkan/vulkan_device.hpp"

#include "renderer/gpu/vulkan/vulkan_acceleration_structure.hpp"
#include "renderer/gpu/vulkan/vulkan_buffer.hpp"
#include "renderer/gpu/vulkan/vulkan_conversions.hpp"
#include "renderer/gpu/vulkan/vulkan_descriptor_set.hpp"
#include "renderer/gpu/vulkan/vulkan_framebuffer.hpp"
#include "renderer/gpu/vulkan/vulkan_interface.hpp"
#include "renderer/gpu/vulkan/vulkan_list.hpp"
#include "renderer/gpu/vulkan/vulkan_pipeline.hpp"
#include "renderer/gpu/vulkan/vulkan_pipeline_layout.hpp"
#include "renderer/gpu/vulkan/vulkan_pool.hpp"
#include "renderer/gpu/vulkan/vulkan_result.hpp"
#include "renderer/gpu/vulkan/vulkan_shader.hpp"
#include "renderer/gpu/vulkan/vulkan_texture.hpp"

#include <bit>
#include <climits>
#include <functional>
#include <optional>
#include <set>
#include <utility>

namespace Ulvo {

// How much a device of this type is preferred; at 0 it is never taken.
static int getPreference(VkPhysicalDeviceType type) {
    switch (type) {
    case VK_PHYSICAL_DEVICE_TYPE_DISCRETE_GPU: return 4;
    case VK_PHYSICAL_DEVICE_TYPE_INTEGRATED_GPU: return 3;
    case VK_PHYSICAL_DEVICE_TYPE_VIRTUAL_GPU: return 2;
    case VK_PHYSICAL_DEVICE_TYPE_CPU: return 1;
    // Devices that report themselves as OTHER end up here.
    default: return 0;
    }
}

VulkanDevice::VulkanDevice(VulkanInterface* interface) : interface(interface) {
    auto candidates = getList<VkPhysicalDevice>([&](uint32_t* count, VkPhysicalDevice* members) {
        vkEnumeratePhysicalDevices(interface->handle, count, members);
    });
    if (candidates.empty()) {
        std::fputs("Unable to find devices that support Vulkan.\n", stderr);
        return;
    }

    const auto preferenceOf = [](VkPhysicalDevice candidate) {
        VkPhysicalDeviceProperties properties;
        vkGetPhysicalDeviceProperties(candidate, &properties);
        return getPreference(properties.deviceType);
    };
    // Stable, so devices of one type keep the order in which Vulkan lists them. Integrated,
    // processor and discrete become discrete (4), integrated (3) and processor (1).
    std::ranges::stable_sort(candidates, std::greater(), preferenceOf);
    // The conditions run from left to right, so open, which does the costly work and overwrites
    // members, is reached only by candidates that pass the first two. A failed open leaves its
    // traces in physicalDevice and properties, and the next attempt replaces them.
    for (const VkPhysicalDevice candidate : candidates)
        if (preferenceOf(candidate) > 0 && !interface->leftOut.contains(candidate) && open(candidate)) return;
    std::fputs("Unable to find a device with the required features.\n", stderr);
}

VulkanDevice::~VulkanDevice() {
    // The allocator's memory belongs to the device, so it must go first. Left to the member's own
    // destructor, it would go after the device.
    allocator.reset();
    if (handle) vkDestroyDevice(handle, nullptr);
}

// Among the families with these abilities the most special one, which leaves the others to whoever needs more.
static uint32_t chooseFamily(const std::vector<VkQueueFamilyProperties>& families, VkQueueFlags abilities) {
    // Family 0 is also the answer when no family has the abilities.
    uint32_t best = 0;
    const auto rank = [&](uint32_t family) {
        const auto& [flags, count, timestampBits, granularity] = families[family];
        const bool able = (flags & abilities) == abilities;
        // Compares by fewest flags, then by most queues. With family 0 for graphics, compute and
        // transfer (3 flags), family 1 for transfer (1) and family 2 for compute and transfer (2),
        // copies get 1, compute gets 2 and graphics gets 0. A family that lacks an ability ranks
        // below each one that has them all.
        return able ? std::pair(-std::popcount(flags), count) : std::pair(INT_MIN, 0u);
    };
    // Only a strictly better rank replaces the best, so among equals the lowest index wins.
    for (uint32_t family = 1; family < families.size(); ++family)
        if (rank(family) > rank(best)) best = family;
    return best;
}

namespace {

/// The extensions that the program turns on, as far as the device has them.
class Extensions {
public:
    explicit Extensions(VkPhysicalDevice device)
        : available(getList<VkExtensionProperties>([&](uint32_t* count, VkExtensionProperties* members) {
              vkEnumerateDeviceExtensionProperties(device, nullptr, count, members);
          })) {}

    /// All of them or none.
    bool enable(std::initializer_list<const char*> names) {
        // Tested as a group because a part alone is of no use: ray tracing without deferred host
        // operations, for example, can't be turned on.
        if (!std::ranges::all_of(names, [&](const char* name) { return hasExtension(available, name); })) return false;
        enabled.insert(enabled.end(), names);
        return true;
    }

    /// Says which one is missing.
    bool hasRequired() const { return hasExtensions(available, enabled); }

    // Starts with what the program can't do without, so hasRequired must be asked before or after
    // enable with the same result: enable adds only names that are available. The pointers must
    // last until the device is created, which string literals do.
    std::vector<const char*> enabled{VK_KHR_SWAPCHAIN_EXTENSION_NAME};

private:
    std::vector<VkExtensionProperties> available;
};

/// Adds a record to a chain, as Vulkan wants to be asked for more than the first record has room for.
template <class Chain, class Record> void link(Chain& chain, Record& record) {
    // Puts the record right behind the head: head -> A becomes head -> record -> A. Linking a
    // record that is already in the chain could close it into a loop.
    record.pNext = std::exchange(chain.pNext, &record);
}

/// What the device is able to do, and then what it is asked to do. The records point to each other.
class Features {
public:
    Features() = default;
    // A copied chain would still lead into the records of the object it was copied from.
    Features(const Features&) = delete;

    /// Turns extensions on and finds out what they bring. Nothing when the device lacks what the program can't do
    /// without.
    std::optional<RenderDeviceCapabilities> find(VkPhysicalDevice device, const VkPhysicalDeviceProperties& properties,
                                                 Extensions& extensions) {
        // These extensions depend on each other. Their presence is enough to count as ray tracing,
        // since Vulkan requires a device that offers them to support their main features.
        const bool hasRaytracing = extensions.enable(
            {VK_KHR_ACCELERATION_STRUCTURE_EXTENSION_NAME, VK_KHR_RAY_TRACING_PIPELINE_EXTENSION_NAME,
             VK_KHR_DEFERRED_HOST_OPERATIONS_EXTENSION_NAME, VK_KHR_BUFFER_DEVICE_ADDRESS_EXTENSION_NAME});
        const bool hasSampleLocations = extensions.enable({VK_EXT_SAMPLE_LOCATIONS_EXTENSION_NAME});
        const bool hasDisplayTiming = extensions.enable({VK_GOOGLE_DISPLAY_TIMING_EXTENSION_NAME});
        // The answer isn't needed: the extension is turned on where it exists, and no capability
        // reports it.
        extensions.enable({VK_KHR_SAMPLER_MIRROR_CLAMP_TO_EDGE_EXTENSION_NAME});
        // A record may only be linked when its extension exists. Otherwise it stays out of the
        // query and keeps its zeros, which read as unsupported further down.
        if (extensions.enable({VK_EXT_DESCRIPTOR_INDEXING_EXTENSION_NAME})) link(all, indexing);
        if (extensions.enable({VK_EXT_SCALAR_BLOCK_LAYOUT_EXTENSION_NAME})) link(all, scalarLayout);
        if (extensions.enable({VK_KHR_PRESENT_ID_EXTENSION_NAME, VK_KHR_PRESENT_WAIT_EXTENSION_NAME}))
            link(all, presentId), link(all, presentWait);
        // Fills the core features and each linked record in one call, so all links have to be made
        // before it.
        vkGetPhysicalDeviceFeatures2(device, &all);

        const VkPhysicalDeviceFeatures& core = all.features;
        // The least that is accepted: Vulkan 1.1, blending with two sources, depth clamping and
        // anisotropic filtering. The caller then moves on to the next device.
        if (properties.apiVersion < VK_API_VERSION_1_1 || !core.dualSrcBlend || !core.depthClamp ||
            !core.samplerAnisotropy)
            return std::nullopt;

        // Comes to 16384, and the device's limit has to lie above it: exactly 16384 isn't enough.
        constexpr uint32_t texturesAtOnce = 2 * 8192; // in the arrays that a shader chooses from
        const bool hasIndexing = indexing.descriptorBindingPartiallyBound &&
                                 indexing.descriptorBindingVariableDescriptorCount && indexing.runtimeDescriptorArray &&
                                 indexing.shaderSampledImageArrayNonUniformIndexing &&
                                 properties.limits.maxPerStageDescriptorSampledImages > texturesAtOnce;
        return RenderDeviceCapabilities{.raytracing = hasRaytracing,
                                        .sampleLocations = hasSampleLocations,
                                        .descriptorIndexing = hasIndexing,
                                        .scalarBlockLayout = bool(scalarLayout.scalarBlockLayout),
                                        .presentWait = presentId.presentId && presentWait.presentWait,
                                        .displayTiming = hasDisplayTiming,
                                        .maxTextureSize = properties.limits.maxImageDimension2D};
    }

    /// What a device with these capabilities is made with.
    const VkPhysicalDeviceFeatures2* wantedFor(const RenderDeviceCapabilities& capabilities) {
        // Drops the chain that find built. Some of its records may no longer be wanted, and
        // linking them a second time without this would make a loop.
        all.pNext = nullptr;
        // These records weren't part of the query; their main switch is preset to true and the
        // rest stay off.
        if (capabilities.raytracing)
            link(all, accelerationStructure), link(all, deviceAddress), link(all, raytracingPipeline);
        if (capabilities.descriptorIndexing) link(all, indexing);
        if (capabilities.scalarBlockLayout) link(all, scalarLayout);
        if (capabilities.presentWait) link(all, presentId), link(all, presentWait);
        // The core features are those that the query found, so the device is created with all it
        // has of them. The result points into this object, which must live until vkCreateDevice
        // returns.
        return &all;
    }

private:
    VkPhysicalDeviceFeatures2 all{.sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_FEATURES_2};
    VkPhysicalDeviceDescriptorIndexingFeatures indexing{
        .sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_DESCRIPTOR_INDEXING_FEATURES};
    VkPhysicalDeviceScalarBlockLayoutFeatures scalarLayout{
        .sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_SCALAR_BLOCK_LAYOUT_FEATURES};
    VkPhysicalDevicePresentIdFeaturesKHR presentId{.sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_PRESENT_ID_FEATURES_KHR};
    VkPhysicalDevicePresentWaitFeaturesKHR presentWait{.sType =
                                                           VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_PRESENT_WAIT_FEATURES_KHR};
    VkPhysicalDeviceAccelerationStructureFeaturesKHR accelerationStructure{
        .sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_ACCELERATION_STRUCTURE_FEATURES_KHR,
        .accelerationStructure = VK_TRUE};
    VkPhysicalDeviceBufferDeviceAddressFeatures deviceAddress{
        .sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_BUFFER_DEVICE_ADDRESS_FEATURES, .bufferDeviceAddress = VK_TRUE};
    VkPhysicalDeviceRayTracingPipelineFeaturesKHR raytracingPipeline{
        .sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_RAY_TRACING_PIPELINE_FEATURES_KHR, .rayTracingPipeline = VK_TRUE};
};

RenderDeviceDescription describe(const VkPhysicalDeviceProperties& properties,
                                 const VkPhysicalDeviceMemoryProperties& memory) {
    RenderDeviceDescription description{.name = properties.deviceName,
                                        .vendor = properties.vendorID,
                                        .driverVersion = properties.driverVersion,
                                        .isProcessor = properties.deviceType == VK_PHYSICAL_DEVICE_TYPE_CPU};
    // Takes the largest heap on the device, not the sum: 8 GiB beside a window of 256 MiB is
    // reported as 8 GiB.
    for (const VkMemoryHeap& heap : std::span(memory.memoryHeaps, memory.memoryHeapCount))
        if (heap.flags & VK_MEMORY_HEAP_DEVICE_LOCAL_BIT)
            description.dedicatedVideoMemory = std::max(description.dedicatedVideoMemory, heap.size);
    return description;
}

} // namespace

// Tries to make this candidate the device. It returns false without a logical device when
// something required is missing or Vulkan refuses, and the constructor goes on with the next one.
bool VulkanDevice::open(VkPhysicalDevice candidate) {
    physicalDevice = candidate;
    vkGetPhysicalDeviceProperties(candidate, &properties);

    Extensions extensions(candidate);
    if (!extensions.hasRequired()) {
        std::fputs("Unable to create device. Required extensions are missing.\n", stderr);
        return false;
    }
    // The extension is asked for first, so it is turned on wherever it exists, even when the
    // version alone would do.
    loadStoreOpNoneSupported =
        extensions.enable({VK_EXT_LOAD_STORE_OP_NONE_EXTENSION_NAME}) || properties.apiVersion >= VK_API_VERSION_1_3;
    Features features;
    const auto found = features.find(candidate, properties, extensions);
    if (!found) return false;
    capabilities = *found;
    VkPhysicalDeviceMemoryProperties memory;
    vkGetPhysicalDeviceMemoryProperties(candidate, &memory);
    description = describe(properties, memory);
    // Where the memory is the machine's own, it is too slow for 16 bits a channel, however much there is.
    const bool hasOwnMemory =
        !description.isProcessor && properties.deviceType != VK_PHYSICAL_DEVICE_TYPE_INTEGRATED_GPU;
    // 512 << 20 is 512 MiB in bytes, and the memory has to be more than that.
    capabilities.preferHDR = hasOwnMemory && description.dedicatedVideoMemory > 512 << 20;
    // Has to run after the capabilities are complete and before the first use of them. What it
    // turns off here is not requested from the device below.
    if (adjustVulkanDevice) adjustVulkanDevice(capabilities, description);

    families = getList<VkQueueFamilyProperties>([&](uint32_t* count, VkQueueFamilyProperties* members) {
        vkGetPhysicalDeviceQueueFamilyProperties(candidate, count, members);
    });
    constexpr VkQueueFlags copy = VK_QUEUE_TRANSFER_BIT, compute = VK_QUEUE_COMPUTE_BIT | copy;
    // The direct family has to do everything; compute and copies look for a family with as little
    // else as possible and may end up with the same one.
    directFamily = chooseFamily(families, VK_QUEUE_GRAPHICS_BIT | compute);
    computeFamily = chooseFamily(families, compute);
    copyFamily = chooseFamily(families, copy);
    // Vulkan wants each family named once at creation. The set removes repeats: 0, 2 and 1 give
    // three entries, 0, 0 and 0 just one.
    const std::set<uint32_t> chosen{directFamily, computeFamily, copyFamily};
    usedFamilies.assign(chosen.begin(), chosen.end());

    constexpr uint32_t mostQueues = 4;
    // Vulkan reads as many priorities as a family gets queues, so this array must be as long as
    // the largest queueCount, which is capped at the same number.
    constexpr float priorities[mostQueues] = {1, 1, 1, 1};
    std::vector<VkDeviceQueueCreateInfo> queueInfos;
    for (const uint32_t family : usedFamilies)
        queueInfos.push_back({.sType = VK_STRUCTURE_TYPE_DEVICE_QUEUE_CREATE_INFO,
                              .queueFamilyIndex = family,
                              .queueCount = std::min(families[family].queueCount, mostQueues),
                              .pQueuePriorities = priorities});
    const VkDeviceCreateInfo info{.sType = VK_STRUCTURE_TYPE_DEVICE_CREATE_INFO,
                                  .pNext = features.wantedFor(capabilities),
                                  .queueCreateInfoCount = uint32_t(queueInfos.size()),
                                  .pQueueCreateInfos = queueInfos.data(),
                                  .enabledExtensionCount = uint32_t(extensions.enabled.size()),
                                  .ppEnabledExtensionNames = extensions.enabled.data()};
    // The handle must be null again after a failure, since the destructor and the callers go by
    // it.
    if (!succeeded(vkCreateDevice(candidate, &info, nullptr, &handle), "vkCreateDevice")) {
        handle = VK_NULL_HANDLE;
        return false;
    }
    // The instance's entry points serve this device as well. Its own would take their place for every other device and
    // under the hands of every thread.

    queues = std::vector<std::deque<VulkanQueue>>(families.size());
    // The outer list is indexed by family, and families that weren't chosen keep an empty entry. A
    // deque doesn't move its queues as it grows, so pointers to them stay good.
    for (const VkDeviceQueueCreateInfo& made : queueInfos)
        for (uint32_t i = 0; i < made.queueCount; ++i)
            vkGetDeviceQueue(handle, made.queueFamilyIndex, i, &queues[made.queueFamilyIndex].emplace_back().handle);

    // Only records whose extension is in use may be linked. Where a capability is off, its
    // properties are left unfilled and shouldn't be read.
    VkPhysicalDeviceProperties2 moreProperties{.sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_PROPERTIES_2};
    if (capabilities.raytracing) link(moreProperties, raytracingProperties);
    if (capabilities.sampleLocations) link(moreProperties, sampleLocationsProperties);
    vkGetPhysicalDeviceProperties2(candidate, &moreProperties);

    // Comes last because it needs the finished logical device.
    allocator = std::make_unique<VulkanAllocator>(candidate, handle, capabilities.raytracing);
    return true;
}

uint32_t VulkanDevice::getFamilyIndex(RenderCommandListType type) const {
    switch (type) {
    case RenderCommandListType::COMPUTE: return computeFamily;
    case RenderCommandListType::COPY: return copyFamily;
    // Any other type goes to the family that can do graphics, compute and copies.
    default: return directFamily;
    }
}

RenderSampleCounts VulkanDevice::getSampleCountsSupported(RenderFormat format) const {
    const VkPhysicalDeviceLimits& limits = properties.limits;
    // The cast carries Vulkan's bit mask over unchanged, so the interface's sample counts must
    // have the same bits: 1 for one sample, 4 for four.
    return RenderSampleCounts(isDepthFormat(format) ? limits.framebufferDepthSampleCounts
                                                    : limits.framebufferColorSampleCounts);
}

void VulkanDevice::setObjectName(VkObjectType type, uint64_t object, const std::string& name) const {
    // The function pointer is null unless the debug extension was loaded, and naming is then
    // skipped. So is an object that Vulkan refused to make.
    if (!vkSetDebugUtilsObjectNameEXT || !object) return;
    const VkDebugUtilsObjectNameInfoEXT info{.sType = VK_STRUCTURE_TYPE_DEBUG_UTILS_OBJECT_NAME_INFO_EXT,
                                             .objectType = type,
                                             .objectHandle = object,
                                             .pObjectName = name.c_str()};
    vkSetDebugUtilsObjectNameEXT(handle, &info);
}

// The object is returned even when Vulkan refused the set; its null handle tells of that, not a
// null pointer.
std::unique_ptr<RenderDescriptorSet> VulkanDevice::createDescriptorSet(const RenderDescriptorSetDesc& desc) {
    return std::make_unique<VulkanDescriptorSet>(this, desc);
}

std::unique_ptr<RenderShader> VulkanDevice::createShader(const void* data, uint64_t size, const char* entryPointName,
                                                         RenderShaderFormat format) {
    return std::make_unique<VulkanShader>(this, data, size, entryPointName, format);
}

std::unique_ptr<RenderSampler> VulkanDevice::createSampler(const RenderSamplerDesc& desc) {
    return std::make_unique<VulkanSampler>(this, desc);
}

std::unique_ptr<RenderPipeline> VulkanDevice::createComputePipeline(const RenderComputePipelineDesc& desc) {
    return std::make_unique<VulkanComputePipeline>(this, desc);
}

std::unique_ptr<RenderPipeline> VulkanDevice::createGraphicsPipeline(const RenderGraphicsPipelineDesc& desc) {
    return std::make_unique<VulkanGraphicsPipeline>(this, desc);
}

// The other pipeline is ignored, so each ray tracing pipeline is built in full from its
// description.
std::unique_ptr<RenderPipeline> VulkanDevice::createRaytracingPipeline(const RenderRaytracingPipelineDesc& desc,
                                                                       const RenderPipeline*) {
    return std::make_unique<VulkanRaytracingPipeline>(this, desc);
}

std::unique_ptr<RenderCommandQueue> VulkanDevice::createCommandQueue(RenderCommandListType type) {
    return std::make_unique<VulkanCommandQueue>(this, type);
}

std::unique_ptr<RenderBuffer> VulkanDevice::createBuffer(const RenderBufferDesc& desc) {
    return std::make_unique<VulkanBuffer>(this, nullptr, desc);
}

std::unique_ptr<RenderTexture> VulkanDevice::createTexture(const RenderTextureDesc& desc) {
    return std::make_unique<VulkanTexture>(this, nullptr, desc);
}

std::unique_ptr<RenderAccelerationStructure>
VulkanDevice::createAccelerationStructure(const RenderAccelerationStructureDesc& desc) {
    return std::make_unique<VulkanAccelerationStructure>(this, desc);
}

std::unique_ptr<RenderPool> VulkanDevice::createPool(const RenderPoolDesc& desc) {
    return std::make_unique<VulkanPool>(this, desc);
}

// Command lists remember a layout by raw pointer, so the caller has to keep the result alive while
// lists are recorded with it.
std::unique_ptr<RenderPipelineLayout> VulkanDevice::createPipelineLayout(const RenderPipelineLayoutDesc& desc) {
    return std::make_unique<VulkanPipelineLayout>(this, desc);
}

std::unique_ptr<RenderCommandFence> VulkanDevice::createCommandFence() {
    return std::make_unique<VulkanCommandFence>(this);
}

std::unique_ptr<RenderCommandSemaphore> VulkanDevice::createCommandSemaphore() {
    return std::make_unique<VulkanCommandSemaphore>(this);
}

// A command list holds the framebuffer by raw pointer only and may begin its pass long after it
// was set, so the caller must keep it until then.
std::unique_ptr<RenderFramebuffer> VulkanDevice::createFramebuffer(const RenderFramebufferDesc& desc) {
    return std::make_unique<VulkanFramebuffer>(this, desc);
}

} // namespace Ulvo
