#include "platform/folders.hpp"

#include <cstdlib>
#include <pwd.h>
#include <unistd.h>

namespace platform {

std::filesystem::path program_path() { return std::filesystem::read_symlink("/proc/self/exe"); }
std::filesystem::path program_folder() { return program_path().parent_path(); }

static std::filesystem::path home_folder() {
    if (const char* home = std::getenv("HOME"); home && *home) return home;
    passwd entry;
    passwd* found = nullptr;
    char texts[4096];
    if (getpwuid_r(getuid(), &entry, texts, sizeof texts, &found) == 0 && found) return found->pw_dir;
    return "/";
}

std::filesystem::path user_data_folder() {
    const char* set = std::getenv("XDG_DATA_HOME");
    return set && *set == '/' ? std::filesystem::path(set) : home_folder() / ".local/share";
}

} // namespace platform
