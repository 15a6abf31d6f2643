/*
 * Runs the platform's blocking dialogs with one shared flag raised meanwhile, and turns any result
 * but a chosen path into an empty one.
 */
#include "renderer/common/file_dialog.hpp"

namespace Ulvo {

// Calls `show` before it returns, so the callers' lambdas may hold their filters by reference.
template <typename Show> static std::filesystem::path showWhile(std::atomic<bool>& open, Show show) {
    open = true;
    const platform::Chosen chosen = show();
    open = false;
    return chosen.result == platform::DialogResult::chosen ? chosen.path : std::filesystem::path();
}

std::filesystem::path FileDialog::openFileDialog(std::span<const platform::FileFilter> filters) {
    return showWhile(open, [&] { return platform::open_file("Open", filters); });
}

std::filesystem::path FileDialog::saveFileDialog(std::span<const platform::FileFilter> filters) {
    return showWhile(open, [&] { return platform::save_file("Save", filters); });
}

std::filesystem::path FileDialog::openPathDialog() {
    return showWhile(open, [] { return platform::open_folder("Open"); });
}

} // namespace Ulvo
