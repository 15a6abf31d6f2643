#include "renderer/app/dynamic_libraries.hpp"

#include "platform/folders.hpp"

#include <cstdio>
#include <dlfcn.h>
#include <link.h>

namespace Ulvo {

bool loadDynamicLibraries(std::span<const DynamicLibraryEntry> entries) {
    Dl_info info;
    link_map* module = nullptr;
    if (!dladdr1(reinterpret_cast<void*>(loadDynamicLibraries), &info, reinterpret_cast<void**>(&module),
                 RTLD_DL_LINKMAP)) {
        std::fputs("dladdr1 failed.\n", stderr);
        return false;
    }
    // The program itself has no name there, and what it was started as says nothing about its folder.
    const std::filesystem::path file = *module->l_name ? module->l_name : platform::program_path();
    for (const auto& [name, required] : entries) {
        const std::filesystem::path path = file.parent_path() / name;
        if (dlopen(path.c_str(), RTLD_NOW) || !required) continue;
        std::fprintf(stderr, "dlopen with path %s failed: %s\n", path.c_str(), dlerror());
        return false;
    }
    return true;
}

} // namespace Ulvo
