/*
 * Checks how loadDynamicLibraries treats a list of entries: paths are taken from the program's
 * folder, a missing entry marked false is passed over, and a missing one marked true makes the
 * call fail with a message.
 */
#include "renderer/app/dynamic_libraries.hpp"

#include "platform/folders.hpp"

#include <gtest/gtest.h>

#include <dlfcn.h>

using namespace Ulvo;

TEST(DynamicLibraries, AreSoughtBesideTheProgram) {
    // Ones that nobody else uses.
    const std::string first = "libanl.so.1", second = "libBrokenLocale.so.1";
    const auto isLoaded = [](const std::string& name) {
        // RTLD_NOLOAD finds a library only if it is already in the process, so asking loads
        // nothing.
        return dlopen(name.c_str(), RTLD_LAZY | RTLD_NOLOAD) != nullptr;
    };
    const auto fromProgram = [](const std::string& name) {
        Dl_info info;
        // fputs lives in the C library, whose folder holds these two as well.
        EXPECT_TRUE(dladdr(reinterpret_cast<void*>(std::fputs), &info));
        return std::filesystem::relative(std::filesystem::path(info.dli_fname).parent_path() / name,
                                         platform::program_folder())
            .string();
    };
    // A library loaded beforehand would make the later checks prove nothing.
    ASSERT_FALSE(isLoaded(first) || isLoaded(second));
    EXPECT_TRUE(loadDynamicLibraries({}));
    const DynamicLibraryEntry found[] = {{"libmissing.so", false}, {fromProgram(first), true}};
    EXPECT_TRUE(loadDynamicLibraries(found));
    EXPECT_TRUE(isLoaded(first));

    testing::internal::CaptureStderr();
    const DynamicLibraryEntry missing[] = {{second, true},
                                           {fromProgram(second), true}}; // the search path has the first
    EXPECT_FALSE(loadDynamicLibraries(missing));
    EXPECT_FALSE(isLoaded(second));
    const std::string message = "dlopen with path " + (platform::program_folder() / second).string() + " failed: ";
    EXPECT_EQ(testing::internal::GetCapturedStderr().substr(0, message.size()), message);
}
