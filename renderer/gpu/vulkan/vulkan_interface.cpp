/*
 * Starts Vulkan, with validation on request, and creates devices from the resulting instance. The
 * constructor goes step by step from the loader to the extensions, the instance and the message
 * callback, and returns at the first failure with handle still null. CreateVulkanInterface turns
 * that into a null pointer, and createDevice treats devices the same way. The define below makes
 * volk.h supply its function bodies, so it must come before the includes and appear in only one
 * source file.
 */
#define VOLK_IMPLEMENTATION
#include "renderer/gpu/vulkan/vulkan_interface.hpp"

#include "renderer/gpu/vulkan/vulkan_device.hpp"
#include "renderer/gpu/vulkan/vulkan_list.hpp"
#include "renderer/gpu/vulkan/vulkan_result.hpp"

#include <SDL.h>
#include <SDL_vulkan.h>

#include <cstdlib>

namespace Ulvo {

// Runs on whichever thread made the Vulkan call that caused the message, so a handler must cope
// with several threads if the program uses them. When empty, messages go to stderr.
std::function<void(const char*)> vulkanValidationHandler;
std::function<void(RenderDeviceCapabilities&, RenderDeviceDescription&)> adjustVulkanDevice;

std::unique_ptr<RenderInterface> CreateVulkanInterface() {
    auto result = std::make_unique<VulkanInterface>();
    // The explicit move is needed because a local inside a conditional expression is not moved
    // automatically. On failure the unfinished interface is destroyed here, which also releases
    // SDL's library.
    return result->handle ? std::move(result) : nullptr;
}

static VkBool32 VKAPI_CALL handleValidationMessage(VkDebugUtilsMessageSeverityFlagBitsEXT,
                                                   VkDebugUtilsMessageTypeFlagsEXT,
                                                   const VkDebugUtilsMessengerCallbackDataEXT* data, void*) {
    if (vulkanValidationHandler) vulkanValidationHandler(data->pMessage);
    else std::fprintf(stderr, "%s\n", data->pMessage);
    // False lets the Vulkan call that caused the message carry on; true would ask for it to be
    // aborted.
    return VK_FALSE;
}

VulkanInterface::VulkanInterface() {
    if (!succeeded(volkInitialize(), "volkInitialize")) return;

    // What windows need on this platform, if the program has any.
    std::vector<const char*> extensions{VK_KHR_SURFACE_EXTENSION_NAME};
    unsigned count = 0;
    // SDL can load Vulkan only once its video part is running. Without it the program goes on with
    // just the surface extension. Each successful load needs one unload, so the outcome is kept
    // for the destructor.
    sdlLoadedVulkan = SDL_WasInit(SDL_INIT_VIDEO) && SDL_Vulkan_LoadLibrary(nullptr) == 0;
    // The first call asks only for the count, the second for the names. SDL's list includes the
    // surface extension itself, so overwriting the entry already there loses nothing.
    if (sdlLoadedVulkan && SDL_Vulkan_GetInstanceExtensions(nullptr, &count, nullptr)) {
        extensions.resize(count);
        SDL_Vulkan_GetInstanceExtensions(nullptr, &count, extensions.data());
    }
    const auto available = getList<VkExtensionProperties>([](uint32_t* count, VkExtensionProperties* members) {
        vkEnumerateInstanceExtensionProperties(nullptr, count, members);
    });
    // The validation extensions are added after this check, so if one of them is absent it is
    // vkCreateInstance that fails.
    if (!hasExtensions(available, extensions)) {
        std::fputs("Unable to create instance. Required extensions are missing.\n", stderr);
        return;
    }

    const char* const validation = std::getenv("KESTRUN_GPU_VALIDATION");
    // Only the exact value 1 turns validation on. The null test must come first, as a string_view
    // can't be made from a null pointer.
    const bool validates = validation && std::string_view(validation) == "1";
    const char* const layer = "VK_LAYER_KHRONOS_validation";
    constexpr VkValidationFeatureEnableEXT synchronization =
        VK_VALIDATION_FEATURE_ENABLE_SYNCHRONIZATION_VALIDATION_EXT;
    // Adds checks for unsynchronised access to the same memory, which the layer does not make by
    // default. It is chained into the instance info, so it must live until vkCreateInstance
    // returns.
    const VkValidationFeaturesEXT validationFeatures{.sType = VK_STRUCTURE_TYPE_VALIDATION_FEATURES_EXT,
                                                     .enabledValidationFeatureCount = 1,
                                                     .pEnabledValidationFeatures = &synchronization};
    if (validates) {
        extensions.push_back(VK_EXT_DEBUG_UTILS_EXTENSION_NAME);
        extensions.push_back(VK_EXT_VALIDATION_FEATURES_EXTENSION_NAME);
    }

    const VkApplicationInfo application{.sType = VK_STRUCTURE_TYPE_APPLICATION_INFO,
                                        .pApplicationName = "Ulvo",
                                        .applicationVersion = VK_MAKE_VERSION(1, 0, 0),
                                        .pEngineName = "Ulvo",
                                        .engineVersion = VK_MAKE_VERSION(1, 0, 0),
                                        .apiVersion = VK_API_VERSION_1_3};
    // The bool serves as a layer count of 0 or 1; at 0 the layer name is ignored.
    const VkInstanceCreateInfo info{.sType = VK_STRUCTURE_TYPE_INSTANCE_CREATE_INFO,
                                    .pNext = validates ? &validationFeatures : nullptr,
                                    .pApplicationInfo = &application,
                                    .enabledLayerCount = validates,
                                    .ppEnabledLayerNames = &layer,
                                    .enabledExtensionCount = uint32_t(extensions.size()),
                                    .ppEnabledExtensionNames = extensions.data()};
    if (!succeeded(vkCreateInstance(&info, nullptr, &handle), "vkCreateInstance")) return;
    // Fetches the functions that need an instance, among them those that create devices and
    // destroy the instance. Calling one earlier would go through a null pointer.
    volkLoadInstance(handle);
    capabilities.shaderFormat = RenderShaderFormat::SPIRV;

    if (!validates) return;
    // Lets through warnings and errors only. The messenger exists only from here on, so messages
    // raised by vkCreateInstance itself do not reach the callback.
    const VkDebugUtilsMessengerCreateInfoEXT messengerInfo{
        .sType = VK_STRUCTURE_TYPE_DEBUG_UTILS_MESSENGER_CREATE_INFO_EXT,
        .messageSeverity =
            VK_DEBUG_UTILS_MESSAGE_SEVERITY_WARNING_BIT_EXT | VK_DEBUG_UTILS_MESSAGE_SEVERITY_ERROR_BIT_EXT,
        .messageType = VK_DEBUG_UTILS_MESSAGE_TYPE_GENERAL_BIT_EXT | VK_DEBUG_UTILS_MESSAGE_TYPE_VALIDATION_BIT_EXT,
        .pfnUserCallback = handleValidationMessage};
    // A failure costs only the messages: handle is set, so the interface is still handed out.
    succeeded(vkCreateDebugUtilsMessengerEXT(handle, &messengerInfo, nullptr, &messenger),
              "vkCreateDebugUtilsMessengerEXT");
}

VulkanInterface::~VulkanInterface() {
    // The messenger belongs to the instance and must go first, and the library is unloaded last.
    // The tests matter because these functions are not loaded until an instance exists, so they
    // can't be called even with a null handle.
    if (messenger) vkDestroyDebugUtilsMessengerEXT(handle, messenger, nullptr);
    if (handle) vkDestroyInstance(handle, nullptr);
    if (sdlLoadedVulkan) SDL_Vulkan_UnloadLibrary();
}

// The device keeps a pointer to this interface, so the caller must destroy it first.
std::unique_ptr<RenderDevice> VulkanInterface::createDevice() {
    auto device = std::make_unique<VulkanDevice>(this);
    return device->handle ? std::move(device) : nullptr;
}

// Takes the device over and destroys it on return, so it must not be null. The physicalDevice
// handle belongs to the instance and not to the device, so it stays valid in leftOut afterwards.
bool VulkanInterface::leaveOut(std::unique_ptr<RenderDevice> device) {
    leftOut.insert(static_cast<VulkanDevice&>(*device).physicalDevice);
    return true;
}

} // namespace Ulvo
