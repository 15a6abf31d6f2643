#pragma once

#include "renderer/gpu/render_interface.hpp"

#include <volk.h>

#include <functional>
#include <set>

namespace Ulvo {

// Null when this machine has no Vulkan. The environment variable KESTRUN_GPU_VALIDATION=1 turns the validation layer
// on.
std::unique_ptr<RenderInterface> CreateVulkanInterface();

// Receives the validation layer's errors and warnings, on any thread; they go to standard error while it is empty.
extern std::function<void(const char* message)> vulkanValidationHandler;

// What a device says of itself decides how it is drawn with. This may change it before the device is made, so that
// tests reach the ways of other devices. Nothing can be added that the driver doesn't have.
extern std::function<void(RenderDeviceCapabilities&, RenderDeviceDescription&)> adjustVulkanDevice;

class VulkanInterface final : public RenderInterface {
public:
    VulkanInterface();
    ~VulkanInterface() override;

    std::unique_ptr<RenderDevice> createDevice() override;
    bool leaveOut(std::unique_ptr<RenderDevice> device) override;
    const RenderInterfaceCapabilities& getCapabilities() const override { return capabilities; }

    VkInstance handle = VK_NULL_HANDLE;
    RenderInterfaceCapabilities capabilities;
    std::set<VkPhysicalDevice> leftOut;

private:
    VkDebugUtilsMessengerEXT messenger = VK_NULL_HANDLE;
    bool sdlLoadedVulkan = false;
};

} // namespace Ulvo
