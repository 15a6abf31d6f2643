#pragma once

#include <dlfcn.h>

/// Keeps the driver and the validation layer in memory from now on: they leak a little, which can be told from our own
/// leaks only as long as they are loaded.
inline void keepVulkanDriversLoaded() {
    for (const char* name : {"libVkLayer_khronos_validation.so", "libvulkan_lvp.so"})
        dlopen(name, RTLD_LAZY | RTLD_NOLOAD | RTLD_NODELETE);
}
