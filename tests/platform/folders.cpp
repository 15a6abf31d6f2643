/*
 * Checks where the program finds itself and where it keeps user data, with the environment
 * variables set for each case.
 */
#include "platform/folders.hpp"

#include "tests/platform/variable.hpp"

namespace fs = std::filesystem;

TEST(Folders, TheProgramKnowsItsPlace) {
    EXPECT_EQ(platform::program_path().filename(), "platform_tests");
    // Compares the files themselves, not the spelling of their paths; /proc/self/exe leads to the
    // running program.
    EXPECT_TRUE(fs::equivalent(platform::program_folder() / "platform_tests", "/proc/self/exe"));
}

TEST(Folders, UserDataFollowsTheDesktopsSettings) {
    // A relative or empty setting counts as none, and the folder under HOME is used.
    const std::pair<std::optional<std::string>, const char*> cases[] = {
        {"/data/me", "/data/me"},
        {"not/absolute", "/home/me/.local/share"},
        {"", "/home/me/.local/share"},
        {std::nullopt, "/home/me/.local/share"},
    };
    const Variable home("HOME", "/home/me");
    for (const auto& [setting, folder] : cases) {
        const Variable data("XDG_DATA_HOME", setting);
        EXPECT_EQ(platform::user_data_folder(), folder) << setting.value_or("none");
    }
}

TEST(Folders, HomeIsKnownWithoutItsVariable) {
    const Variable home("HOME", std::nullopt), data("XDG_DATA_HOME", std::nullopt);
    EXPECT_TRUE(platform::user_data_folder().is_absolute());
}
