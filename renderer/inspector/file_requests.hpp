/// Files that the debug UI asks for. Their dialogs wait for the user, and the game's window waits for the UI while a
/// frame of it is built: so a button only notes what it wants, and the dialog comes after the frame.
#pragma once

#include "platform/dialogs.hpp"

#include <filesystem>
#include <functional>
#include <vector>

namespace Ulvo {

class FileRequests {
public:
    enum class Kind { OpenFile, SaveFile, OpenFolder };
    using Use = std::function<void(const std::filesystem::path&)>;

    /// `use` is called with what the user chooses, and not at all when he cancels.
    void ask(Kind kind, std::vector<platform::FileFilter> filters, Use use);

    /// Shows the dialogs that were asked for, one after the other. Never while a frame of the UI is built.
    void carryOut();

    /// How a file is chosen; tests put a path in its place.
    std::function<std::filesystem::path(Kind, std::span<const platform::FileFilter>)> choose;

    FileRequests();

private:
    struct Request {
        Kind kind;
        std::vector<platform::FileFilter> filters;
        Use use;
    };
    std::vector<Request> requests;
};

} // namespace Ulvo
