#include "platform/folders.hpp"

#include "tests/platform/variable.hpp"

#include <fstream>

namespace fs = std::filesystem;

TEST(Folders, TheProgramKnowsItsPlace) {
    EXPECT_EQ(platform::program_path().filename(), "platform_tests");
    EXPECT_TRUE(fs::equivalent(platform::program_folder() / "platform_tests", "/proc/self/exe"));
}

TEST(Folders, HomeIsKnownWithoutItsVariable) {
    const Variable home("HOME", std::nullopt);
    EXPECT_TRUE(platform::home_folder().is_absolute());
}

TEST(Folders, DocumentsFollowTheDesktopsSettings) {
    const std::pair<const char*, const char*> cases[] = {
        {"XDG_DOCUMENTS_DIR=\"$HOME/Documents\"", "/home/me/Documents"},
        {"XDG_DOCUMENTS_DIR=\"/data/My \\\"papers\\\"\"", "/data/My \"papers\""},
        {"XDG_DOCUMENTS_DIR=\"$HOME/\"", "/home/me"},
        {"XDG_DOCUMENTS_DIR=\"not/absolute\"", "/home/me"},
        {"# XDG_DOCUMENTS_DIR=\"$HOME/a\"\nXDG_MUSIC_DIR=\"$HOME/b\"", "/home/me"},
        {"XDG_DOCUMENTS_DIR=\"$HOME/a\"\nXDG_DOCUMENTS_DIR=\"$HOME/b\"\n", "/home/me/b"},
        {"", "/home/me"},
    };
    const Variable home("HOME", "/home/me"), configuration("XDG_CONFIG_HOME", fs::current_path());
    for (const auto& [settings, folder] : cases) {
        std::ofstream("user-dirs.dirs") << settings;
        EXPECT_EQ(platform::documents_folder(), folder) << settings;
    }
    fs::remove("user-dirs.dirs");
    EXPECT_EQ(platform::documents_folder(), "/home/me");
}
