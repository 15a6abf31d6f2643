/// Where the renderer keeps its files.
#pragma once

#include "platform/folders.hpp"

#include <filesystem>

namespace Ulvo {

struct DataPaths {
    std::filesystem::path dataPath, gamesPath, configurationPath, imguiPath, logPath;

    /// Derives the others from it. An empty path leaves them as they are.
    void setDataPath(const std::filesystem::path& path) {
        dataPath = path;
        if (path.empty()) return;
        gamesPath = path / "games";
        configurationPath = path / "ulvo.json";
        imguiPath = path / "ulvo-imgui.ini";
        logPath = path / "ulvo.log";
    }
};

/// A program's folder among the user's own files.
inline std::filesystem::path localAppDataPath(const std::filesystem::path& name) {
    return platform::user_data_folder() / name;
}

} // namespace Ulvo
