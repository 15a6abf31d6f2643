/// How tests use Vulkan.
#pragma once

#include "renderer/gpu/vulkan/vulkan_interface.hpp"

#include <gtest/gtest.h>

#include <cstdlib>
#include <dlfcn.h>
#include <string_view>

/// Which GPU the tests are run with, as KESTRUN_TEST_GPU says it: "d3d12" is Direct3D 12 on Vulkan, "card" a driver
/// that passes for a graphics card.
inline std::string_view testGpu() {
    const char* const wanted = std::getenv("KESTRUN_TEST_GPU");
    return wanted ? wanted : "";
}

/// A device says of itself what graphics cards with memory of their own say. What its driver can't do stays out.
inline void passForCard(Ulvo::RenderDeviceCapabilities& capabilities, Ulvo::RenderDeviceDescription& description) {
    capabilities.preferHDR = true;
    description.isProcessor = false;
    description.vendor = 0x1002; // AMD
}

/// The validation layer watches, unless the test knows better, and a test fails with whatever it finds.
inline void prepareVulkan() {
    setenv("KESTRUN_GPU_VALIDATION", "1", false);
    Ulvo::vulkanValidationHandler = [](const char* message) { ADD_FAILURE() << message; };
    Ulvo::adjustVulkanDevice = testGpu() == "card" ? passForCard : nullptr;
}

/// Keeps the driver and the validation layer in memory from now on: they leak a little, which can be told from our own
/// leaks only as long as they are loaded.
inline void keepVulkanDriversLoaded() {
    for (const char* name : {"libVkLayer_khronos_validation.so", "libvulkan_lvp.so"})
        dlopen(name, RTLD_LAZY | RTLD_NOLOAD | RTLD_NODELETE);
}
