/// The desktop's file dialogs, for the renderer's editors.
#pragma once

#include "platform/dialogs.hpp"

#include <atomic>
#include <filesystem>
#include <span>

namespace Ulvo {

/// All of these wait for the user and return nothing when he cancels or when the desktop has no dialogs.
class FileDialog {
public:
    static std::filesystem::path openFileDialog(std::span<const platform::FileFilter> filters);
    static std::filesystem::path saveFileDialog(std::span<const platform::FileFilter> filters);
    static std::filesystem::path openPathDialog();

    /// While one is shown the window leaves the keyboard alone.
    static bool isOpen() { return open; }

private:
    static inline std::atomic<bool> open = false;
};

} // namespace Ulvo
