/*
 * Shows file dialogs by running zenity or kdialog and reading the chosen path from its output. The
 * three public functions each fill in a Request, and ask() hands it to one tool after the other
 * until one gives an answer. Each tool has a function that turns the Request into its own command
 * line.
 */
#include "platform/dialogs.hpp"

#include "platform/process.hpp"

#include <algorithm>
#include <array>
#include <cctype>
#include <cstdlib>

namespace platform {

namespace {

// The order matters: kdialog_arguments uses the value as an index into its options.
enum class Purpose { open_file, save_file, open_folder };

// Borrows the caller's title and filters, so it must not outlive the call.
struct Request {
    Purpose purpose;
    std::string_view title;
    std::span<const FileFilter> filters;
};

struct Tool {
    std::string_view name;
    std::vector<std::string> (*arguments)(const Request&);
};

} // namespace

// Both tools end a filter's name at a bar.
static std::string plain_name(const FileFilter& filter) {
    std::string name = filter.name;
    std::ranges::replace(name, '|', ' ');
    return name;
}

// "*.z64 *.Z64": the patterns tell capitals from small letters, users don't.
static std::string patterns(const FileFilter& filter) {
    if (filter.extensions.empty()) return "*";
    std::string all;
    for (const std::string& extension : filter.extensions) {
        std::string capitals = extension;
        // The letter is taken as unsigned char because toupper is undefined for negative values,
        // which bytes beyond ASCII could give.
        std::ranges::transform(capitals, capitals.begin(), [](unsigned char letter) { return std::toupper(letter); });
        all += (all.empty() ? "*." : " *.") + extension + " *." + capitals;
    }
    return all;
}

// Each filter becomes an argument of its own, such as "--file-filter=ROMs | *.z64 *.Z64".
static std::vector<std::string> zenity_arguments(const Request& request) {
    std::vector<std::string> arguments{"--file-selection", "--title=" + std::string(request.title)};
    if (request.purpose == Purpose::save_file) arguments.insert(arguments.end(), {"--save", "--confirm-overwrite"});
    if (request.purpose == Purpose::open_folder) arguments.push_back("--directory");
    for (const FileFilter& filter : request.filters)
        arguments.push_back("--file-filter=" + plain_name(filter) + " | " + patterns(filter));
    return arguments;
}

static std::vector<std::string> kdialog_arguments(const Request& request) {
    constexpr const char* options[] = {"--getopenfilename", "--getsavefilename", "--getexistingdirectory"};
    std::vector<std::string> arguments{"--title=" + std::string(request.title),
                                       options[static_cast<int>(request.purpose)], "--", "."};
    // Here all filters share one argument, a line for each, such as "ROMs (*.z64 *.Z64)".
    std::string filters;
    for (const FileFilter& filter : request.filters)
        filters += (filters.empty() ? "" : "\n") + plain_name(filter) + " (" + patterns(filter) + ")";
    if (!filters.empty()) arguments.push_back(filters);
    return arguments;
}

static bool desktop_is_kde() {
    const char* desktops = std::getenv("XDG_CURRENT_DESKTOP"); // such as "ubuntu:GNOME"
    // The colons on both ends let one search find KDE as a whole entry, whether first, last or
    // alone.
    return desktops && (':' + std::string(desktops) + ':').find(":KDE:") != std::string::npos;
}

static Chosen ask(const Request& request) {
    std::array<Tool, 2> tools{{{"zenity", zenity_arguments}, {"kdialog", kdialog_arguments}}};
    // The desktop's own tool goes first; the other remains as a fallback.
    if (desktop_is_kde()) std::ranges::reverse(tools);
    for (const Tool& tool : tools) {
        const auto program = find_program(tool.name);
        if (!program) continue;
        auto finished = run(*program, tool.arguments(request));
        if (!finished) continue;
        // Exit code 1 is the user's answer, so it ends the search; going on would show a second
        // dialog. Other failures pass to the next tool.
        if (finished->exit_code == 1) return {DialogResult::cancelled, {}};
        if (finished->exit_code != 0) continue;
        std::string& path = finished->output;
        // Only the newline that the tool adds is removed, as a file's name may itself end with
        // one.
        if (path.ends_with('\n')) path.pop_back();
        return {path.empty() ? DialogResult::cancelled : DialogResult::chosen, path};
    }
    return {DialogResult::unavailable, {}};
}

Chosen open_file(std::string_view title, std::span<const FileFilter> filters) {
    return ask({Purpose::open_file, title, filters});
}

Chosen save_file(std::string_view title, std::span<const FileFilter> filters) {
    return ask({Purpose::save_file, title, filters});
}

Chosen open_folder(std::string_view title) { return ask({Purpose::open_folder, title, {}}); }

} // namespace platform
