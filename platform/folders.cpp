#include "platform/folders.hpp"

#include <cstdlib>
#include <fstream>
#include <pwd.h>
#include <string>
#include <string_view>
#include <unistd.h>

namespace platform {

std::filesystem::path program_path() { return std::filesystem::read_symlink("/proc/self/exe"); }
std::filesystem::path program_folder() { return program_path().parent_path(); }

std::filesystem::path home_folder() {
    if (const char* home = std::getenv("HOME"); home && *home) return home;
    passwd entry;
    passwd* found = nullptr;
    char texts[4096];
    if (getpwuid_r(getuid(), &entry, texts, sizeof texts, &found) == 0 && found) return found->pw_dir;
    return "/";
}

static std::filesystem::path configuration_folder() {
    const char* set = std::getenv("XDG_CONFIG_HOME");
    return set && *set == '/' ? std::filesystem::path(set) : home_folder() / ".config";
}

// The quoted value of a line such as NAME="$HOME/Documents". Only folders below the home folder and absolute ones
// count.
static std::filesystem::path user_folder(std::string_view value) {
    constexpr std::string_view home = "$HOME";
    std::filesystem::path folder;
    if (value.starts_with(home)) {
        value.remove_prefix(home.size());
        folder = home_folder();
    }
    if (!value.starts_with('/')) return {};

    std::string below;
    for (std::size_t i = 0; i < value.size() && value[i] != '"'; ++i) {
        if (value[i] == '\\' && i + 1 < value.size()) ++i;
        below += value[i];
    }
    if (below.ends_with('/')) below.pop_back(); // "$HOME/" alone: the user wants no such folder
    return folder += below;
}

std::filesystem::path documents_folder() {
    constexpr std::string_view name = "XDG_DOCUMENTS_DIR=\"";
    std::filesystem::path documents;
    std::ifstream file(configuration_folder() / "user-dirs.dirs");
    for (std::string line; std::getline(file, line);) {
        if (!line.starts_with(name)) continue;
        if (auto folder = user_folder(std::string_view(line).substr(name.size())); !folder.empty()) documents = folder;
    }
    return documents.empty() ? home_folder() : documents;
}

} // namespace platform
